// The editing commands and the history of the layout.
#include "ClassIdDlg.h"
#include "FontAttrListView.h"
#include "MainFrm.h"
#include "SceneListView.h"
#include "TwUiButton.h"
#include "TwUiImageCtrl.h"
#include "TwUiListBox.h"
#include "TwUiListCtrl.h"
#include "TwUiLoader.h"
#include "TwUiSlider.h"
#include "TwUiStore.h"
#include "TwUiSystem.h"
#include "TwUiToolDoc.h"
#include "TwUiToolView.h"
#include "WindowTools.h"
#include "resource.h"
#include "wintext.h"
#include <algorithm>

static TwUiSystem& GetSystem() { return *TwUiSystem::GetInstance(); }

// Creation

/// A control must begin inside its layer; the user is told when it does not.
static bool CheckPlace(const TwUiWindow* pLayer, int x, int y)
{
    if (!pLayer)
        return true;
    const bool bInside =
        x >= pLayer->m_nX && x <= pLayer->m_nX + pLayer->m_nWidth && y >= pLayer->m_nY && y <= pLayer->m_nY + pLayer->m_nHeight;
    if (!bInside)
        AfxGetMainWnd()->MessageBox("The Layer create the Control inside area.", "Warning!!", MB_OK | MB_ICONWARNING);
    return bInside;
}

bool CTwUiToolDoc::CreateControlAt(int nType, int x, int y)
{
    CMainFrame::SendToPane(ID_PANE_OPERATION_TYPE, UWM_RESET_TOOLBOX);
    TwUiWindow* pLayer = nullptr;
    if (!CSceneListView::Get()->GetParentForNew(nType, &pLayer) || !CheckPlace(pLayer, x, y))
        return false;
    CClassIdDlg dialog(nType, AfxGetMainWnd());
    TwUiWindow* pWindow = dialog.DoModal() == IDOK ? CreateWindowOfType(nType, dialog.m_strName.c_str(), x, y, pLayer) : nullptr;
    if (!pWindow)
        return false;
    GetSystem().SetFocusWindow(pWindow);
    OnEdited();
    return true;
}

/// Whether what was cut may have its class again, by which the game finds it.
bool CTwUiToolDoc::IsCutClass(int hClass, int nType, const TwUiWindow* pLayer) const
{
    constexpr int nLayerBits = ~0xFFFFF;
    const bool bSameLayer = nType == TwUiTYPE_LAYER || (hClass & nLayerBits) == (pLayer->m_hClass & nLayerBits);
    return m_CutClasses.contains(hClass) && !g_UiClassID.GetName(hClass) && bSameLayer;
}

/// Under a free name and a class of its own; null: the point lies outside the layer.
TwUiWindow* CTwUiToolDoc::CreateWindowOfType(int nType, const char* szName, int x, int y, TwUiWindow* pLayer, int hOldClass)
{
    if (!CheckPlace(pLayer, x, y))
        return nullptr;
    char szFree[CClassIdDlg::MAX_NAME + 16];   // a number may follow the name
    CopyText(szFree, CClassIdDlg::MAX_NAME + 1, szName);
    g_UiClassID.MakeUniqueName(szFree);
    const bool bOldClass = IsCutClass(hOldClass, nType, pLayer);
    const int hClass = bOldClass ? hOldClass : g_UiClassID.NewClassID(nType, szFree, pLayer ? pLayer->m_hClass : 0, m_CutClasses);
    if (bOldClass)
        g_UiClassID.AddClassInfo(hClass, nType, szFree);
    const TwUiHandle hWnd = GetSystem().CreateWindowByType(nType, hClass, x, y, pLayer);
    CMainFrame::SendToPane(ID_PANE_SCENE_LIST, UWM_SCENE_ADD_WINDOW, WPARAM(hWnd));
    return TwUiGetWindow(hWnd);
}

// Copies

template <class T>
static void CopyArray(T (&target)[TwUiSTATE_COUNT], const T (&source)[TwUiSTATE_COUNT])
{
    std::copy_n(source, TwUiSTATE_COUNT, target);
}

static void CopyControl(TwUiButton& target, const TwUiButton& source)
{
    target.m_nMode = source.m_nMode;
    target.m_nGroup = source.m_nGroup;
    target.m_bChecked = source.m_bChecked;
}

