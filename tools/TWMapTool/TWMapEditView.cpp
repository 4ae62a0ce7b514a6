/*
 * Turns mouse, keys and menu commands into work for the current edit mode and keeps the 3D picture
 * up to date. The modes form a stack, m_Modes, whose last entry picks the handler that mouse and
 * keys are passed to. ToggleMode and OnEscape change the stack, and EnterMode then brings the
 * document, brush, panes and tip into line with it. A paint stroke runs from OnLButtonDown to
 * EndStroke, and m_bStroke tells the other handlers that it is under way. Commands that change the
 * picture call Invalidate, and OnPaint renders the scene.
 */
#include "TWMapEditView.h"
#include "EngineReport.h"
#include "MainFrm.h"
#include "MapDialogs.h"
#include "TWMapTool.h"
#include "resource.h"
#include <algorithm>
#include <cctype>

namespace {

constexpr intptr_t TIP_TIMER = 123;
constexpr UINT TIP_TIME = 5000;   // milliseconds
constexpr SIZE FIRST_SIZE = {799, 827};
constexpr int SMALLEST = 100;

// A virtual-key code as in WM_KEYDOWN, not the character's code, which is 96.
constexpr UINT KEY_BACKTICK = 192;

// What belongs to a mode: its command and key, the part of the map it edits, the panes shown
// beside the map and its tip (0: none). MODES is indexed directly by EDIT_MODE, so its rows must
// stay in the order of that enum.
struct ModeRow
{
    UINT nCommand;
    UINT nKey;
    MAP_PART nPart;
    void (CMainFrame::*pfnShowPanes)();
    UINT nTip;
};

/// By EDIT_MODE
constexpr ModeRow MODES[EDIT_MODES] = {
    {0, 0, PART_NONE, &CMainFrame::ShowWorkspacePanes, 0},
    {ID_MODE_BLEND, 'Q', PART_BLEND, &CMainFrame::ShowWorkspacePanes, 0},
    {ID_MODE_HEIGHT, 'R', PART_HEIGHT, &CMainFrame::ShowWorkspacePanes, 0},
    {ID_MODE_PAINT_MUL, 'W', PART_COLOR, &CMainFrame::ShowWorkspacePanes, 0},
    {ID_MODE_PAINT_ADD, 'E', PART_VERTEX_ATTRIBUTE, &CMainFrame::ShowWorkspacePanes, 0},
    {ID_MODE_PROP, 'T', PART_PROP, &CMainFrame::ShowPropPanes, IDS_TIP_PROP},
    {ID_MODE_AREA, 'A', PART_AREA, &CMainFrame::ShowAreaPanes, 0},
    {ID_MODE_TROOP, 'S', PART_TROOP, &CMainFrame::ShowTroopPanes, 0},
    {ID_MODE_ATTRIBUTE, 'D', PART_CELL, &CMainFrame::ShowWorkspacePanes, IDS_TIP_ATTRIBUTE},
    {ID_MODE_RIVER, 'F', PART_RIVER, &CMainFrame::ShowWorkspacePanes, IDS_TIP_RIVER},
    {ID_MODE_PATH, 'G', PART_PATH, &CMainFrame::ShowPathPanes, IDS_TIP_PATH},
    {ID_MODE_BILLBOARD, 'H', PART_BILLBOARD, &CMainFrame::ShowPropPanes, 0},
};

// Looks a mode up by the column that pValue names: the key 'R' is found in row 2 and gives
// EDIT_MODE(2). The search starts at row 1, so the zeros of row 0 never match. OnKeyDown uses the
// result as a condition, which needs MODE_NONE to be 0.
template <class Value>
EDIT_MODE FindMode(Value ModeRow::*pValue, Value value)   // MODE_NONE: none
{
    const auto found = std::find_if(MODES + 1, std::end(MODES), [&](const ModeRow& row) { return row.*pValue == value; });
    return found == std::end(MODES) ? MODE_NONE : EDIT_MODE(found - MODES);
}

}

