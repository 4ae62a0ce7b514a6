/*
 * Tests of the tool's panes, run with real mouse and key input on a started program. The usual
 * path is a click on a tree row, which brings up the page's view, then input at places worked out
 * from that view's own rectangles, then a look at the table, emitter or file behind it. Pixel
 * distances therefore stand for times and values, and the expected numbers depend on the scale of
 * each view. Where a test ends by expecting no boxes, an unexpected message is a failure too. One
 * test, of the slider ranges, needs no program at all.
 */
#include "ParticleParams.h"
#include "ParticlePropertyCtrl.h"
#include "TableColorView.h"
#include "TableGraphPaneView.h"
#include "fixture.h"
#include "messages.h"
#include "ToolFXParticleElement.h"
#include "twdiagnostics.h"
#include "twfxtable.h"
#include "twparticle.h"

// Goes through the three editors of one element in turn: the frame grid for positions, the graph
// for alpha and the bar for colours. Each part reads the table after the input, so it checks what
// was stored and not just what is drawn.
TEST_F(EffectTool, KeysAreEditedWhereTheyAreShown)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    const HWND hTree = GetControl(ID_PANE_WORKSPACE, IDC_TREE);

    // frames: a key in the middle, moved and removed
    ClickRow(hTree, "fire/blaze.tpf 0/Position");
    const HWND hKeys = GetControl(ID_PANE_KEY_CONTROL, IDC_GRID);
    auto* pKeys = GetView<CGridScrollView>(hKeys);
    ASSERT_TRUE(pKeys);
    const RECT first = program.Run([=] { return pKeys->GetItemRect(0); });
    // One is added to the width as the step from one item to the next. Multiples of it, counted
    // from the middle of item 0, hit the middle of any other frame: 20 steps give frame 20.
    const int nFrame = first.right - first.left + 1;   // pixels
    const POINT start = Middle(first);
    program.DoubleClick(hKeys, start.x + 20 * nFrame, start.y);
    program.Key(VK_RETURN);   // the last position
    // Reads the manager's table without a Run of its own, so each caller passes it to Run.
    const auto getTimes = [] {
        std::vector<int> times;
        for (int i = 0; i < Table(0, FX_TABLE_POSITION).GetKeyCount(); ++i)
            times.push_back(int(Table(0, FX_TABLE_POSITION).GetKey(i)->m_fTime));
        return times;
    };
    EXPECT_EQ(program.Run(getTimes), (std::vector{0, 20}));
    program.Drag(hKeys, {{start.x + 20 * nFrame, start.y}, {start.x + 25 * nFrame, start.y}, {start.x + 30 * nFrame, start.y}});
    EXPECT_EQ(program.Run(getTimes), (std::vector{0, 30}));
    program.Key('G');   // another setting of the project
    EXPECT_TRUE(program.Run([=, hGrid = GetControl(ID_PANE_PROPERTIES, IDC_GRID)] {
        const auto* pValue = static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(hGrid))->FindItem("Select Key Position");
        return pKeys->GetSelectedItem() && !pValue->IsReadOnly();
    })) << "the key is still selected";
    program.Press(hKeys, start.x + 30 * nFrame, start.y, MK_RBUTTON);
    program.Release(hKeys, start.x + 30 * nFrame, start.y, MK_RBUTTON);
    // The right click has opened the key's menu. The first Down lands on its first entry, and
    // Return carries it out.
    program.Key(VK_DOWN);   // Remove
    program.Key(VK_RETURN);
    EXPECT_EQ(program.Run(getTimes), std::vector{0});

    // graph: a point added and dragged
    ClickRow(hTree, "fire/blaze.tpf 0/Alpha");
    const HWND hGraph = GetControl(ID_PANE_TABLE_GRAPH, IDC_GRAPH);
    auto* pGraph = GetView<CTableGraphView>(hGraph);
    ASSERT_TRUE(pGraph);
    const POINT left = Middle(program.Run([=] { return pGraph->GetKeyRect(0); }));
    program.DoubleClick(hGraph, left.x + 100, left.y + 20);
    // Two keys come from the file and the double click adds the third. It lies between them, which
    // is why it is key 1 below.
    EXPECT_EQ(program.Run([] { return Table(0, FX_TABLE_ALPHA).GetKeyCount(); }), 3);
    // The drag ends 200 pixels right of the first key and 50 below it. The graph has 100 pixels
    // for values from 0 to 1, so from a first key at value 1 this gives 0.5. The time of 0.5
    // likewise means 400 pixels for the whole span.
    program.Drag(hGraph, {{left.x + 100, left.y + 20}, {left.x + 150, left.y + 30}, {left.x + 200, left.y + 50}});
    EXPECT_FLOAT_EQ(program.Run([] { return Table(0, FX_TABLE_ALPHA).GetKey(1)->m_fTime; }), 0.5f);
    EXPECT_FLOAT_EQ(program.Run([] { return Table(0, FX_TABLE_ALPHA).GetKey(1)->GetData()[0]; }), 0.5f);

    // colour: the first key picked, which leaves it as it is, then made red
    constexpr float fHalf = 0.5f;   // lies between the picker's steps
    // In steps of 1/255 this value would be 127.5. If the click wrote the picker's rounded colour
    // back, the exact comparison below would fail.
    program.Run([=] { Table(0, FX_TABLE_COLOR).GetKey(0)->GetData()[0] = fHalf; });
    ClickRow(hTree, "fire/blaze.tpf 0/Color");
    const HWND hColors = GetControl(ID_PANE_TABLE_COLOR, IDC_COLOR_TABLE);
    auto* pColors = GetView<CTableColorView>(hColors);
    ASSERT_TRUE(pColors);
    const POINT color = Middle(program.Run([=] { return pColors->GetKeyRect(0); }));
    program.Click(hColors, color.x, color.y);
    EXPECT_EQ(program.Run([] { return Table(0, FX_TABLE_COLOR).GetKey(0)->GetData()[0]; }), fHalf);
    constexpr UINT nIdcGreen = 1004;
    program.Click(program.Child(GetControl(ID_PANE_TABLE_COLOR, IDC_PICKER), nIdcGreen), 5, 5);
    // Home and Shift+End select the old number, so that the typed one replaces it instead of being
    // added to its digits.
    program.Key(VK_HOME);
    program.Key(VK_END, MK_SHIFT);
    program.Type("51");
    // 51 of 255 is 0.2.
    EXPECT_FLOAT_EQ(program.Run([] { return Table(0, FX_TABLE_COLOR).GetKey(0)->GetData()[1]; }), 0.2f);
    EXPECT_EQ(GetGValue(program.Run([=] { return CDC(hColors).GetPixel(color.x + 100, color.y); })), 51) << "the bar shows what plays";
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

