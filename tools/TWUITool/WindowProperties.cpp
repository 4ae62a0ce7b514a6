// The properties of windows: the rows of each type, their values, and what may be changed when.
#include "CtrlPropertyView.h"
#include "ImageDlg.h"
#include "MainFrm.h"
#include "TextTableDlg.h"
#include "TextTools.h"
#include "TwUiButton.h"
#include "TwUiClassIDManager.h"
#include "TwUiFontAttrManager.h"
#include "TwUiImageCtrl.h"
#include "TwUiListBox.h"
#include "TwUiListCtrl.h"
#include "TwUiPicture.h"
#include "TwUiSlider.h"
#include "TwUiSystem.h"
#include "TwUiToolView.h"
#include "TwUiUVManager.h"
#include "WindowTools.h"
#include "resource.h"
#include <algorithm>

namespace {

enum PropertyID
{
    NAME,
    CLASS_ID,
    TYPE,
    ENABLE_FOCUS,
    ENABLE_MOVE,
    SHOW,
    DRAG_AND_DROP,
    ABSOLUTE_X,
    ABSOLUTE_Y,
    RELATIVE_X,
    RELATIVE_Y,
    WIDTH,
    HEIGHT,
    IMAGE_MODE,
    ACTUAL_SIZE,
    UV_SELECT,
    UV_DEFAULT,
    UV_DISABLE,
    TEXT_X = 21,
    TEXT_Y,
    TEXT_ID,
    FONT_SELECTED,
    FONT_DEFAULT,
    FONT_DISABLE,
    BUTTON_MODE,
    GROUP,
    CHECK,
    LINES,
    COLUMNS,
    SHOW_SELBOX,
    SELBOX_UV_SELECT,
    SELBOX_UV_DEFAULT,
    SELBOX_UV_DISABLE,
    SELBOX_BLOCK_SELECT,
    SELBOX_BLOCK_DEFAULT,
    SELBOX_BLOCK_DISABLE,
    FILE_NAME,
    FILE_LOCAL,
    FILE_U1,
    FILE_V1,
    FILE_U2,
    FILE_V2,
    REAL_SIZE,
    REVERSE,
    ROTATE,
    SLIDER_TYPE,
    ORIENTATION,
    MIN_RANGE,
    MAX_RANGE,
    BAR_WIDTH,
    BAR_HEIGHT,
    BAR_UV_SELECT,
    BAR_UV_DEFAULT,
    BAR_UV_DISABLE,
    LINE_UV,
    BAR1_UV_SELECT,
    BAR1_UV_DEFAULT,
    BAR1_UV_DISABLE,
    BAR2_UV_SELECT,
    BAR2_UV_DEFAULT,
    BAR2_UV_DISABLE,
    BASE_UV,
    ADD_X,
    ADD_Y,
    ADD_WIDTH,
    ADD_HEIGHT
};

enum ImageMode
{
    MODE_NONE = -1,
    MODE_DEFAULT,
    MODE_UV,
    MODE_BLOCK,
    MODE_FILE
};

// Rows

template <int MODE>
bool HasMode(const TwUiWindow& window)
{
    return window.m_nImageMode == MODE;
}

int GetSliderType(const TwUiWindow& window) { return static_cast<const TwUiSlider&>(window).m_nSdType; }

const PropertyCategory MISC = {"Misc",
                               "Control Misc Infomation",
                               {{NAME, "Name", PROPERTY_TEXT, "Control Name"},
                                {TYPE, "Type", PROPERTY_TEXT, "Control Type"},
                                {CLASS_ID, "ID", PROPERTY_TEXT, "Control ID"}}};

const PropertyCategory ATTRIBUTE = {"Attribute",
                                    "Control Attribute Info",
                                    {{ENABLE_FOCUS, "Enable Focus", PROPERTY_CHECK, "Enable focus On/Off"},
                                     {ENABLE_MOVE, "Enable Move", PROPERTY_CHECK, "Movable On/Off"},
                                     {SHOW, "Show", PROPERTY_CHECK, "Show On/Off"},
                                     {DRAG_AND_DROP, "Drag and Drop", PROPERTY_CHECK, "Drag and Drop On/Off"}}};

const PropertyCategory PLACE = {"Position and Size",
                                "Control Position and Size Info",
                                {{ABSOLUTE_X, "Absolute Pos X", PROPERTY_NUMBER, "Absolute Coordinates X"},
                                 {ABSOLUTE_Y, "Absolute Pos Y", PROPERTY_NUMBER, "Absolute Coordinates Y"},
                                 {WIDTH, "Width", PROPERTY_NUMBER, "Control Width"},
                                 {HEIGHT, "Height", PROPERTY_NUMBER, "Control Height"},
                                 {RELATIVE_X, "Relative Pos X", PROPERTY_NUMBER, "Relative Coordinates X"},
                                 {RELATIVE_Y, "Relative Pos Y", PROPERTY_NUMBER, "Relative Coordinates Y"}}};

const PropertyCategory IMAGE = {
    "Image Mode",
    "Control Image Mode",
    {{IMAGE_MODE, "Image Mode", PROPERTY_CHOICE, "Image Mode"}, {ACTUAL_SIZE, "Actual Size", PROPERTY_BUTTON, "Makes at actual size."}}};

const PropertyCategory UV = {"UV Mode",
                             "Control Image UV Mode",
                             {{UV_SELECT, "Select UV", PROPERTY_BUTTON, "Select UV Image "},
                              {UV_DEFAULT, "Default UV", PROPERTY_BUTTON, "Default UV Image "},
                              {UV_DISABLE, "Disable UV", PROPERTY_BUTTON, "Disable UV Image "}},
                             HasMode<MODE_UV>};

const PropertyRow TEXT_ID_ROW = {TEXT_ID, "Text Id", PROPERTY_BUTTON, ""};

const std::vector<PropertyRow> TEXT_ROWS = {{TEXT_X, "Text Pos X", PROPERTY_NUMBER, "Text Position X"},
                                            {TEXT_Y, "Text Pos Y", PROPERTY_NUMBER, "Text Position Y"},
                                            {FONT_SELECTED, "Selected Font", PROPERTY_CHOICE, "Selected font type"},
                                            {FONT_DEFAULT, "Defaulted Font", PROPERTY_CHOICE, "Defaulted font type"},
                                            {FONT_DISABLE, "Disable Font", PROPERTY_CHOICE, "Disable font type"}};

const PropertyCategory TEXT = {"Text Info", "Text Infomation", TEXT_ROWS};

PropertyCategory MakeButtonText()
{
    PropertyCategory text = TEXT;
    text.rows.insert(text.rows.begin(), TEXT_ID_ROW);
    return text;
}

const PropertyRow LINES_ROW = {LINES, "Lines", PROPERTY_NUMBER, "List Line Count"};
const PropertyRow SELBOX_ROW = {SHOW_SELBOX, "Show Sel box", PROPERTY_CHECK, "Show Selected Item Box"};
const PropertyRow BASE_ROW = {BASE_UV, "Base", PROPERTY_BUTTON, "Slider Base Image"};
const PropertyRow BAR_SELECT_ROW = {BAR_UV_SELECT, "Select", PROPERTY_BUTTON, "Select Bar UV Image"};
const PropertyRow BAR_DEFAULT_ROW = {BAR_UV_DEFAULT, "Default", PROPERTY_BUTTON, "Default Bar UV Image"};
const PropertyRow BAR_DISABLE_ROW = {BAR_UV_DISABLE, "Disable", PROPERTY_BUTTON, "Disable Bar UV Image"};

/// Of the window's type; null: it has none. Check buttons are buttons in one of their modes.
const PropertyTable* FindTable(const TwUiWindow& window)
{
    static const std::vector<PropertyTable> tables = {
        {MISC, ATTRIBUTE, PLACE, IMAGE, UV},
        {MISC,
         ATTRIBUTE,
         PLACE,
         {"Button Info",
          "Control Button Infomation",
          {{BUTTON_MODE, "Button Mode", PROPERTY_CHOICE, "Button Mode"},
           {GROUP, "Group Id", PROPERTY_NUMBER, "Group Index"},
           {CHECK, "Check", PROPERTY_CHECK, "Check On/Off"}}},
         MakeButtonText(),
         IMAGE,
         UV},
        {MISC,
         ATTRIBUTE,
         PLACE,
         {"List Info", "Control List Infomation", {LINES_ROW, SELBOX_ROW}},
         TEXT,
         IMAGE,
         {"Select Box UV",
          "Control List Select Box UV",
          {{SELBOX_UV_SELECT, "Select UV", PROPERTY_BUTTON, "Select UV Image "},
           {SELBOX_UV_DEFAULT, "Default UV", PROPERTY_BUTTON, "Default UV Image "},
           {SELBOX_UV_DISABLE, "Disable UV", PROPERTY_BUTTON, "Disable UV Image "}},
          HasMode<MODE_UV>},
         {"Select Box Block",
          "Control List Select Box Block",
          {{SELBOX_BLOCK_SELECT, "Select Block", PROPERTY_BUTTON, "Select Block Image"},
           {SELBOX_BLOCK_DEFAULT, "Default Block", PROPERTY_BUTTON, "Default Block Image"},
           {SELBOX_BLOCK_DISABLE, "Disable Block", PROPERTY_BUTTON, "Disable Block Image"}},
          HasMode<MODE_BLOCK>},
         UV},
        {MISC,
         ATTRIBUTE,
         PLACE,
         {"List Info", "Control List Infomation", {LINES_ROW, {COLUMNS, "Column", PROPERTY_NUMBER, "List Column Count"}, SELBOX_ROW}},
         TEXT,
         IMAGE,
         UV},
        {MISC,
         ATTRIBUTE,
         PLACE,
         {"Text Info", "Text Infomation", {TEXT_ID_ROW, {FONT_DISABLE, "Font Type", PROPERTY_CHOICE, "Font type"}}}},
        {MISC,
         ATTRIBUTE,
         PLACE,
         IMAGE,
         {"UV, Block Mode",
          "Control Image Mode",
          {{UV_DISABLE, "UV Image", PROPERTY_BUTTON, "UV Image "}},
          [](const TwUiWindow& window) { return window.m_nImageMode == MODE_UV || window.m_nImageMode == MODE_BLOCK; }},
         {"Image File Mode",
          "Load Image File",
          {{FILE_NAME, "Filename", PROPERTY_BUTTON, "Texture Filename"},
           {FILE_LOCAL, "Local", PROPERTY_CHECK, "Localizes Texture"},
           {FILE_U1, "U1", PROPERTY_NUMBER, "U1 Coordinates"},
           {FILE_V1, "V1", PROPERTY_NUMBER, "V1 Coordinates"},
           {FILE_U2, "U2", PROPERTY_NUMBER, "U2 Coordinates"},
           {FILE_V2, "V2", PROPERTY_NUMBER, "V2 Coordinates"},
           {REAL_SIZE, "Real Size", PROPERTY_CHECK, "Makes at actual size."},
           {REVERSE, "Reverse", PROPERTY_CHECK, "Reverse On/Off"},
           {ROTATE, "Rotate", PROPERTY_NUMBER, "Radian 0 - 360"}},
          HasMode<MODE_FILE>}},
        {MISC,
         ATTRIBUTE,
         PLACE,
         {"Slider Info",
          "Slider Infomation",
          {{SLIDER_TYPE, "Type", PROPERTY_CHOICE, "Slider Type"},
           {ORIENTATION, "Orientation", PROPERTY_CHOICE, "One of : Horizonal, Vertical"},
           {MIN_RANGE, "Min Range", PROPERTY_NUMBER, "Slider Min Range"},
           {MAX_RANGE, "Max Range", PROPERTY_NUMBER, "Slider Max Range"},
           {BAR_WIDTH, "Bar Width", PROPERTY_NUMBER, "Slider Bar Width"},
           {BAR_HEIGHT, "Bar Height", PROPERTY_NUMBER, "Slider BAr Height"}}},
         {"Text Info", "Text Infomation", TEXT_ROWS, [](const TwUiWindow& window) { return GetSliderType(window) != TwUiSDTYPE_NORMAL; }},
         IMAGE,
         {"Normal UV",
          "Slider Normal UV Mode",
          {BAR_SELECT_ROW, BAR_DEFAULT_ROW, BAR_DISABLE_ROW, {LINE_UV, "Line", PROPERTY_BUTTON, "Slider Line Image"}, BASE_ROW},
          [](const TwUiWindow& window) { return window.m_nImageMode == MODE_UV && GetSliderType(window) == TwUiSDTYPE_NORMAL; }},
         {"Gauge UV",
          "Slider Gauge UV Mode",
          {BAR_SELECT_ROW, BAR_DEFAULT_ROW, BAR_DISABLE_ROW, BASE_ROW},
          [](const TwUiWindow& window) { return window.m_nImageMode == MODE_UV && GetSliderType(window) == TwUiSDTYPE_GAUGE; }},
         {"Etc UV",
          "Slider Etc UV Mode",
          {{BAR1_UV_SELECT, "Bar1 - Select", PROPERTY_BUTTON, "Select Bar UV Image"},
           {BAR1_UV_DEFAULT, "------ Default", PROPERTY_BUTTON, "Default Bar UV Image"},
           {BAR1_UV_DISABLE, "------ Disable", PROPERTY_BUTTON, "Disable Bar UV Image"},
           {BAR2_UV_SELECT, "Bar2 - Select", PROPERTY_BUTTON, "Select Bar UV Image"},
           {BAR2_UV_DEFAULT, "------ Default", PROPERTY_BUTTON, "Default Bar UV Image"},
           {BAR2_UV_DISABLE, "------ Disable", PROPERTY_BUTTON, "Disable Bar UV Image"},
           BASE_ROW},
          [](const TwUiWindow& window) {
              const int nType = GetSliderType(window);
              return window.m_nImageMode == MODE_UV && (nType == TwUiSDTYPE_NUMERAL || nType == TwUiSDTYPE_TEXT);
          }}},
    };
    const size_t nType = size_t(window.m_nType == TwUiTYPE_CHECKBUTTON ? TwUiTYPE_BUTTON : window.m_nType);
    return nType < tables.size() ? &tables[nType] : nullptr;
}

// Values: every one but names and texts is a number of the window

struct WindowValue
{
    int nID;
    int (*pfnGet)(const TwUiWindow&);
    void (*pfnSet)(TwUiWindow&, int);
    int nMin = -1, nMax = -1;   // -1: no limit
};

template <class>
struct Member;
template <class C, class V>
struct Member<V C::*>
{
    using Class = C;
};
template <auto M>
using ClassOfMember = typename Member<decltype(M)>::Class;

/// A number or switch that the window keeps.
template <auto M>
constexpr WindowValue Value(int nID, int nMin = -1, int nMax = -1)
{
    return {nID, [](const TwUiWindow& window) { return int(static_cast<const ClassOfMember<M>&>(window).*M); },
            [](TwUiWindow& window, int nValue) {
                auto& value = static_cast<ClassOfMember<M>&>(window).*M;
                value = static_cast<std::remove_reference_t<decltype(value)>>(nValue);
            },
            nMin, nMax};
}

/// One of the numbers for the window's states.
template <auto M, int STATE>
constexpr WindowValue State(int nID)
{
    return {nID, [](const TwUiWindow& window) { return (static_cast<const ClassOfMember<M>&>(window).*M)[STATE]; },
            [](TwUiWindow& window, int nValue) { (static_cast<ClassOfMember<M>&>(window).*M)[STATE] = nValue; }};
}

template <DWORD STYLE, bool ON>
constexpr WindowValue Style(int nID)
{
    return {nID, [](const TwUiWindow& window) { return int(((window.m_dwStyle & STYLE) != 0) == ON); },
            [](TwUiWindow& window, int nValue) { window.SetStyle(STYLE, (nValue != 0) == ON); }};
}

/// A place or length.
constexpr WindowValue Pixels(int nID, int (*pfnGet)(const TwUiWindow&), void (*pfnSet)(TwUiWindow&, int))
{
    constexpr int nMost = TwUiMAX_PIXELS / 2;   // what a window holds lies beside it
    return {nID, pfnGet, pfnSet, -nMost, nMost};
}

template <auto EDGE>
constexpr WindowValue FileEdge(int nID)
{
    return Pixels(
        nID, [](const TwUiWindow& window) { return int(static_cast<const TwUiImageCtrl&>(window).m_rcUV.*EDGE); },
        [](TwUiWindow& window, int nValue) { static_cast<TwUiImageCtrl&>(window).m_rcUV.*EDGE = nValue; });
}

int ParentX(const TwUiWindow& window) { return window.m_pParent ? window.m_pParent->m_nX : 0; }
int ParentY(const TwUiWindow& window) { return window.m_pParent ? window.m_pParent->m_nY : 0; }

template <auto OF_BOX, auto OF_LIST>
int GetListValue(const TwUiWindow& window)
{
    return int(window.m_nType == TwUiTYPE_LISTBOX ? static_cast<const TwUiListBox&>(window).*OF_BOX
                                                  : static_cast<const TwUiListCtrl&>(window).*OF_LIST);
}

const WindowValue WINDOW_VALUES[] = {
    Style<TwUiSTYLE_DISABLED, false>(ENABLE_FOCUS),
    Style<TwUiSTYLE_MOVABLE, true>(ENABLE_MOVE),
    Style<TwUiSTYLE_VISIBLE, true>(SHOW),
    {DRAG_AND_DROP, [](const TwUiWindow& w) { return int((w.m_dwStyle & TwUiSTYLE_NOCLAMP) != 0); }, [](TwUiWindow&, int) {}},
    Pixels(
        ABSOLUTE_X, [](const TwUiWindow& w) { return w.m_nX; }, [](TwUiWindow& w, int n) { w.SetPos(n, w.m_nY); }),
    Pixels(
        ABSOLUTE_Y, [](const TwUiWindow& w) { return w.m_nY; }, [](TwUiWindow& w, int n) { w.SetPos(w.m_nX, n); }),
    Pixels(
        RELATIVE_X, [](const TwUiWindow& w) { return w.m_nX - ParentX(w); },
        [](TwUiWindow& w, int n) { w.SetPos(ParentX(w) + n, w.m_nY); }),
    Pixels(
        RELATIVE_Y, [](const TwUiWindow& w) { return w.m_nY - ParentY(w); },
        [](TwUiWindow& w, int n) { w.SetPos(w.m_nX, ParentY(w) + n); }),
    Pixels(
        WIDTH, [](const TwUiWindow& w) { return w.m_nWidth; }, [](TwUiWindow& w, int n) { w.ResizeEdge(1, w.m_nX + n, 0); }),
    Pixels(
        HEIGHT, [](const TwUiWindow& w) { return w.m_nHeight; }, [](TwUiWindow& w, int n) { w.ResizeEdge(3, 0, w.m_nY + n); }),
    Value<&TwUiWindow::m_nImageMode>(IMAGE_MODE),
    State<&TwUiWindow::m_nUV, TwUiSTATE_ACTIVE>(UV_SELECT),
    State<&TwUiWindow::m_nUV, TwUiSTATE_NORMAL>(UV_DEFAULT),
    State<&TwUiWindow::m_nUV, TwUiSTATE_DISABLED>(UV_DISABLE),
    Value<&TwUiWindow::m_nTextPosX>(TEXT_X, -TwUiMAX_PIXELS, TwUiMAX_PIXELS),
    Value<&TwUiWindow::m_nTextPosY>(TEXT_Y, -TwUiMAX_PIXELS, TwUiMAX_PIXELS),
    State<&TwUiWindow::m_nFontAttr, TwUiSTATE_ACTIVE>(FONT_SELECTED),
    State<&TwUiWindow::m_nFontAttr, TwUiSTATE_NORMAL>(FONT_DEFAULT),
    State<&TwUiWindow::m_nFontAttr, TwUiSTATE_DISABLED>(FONT_DISABLE),
    Value<&TwUiButton::m_nMode>(BUTTON_MODE),
    Value<&TwUiButton::m_nGroup>(GROUP, -TwUiMAX_COUNT, TwUiMAX_COUNT),
    Value<&TwUiButton::m_bChecked>(CHECK),
    {LINES, GetListValue<&TwUiListBox::m_nLine, &TwUiListCtrl::m_nLine>,
     [](TwUiWindow& w, int n) {
         if (w.m_nType == TwUiTYPE_LISTBOX)
             static_cast<TwUiListBox&>(w).SetLine(n);
         else
             static_cast<TwUiListCtrl&>(w).SetLine(n);
     },
     1, TwUiMAX_COUNT},
    {COLUMNS, [](const TwUiWindow& w) { return static_cast<const TwUiListCtrl&>(w).m_nColumn; },
     [](TwUiWindow& w, int n) { static_cast<TwUiListCtrl&>(w).SetColumn(n); }, 1, TwUiMAX_COUNT},
    {SHOW_SELBOX, GetListValue<&TwUiListBox::m_bShowSelBox, &TwUiListCtrl::m_bShowSelBox>,
     [](TwUiWindow& w, int n) {
         if (w.m_nType == TwUiTYPE_LISTBOX)
             static_cast<TwUiListBox&>(w).m_bShowSelBox = n;
         else
             static_cast<TwUiListCtrl&>(w).m_bShowSelBox = n;
     }},
    State<&TwUiListBox::m_nSelBoxUV, TwUiSTATE_ACTIVE>(SELBOX_UV_SELECT),
    State<&TwUiListBox::m_nSelBoxUV, TwUiSTATE_NORMAL>(SELBOX_UV_DEFAULT),
    State<&TwUiListBox::m_nSelBoxUV, TwUiSTATE_DISABLED>(SELBOX_UV_DISABLE),
    Value<&TwUiImageCtrl::m_bLocal>(FILE_LOCAL),
    FileEdge<&RECT::left>(FILE_U1),
    FileEdge<&RECT::top>(FILE_V1),
    FileEdge<&RECT::right>(FILE_U2),
    FileEdge<&RECT::bottom>(FILE_V2),
    Value<&TwUiImageCtrl::m_bRealSize>(REAL_SIZE),
    Value<&TwUiImageCtrl::m_bReverse>(REVERSE),
    Value<&TwUiImageCtrl::m_nRotate>(ROTATE, 0, 359),
    Value<&TwUiSlider::m_nSdType>(SLIDER_TYPE),
    Value<&TwUiSlider::m_nSdOrientation>(ORIENTATION),
    {MIN_RANGE, [](const TwUiWindow& w) { return static_cast<const TwUiSlider&>(w).m_nMinRange; },
     [](TwUiWindow& w, int n) { static_cast<TwUiSlider&>(w).SetRange(n, static_cast<TwUiSlider&>(w).m_nMaxRange); }, 0, TwUiMAX_COUNT},
    {MAX_RANGE, [](const TwUiWindow& w) { return static_cast<const TwUiSlider&>(w).m_nMaxRange; },
     [](TwUiWindow& w, int n) { static_cast<TwUiSlider&>(w).SetRange(static_cast<TwUiSlider&>(w).m_nMinRange, n); }, 1, TwUiMAX_COUNT},
    Value<&TwUiSlider::m_nBarWidth>(BAR_WIDTH, 1, TwUiMAX_PIXELS),
    Value<&TwUiSlider::m_nBarHeight>(BAR_HEIGHT, 1, TwUiMAX_PIXELS),
    State<&TwUiSlider::m_nBarUV, TwUiSTATE_ACTIVE>(BAR_UV_SELECT),
    State<&TwUiSlider::m_nBarUV, TwUiSTATE_NORMAL>(BAR_UV_DEFAULT),
    State<&TwUiSlider::m_nBarUV, TwUiSTATE_DISABLED>(BAR_UV_DISABLE),
    Value<&TwUiSlider::m_nLineUV>(LINE_UV),
    State<&TwUiSlider::m_nBar1UV, TwUiSTATE_ACTIVE>(BAR1_UV_SELECT),
    State<&TwUiSlider::m_nBar1UV, TwUiSTATE_NORMAL>(BAR1_UV_DEFAULT),
    State<&TwUiSlider::m_nBar1UV, TwUiSTATE_DISABLED>(BAR1_UV_DISABLE),
    State<&TwUiSlider::m_nBar2UV, TwUiSTATE_ACTIVE>(BAR2_UV_SELECT),
    State<&TwUiSlider::m_nBar2UV, TwUiSTATE_NORMAL>(BAR2_UV_DEFAULT),
    State<&TwUiSlider::m_nBar2UV, TwUiSTATE_DISABLED>(BAR2_UV_DISABLE),
    Value<&TwUiSlider::m_nBaseUV>(BASE_UV),
};

const WindowValue* FindValue(int nID)
{
    const auto* pValue =
        std::find_if(std::begin(WINDOW_VALUES), std::end(WINDOW_VALUES), [nID](const WindowValue& v) { return v.nID == nID; });
    return pValue == std::end(WINDOW_VALUES) ? nullptr : pValue;
}

// Texts of values

struct Choice
{
    int nID;
    int nValue;
    const char* szText;
};
constexpr Choice CHOICES[] = {
    {IMAGE_MODE, MODE_NONE, "None"},
    {IMAGE_MODE, MODE_DEFAULT, "Default"},
    {IMAGE_MODE, MODE_UV, "UV"},
    {IMAGE_MODE, MODE_FILE, "File"},
    {BUTTON_MODE, 0, "Normal mode"},
    {BUTTON_MODE, 1, "Check button mode"},
    {SLIDER_TYPE, TwUiSDTYPE_NORMAL, "Normal"},
    {SLIDER_TYPE, TwUiSDTYPE_NUMERAL, "Numeral"},
    {SLIDER_TYPE, TwUiSDTYPE_TEXT, "Text"},
    {SLIDER_TYPE, TwUiSDTYPE_GAUGE, "Gauge"},
    {ORIENTATION, TwUiSDO_HORIZONAL, "Horizonal"},
    {ORIENTATION, TwUiSDO_VERTICAL, "Vertical"},
};

constexpr const char* TYPE_NAMES[] = {"TwUiTYPE_LAYER", "TwUiTYPE_BUTTON",    "TwUiTYPE_LISTBOX", "TwUiTYPE_LISTCTRL",
                                      "TwUiTYPE_TEXT",  "TwUiTYPE_IMAGECTRL", "TwUiTYPE_SLIDER",  "TwUiTYPE_CHECKBUTTON"};

bool IsBetween(int nID, int nFirst, int nLast) { return nID >= nFirst && nID <= nLast; }
bool IsFont(int nID) { return IsBetween(nID, FONT_SELECTED, FONT_DISABLE); }
bool IsUV(int nID)
{
    return IsBetween(nID, UV_SELECT, UV_DISABLE) || IsBetween(nID, SELBOX_UV_SELECT, SELBOX_UV_DISABLE) ||
           IsBetween(nID, BAR_UV_SELECT, BASE_UV);
}
bool IsSwitch(int nID)
{
    return IsBetween(nID, ENABLE_FOCUS, DRAG_AND_DROP) || nID == CHECK || nID == SHOW_SELBOX || nID == FILE_LOCAL || nID == REAL_SIZE ||
           nID == REVERSE;
}

CString FormatValue(int nID, int nValue)
{
    if (IsSwitch(nID))
        return BoolText(nValue != 0);
    if (IsFont(nID))
        return g_UiFontAttr.GetAttrName(nValue);
    if (IsUV(nID)) {
        const TwUiUV* pUV = g_UiUV.FindUV(nValue);
        return pUV ? pUV->Name : "";
    }
    const auto isOf = [nID](const Choice& choice) { return choice.nID == nID; };
    if (std::none_of(std::begin(CHOICES), std::end(CHOICES), isOf))
        return std::to_string(nValue);
    for (const Choice& choice : CHOICES) {
        if (isOf(choice) && choice.nValue == nValue)
            return choice.szText;
    }
    return "";
}

int ParseValue(int nID, const CString& strValue)
{
    if (IsSwitch(nID))
        return ToBool(strValue);
    if (IsFont(nID))
        return g_UiFontAttr.GetAttrID(strValue.c_str());
    for (const Choice& choice : CHOICES) {
        if (choice.nID == nID && strValue == choice.szText)
            return choice.nValue;
    }
    return ToNumber(strValue);
}

void OnWindowChanged()
{
    CTwUiToolDoc::Get()->TakeSnapshot();
    CTwUiToolView::Redraw();
}

class WindowProperties : public CPropertySource
{
public:
    explicit WindowProperties(TwUiWindow& window) : m_hWnd(window.GetHWnd()) {}

