// The properties of font looks, texture pages and their pieces.
#include "ImageUVProperty.h"
#include "MainFrm.h"
#include "PropertySource.h"
#include "TwLanguage.h"
#include "TwUiFontAttrManager.h"
#include "TwUiToolView.h"
#include "TwUiUVManager.h"
#include "WindowTools.h"
#include "resource.h"
#include "twkernel.h"
#include <algorithm>
#include <cmath>

namespace {

enum PropertyID
{
    FONT_NAME = 69,
    FONT_EDIT,
    FONT_RESET,
    FONT_TYPE,
    FONT_COLOR,
    FONT_ALPHA,
    FONT_SCALE_X,
    FONT_SCALE_Y,
    FONT_STYLE,
    FONT_ALIGN,
    FONT_SPACE,
    FONT_LINE_SPACE,
    FONT_WRAP,
    FONT_TRUNCATE,
    FONT_IGNORE,
    TEXTURE_NAME,
    TEXTURE_ID,
    TEXTURE_FILE,
    TEXTURE_LOCAL,
    UV_NAME,
    UV_ID,
    UV_U1,
    UV_V1,
    UV_U2,
    UV_V2,
    UV_WIDTH,
    UV_HEIGHT,
    SHOW_UV_BLOCK,
    SHOW_UV_ID = 99
};

// Font looks

struct FontValue
{
    int nID;
    int (*pfnGet)(const TwUiFontAttr&);
    void (*pfnSet)(TwUiFontAttr&, int);
    int nMin = -1, nMax = -1;
    std::vector<CString> choices = {};   // texts of 0, 1, ...
};

template <auto M>
FontValue Value(int nID, std::vector<CString> choices = {})
{
    return {nID,
            [](const TwUiFontAttr& attr) { return int(attr.*M); },
            [](TwUiFontAttr& attr, int nValue) { attr.*M = static_cast<std::remove_reference_t<decltype(attr.*M)>>(nValue); },
            -1,
            -1,
            std::move(choices)};
}

constexpr float FULL = 255, PERCENT = 100;

/// Scales are shown in percent. A tag holds both of them up to this.
template <auto M>
FontValue Scale(int nID)
{
    return {nID, [](const TwUiFontAttr& attr) { return int(std::lround(attr.*M * PERCENT)); },
            [](TwUiFontAttr& attr, int nValue) { attr.*M = float(nValue) / PERCENT; }, 1, 99999};
}

const std::vector<FontValue>& GetFontValues()
{
    static const std::vector<CString> offOn = {"False", "True"};
    static const std::vector<FontValue> values = {
        Value<&TwUiFontAttr::bReset>(FONT_RESET, offOn),
        Value<&TwUiFontAttr::nType>(FONT_TYPE, {"Default", "Addition"}),
        {FONT_ALPHA, [](const TwUiFontAttr& attr) { return int(std::lround(attr.fColor[3] * FULL)); },
         [](TwUiFontAttr& attr, int nValue) { attr.fColor[3] = float(nValue) / FULL; }, 0, 255},
        Scale<&TwUiFontAttr::fScaleX>(FONT_SCALE_X),
        Scale<&TwUiFontAttr::fScaleY>(FONT_SCALE_Y),
        Value<&TwUiFontAttr::nStyle>(FONT_STYLE, {"Regular", "Italic"}),
        Value<&TwUiFontAttr::nAlign>(FONT_ALIGN, {"Align left", "Align center", "Align right"}),
        Value<&TwUiFontAttr::nSpace>(FONT_SPACE),
        Value<&TwUiFontAttr::nLineSpace>(FONT_LINE_SPACE),
        Value<&TwUiFontAttr::bWrap>(FONT_WRAP, offOn),
        Value<&TwUiFontAttr::bTruncate>(FONT_TRUNCATE, offOn),
        Value<&TwUiFontAttr::bIgnore>(FONT_IGNORE, offOn),
    };
    return values;
}

const FontValue* FindFontValue(int nID)
{
    const std::vector<FontValue>& values = GetFontValues();
    const auto value = std::find_if(values.begin(), values.end(), [nID](const FontValue& v) { return v.nID == nID; });
    return value == values.end() ? nullptr : &*value;
}

class FontProperties : public CPropertySource
{
public:
    explicit FontProperties(int nAttr) : m_nAttr(nAttr) {}