const MsgMap& CTWMapEditView::Map()
{
    using View = CTWMapEditView;
    // Built once, on the first call, by a lambda because part of the rows come from loops.
    static const MsgMap map = [] {
        // In a window class with CS_DBLCLKS the second of two quick presses arrives as a double
        // click. It goes to the same handler as a plain press, or every second dab of fast
        // clicking would be lost.
        std::vector<MsgRow> rows = {
            Wm<WM_CREATE, &View::OnCreate>(),
            Wm<WM_DESTROY, &View::OnDestroy>(),
            Wm<WM_PAINT, &View::OnPaint>(),
            Wm<WM_ERASEBKGND, &View::OnEraseBkgnd>(),
            Wm<WM_SIZE, &View::OnSize>(),
            Wm<WM_TIMER, &View::OnTimer>(),
            Wm<WM_LBUTTONDOWN, &View::OnLButtonDown>(),
            Wm<WM_LBUTTONDBLCLK, &View::OnLButtonDown>(),
            Wm<WM_LBUTTONUP, &View::OnLButtonUp>(),
            Wm<WM_RBUTTONDOWN, &View::OnCameraButton>(),
            Wm<WM_MBUTTONDOWN, &View::OnCameraButton>(),
            Wm<WM_RBUTTONDBLCLK, &View::OnCameraButton>(),
            Wm<WM_MBUTTONDBLCLK, &View::OnCameraButton>(),
            Wm<WM_RBUTTONUP, &View::OnCameraButtonUp>(),
            Wm<WM_MBUTTONUP, &View::OnCameraButtonUp>(),
            Wm<WM_MOUSEMOVE, &View::OnMouseMove>(),
            Wm<WM_MOUSEWHEEL, &View::OnMouseWheel>(),
            Wm<WM_KEYDOWN, &View::OnKeyDown>(),
            Command<&View::OnTopCamera>(ID_TOP_CAMERA),
            Command<&View::OnPreviousBrush>(ID_PREVIOUS_BRUSH),
            Command<&View::OnNextBrush>(ID_NEXT_BRUSH),
            CommandRange<&View::OnBrush>(ID_BRUSH_FIRST, ID_BRUSH_LAST),
            Command<&View::OnPreviousLayer>(ID_PREVIOUS_LAYER),
            Command<&View::OnNextLayer>(ID_NEXT_LAYER),
            Command<&View::OnSmoothAll>(ID_SMOOTH_ALL),
            Command<&View::OnMiniMap>(ID_MINIMAP),
            Command<&View::OnMakeWaterMesh>(ID_MAKE_WATER_MESH),
            Command<&View::OnWaterHeight>(ID_WATER_HEIGHT),
            Command<&View::OnReviewTip>(ID_REVIEW_TIP),
            Update<&View::OnUpdateReviewTip>(ID_REVIEW_TIP),
            Command<&View::OnUndo>(ID_EDIT_UNDO),
            Command<&View::OnRedo>(ID_EDIT_REDO),
            Update<&View::OnUpdateUndo>(ID_EDIT_UNDO),
            Update<&View::OnUpdateRedo>(ID_EDIT_REDO),
            Command<&View::OnClipboard>(ID_EDIT_CUT),
            Command<&View::OnClipboard>(ID_EDIT_COPY),
            Command<&View::OnClipboard>(ID_EDIT_PASTE),
            Update<&View::OnUpdateCopy>(ID_EDIT_CUT),
            Update<&View::OnUpdateCopy>(ID_EDIT_COPY),
            Update<&View::OnUpdatePaste>(ID_EDIT_PASTE),
            Command<&View::OnEraseLine>(ID_ERASE_LINE),
        };
        // These two have a handler of their own because they may have to create the mesh before it
        // can be shown.
        for (const UINT nID : {ID_VIEW_NAV_MESH, ID_VIEW_COL_MESH}) {
            rows.push_back(Command<&View::OnViewMesh>(nID));
            rows.push_back(Update<&View::OnUpdateToggle>(nID));
        }
        for (const UINT nID : {ID_WIREFRAME, ID_VIEW_NORMALS, ID_VIEW_GRID, ID_HEIGHT_FIXED, ID_PROP_FIXED, ID_VIEW_ATTRIBUTE, ID_LOCK_PROP,
                               ID_VIEW_LIGHT}) {
            rows.push_back(Command<&View::OnToggle>(nID));
            rows.push_back(Update<&View::OnUpdateToggle>(nID));
        }
        // MODE_NONE has no command and gets no rows.
        for (const ModeRow& mode : MODES)
            if (mode.nCommand) {
                rows.push_back(Command<&View::OnModeCommand>(mode.nCommand));
                rows.push_back(Update<&View::OnUpdateMode>(mode.nCommand));
            }
        return MsgMap(CView::Map, std::move(rows));
    }();
    return map;
}

