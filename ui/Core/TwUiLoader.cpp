#include "TwUiLoader.h"

#include "TwUiButton.h"
#include "TwUiFontAttrManager.h"
#include "TwUiImageCtrl.h"
#include "TwUiLayer.h"
#include "TwUiListBox.h"
#include "TwUiListCtrl.h"
#include "TwUiSlider.h"
#include "TwUiText.h"
#include "twdiagnostics.h"

#include <algorithm>
#include <type_traits>

namespace {

enum PatternID
{
    END_OF_FILE = 0,
    FIRST_CLASS = 1,
    LAST_CLASS = 8,
    ATTACH = 50,
    VALUE = 51,
    ADDITEM = 153,
    LISTITEM = 159,
    LISTITEM_DATA_FIRST = 187,
    BLOCK_END = 999
};

/// Kinds of blocks, as bits for the lines that they accept.
enum Block : unsigned
{
    LAYER = 1,
    BUTTON = 2,   // and check button
    LISTBOX = 4,
    LISTCTRL = 8,
    SLIDER = 16,
    TEXT = 32,
    IMAGE = 64,
    LISTS = LISTBOX | LISTCTRL,
    PICTURED = LAYER | BUTTON | LISTS | IMAGE,
    ALL = PICTURED | SLIDER | TEXT
};

struct ClassBlock
{
    int nPattern;
    const char* szPattern;
    int nType;
    Block nBlock;
    const char* szError;
};
constexpr ClassBlock CLASS_BLOCKS[] = {
    {1, "LAYER(%s) {", TwUiTYPE_LAYER, LAYER, "레이어 정보이상"},
    {2, "BUTTON(%s) {", TwUiTYPE_BUTTON, BUTTON, "Button 정보이상"},
    {3, "TEXT(%s) {", TwUiTYPE_TEXT, TEXT, "Text 정보이상"},
    {4, "LISTBOX(%s) {", TwUiTYPE_LISTBOX, LISTBOX, "ListBox 정보이상"},
    {5, "LISTCTRL(%s) {", TwUiTYPE_LISTCTRL, LISTCTRL, "ListCtrl 정보이상"},
    {6, "IMAGE(%s) {", TwUiTYPE_IMAGECTRL, IMAGE, "Image 정보이상"},
    {7, "CHECKBUTTON(%s) {", TwUiTYPE_CHECKBUTTON, BUTTON, "Button 정보이상"},
    {8, "SLIDER(%s) {", TwUiTYPE_SLIDER, SLIDER, "Slider 정보이상"},
};

constexpr struct
{
    int nPattern;
    const char* szPattern;
} OTHER_PATTERNS[] = {
    {ATTACH, "ATTACH {"},
    {VALUE, "VALUE {"},
    {BLOCK_END, "}"},
    {1000, "UI_VERSION(%s)"},
    {60, "STRING=%d,%s"},
    {ADDITEM, "ADDITEM=CLASSID(%d),POS(%d,%d)"},
    {LISTITEM, "LISTITEM=TEXTID(%d),DATA(%d)"},
    {LISTITEM_DATA_FIRST, "LISTITEM=DATA(%d),TEXTID(%d)"},
};

/// A length or place.
int GetPixels(const tpGrammer& g, int nIndex) { return std::clamp(g.GetInt(nIndex), -TwUiMAX_PIXELS, TwUiMAX_PIXELS); }

using Item = TwUiClassItem;
using Grammar = tpGrammer;

template <auto FIELD>
void SetNumber(Item& item, const Grammar& g)
{
    item.*FIELD = std::remove_reference_t<decltype(item.*FIELD)>(g.GetInt(0));
}

template <auto FIRST, auto SECOND>
void SetPixels(Item& item, const Grammar& g)
{
    item.*FIRST = GetPixels(g, 0);
    item.*SECOND = GetPixels(g, 1);
}

template <auto FIELD>
void SetStates(Item& item, const Grammar& g)
{
    for (int i = 0; i < 3; ++i)
        (item.*FIELD)[i] = std::remove_reference_t<decltype((item.*FIELD)[i])>(g.GetInt(i));
}

/// A line that sets values of a class.
struct PropertyLine
{
    int nPattern;
    const char* szPattern;
    unsigned nBlocks;
    void (*pfnSet)(Item& item, const Grammar& g);
};

constexpr PropertyLine PROPERTY_LINES[] = {
    {52, "CLASSID=%d", ALL, SetNumber<&Item::hClass>},
    {53, "SIZE=%d,%d", ALL, SetPixels<&Item::nWidth, &Item::nHeight>},
    {54, "ATTRIBUTE=%d", ALL, SetNumber<&Item::dwAttribute>},
    {55, "IMAGE_MODE=%d", ALL & ~TEXT, SetNumber<&Item::nImageMode>},
    {152, "POS=%d,%d", LAYER, SetPixels<&Item::x, &Item::y>},
    {154, "CHECK=%d", BUTTON, SetNumber<&Item::nCheck>},
    {155, "GROUP=%d", BUTTON, SetNumber<&Item::nGroup>},
    {156, "LBTYPE=%d", LISTS,
     [](Item& item, const Grammar& g) {
         item.nLbType = short(g.GetInt(0));
         TwAssert(item.nLbType >= TwUiLBTYPE_NORMAL && item.nLbType <= TwUiLBTYPE_ICON, "0");
     }},
    {157, "LINE=%d", LISTS, SetNumber<&Item::nLine>},
    {158, "COLUMN=%d", LISTS, SetNumber<&Item::nColumn>},
    {160, "SHOW_SELBOX=%d", LISTS, SetNumber<&Item::bShowSelBox>},
    {165, "SDTYPE=%d", SLIDER, SetNumber<&Item::nSdType>},
    {166, "SDOTYPE=%d", SLIDER,
     [](Item& item, const Grammar& g) {
         item.nSdOrientation = short(g.GetInt(0));
         TwAssert(item.nSdOrientation == TwUiSDO_HORIZONAL || item.nSdOrientation == TwUiSDO_VERTICAL, "0");
     }},
    {167, "RANGE=%d,%d", SLIDER,
     [](Item& item, const Grammar& g) {
         item.nMinRange = short(g.GetInt(0));
         item.nMaxRange = short(g.GetInt(1));
     }},
    {168, "BAR_SIZE=%d,%d", SLIDER, SetPixels<&Item::nBarWidth, &Item::nBarHeight>},
    {171, "SD_LINE_UV=%d", SLIDER, SetNumber<&Item::nLineUV>},
    {172, "SD_BASE_UV=%d", SLIDER, SetNumber<&Item::nBaseUV>},
    {177, "FILE_NAME=%s", IMAGE, [](Item& item, const Grammar& g) { item.FileName = g.GetParam(0); }},
    {178, "FILE_LOCAL=%d", IMAGE, SetNumber<&Item::bLocal>},
    {179, "UV=%d,%d,%d,%d", IMAGE,
     [](Item& item, const Grammar& g) {
         for (int i = 0; i < 4; ++i)
             item.rcUV[i] = GetPixels(g, i);
     }},
    {180, "REALSIZE=%d", IMAGE, SetNumber<&Item::bRealSize>},
    {181, "REVERSE=%d", IMAGE, SetNumber<&Item::bReverse>},
    {182, "ROTATE=%d", IMAGE, SetNumber<&Item::nRotate>},
    {183, "TEXTID=%d", BUTTON | TEXT, SetNumber<&Item::nTextID>},
    {184, "TEXTPOS=%d,%d", BUTTON | LISTS | SLIDER, SetPixels<&Item::nTextPosX, &Item::nTextPosY>},
    {185, "FONTATTRID=%s,%s,%s", BUTTON | LISTS | TEXT | SLIDER,
     [](Item& item, const Grammar& g) {
         for (int i = 0; i < 3; ++i)
             item.nFontAttr[i] = g_UiFontAttr.GetAttrID(g.GetParam(i));
     }},
    {186, "IMAGE_MODE(%d):UVID=%d,BLOCKID=%d", PICTURED,
     [](Item& item, const Grammar& g) {
         item.nImageMode = g.GetInt(0);
         std::fill_n(item.nUV, 3, g.GetInt(1));
         std::fill_n(item.nBlock, 3, g.GetInt(2));
     }},
};

/// Lines with a value for each state. Each has a short form, and under the next id a long one.
constexpr PropertyLine STATE_LINES[] = {
    {56, "UV_MODE", PICTURED, SetStates<&Item::nUV>},
    {58, "BLOCK_MODE", PICTURED, SetStates<&Item::nBlock>},
    {161, "SELBOX_UV_MODE", LISTBOX, SetStates<&Item::nSelBoxUV>},
    {163, "SELBOX_BLOCK_MODE", LISTBOX, SetStates<&Item::nSelBoxBlock>},
    {169, "BAR_UV", SLIDER, SetStates<&Item::nBarUV>},
    {173, "BAR1_UV", SLIDER, SetStates<&Item::nBar1UV>},
    {175, "BAR2_UV", SLIDER, SetStates<&Item::nBar2UV>},
};

std::unique_ptr<tpGrammer> MakeGrammar()
{
    auto pGrammar = std::make_unique<tpGrammer>();
    for (const auto& block : CLASS_BLOCKS)
        pGrammar->AddPattern(block.nPattern, block.szPattern);
    for (const auto& other : OTHER_PATTERNS)
        pGrammar->AddPattern(other.nPattern, other.szPattern);
    for (const auto& line : PROPERTY_LINES)
        pGrammar->AddPattern(line.nPattern, line.szPattern);
    for (const auto& line : STATE_LINES) {
        const std::string name = line.szPattern;
        pGrammar->AddPattern(line.nPattern, (name + ":%d,%d,%d").c_str());
        pGrammar->AddPattern(line.nPattern + 1, (name + ":SelectID=%d,DefaultId=%d,nDisableId=%d").c_str());
    }
    return pGrammar;
}

bool IsClass(int nPattern) { return nPattern >= FIRST_CLASS && nPattern <= LAST_CLASS; }

template <class Control>
TwUiWindow* MakeControl(int hClass, int x, int y, TwUiWindow* pParent)
{
    auto pControl = std::make_unique<Control>();
    return pControl->CreateFromClass(hClass, x, y, pParent) ? pControl.release() : nullptr;
}

TwUiWindow* MakeCheckButton(int hClass, int x, int y, TwUiWindow* pParent)
{
    TwUiWindow* pButton = MakeControl<TwUiButton>(hClass, x, y, pParent);
    if (pButton)
        static_cast<TwUiButton*>(pButton)->m_nMode = 1;
    return pButton;
}

/// Makes the window of a type; the types are the places in this list.
constexpr TwUiWindow* (*CONTROL_MAKERS[])(int, int, int, TwUiWindow*) = {
    MakeControl<TwUiLayer>, MakeControl<TwUiButton>,    MakeControl<TwUiListBox>, MakeControl<TwUiListCtrl>,
    MakeControl<TwUiText>,  MakeControl<TwUiImageCtrl>, MakeControl<TwUiSlider>,  MakeCheckButton,
};

}

