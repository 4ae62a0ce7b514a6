/*
 * Tests the tools' shared window code: property grid items, the drag loop, the view camera, the
 * byte-swapping stream and the colour functions. The grid tests use a small program whose window
 * notes changed values as text; the fixture shows a single item in it, acts on that item, and
 * reads the notes and the value back. The window is driven through GuiProgram, mostly with lambdas
 * given to Run.
 */
#include "ColorTools.h"
#include "CustomItems.h"
#include "DragLoop.h"
#include "FileDataStream.h"
#include "PageTabView.h"
#include "PaneFrameWnd.h"
#include "PropertyGridItemVector.h"
#include "TextReport.h"
#include "ViewCamera.h"
#include "guitest.h"
#include <thread>

/// The program is a plain window with a property grid.
class CGridWnd : public CFrameWnd
{
public:
    MESSAGE_MAP;
    CPaneFrameWnd<CXTPPropertyGrid> m_Grid;
    // One "caption=value" for each GRID_VALUE_CHANGED, oldest first.
    std::vector<std::string> m_Changes;

private:
    int OnCreate(CREATESTRUCT* pCreate)
    {
        const int nResult = CFrameWnd::OnCreate(pCreate);
        // The grid needs this window's handle as its parent, so it is made in WM_CREATE. It leaves
        // the right and lower edge free, where the drag test presses the button.
        m_Grid.Create({0, 0, 400, 300}, this, 1);
        ::ShowWindow(m_Grid.m_hWnd, SW_SHOW);
        return nResult;
    }
    LRESULT OnNotice(WPARAM nCode, LPARAM lItem)
    {
        const auto* pItem = reinterpret_cast<const CXTPPropertyGridItem*>(lItem);
        if (nCode == GRID_VALUE_CHANGED)
            m_Changes.push_back(pItem->GetCaption() + "=" + pItem->GetValue());
        return 0;
    }
};

const MsgMap& CGridWnd::Map()
{
    static const MsgMap map{CFrameWnd::Map,
                            {Wm<WM_CREATE, &CGridWnd::OnCreate>(), Message<&CGridWnd::OnNotice>(XTPWM_PROPERTYGRID_NOTIFY)}};
    return map;
}

class CGridApp : public CWinApp
{
public:
    bool InitInstance() override
    {
        auto* pFrame = new CGridWnd;
        // Before Create, because GetFrame finds the window through this pointer.
        m_pMainWnd = pFrame;
        return pFrame->Create(AfxRegisterWndClass(CS_DBLCLKS, IDC_ARROW, COLOR_BTNFACE + 1), "Grid", WS_OVERLAPPEDWINDOW | WS_VISIBLE,
                              {0, 0, 500, 400});
    }
};
static CGridApp s_App;
const ProgramResources g_Resources = {};

// The unchecked cast holds because CGridApp makes its main window a CGridWnd.
static CGridWnd& GetFrame() { return *static_cast<CGridWnd*>(AfxGetMainWnd()); }

class ItemTest : public testing::Test
{
protected:
    // googletest makes a new fixture for each test, so no test sees another's items.
    ItemTest() { m_Program.Main(); }

    /// Adds the item as the only one and selects it.
    void Show(CXTPPropertyGridItem* pItem)
    {
        m_Program.Run([=] {
            CXTPPropertyGrid& grid = GetFrame().m_Grid;
            grid.ResetContent();
            CXTPPropertyGridItem* pCategory = grid.AddCategory("Category");
            pItem->SetID(7);
            pCategory->AddChildItem(pItem);
            pCategory->Expand();
            pItem->Expand();
            grid.SelectItem(pItem);
            // Last, so that notices from filling and selecting do not count. A test that shows
            // several items starts each with an empty list.
            GetFrame().m_Changes.clear();
        });
    }
    void PressButton()
    {
        const RECT row = m_Program.Run([] { return GetFrame().m_Grid.GetItemRect(GetFrame().m_Grid.FindItem(7u)); });
        m_Program.Click(m_Program.Run([] { return GetFrame().m_Grid.m_hWnd; }), row.right - 5, row.top + 5);
    }
    std::vector<std::string> GetChanges()
    {
        // Returned by value, so the test gets a copy made inside Run.
        return m_Program.Run([] { return GetFrame().m_Changes; });
    }
    GRID_ITEM_VALUE GetValue()
    {
        return m_Program.Run([] {
            GRID_ITEM_VALUE value;
            GetGridItemValue(GetFrame().m_Grid, 7, value);
            return value;
        });
    }

    GuiProgram m_Program;
};