int CTWMapEditView::OnCreate(CREATESTRUCT* pCreate)
{
    if (CView::OnCreate(pCreate) == -1)
        return -1;
    // MODE_NONE gets a handler too, so Handler() can index with whatever GetMode returns. The
    // document is dereferenced here and must be attached to the view before the window is created.
    for (int nMode = 0; nMode < EDIT_MODES; ++nMode)
        m_Handlers[nMode] = MakeEditMode(EDIT_MODE(nMode), *GetDocument(), *this);
    m_Tip.Create(m_hWnd);
    m_Tip.SetTitle("mini help");
    return 0;
}

void CTWMapEditView::OnInitialUpdate()
{
    CView::OnInitialUpdate();
    // The framework calls this again for a further document in the same view, but the engine is to
    // be started here only the first time. The flag also holds back OnSize, which can arrive
    // before this.
    if (!std::exchange(m_bStarted, true)) {
        RECT rect;
        GetClientRect(&rect);
        // The size that OnDestroy stored in the last run; zeros when there is none yet, and then
        // FIRST_SIZE is used.
        const SIZE kept = CTWMapToolApp::Get().m_ViewSize;
        SIZE size = {rect.right, rect.bottom};
        if (size.cx == 0 || size.cy == 0)   // not laid out yet
            size = kept.cx > 0 && kept.cy > 0 ? kept : FIRST_SIZE;
        if (!GetDocument()->StartEngine(m_hWnd, size.cx, size.cy))
            AfxMessageBox("The graphics device cannot be created.", MB_ICONERROR);
    }
    SetFocus();
}

void CTWMapEditView::OnDestroy()
{
    // During WM_DESTROY the window still exists, so its size can still be read. The application
    // writes it to the profile when it exits.
    RECT rect;
    GetClientRect(&rect);
    CTWMapToolApp::Get().m_ViewSize = {rect.right, rect.bottom};
    CView::OnDestroy();
}

void CTWMapEditView::OnSize(UINT nType, int cx, int cy)
{
    CView::OnSize(nType, cx, cy);
    const SIZE now = GetDocument()->m_Scene.GetViewSize();
    // Limited before the comparison, so a window of 80 by 60 or a minimized one of 0 by 0 both
    // count as 100 by 100, and the engine is never started with an empty picture.
    cx = std::max(cx, SMALLEST);
    cy = std::max(cy, SMALLEST);
    if (m_bStarted && (cx != now.cx || cy != now.cy))
        GetDocument()->StartEngine(m_hWnd, cx, cy);
}

void CTWMapEditView::OnPaint()
{
    // There is no BeginPaint here, so without this Windows would send WM_PAINT over and over. It
    // comes first so that an Invalidate during rendering still leads to another paint.
    ValidateRect(nullptr);
    const CTwMapScene& scene = GetDocument()->m_Scene;
    const CEngineReport report;
    GetDocument()->m_Scene.Render();
    char szText[96];
    const D3DXVECTOR4& v = scene.m_Camera.m_Position;
    // Very large coordinates are cut off at the end of the buffer.
    snprintf(szText, sizeof szText, "x:%f y:%f z:%f", v.x, v.y, v.z);
    CMainFrame::Get()->SetStatusText(2, szText);
}

void CTWMapEditView::OnTimer(intptr_t nID, int nPeriods)
{
    // ShowTip(0) also kills the timer, so it fires once for each tip.
    if (nID == TIP_TIMER)
        ShowTip(0);
    else
        CView::OnTimer(nID, nPeriods);
}

// Mouse and keys

POINT CTWMapEditView::GetMouse() const
{
    // In client coordinates, which are negative or beyond the view when the mouse is outside;
    // callers have to allow for that.
    POINT point;
    ::GetCursorPos(&point);
    ScreenToClient(&point);
    return point;
}