// For each kind of view, a second key is made, clicked and at once pressed again, as in a double
// click whose button stays down. Moving must then drag that key and not add another. A dialog
// opened during the drag must end it, although the button was never released.
TEST_F(EffectTool, ADragBeginsWithAnyPressAndEndsWithADialog)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    // Two numbers for each key, its time and its first value. Equal sizes therefore mean an equal
    // number of keys, whatever the drag changed in them.
    const auto getState = [&program](int nTable) {
        return program.Run([=] {
            std::vector<float> state;
            for (int i = 0; i < Table(0, nTable).GetKeyCount(); ++i) {
                state.push_back(Table(0, nTable).GetKey(i)->m_fTime);
                state.push_back(Table(0, nTable).GetKey(i)->GetData()[0]);
            }
            return state;
        });
    };
    const struct
    {
        const char* szRow;
        UINT nPane, nView;
        int nTable;
    } cases[] = {{"Position", ID_PANE_KEY_CONTROL, IDC_GRID, FX_TABLE_POSITION},
                 {"Alpha", ID_PANE_TABLE_GRAPH, IDC_GRAPH, FX_TABLE_ALPHA},
                 {"Color", ID_PANE_TABLE_COLOR, IDC_COLOR_TABLE, FX_TABLE_COLOR}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.szRow);
        ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), std::string("fire/blaze.tpf 0/") + c.szRow);
        const HWND hView = GetControl(c.nPane, c.nView);
        const POINT first = Middle(program.Run([=] {
            CWnd* pView = CWnd::FromHandle(hView);
            if (auto* pKeys = dynamic_cast<CGridScrollView*>(pView))
                return pKeys->GetItemRect(0);
            auto* pGraph = dynamic_cast<CTableGraphView*>(pView);
            return pGraph ? pGraph->GetKeyRect(0) : dynamic_cast<CTableColorView*>(pView)->GetKeyRect(0);
        }));
        // At the height of the first key but 100 pixels to the right, where the double click finds
        // no key and makes one.
        const POINT key = {first.x + 100, first.y};
        program.DoubleClick(hView, key.x, key.y);
        // In the frame grid the double click alone does not add the key; Return has to confirm the
        // choice. The other two views add it at once.
        if (c.nTable == FX_TABLE_POSITION)
            program.Key(VK_RETURN);   // the last position
        const auto start = getState(c.nTable);
        program.Click(hView, key.x, key.y);
        program.PressAgain(hView, key.x, key.y);
        program.Move(hView, key.x + 40, key.y, MK_LBUTTON);
        const auto dragged = getState(c.nTable);
        EXPECT_NE(dragged, start);
        EXPECT_EQ(dragged.size(), start.size()) << "a key was added";
        program.Key('O', MK_CONTROL);   // cancelled
        // The move still reports the left button as down. A view that believed it was dragging
        // would take the key along to 80 pixels.
        program.Move(hView, key.x + 80, key.y, MK_LBUTTON);
        EXPECT_EQ(getState(c.nTable), dragged);
        program.Release(hView, key.x + 80, key.y);
    }
}

