#include "twlightobject.h"

#include <algorithm>

#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmessagetable.h"

CTwLightObject::CTwLightObject(int nLightType) : m_nLightType(nLightType) { m_nObjectType = TW_LIGHT_OBJECT; }

void CTwLightObject::Release()
{
    if (m_nLightType == LIGHT_POINT)
        Kernel().RemovePointLight(m_nKernelPoolIndex);
}

bool CTwLightObject::GetBox(TwOBB* pBox)
{
    *pBox = TwOBB();
    pBox->vCenter = D3DXVECTOR3(m_Matrix.m[3]);
    for (float& fExtent : pBox->fExtent)
        fExtent = m_vPosition.w;
    return true;
}

const D3DXVECTOR4* CTwLightObject::GetPosition()
{
    m_vPosition = D3DXVECTOR4(D3DXVECTOR3(m_Matrix.m[3]), m_vPosition.w);
    return &m_vPosition;
}

namespace {

using P = TwMessageParams;

/// Copies the colour that a message points to; a null pointer changes nothing.
void Set(D3DXVECTOR4& value, intptr_t pNew)
{
    if (pNew)
        value = D3DXVECTOR4(reinterpret_cast<const float*>(pNew));
}

void SetColor(D3DXVECTOR4& color, P p)
{
    TwAssert(!p.p2, "!dwParam2");
    TwAssert(!p.p3, "!dwParam3");
    Set(color, p.p1);
}

}

struct CTwLightObject::Messages
{
    static const TwMessageTable<CTwLightObject&, P> TABLE;
};

const TwMessageTable<CTwLightObject&, P> CTwLightObject::Messages::TABLE = {
    {LIGHTMSG_SET_DIFFUSE, [](CTwLightObject& o, P p) { SetColor(o.m_vDiffuse, p); }},
    {LIGHTMSG_SET_SPECULAR, [](CTwLightObject& o, P p) { SetColor(o.m_vSpecular, p); }},
    {LIGHTMSG_SET_AMBIENT, [](CTwLightObject& o, P p) { SetColor(o.m_vAmbient, p); }},
    {LIGHTMSG_GET_DIFFUSE, [](CTwLightObject& o, P) { return &o.m_vDiffuse; }},
    {LIGHTMSG_GET_SPECULAR, [](CTwLightObject& o, P) { return &o.m_vSpecular; }},
    {LIGHTMSG_GET_AMBIENT, [](CTwLightObject& o, P) { return &o.m_vAmbient; }},
    {LIGHTMSG_SET_POSITION,
     [](CTwLightObject& o, P p) {
         Set(o.m_vPosition, p.p1);
         if (p.p1)
             std::copy_n(&o.m_vPosition.x, 3, o.m_Matrix.m[3]);
     }},
    {LIGHTMSG_GET_POSITION, [](CTwLightObject& o, P) { return &o.m_vPosition; }},
    {LIGHTMSG_GET_PARAMETERS, [](CTwLightObject& o, P) { return &o.m_vParameters; }},
    {LIGHTMSG_SET_RANGE, [](CTwLightObject& o, P p) { o.m_vPosition.w = *p.Ptr<const float>(p.p1); }},
    {LIGHTMSG_SET_PARAMETERS, [](CTwLightObject& o, P p) { Set(o.m_vParameters, p.p1); }},
};

intptr_t CTwLightObject::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    const auto answer = Messages::TABLE.Find(nMsg);
    return answer ? answer(*this, {p1, p2, p3}) : CTwObject::ProcessMessage(nMsg, p1, p2, p3);
}