void CTWMapEditView::OnLButtonDown(UINT nFlags, POINT point)
{
    SetFocus();
    m_LastPoint = point;
    // Set before the handler runs, since EndStroke does nothing without it. A press while the
    // right button is down starts no stroke, as that button belongs to OnCameraButton.
    m_bStroke = !(nFlags & MK_RBUTTON) && Handler().Paints();
    if (!Handler().OnLButtonDown(nFlags, point))
        Handler().OnLButtonTrack(point);
    else if (::GetKeyState(VK_LBUTTON) >= 0)
        EndStroke();   // the button came up over a message
    else if (m_bStroke)
        SetCapture();   // the stroke ends here, wherever the button comes up
}

void CTWMapEditView::OnLButtonUp(UINT, POINT) { EndStroke(); }

/// What was painted so far stays, as one step for Undo.
void CTWMapEditView::EndStroke()
{
    // The flag is cleared before anything else, so a stroke gets OnLButtonUp just once, and
    // callers needn't check whether one is running.
    if (!std::exchange(m_bStroke, false))
        return;
    // Another window's capture is left alone.
    if (::GetCapture() == m_hWnd)
        ::ReleaseCapture();
    Handler().OnLButtonUp();
    Invalidate(false);
}

/// While the mouse paints, keys do nothing, but Escape ends the stroke.
bool CTWMapEditView::PreTranslateMessage(MSG* pMsg)
{
    // Since keys are swallowed up to the end of the stroke, none of them can switch the mode
    // halfway, and the handler that saw the press also gets the release.
    if (!m_bStroke || pMsg->message < WM_KEYFIRST || pMsg->message > WM_KEYLAST)
        return CView::PreTranslateMessage(pMsg);
    if (pMsg->message == WM_KEYDOWN && pMsg->wParam == VK_ESCAPE)
        EndStroke();
    return true;
}

void CTWMapEditView::OnCameraButton(UINT, POINT point)
{
    // The stroke ends before the capture is taken again, because EndStroke releases it.
    EndStroke();
    SetFocus();
    m_LastPoint = point;
    SetCapture();
}

void CTWMapEditView::OnCameraButtonUp(UINT, POINT)
{
    if (::GetCapture() == m_hWnd)
        ::ReleaseCapture();
}

void CTWMapEditView::OnMouseMove(UINT nFlags, POINT point)
{
    // The way since the last mouse message: from (100, 80) to (103, 78) gives (3, -2). The presses
    // set m_LastPoint too, so a drag starts without a jump.
    const POINT delta = {point.x - m_LastPoint.x, point.y - m_LastPoint.y};
    m_LastPoint = point;
    // The release may have gone to another window; a move without the button shows that it
    // happened.
    if (!(nFlags & MK_LBUTTON))
        EndStroke();
    if (!m_bStroke)
        nFlags &= ~UINT(MK_LBUTTON);   // the stroke has ended, though the button is still down
    if (Handler().OnMouseMove(nFlags, point, delta))
        Invalidate(false);
}

bool CTWMapEditView::OnMouseWheel(UINT nFlags, int nDelta, POINT)
{
    if (Handler().OnMouseWheel(nFlags, nDelta))
        Invalidate(false);
    return true;
}

void CTWMapEditView::OnKeyDown(UINT nKey, UINT nRepeat, UINT nFlags)
{
    // The order decides who gets a key: commands, then the mode letters and X and Z, then the
    // current mode, and last the keys that work everywhere. A handler therefore never sees a
    // mode's letter, but it can use Escape before OnEscape does.
    if (IsCommandKey(nKey))
        return CView::OnKeyDown(nKey, nRepeat, nFlags);
    if (const EDIT_MODE mode = FindMode(&ModeRow::nKey, nKey))
        return ToggleMode(mode);
    if (nKey == 'X' || nKey == 'Z')
        return CMainFrame::Get()->ChangeBrushStrength(nKey == 'X' ? 1 : -1);
    if (Handler().OnKeyDown(nKey, GetMouse()))
        return ShowModeState();
    if (nKey == VK_ESCAPE && OnEscape())
        return;
    if (nKey == VK_END && GetMode() == MODE_BLEND) {   // only where Undo brings the layers back
        GetDocument()->m_Painter.ClearLayers();
        // Called after the change, as in OnSmoothAll and OnWaterHeight, so that it covers the new
        // state.
        GetDocument()->CheckPoint(PART_BLEND);
    } else if (nKey == KEY_BACKTICK) {
        GetDocument()->m_Scene.ResetCamera();
    } else {
        return CView::OnKeyDown(nKey, nRepeat, nFlags);
    }
    Invalidate(false);
}