    const PropertyTable& GetTable() const override
    {
        static const PropertyTable table = {{"Misc",
                                             "Font Misc",
                                             {{FONT_NAME, "Attribute Name", PROPERTY_TEXT, "Font Attribute List and Add/Remove"},
                                              {FONT_EDIT, "Enable Edit", PROPERTY_CHECK, "Enable Edit On/Off"}}},
                                            {"Font Attribute",
                                             "Font Attribute Infomation",
                                             {{FONT_RESET, "Reset", PROPERTY_CHECK, "Reset On/Off"},
                                              {FONT_TYPE, "Type", PROPERTY_CHOICE, "Default / Addition"},
                                              {FONT_COLOR, "Color RGB", PROPERTY_COLOR, "color Red, Green, Blue (max : 255)"},
                                              {FONT_ALPHA, "Color Alpha", PROPERTY_NUMBER, "color Alpha (max : 255)"},
                                              {FONT_SCALE_X, "Width Scale", PROPERTY_NUMBER, "Width Scale(%)"},
                                              {FONT_SCALE_Y, "Hieght Scale", PROPERTY_NUMBER, "Hieght Scale(%)"},
                                              {FONT_STYLE, "Style", PROPERTY_CHOICE, "Regular / Italic"},
                                              {FONT_ALIGN, "Align", PROPERTY_CHOICE, "Align - left/center/right"},
                                              {FONT_SPACE, "Word space", PROPERTY_NUMBER, "Word space"},
                                              {FONT_LINE_SPACE, "Line space", PROPERTY_NUMBER, "Line space"},
                                              {FONT_WRAP, "Word Wrap", PROPERTY_CHECK, "Word Wrap On/Off"},
                                              {FONT_TRUNCATE, "Truncate", PROPERTY_CHECK, "Truncate On/Off"},
                                              {FONT_IGNORE, "Ignore", PROPERTY_CHECK, "Ignore On/Off"}}}};
        return table;
    }

    CString GetValue(int nID) const override
    {
        const TwUiFontAttrInfo* pInfo = g_UiFontAttr.GetAttrInfo(m_nAttr);
        if (!pInfo)
            return "";
        const TwUiFontAttr& attr = pInfo->Values;
        if (nID == FONT_NAME)
            return pInfo->Name;
        if (nID == FONT_EDIT)
            return BoolText(pInfo->bEdit);
        if (nID == FONT_COLOR) {
            CString strColor;
            for (int i = 0; i < 3; ++i)
                strColor += (i ? "; " : "") + std::to_string(std::lround(attr.fColor[i] * FULL));
            return strColor;
        }
        const FontValue& value = *FindFontValue(nID);
        const int nValue = value.pfnGet(attr);
        return value.choices.empty() ? std::to_string(nValue) : value.choices[std::clamp<size_t>(nValue, 0, value.choices.size() - 1)];
    }

    void SetValue(int nID, const CString& strValue) override
    {
        const TwUiFontAttrInfo* pInfo = g_UiFontAttr.GetAttrInfo(m_nAttr);
        if (!pInfo)
            return;
        TwUiFontAttr attr = pInfo->Values;
        if (nID == FONT_NAME) {
            if (!CheckHeaderName(strValue, "TwUiFontAttrID.h") || !CTwUiToolDoc::Get()->RenameFont(m_nAttr, strValue))
                return;
        } else if (nID == FONT_EDIT) {
            g_UiFontAttr.SetEdit(m_nAttr, ToBool(strValue));
        } else if (nID == FONT_COLOR) {
            int parts[3] = {0, 0, 0};
            sscanf(strValue.c_str(), "%d ; %d ; %d", &parts[0], &parts[1], &parts[2]);
            for (int i = 0; i < 3; ++i)
                attr.fColor[i] = float(parts[i]) / FULL;
        } else {
            const FontValue& value = *FindFontValue(nID);
            const auto choice = std::find(value.choices.begin(), value.choices.end(), strValue);
            value.pfnSet(attr, value.choices.empty() ? ToNumber(strValue) : int(choice - value.choices.begin()));
        }
        if (nID > FONT_EDIT)
            g_UiFontAttr.SetAttr(m_nAttr, attr);
        CMainFrame::SendToPane(ID_PANE_FONT_LIST, UWM_SELECT_FONT_ATTR, 1, m_nAttr);
        CTwUiToolView::Redraw();
    }

