/*
 * Keeps a 16:9 game view centred on a black ground and switches its mode by menu commands. The
 * game window is created with this view, placed whenever the size changes and started at the
 * initial update. MODE_COMMANDS ties modes to commands for the message map, the handler and the
 * check marks, so its order must follow VIEW_MODE.
 */
#include "TWRealtimeMovieToolView.h"
#include "resource.h"
#include <algorithm>

/// By VIEW_MODE
constexpr UINT MODE_COMMANDS[] = {0, ID_MODE_OBJECT, ID_MODE_AREA, ID_MODE_EFFECT, ID_MODE_SELECT};

const MsgMap& CTWRealtimeMovieToolView::Map()
{
    using View = CTWRealtimeMovieToolView;
    static const MsgMap map = [] {
        std::vector<MsgRow> rows = {Wm<WM_CREATE, &View::OnCreate>(),
                                    Wm<WM_SIZE, &View::OnSize>(),
                                    Wm<WM_PAINT, &View::OnPaint>(),
                                    Wm<WM_SETFOCUS, &View::OnSetFocus>(),
                                    Command<&CView::OnFilePrint>(ID_FILE_PRINT),
                                    Command<&CView::OnFilePrintPreview>(ID_FILE_PRINT_PREVIEW)};
        // A zero entry is a mode without a command and gets no rows.
        for (const UINT nID : MODE_COMMANDS)
            if (nID) {
                rows.push_back(Command<&View::OnMode>(nID));
                rows.push_back(Update<&View::OnUpdateMode>(nID));
            }
        return MsgMap(CView::Map, std::move(rows));
    }();
    return map;
}

int CTWRealtimeMovieToolView::OnCreate(CREATESTRUCT* pCreate)
{
    return CView::OnCreate(pCreate) != -1 && m_Game.Create(this, IDC_GAME_VIEW) ? 0 : -1;
}

void CTWRealtimeMovieToolView::OnSize(UINT nType, int cx, int cy)
{
    CView::OnSize(nType, cx, cy);
    // The width is limited by the height: 1000 x 450 gives 800 x 450, with 100 pixels of black on
    // either side.
    const int nWidth = std::min(cx, cy * 16 / 9), nHeight = nWidth * 9 / 16;
    if (cx > 0 && cy > 0)
        m_Game.MoveWindow((cx - nWidth) / 2, (cy - nHeight) / 2, nWidth, nHeight);
}

void CTWRealtimeMovieToolView::OnPaint()
{
    CPaintDC dc(this);
    RECT client;
    GetClientRect(&client);
    dc.FillSolidRect(client, 0);
}

void CTWRealtimeMovieToolView::OnInitialUpdate()
{
    CView::OnInitialUpdate();
    m_Game.Start();
}

void CTWRealtimeMovieToolView::OnMode(UINT nID)
{
    // Choosing the mode that is already on goes back to MODE_CAMERA.
    for (int nMode = 0; nMode < VIEW_MODES; ++nMode)
        if (MODE_COMMANDS[nMode] == nID)
            m_Game.SetMode(m_Game.GetMode() == nMode ? MODE_CAMERA : VIEW_MODE(nMode));
}

void CTWRealtimeMovieToolView::OnUpdateMode(CCmdUI* pUI) { pUI->SetCheck(MODE_COMMANDS[m_Game.GetMode()] == pUI->m_nID); }