// Modes

void CTWMapEditView::ToggleMode(EDIT_MODE mode)
{
    // Pressing Q and then R gives {none, blend, height}, and Escape leads back to blend and then
    // to none. Pressing R again instead drops the whole stack at once. MODE_NONE stays at the
    // bottom, because GetMode reads the last entry and needs one.
    if (mode == GetMode())
        m_Modes = {MODE_NONE};
    else
        m_Modes.push_back(mode);
    EnterMode(GetMode());
}

/// null: the map isn't shown.
static CTWMapEditView* GetShownView()
{
    auto* pView = CTWMapToolDoc::Get()->FindView<CTWMapEditView>();
    return pView && pView->IsWindowVisible() ? pView : nullptr;
}

bool CTWMapEditView::TakeModeKey(const MSG& msg)
{
    const EDIT_MODE mode = msg.message == WM_KEYDOWN ? FindMode(&ModeRow::nKey, UINT(msg.wParam)) : MODE_NONE;
    CTWMapEditView* pView = GetShownView();
    // With Ctrl down the letter is left to shortcuts.
    if (mode == MODE_NONE || ::GetKeyState(VK_CONTROL) < 0 || !pView)
        return false;
    pView->ToggleMode(mode);
    return true;
}

bool CTWMapEditView::TakePaneKey(const MSG& msg)
{
    const int nKey = int(msg.wParam);   // those of function keys are the codes of small letters
    // F1, for example, has the code 112, which is 'p', and isupper turns it down. Capital letters
    // and digits have the same codes as their keys.
    const bool bForMap = nKey == VK_SPACE || nKey == VK_ESCAPE || nKey == KEY_BACKTICK || std::isdigit(nKey) || std::isupper(nKey);
    CTWMapEditView* pView = GetShownView();
    if (msg.message != WM_KEYDOWN || !bForMap || ::GetKeyState(VK_CONTROL) < 0 || !pView)
        return false;
    // Sent straight to the window, so OnKeyDown has dealt with the key before this returns.
    pView->SendMessage(WM_KEYDOWN, msg.wParam);
    return true;
}

void CTWMapEditView::PlaceProps(int nKind)
{
    // A temporary prop, only there to be asked whether this kind is a billboard.
    TWMapProp prop;
    prop.nTypeID = nKind;
    // Toggling the mode that is already on would turn it off, hence the comparison. The mode is
    // entered before SelectKind, since entering one discards the prop to be placed.
    if (const EDIT_MODE mode = prop.IsBillboard() ? MODE_BILLBOARD : MODE_PROP; mode != GetMode())
        ToggleMode(mode);
    GetDocument()->m_Props.SelectKind(nKind);
    GetDocument()->OnPropSelectionChanged();
    SetFocus();
}

bool CTWMapEditView::OnEscape()
{
    TWPropManager& props = GetDocument()->m_Props;
    // Escape undoes one thing at a time: first the prop waiting to be placed, and only the next
    // press leaves the mode.
    if (props.HasPreview()) {
        props.SelectKind(-1);
        CMainFrame::Get()->ClearPropTreeSelection();
        GetDocument()->OnPropSelectionChanged();
        return true;
    }
    // Only MODE_NONE is left, so the key is not used up.
    if (m_Modes.size() == 1)
        return false;
    m_Modes.pop_back();
    EnterMode(GetMode());
    return true;
}

