#pragma once

#include "twfxtablevalue.h"

#include <memory>
#include <vector>

class CTwDataStream;

using TwFXKeys = std::vector<std::unique_ptr<CTwFXTableValue>>;

/// Returns the value at the fraction u of the way from key i to the next. The result holds until the next call of the same kind.
using TwFXInterpolation = float* (*)(float u, const TwFXKeys& keys, size_t i);
float* TwFXLinearFloat(float u, const TwFXKeys& keys, size_t i);
float* TwFXLinearVector(float u, const TwFXKeys& keys, size_t i);
float* TwFXCatmullRom(float u, const TwFXKeys& keys, size_t i);

/// A value that changes over time: keys in the order in which they were added.
class CTwFXTable
{
public:
    int AddKey(std::unique_ptr<CTwFXTableValue> pKey);   // returns the new count; call Sort after adding out of order
    void RemoveKey(size_t nIndex);
    void RemoveKey(const CTwFXTableValue* pKey);
    void Clear();
    int GetKeyCount() const { return int(m_Keys.size()); }
    CTwFXTableValue* GetKey(size_t nIndex) const;   // null past the last
    void Sort();                                    // by time; call it after times were changed, too
    void CopyFrom(const CTwFXTable& other);         // adds copies of the other's keys

    /// 0 without keys, or when all lie before it.
    float GetMaxTime() const { return m_fMaxTime; }

    bool Load(CTwDataStream* pStream);   // false: damaged, and the table is empty
    void Save(CTwDataStream* pStream) const;

    /// Outside the keys the nearest one counts. Without an interpolation a key holds until the next. Null: there are no keys.
    float* Evaluate(float fTime, TwFXInterpolation pfnInterpolation = nullptr) const;

private:
    void UpdateMaxTime();

    TwFXKeys m_Keys;
    float m_fMaxTime = 0;
};