static void CopyControl(TwUiListBox& target, const TwUiListBox& source)
{
    target.m_nItemWidth = source.m_nItemWidth;
    target.SetLine(source.m_nLine);
    target.m_bShowSelBox = source.m_bShowSelBox;
    CopyArray(target.m_nSelBoxUV, source.m_nSelBoxUV);
    CopyArray(target.m_nSelBoxBlock, source.m_nSelBoxBlock);
    target.m_vecItem = source.m_vecItem;
    target.m_vecClassItem = source.m_vecClassItem;
}

static void CopyControl(TwUiListCtrl& target, const TwUiListCtrl& source)
{
    target.m_nLbType = source.m_nLbType;
    target.SetColumn(source.m_nColumn);
    target.SetLine(source.m_nLine);
    target.m_bShowSelBox = source.m_bShowSelBox;
    target.m_vecItem = source.m_vecItem;
    target.m_vecClassItem = source.m_vecClassItem;
}

static void CopyControl(TwUiImageCtrl& target, const TwUiImageCtrl& source)
{
    const RECT& uv = source.m_rcUV;
    TwUiImageInfo info = {source.m_nTexture, source.m_bLocal,    uv.left,           uv.top,           uv.right,
                          uv.bottom,         source.m_bRealSize, source.m_bReverse, source.m_nRotate, ""};
    CopyText(info.szFileName, sizeof(info.szFileName), source.m_szFileName);
    target.SetImageInfo(info);
}

static void CopyControl(TwUiSlider& target, const TwUiSlider& source)
{
    target.m_nSdType = source.m_nSdType;
    target.m_nSdOrientation = source.m_nSdOrientation;
    target.m_nBarWidth = source.m_nBarWidth;
    target.m_nBarHeight = source.m_nBarHeight;
    target.SetRange(source.m_nMinRange, source.m_nMaxRange);
    CopyArray(target.m_nBarUV, source.m_nBarUV);
    CopyArray(target.m_nBar1UV, source.m_nBar1UV);
    CopyArray(target.m_nBar2UV, source.m_nBar2UV);
    target.m_nLineUV = source.m_nLineUV;
    target.m_nBaseUV = source.m_nBaseUV;
    target.m_vecItem = source.m_vecItem;
}

/// Copies what the windows have as controls of that class; does nothing for others.
template <class Control>
static void CopyAs(TwUiWindow& target, const TwUiWindow& source)
{
    auto* pTarget = dynamic_cast<Control*>(&target);
    const auto* pSource = dynamic_cast<const Control*>(&source);
    if (pTarget && pSource)
        CopyControl(*pTarget, *pSource);
}

/// Everything but place, class and children.
void CTwUiToolDoc::CopyWindowValues(TwUiWindow& target, const TwUiWindow& source)
{
    target.m_dwStyle = source.m_dwStyle;
    target.SetRect(target.m_nX, target.m_nY, source.m_nWidth, source.m_nHeight);
    target.SetLabel(source.m_nTextID, nullptr, source.m_nUserValue);
    target.SetTextID(source.m_nTextID);   // the table may have changed since
    target.m_nTextPosX = source.m_nTextPosX;
    target.m_nTextPosY = source.m_nTextPosY;
    CopyArray(target.m_nFontAttr, source.m_nFontAttr);
    target.m_nImageMode = source.m_nImageMode;
    CopyArray(target.m_nUV, source.m_nUV);
    CopyArray(target.m_nBlock, source.m_nBlock);
    CopyAs<TwUiButton>(target, source);
    CopyAs<TwUiListBox>(target, source);
    CopyAs<TwUiListCtrl>(target, source);
    CopyAs<TwUiImageCtrl>(target, source);
    CopyAs<TwUiSlider>(target, source);
}

/// Notes the class in the table.
CTwUiToolDoc::WindowCopy CTwUiToolDoc::CloneWindow(const TwUiWindow& window, TwUiClassIDManager& classes, bool bRelative)
{
    const TwUiWindow* pParent = bRelative ? window.m_pParent : nullptr;
    const int x = window.m_nX - (pParent ? pParent->m_nX : 0);
    const int y = window.m_nY - (pParent ? pParent->m_nY : 0);
    WindowCopy pCopy(TwUiSystem::NewWindow(window.m_nType, window.m_hClass, x, y, nullptr));
    CopyWindowValues(*pCopy, window);
    classes.AddClassInfo(window.m_hClass, window.m_nType, GetClassName(window));
    return pCopy;
}