    const PropertyTable& GetTable() const override { return *FindTable(GetWindow()); }

    CString GetValue(int nID) const override
    {
        const TwUiWindow& window = GetWindow();
        char szID[16];
        switch (nID) {
        case NAME:
            return GetClassName(window);
        case CLASS_ID:
            snprintf(szID, sizeof(szID), "0x%X", unsigned(window.m_hClass));
            return szID;
        case TYPE:
            return TYPE_NAMES[window.m_nType];
        case TEXT_ID:
            return window.m_nTextID == -1 ? "" : std::to_string(window.m_nTextID);
        case FILE_NAME:
            return static_cast<const TwUiImageCtrl&>(window).m_nTexture == -1 ? "" : static_cast<const TwUiImageCtrl&>(window).m_szFileName;
        default:
            const WindowValue* pValue = FindValue(nID);
            return pValue ? FormatValue(nID, pValue->pfnGet(window)) : "";
        }
    }

    void SetValue(int nID, const CString& strValue) override
    {
        TwUiWindow& window = GetWindow();
        if (nID == NAME)
            return SetName(strValue);
        const WindowValue* pValue = FindValue(nID);
        if (!pValue)
            return;
        const int nValue = ParseValue(nID, strValue);
        const int nBefore = pValue->pfnGet(window);
        if (nID == MIN_RANGE && nValue >= static_cast<const TwUiSlider&>(window).m_nMaxRange)
            return ShowWarning("With max value it is same.");
        if (nID == MAX_RANGE && nValue <= static_cast<const TwUiSlider&>(window).m_nMinRange)
            return ShowWarning("With min value it is same.");
        const std::pair place(window.m_nX, window.m_nY);   // a change of one may bring the other back into the scene
        pValue->pfnSet(window, nValue);
        if (nID == IMAGE_MODE && nValue == MODE_FILE)
            LoadNamedPicture(static_cast<TwUiImageCtrl&>(window));
        if (pValue->pfnGet(window) != nBefore || std::pair(window.m_nX, window.m_nY) != place)
            OnWindowChanged();
    }

