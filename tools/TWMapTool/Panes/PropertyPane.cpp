#include "PropertyPane.h"
#include "MainFrm.h"
#include "TWMapEditView.h"
#include "TWMapToolDoc.h"
#include "TWScaleDlg.h"
#include "propertyids.h"
#include "wintext.h"

constexpr UINT ID_GRID = 1001;

bool CMapPropertyGrid::PreTranslateMessage(MSG* pMsg)
{
    if (pMsg->hwnd == m_hWnd && pMsg->message == WM_KEYDOWN && pMsg->wParam == VK_RETURN) {
        BeginEdit();
        if (::GetFocus() == m_hWnd)   // nothing can be entered there
            CMainFrame::Get()->FocusEditView();
        return true;
    }
    const bool bOnTitle = GetSelectedItem() && GetSelectedItem()->IsCategory();
    const bool bForMap = pMsg->hwnd == m_hWnd && (bOnTitle || pMsg->wParam == VK_ESCAPE) && CTWMapEditView::TakePaneKey(*pMsg);
    if (!bForMap && !CXTPPropertyGrid::PreTranslateMessage(pMsg))
        return false;
    if (pMsg->wParam == VK_ESCAPE || pMsg->wParam == VK_RETURN)
        CMainFrame::Get()->FocusEditView();
    return true;
}

const MsgMap& CTWPropertyPane::Map()
{
    using Pane = CTWPropertyPane;
    static const MsgMap map{CWnd::Map,
                            {Wm<WM_CREATE, &Pane::OnCreate>(), Wm<WM_SIZE, &Pane::OnSize>(), Wm<WM_SETFOCUS, &Pane::OnSetFocus>(),
                             Message<&Pane::OnGridNotify>(XTPWM_PROPERTYGRID_NOTIFY)}};
    return map;
}

CTWMapToolDoc& CTWPropertyPane::Doc() { return *CTWMapToolDoc::Get(); }

bool CTWPropertyPane::Create(CWnd* pParent, UINT nID)
{
    return CWnd::Create(CLASS_STATIC, "", WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN | WS_CLIPSIBLINGS, {0, 0, 0, 0}, pParent, nID);
}

int CTWPropertyPane::OnCreate(CREATESTRUCT* pCreate)
{
    if (CWnd::OnCreate(pCreate) == -1 || !m_Grid.Create({0, 0, 0, 0}, this, ID_GRID))
        return -1;
    m_Grid.ShowToolBar(true);
    return 0;
}

void CTWPropertyPane::OnSize(UINT nType, int cx, int cy)
{
    CWnd::OnSize(nType, cx, cy);
    m_Grid.MoveWindow(0, 0, cx, cy);
}

LRESULT CTWPropertyPane::OnGridNotify(WPARAM nCode, LPARAM lItem)
{
    if (nCode != GRID_VALUE_CHANGED && nCode != GRID_VALUE_CONFIRMED)
        return 0;
    const UINT nID = reinterpret_cast<const CXTPPropertyGridItem*>(lItem)->GetID();
    GRID_ITEM_VALUE value;
    if ((nCode == GRID_VALUE_CHANGED || ShowsOneOfSeveral()) && GetGridItemValue(m_Grid, nID, value))
        Apply(nID, value);
    if (!::GetFocus() || ::IsChild(m_hWnd, ::GetFocus()))   // else the user goes on in another pane
        CMainFrame::Get()->FocusEditView();
    return 0;
}

void CTWPropertyPane::AddCategory(const char* szCaption)
{
    m_pCategory = m_Grid.AddCategory(szCaption);
    m_pCategory->Expand();
}

static SIZE ReadSize(const char* szValue)
{
    int x = 0, y = 0;
    sscanf(szValue, "%d %d", &x, &y);
    return {x, y};
}

/// An item whose dialog leads back to the map, whether or not something is chosen there.
template <class Item>
class WithDialog : public Item
{
public:
    using Item::Item;
    void OnInplaceButtonDown() override
    {
        Item::OnInplaceButtonDown();
        CMainFrame::Get()->FocusEditView();
    }
};

