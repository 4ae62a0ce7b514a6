#include "twfxtablevalue.h"

#include <cstring>

CTwFXTableValue::CTwFXTableValue(int nType, float fTime, float fValue0, float fValue1, float fValue2)
    : m_fTime(fTime), m_nType(nType), m_fValue{fValue0, fValue1, fValue2}
{}

int CTwFXTableValue::GetSize() const { return (m_nType == FX_VALUE_ALPHA || m_nType == FX_VALUE_SCALE ? 1 : 3) * int(sizeof(float)); }

void CTwFXTableValue::Set(const void* pData) { std::memcpy(m_fValue, pData, GetSize()); }

std::unique_ptr<CTwFXTableValue> CreateTableValue(int nType)
{
    if (nType < 0 || nType >= FX_VALUE_COUNT)
        return nullptr;
    return std::make_unique<CTwFXTableValue>(nType, 0.0f, nType == FX_VALUE_ALPHA || nType == FX_VALUE_SCALE ? 1.0f : 0.0f);
}
