#pragma once
#include "toolkit.h"

/// Edits the numbers of a vector as one text, and each of them in a child item.
class CXTPPropertyGridItemVector : public CXTPPropertyGridItem
{
public:
    /// pBound: three floats that follow the value; not owned.
    CXTPPropertyGridItemVector(const char* szCaption, float x, float y, float z, float* pBound = nullptr);

    void SetVector(float x, float y, float z) { SetParts({x, y, z}); }
    const std::vector<float>& GetParts() const { return m_Parts; }

    void SetValue(const char* szValue) override;
    bool IsValue(const char* szText) const override;
    void OnAddChildItem() override;

    bool m_bNormalize = false;   // keeps a typed vector at length 1

protected:
    /// Other counts and texts of numbers, for derived items.
    CXTPPropertyGridItemVector(const char* szCaption, std::vector<float> parts, const char* szFormat, float* pBound = nullptr);
    void SetParts(const std::vector<float>& parts);

private:
    friend class CXTPPropertyGridItemVectorAxis;
    CString PartsToString(const std::vector<float>& parts) const;
    std::vector<float> StringToParts(const char* szText) const;
    void UpdateChilds();

    std::vector<float> m_Parts;
    const char* m_szFormat;   // of one number
    float* m_pBound;
};