// Binds the graph to a table of the test's own, so that exact times and values can be set without
// a project taking part. First comes the way from value to place, then the way back through
// dragging.
TEST_F(EffectTool, GraphsShowKeysAsTheyWereSet)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), "fire/blaze.tpf 0/Alpha");
    const HWND hGraph = GetControl(ID_PANE_TABLE_GRAPH, IDC_GRAPH);
    auto* pGraph = GetView<CTableGraphCtrl>(hGraph);
    ASSERT_TRUE(pGraph);
    CTwFXTable table;
    program.Run([&] {
        for (int i = 1; i < 100; ++i) {
            // Few of these products are exact in binary. A place that was cut off rather than
            // rounded could come out one below i.
            const float fPlace = float(i) * 0.01f;
            table.Clear();
            table.AddKey(std::make_unique<CTwFXTableValue>(FX_VALUE_ALPHA, fPlace, fPlace));
            pGraph->Bind(&table, CTableGraphCtrl::KIND_ALPHA);
            EXPECT_EQ(pGraph->GetKey(0)->x, i);
            EXPECT_EQ(pGraph->GetKey(0)->y, i);
        }
        // The time lies between steps 50 and 51 and the value above the top of the axis, so both
        // differ from the place where the key is drawn. The table is changed behind the graph's
        // back, so it is bound again.
        table.GetKey(0)->m_fTime = 0.504f;
        table.GetKey(0)->GetData()[0] = 1.5f;
        pGraph->Bind(&table, CTableGraphCtrl::KIND_ALPHA);
    });
    const POINT end = Middle(program.Run([=] { return pGraph->GetKeyRect(0); }));   // of the axis, above which the key lies
    // Twenty pixels are 0.2, counted from the shown end of the axis: 1.0 - 0.2 = 0.8. Counted from
    // the stored 1.5 it would be 1.3. The time must not snap to 0.5, as the drag is purely
    // vertical.
    program.Drag(hGraph, {end, {end.x, end.y + 10}, {end.x, end.y + 20}});
    EXPECT_FLOAT_EQ(table.GetKey(0)->GetData()[0], 0.8f);
    EXPECT_FLOAT_EQ(table.GetKey(0)->m_fTime, 0.504f);   // which was not dragged
    const POINT key = Middle(program.Run([=] { return pGraph->GetKeyRect(0); }));
    // From 0.8, 500 pixels down would be -4.2; the value has to stop at 0.
    program.Drag(hGraph, {key, {key.x, key.y + 500}});   // in one go far beyond the edge
    EXPECT_FLOAT_EQ(table.GetKey(0)->GetData()[0], 0);
    // The graph works on the table through the pointer it was given. It has to let go before the
    // table, a local of this test, is destroyed.
    program.Run([=] { pGraph->Bind(nullptr, 0); });
}

