/*
 * Holds one script value of a type fixed at run time and converts, calculates and compares such
 * values. The first setter called gives a fresh variable its type, and Accepts holds later setters
 * to it, so assignment goes through Clear before Assign. Integers, characters, booleans and pairs
 * share m_nValue; floats, vectors, pointers and text have fields of their own. The operators pass
 * a functor to Calculate or Compare, where the type on the left decides how the right side is
 * read.
 */
#include "QmParamVariable.h"
#include "QmUtility.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <functional>

using namespace ScriptType;

namespace {

bool IsNumber(int nType) { return nType == ScriptType::INT || nType == ScriptType::FLOAT; }

/// Toward zero; what no integer can hold becomes the nearest one.
int ToInt(double fValue) { return std::isnan(fValue) ? 0 : int(std::clamp(fValue, -2147483648.0, 2147483647.0)); }

}

CQmParamVariable& CQmParamVariable::operator=(const CQmParamVariable& other)
{
    // Clear would empty the source if both were the same object.
    if (this != &other) {
        Clear();
        Assign(other);
    }
    return *this;
}

CQmParamVariable::~CQmParamVariable() { free(m_szName); }

void CQmParamVariable::Clear()
{
    SetName(nullptr);
    m_nType = UNSET;
    m_nValue = 0;
    m_fValue = 0;
    std::fill_n(m_Vector, 3, 0.0f);
    m_pValue = nullptr;
    m_Text.clear();
}

void CQmParamVariable::SetName(const char* szName)
{
    // The new name is copied before the old one is freed, so szName may point to the present name.
    // Null leaves no name.
    char* szOld = m_szName;
    m_szName = szName ? strdup(szName) : nullptr;
    free(szOld);
}

// An unset variable takes the type of the first value; after SetInt(5) the condition is false for
// SetFloat. A CUSTOM variable passes with each type and keeps its own.
bool CQmParamVariable::Accepts(int nType, const char* szCondition)
{
    if (m_nType == UNSET)
        m_nType = nType;
    return TwAssert(m_nType == nType || m_nType == CUSTOM, szCondition);
}

void CQmParamVariable::SetInt(int nValue)
{
    if (Accepts(ScriptType::INT, "m_Type == INT || m_Type == CUSTOM"))
        m_nValue = nValue;
}

void CQmParamVariable::SetFloat(float fValue)
{
    if (Accepts(ScriptType::FLOAT, "m_Type == FLOAT || m_Type == CUSTOM"))
        m_fValue = fValue;
}

void CQmParamVariable::SetChar(char cValue)
{
    // Gives the same sign where plain char is unsigned: byte 0xB0 is stored as -80.
    if (Accepts(CHAR, "m_Type == CHAR || m_Type == CUSTOM"))
        m_nValue = static_cast<signed char>(cValue);
}

void CQmParamVariable::SetString(const char* szValue)
{
    if (Accepts(STRING, "m_Type == STRING || m_Type == CUSTOM"))
        m_Text = szValue ? szValue : "";
}

void CQmParamVariable::SetVector(float x, float y, float z)
{
    if (!Accepts(VECTOR, "m_Type == VECTOR || m_Type == CUSTOM"))
        return;
    m_Vector[0] = x;
    m_Vector[1] = y;
    m_Vector[2] = z;
}

void CQmParamVariable::SetPtr(void* pValue)
{
    if (Accepts(PTR, "m_Type == PTR || m_Type == CUSTOM"))
        m_pValue = pValue;
}

void CQmParamVariable::SetBoolean(bool bValue)
{
    if (Accepts(BOOLEAN, "m_Type == BOOLEAN || m_Type == CUSTOM"))
        m_nValue = bValue;
}

// Checks and sets no type; the caller has to. Both halves keep 16 bits: (10, 20) gives 20 * 65536
// + 10 = 1310730.
void CQmParamVariable::SetPair(int nLow, int nHigh) { m_nValue = MAKELONG(nLow, nHigh); }

void CQmParamVariable::Assign(const CQmParamVariable& other)
{
    SetName(other.m_szName);
    switch (other.m_nType) {
    case ScriptType::INT:
        return SetInt(other.m_nValue);
    case ScriptType::FLOAT:
        return SetFloat(other.m_fValue);
    case CHAR:
        return SetChar(char(other.m_nValue));
    case STRING:
        return SetString(other.GetString());
    case VECTOR:
        return SetVector(other.m_Vector[0], other.m_Vector[1], other.m_Vector[2]);
    case PTR:
        return SetPtr(other.m_pValue);
    case BOOLEAN:
        return SetBoolean(other.m_nValue);
    case PAIR:
        m_nType = m_nType == UNSET ? PAIR : m_nType;
        return SetPair(other.GetLow(), other.GetHigh());
    case CUSTOM:
        m_nType = m_nType == UNSET ? CUSTOM : m_nType;
        return SetString(other.GetString());
    }
}