TEST_F(ItemTest, VectorAndItsPartsFollowEachOther)
{
    float bound[3] = {9, 9, 9};
    auto* pItem = new CXTPPropertyGridItemVector("Place", 0, 0, 0, bound);
    Show(pItem);
    // The missing third number becomes 0. The array gets 2.126 in full, though the text shows
    // 2.13.
    m_Program.Run([=] { pItem->OnValueChanged("1; 2.126"); });
    EXPECT_EQ(bound[1], 2.126f);
    EXPECT_EQ(bound[2], 0);
    m_Program.Run([=] { pItem->GetChildren().at(2)->OnValueChanged("-4"); });
    // An edited part counts as one change of the whole vector, under the vector's caption.
    EXPECT_EQ(GetChanges(), (std::vector<std::string>{"Place=1.00; 2.13; 0.00", "Place=1.00; 2.13; -4.00"}));
    EXPECT_EQ(bound[1], 2.126f);   // the others keep what their text does not show
    EXPECT_EQ(pItem->GetChildren()[2]->GetValue(), "-4.00");
    m_Program.Run([=] { pItem->GetChildren().at(0)->OnValueChanged("0.0004"); });
    EXPECT_EQ(pItem->GetValue(), "0.0004; 2.13; -4.00");
    m_Program.Run([=] {
        pItem->GetChildren().at(0)->OnValueChanged("far");
        pItem->OnValueChanged("here; 2; 3");
    });
    EXPECT_EQ(pItem->GetValue(), "0.0004; 2.13; -4.00") << "letters are no number";
    for (const char* szNone : {"here; 2; 3", "1; 2; 3m", "1, 2, 3", "nan; 0; 0", ""})
        EXPECT_FALSE(pItem->IsValue(szNone)) << szNone;   // the grid says so to whoever types it
    EXPECT_FALSE(pItem->GetChildren()[0]->IsValue("far"));
    EXPECT_TRUE(pItem->IsValue("1e-3; -2;3"));
    m_Program.Run([=] {
        // 3; 0; 4 has length 5 and becomes 0.6; 0; 0.8. A zero vector has no length to divide by
        // and stays zero.
        pItem->m_bNormalize = true;
        pItem->SetValue("3; 0; 4");
        EXPECT_EQ(pItem->GetValue(), "0.60; 0.00; 0.80");
        pItem->SetValue("0; 0; 0");
        EXPECT_EQ(pItem->GetValue(), "0.00; 0.00; 0.00");
    });
}

TEST_F(ItemTest, FileColourAndScaleTellTheirKinds)
{
    Show(new CCustomItemFile("Skin", "", "skin"));
    m_Program.ChooseFile("C:\\data\\prop\\rock.skin");
    PressButton();
    EXPECT_EQ(GetValue().nKind, GRID_ITEM_VALUE::FILE_NAME);
    EXPECT_EQ(GetValue().strText, "rock.skin");
    EXPECT_EQ(m_Program.Run([] { return GetFrame().m_Grid.FindItem(7u)->GetDescription(); }), "C:\\data\\prop\\rock.skin");

    // Red is the lowest byte: 01, 02 and 00 give "010200", and the top byte is not shown.
    Show(new CCustomItemColor("Light", 0xFF000201));
    EXPECT_EQ(m_Program.Run([] { return GetFrame().m_Grid.FindItem(7u)->GetValue(); }), "010200");
    m_Program.Run([] { ChangeGridItemText(GetFrame().m_Grid, 7, "0080FF"); });
    EXPECT_EQ(GetValue().nColor, 0x00FF8000u);
    m_Program.Run([] { ChangeGridItemText(GetFrame().m_Grid, 7, "255,90,40"); });   // as other grids show it
    m_Program.ChooseColor(RGB(255, 0, 16));
    PressButton();
    // All three ways of entry end in one form: 255, 90, 40 is FF 5A 28, and the dialog's 255, 0,
    // 16 is FF 00 10.
    EXPECT_EQ(GetChanges(), (std::vector<std::string>{"Light=0080FF", "Light=FF5A28", "Light=FF0010"}));

    Show(new CCustomItemScale("Scale", "300,5,7"));
    // Each part keeps one byte, the first one highest: 300 becomes 300 - 256 = 44.
    EXPECT_EQ(GetValue().nValue, 44 * 65536 + 5 * 256 + 7);
    m_Program.Run([] {
        EXPECT_TRUE(SetGridItemScale(GetFrame().m_Grid, 7, 0x010203));
        // Refused, since the item holds a scale; the next call finds no item 8.
        EXPECT_FALSE(SetGridItemNumber(GetFrame().m_Grid, 7, 1));
        EXPECT_FALSE(SetGridItemText(GetFrame().m_Grid, 8, ""));
    });
    EXPECT_EQ(m_Program.Run([] { return GetFrame().m_Grid.FindItem(7u)->GetValue(); }), "1,2,3");
}

TEST_F(ItemTest, SliderMovesTheNumberWhileItIsSelected)
{
    Show(new CCustomItemSlider("Strength"));
    // Looks through the grid's direct children. It runs twice, as the slider has to be gone once
    // nothing is selected.
    const auto findSlider = [] {
        for (HWND h = GetWindow(GetFrame().m_Grid.m_hWnd, GW_CHILD); h; h = GetWindow(h, GW_HWNDNEXT)) {
            if (GetWindowClass(h) == CLASS_SLIDER)
                return h;
        }
        return HWND(nullptr);
    };
    const HWND hSlider = m_Program.Run(findSlider);
    ASSERT_TRUE(hSlider);
    m_Program.Run([=] { SetFocus(hSlider); });
    m_Program.Key(VK_RIGHT);
    m_Program.Key(VK_RIGHT);
    EXPECT_EQ(GetChanges(), (std::vector<std::string>{"Strength=1", "Strength=2"}));
    EXPECT_EQ(GetValue().nValue, 2);
    m_Program.Run([] { GetFrame().m_Grid.SelectItem(nullptr); });
    EXPECT_FALSE(m_Program.Run(findSlider));
}