    bool IsReadOnly(int nID) const override
    {
        const TwUiFontAttrInfo* pInfo = g_UiFontAttr.GetAttrInfo(m_nAttr);
        if (nID == FONT_NAME)
            return g_Language.GetIndex() != TwLANGUAGE_ENG;
        return nID != FONT_EDIT && !(pInfo && pInfo->bEdit);
    }

    std::vector<CString> GetChoices(int nID) const override { return FindFontValue(nID)->choices; }

    void GetRange(int nID, int* pMin, int* pMax) const override
    {
        *pMin = FindFontValue(nID)->nMin;
        *pMax = FindFontValue(nID)->nMax;
    }

private:
    int m_nAttr;
};

// Texture pages

const std::vector<PropertyCategory> PAGE_CATEGORIES = {{"Texture Id",
                                                        "Texture Id Info",
                                                        {{TEXTURE_NAME, "Name", PROPERTY_TEXT, "Textrue Name"},
                                                         {TEXTURE_ID, "ID", PROPERTY_TEXT, "Texture ID"},
                                                         {TEXTURE_FILE, "File Name", PROPERTY_TEXT, "Texture File Name"},
                                                         {TEXTURE_LOCAL, "Local", PROPERTY_TEXT, "Localized Texture"}}},
                                                       {"Edit Condition",
                                                        "Edit Condition",
                                                        {{SHOW_UV_BLOCK, "Show UV Block", PROPERTY_CHECK, "Show UV Block On/Off"},
                                                         {SHOW_UV_ID, "Show UV Id", PROPERTY_CHECK, "Show UV Index On/Off"}}}};

PropertyTable MakePieceTable()
{
    PropertyTable table = {{"UV Id", "UV Id Info", {{UV_NAME, "Name", PROPERTY_TEXT, "UV Name"}, {UV_ID, "ID", PROPERTY_TEXT, "UV ID"}}},
                           {"UV Coordinates",
                            "UV Coordinates Info",
                            {{UV_U1, "U1", PROPERTY_NUMBER, "U1 Coordinates"},
                             {UV_V1, "V1", PROPERTY_NUMBER, "V1 Coordinates"},
                             {UV_U2, "U2", PROPERTY_NUMBER, "U2 Coordinates"},
                             {UV_V2, "V2", PROPERTY_NUMBER, "V2 Coordinates"},
                             {UV_WIDTH, "Width", PROPERTY_NUMBER, "UV Width"},
                             {UV_HEIGHT, "Height", PROPERTY_NUMBER, "UV Height"}}}};
    table.insert(table.end(), PAGE_CATEGORIES.begin(), PAGE_CATEGORIES.end());
    return table;
}

class TextureProperties : public CPropertySource
{
public:
    const PropertyTable& GetTable() const override
    {
        static const PropertyTable pieceTable = MakePieceTable();
        return m_nUV == -1 ? PAGE_CATEGORIES : pieceTable;
    }

    CString GetValue(int nID) const override
    {
        const int nPage = g_UiUV.m_nCurTexture;
        const char* szName = g_UiUV.GetTextureName(nPage);
        switch (nID) {
        case TEXTURE_NAME:
            return szName ? szName : "";
        case TEXTURE_ID:
            return szName ? std::to_string(g_UiUV.GetTextureUnit(nPage)) : "";
        case TEXTURE_FILE:
            return szName ? Kernel().GetTextureName(nPage) : "";
        case TEXTURE_LOCAL:
            return g_UiUV.GetTextureLocal(nPage) ? "true" : "false";
        case SHOW_UV_BLOCK:
            return BoolText(g_UiUV.m_bShowUVRect);
        case SHOW_UV_ID:
            return BoolText(g_UiUV.m_bShowUVID);
        default:
            return GetPieceValue(nID);
        }
    }