    void OnButton(int nID) override
    {
        if (nID == ACTUAL_SIZE)
            MakeActualSize();
        else if (nID == TEXT_ID)
            ChooseText();
        else if (nID == FILE_NAME)
            ChooseFile();
        else if (IsUV(nID))
            ChooseUV(*FindValue(nID));
    }

    bool IsReadOnly(int nID) const override
    {
        const TwUiWindow& window = GetWindow();
        const int nMode = window.m_nImageMode;
        if (nID == CLASS_ID || nID == TYPE || nID == DRAG_AND_DROP || IsBetween(nID, REAL_SIZE, ROTATE))   // they are only kept
            return true;
        if (IsBetween(nID, ABSOLUTE_X, RELATIVE_Y))
            return !(window.m_dwStyle & TwUiSTYLE_MOVABLE);
        if (nID == GROUP || nID == CHECK)
            return static_cast<const TwUiButton&>(window).m_nMode == 0;
        if (IsBetween(nID, UV_SELECT, UV_DISABLE) || IsBetween(nID, SELBOX_UV_SELECT, SELBOX_UV_DISABLE))
            return nMode != MODE_UV;
        if (IsBetween(nID, SELBOX_BLOCK_SELECT, SELBOX_BLOCK_DISABLE))
            return nMode != MODE_BLOCK;
        if (IsBetween(nID, FILE_NAME, FILE_V2))
            return nMode != MODE_FILE;
        if (window.m_nType != TwUiTYPE_SLIDER)
            return false;
        const int nType = GetSliderType(window);
        const bool bBar = nType == TwUiSDTYPE_NORMAL || nType == TwUiSDTYPE_GAUGE;   // the others have two end buttons
        if (nID == TEXT_X || nID == TEXT_Y || IsFont(nID))
            return nType == TwUiSDTYPE_NORMAL;
        if (IsBetween(nID, BAR_UV_SELECT, BAR_UV_DISABLE))
            return nMode != MODE_UV || !bBar;
        if (nID == LINE_UV)
            return nMode != MODE_UV || nType != TwUiSDTYPE_NORMAL;
        if (IsBetween(nID, BAR1_UV_SELECT, BAR2_UV_DISABLE))
            return nMode != MODE_UV || bBar;
        return nID == ACTUAL_SIZE || (nID == BASE_UV && nMode != MODE_UV);
    }