void CTWMapEditView::EnterMode(EDIT_MODE mode)
{
    CTWMapToolDoc& doc = *GetDocument();
    const ModeRow& row = MODES[mode];
    // The brush slider, for one, reports its last strength when it loses the focus, and that has
    // to arrive before SetBrushUse switches to the other use of the brush.
    SetFocus();   // what is being edited beside the map still belongs to the mode before
    doc.SetEditMode(row.nPart);
    CMainFrame::Get()->RefreshSelectionProperties();   // the prop to be placed is gone
    CMainFrame::Get()->ClearPropTreeSelection();       // so that the kind can be chosen again
    doc.m_Painter.SetBrushUse(mode == MODE_HEIGHT ? CTwBrush::HEIGHT : CTwBrush::PAINT);
    CMainFrame::Get()->SelectBrush(doc.m_Painter.GetBrushIndex());   // shows the strength that it has here
    const bool bShown = doc.m_Scene.m_bAttributeView, bNeeded = mode == MODE_ATTRIBUTE;
    // Remembers whether this mode had to turn the attribute view on. If it was off, the mode turns
    // it on and leaving turns it off again. If the user had it on before, it stays on afterwards,
    // and if the user turned it off meanwhile, it stays off.
    const bool bShownByMode = std::exchange(m_bShowsAttributes, bNeeded && !bShown);
    if (bNeeded ? !bShown : bShown && bShownByMode)
        OnToggle(ID_VIEW_ATTRIBUTE);
    (CMainFrame::Get()->*row.pfnShowPanes)();
    ShowTip(row.nTip);
    // Again, so that the keyboard is with the map after the panes have changed.
    SetFocus();
    ShowModeState();
}

void CTWMapEditView::ShowModeState()
{
    BrushCursor& brush = GetDocument()->m_Scene.m_Brush;
    brush = Handler().GetBrushCursor();
    // Has to follow the assignment, which replaces the whole cursor. With GetHalf 2 and fPlace 4
    // the reach is 2.5 * 4 = 10; with GetHalf 0 it is still half a place.
    brush.fReach = (float(GetDocument()->m_Painter.GetBrush().GetHalf()) + 0.5f) * brush.fPlace;
    CMainFrame::Get()->SetStatusText(1, Handler().GetStatus().c_str());
    Invalidate(false);
}

void CTWMapEditView::OnModeCommand(UINT nID) { ToggleMode(FindMode(&ModeRow::nCommand, nID)); }
void CTWMapEditView::OnUpdateMode(CCmdUI* pUI) { pUI->SetCheck(GetMode() == FindMode(&ModeRow::nCommand, pUI->m_nID)); }

void CTWMapEditView::ShowTip(UINT nText)
{
    // A timer left over from the tip before would hide the new one too early.
    KillTimer(TIP_TIMER);
    if (nText == 0)
        return m_Tip.Hide();
    RECT rect;
    GetWindowRect(&rect);
    m_Tip.SetText(LoadText(nText).c_str());
    m_Tip.Show(rect.left, rect.top);
    SetTimer(TIP_TIMER, TIP_TIME);
}

void CTWMapEditView::OnReviewTip() { ShowTip(MODES[GetMode()].nTip); }
void CTWMapEditView::OnUpdateReviewTip(CCmdUI* pUI) { pUI->Enable(MODES[GetMode()].nTip != 0); }

// View commands

bool* CTWMapEditView::GetToggle(UINT nID)
{
    CTWMapToolDoc& doc = *GetDocument();
    // Each command that Map() ties to OnToggle, OnViewMesh or OnUpdateToggle needs a row here,
    // because the result of the search is used without a check for a missing one.
    const std::pair<UINT, bool*> toggles[] = {
        {ID_WIREFRAME, &doc.m_Scene.m_bWireframe},
        {ID_VIEW_NORMALS, &doc.m_Scene.m_bNormals},
        {ID_VIEW_GRID, &doc.m_Scene.m_bGrid},
        {ID_HEIGHT_FIXED, &doc.m_Painter.m_bHeightFixed},
        {ID_PROP_FIXED, &doc.m_Props.m_Placement.bSnap},
        {ID_VIEW_ATTRIBUTE, &doc.m_Scene.m_bAttributeView},
        {ID_LOCK_PROP, &doc.m_bLockProp},
        {ID_VIEW_LIGHT, &doc.m_Scene.m_bLightCone},
        {ID_VIEW_NAV_MESH, &doc.m_Scene.m_bNavMesh},
        {ID_VIEW_COL_MESH, &doc.m_Scene.m_bColMesh},
    };
    return std::find_if(std::begin(toggles), std::end(toggles), [=](const auto& toggle) { return toggle.first == nID; })->second;
}