// Single letters are commands for the views, and they have to arrive there from any tree. Each
// part leaves the focus in another place, then presses a letter and checks the view it stands for.
TEST_F(EffectTool, KeysReachTheCommandsWhereverTheFocusWas)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), "fire/blaze.tpf 0/Position");
    // If F2 opened a text field on the row, the F that follows would be typed into it and the
    // front view would not be chosen.
    program.Key(VK_F2);   // a page keeps its name
    program.Key('F');
    EXPECT_TRUE(program.IsChecked(ID_VIEW_FRONT));
    ClickRow(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Particle/blaze.tpf");
    program.Command(ID_WINDOW_GENERATOR);
    ClickRow(program.Child(program.Child(program.Main(), IDC_GENERATOR_PANE), IDC_TREE), "blaze.tpf/Object 00");
    program.Key('N', MK_CONTROL);   // disables the tree that has the focus
    program.Command(ID_WINDOW_GENERATOR);
    program.Key('T');
    EXPECT_TRUE(program.IsChecked(ID_VIEW_TOP));
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

// Delete has to act on the list that has the focus and on nothing else, even while a key is
// selected in another pane. The test also checks that the first key of a table cannot be deleted.
TEST_F(EffectTool, DeleteRemovesWhatIsSelectedWhereTheFocusIs)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    // The first key always stays, so a second one is needed for anything to be removable.
    program.Run([] { Table(0, FX_TABLE_POSITION).AddKey(std::make_unique<CTwFXTableValue>(FX_VALUE_POSITION, 5.0f, 0.0f)); });
    const auto countKeys = [&] { return program.Run([] { return Table(0, FX_TABLE_POSITION).GetKeyCount(); }); };
    const auto countElements = [&] { return program.Run([] { return Manager().GetFirstEffectObject()->GetElementCount(); }); };
    const auto clickItem = [&](UINT nPane, int nItem) {
        const HWND hGrid = GetControl(nPane, IDC_GRID);
        const auto* pGrid = GetView<CGridScrollView>(hGrid);
        const RECT item = program.Run([=] { return pGrid->GetItemRect(nItem); });
        program.Click(hGrid, item.left + 6, Middle(item).y);   // its end may lie outside
    };
    const auto selectKey = [&] {   // which any other list could take away
        ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), "fire/blaze.tpf 0/Position");
        clickItem(ID_PANE_KEY_CONTROL, 1);
    };
    const int nElements = countElements();

    selectKey();
    // Set before Delete, which asks whether to remove the entry. With No, blaze.tpf stays in the
    // list for the steps that follow.
    program.Answer(IDNO);
    ClickRow(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Particle/blaze.tpf");
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Boxes().size(), 1u) << "asks about the entry";
    program.Command(ID_WINDOW_GENERATOR);
    const HWND hEmitters = program.Child(program.Child(program.Main(), IDC_GENERATOR_PANE), IDC_TREE);
    ClickRow(hEmitters, "blaze.tpf/Object 00/Speed");
    program.Key(VK_DELETE);   // no object of its own
    program.Command(ID_WINDOW_GENERATOR);
    // Neither Delete, in the particle list or in the generator's tree, may have reached the
    // selected key: the first one and the one added at 5 are both there.
    EXPECT_EQ(countKeys(), 2);
    // The property can be typed into just while a key is selected, so it shows whether the pane
    // has noticed a change of the selection.
    const auto canTypePosition = [&program, hGrid = GetControl(ID_PANE_PROPERTIES, IDC_GRID)] {
        auto* pGrid = static_cast<CXTPPropertyGrid*>(CWnd::FromHandle(hGrid));
        return program.Run([=] { return !pGrid->FindItem("Select Key Position")->IsReadOnly(); });
    };
    clickItem(ID_PANE_KEY_CONTROL, 1);
    EXPECT_TRUE(canTypePosition());
    // The key goes without any input to the key pane, yet the properties have to learn that
    // nothing is selected any more.
    program.Run([] { Manager().DeleteSelectedKeys(); });   // as in the 3D views
    EXPECT_FALSE(canTypePosition());
    EXPECT_EQ(countKeys(), 1);
    const struct
    {
        const char* szRow;
        int nTable, nValueType;
    } tables[] = {{"Rotate", FX_TABLE_ROTATION, FX_VALUE_ROTATION}, {"Position", FX_TABLE_POSITION, FX_VALUE_POSITION}};
    for (const auto& [szRow, nTable, nValueType] : tables) {
        // The lambdas copy the names under the same names, since C++17 does not let them capture
        // structured bindings directly.
        const auto count = [nTable = nTable] { return Table(0, nTable).GetKeyCount(); };
        program.Run([nTable = nTable, nValueType = nValueType] {
            Table(0, nTable).AddKey(std::make_unique<CTwFXTableValue>(nValueType, 5.0f, 0.0f));
        });
        ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), CString("fire/blaze.tpf 0/") + szRow);
        // With two keys, deleting key 1 leaves one. Then key 0 is clicked and Delete must leave
        // it, so the count is 1 both times.
        for (const int nKey : {1, 0}) {   // the first one stays
            clickItem(ID_PANE_KEY_CONTROL, nKey);
            program.Key(VK_DELETE);
            EXPECT_EQ(program.Run(count), 1) << szRow;
        }
    }
    program.Key('2', MK_CONTROL);   // the timeline comes to the front
    // Element 0 has to survive this, because its Alpha and Color rows are clicked further down.
    clickItem(ID_PANE_FRAME_CONTROL, 1);
    program.Key(VK_DELETE);
    EXPECT_EQ(countElements(), nElements - 1);

    // Works for both views, as each has GetKeyRect and a window handle. The step leads from the
    // first key to an empty place; the colour bar needs no vertical part. Key order matters: the
    // new key goes first, and then Delete on the first key must change nothing.
    const auto expectRemovable = [&](int nTable, auto* pView, POINT step) {
        const POINT first = Middle(program.Run([=] { return pView->GetKeyRect(0); })), key = {first.x + step.x, first.y + step.y};
        const auto count = [&] { return program.Run([=] { return Table(0, nTable).GetKeyCount(); }); };
        const int nKeys = count();
        program.DoubleClick(pView->m_hWnd, key.x, key.y);
        EXPECT_EQ(count(), nKeys + 1) << nTable;
        for (const POINT& place : {key, first}) {   // the first one stays
            program.Click(pView->m_hWnd, place.x, place.y);
            program.Key(VK_DELETE);
            EXPECT_EQ(count(), nKeys) << nTable;
        }
    };
    ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), "fire/blaze.tpf 0/Alpha");
    expectRemovable(FX_TABLE_ALPHA, GetView<CTableGraphView>(GetControl(ID_PANE_TABLE_GRAPH, IDC_GRAPH)), {100, 20});
    ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), "fire/blaze.tpf 0/Color");
    expectRemovable(FX_TABLE_COLOR, GetView<CTableColorView>(GetControl(ID_PANE_TABLE_COLOR, IDC_COLOR_TABLE)), {100, 0});
    // The question about the list entry was already fetched above. Boxes gives those that came
    // since the last call, so nothing is expected here.
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