    bool IsExpanded(const PropertyCategory& category) const override { return !category.pfnExpanded || category.pfnExpanded(GetWindow()); }

    std::vector<CString> GetChoices(int nID) const override
    {
        std::vector<CString> texts;
        for (int i = 0; IsFont(nID) && i < g_UiFontAttr.GetInfoCount(); ++i)
            texts.push_back(g_UiFontAttr.GetNameByIndex(i));
        for (const Choice& choice : CHOICES) {
            const bool bFile = nID == IMAGE_MODE && choice.nValue == MODE_FILE;
            if (choice.nID == nID && (!bFile || GetWindow().m_nType == TwUiTYPE_IMAGECTRL))
                texts.push_back(choice.szText);
        }
        return texts;
    }

    void GetRange(int nID, int* pMin, int* pMax) const override
    {
        const WindowValue* pValue = FindValue(nID);
        *pMin = pValue ? pValue->nMin : -1;
        *pMax = pValue ? pValue->nMax : -1;
    }

    CString GetDescription(const PropertyRow& row) const override
    {
        const char* szText = GetWindow().m_pszText;
        return row.nID == TEXT_ID ? FromLanguageText(szText ? szText : "") : row.szDescription;
    }

private:
    /// The grid is emptied before the window goes.
    TwUiWindow& GetWindow() const { return *TwUiGetWindow(m_hWnd); }

