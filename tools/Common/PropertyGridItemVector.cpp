/*
 * Keeps a vector of numbers in step with its text, its child items and, if given, the caller's
 * floats. A typed text goes through SetValue and StringToParts to SetParts, which updates all of
 * them. An edit of one child is put into a copy of the parts and handed to the parent as a whole
 * text, so both kinds of edit are read by the same rules.
 */
#include "PropertyGridItemVector.h"
#include <algorithm>
#include <cmath>
#include <cstdlib>

/// A number that is too small for the format gets the decimals that show it.
static CString FormatNumber(const char* szFormat, float fValue)
{
    constexpr float fSeen = 0.95f;   // of the value
    char szText[64];
    snprintf(szText, sizeof(szText), szFormat, double(fValue));
    // With "%.2f", 0.0004 gives "0.00", then "0.000", then "0.0004", which is close enough. Zero
    // stops at once, as 0 is not less than 0.
    for (int nDecimals = 3; std::abs(strtof(szText, nullptr)) < fSeen * std::abs(fValue) && nDecimals < 50; ++nDecimals)
        snprintf(szText, sizeof(szText), "%.*f", nDecimals, double(fValue));
    return szText;
}

/// One number of a vector. An edit changes the whole vector, so the owner is told of that item.
class CXTPPropertyGridItemVectorAxis : public CXTPPropertyGridItem
{
public:
    CXTPPropertyGridItemVectorAxis(const char* szCaption, size_t nAxis) : CXTPPropertyGridItem(szCaption), m_nAxis(nAxis) {}

    bool IsValue(const char* szText) const override { return IsNumbers(szText); }

    void OnValueChanged(const char* szValue) override
    {
        if (!IsValue(szValue))
            return;
        auto* pVector = static_cast<CXTPPropertyGridItemVector*>(GetParentItem());
        // The other numbers pass through text too, but StringToParts gives them back their full
        // digits.
        std::vector<float> parts = pVector->GetParts();
        parts[m_nAxis] = float(atof(szValue));
        pVector->OnValueChanged(pVector->PartsToString(parts).c_str());
    }

private:
    size_t m_nAxis;
};

CXTPPropertyGridItemVector::CXTPPropertyGridItemVector(const char* szCaption, float x, float y, float z, float* pBound)
    : CXTPPropertyGridItemVector(szCaption, {x, y, z}, "%.2f", pBound)
{}

CXTPPropertyGridItemVector::CXTPPropertyGridItemVector(const char* szCaption, std::vector<float> parts, const char* szFormat, float* pBound)
    : CXTPPropertyGridItem(szCaption), m_szFormat(szFormat), m_pBound(pBound)
{
    SetParts(parts);
}

CString CXTPPropertyGridItemVector::PartsToString(const std::vector<float>& parts) const
{
    CString strText;
    for (const float fPart : parts)
        strText += (strText.empty() ? "" : "; ") + FormatNumber(m_szFormat, fPart);
    return strText;
}

std::vector<float> CXTPPropertyGridItemVector::StringToParts(const char* szText) const
{
    std::vector<float> parts(m_Parts.size(), 0.0f);
    float fSquares = 0;
    for (size_t i = 0; i < parts.size(); ++i) {
        const float fTyped = float(atof(szText));
        // A stored 1.234567 shows as "1.23". If "1.23" comes back, the number counts as untouched
        // and stays 1.234567; "1.24" replaces it.
        const bool bSame = fTyped == float(atof(FormatNumber(m_szFormat, m_Parts[i]).c_str()));
        parts[i] = bSame ? m_Parts[i] : fTyped;   // the text may show fewer digits than the number has
        fSquares += parts[i] * parts[i];
        // Goes on behind the next semicolon but never past the end of the text, so missing numbers
        // read as 0: "1; 2" gives 1, 2, 0 for three parts.
        szText += strcspn(szText, ";");
        szText += *szText == ';';
    }
    // (3, 4, 0) has the square sum 25 and becomes (0.6, 0.8, 0). A zero vector has no direction
    // and stays, which also avoids dividing by 0.
    if (m_bNormalize && fSquares > 0) {
        for (float& fPart : parts)
            fPart /= std::sqrt(fSquares);
    }
    return parts;
}

void CXTPPropertyGridItemVector::SetParts(const std::vector<float>& parts)
{
    m_Parts = parts;
    // The bound array must have room for as many floats as there are parts, and must outlive this
    // item.
    if (m_pBound)
        std::copy(parts.begin(), parts.end(), m_pBound);
    StoreText(PartsToString(parts).c_str());
    UpdateChilds();
}

void CXTPPropertyGridItemVector::UpdateChilds()
{
    // Does nothing until OnAddChildItem has made the children, which stand in the order of the
    // parts.
    for (size_t i = 0; i < GetChildren().size(); ++i)
        GetChildren()[i]->SetValue(FormatNumber(m_szFormat, m_Parts[i]).c_str());
}

void CXTPPropertyGridItemVector::SetValue(const char* szValue)
{
    if (IsValue(szValue))
        SetParts(StringToParts(szValue));
}

bool CXTPPropertyGridItemVector::IsValue(const char* szText) const { return IsNumbers(szText, ";"); }

void CXTPPropertyGridItemVector::OnAddChildItem()
{
    // One caption for each part, so an item with children has four parts at most.
    static const char* const captions[] = {"X", "Y", "Z", "W"};
    if (!GetChildren().empty())
        return;
    for (size_t i = 0; i < m_Parts.size(); ++i)
        AddChildItem(new CXTPPropertyGridItemVectorAxis(captions[i], i));
    UpdateChilds();
}