TEST_F(EffectTool, DeleteRemovesEachSelectedElement)
{
    Start("data\\FX\\fire.fxw");
    const auto countElements = [] { return Manager().GetFirstEffectObject()->GetElementCount(); };
    ASSERT_EQ(m_pProgram->Run(countElements), 2);
    ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), "fire/blaze.tpf 0");
    // Extends the selection from the first element to the second. Both must go with one Delete,
    // not just the row that has the focus.
    m_pProgram->Key(VK_DOWN, MK_SHIFT);
    m_pProgram->Key(VK_DELETE);
    EXPECT_EQ(m_pProgram->Run(countElements), 0);
}

TEST_F(EffectTool, TheWheelZoomsTheViewUnderTheMouse)
{
    Start();
    const HWND hView = m_pProgram->Child(m_pProgram->Main(), IDC_MAIN_PANE);
    // The distance of each camera from the origin stands for its zoom. A wheel turn has to change
    // exactly one of these numbers.
    const auto getPlaces = [] {
        std::vector<float> places;
        for (int i = 0; i < VIEWPORT_COUNT; ++i) {
            const D3DXVECTOR3 place = Manager().GetScene()->GetView(i).Camera.GetPosition();
            places.push_back(D3DXVec3Length(&place));
        }
        return places;
    };
    for (int i = 0; i < VIEWPORT_COUNT; ++i) {
        // Read anew in each round, as the earlier rounds have already moved their cameras.
        std::vector<float> before = m_pProgram->Run(getPlaces);
        const POINT middle = Middle(m_pProgram->Run([=] { return Manager().GetScene()->GetViewportRect(i); }));
        // 120 is WHEEL_DELTA, one notch of the wheel.
        m_pProgram->Wheel(hView, middle.x, middle.y, 120);
        const std::vector<float> after = m_pProgram->Run(getPlaces);
        // The exchange returns the old distance for this check and puts the new one into before.
        // The lists can then differ only through some other view.
        EXPECT_NE(after[i], std::exchange(before[i], after[i]));
        EXPECT_EQ(after, before) << "another view moved";
    }
}

