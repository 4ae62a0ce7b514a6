#pragma once

#include <memory>

enum TW_FX_VALUE
{
    FX_VALUE_COLOR,   // red, green, blue
    FX_VALUE_ALPHA,
    FX_VALUE_SCALE,
    FX_VALUE_POSITION,   // x, y, z
    FX_VALUE_ROTATION,   // x, y, z in degrees
    FX_VALUE_COUNT
};

/// One key of a table: a time, and one or three numbers.
class CTwFXTableValue
{
public:
    CTwFXTableValue(int nType, float fTime, float fValue0, float fValue1 = 0, float fValue2 = 0);

    int GetType() const { return m_nType; }
    int GetSize() const;   // bytes of the value
    void Set(const void* pData);
    float* GetData() { return m_fValue; }
    const float* GetData() const { return m_fValue; }

    float m_fTime;

private:
    int m_nType;
    float m_fValue[3];
};

/// A key at time 0 with the type's usual value; null for an unknown type.
std::unique_ptr<CTwFXTableValue> CreateTableValue(int nType);