std::vector<TwUiWindow*> CTwUiToolDoc::GetChosenWindows()
{
    const std::vector<TwUiWindow*>& selection = GetSystem().m_selection;
    return selection.empty() && TwUiSystem::s_pFocusWnd ? std::vector{TwUiSystem::s_pFocusWnd} : selection;
}

void CTwUiToolDoc::CopySelection(bool bCut)
{
    const std::vector<TwUiWindow*> windows = GetChosenWindows();
    if (windows.empty())   // what was cut before stays in the clipboard
        return;
    m_Clipboard.clear();
    m_ClipboardClasses.Clear();
    const auto isChosen = [&](const TwUiWindow* p) { return std::find(windows.begin(), windows.end(), p) != windows.end(); };
    for (const TwUiWindow* pWindow : windows) {
        if (isChosen(pWindow->m_pParent))
            continue;   // its layer takes it along
        m_Clipboard.push_back(CloneWindow(*pWindow, m_ClipboardClasses, true));
        TwUiWindow& copy = *m_Clipboard.back();
        for (const TwUiWindow* pChild : pWindow->m_children) {
            if (bCut)
                copy.AddChild(CloneWindow(*pChild, m_ClipboardClasses, true).release());
            else if (isChosen(pChild))   // behind its layer, into which it is pasted
                m_Clipboard.push_back(CloneWindow(*pChild, m_ClipboardClasses, true));
        }
    }
    m_CutClasses.clear();
    for (int i = 0; bCut && i < m_ClipboardClasses.GetCount(); ++i)
        m_CutClasses.insert(m_ClipboardClasses.GetClassID(i));
}

static TwUiWindow* GetLayerOf(TwUiWindow* pWindow) { return pWindow && pWindow->m_pParent ? pWindow->m_pParent : pWindow; }

/// At its old place in the layer, also outside of it.
void CTwUiToolDoc::PasteChild(const TwUiWindow& copy, TwUiWindow* pLayer)
{
    TwUiWindow* pWindow =
        CreateWindowOfType(copy.m_nType, m_ClipboardClasses.GetName(copy.m_hClass), pLayer->m_nX, pLayer->m_nY, pLayer, copy.m_hClass);
    CopyWindowValues(*pWindow, copy);
    pWindow->m_nX = pLayer->m_nX + copy.m_nX;
    pWindow->m_nY = pLayer->m_nY + copy.m_nY;
}

void CTwUiToolDoc::PasteClipboard()
{
    constexpr int nCopyShift = 5;   // so that a copy does not cover its source
    const bool bMixed =
        std::any_of(m_Clipboard.begin(), m_Clipboard.end(), [](const WindowCopy& pCopy) { return pCopy->m_nType == TwUiTYPE_LAYER; });
    GetSystem().m_selection.clear();
    for (const WindowCopy& pCopy : m_Clipboard) {
        const bool bLayer = pCopy->m_nType == TwUiTYPE_LAYER;
        const char* szName = m_ClipboardClasses.GetName(pCopy->m_hClass);
        TwUiWindow* pLayer = bLayer ? nullptr : GetLayerOf(TwUiSystem::s_pFocusWnd);
        if (!bLayer && !pLayer) {
            const CString strText = CString("The Layer create the ") + szName + " inside area.";
            AfxGetMainWnd()->MessageBox(strText.c_str(), "Warning!!", MB_OK | MB_ICONWARNING);
            m_Clipboard.clear();
            break;
        }
        const int nShift = bMixed && !bLayer ? 0 : nCopyShift;
        pCopy->m_nX += nShift;   // the next paste goes on from there
        pCopy->m_nY += nShift;
        int x = pCopy->m_nX, y = pCopy->m_nY;
        if (pLayer) {
            x = pLayer->m_nX + (x < 0 || x > pLayer->m_nWidth ? 0 : x);
            y = pLayer->m_nY + (y < 0 || y > pLayer->m_nHeight ? 0 : y);
        }
        TwUiWindow* pWindow = CreateWindowOfType(pCopy->m_nType, szName, x, y, pLayer, pCopy->m_hClass);
        if (!pWindow) {
            m_Clipboard.clear();
            break;
        }
        CopyWindowValues(*pWindow, *pCopy);
        for (const TwUiWindow* pChild : pCopy->m_children)
            PasteChild(*pChild, pWindow);
        GetSystem().SelectWindow(pWindow);
    }
    CMainFrame::SendToPane(ID_PANE_SCENE_LIST, UWM_SCENE_RESELECT);
}