void CTWMapEditView::OnToggle(UINT nID)
{
    bool& bOn = *GetToggle(nID);
    bOn = !bOn;
    GetDocument()->m_Scene.ApplyTerrainLook();
    // These two switches are also shown as property items, which must follow the menu.
    CMainFrame::Get()->RefreshPropertyItems({ITEM_HEIGHT_FIXED, ITEM_PROP_SNAP});
    Invalidate(false);
}

void CTWMapEditView::OnUpdateToggle(CCmdUI* pUI) { pUI->SetCheck(*GetToggle(pUI->m_nID)); }

void CTWMapEditView::OnViewMesh(UINT nID)
{
    const bool bNavigation = nID == ID_VIEW_NAV_MESH;
    CTWMapToolDoc& doc = *GetDocument();
    // Questions are asked only on the way to showing the mesh; hiding it goes straight to
    // OnToggle. After No, an existing mesh is shown as it is, while a missing one leaves the
    // switch off.
    if (!*GetToggle(nID)) {
        const bool bExists = !(bNavigation ? doc.m_Map.m_vecNavVertex : doc.m_Map.m_vecColVertex).empty();
        const char* const questions[2][2] = {{"Collision data doesn't exist. Wish to create a collision data?",
                                              "Collision data already exists. Wish to create a new collision data?"},
                                             {"Path-finding data doesn't exist. Wish to create a path-finding data?",
                                              "Path-finding data already exists. Wish to create a new path-finding data?"}};
        if (AfxMessageBox(questions[bNavigation][bExists], MB_YESNO | MB_ICONQUESTION) == IDYES)
            bNavigation ? doc.MakeNavigationMesh() : doc.MakeCollisionMesh();
        else if (!bExists)
            return;
    }
    OnToggle(nID);
}

void CTWMapEditView::OnTopCamera()
{
    GetDocument()->m_Scene.TopDownCamera();
    Invalidate(false);
}

void CTWMapEditView::OnPreviousBrush()
{
    // Brush 0 is the first, and for it the condition is false.
    if (const int nBrush = GetDocument()->m_Painter.GetBrushIndex())
        CMainFrame::Get()->SelectBrush(nBrush - 1);
}

void CTWMapEditView::OnNextBrush()
{
    const CTwTerrainPainter& painter = GetDocument()->m_Painter;
    if (painter.GetBrushIndex() + 1 < painter.GetBrushCount())
        CMainFrame::Get()->SelectBrush(painter.GetBrushIndex() + 1);
}

void CTWMapEditView::OnBrush(UINT nID) { CMainFrame::Get()->SelectBrush(int(nID - ID_BRUSH_FIRST)); }

void CTWMapEditView::OnPreviousLayer()
{
    // A reference, so the painter's own layer changes. At either end it stays where it is, within
    // 0 to 3.
    int& nLayer = GetDocument()->m_Painter.m_nLayer;
    nLayer = std::max(nLayer - 1, 0);
    CMainFrame::Get()->SelectLayer(nLayer);
}

void CTWMapEditView::OnNextLayer()
{
    constexpr int nLast = 3;
    int& nLayer = GetDocument()->m_Painter.m_nLayer;
    nLayer = std::min(nLayer + 1, nLast);
    CMainFrame::Get()->SelectLayer(nLayer);
}

void CTWMapEditView::OnSmoothAll()
{
    GetDocument()->m_Painter.SmoothAll();
    GetDocument()->CheckPoint(PART_HEIGHT);
    Invalidate(false);
}

