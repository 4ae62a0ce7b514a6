#pragma once
#include "CustomItems.h"
#include "PropertyGridItemVector.h"

/// A colour as "red,green,blue", each from 0 to 255. Its button opens a dialog that shows every change in the view.
class CTwColorItem : public CXTPPropertyGridItemColor
{
public:
    CTwColorItem(const char* szCaption, const float* pColor);

    void SetValue(const char* szValue) override;
    void OnInplaceButtonDown() override;
};

class CTwFloatItem : public CCustomItemFloat
{
public:
    using CCustomItemFloat::CCustomItemFloat;
    float GetFloat() const { return float(GetDouble()); }
};

class CTwVector3Item : public CXTPPropertyGridItemVector
{
public:
    CTwVector3Item(const char* szCaption, float x, float y, float z) : CXTPPropertyGridItemVector(szCaption, {x, y, z}, "%.6f") {}
};

class CTwVector4Item : public CXTPPropertyGridItemVector
{
public:
    CTwVector4Item(const char* szCaption, float x, float y, float z, float w) : CXTPPropertyGridItemVector(szCaption, {x, y, z, w}, "%.6f")
    {}
};
