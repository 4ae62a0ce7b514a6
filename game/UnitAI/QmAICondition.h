#pragma once

#include "QmUnitAI.h"
#include "d3dx9math.h"

/// What a condition or an action is about: its parameters, the subject, and the target, if there is one.
class CQmAIArguments
{
public:
    CQmAIArguments(CQmAIRunner& owner, CQmUnitAIElement& element, const std::vector<AI_PARAM>& params)
        : owner(owner), element(element), m_Params(params)
    {}

    int Int(int i) const { return owner.GetInt(m_Params[i]); }
    float Float(int i) const { return owner.GetFloat(m_Params[i]); }
    const char* Text(int i) const { return owner.GetText(m_Params[i]); }
    CQmParamVariable Value(int i) const { return owner.GetValue(m_Params[i]); }
    AI_VARIABLE* Global(int i) const { return owner.GetGlobal(m_Params[i]); }
    CQmGameObject& Subject() const { return owner.GetSubject(); }
    CQmGameObject* Target() const;   // null: none

    CQmAIRunner& owner;
    CQmUnitAIElement& element;

private:
    const std::vector<AI_PARAM>& m_Params;
};

constexpr float RADIANS_PER_DEGREE = D3DX_PI / 180;

struct AI_CONDITION_TYPE
{
    int nParams;
    bool (*pfnCheck)(const CQmAIArguments& arguments);
    bool bOfVariable = false;   // the first parameter names one
};

const AI_CONDITION_TYPE* FindAIConditionType(int nID);   // null: there is none

/// 0 different, 1 equal, 2 above, 3 at least, 4 below, 5 at most; any other code doesn't hold.
template <class T>
bool CompareAI(const T& left, int nComparison, const T& right)
{
    switch (nComparison) {
    case 0:
        return left != right;
    case 1:
        return left == right;
    case 2:
        return left > right;
    case 3:
        return left >= right;
    case 4:
        return left < right;
    case 5:
        return left <= right;
    }
    return false;
}

/// What the units of a troop in that state do: 1 they keep to it, 2 they fight.
int GetTroopFlags(int nTroopState);

/// Neither horses nor who stands above him on a tower: no blow hits them.
bool IsEnemy(const CQmGameObject& subject, const CQmGameObject& unit);

/// On the ground, to the owner's place in its troop.
float GetPlaceDistance(const CQmGameObject& unit, const CQmGameObject& owner);