void CTWMapEditView::OnMiniMap()
{
    CTWMinimapSizeDlg sizes(this);
    if (sizes.DoModal() != IDOK)
        return;
    const CString& strMap = GetDocument()->GetPathName();
    // A map called test.map suggests a name ending in test_mini.dds.
    const CString strName = strMap.empty() ? "" : CTWMapToolDoc::WithoutExtension(strMap.c_str()) + "_mini.dds";
    CFileDialog files(false, "dds", strName.c_str(), OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT,
                      "dds files (*.dds)|*.dds|bmp files (*.bmp)|*.bmp|jpg files (*.jpg)|*.jpg|All Files (*.*)|*.*||", this);
    if (files.DoModal() == IDOK)
        GetDocument()->m_Scene.CaptureMiniMap(sizes.GetSize().cx, sizes.GetSize().cy, files.GetPathName().c_str());
    Invalidate(false);
}

void CTWMapEditView::OnMakeWaterMesh()
{
    const auto& strips = GetDocument()->m_Water.GetStrips();
    // The two strips need the same number of entries: 12 against 11 is refused before anything is
    // written.
    if (strips.size() > 1 && !strips[0].empty() && strips[0].size() != strips[1].size()) {
        AfxMessageBox("Number of line doesn't match.\r\n  Number of line must be equal.", MB_ICONERROR);
        return;
    }
    constexpr const char* szCreated = "Water mesh 를 생성하였습니다.";
    if (GetDocument()->m_Water.ExportVrml("c:\\")) {
        AfxMessageBox(szCreated, MB_ICONINFORMATION);
        return;
    }
    const CString strFolder = CTWMapToolApp::Get().m_strStartFolder + '\\';   // the drive's root may not be writable
    if (GetDocument()->m_Water.ExportVrml(strFolder))
        AfxMessageBox((CString(szCreated) + '\n' + strFolder).c_str(), MB_ICONINFORMATION);
    else
        AfxMessageBox((strFolder + '\n' + GetErrorText(GetLastError())).c_str(), MB_ICONWARNING);
}

void CTWMapEditView::OnWaterHeight()
{
    CTwWaterList& water = GetDocument()->m_Water;
    CWaterInfoDlg dialog(this);
    dialog.m_fHeight = water.GetHeight();
    dialog.m_fWidth = water.GetWidth();
    if (dialog.DoModal() != IDOK)
        return;
    // Cancel has returned by now, so the water changes only on OK.
    water.SetHeightAndWidth(dialog.m_fHeight, dialog.m_fWidth);
    GetDocument()->CheckPoint(PART_RIVER);
    Invalidate(false);
}

// Undo and clipboard

void CTWMapEditView::OnUndo()
{
    GetDocument()->Undo();
    Invalidate(false);
}

void CTWMapEditView::OnRedo()
{
    GetDocument()->Redo();
    Invalidate(false);
}

// The history is asked about the part being edited, so the same history can allow Undo in one mode
// and not in another.
void CTWMapEditView::OnUpdateUndo(CCmdUI* pUI) { pUI->Enable(GetDocument()->m_History.CanUndo(GetUndoPart(GetDocument()->GetEditMode()))); }
void CTWMapEditView::OnUpdateRedo(CCmdUI* pUI) { pUI->Enable(GetDocument()->m_History.CanRedo(GetUndoPart(GetDocument()->GetEditMode()))); }

void CTWMapEditView::OnClipboard(UINT nID)
{
    if (nID == ID_EDIT_COPY)
        Handler().Copy();
    else if (nID == ID_EDIT_CUT)
        Handler().Cut();
    else
        Handler().Paste(GetPlaceToPaste());
}

/// Under the mouse, or in the middle when that is at a menu or bar.
POINT CTWMapEditView::GetPlaceToPaste() const
{
    const POINT mouse = GetMouse();
    const SIZE view = GetDocument()->m_Scene.GetViewSize();
    // In a view of 800 by 600 a mouse at (-5, 40) is outside, and the paste goes to (400, 300).
    const bool bInside = mouse.x >= 0 && mouse.y >= 0 && mouse.x < view.cx && mouse.y < view.cy;
    return bInside ? mouse : POINT{view.cx / 2, view.cy / 2};
}

// Cut uses this as well, so it is available exactly when Copy is.
void CTWMapEditView::OnUpdateCopy(CCmdUI* pUI) { pUI->Enable(Handler().CanCopy()); }
void CTWMapEditView::OnUpdatePaste(CCmdUI* pUI) { pUI->Enable(Handler().CanPaste()); }
void CTWMapEditView::OnEraseLine() { Handler().EraseLine(); }