/// Names go with the last window of their class: a layer in a layer also stands on its own.
void CTwUiToolDoc::CloseWindowItem(TwUiWindow* pWindow)
{
    const TwUiHandle hWnd = pWindow->GetHWnd();
    std::vector<int> classes = {pWindow->m_hClass};
    for (const TwUiWindow* pChild : pWindow->m_children)
        classes.push_back(pChild->m_hClass);
    CMainFrame::SendToPane(ID_PANE_SCENE_LIST, UWM_SCENE_REMOVE, WPARAM(hWnd));
    GetSystem().CloseWindow(hWnd);
    for (const int hClass : classes)
        if (!GetSystem().FindWindowByClass(hClass))
            g_UiClassID.Remove(hClass);
}

void CTwUiToolDoc::DeleteSelection()
{
    CMainFrame::SendToPane(ID_PANE_PROPERTY, UWM_SHOW_PROPERTIES);
    std::vector<TwUiWindow*> windows = GetChosenWindows();
    GetSystem().m_selection.clear();
    // Children go first: a layer takes its own with it.
    std::stable_partition(windows.begin(), windows.end(), [](const TwUiWindow* p) { return p->m_pParent != nullptr; });
    const TwUiHandle hLayer = windows.empty() || !windows[0]->m_pParent ? 0 : windows[0]->m_pParent->GetHWnd();
    for (TwUiWindow* pWindow : windows)
        CloseWindowItem(pWindow);
    if (TwUiWindow* pLayer = TwUiGetWindow(hLayer))
        GetSystem().SetFocusWindow(pLayer);   // where what was cut is pasted again, also if the layer takes no focus in the game
}

// Alignment

namespace {

struct Box
{
    int x, y, w, h;
};

/// How a window is placed: by the focused one, or inside its parent.
struct AlignRule
{
    bool bCenter;
    void (*pfnPlace)(Box& box, const Box& reference);
};

// in the order of AlignCode
constexpr AlignRule ALIGN_RULES[] = {
    {false, [](Box& box, const Box& r) { box.x = r.x; }},
    {false, [](Box& box, const Box& r) { box.x = r.x + r.w - box.w; }},
    {false, [](Box& box, const Box& r) { box.y = r.y; }},
    {false, [](Box& box, const Box& r) { box.y = r.y + r.h - box.h; }},
    {true, [](Box& box, const Box& r) { box.x = r.x + r.w / 2 - box.w / 2; }},
    {true, [](Box& box, const Box& r) { box.y = r.y + r.h / 2 - box.h / 2; }},
    {false, [](Box& box, const Box& r) { box.w = r.w; }},
    {false, [](Box& box, const Box& r) { box.h = r.h; }},
    {false,
     [](Box& box, const Box& r) {
         box.w = r.w;
         box.h = r.h;
     }},
};

Box GetBox(const TwUiWindow& window) { return {window.m_nX, window.m_nY, window.m_nWidth, window.m_nHeight}; }

}

void CTwUiToolDoc::AlignSelection(AlignCode code)
{
    const AlignRule& rule = ALIGN_RULES[code];
    const TwUiWindow* pFocus = TwUiSystem::s_pFocusWnd;
    std::vector<TwUiWindow*> windows = GetSystem().m_selection;
    if (rule.bCenter && windows.empty() && pFocus)
        windows = {TwUiSystem::s_pFocusWnd};
    if (!pFocus || windows.size() < (rule.bCenter ? 1 : 2))
        return;
    // Scenes take their controls along, which are selected with them; beside a single scene its controls can be aligned.
    const auto nScenes = std::count_if(windows.begin(), windows.end(), [](const TwUiWindow* p) { return !p->m_pParent; });
    if (nScenes > (rule.bCenter ? 0 : 1))
        std::erase_if(windows, [](const TwUiWindow* p) { return p->m_pParent != nullptr; });
    const Box screen = {0, 0, WORK_WIDTH, WORK_HEIGHT};
    for (TwUiWindow* pWindow : windows) {
        if (!rule.bCenter && pWindow == pFocus)
            continue;
        Box box = GetBox(*pWindow);
        rule.pfnPlace(box, !rule.bCenter ? GetBox(*pFocus) : pWindow->m_pParent ? GetBox(*pWindow->m_pParent) : screen);
        pWindow->SetRect(box.x, box.y, box.w, box.h);
        FitRows(*pWindow);
    }
    OnEdited();
}