TEST(DragLoop, EndsWithTheButtonTheHandlerOrTheCapture)
{
    GuiProgram program;
    const HWND hMain = program.Main();
    std::vector<POINT> points;
    const auto start = [&](bool bGoOn) {
        points.clear();
        // This point lies outside the grid's 400 by 300, so the press reaches the frame itself.
        program.Press(hMain, 440, 340);
        // Run comes back only when the drag is over, so it gets its own thread and the test stays
        // free to move the mouse. bGoOn is copied because start returns before the loop ends;
        // points is shared, and read only after join.
        std::thread loop([&program, &points, bGoOn] {
            program.Run([&] {
                RunDragLoop(&GetFrame(), [&](const MSG& msg) {
                    points.push_back({GET_X_LPARAM(msg.lParam), GET_Y_LPARAM(msg.lParam)});
                    return bGoOn;
                });
            });
        });
        // Mouse messages sent before the loop has the capture could miss it.
        EXPECT_TRUE(program.WaitFor([=] { return GetCapture() == hMain; }));
        return loop;
    };
    std::thread loop = start(true);
    program.Move(hMain, 450, 350, MK_LBUTTON);
    program.Release(hMain, -20, 5);
    loop.join();
    EXPECT_FALSE(program.Run([] { return GetCapture(); }));
    ASSERT_GE(points.size(), 2u);   // the pointer also moves on its way to the release
    // Left of the window: the capture still brings the release, and GET_X_LPARAM keeps the sign.
    EXPECT_EQ(points.back().x, -20);
    // The handler's false ends this loop while the button is still down, hence the release at the
    // end of the test.
    loop = start(false);
    program.Move(hMain, 450, 350, MK_LBUTTON);
    loop.join();
    EXPECT_FALSE(program.Run([] { return GetCapture(); }));
    program.Release(hMain, 450, 350);
}

TEST(ViewCamera, TurnsPansAndSlides)
{
    CViewCamera moves;
    moves.m_fSpeed = 2.5f;
    CTwCross camera, light;
    EXPECT_EQ(moves.OnMouseMove(camera, light, MK_RBUTTON, {1, 2}), CViewCamera::CAMERA);
    EXPECT_EQ(camera.m_Position.x, -25);
    EXPECT_EQ(camera.m_Position.y, 50);
    // With Ctrl and Shift the light turns instead. 256 steps are a quarter turn, which takes its z
    // axis from 1 to 0 while the camera's stays.
    EXPECT_EQ(moves.OnMouseMove(camera, light, MK_RBUTTON | MK_CONTROL | MK_SHIFT, {256, 0}), CViewCamera::LIGHT);
    EXPECT_NEAR(light.m_ZVector.z, 0, 0.001f);
    EXPECT_EQ(camera.m_ZVector.z, 1);
    camera.Reset();
    moves.OnMouseMove(camera, light, MK_MBUTTON, {-300, 400});   // 6000 and 8000, cut to a length of 4000
    EXPECT_NEAR(camera.m_Position.x, 2400, 0.1f);
    EXPECT_NEAR(camera.m_Position.z, 3200, 0.1f);
    EXPECT_EQ(moves.OnMouseMove(camera, light, MK_LBUTTON | MK_RBUTTON, {1, 1}), CViewCamera::NOTHING);
    moves.OnMouseWheel(camera, MK_SHIFT, 120);
    EXPECT_NEAR(camera.m_Position.z, 3800, 0.1f);
}

TEST(FileDataStream, SwapsAsEngineStreamsDo)
{
    CMemFile file;
    CFileDataStream stream(&file);
    stream.WriteValue(DWORD(0x11223344));
    EXPECT_EQ(file.GetData(), (std::vector<BYTE>{0x11, 0x22, 0x33, 0x44}));
    stream.Seek(0, 0);
    DWORD nValue = 0;
    EXPECT_TRUE(stream.ReadValue(nValue));
    EXPECT_EQ(nValue, 0x11223344u);
    EXPECT_FALSE(stream.ReadValue(nValue));
}

TEST(ColorTools, PackAndSplit)
{
    // Red is the lowest byte, and fractions are cut: 0.5 * 255 = 127.5 gives 7F.
    EXPECT_EQ(Float4ToColor(1, 0, 0.5f), 0x007F00FFu);
    EXPECT_EQ(Float4ToArgb(1, 0, 0, 1), 0xFFFF0000u);
    EXPECT_EQ(IntensitySteps({0.5f, 1.5f, 0.2f, 0}), 2);
    EXPECT_EQ(IntensitySteps({9, 0, 0, 0}), 5);
    EXPECT_EQ(IntensitySteps({-9, 0, 0, 0}), 1);
    EXPECT_EQ(ColorToFloat4(0x0000FF, 2).x, 2);
}