    /// A control that was opened in another mode has only the name of its picture.
    static void LoadNamedPicture(TwUiImageCtrl& image)
    {
        if (image.m_nTexture == -1 && image.m_szFileName[0])
            image.m_nTexture = TwUiLoadPicture(image.m_szFileName);
    }

    void SetName(const CString& strName)
    {
        if (g_UiClassID.HasName(strName.c_str()))
            return ShowWarning(strName + " already there is a name which is");
        if (!CheckHeaderName(strName, "TwUiControlID.h"))
            return;
        g_UiClassID.SetName(GetWindow().m_hClass, strName.c_str());
        CMainFrame::SendToPane(ID_PANE_SCENE_LIST, UWM_SCENE_SELECT, 1, m_hWnd);
        OnWindowChanged();
    }

    void MakeActualSize()
    {
        TwUiWindow& window = GetWindow();
        const bool bImage = window.m_nType == TwUiTYPE_IMAGECTRL;
        int nWidth = 0, nHeight = 0;
        if (window.m_nImageMode == MODE_UV) {
            const TwUiUV* pUV = g_UiUV.FindUV(window.m_nUV[bImage ? TwUiSTATE_DISABLED : TwUiSTATE_ACTIVE]);
            if (!pUV && !bImage)
                pUV = g_UiUV.FindUV(window.m_nUV[TwUiSTATE_NORMAL]);
            nWidth = pUV ? pUV->right - pUV->left : 0;
            nHeight = pUV ? pUV->bottom - pUV->top : 0;
        } else if (bImage && window.m_nImageMode >= MODE_BLOCK && static_cast<const TwUiImageCtrl&>(window).m_nTexture != -1) {
            const RECT& uv = static_cast<const TwUiImageCtrl&>(window).m_rcUV;
            nWidth = uv.right - uv.left;
            nHeight = uv.bottom - uv.top;
        }
        if (nWidth <= 0 || nHeight <= 0 || (nWidth == window.m_nWidth && nHeight == window.m_nHeight))
            return;
        // Not with SetRect, which brings the controls of a scene that shrinks back into it.
        const POINT place = window.KeepInside(window.m_nX, window.m_nY, nWidth, nHeight);
        if (place.x != window.m_nX || place.y != window.m_nY)
            window.SetPos(place.x, place.y);
        window.m_nWidth = nWidth;
        window.m_nHeight = nHeight;
        FitRows(window);
        OnWindowChanged();
    }