// History

static void AddReferences(LayoutReference kind, TwUiWindow& window, std::vector<int*>& numbers)
{
    const auto add = [&](auto&... lists) {
        (
            [&] {
                for (int& n : lists)
                    numbers.push_back(&n);
            }(),
            ...);
    };
    auto* pBox = dynamic_cast<TwUiListBox*>(&window);
    auto* pList = dynamic_cast<TwUiListCtrl*>(&window);
    auto* pSlider = dynamic_cast<TwUiSlider*>(&window);
    if (kind == REFERENCE_FONT) {
        add(window.m_nFontAttr);
    } else if (kind == REFERENCE_TEXT) {
        numbers.push_back(&window.m_nTextID);
        for (auto* pItems : {pBox ? &pBox->m_vecClassItem : nullptr, pList ? &pList->m_vecClassItem : nullptr})
            for (size_t i = 0; pItems && i < pItems->size(); ++i)
                numbers.push_back(&(*pItems)[i].nTextID);
    } else {
        add(window.m_nUV, window.m_nBlock);
        if (pBox)
            add(pBox->m_nSelBoxUV, pBox->m_nSelBoxBlock);
        if (pSlider) {
            add(pSlider->m_nBarUV, pSlider->m_nBar1UV, pSlider->m_nBar2UV);
            numbers.insert(numbers.end(), {&pSlider->m_nLineUV, &pSlider->m_nBaseUV});
        }
    }
}

static std::vector<TwUiWindow*> WithChildren(const auto& layers)
{
    std::vector<TwUiWindow*> windows;
    for (const auto& pLayer : layers) {
        windows.push_back(&*pLayer);
        windows.insert(windows.end(), pLayer->m_children.begin(), pLayer->m_children.end());
    }
    return windows;
}

std::vector<int*> CTwUiToolDoc::GetReferences(LayoutReference kind)
{
    std::vector<int*> numbers;
    const auto add = [&](const auto& layers) {
        for (TwUiWindow* pWindow : WithChildren(layers))
            AddReferences(kind, *pWindow, numbers);
    };
    add(GetSystem().m_windows);
    add(m_Clipboard);
    for (const std::vector<UndoSnapshot>* pStack : {&m_UndoStack, &m_RedoStack})
        for (const UndoSnapshot& snapshot : *pStack)
            add(snapshot.windows);
    return numbers;
}

void CTwUiToolDoc::RenumberClasses(const std::map<int, int>& moved)
{
    const auto renumber = [&](int& hClass) {
        if (const auto found = moved.find(hClass); found != moved.end())
            hClass = found->second;
    };
    for (std::vector<UndoSnapshot>* pStack : {&m_UndoStack, &m_RedoStack})
        for (UndoSnapshot& snapshot : *pStack) {
            snapshot.classes.Renumber(moved);
            for (TwUiWindow* pWindow : WithChildren(snapshot.windows))
                renumber(pWindow->m_hClass);
        }
    for (TwUiWindow* pWindow : WithChildren(GetSystem().m_windows)) {
        renumber(pWindow->m_hClass);
        CMainFrame::SendToPane(ID_PANE_SCENE_LIST, UWM_SCENE_SELECT, 1, pWindow->GetHWnd());   // the name may be new, too
    }
    if (!moved.empty())
        CTwUiToolView::NotifySelection();
}

CTwUiToolDoc::UndoSnapshot CTwUiToolDoc::CaptureSnapshot()
{
    UndoSnapshot snapshot;
    std::vector<TwUiWindow*> layers = GetSystem().m_windows;
    std::ranges::stable_sort(layers, {}, &TwUiWindow::m_hClass);   // as an opened file lists them
    for (const TwUiWindow* pWindow : layers) {
        WindowCopy pCopy = CloneWindow(*pWindow, snapshot.classes, false);
        for (const TwUiWindow* pChild : pWindow->m_children)
            pCopy->AddChild(CloneWindow(*pChild, snapshot.classes, false).release());
        snapshot.windows.push_back(std::move(pCopy));
    }
    snapshot.strFile = TwUiStore::GetText();
    return snapshot;
}