// Follows one particle file from the preview through a change in the generator to the saved bytes
// and back. The second half gives the list entry another file while the first has unsaved changes,
// once answering Cancel and once Yes.
TEST_F(EffectTool, ParticlesChangeInThePreviewAndAreSaved)
{
    enum : UINT
    {
        IDC_CHANGE = 4,
        IDC_STOP = 1006,
        IDC_LOOP_ON = 1007,
        IDC_PICTURE = 1010,
        IDC_SAVE = 1027
    };
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    const HWND hList = GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE);
    ClickRow(hList, "Particle/blaze.tpf");
    // Looping keeps the particles playing, so that waiting for a bright picture does not depend on
    // catching a single run.
    program.Click(GetControl(ID_PANE_PARTICLE_PREVIEW, IDC_LOOP_ON), 5, 5);
    const auto getEntry = [] { return static_cast<CToolFXParticleElement*>(Manager().FindListEntry("blaze.tpf")); };
    const HWND hPicture = GetControl(ID_PANE_PARTICLE_PREVIEW, IDC_PICTURE);
    const auto isBright = [=] {
        RECT picture;
        GetClientRect(hPicture, &picture);
        const COLORREF nColor = CDC(hPicture).GetPixel(picture.right / 2, picture.bottom * 2 / 5);
        // GetPixel returns -1 where it cannot read. The red part of that is 255, which would pass
        // for bright without this check.
        return nColor != COLORREF(-1) && GetRValue(nColor) > 100;
    };
    EXPECT_TRUE(program.WaitFor(isBright));

    program.Command(ID_WINDOW_GENERATOR);
    const HWND hGenerator = program.Child(program.Main(), IDC_GENERATOR_PANE);
    ClickRow(program.Child(hGenerator, IDC_TREE), "blaze.tpf/Object 00/Create, Life");
    constexpr UINT nIdcTexture = 1011;
    EXPECT_LT(GetRValue(program.Pixel(program.Child(hGenerator, nIdcTexture), 3, 3)), 200);   // a window without picture is lighter
    auto* pParameters = GetView<CParticlePropertyCtrl>(program.Child(hGenerator, IDC_PARAMETER_CTRL));
    ASSERT_TRUE(pParameters);
    const auto getCount = [=] { return getEntry()->GetGroup()->GetEmitter(0)->GetParticleCount(); };
    const int nBefore = program.Run(getCount);
    // The picture has to go dark first. Otherwise the brightness seen after the click could still
    // come from the old particles.
    program.Click(GetControl(ID_PANE_PARTICLE_PREVIEW, IDC_STOP), 5, 5);
    EXPECT_TRUE(program.WaitFor([=] { return !isBright(); }));
    program.Click(program.Run([=] { return pParameters->GetControl(0)->m_hWnd; }), 150, 10);
    const int nAfter = program.Run(getCount);
    EXPECT_GT(nAfter, nBefore);
    EXPECT_TRUE(program.WaitFor(isBright)) << "another number of particles plays";
    const std::string before = ReadBytes(GetPath("blaze.tpf"));
    program.Click(program.Child(hGenerator, IDC_SAVE), 5, 5);
    // No file was chosen for this dialog. Cancelling it must not mark the particles as changed, so
    // Save has to remain disabled.
    program.Click(program.Child(hGenerator, IDC_CHANGE), 5, 5);   // cancelled
    EXPECT_FALSE(program.Run([=] { return IsWindowEnabled(GetDlgItem(hGenerator, IDC_SAVE)); })) << "nothing has changed";
    const std::string saved = ReadBytes(GetPath("blaze.tpf"));
    EXPECT_NE(saved, before);
    // Opens the project once more, after which the entry must have the count that was saved.
    Choose(ID_FILE_OPEN, GetPath("fire.fxw"));
    EXPECT_EQ(program.Run(getCount), nAfter);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());

    // the entry takes another file while the first one has changes
    ClickRow(hList, "Particle/blaze.tpf");
    // Changes the emitter directly and tells the generator, then opens the entry's dialog, types
    // the new file and confirms. The count of 7 serves as a mark: as long as it is there, the
    // entry still has the changed particles.
    const auto modifyEntry = [&](const char* szFile) {
        program.Run([=] {
            PARTICLE_EMITTER_DATA data;
            CTwParticleEmitter& emitter = *getEntry()->GetGroup()->GetEmitter(0);
            emitter.GetParam(&data);
            data.nParticleCount = 7;
            emitter.SetParam(&data);
            Manager().SendToGenerator(WM_FX_MARK_MODIFIED);
            // Posted, not sent: a sent message would return only when the dialog is closed, and
            // the typing below would never get its turn.
            PostMessage(GetParent(hList), WM_COMMAND, ID_MODIFY, 0);
        });
        program.Type(szFile);
        program.Key(VK_RETURN);
    };
    // Cancel has to leave everything alone: the changed particles stay in the entry and nothing is
    // written to the file.
    program.Answer(IDCANCEL);
    modifyEntry("data/FX/smoke.tpf");
    EXPECT_EQ(program.Run(getCount), 7);
    EXPECT_EQ(ReadBytes(GetPath("blaze.tpf")), saved);
    // Yes writes the changes to blaze.tpf before the entry takes smoke.tpf. The entry is still
    // found under its old name, now with the other file's count.
    program.Answer(IDYES);
    modifyEntry("data/FX/smoke.tpf");
    EXPECT_NE(ReadBytes(GetPath("blaze.tpf")), saved);
    EXPECT_NE(program.Run(getCount), 7);
    EXPECT_EQ(program.Boxes().size(), 2u);
}