TwUiLoader::~TwUiLoader() { Clear(); }

void TwUiLoader::Clear()
{
    for (const auto& [hClass, pItem] : m_Classes)
        delete pItem;
    m_Classes.clear();
}

TwUiClassItem* TwUiLoader::GetClass(int hClass)
{
    const auto found = m_Classes.find(hClass);
    return found == m_Classes.end() ? nullptr : found->second;
}

/// What cannot be read is left out; of a block that is unknown or stands at a wrong place, nothing may reach the one around it.
void TwUiLoader::ReportError(const char* szText)
{
    if (!m_Path.empty()) {
        TwTellFile("%s:", m_Path.c_str());
        m_nErrorLine = m_pGrammar->GetLine();
    }
    m_Path.clear();
    TwDebugPrint("Error> %d lines - %s\n", m_pGrammar->GetLine(), szText);
    m_pGrammar->SkipBlock();
}

bool TwUiLoader::LoadFile(const char* szPath)
{
    if (!m_pGrammar)
        m_pGrammar = MakeGrammar();
    m_pGrammar->LoadFile(szPath, ".");
    m_Path = szPath;
    m_nErrorLine = 0;
    while (const int nPattern = m_pGrammar->NextPattern()) {
        if (IsClass(nPattern))
            ReadClass(nPattern, 0);
        else if (nPattern == -1)
            ReportError("정보이상");
    }
    return true;
}