void CTwUiToolDoc::TakeSnapshot()
{
    UndoSnapshot snapshot = CaptureSnapshot();
    if (!m_UndoStack.empty() && snapshot.strFile == m_UndoStack.back().strFile)   // nothing moved, as at an edge
        return;
    m_UndoStack.push_back(std::move(snapshot));
    if (m_UndoStack.size() > MAX_SNAPSHOTS)
        m_UndoStack.erase(m_UndoStack.begin());
    m_RedoStack.clear();
    // What was saved and then undone is gone now: no undo leads back to it.
    m_nChanges = m_nChanges < 0 ? int(m_UndoStack.size()) : m_nChanges + 1;
    CTwUiToolView::Redraw();   // and the title
}

void CTwUiToolDoc::Undo()
{
    CTwUiToolView::EndKeyMove();
    if (m_UndoStack.size() < 2)
        return;
    m_RedoStack.push_back(std::move(m_UndoStack.back()));
    m_UndoStack.pop_back();
    RestoreSnapshot(m_UndoStack.back());
    --m_nChanges;
}

void CTwUiToolDoc::Redo()
{
    CTwUiToolView::EndKeyMove();
    if (m_RedoStack.empty())
        return;
    m_UndoStack.push_back(std::move(m_RedoStack.back()));
    m_RedoStack.pop_back();
    RestoreSnapshot(m_UndoStack.back());
    ++m_nChanges;
}

TwUiWindow* CTwUiToolDoc::RecreateWindow(const TwUiWindow& copy, TwUiWindow* pParent)
{
    const TwUiHandle hWnd = GetSystem().CreateWindowByType(copy.m_nType, copy.m_hClass, copy.m_nX, copy.m_nY, pParent);
    TwUiWindow* pWindow = TwUiGetWindow(hWnd);
    CopyWindowValues(*pWindow, copy);
    pWindow->m_nX = copy.m_nX;   // also where it stands outside its layer
    pWindow->m_nY = copy.m_nY;
    CMainFrame::SendToPane(ID_PANE_SCENE_LIST, UWM_SCENE_ADD_WINDOW, WPARAM(hWnd));
    return pWindow;
}

/// What comes back is selected; otherwise the selection stays, or moves to the layer of what goes.
void CTwUiToolDoc::RestoreSnapshot(const UndoSnapshot& snapshot)
{
    TwUiWindow* pFocus = TwUiSystem::s_pFocusWnd;
    const int hFocus = pFocus ? pFocus->m_hClass : 0, hLayer = pFocus ? GetLayerOf(pFocus)->m_hClass : 0;
    std::vector<int> layers;      // from the back to the front, where clicks have brought them
    for (const TwUiWindow* pLayer : GetSystem().m_windows)
        layers.insert(layers.begin(), pLayer->m_hClass);
    std::map<int, bool> before;   // classes, and whether they were selected
    for (TwUiWindow* pWindow : WithChildren(GetSystem().m_windows)) {
        before[pWindow->m_hClass] = GetSystem().IsSelected(pWindow);
        g_UiClassID.Remove(pWindow->m_hClass);
    }
    ClearLayout();
    g_UiClassID.AddMissing(snapshot.classes);
    g_UiClassID.Prefer(snapshot.classes);
    for (const WindowCopy& pCopy : snapshot.windows) {
        TwUiWindow* pLayer = RecreateWindow(*pCopy, nullptr);
        for (const TwUiWindow* pChild : pCopy->m_children)
            RecreateWindow(*pChild, pLayer);
    }
    const auto getPlace = [&](const TwUiWindow* pLayer) { return std::ranges::find(layers, pLayer->m_hClass) - layers.begin(); };
    std::ranges::stable_sort(GetSystem().m_windows, std::greater(), getPlace);   // a layer that comes back stands in front
    std::vector<TwUiWindow*> back, kept;
    for (TwUiWindow* pWindow : WithChildren(GetSystem().m_windows)) {
        const auto found = before.find(pWindow->m_hClass);
        if (found == before.end())
            back.push_back(pWindow);
        else if (found->second)
            kept.push_back(pWindow);
    }
    const std::vector<TwUiWindow*>& selection = GetSystem().m_selection = back.empty() ? kept : back;
    TwUiWindow* pNew = back.empty() ? GetSystem().FindWindowByClass(hFocus) : back.front();
    if (!pNew)
        pNew = selection.empty() ? GetSystem().FindWindowByClass(hLayer) : selection.front();
    GetSystem().SetFocusWindow(pNew);
    CTwUiToolView::NotifySelection();
    CTwUiToolView::Redraw();
}