// Ticks have to belong to the emitters and not to their positions. With the third unticked the
// state is true, true, false. Removing the first must give true, false; ticks kept by position
// would give true, true.
TEST_F(EffectTool, TheOtherEmittersKeepTheirTicksWhenOneGoes)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    ClickRow(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Particle/blaze.tpf");
    program.Command(ID_WINDOW_GENERATOR);
    const HWND hGenerator = program.Child(program.Main(), IDC_GENERATOR_PANE), hTree = program.Child(hGenerator, IDC_TREE);
    for (int i = 0; i < 2; ++i)
        program.Run([=] { PostMessage(hGenerator, WM_COMMAND, ID_ADD, 0); });
    // The message with 0 comes before the reading, so that the emitters' enabled state follows the
    // ticks and not a view of all of them.
    const auto isShown = [&] {
        return program.Run([] {
            Manager().SendToGenerator(WM_FX_SHOW_ALL_EMITTERS, 0);
            CTwParticleGroup& group = *static_cast<CToolFXParticleElement*>(Manager().FindListEntry("blaze.tpf"))->GetGroup();
            std::vector<bool> shown;
            for (int i = 0; i < group.GetEmitterCount(); ++i)
                shown.push_back(group.GetEmitter(i)->IsEnabled());
            return shown;
        });
    };
    const size_t nCount = isShown().size();
    ASSERT_GE(nCount, 3u);
    // The star stands before the name because the added objects are not saved yet. The click also
    // selects the row, and the message below takes the selected row as the one to tick.
    const POINT row = ClickRow(hTree, "* blaze.tpf/Object 02");
    program.Run(
        [=] { SendMessage(hGenerator, WM_FX_TREE_CHECK, reinterpret_cast<WPARAM>(GetTreeNextItem(hTree, nullptr, TVGN_CARET)), 0); });
    EXPECT_FALSE(isShown()[2]);
    EXPECT_GT(row.y, 0);
    ClickRow(hTree, "* blaze.tpf/Object 00");
    program.Run([=] { PostMessage(hGenerator, WM_COMMAND, ID_REMOVE, 0); });
    EXPECT_EQ(isShown(), (std::vector<bool>{true, false}));
    program.Answer(IDNO);   // the particles
}

// The slider's range has to widen for a value outside its usual 0 to 100, and only on the side
// that needs it: 900 raises the maximum to 1000, -20 lowers the minimum to -20. For 2e9 the
// maximum has to stop at INT_MAX instead of overflowing.
TEST(ParticleSlider, ReachesWhatTheFileHas)
{
    constexpr int nPower = 1;
    const FXItemRow& row = GetParticleParameters()[PARTICLE_GRAVITY].items[nPower];
    const struct
    {
        float fGravity;
        int nMin, nMax;
    } cases[] = {{30, 0, 100}, {100, 0, 100}, {900, 0, 1000}, {-20, -20, 100}, {2e9f, 0, INT_MAX}};
    for (const auto& c : cases) {
        PARTICLE_EMITTER_DATA data = GetNewEmitterData();
        data.fGravity = c.fGravity;
        // A new item for each case, so that a range widened by one value is not carried over to
        // the next.
        CFXPropertyItem item(row);
        ReadParticleParameter(data, PARTICLE_GRAVITY, nPower, item);
        EXPECT_EQ(item.m_nMin, c.nMin) << c.fGravity;
        EXPECT_EQ(item.m_nMax, c.nMax) << c.fGravity;
    }
}

