#include "twfxtable.h"

#include "d3dx9math.h"
#include "twdatastream.h"
#include "twdiagnostics.h"

#include <algorithm>

namespace {

D3DXVECTOR3 GetVector(const TwFXKeys& keys, size_t i) { return D3DXVECTOR3(keys[i]->GetData()); }

}

float* TwFXLinearFloat(float u, const TwFXKeys& keys, size_t i)
{
    static float s_fResult;
    const float a = *keys[i]->GetData();
    s_fResult = a + (*keys[i + 1]->GetData() - a) * u;
    return &s_fResult;
}

float* TwFXLinearVector(float u, const TwFXKeys& keys, size_t i)
{
    static D3DXVECTOR3 s_vResult;
    const D3DXVECTOR3 a = GetVector(keys, i);
    return s_vResult = a + (GetVector(keys, i + 1) - a) * u;
}

float* TwFXCatmullRom(float u, const TwFXKeys& keys, size_t i)
{
    static D3DXVECTOR3 s_vResult;
    const D3DXVECTOR3 from = GetVector(keys, i), to = GetVector(keys, i + 1);
    const D3DXVECTOR3 before = i > 0 ? GetVector(keys, i - 1) : from;
    const D3DXVECTOR3 after = i + 2 < keys.size() ? GetVector(keys, i + 2) : to;
    return *D3DXVec3CatmullRom(&s_vResult, &before, &from, &to, &after, u);
}

int CTwFXTable::AddKey(std::unique_ptr<CTwFXTableValue> pKey)
{
    m_Keys.push_back(std::move(pKey));
    UpdateMaxTime();
    return GetKeyCount();
}

void CTwFXTable::RemoveKey(size_t nIndex)
{
    if (nIndex >= m_Keys.size())
        return;
    m_Keys.erase(m_Keys.begin() + nIndex);
    UpdateMaxTime();
}

void CTwFXTable::RemoveKey(const CTwFXTableValue* pKey)
{
    std::erase_if(m_Keys, [=](const auto& p) { return p.get() == pKey; });
    UpdateMaxTime();
}

void CTwFXTable::Clear()
{
    m_Keys.clear();
    UpdateMaxTime();
}

CTwFXTableValue* CTwFXTable::GetKey(size_t nIndex) const { return nIndex < m_Keys.size() ? m_Keys[nIndex].get() : nullptr; }

void CTwFXTable::Sort()
{
    std::stable_sort(m_Keys.begin(), m_Keys.end(), [](const auto& a, const auto& b) { return a->m_fTime < b->m_fTime; });
    UpdateMaxTime();
}

void CTwFXTable::CopyFrom(const CTwFXTable& other)
{
    for (size_t i = 0, nCount = other.m_Keys.size(); i < nCount; ++i)
        m_Keys.push_back(std::make_unique<CTwFXTableValue>(*other.m_Keys[i]));
    UpdateMaxTime();
}

void CTwFXTable::UpdateMaxTime()
{
    m_fMaxTime = 0;
    for (const auto& pKey : m_Keys)
        m_fMaxTime = std::max(m_fMaxTime, pKey->m_fTime);
}

bool CTwFXTable::Load(CTwDataStream* pStream)
{
    Clear();
    int nCount;
    if (pStream->Read(&nCount, 4, 4) != 4 || nCount < 0)
        return false;
    for (int i = 0; i < nCount; ++i) {
        int nType;
        float fTime, fValue[3];
        const auto pKey = pStream->Read(&nType, 4, 4) == 4 ? CreateTableValue(nType) : nullptr;
        if (!pKey || pStream->Read(&fTime, 4, 4) != 4 || pStream->Read(fValue, pKey->GetSize(), 4) != DWORD(pKey->GetSize())) {
            Clear();
            return false;
        }
        pKey->m_fTime = fTime;
        pKey->Set(fValue);
        m_Keys.push_back(std::make_unique<CTwFXTableValue>(*pKey));
    }
    UpdateMaxTime();
    return true;
}

void CTwFXTable::Save(CTwDataStream* pStream) const
{
    const int nCount = GetKeyCount();
    pStream->Write(&nCount, 4, 4);
    for (const auto& pKey : m_Keys) {
        const int nType = pKey->GetType();
        pStream->Write(&nType, 4, 4);
        pStream->Write(&pKey->m_fTime, 4, 4);
        pStream->Write(pKey->GetData(), pKey->GetSize(), 4);
    }
}

float* CTwFXTable::Evaluate(float fTime, TwFXInterpolation pfnInterpolation) const
{
    if (m_Keys.empty())
        return nullptr;
    if (m_Keys.size() == 1 || fTime < m_Keys.front()->m_fTime)
        return m_Keys.front()->GetData();
    for (size_t i = 0; i + 1 < m_Keys.size(); ++i) {
        const float fFrom = m_Keys[i]->m_fTime, to = m_Keys[i + 1]->m_fTime;
        if (!(fTime >= fFrom && fTime <= to))
            continue;
        if (!pfnInterpolation)
            return m_Keys[i]->GetData();
        return pfnInterpolation(to > fFrom ? (fTime - fFrom) / (to - fFrom) : 0, m_Keys, i);
    }
    return m_Keys.back()->GetData();
}
