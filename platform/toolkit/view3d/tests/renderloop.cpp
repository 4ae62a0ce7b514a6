// A tool that draws two 3D views from its idle time, one in a tab and one in a docking pane.
#include "d3d9.h"
#include "guitest.h"
#include "qtwindow.h"
#include "toolkit.h"

#include <QGuiApplication>
#include <QScreen>
#include <algorithm>
#include <atomic>

// Counted in the program's idle time and read by the test's own thread, hence atomic.
static std::atomic<int> s_nFrames = 0;

/// A device of its own that is made anew for each size.
class CPictureView : public CView
{
public:
    MESSAGE_MAP;
    explicit CPictureView(D3DCOLOR nColor = 0xFFC81020) : m_nColor(nColor) {}
    ~CPictureView() override { Release(); }

    void Render()
    {
        // There is no device before the first WM_SIZE, after WM_DESTROY or when creating it
        // failed; the frame is then skipped.
        if (!m_pDevice)
            return;
        m_pDevice->Clear(0, nullptr, D3DCLEAR_TARGET, m_nColor, 1, 0);
        m_pDevice->Present(nullptr, nullptr, nullptr, nullptr);
    }
    // Counts the WM_SIZE messages, so the test can tell how often the device was made anew.
    int m_nSizes = 0;

private:
    void Release()
    {
        if (m_pDevice)
            m_pDevice->Release();
        // Cleared so that a second call does nothing: OnDestroy and the destructor both come here.
        m_pDevice = nullptr;
    }
    void OnSize(UINT, int cx, int cy)
    {
        ++m_nSizes;
        // The old device lets go of the window before a new one is made for it.
        Release();
        // Made at the first size, shared by both views and kept until the program ends.
        static IDirect3D9* pD3D = Direct3DCreate9(D3D_SDK_VERSION);
        D3DPRESENT_PARAMETERS parameters = {};
        // Direct3D reads 0 as "take the window's size", so an empty window asks for one pixel
        // instead.
        parameters.BackBufferWidth = std::max(1, cx);
        parameters.BackBufferHeight = std::max(1, cy);
        parameters.BackBufferFormat = D3DFMT_X8R8G8B8;
        parameters.hDeviceWindow = m_hWnd;
        parameters.Windowed = TRUE;
        parameters.SwapEffect = D3DSWAPEFFECT_DISCARD;
        // On failure m_pDevice stays null, and Render draws nothing until another size succeeds.
        pD3D->CreateDevice(0, D3DDEVTYPE_HAL, m_hWnd, 0, &parameters, &m_pDevice);
    }
    void OnPaint()
    {
        // Nothing is drawn through it, but it marks the window as painted; without it WM_PAINT
        // would keep coming.
        CPaintDC dc(this);
        Render();
    }
    void OnDestroy()
    {
        // The device goes while its window still exists.
        Release();
        CView::OnDestroy();
    }

    D3DCOLOR m_nColor;
    IDirect3DDevice9* m_pDevice = nullptr;
};

const MsgMap& CPictureView::Map()
{
    static const MsgMap map{
        CView::Map,
        {Wm<WM_SIZE, &CPictureView::OnSize>(), Wm<WM_PAINT, &CPictureView::OnPaint>(), Wm<WM_DESTROY, &CPictureView::OnDestroy>()}};
    return map;
}

// A type of its own, because a view is created from its class alone and can't be given a colour.
class CBluePicture : public CPictureView
{
public:
    CBluePicture() : CPictureView(0xFF2040C0) {}
};

class CPages : public CXTTabView
{
public:
    MESSAGE_MAP;

private:
    int OnCreate(CREATESTRUCT* pCreate)
    {
        // The base class sets up the tab window before pages are added. Their order matters to the
        // test: 0 is the picture, 1 the text.
        const int nResult = CXTTabView::OnCreate(pCreate);
        AddView("Picture", ClassOf<CPictureView>());
        AddView("Text", ClassOf<CEditView>());
        return nResult;
    }
};

const MsgMap& CPages::Map()
{
    static const MsgMap map{CXTTabView::Map, {Wm<WM_CREATE, &CPages::OnCreate>()}};
    return map;
}

class CLoopFrame : public CToolFrame
{
public:
    MESSAGE_MAP;
    CXTPDockingPaneManager m_Panes;
    CFrameWnd* m_pHost = nullptr;

private:
    int OnCreate(CREATESTRUCT* pCreate)
    {
        if (CToolFrame::OnCreate(pCreate) == -1)
            return -1;
        GetCommandBars().SetMenuBar("Menu Bar", 100);
        // The manager needs its frame before it can create panes.
        m_Panes.Install(this);
        m_Panes.CreatePane(200, {250, 250}, DOCK_RIGHT)->SetTitle("Preview");
        CCreateContext context;
        context.m_pNewViewClass = ClassOf<CBluePicture>();
        m_pHost = new CFrameWnd;
        m_pHost->Create(nullptr, "", WS_CHILD, {0, 0, 100, 100}, this, 200, &context);
        return 0;
    }
    LRESULT OnPane(WPARAM nAction, LPARAM lPane)
    {
        // The pane asks for its content when it is about to show; the host frame with the blue
        // view is handed over then.
        if (nAction == PANE_SHOWING)
            reinterpret_cast<CDockingPane*>(lPane)->Attach(m_pHost);
        // Not 0 also agrees to PANE_CLOSING, which the menu's pane rows send before they close a
        // pane.
        return 1;
    }
};

