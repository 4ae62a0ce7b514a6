#include "QmAIAction.h"

#include "QmCorrelation.h"
#include "QmGameObject.h"
#include "QmVector.h"
#include "QmWorld.h"
#include "mtxlib.h"
#include "twdiagnostics.h"

namespace {

using Arguments = const CQmAIArguments&;
using Element = CQmUnitAIElement;

constexpr int STANDING = 1;

/// Parameters: attribute, type.
int AnimationOf(Arguments a) { return (a.Int(0) & ANI_ATTR_BITS) | (a.Int(1) & ANI_TYPE_BITS); }

int Wait(Arguments a)
{
    a.element.SetDelay(a.Int(0));
    return Element::DONE;
}

int PlayAnimation(Arguments a)
{
    a.Subject().ChangeAnimation(a.Int(1), a.Int(2), a.Int(0), a.Int(3) != 0);
    return Element::DONE;
}

/// Parameters: animation, distance to keep, speed.
int Approach(Arguments a)
{
    const CQmGameObject* pTarget = a.Target();
    if (!pTarget)
        return Element::DONE;
    CQmGameObject& subject = a.Subject();
    const float fKeep = a.Float(3);
    if (GetGroundDistance(subject.m_vAnchorPos, pTarget->m_vAnchorPos) < fKeep) {
        subject.PlayIdleAnimation(subject.GetCurAniAttr() | STANDING, 0);
    } else {
        const D3DXVECTOR3 point = pTarget->m_vAnchorPos - GroundDirection(pTarget->m_vAnchorPos - subject.m_vAnchorPos) * fKeep;
        subject.MoveTo(point.x, point.z, a.Float(4), AnimationOf(a), a.Int(2));
    }
    return Element::DONE;
}

/// Moves a unit so that it stands at the distance from the other one, or where a wall between them begins.
void Pull(CQmGameObject& moved, const CQmGameObject& other, float fDistance)
{
    const D3DXVECTOR3 there = other.m_Cross.GetPosition();
    const D3DXVECTOR3 point = there + GroundDirection(moved.m_Cross.GetPosition() - there) * fDistance;
    const vector2 open = CQmWorld::GetInstance()->GetLastOpenPlace({there.x, there.z}, {point.x, point.z});
    moved.PlaceOnWorld(open.x, open.y);
    moved.PlayIdleAnimation(STANDING, 0);
}

int PullSelf(Arguments a)
{
    if (const CQmGameObject* pTarget = a.Target())
        Pull(a.Subject(), *pTarget, a.Float(0));
    return Element::DONE;
}

int PullTarget(Arguments a)
{
    if (CQmGameObject* pTarget = a.Target())
        Pull(*pTarget, a.Subject(), a.Float(0));
    return Element::DONE;
}

int PlayIdle(Arguments a)
{
    a.Subject().PlayIdleAnimation(AnimationOf(a), a.Int(2));
    return Element::DONE;
}

int Face(Arguments a)
{
    if (a.Target())
        a.Subject().FaceUnit(a.element.m_hTarget);
    return Element::DONE;
}

/// Parameters: name of a variable, its new value. What the variable's type cannot hold changes nothing.
template <int nValues>
int SetGlobal(Arguments a)
{
    AI_VARIABLE* pGlobal = a.Global(0);
    if (!pGlobal)
        return Element::FAILED;
    CQmParamVariable& variable = pGlobal->value;
    if (variable.m_nType == ScriptType::PTR)
        variable.SetPtr(nullptr), pGlobal->hUnit = {};
    if constexpr (nValues > 0)
        switch (variable.m_nType) {
        case ScriptType::INT:
            variable.SetInt(a.Int(1));
            break;
        case ScriptType::FLOAT:
            variable.SetFloat(a.Float(1));
            break;
        case ScriptType::STRING:
            variable.SetString(a.Text(1));
            break;
        case ScriptType::BOOLEAN:
            variable.SetBoolean(a.Int(1) != 0);
            break;
        }
    if constexpr (nValues == 2)
        if (variable.m_nType == ScriptType::PAIR)
            variable.SetPair(a.Int(1), a.Int(2));
    if constexpr (nValues == 3)
        if (variable.m_nType == ScriptType::VECTOR)
            variable.SetVector(a.Float(1), a.Float(2), a.Float(3));
    return Element::DONE;
}

int KeepTarget(Arguments a)
{
    AI_VARIABLE* pGlobal = a.Global(0);
    if (!pGlobal || pGlobal->value.m_nType != ScriptType::PTR)
        return Element::FAILED;
    pGlobal->hUnit = a.Target() ? a.element.m_hTarget : CSmartPtr();
    pGlobal->value.SetPtr(pGlobal->hUnit.pObject);
    return Element::DONE;
}

int Remember(Arguments a)
{
    if (a.Target())
        a.owner.GetMemory().Set(a.Int(0), a.element.m_hTarget);
    return Element::DONE;
}

int Forget(Arguments a)
{
    a.owner.GetMemory().Set(a.Int(0), {});
    return Element::DONE;
}

int Watch(Arguments a)
{
    a.owner.GetMemory().SetWatch(a.Int(0), a.Int(1) != 0);
    return Element::DONE;
}

int Engage(Arguments a) { return SetEngaged(a.Subject(), a.element.m_hTarget, a.Int(0) == 1) ? Element::DONE : Element::FAILED; }

int ClearEngaged(Arguments a)
{
    const CQmGameObject* pTarget = a.Target();
    if (!pTarget || !pTarget->m_pCorrelation)
        return Element::FAILED;
    pTarget->m_pCorrelation->Clear(CORRELATION_ENGAGED);
    return Element::DONE;
}

int EngageRemembered(Arguments a)
{
    return SetEngaged(a.Subject(), a.owner.GetMemory().Get(a.Int(0)), a.Int(1) == 1) ? Element::DONE : Element::FAILED;
}

int SetValue(Arguments a)
{
    a.Subject().SetAIValue(a.Int(0));
    return Element::DONE;
}

int Charge(Arguments a)
{
    a.Subject().ActOnTarget(a.element.m_hTarget);
    return Element::DONE;
}

/// Parameters: animation, speed, degrees, distance from the target.
int Circle(Arguments a)
{
    const CQmGameObject* pTarget = a.Target();
    if (!pTarget)
        return Element::FAILED;
    const D3DXVECTOR3 there = pTarget->m_Cross.GetPosition(), way = GroundDirection(there - a.Subject().m_Cross.GetPosition());
    D3DXMATRIX turn;
    D3DXMatrixRotationY(&turn, a.Float(4) * RADIANS_PER_DEGREE);
    D3DXVECTOR3 direction;
    D3DXVec3TransformNormal(&direction, &way, &turn);
    const D3DXVECTOR3 point = there + direction * a.Float(5);
    a.Subject().MoveTo(point.x, point.z, a.Float(3), AnimationOf(a), a.Int(2));
    return Element::DONE;
}

int StopRun(Arguments) { return Element::STOP; }

int GoToPlace(Arguments a)
{
    const vector2 place = GetWayTo(a.Subject(), GetStandingPlace(a.Subject()));
    a.Subject().MoveTo(place.x, place.y, a.Float(3), AnimationOf(a), a.Int(2));
    return Element::DONE;
}

int Print(Arguments a)
{
    TwConsolePrint("%s", a.Text(0));
    return Element::DONE;
}

// In the order of AIDef.h
const AI_ACTION_TYPE TYPES[] = {
    {1, Wait},
    {4, PlayAnimation},
    {5, Approach},
    {1, PullSelf},
    {1, PullTarget},
    {3, PlayIdle},
    {0, Face},
    {2, SetGlobal<1>, true},
    {2, SetGlobal<1>, true},
    {2, SetGlobal<1>, true},
    {4, SetGlobal<3>, true},
    {2, SetGlobal<1>, true},
    {3, SetGlobal<2>, true},
    {1, SetGlobal<0>, true},
    {1, KeepTarget, true},
    {1, Remember},
    {1, Forget},
    {2, Watch},
    {1, Engage},
    {0, ClearEngaged},
    {2, EngageRemembered},
    {1, SetValue},
    {2, Charge},
    {6, Circle},
    {0, StopRun},
    {4, GoToPlace},
    {1, Print},
};

}

const AI_ACTION_TYPE* FindAIActionType(int nID) { return nID >= 0 && nID < int(std::size(TYPES)) ? &TYPES[nID] : nullptr; }

bool SetEngaged(const CQmGameObject& unit, const CSmartPtr& hOther, bool bEngage)
{
    const CQmGameObject* pOther = ToUnit(hOther);
    if (!pOther || !pOther->m_pCorrelation)
        return false;
    const ENGAGE_INFO info{unit.GetHandle(), bEngage};
    pOther->m_pCorrelation->Apply(CORRELATION_ENGAGED, &info);
    return true;
}