    void SetValue(int nID, const CString& strValue) override
    {
        switch (nID) {
        case TEXTURE_NAME:
            if (!CheckPieceName(strValue))
                return;
            g_UiUV.SetTextureName(g_UiUV.m_nCurTexture, strValue.c_str());
            break;
        case SHOW_UV_BLOCK:
            g_UiUV.m_bShowUVRect = ToBool(strValue);
            break;
        case SHOW_UV_ID:
            g_UiUV.m_bShowUVID = ToBool(strValue);
            break;
        case UV_NAME:
            if (!CheckPieceName(strValue))
                return;
            g_UiUV.SetUVName(m_nUV, strValue.c_str());
            break;
        default:
            MoveEdge(nID, ToNumber(strValue));
            break;
        }
        CImageUVProperty::Get()->UpdateSelectedRow();
        CTwUiToolView::Redraw();
    }

    bool IsReadOnly(int nID) const override
    {
        return nID == TEXTURE_ID || nID == TEXTURE_FILE || nID == TEXTURE_LOCAL || nID == UV_ID ||
               (nID == TEXTURE_NAME && GetValue(nID).empty());
    }

    void GetRange(int nID, int* pMin, int* pMax) const override
    {
        const SIZE size = g_UiUV.GetCurTextureSize();
        *pMin = 0;
        *pMax = nID == UV_U1 || nID == UV_U2 || nID == UV_WIDTH ? size.cx : size.cy;
    }

private:
    /// Pages and pieces stand in one header.
    static bool CheckPieceName(const CString& strName)
    {
        if (!g_UiUV.HasTextureName(strName.c_str()) && !g_UiUV.HasUVName(strName.c_str()))
            return CheckHeaderName(strName, "TwUiUVID.h");
        ShowWarning("The " + strName + " already there is a name which is");
        return false;
    }

    CString GetPieceValue(int nID) const
    {
        const TwUiUV* pUV = g_UiUV.FindUV(m_nUV);
        if (!pUV)
            return "";
        switch (nID) {
        case UV_NAME:
            return pUV->Name;
        case UV_ID:
            return std::to_string(pUV->nID);
        case UV_WIDTH:
            return std::to_string(pUV->right - pUV->left);
        case UV_HEIGHT:
            return std::to_string(pUV->bottom - pUV->top);
        default:
            const int edges[] = {pUV->left, pUV->top, pUV->right, pUV->bottom};
            return std::to_string(edges[nID - UV_U1]);
        }
    }

    /// An edge that would pass its opposite one stops a texel before it.
    void MoveEdge(int nID, int nValue)
    {
        const TwUiUV* pUV = g_UiUV.FindUV(m_nUV);
        if (!pUV)
            return;
        int u1 = pUV->left, v1 = pUV->top, u2 = pUV->right, v2 = pUV->bottom;
        const auto moveLow = [nValue](int& nLow, int nHigh, const char* szRefusal) {
            nLow = std::min(nValue, nHigh - 1);
            if (nValue >= nHigh)
                ShowWarning(szRefusal);
        };
        const auto moveHigh = [nValue](int nLow, int& nHigh, const char* szRefusal) {
            nHigh = std::max(nValue, nLow + 1);
            if (nValue <= nLow)
                ShowWarning(szRefusal);
        };
        switch (nID) {
        case UV_U1:
            moveLow(u1, u2, "The U1 grows, or the U2 compared to.");
            break;
        case UV_V1:
            moveLow(v1, v2, "The V1 grows, or the V2 compared to.");
            break;
        case UV_U2:
            moveHigh(u1, u2, "The U1 is smaller the U2, or than, it is same.");
            break;
        case UV_V2:
            moveHigh(v1, v2, "The V1 is smaller the V2, or than, it is same.");
            break;
        case UV_WIDTH:
            u2 = u1 + nValue;
            break;
        case UV_HEIGHT:
            v2 = v1 + nValue;
            break;
        }
        g_UiUV.SetUVRect(m_nUV, u1, v1, u2, v2);
    }

    int m_nUV = g_UiUV.m_nSelectedUV;
};

}

std::unique_ptr<CPropertySource> MakeFontProperties(int nAttr) { return std::make_unique<FontProperties>(nAttr); }
std::unique_ptr<CPropertySource> MakeTextureProperties() { return std::make_unique<TextureProperties>(); }