const MsgMap& CLoopFrame::Map()
{
    static const MsgMap map{CToolFrame::Map,
                            {Wm<WM_CREATE, &CLoopFrame::OnCreate>(), Message<&CLoopFrame::OnPane>(XTPWM_DOCKINGPANE_NOTIFY)}};
    return map;
}

static CLoopFrame& GetFrame() { return *static_cast<CLoopFrame*>(AfxGetMainWnd()); }

static CPages& GetPages() { return *static_cast<CPages*>(CWnd::FromHandle(::GetDlgItem(GetFrame().m_hWnd, AFX_IDW_PANE_FIRST))); }

// The view is the host frame's first child, and the cast relies on that.
static CPictureView& GetPanePicture() { return *static_cast<CPictureView*>(GetFrame().m_pHost->GetWindow(GW_CHILD)); }

class CLoopApp : public CWinApp
{
public:
    bool InitInstance() override
    {
        // 100 also names the menu and the title text in g_Resources.
        AddDocTemplate(new CSingleDocTemplate(100, ClassOf<CDocument>(), ClassOf<CLoopFrame>(), ClassOf<CPages>()));
        if (!ProcessShellCommand({}))
            return false;
        m_pMainWnd->ShowWindow(SW_SHOW);
        return true;
    }
    /// Never ends; records come between the frames.
    bool OnIdle(LONG nCount) override
    {
        CWinApp::OnIdle(nCount);
        // Goes on drawing while the text page is in front; the test checks that this picture
        // doesn't show through.
        static_cast<CPictureView*>(GetPages().GetPage(0))->Render();
        GetPanePicture().Render();
        ++s_nFrames;
        m_nIdlePause = 25;
        // Asks for another idle call, so frames follow each other without any message.
        return true;
    }
};
static CLoopApp s_App;

const ProgramResources g_Resources = {
    .menus = {{100, {{"&File", {{ID_APP_EXIT, "E&xit"}}}}}},
    .texts = {{100, "Loop"}},
    .dialogs = {{101, "Beside", {{DLG_EDIT, 1000}, {DLG_PUSH, IDCANCEL, "Close"}}}},
};

static bool Shows(GuiProgram& program, const CWnd& window, COLORREF nColor)
{
    return program.WaitFor([&] {
        RECT rect;
        window.GetWindowRect(&rect);
        // Takes the single pixel in the window's middle from the screen itself, so whatever covers
        // the view counts. A view is filled with one colour, so one pixel is enough.
        const QImage image =
            QGuiApplication::primaryScreen()->grabWindow(0, (rect.left + rect.right) / 2, (rect.top + rect.bottom) / 2, 1, 1).toImage();
        return image.pixelColor(0, 0) == QColor(GetRValue(nColor), GetGValue(nColor), GetBValue(nColor));
    });
}

TEST(RenderLoop, GoesOnThroughTabsPanesAndDialogs)
{
    // The views' colours in the other byte order: 0xFFC81020 holds red 0xC8 = 200, green 0x10 = 16
    // and blue 0x20 = 32.
    constexpr COLORREF nRed = RGB(200, 16, 32), nBlue = RGB(32, 64, 192);
    GuiProgram program;
    program.Main();
    CWnd& picture = *program.Run([] { return GetPages().GetPage(0); });
    CPictureView& preview = *program.Run([] { return &GetPanePicture(); });
    EXPECT_TRUE(Shows(program, picture, nRed));
    EXPECT_TRUE(Shows(program, preview, nBlue));

    program.Run([] { GetPages().SetActivePage(1); });
    // White is the background of the text page, which now covers the picture.
    EXPECT_TRUE(Shows(program, picture, RGB(255, 255, 255)));
    program.Run([] { GetPages().SetActivePage(0); });
    EXPECT_TRUE(Shows(program, picture, nRed));

    // Floating and docking move the view between windows, and its device must go on presenting in
    // both.
    program.Run([] { GetFrame().m_Panes.FindPane(200)->Float(true); });
    EXPECT_TRUE(Shows(program, preview, nBlue));
    program.Run([] { GetFrame().m_Panes.FindPane(200)->Float(false); });
    EXPECT_TRUE(Shows(program, preview, nBlue));

    // two sizes in a row from outside are one for the device
    const int nSizes = program.Run([&] { return preview.m_nSizes; });
    program.Run([] {
        QWidget* pFrame = GetWidget(GetFrame().m_hWnd);
        pFrame->resize(900, 700);
        pFrame->resize(800, 600);
    });
    // Ends at the first new size; the empty call after it gives a second one the chance to be
    // counted before the exact comparison.
    EXPECT_TRUE(program.WaitFor([&] { return preview.m_nSizes > nSizes; }));
    program.Run([] {});
    EXPECT_EQ(program.Run([&] { return preview.m_nSizes; }), nSizes + 1);
    EXPECT_TRUE(Shows(program, picture, nRed));

    // a dialog beside the frame takes text while frames are drawn
    CDialog dialog;
    // Create returns at once, unlike a modal dialog, so the idle loop goes on behind it.
    program.Run([&] {
        dialog.Create(101);
        dialog.ShowWindow(SW_SHOW);
    });
    const int nFrames = s_nFrames;
    program.Type("alive");
    EXPECT_EQ(program.Text(program.Child(dialog.m_hWnd, 1000)), "alive");
    // Needs at least four more frames since before the typing: from 10, the count must reach 14.
    EXPECT_TRUE(program.WaitFor([=] { return s_nFrames > nFrames + 3; }));
    // The window is destroyed in the program's thread before the local object goes out of scope.
    program.Run([&] { dialog.DestroyWindow(); });
}