// Builds a group as a user would: an entry in the list, an object in the generator, numbers and a
// colour, then Save and Restore. It ends with two ways in which a chosen file meets the list, one
// refused and one accepted.
TEST_F(EffectTool, MakesAParticleGroupFromNothing)
{
    Start();
    GuiProgram& program = *m_pProgram;
    // nEntry counts from 1, because the first Down selects the first entry of the menu. The right
    // click uses the place that ClickRow gave, so the menu belongs to that row.
    const auto chooseInMenu = [&](HWND hTree, const char* szRow, int nEntry) {
        const POINT row = ClickRow(hTree, szRow);
        program.Press(hTree, row.x, row.y, MK_RBUTTON);
        program.Release(hTree, row.x, row.y, MK_RBUTTON);
        for (int i = 0; i < nEntry; ++i)
            program.Key(VK_DOWN);
        program.Key(VK_RETURN);
    };
    chooseInMenu(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Particle", 2);   // Create Particle
    program.Type("new");
    program.Key(VK_TAB);
    // The file's name differs from the entry's, has a space and lies outside ASCII. The extension
    // is not typed, yet the file must have it.
    program.Type("새 불");
    program.Key(VK_RETURN);
    EXPECT_TRUE(TwFileExists(GetPath("새 불.tpf").c_str()));   // where the game looks

    program.Command(ID_WINDOW_GENERATOR);
    const HWND hGenerator = program.Child(program.Main(), IDC_GENERATOR_PANE), hTree = program.Child(hGenerator, IDC_TREE);
    chooseInMenu(hTree, "new", 1);   // Add Object
    ClickRow(hTree, "* new/Object 00/Create, Life");
    const HWND hParameters = program.Child(hGenerator, IDC_PARAMETER_CTRL);
    auto* pParameters = GetView<CParticlePropertyCtrl>(hParameters);
    ASSERT_TRUE(pParameters);
    constexpr UINT nIdcNumber = 1000;
    // The double click selects the whole number, so that 60 replaces it.
    program.DoubleClick(program.Child(program.Run([=] { return pParameters->GetControl(1)->m_hWnd; }), nIdcNumber), 30, 8);
    program.Type("60");
    const auto getLife = [] { return static_cast<CToolFXParticleElement*>(Manager().FindListEntry("new"))->GetGroup()->GetLongestLife(); };
    EXPECT_EQ(program.Run(getLife), 60);
    program.Key(VK_BACK);
    program.Key(VK_BACK);   // leaves no digit
    // The field is empty at this point. It must accept new digits from there and pass on 45, not
    // stay at the last valid number.
    program.Type("45");
    EXPECT_EQ(program.Run(getLife), 45);

    ClickRow(hTree, "* new/Object 00/Color");
    program.Click(program.Run([=] { return pParameters->GetControl(0)->m_hWnd; }), 30, 30);
    EXPECT_TRUE(program.IsEnabled(ID_FILE_SAVE));   // also from within the views of the generator
    constexpr UINT nIdcSave = 1027;
    program.Click(program.Child(hGenerator, nIdcSave), 5, 5);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());

    constexpr UINT nIdcRestore = 1028;
    // The row is now found without the star, which shows that the save went through.
    ClickRow(hTree, "new/Object 00/Create, Life");
    program.DoubleClick(program.Child(program.Run([=] { return pParameters->GetControl(1)->m_hWnd; }), nIdcNumber), 30, 8);
    program.Type("70");
    // Drops the unsaved 70 and returns to the 45 from the file. The control is fetched again
    // afterwards, so the check does not rely on a window from before the restore.
    program.Click(program.Child(hGenerator, nIdcRestore), 5, 5);
    EXPECT_EQ(program.Text(program.Child(program.Run([=] { return pParameters->GetControl(1)->m_hWnd; }), nIdcNumber)), "45")
        << "the same page, with the values of the file";

    constexpr UINT nIdcChange = 4;
    program.ChooseFile(GetPath("smoke.tpf").c_str());
    program.Click(program.Child(hGenerator, nIdcChange), 5, 5);
    const std::vector<CString> boxes = program.Boxes();   // not also the engine's report, which would stop the program for seconds
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("smoke.tpf"), CString::npos);

    chooseInMenu(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Particle", 2);
    program.Type("named");
    // Set before the button is pressed, since its dialog takes the path from here. Two Tabs lead
    // from the name to that button.
    program.ChooseFile(GetPath("other.tpf").c_str());
    program.Key(VK_TAB);
    program.Key(VK_TAB);
    program.Key(VK_SPACE);   // "..."
    program.Key(VK_RETURN);
    EXPECT_TRUE(program.Run([] { return Manager().FindListEntry("named"); })) << "the file's name took the place of the typed one";
}

// The first round finds the pane shown and hides it. The second start must find it hidden, and
// shows it again. Stop lies within the loop because the state has to outlive the program.
TEST_F(EffectTool, KeepsItsPanesWhereTheyWereLeft)
{
    for (const bool bSecond : {false, true}) {
        Start();
        EXPECT_EQ(m_pProgram->IsChecked(ID_WINDOW_PROPERTIES), !bSecond);
        m_pProgram->Command(ID_WINDOW_PROPERTIES);
        Stop();
    }
}

TEST_F(EffectTool, DialogsFit)
{
    Start();
    ExpectDialogsFit(*m_pProgram);
}