void TwUiLoader::ReadClass(int nHeader, int nDepth)
{
    constexpr int nMaxDepth = 63;
    const ClassBlock& block =
        *std::find_if(std::begin(CLASS_BLOCKS), std::end(CLASS_BLOCKS), [=](const ClassBlock& b) { return b.nPattern == nHeader; });
    auto pItem = std::make_unique<TwUiClassItem>();
    pItem->nType = block.nType;
    for (int nPattern; (nPattern = m_pGrammar->NextPattern()) != BLOCK_END;) {
        if (nPattern == END_OF_FILE) {
            ReportError(block.szError);
            break;
        }
        if (block.nBlock == LAYER && IsClass(nPattern) && nDepth < nMaxDepth)
            ReadClass(nPattern, nDepth + 1);
        else if (block.nBlock == LAYER && nPattern == ATTACH)
            ReadAttachList(*pItem);
        else if ((block.nBlock & LISTS) && nPattern == VALUE)
            ReadItems(*pItem);
        else if (!ReadLine(*pItem, nPattern, block.nBlock))
            ReportError(block.szError);
    }
    if (pItem->hClass == 0)
        ReportError(block.szError);
    else if (!m_Classes.emplace(pItem->hClass, pItem.get()).second)
        ReportError("동일한 클래스 존재");
    else
        pItem.release();
}

