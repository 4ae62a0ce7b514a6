#pragma once

#include "twfxtablevalue.h"

#include <memory>
#include <vector>

class CTwDataStream;

using TwFXKeys = std::vector<std::unique_ptr<CTwFXTableValue>>;

/// Gives the value at the share u of the way from key i to the next. The result holds until the next call of the same kind.
using TwFXInterpolation = float* (*)(float u, const TwFXKeys& keys, size_t i);
float* TwFXLinearFloat(float u, const TwFXKeys& keys, size_t i);
float* TwFXLinearVector(float u, const TwFXKeys& keys, size_t i);
float* TwFXCatmullRom(float u, const TwFXKeys& keys, size_t i);

/// A value that changes over time: keys in the order in which they were added.
class CTwFXTable
{
public:
    int AddKey(std::unique_ptr<CTwFXTableValue> pKey);   // gives the new count; call Sort after a key out of order
    void RemoveKey(size_t nIndex);
    void RemoveKey(const CTwFXTableValue* pKey);
    void Clear();
    int GetKeyCount() const { return int(m_Keys.size()); }
    CTwFXTableValue* GetKey(size_t nIndex) const;   // null behind the last
    void Sort();                                    // by time; renews the range, also after times were changed
    void CopyFrom(const CTwFXTable& other);         // adds copies of the other's keys

    // The range of the key times and 0.
    float GetMinTime() const { return m_fMinTime; }
    float GetMaxTime() const { return m_fMaxTime; }

    bool Load(CTwDataStream* pStream);   // false: damaged, and the table is empty
    void Save(CTwDataStream* pStream) const;

    /// Outside the keys the nearest one counts. Without an interpolation a key holds until the next. Null: there are no keys.
    float* Evaluate(float fTime, TwFXInterpolation pInterpolation = nullptr) const;

private:
    void UpdateRange();

    TwFXKeys m_Keys;
    float m_fMinTime = 0;
    float m_fMaxTime = 0;
};