CXTPPropertyGridItem* CTWPropertyPane::AddItem(const CString& strType, const char* szCaption, UINT nID, const char* szValue)
{
    using Item = CXTPPropertyGridItem;
    static const struct
    {
        const char* szType;
        Item* (*pfnCreate)(const char* szCaption, const char* szValue);
    } types[] = {
        {"bool",
         [](const char* szName, const char* sz) -> Item* { return new CXTPPropertyGridItemBool(szName, _stricmp(sz, "TRUE") == 0); }},
        {"fnum", [](const char* szName, const char* sz) -> Item* { return new CCustomItemFloat(szName, atof(sz)); }},
        {"int", [](const char* szName, const char* sz) -> Item* { return new CXTPPropertyGridItemNumber(szName, atoi(sz)); }},
        {"size", [](const char* szName, const char* sz) -> Item* { return new CXTPPropertyGridItemSize(szName, ReadSize(sz)); }},
        {"string", [](const char* szName, const char* sz) -> Item* { return new Item(szName, sz); }},
        {"file", [](const char* szName, const char* sz) -> Item* { return new WithDialog<CCustomItemFile>(szName, sz); }},
        {"color",
         [](const char* szName, const char* sz) -> Item* {
             return new WithDialog<CCustomItemColor>(szName, COLORREF(strtoul(sz, nullptr, 16)));
         }},
        {"sliderint", [](const char* szName, const char*) -> Item* { return new CCustomItemSlider(szName); }},
        {"scale", [](const char* szName, const char* sz) -> Item* { return new WithDialog<CMapScaleItem>(szName, sz); }},
    };
    for (const auto& type : types)
        if (m_pCategory && _stricmp(type.szType, strType.c_str()) == 0) {
            Item* pItem = type.pfnCreate(szCaption, szValue);
            pItem->SetID(nID);
            m_pCategory->AddChildItem(pItem);
            pItem->Expand();
            return pItem;
        }
    return nullptr;
}

bool CMapScaleItem::IsValue(const char* szText) const
{
    int sizes[3], nEnd = 0;
    const bool bThree = sscanf(szText, "%d ,%d ,%d %n", &sizes[0], &sizes[1], &sizes[2], &nEnd) == 3 && !szText[nEnd];
    return bThree && std::all_of(std::begin(sizes), std::end(sizes), [](int nSize) { return nSize >= 0 && nSize <= 100; });
}

void CMapScaleItem::OnEditScale()
{
    CTWScaleDlg dialog(GetGrid());
    const CXTPPropertyGridItem* pTurn = GetGrid()->FindItem(ITEM_PROP_TURN);
    const int nSize = GetPacked();
    int* pValues = dialog.m_nValues;
    pValues[CTWScaleDlg::TURN] = pTurn ? atoi(pTurn->GetValue().c_str()) : 0;
    pValues[CTWScaleDlg::SCALE_X] = nSize >> 16 & 255;
    pValues[CTWScaleDlg::SCALE_Y] = nSize >> 8 & 255;
    pValues[CTWScaleDlg::SCALE_Z] = nSize & 255;
    if (dialog.DoModal() != IDOK)
        return;
    const bool* pEntered = dialog.m_bEntered;
    const bool bSize = pEntered[CTWScaleDlg::SCALE_X] || pEntered[CTWScaleDlg::SCALE_Y] || pEntered[CTWScaleDlg::SCALE_Z];
    const int nNewSize = pValues[CTWScaleDlg::SCALE_X] << 16 | pValues[CTWScaleDlg::SCALE_Y] << 8 | pValues[CTWScaleDlg::SCALE_Z];
    const auto ifEntered = [](bool bEntered, int nValue) { return bEntered ? std::optional(nValue) : std::nullopt; };
    CTWMapToolDoc::Get()->SetPropForm(ifEntered(bSize, nNewSize), ifEntered(pEntered[CTWScaleDlg::TURN], pValues[CTWScaleDlg::TURN]));
    CMainFrame::Get()->RefreshPropertyItems({ITEM_PROP_SIZE, ITEM_PROP_TURN});
}