/// false: the block has no such line.
bool TwUiLoader::ReadLine(TwUiClassItem& item, int nPattern, unsigned nBlock)
{
    const auto read = [&](const PropertyLine& line, int nForms) {
        const bool bMeant = nPattern >= line.nPattern && nPattern < line.nPattern + nForms && (line.nBlocks & nBlock);
        if (bMeant)
            line.pfnSet(item, *m_pGrammar);
        return bMeant;
    };
    return std::any_of(std::begin(PROPERTY_LINES), std::end(PROPERTY_LINES), [&](const PropertyLine& line) { return read(line, 1); }) ||
           std::any_of(std::begin(STATE_LINES), std::end(STATE_LINES), [&](const PropertyLine& line) { return read(line, 2); });
}

void TwUiLoader::ReadAttachList(TwUiClassItem& item)
{
    for (int nPattern; (nPattern = m_pGrammar->NextPattern()) != BLOCK_END && nPattern != END_OF_FILE;) {
        if (nPattern == ADDITEM)
            item.AttachList.push_back({m_pGrammar->GetInt(0), GetPixels(*m_pGrammar, 1), GetPixels(*m_pGrammar, 2)});
        else
            ReportError("Attach 정보이상");
    }
}

void TwUiLoader::ReadItems(TwUiClassItem& item)
{
    TwAssert(item.Items.empty(), "vect.empty()");
    for (int nPattern; (nPattern = m_pGrammar->NextPattern()) != BLOCK_END && nPattern != END_OF_FILE;) {
        if (nPattern == LISTITEM)
            item.Items.push_back({m_pGrammar->GetInt(0), m_pGrammar->GetInt(1)});
        else if (nPattern == LISTITEM_DATA_FIRST)
            item.Items.push_back({m_pGrammar->GetInt(1), m_pGrammar->GetInt(0)});
        else
            ReportError("LoadValueItem 이상");
    }
}

void TwUiLoader::BuildLayer(TwUiWindow* pLayer, int hClass, int x, int y)
{
    const TwUiClassItem* pClass = GetClass(hClass);
    if (!TwAssert(pClass, "pClass") || !TwAssert(pClass->nType == TwUiTYPE_LAYER, "pClass->nType == TwUiTYPE_LAYER"))
        return;
    const bool bOwnPlace = x == -1 && y == -1;
    if (static_cast<TwUiLayer*>(pLayer)->CreateFromClass(hClass, bOwnPlace ? pClass->x : x, bOwnPlace ? pClass->y : y, nullptr))
        BuildChildren(pLayer, *pClass);
}

TwUiWindow* TwUiLoader::CreateLayer(int hClass, int x, int y)
{
    auto pLayer = std::make_unique<TwUiLayer>();
    BuildLayer(pLayer.get(), hClass, x, y);
    return pLayer->IsWindow() ? pLayer.release() : nullptr;
}

void TwUiLoader::BuildChildren(TwUiWindow* pLayer, const TwUiClassItem& item)
{
    for (const auto& [hClass, x, y] : item.AttachList) {
        const TwUiClassItem* pClass = GetClass(hClass);
        if (pClass)
            CONTROL_MAKERS[pClass->nType](hClass, x, y, pLayer);
        else
            TwDebugPrint("The layer %d has a child of class %d, which no file describes\n", item.hClass, hClass);
    }
}
