#include "twfxelement.h"

#include "twdatastream.h"
#include "twdiagnostics.h"

#include <algorithm>

float g_fFXFileVersion = 0;

CTwFXElement::CTwFXElement(int nType, const CTwFXElement* pTemplate) : m_nType(nType)
{
    D3DXMatrixIdentity(&m_World);
    if (!pTemplate) {
        for (auto& pTable : m_pTables)
            pTable = std::make_shared<CTwFXTable>();
        return;
    }
    m_nStartFrame = pTemplate->m_nStartFrame;
    m_nEndFrame = pTemplate->m_nEndFrame;
    m_nLoadIndex = pTemplate->m_nLoadIndex;
    m_nPositionMode = pTemplate->m_nPositionMode;
    std::copy(std::begin(pTemplate->m_pTables), std::end(pTemplate->m_pTables), m_pTables);
}

CTwFXElement::~CTwFXElement() { TwAssert(m_nLoadIndex == -1, "m_nLoadIndex == -1"); }

int CTwFXElement::Load(CTwDataStream* pStream)
{
    constexpr int nLongestName = 511;
    int nLength;
    char szName[nLongestName];
    if (pStream->Read(&nLength, 4, 4) != 4 || nLength < 0 || nLength > nLongestName || pStream->Read(szName, nLength, 0) != DWORD(nLength))
        return 0;
    m_Name.assign(szName, nLength);
    if (pStream->Read(&m_nStartFrame, 4, 4) != 4 || pStream->Read(&m_nEndFrame, 4, 4) != 4 || pStream->Read(&m_nPositionMode, 4, 4) != 4)
        return 0;
    for (const auto& pTable : m_pTables)
        if (!pTable->Load(pStream))
            return 0;
    return 1;
}

float CTwFXElement::GetNormalizedTime(DWORD nFrame) const
{
    const DWORD nSpan = m_nEndFrame - m_nStartFrame;
    return GetRelativeFrame(nFrame) / float(std::max(nSpan > 1 ? nSpan - 1 : nSpan, DWORD(1)));
}

D3DXVECTOR3 CTwFXElement::EvaluatePosition(DWORD nFrame) const
{
    const float* pPosition =
        m_pTables[FX_TABLE_POSITION]->Evaluate(GetRelativeFrame(nFrame), m_nPositionMode == 0 ? TwFXLinearVector : TwFXCatmullRom);
    return pPosition ? D3DXVECTOR3(pPosition) : D3DXVECTOR3(0, 0, 0);
}

D3DXQUATERNION CTwFXElement::EvaluateRotation(DWORD nFrame) const
{
    D3DXQUATERNION rotation(0, 0, 0, 1);
    constexpr float fRadians = D3DX_PI / 180;
    if (const float* pDegrees = m_pTables[FX_TABLE_ROTATION]->Evaluate(GetRelativeFrame(nFrame), TwFXLinearVector))
        D3DXQuaternionRotationYawPitchRoll(&rotation, pDegrees[0] * fRadians, pDegrees[1] * fRadians, pDegrees[2] * fRadians);
    return rotation;
}

float CTwFXElement::EvaluateScale(DWORD nFrame) const
{
    const float* pScale = m_pTables[FX_TABLE_SCALE]->Evaluate(GetNormalizedTime(nFrame), TwFXLinearFloat);
    return pScale ? *pScale : 1;
}

void CTwFXElement::EvaluateColor(DWORD nFrame)
{
    const float fTime = GetNormalizedTime(nFrame);
    m_Color[0] = m_Color[1] = m_Color[2] = 0;
    m_Color[3] = 1;
    if (const float* pAlpha = m_pTables[FX_TABLE_ALPHA]->Evaluate(fTime, TwFXLinearFloat))
        m_Color[3] = *pAlpha;
    if (const float* pColor = m_pTables[FX_TABLE_COLOR]->Evaluate(fTime, TwFXLinearVector))
        std::copy_n(pColor, 3, m_Color);
}

void CTwFXElement::Process(DWORD nFrame, float)
{
    if (!m_bVisible || !IsActiveAt(nFrame))
        return;
    const float fScale = EvaluateScale(nFrame);
    const D3DXVECTOR3 scaling(fScale, fScale, fScale), position = EvaluatePosition(nFrame);
    const D3DXQUATERNION rotation = EvaluateRotation(nFrame);
    D3DXMatrixTransformation(&m_World, nullptr, nullptr, &scaling, nullptr, &rotation, &position);
    if (m_pParent)
        m_World *= *m_pParent;
    EvaluateColor(nFrame);
}