    void ChooseText()
    {
        CTextTableDlg dialog(AfxGetMainWnd(), true);
        dialog.m_nID = GetWindow().m_nTextID;
        const bool bChosen = dialog.DoModal() == IDOK;
        UpdateTexts();   // they can also be edited there
        if (!bChosen || dialog.m_nID == GetWindow().m_nTextID)
            return CTwUiToolView::Redraw();
        GetWindow().SetTextID(dialog.m_nID);
        OnWindowChanged();
    }

    void ChooseUV(const WindowValue& value)
    {
        const int nBefore = value.pfnGet(GetWindow());
        CImageDlg dialog(nBefore, AfxGetMainWnd());
        if (dialog.DoModal() != IDOK || dialog.m_nUV == nBefore)
            return;
        value.pfnSet(GetWindow(), dialog.m_nUV);
        OnWindowChanged();
    }

    void ChooseFile()
    {
        const CTwUiToolDoc::ImageFile file = CTwUiToolDoc::ChooseImageFile(&GetWindow());
        if (file.strPath.empty())
            return;
        static_cast<TwUiImageCtrl&>(GetWindow()).LoadImage(file.strPath.c_str(), file.bLocal);
        OnWindowChanged();
    }

    TwUiHandle m_hWnd;
};

/// Values of ADD_X and the like count from the start of the selection, also where an edge has stopped it.
class SelectionProperties : public CPropertySource
{
public:
    SelectionProperties()
    {
        for (const TwUiWindow* pWindow : TwUiSystem::GetInstance()->m_selection)
            m_Sizes.push_back({pWindow->GetHWnd(), {pWindow->m_nWidth, pWindow->m_nHeight}});
    }

