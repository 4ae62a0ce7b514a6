#pragma once

#include "wintypes.h"

#include <string>

/// Type codes of script values, in scripts, function descriptions and triggers alike.
namespace ScriptType {
enum
{
    UNSET = -1,
    INT,
    FLOAT,
    CHAR,
    STRING,
    VECTOR,
    PTR,
    BOOLEAN,
    PAIR,
    CUSTOM
};
}

/// A named value whose type is fixed by the first setter. A setter of another type reports it and changes nothing.
class CQmParamVariable
{
public:
    CQmParamVariable() = default;
    explicit CQmParamVariable(int nType) : m_nType(nType) {}
    CQmParamVariable(const CQmParamVariable& other) { Assign(other); }
    CQmParamVariable& operator=(const CQmParamVariable& other);
    virtual ~CQmParamVariable();

    void Clear();
    void SetName(const char* szName);   // null: none

    void SetInt(int nValue);
    void SetFloat(float fValue);
    void SetChar(char cValue);
    void SetString(const char* szValue);
    void SetVector(float x, float y, float z);
    void SetPtr(void* pValue);   // stays the caller's
    void SetBoolean(bool bValue);
    void SetPair(int nLow, int nHigh);   // two 16-bit numbers; the type stays
    void Assign(const CQmParamVariable& other);

    // Numbers are converted to each other; what the variable doesn't hold is 0, "" or null.
    virtual int GetInt() const;
    float GetFloat() const;
    const char* GetString() const { return m_Text.c_str(); }
    const float* GetVector() const { return m_Vector; }   // x, y, z
    void* GetPtr() const { return m_pValue; }
    int GetLow() const { return SHORT(LOWORD(DWORD(m_nValue))); }
    int GetHigh() const { return SHORT(HIWORD(DWORD(m_nValue))); }

    // Between numbers, in the type of the left one; else, and when dividing a whole number by 0, nothing changes.
    CQmParamVariable& operator+=(const CQmParamVariable& other);
    CQmParamVariable& operator-=(const CQmParamVariable& other);
    CQmParamVariable& operator*=(const CQmParamVariable& other);
    CQmParamVariable& operator/=(const CQmParamVariable& other);

    // A vector compares its length with a number, a pair a random number from its range. Types that don't meet: false.
    bool operator>(const CQmParamVariable& other) const;
    bool operator<(const CQmParamVariable& other) const;
    bool operator>=(const CQmParamVariable& other) const;
    bool operator<=(const CQmParamVariable& other) const;
    bool operator==(const CQmParamVariable& other) const;
    bool operator!=(const CQmParamVariable& other) const;

    int m_nType = ScriptType::UNSET;
    char* m_szName = nullptr;   // null: none

private:
    bool Accepts(int nType, const char* szCondition);
    template <class Operation>
    CQmParamVariable& Calculate(const CQmParamVariable& other, Operation operation);
    template <class Comparison>
    bool Compare(const CQmParamVariable& other, Comparison comparison) const;

    int m_nValue = 0;
    float m_fValue = 0;
    float m_Vector[3] = {};
    void* m_pValue = nullptr;
    std::string m_Text;
};