int CQmParamVariable::GetInt() const { return m_nType == ScriptType::FLOAT ? ToInt(m_fValue) : m_nValue; }

float CQmParamVariable::GetFloat() const { return m_nType == ScriptType::FLOAT || m_nType == CUSTOM ? m_fValue : float(m_nValue); }

template <class Operation>
CQmParamVariable& CQmParamVariable::Calculate(const CQmParamVariable& other, Operation operation)
{
    // The left side keeps its type, and types other than numbers change nothing: INT 7 times FLOAT
    // 1.5 is 7 * 1 = 7. In 64 bits, -2147483648 / -1 gives 2147483648 without overflow before the
    // cast to int.
    if (m_nType == ScriptType::INT && IsNumber(other.m_nType))
        m_nValue = int(operation(LONGLONG(m_nValue), LONGLONG(other.GetInt())));
    else if (m_nType == ScriptType::FLOAT && IsNumber(other.m_nType))
        m_fValue = operation(m_fValue, other.GetFloat());
    return *this;
}

CQmParamVariable& CQmParamVariable::operator+=(const CQmParamVariable& other) { return Calculate(other, std::plus()); }

CQmParamVariable& CQmParamVariable::operator-=(const CQmParamVariable& other) { return Calculate(other, std::minus()); }

CQmParamVariable& CQmParamVariable::operator*=(const CQmParamVariable& other) { return Calculate(other, std::multiplies()); }

CQmParamVariable& CQmParamVariable::operator/=(const CQmParamVariable& other)
{
    // A FLOAT divisor of 0.5 is read as 0 too, and the value stays as it is.
    if (m_nType == ScriptType::INT && other.GetInt() == 0)
        return *this;
    return Calculate(other, std::divides());
}

template <class Comparison>
bool CQmParamVariable::Compare(const CQmParamVariable& other, Comparison comparison) const
{
    const bool bOtherHasNumber = IsNumber(other.m_nType) || other.m_nType == CHAR || other.m_nType == BOOLEAN || other.m_nType == PAIR;
    const double fOther = other.m_nType == ScriptType::FLOAT ? double(other.m_fValue) : other.m_nValue;
    switch (m_nType) {
    case ScriptType::INT:
        return bOtherHasNumber && comparison(double(m_nValue), fOther);
    case ScriptType::FLOAT:
        return bOtherHasNumber && comparison(double(m_fValue), fOther);
    case CHAR:
        // The right side is narrowed like a stored character, so that byte 0xB0, held as -80,
        // equals the INT 176.
        return bOtherHasNumber && comparison(m_nValue, int(static_cast<signed char>(ToInt(fOther))));
    case VECTOR: {
        // Compares the length with the number through squares, without a root: (3, 4, 0) gives 25,
        // which equals 5 * 5.
        const double fSquare = double(m_Vector[0]) * m_Vector[0] + double(m_Vector[1]) * m_Vector[1] + double(m_Vector[2]) * m_Vector[2];
        return IsNumber(other.m_nType) && comparison(fSquare, fOther * fOther);
    }
    case PAIR: {
        if (other.m_nType != ScriptType::INT)
            return false;
        // Drawn anew at each comparison, so the same operands may give different answers. A high
        // end below the low one counts as a range of 0.
        const int nRandom = int(RandomInt(DWORD(std::max(GetHigh() - GetLow(), 0)))) + GetLow();
        return comparison(nRandom, other.m_nValue);
    }
    }
    return false;
}

bool CQmParamVariable::operator>(const CQmParamVariable& other) const { return Compare(other, std::greater()); }

bool CQmParamVariable::operator<(const CQmParamVariable& other) const { return Compare(other, std::less()); }

bool CQmParamVariable::operator>=(const CQmParamVariable& other) const { return Compare(other, std::greater_equal()); }

bool CQmParamVariable::operator<=(const CQmParamVariable& other) const { return Compare(other, std::less_equal()); }

// Compare has no case for text or pointers and wants a number beside a vector, so two values of
// one of these types are compared whole here.
bool CQmParamVariable::operator==(const CQmParamVariable& other) const
{
    if (m_nType == other.m_nType && m_nType == STRING)
        return m_Text == other.m_Text;
    if (m_nType == other.m_nType && m_nType == VECTOR)
        return std::equal(m_Vector, m_Vector + 3, other.m_Vector);
    if (m_nType == other.m_nType && m_nType == PTR)
        return m_pValue == other.m_pValue;
    return Compare(other, std::equal_to());
}

bool CQmParamVariable::operator!=(const CQmParamVariable& other) const
{
    // Not simply the reverse of ==: for an INT and a STRING, Compare returns false either way, so
    // == and != are both false.
    const bool bWhole = m_nType == other.m_nType && (m_nType == STRING || m_nType == VECTOR || m_nType == PTR);
    return bWhole ? !(*this == other) : Compare(other, std::not_equal_to());
}