    const PropertyTable& GetTable() const override
    {
        static const PropertyTable table = {ATTRIBUTE,
                                            {"Selected Control Position and Size",
                                             "Selected Control Position and Size Info",
                                             {{ADD_X, "Add Pos X", PROPERTY_NUMBER, "Selected Controls Add Pos X"},
                                              {ADD_Y, "Add Pos Y", PROPERTY_NUMBER, "Selected Controls Add Pos Y"},
                                              {ADD_WIDTH, "Add Width", PROPERTY_NUMBER, "Selected Controls Add Width"},
                                              {ADD_HEIGHT, "Add Height", PROPERTY_NUMBER, "Selected Controls Add Height"}}}};
        return table;
    }

    CString GetValue(int nID) const override
    {
        if (nID >= ADD_X)
            return std::to_string(m_nAdded[nID - ADD_X]);
        const std::vector<TwUiWindow*>& windows = TwUiSystem::GetInstance()->m_selection;
        return BoolText(!windows.empty() && FindValue(nID)->pfnGet(*windows.front()));
    }

    void SetValue(int nID, const CString& strValue) override
    {
        TwUiSystem* pSystem = TwUiSystem::GetInstance();
        if (nID < ADD_X) {
            for (TwUiWindow* pWindow : pSystem->m_selection)
                FindValue(nID)->pfnSet(*pWindow, ToBool(strValue));
            return OnWindowChanged();
        }
        int& nAdded = m_nAdded[nID - ADD_X];
        const int nValue = ToNumber(strValue);
        if (nID == ADD_X || nID == ADD_Y) {
            const auto getPlace = [=] {   // of one, as all move by the same step
                const TwUiWindow* pFirst = pSystem->m_selection.empty() ? nullptr : pSystem->m_selection.front();
                return !pFirst ? 0 : nID == ADD_X ? pFirst->m_nX : pFirst->m_nY;
            };
            const int nBefore = getPlace();
            pSystem->MoveSelection(nID == ADD_X ? nValue - nAdded : 0, nID == ADD_Y ? nValue - nAdded : 0);
            nAdded += getPlace() - nBefore;
        } else {
            nAdded = nValue;
            for (const auto& [hWnd, size] : m_Sizes)
                if (TwUiWindow* pWindow = TwUiGetWindow(hWnd))
                    pWindow->ResizeEdge(nID == ADD_WIDTH ? TwUiEDGE_RIGHT : TwUiEDGE_BOTTOM, pWindow->m_nX + size.cx + nValue,
                                        pWindow->m_nY + size.cy + nValue);
        }
        OnWindowChanged();
    }

    bool IsReadOnly(int nID) const override { return nID == DRAG_AND_DROP; }
    bool ShowsOneOfSeveral(int nID) const override { return nID < ADD_X; }

    void GetRange(int, int* pMin, int* pMax) const override
    {
        *pMin = -TwUiMAX_PIXELS;
        *pMax = TwUiMAX_PIXELS;
    }

private:
    int m_nAdded[4] = {0, 0, 0, 0};
    std::vector<std::pair<TwUiHandle, SIZE>> m_Sizes;   // at the start
};

}

std::unique_ptr<CPropertySource> MakeWindowProperties(TwUiWindow& window)
{
    return FindTable(window) ? std::make_unique<WindowProperties>(window) : nullptr;
}

std::unique_ptr<CPropertySource> MakeSelectionProperties() { return std::make_unique<SelectionProperties>(); }
