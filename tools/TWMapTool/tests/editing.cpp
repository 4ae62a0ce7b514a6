#include "fixture.h"
#include <algorithm>

TEST_F(MapTool, RaisesAndLowersTheGroundUnderTheBrush)
{
    Start();
    GuiProgram& program = *m_pProgram;
    EXPECT_FALSE(program.IsEnabled(ID_EDIT_UNDO));
    program.Key('R', MK_CONTROL);   // that is no mode's key
    EXPECT_FALSE(program.IsChecked(ID_MODE_HEIGHT));
    program.Command(ID_MODE_HEIGHT);
    EXPECT_TRUE(program.IsChecked(ID_MODE_HEIGHT));
    program.Command(ID_BRUSH_FIRST + 2);
    const POINT slope = At(20300, 20000);
    const COLORREF nFlat = program.Pixel(View(), slope.x, slope.y);
    DragOver({{20000, 20000}, {20100, 20000}, {20000, 20000}});
    EXPECT_NE(program.Pixel(View(), slope.x, slope.y), nFlat);
    const float fHill = HeightAt(20000, 20000);
    EXPECT_GT(fHill, 10);
    EXPECT_EQ(HeightAt(22000, 20000), 0);
    DragOver({{30000, 20000}, {30100, 20000}}, MK_LBUTTON | MK_SHIFT);
    EXPECT_LT(HeightAt(30000, 20000), -5);

    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(HeightAt(30000, 20000), 0);
    EXPECT_EQ(HeightAt(20000, 20000), fHill);
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(HeightAt(20000, 20000), 0);
    EXPECT_EQ(program.Pixel(View(), slope.x, slope.y), nFlat);
    program.Command(ID_EDIT_REDO);
    EXPECT_EQ(HeightAt(20000, 20000), fHill);

    // The same command again ends the mode; then nothing is raised, and nothing can be undone.
    program.Command(ID_MODE_HEIGHT);
    EXPECT_FALSE(program.IsEnabled(ID_EDIT_UNDO));
    DragOver({{20000, 20000}, {20100, 20000}});
    EXPECT_EQ(HeightAt(20000, 20000), fHill);
}

TEST_F(MapTool, RaisingLowersNothingAndLoweringRaisesNothing)
{
    Start();
    m_pProgram->Run([] {
        CTwTerrainPainter& painter = Doc().m_Painter;
        painter.m_nHighest = 1000;
        painter.m_nLowest = 0;
        const struct
        {
            int nHeight;
            bool bRaise, bStopsAtHighest;
            int nWay;   // 0: it stays
        } cases[] = {{-150, false, true, 0}, {0, false, true, 0},   {50, false, true, -1},  {2000, false, true, -1},
                     {50, true, true, 1},    {2000, true, true, 0}, {2000, true, false, 1}, {-150, true, true, 1}};
        for (const auto& c : cases) {
            short& nHeight = Doc().m_Map.m_Height.vecHeight[0];
            nHeight = short(c.nHeight);
            painter.m_bHeightFixed = c.bStopsAtHighest;
            painter.RaiseLowerHeight({{0, 0}}, c.bRaise);
            EXPECT_EQ((nHeight > c.nHeight) - (nHeight < c.nHeight), c.nWay) << c.nHeight << (c.bRaise ? " raised" : " lowered");
        }
    });
}

TEST_F(MapTool, QuickStrokesLeaveNoGaps)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const auto isEven = [&](auto getValue) {   // between the ends of the stroke
        return program.Run([=] {
            for (int i = 60; i < 140; ++i)
                if (getValue(i) != getValue(100))
                    return false;
            return getValue(100) != getValue(20);
        });
    };
    const auto height = [](int x) { return TerrainHeightAt(float(x) * MAP_CELL_SIZE, 20000, Doc().m_Map.m_Height); };
    const auto cell = [](int x) { return Doc().m_Cells.GetCell(x * 2, 200); };
    program.Command(ID_MODE_HEIGHT);
    DragOver({{10000, 20000}, {30000, 20000}});
    EXPECT_TRUE(isEven(height));
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(HeightAt(20000, 20000), 0);
    program.Command(ID_EDIT_REDO);
    EXPECT_TRUE(isEven(height));

    program.Command(ID_BRUSH_FIRST + 2);
    program.Command(ID_MODE_ATTRIBUTE);
    DragOver({{10000, 20000}, {30000, 20000}});
    EXPECT_TRUE(isEven(cell));
    program.Command(ID_MODE_PAINT_ADD);
    program.Run([] { Doc().m_Painter.m_nPaintAttribute = 0xFF0000; });
    DragOver({{10000, 20000}, {30000, 20000}});
    EXPECT_TRUE(isEven([](int x) { return Doc().m_Map.m_vecAttr[size_t(100 * (Doc().m_Map.m_Height.nCellsX + 1) + x)]; }));
    program.Run([] {
        Doc().m_Scene.m_bAttributeView = false;
        Doc().m_Scene.ApplyTerrainLook();
        Doc().m_Scene.Render();
    });
    const POINT red = At(20000, 20000), green = At(20000, 26000);
    EXPECT_GT(GetRValue(program.Pixel(View(), red.x, red.y)), GetRValue(program.Pixel(View(), green.x, green.y)) + 60);
}

TEST_F(MapTool, StrokesReachTheEdgeOfTheLand)
{
    Start();
    m_pProgram->Run([] { Doc().m_Scene.m_Camera.m_Position.y *= 1.5f; });   // so that it is seen
    const float fEnd = m_pProgram->Run([] { return float(Doc().m_Map.m_Height.nCellsX) * MAP_CELL_SIZE; });
    m_pProgram->Command(ID_BRUSH_FIRST + 2);
    for (const UINT nMode : {ID_MODE_HEIGHT, ID_MODE_ATTRIBUTE}) {
        m_pProgram->Command(nMode);
        DragOver({{-1500, 20000}, {10000, 20000}, {fEnd + 1500, 20000}});
    }
    for (const float x : {300.0f, 5000.0f, 10000.0f, fEnd - 300}) {
        EXPECT_GT(HeightAt(x, 20000), 0) << x;
        EXPECT_EQ(m_pProgram->Run([=] { return Doc().m_Cells.GetCell(int(x / ATTRIBUTE_CELL_SIZE), 200); }), CELL_BLOCKED) << x;
    }
}

TEST_F(MapTool, AStrokeStaysInItsPlaceWhenTheLandGoesFromUnderTheMouse)
{
    Start();
    m_pProgram->Command(ID_MODE_HEIGHT);
    const POINT at = At(20000, 20000);
    const auto countRaised = [&] {
        const std::vector<short> heights = m_pProgram->Run([] { return Doc().m_Map.m_Height.vecHeight; });
        return std::count_if(heights.begin(), heights.end(), [](int n) { return n != 0; });
    };
    m_pProgram->Press(View(), at.x, at.y);
    const auto nRaised = countRaised();
    m_pProgram->Run([] {
        Doc().m_Scene.m_Camera.m_Position.x = 1e6f;
        Doc().m_Scene.Render();
    });
    m_pProgram->Move(View(), at.x + 9, at.y, MK_LBUTTON);
    m_pProgram->Release(View(), at.x + 9, at.y);
    EXPECT_GT(nRaised, 0);
    EXPECT_EQ(countRaised(), nRaised);
}

TEST_F(MapTool, AStrokeEndsWhenTheButtonCameUpOverAMessage)
{
    Start();
    m_pProgram->Command(ID_MODE_HEIGHT);
    const HWND hView = View();
    const POINT at = At(20000, 20000);
    m_pProgram->Run([=] { ::SendMessage(hView, WM_LBUTTONDOWN, MK_LBUTTON, MAKELONG(at.x, at.y)); });   // it is up by now
    EXPECT_GT(HeightAt(20000, 20000), 0);
    m_pProgram->Key('Z', MK_CONTROL);
    EXPECT_EQ(HeightAt(20000, 20000), 0);
}

TEST_F(MapTool, PaintsLayersColoursAndCells)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Command(ID_MODE_BLEND);
    DragOver({{20000, 20000}, {20500, 20000}}, MK_LBUTTON | MK_SHIFT);   // nothing is there to be erased
    EXPECT_FALSE(program.Run([] { return Doc().IsModified(); }));
    program.Command(ID_MODE_BLEND);
    const auto texel = [&] {   // in the middle of the map
        return program.Run([] {
            const CTwBlendMap& map = Doc().m_Blend.GetMap();
            return map.GetTexel(map.GetWidth() / 2, map.GetHeight() / 2);
        });
    };
    const auto corner = [&](auto values) {
        return program.Run([=] {
            const TWHeightMap& land = Doc().m_Map.m_Height;
            return (Doc().m_Map.*values)[size_t(land.nCellsZ / 2 * (land.nCellsX + 1) + land.nCellsX / 2)];
        });
    };
    const auto cell = [&] {
        return program.Run([] { return Doc().m_Cells.GetCell(Doc().m_Cells.m_nWidth / 2, Doc().m_Cells.m_nHeight / 2); });
    };
    const float fMiddle = program.Run([] { return float(Doc().m_Map.m_Height.nCellsX) * MAP_CELL_SIZE / 2; }) + 20;

    program.Command(ID_BRUSH_FIRST + 3);
    program.Command(ID_MODE_BLEND);
    ClickAt(fMiddle, fMiddle);
    EXPECT_GT(texel() >> 16 & 0xFF, 0u);   // layer 1 is red
    program.Key(VK_SPACE);
    ClickAt(fMiddle, fMiddle);
    EXPECT_EQ(texel() >> 16 & 0xFF, 0u);   // the next layer takes its place
    EXPECT_GT(texel() >> 8 & 0xFF, 0u);
    program.Command(ID_MODE_HEIGHT);
    program.Key(VK_END);   // here Undo would not bring the layers back
    EXPECT_NE(texel(), 0u);
    program.Command(ID_MODE_BLEND);
    program.Key(VK_END);
    EXPECT_EQ(texel(), 0u);
    for (int i = 0; i < 3; ++i)
        program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(texel(), 0u);

    program.Run([] { Doc().m_Painter.m_nPaintColor = 0x804020; });
    program.Command(ID_MODE_PAINT_MUL);
    ClickAt(fMiddle, fMiddle);
    EXPECT_EQ(corner(&TWFileManager::m_vecColor), 0xFF804020);
    ClickAt(fMiddle, fMiddle, MK_LBUTTON | MK_SHIFT);
    EXPECT_EQ(corner(&TWFileManager::m_vecColor), 0xFFFFFFFF);

    program.Command(ID_MODE_ATTRIBUTE);
    EXPECT_TRUE(program.IsChecked(ID_VIEW_ATTRIBUTE));
    ClickAt(fMiddle, fMiddle);
    EXPECT_EQ(cell(), CELL_BLOCKED);
    program.Key(VK_SPACE);
    ClickAt(fMiddle, fMiddle);
    EXPECT_EQ(cell(), CELL_REGION);
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(cell(), CELL_BLOCKED);
}

TEST_F(MapTool, FillingStaysWithinItsBorders)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const auto cell = [&](int x, int z) { return program.Run([=] { return Doc().m_Cells.GetCell(x, z); }); };
    program.Run([] {
        BrushWay border;
        for (int i = 195; i <= 205; ++i)
            border.insert(border.end(), {{i, 195}, {i, 205}, {195, i}, {205, i}});
        Doc().m_Painter.PaintCells(border, CELL_BLOCKED);
        Doc().CheckPoint(PART_CELL);
    });
    program.Command(ID_BRUSH_LAST);   // wider than the place
    program.Command(ID_MODE_ATTRIBUTE);
    ClickAt(20050, 20050, MK_LBUTTON | MK_CONTROL);
    EXPECT_EQ(cell(196, 204), CELL_BLOCKED);
    EXPECT_EQ(cell(192, 200), CELL_UNPAINTED);
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(cell(196, 204), CELL_UNPAINTED);
    EXPECT_EQ(cell(195, 200), CELL_BLOCKED);
}

TEST_F(MapTool, PlacesMovesAndCopiesProps)
{
    constexpr int nTent = 9;
    Start();
    GuiProgram& program = *m_pProgram;
    const auto place = [&](size_t n) { return program.Run([=] { return Doc().m_Props.GetProps().at(n)->GetPosition(); }); };
    const auto count = [&] { return program.Run([] { return Doc().m_Props.GetProps().size(); }); };
    const auto blocked = [&] {
        return program.Run([] {
            const std::vector<BYTE>& cells = Doc().m_Cells.m_Cells;
            return std::count_if(cells.begin(), cells.end(), [](BYTE nCell) { return nCell != CELL_UNPAINTED; });
        });
    };
    program.Command(ID_MODE_PROP);
    program.Run([] { Doc().m_Props.SelectKind(nTent); });
    ClickAt(20000, 20000);
    ASSERT_EQ(count(), 1u);
    EXPECT_NEAR(place(0).x, 20000, 100);
    const auto nBlocked = blocked();
    EXPECT_GT(nBlocked, 4);   // nobody walks through a tent

    program.Key(VK_ESCAPE);   // no more tents
    ClickAt(20000, 20000);
    EXPECT_EQ(program.Run([] { return Doc().m_Props.GetSelection().size(); }), 1u);
    program.Command(ID_EDIT_COPY);
    DragOver({{20000, 20000}, {23000, 20000}, {26000, 21000}});
    EXPECT_NEAR(place(0).x, 26000, 150);
    DragOver({{26000, 21000}, {23000, 20000}, {26000, 21000}});   // there and back is no step of Undo
    EXPECT_EQ(blocked(), nBlocked);
    EXPECT_EQ(program.Run([] { return Doc().m_Cells.GetCell(200, 200); }), CELL_UNPAINTED);

    const POINT beside = At(30000, 30000);
    program.Move(View(), beside.x, beside.y);
    program.Command(ID_EDIT_PASTE);
    ASSERT_EQ(count(), 2u);
    EXPECT_NEAR(place(1).x, 30000, 150);
    EXPECT_GT(blocked(), nBlocked);

    program.Command(ID_EDIT_UNDO);
    program.Command(ID_EDIT_UNDO);
    ASSERT_EQ(count(), 1u);
    EXPECT_NEAR(place(0).x, 20000, 100);
    ClickAt(20000, 20000);
    program.Command(ID_EDIT_CUT);
    EXPECT_EQ(count(), 0u);
    program.Command(ID_EDIT_UNDO);
    ClickAt(20000, 20000);
    program.Key(VK_DELETE);
    EXPECT_EQ(count(), 0u);
    EXPECT_EQ(blocked(), 0);

    program.Run([] { Doc().m_Scene.FocusCamera(28000, 0, 28000); });
    program.Move(program.Pane(ID_PANE_PROPERTIES), 20, 20);   // as with a button of a bar
    program.Command(ID_EDIT_PASTE);
    ASSERT_EQ(count(), 1u);
    const POINT at = At(place(0).x, place(0).z);
    const SIZE view = program.Run([] { return Doc().m_Scene.GetViewSize(); });
    EXPECT_TRUE(at.x > 0 && at.x < view.cx && at.y > 0 && at.y < view.cy) << "nobody sees it";
}

TEST_F(MapTool, PropsAreTakenWhereTheyAreSeen)
{
    constexpr int nRiver = 21;   // 240 m long, 20 m wide
    Start();
    GuiProgram& program = *m_pProgram;
    program.Command(ID_MODE_PROP);
    program.Run([] { Doc().m_Props.SelectKind(nRiver); });
    ClickAt(20050, 20050);
    program.Key(VK_ESCAPE);
    const struct
    {
        float x, z;
        size_t nTaken;
    } places[] = {{20050, 20050, 1}, {20050, 22500, 0}, {11000, 20050, 1}, {29000, 20600, 1}, {29000, 17500, 0}};
    for (const auto& place : places) {
        ClickAt(place.x, place.z);
        EXPECT_EQ(program.Run([] { return Doc().m_Props.GetSelection().size(); }), place.nTaken) << place.x << ", " << place.z;
    }
    DragOver({{11050, 20050}, {12050, 21050}, {13050, 23050}});
    const D3DXVECTOR3 end = program.Run([] { return Doc().m_Props.GetProps()[0]->GetPosition(); });
    EXPECT_NEAR(end.x, 22050, 150);
    EXPECT_NEAR(end.z, 23050, 150);
}

TEST_F(MapTool, AClickTakesThePropThatIsSeenThere)
{
    constexpr int nTent = 9, nPalisade = 12, nCrate = 15;
    Start();
    m_pProgram->Run([] {
        const struct
        {
            int nKind;
            float x, z;
        } props[] = {{nTent, 20050, 20050}, {nTent, 20350, 20050}, {nPalisade, 20050, 25000}, {nCrate, 20050, 25150}};
        for (const auto& prop : props) {
            Doc().m_Props.SelectKind(prop.nKind);
            Doc().m_Props.Place({prop.x, 0, prop.z});
        }
        Doc().m_Props.SelectKind(-1);
    });
    m_pProgram->Command(ID_MODE_PROP);
    const auto getTaken = [&] {
        return m_pProgram->Run([] {
            const CTwMapProp* pTaken = Doc().m_Props.GetSingle();
            return pTaken ? pTaken->GetPosition() : D3DXVECTOR3(0, 0, 0);
        });
    };
    ClickAt(20550, 20050);
    EXPECT_EQ(getTaken().x, 20350) << "the tents overlap";
    m_pProgram->Run([] { Doc().m_Scene.FocusCamera(20050, 0, 25000); });
    ClickAt(20068, 25200);   // the planks hide that place and the crate before it
    EXPECT_EQ(getTaken().z, 25000);
}

TEST_F(MapTool, WhatStandsAtARiverIsTakenNotTheRiver)
{
    constexpr int nFence = 8, nBanner = 10, nFord = 22;
    Start();
    m_pProgram->Command(ID_MODE_PROP);
    const struct
    {
        float fWater;   // over the ground
        int nKind;
        float fBeside;
        int nTaken;
    } clicks[] = {{-60, nFence, 0, nFence},   {-60, nBanner, 30, nBanner}, {-60, nBanner, 500, -1},
                  {20, nBanner, 30, nBanner}, {20, nBanner, 500, nFord},   {20, nFence, 0, nFence}};
    for (const auto& click : clicks) {
        m_pProgram->Run([=] {
            TWPropManager& props = Doc().m_Props;
            props.AssignProps({});
            for (const int nKind : {nFord, click.nKind}) {
                CTwMapProp prop;
                prop.nTypeID = nKind;
                prop.SetPosition(20050, 0, 20050);
                props.Select(props.AddProp(prop));
                if (nKind == nFord)
                    props.RaiseSelection(click.fWater);
                props.ClearSelection();
            }
            Doc().m_Scene.FocusCamera(20050, 0, 20050);
        });
        ClickAt(20050 + click.fBeside, 20050);
        const int nTaken = m_pProgram->Run([] { return Doc().m_Props.GetSingle() ? Doc().m_Props.GetSingle()->nTypeID : -1; });
        EXPECT_EQ(nTaken, click.nTaken) << click.fWater << ", " << click.nKind << ", " << click.fBeside;
    }
}

TEST_F(MapTool, AClickBesideATreeTakesTheGroundAndOneInTheSkyTheTree)
{
    constexpr int nOak = 3;
    Start();
    m_pProgram->Command(ID_MODE_PROP);
    m_pProgram->Run([] {
        Doc().m_Props.SelectKind(nOak);
        Doc().m_Props.Place({20050, 0, 31000});
        Doc().m_Props.SelectKind(-1);
        Doc().m_Scene.m_Camera.Reset();   // looks along the ground
        Doc().m_Scene.m_Camera.SetPosition(20050, 300, 29000);
    });
    const auto click = [&](float fBeside, float fHeight, UINT nFlags = MK_LBUTTON) {
        const POINT point = m_pProgram->Run([=] {
            POINT at;
            Doc().m_Scene.Render();
            ProjectToView(*Doc().m_Scene.GetCamera(), {20050 + fBeside, fHeight, 31000}, Doc().m_Scene.GetViewSize(), at);
            return at;
        });
        m_pProgram->Click(View(), point.x, point.y, nFlags);
        return point;
    };
    const struct
    {
        float fBeside, fHeight;
        size_t nTaken;
    } clicks[] = {{0, 100, 1}, {200, 100, 0}, {0, 650, 1}, {330, 750, 0}};   // trunk and crown, and the corners of their box
    for (const auto& place : clicks) {
        click(place.fBeside, place.fHeight);
        EXPECT_EQ(m_pProgram->Run([] { return Doc().m_Props.GetSelection().size(); }), place.nTaken)
            << place.fBeside << ", " << place.fHeight;
    }
    // By its crown, behind which there is the far ground: alone, then with another one
    for (const UINT nFlags : std::initializer_list<UINT>{MK_LBUTTON, MK_LBUTTON | MK_SHIFT}) {
        m_pProgram->Run([=] {
            TWPropManager& props = Doc().m_Props;
            props.SelectKind(nOak);
            props.AssignProps({});
            for (const float x : {20050.0f, 19050.0f})
                props.Select(props.Place({x, 0, 31000}).at(0), nFlags & MK_SHIFT);
            props.SelectKind(-1);
        });
        const POINT crown = click(0, 650, nFlags), foot = At(20050, 31000), ground = At(20850, 30500);
        m_pProgram->Drag(View(), {crown, {crown.x, ground.y}, {crown.x + ground.x - foot.x, crown.y + ground.y - foot.y}}, nFlags);
        const auto getPlace = [&](size_t n) { return m_pProgram->Run([=] { return Doc().m_Props.GetProps()[n]->GetPosition(); }); };
        EXPECT_NEAR(getPlace(0).x, 20850, 100) << nFlags;
        EXPECT_NEAR(getPlace(0).z, 30500, 100) << nFlags;
        EXPECT_NEAR(getPlace(1).x, nFlags & MK_SHIFT ? 19850 : 19050, 100);
    }
}

/// As behind the hills around a camp, on which the prop list sets the camera.
TEST_F(MapTool, TheMouseReachesWhatIsSeenThroughTheBackOfASlope)
{
    Start();
    m_pProgram->Run([] {
        TWHeightMap& map = Doc().m_Map.m_Height;
        std::fill_n(map.vecHeight.begin(), map.nCellsX + 1, short(2000));
        Doc().m_Painter.ScaleHeights(1);   // shows them
        Doc().m_Scene.FocusCamera(20000, 0, 1500);
    });
    m_pProgram->Command(ID_MODE_HEIGHT);
    ClickAt(20000, 1500);
    EXPECT_GT(HeightAt(20000, 1500), 0);
}

TEST_F(MapTool, TheTurnOfAPropIsOneStepForUndo)
{
    constexpr int nTent = 9;
    Start();
    GuiProgram& program = *m_pProgram;
    program.Command(ID_MODE_PROP);
    program.Run([] { Doc().m_Props.SelectKind(nTent); });
    for (const float x : {20000.0f, 26000.0f})
        ClickAt(x, 20000);
    program.Key(VK_ESCAPE);
    const std::vector<BYTE> before = program.Run([] { return Doc().m_Cells.m_Cells; });
    const auto turn = [&](float x, int nClicks) {
        ClickAt(x, 20000);
        program.Run([=] {
            for (int i = 0; i < nClicks; ++i)
                SendMessage(Doc().GetEditWindow(), WM_MOUSEWHEEL, WPARAM(MK_CONTROL | DWORD(-120) << 16), 0);
        });
    };
    const auto yaws = [&] {
        return program.Run([] {
            const auto& props = Doc().m_Props.GetProps();
            return props.size() == 2 ? std::pair(props[0]->GetYaw(), props[1]->GetYaw()) : std::pair(-1, -1);
        });
    };
    turn(20000, 12);
    turn(26000, 12);
    EXPECT_EQ(yaws(), std::pair(96, 96));
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(yaws(), std::pair(96, 0));
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(yaws(), std::pair(0, 0));
    EXPECT_TRUE(program.Run([] { return Doc().m_Cells.m_Cells; }) == before);
    ClickAt(20000, 20000);
    ClickAt(20000, 20000, MK_LBUTTON | MK_CONTROL);   // would raise it, but not without a move
    program.Command(ID_EDIT_REDO);
    EXPECT_EQ(yaws(), std::pair(96, 0));
    turn(20000, 2);   // another one
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(yaws(), std::pair(96, 0));
    program.Command(ID_EDIT_UNDO);
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(program.Run([] { return Doc().m_Props.GetProps().size(); }), 1u);
}

TEST_F(MapTool, BlockedGroundHasNoWays)
{
    Start();
    m_pProgram->Run([] {
        EXPECT_EQ(Doc().m_Map.m_Env.fFar3, 200000);
        Doc().MakeNavigationMesh();
        EXPECT_FALSE(Doc().m_Map.m_vecNavIndex.empty());
        Doc().m_Painter.FillCells({0, 0}, CELL_BLOCKED);
        Doc().MakeNavigationMesh();
        EXPECT_TRUE(Doc().m_Map.m_vecNavIndex.empty());
    });
}

TEST_F(MapTool, UndoingPropsKeepsTheCellsThatWerePainted)
{
    constexpr int nTent = 9;
    Start();
    m_pProgram->Run([] {
        CTWMapToolDoc& doc = Doc();
        const auto undo = [&](MAP_PART part) {
            doc.SetEditMode(part);
            doc.Undo();
        };
        doc.m_Props.SelectKind(nTent);
        doc.PlaceProps({20050, 0, 20050});
        doc.CheckPoint(PART_PROP);
        const BYTE nBlocked = doc.m_Cells.GetCell(200, 200);
        EXPECT_NE(nBlocked, CELL_UNPAINTED);
        doc.m_Painter.PaintCells({{100, 100}}, CELL_REGION);
        doc.CheckPoint(PART_CELL);

        undo(PART_PROP);
        EXPECT_EQ(doc.m_Cells.GetCell(200, 200), CELL_UNPAINTED);
        EXPECT_EQ(doc.m_Cells.GetCell(100, 100), CELL_REGION);
        doc.Redo();
        undo(PART_CELL);
        EXPECT_EQ(doc.m_Cells.GetCell(200, 200), nBlocked);
        EXPECT_EQ(doc.m_Cells.GetCell(100, 100), CELL_UNPAINTED);
    });
}

TEST_F(MapTool, UndoTakesBackGroundThatWasPaintedTwice)
{
    Start();
    m_pProgram->Run([] {
        CTWMapToolDoc& doc = Doc();
        for (int i = 0; i < 2; ++i) {
            doc.m_Painter.PaintCells({{100, 100}}, CELL_WALL);
            doc.CheckPoint(PART_CELL);
        }
        doc.SetEditMode(PART_CELL);
        doc.Undo();
        EXPECT_EQ(doc.m_Cells.GetCell(100, 100), CELL_UNPAINTED);
        doc.Redo();
        EXPECT_EQ(doc.m_Cells.GetCell(100, 100), CELL_WALL);
    });
}

TEST_F(MapTool, CellsFollowPropsAndBrushInAnyOrderOfUndo)
{
    constexpr int nTent = 9;
    Start();
    m_pProgram->Run([] {
        CTWMapToolDoc& doc = Doc();
        const auto take = [&](MAP_PART part, bool bRedo) {
            doc.SetEditMode(part);
            bRedo ? doc.Redo() : doc.Undo();
            return doc.m_Cells.m_Cells;
        };
        const std::vector<BYTE> open = doc.m_Cells.m_Cells;
        const auto paint = [&] {
            doc.m_Painter.PaintCells({{200, 200}, {201, 200}, {210, 200}}, CELL_REGION);
            doc.CheckPoint(PART_CELL);
        };
        const auto place = [&] {
            doc.m_Props.SelectKind(nTent);
            doc.PlaceProps({20050, 0, 20050});
            doc.CheckPoint(PART_PROP);
        };
        for (const bool bPaintFirst : {true, false}) {
            SCOPED_TRACE(bPaintFirst ? "painted first" : "placed first");
            bPaintFirst ? paint() : place();
            const std::vector<BYTE> first = doc.m_Cells.m_Cells;
            bPaintFirst ? place() : paint();
            const std::vector<BYTE> both = doc.m_Cells.m_Cells;
            const MAP_PART early = bPaintFirst ? PART_CELL : PART_PROP, late = bPaintFirst ? PART_PROP : PART_CELL;
            take(early, false);
            EXPECT_EQ(take(late, false), open);
            take(late, true);
            EXPECT_EQ(take(early, true), both);
            EXPECT_EQ(take(late, false), first);
            EXPECT_EQ(take(early, false), open);
        }
    });
}

TEST_F(MapTool, PropsKeepTheirGroundWhenOthersGo)
{
    constexpr int nTent = 9;
    Start();
    GuiProgram& program = *m_pProgram;
    const auto cells = [&] { return program.Run([] { return Doc().m_Cells.m_Cells; }); };
    const auto place = [&](float x) {
        program.Run([=] {
            Doc().m_Props.SelectKind(nTent);
            Doc().PlaceProps({x, 0, 20050});
            Doc().CheckPoint(PART_PROP);
            Doc().m_Props.DropPreview();
        });
    };
    program.Command(ID_MODE_PROP);
    place(20050);
    const std::vector<BYTE> alone = cells();
    place(26050);
    const std::vector<BYTE> apart = cells();

    // one is moved onto the other, turned on the way, and deleted there
    ClickAt(26050, 20050);
    ASSERT_EQ(program.Run([] { return Doc().m_Props.GetSelection().size(); }), 1u);
    const POINT from = At(26050, 20050), way = At(23050, 20050), to = At(20250, 20050);
    const auto drag = [&](bool bEscape) {
        program.Press(View(), from.x, from.y);
        program.Move(View(), way.x, way.y, MK_LBUTTON);
        program.Run([&] { SendMessage(View(), WM_MOUSEWHEEL, WPARAM(MAKELONG(MK_CONTROL, 120)), 0); });
        program.Move(View(), to.x, to.y, MK_LBUTTON);
        if (bEscape)
            program.Key(VK_ESCAPE);
        program.Release(View(), to.x, to.y);
    };
    drag(true);
    EXPECT_EQ(cells(), apart);
    drag(false);
    const std::vector<BYTE> together = cells();
    const auto count = [](const std::vector<BYTE>& all) { return all.size() - size_t(std::count(all.begin(), all.end(), CELL_UNPAINTED)); };
    EXPECT_LT(count(together), count(apart));
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run([] { return Doc().m_Props.GetProps().size(); }), 1u);
    EXPECT_EQ(cells(), alone);
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(cells(), together);
}

TEST_F(MapTool, PropsOfGreyfordTakeTheirGroundAlong)
{
    Start("data\\map\\Greyford.twmap");
    GuiProgram& program = *m_pProgram;
    program.Command(ID_MODE_PROP);
    const std::vector<BYTE> before = program.Run([] { return Doc().m_Cells.m_Cells; });
    program.Run([&] {
        CTWMapToolDoc& doc = Doc();
        const std::vector<BYTE>& cells = doc.m_Cells.m_Cells;
        std::vector<CTwMapProp*> others;
        for (const auto& pProp : doc.m_Props.GetProps())
            others.push_back(pProp.get());
        for (CTwMapProp*& pProp : others) {
            doc.m_Props.ClearSelection();
            doc.m_Props.Select(pProp);
            doc.EraseFootprints();
            const std::vector<BYTE> left = cells;
            std::swap(pProp, others.back());
            doc.StampFootprints({others.begin(), others.end() - 1});
            EXPECT_EQ(cells, left) << "others lose ground when the prop at " << others.back()->x << ", " << others.back()->z << " goes";
            std::swap(pProp, others.back());
            doc.StampFootprints();
            EXPECT_EQ(cells, before) << "the prop at " << pProp->x << ", " << pProp->z << " comes back";
            doc.RestoreFootprints();
        }
        doc.m_Props.ClearSelection();
        doc.m_Props.SelectInRect(10000, 1800, 14800, 4800, false);   // the camp
    });
    program.Answer(IDYES);   // a trigger names a crate
    program.Key(VK_DELETE);
    program.Run([] {
        for (int z = 18; z < 48; ++z)
            for (int x = 100; x < 148; ++x)
                EXPECT_EQ(Doc().m_Cells.GetCell(x, z), CELL_UNPAINTED) << x << ", " << z;
    });
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(program.Run([] { return Doc().m_Cells.m_Cells; }), before);
}

TEST_F(MapTool, KeyNOpensWhatAPropNoLongerBlocksButAsksFirst)
{
    constexpr int nTent = 9;
    Start();
    GuiProgram& program = *m_pProgram;
    const auto count = [&] {
        return program.Run([] {
            const std::vector<BYTE>& cells = Doc().m_Cells.m_Cells;
            return cells.size() - size_t(std::count(cells.begin(), cells.end(), CELL_UNPAINTED));
        });
    };
    program.Command(ID_MODE_PROP);
    program.Run([=] {
        Doc().m_Props.SelectKind(nTent);
        Doc().PlaceProps({20050, 0, 20050});
        Doc().CheckPoint(PART_PROP);
        Doc().m_Props.DropPreview();
    });
    const size_t nBefore = count();
    ClickAt(20050, 20050);
    const auto renew = [&](int nAnswer) {
        program.Answer(IDYES);
        program.Answer(nAnswer);
        program.Key('N');
        return program.Boxes().size();
    };
    program.Run([=] {   // as the prop manager may do it meanwhile
        std::vector<BYTE>& cells = Doc().m_Props.FindKind(nTent)->Footprint.vecCell;
        const size_t nMiddle = cells.size() / 2;
        for (size_t i = 0; i < cells.size(); ++i)
            cells[i] = i == nMiddle ? cells[i] : BYTE(GROUND_OPEN);
    });
    EXPECT_EQ(renew(IDNO), 2u);
    EXPECT_EQ(count(), nBefore);
    EXPECT_EQ(renew(IDYES), 2u);
    EXPECT_EQ(count(), 1u);
    program.Answer(IDYES);
    program.Key('N');
    EXPECT_EQ(program.Boxes().size(), 1u) << "nothing is left to ask about";
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(count(), nBefore);
}

TEST_F(MapTool, TheCameraStaysOverTheGround)
{
    Start();
    const auto getHeight = [] {
        const D3DXVECTOR4& place = Doc().m_Scene.m_Camera.m_Position;
        return place.y - Kernel().GetWorldHeightAt(place.x, place.z);
    };
    const float fAfterWheel = m_pProgram->Run([&] {
        for (int i = 0; i < 40; ++i)
            SendMessage(Doc().GetEditWindow(), WM_MOUSEWHEEL, WPARAM(MAKELONG(0, 120)), 0);
        return getHeight();
    });
    EXPECT_GT(fAfterWheel, 200);
    EXPECT_LT(fAfterWheel, 400);
    const float fAfterDrag = m_pProgram->Run([&] {
        CTwCross& camera = Doc().m_Scene.m_Camera;
        const D3DXVECTOR3 place = camera.GetPosition();
        camera.Reset();   // it looks ahead
        camera.SetPosition(place.x, place.y + 5000, place.z);
        SendMessage(Doc().GetEditWindow(), WM_RBUTTONDOWN, MK_RBUTTON, MAKELONG(300, 4000));
        SendMessage(Doc().GetEditWindow(), WM_MOUSEMOVE, MK_RBUTTON, MAKELONG(300, 0));
        SendMessage(Doc().GetEditWindow(), WM_RBUTTONUP, 0, 0);
        camera.LookAt(camera.GetPosition() + D3DXVECTOR3(0, -100, 10), nullptr);
        SendMessage(Doc().GetEditWindow(), WM_MOUSEWHEEL, WPARAM(MAKELONG(0, 120)), 0);
        return getHeight();
    });
    EXPECT_NEAR(fAfterDrag, 300, 1);
}

TEST_F(MapTool, PropsThatComeBackStandOnTheGround)
{
    constexpr int nRock = 1;
    Start();
    m_pProgram->Run([] {
        CTWMapToolDoc& doc = Doc();
        const auto place = [&](float x) {
            doc.m_Props.SelectKind(nRock);
            doc.PlaceProps({x, 0, 20000});
            doc.CheckPoint(PART_PROP);
        };
        place(20000);
        doc.m_Painter.AddHeight(300);
        doc.CheckPoint(PART_HEIGHT);
        place(30000);
        doc.SetEditMode(PART_PROP);
        doc.Undo();
        ASSERT_EQ(doc.m_Props.GetProps().size(), 1u);
        EXPECT_EQ(doc.m_Props.GetProps()[0]->y, 300);
    });
}

TEST_F(MapTool, KeepsPropsOnTheMap)
{
    constexpr int nRock = 1;
    Start();
    m_pProgram->Run([] {
        TWPropManager& props = Doc().m_Props;
        const float fEdge = float(Doc().m_Map.m_Height.nCellsX) * MAP_CELL_SIZE;
        props.SelectKind(nRock);
        EXPECT_TRUE(props.Place({fEdge, 0, 100}).empty());
        EXPECT_TRUE(props.Place({-1, 0, 100}).empty());
        props.m_Placement.nCount = -20;   // scattered over the corner
        for (const CTwMapProp* pProp : props.Place({0, 0, 0}))
            EXPECT_TRUE(pProp->x >= 0 && pProp->z >= 0);
        props.m_Placement.nCount = 1;
        CTwMapProp* pRock = props.Place({fEdge - 500, 0, 5000}).at(0);
        props.ClearSelection();
        props.Select(pRock);
        props.MoveSelection(5000, 1000);
        EXPECT_EQ(pRock->x, fEdge - 500);   // not over the edge
        EXPECT_EQ(pRock->z, 6000);
    });
}

TEST_F(MapTool, PlacesBillboardsAndGivesTheMapTheirPage)
{
    constexpr int nFlowers = 2900;
    Start();
    GuiProgram& program = *m_pProgram;
    const auto count = [&] { return program.Run([] { return Doc().m_Props.GetBillboards().size(); }); };
    program.Command(ID_MODE_BILLBOARD);
    program.Run([] { Doc().m_Props.SelectKind(nFlowers); });
    ClickAt(20000, 20000);
    EXPECT_EQ(count(), 1u);
    EXPECT_STREQ(program.Run([] { return Doc().m_Map.GetBillboardTexture(); }), "tile_bb_fm.dds");   // without it none are seen
    ClickAt(20000, 20000);
    EXPECT_EQ(count(), 1u);   // too near
    program.Run([] {
        Doc().m_Props.m_Placement.nCount = -10;
        EXPECT_TRUE(Doc().m_Props.Place({30000, 0, 30000}).empty());   // no prop is made of it
    });
    ClickAt(30000, 30000);
    EXPECT_GT(count(), 5u);
    program.Key(VK_ESCAPE);
    DragOver({{28000, 28000}, {32000, 32000}});
    program.Key(VK_DELETE);
    EXPECT_EQ(count(), 1u);

    // A prop that is still selected is none of the billboards.
    program.Run([] {
        Doc().m_Props.SelectKind(1);
        Doc().m_Props.m_Placement.nCount = 1;
        CTwMapProp* pRock = Doc().m_Props.Place({10000, 0, 10000}).at(0);
        Doc().m_Props.SelectKind(-1);
        Doc().m_Props.Select(pRock);
    });
    program.Key(VK_DELETE);
    EXPECT_EQ(program.Run([] { return Doc().m_Props.GetProps().size(); }), 1u);
}

TEST_F(MapTool, DrawsAreasAndTroops)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Command(ID_MODE_AREA);
    DragOver({{20000, 20000}, {22000, 22000}, {24000, 23000}});
    DragOver({{30000, 30000}, {26000, 27000}});
    const auto area = [&](size_t n) { return program.Run([=] { return TWMapArea(*Doc().m_Areas.GetItems().at(n)); }); };
    ASSERT_EQ(program.Run([] { return Doc().m_Areas.GetItems().size(); }), 2u);
    EXPECT_STREQ(area(0).szName, "NewArea0000");
    EXPECT_STREQ(area(1).szName, "NewArea0001");
    EXPECT_NEAR(area(0).x1 - area(0).x0, 4000, 200);
    EXPECT_NEAR(area(1).x0, 26000, 150);
    EXPECT_FALSE(program.IsEnabled(ID_EDIT_UNDO));   // areas are not kept

    // Its inside moves it, a corner resizes it, the right button breaks off.
    DragOver({{22000, 21500}, {23000, 21500}, {25000, 21500}});
    EXPECT_NEAR(area(0).x0, 23000, 200);
    const float fWidth = area(0).x1 - area(0).x0;
    DragOver({{area(0).x1 - 80, area(0).z1 - 80}, {area(0).x1 + 500, area(0).z1}, {area(0).x1 + 920, area(0).z1 - 80}});
    EXPECT_NEAR(area(0).x1 - area(0).x0, fWidth + 1000, 200);
    program.Key(VK_DELETE);
    ASSERT_EQ(program.Run([] { return Doc().m_Areas.GetItems().size(); }), 1u);
    EXPECT_STREQ(area(0).szName, "NewArea0001");

    DragOver({{5000, 5000}, {9000, 5000}});
    EXPECT_GE(area(1).z1 - area(1).z0, 100) << "a line could not be clicked";
    program.Key(VK_DELETE);

    // A new number never gives a name that is taken.
    program.Command(ID_RESET_IDS);
    EXPECT_EQ(area(0).nID, 0);
    DragOver({{10000, 10000}, {12000, 12000}});
    EXPECT_STREQ(area(1).szName, "NewArea0002");

    program.Run([] { Doc().m_TroopDefaults.nTeam = 7; });
    program.Command(ID_MODE_TROOP);
    DragOver({{15000, 15000}, {16000, 17000}});
    const POINT beside = At(20000, 10000), inside = At(15500, 16000);
    program.Click(View(), inside.x, inside.y);
    EXPECT_GT(GetRValue(program.Pixel(View(), inside.x, inside.y)), GetRValue(program.Pixel(View(), beside.x, beside.y)) + 60);
    program.Move(View(), beside.x, beside.y);
    program.Command(ID_EDIT_COPY);
    program.Command(ID_EDIT_PASTE);
    program.Run([] {
        const auto& troops = Doc().m_Troops.GetItems();
        ASSERT_EQ(troops.size(), 2u);
        EXPECT_STREQ(troops[0]->szName, "Troop0");
        EXPECT_STREQ(troops[1]->szName, "NewTroop0001");
        EXPECT_EQ(troops[1]->nTeam, 7);
        EXPECT_NEAR(troops[1]->x0, 20000, 150);
        EXPECT_NEAR(troops[1]->z1 - troops[1]->z0, 2000, 150);
    });

    // The smallest, too, can be moved.
    program.Run([] { Doc().SetSelectedTroopRect(15000, 15000, 15300, 15300); });
    DragOver({{15150, 15150}, {16150, 15150}, {17150, 15150}});
    program.Run([] {
        const CTwMapTroop& troop = *Doc().m_Troops.GetItems()[0];
        EXPECT_NEAR(troop.x0, 17000, 200);
        EXPECT_NEAR(troop.x1 - troop.x0, 300, 1);
    });
}

TEST(AreasOfDamagedMaps, AreShownWithoutEnd)
{
    const TWHeightMap land{40, 40, std::vector<short>(41 * 41)};
    for (const float f : {NAN, INFINITY, -INFINITY, 1e30f}) {
        CTwGroundGrid grid;
        grid.Build(f, 1000, 3000, 2000, land, 0);
        grid.Build(1000, 1000, 3000, f, land, 0);
        EXPECT_LT(grid.GetVertices().size(), 2000u) << f;
        CTwTerrainRectOutline().SetWorld(f, 1000, 3000, f, land);
    }
}

TEST_F(MapTool, NothingGoesWhileItIsDragged)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        Doc().CreateArea(20000, 20000, 24000, 24000);
        Doc().m_Props.SelectKind(1);
        Doc().m_Props.Place({30050, 0, 20050});
        Doc().m_Props.SelectKind(-1);
        Doc().m_Paths.BeginLine({10000, 0, 10000});
        Doc().m_Paths.SetLastPoint(0, {15000, 0, 10000});
        Doc().m_Paths.FinishLine();
        Doc().m_Water.AddPoint({10000, 0, 30000});
        Doc().m_Water.UpdateLastPoint({15000, 0, 30000});
    });
    const struct
    {
        UINT nMode;
        float x, z;
        std::function<float()> getX;
    } drags[] = {{ID_MODE_AREA, 22000, 22000, [] { return Doc().m_Areas.GetItems().at(0)->x0 + 2000; }},
                 {ID_MODE_PROP, 30050, 20050, [] { return Doc().m_Props.GetProps().at(0)->x; }},
                 {ID_MODE_PATH, 15000, 10000, [] { return Doc().m_Paths.GetLines().at(0).vecPoint.at(1).x; }},
                 {ID_MODE_RIVER, 15000, 30000, [] { return Doc().m_Water.GetStrips().at(0).at(1).x; }}};
    for (const auto& drag : drags) {
        program.Command(drag.nMode);
        const POINT from = At(drag.x, drag.z), to = At(drag.x + 3000, drag.z);
        program.Press(View(), from.x, from.y);
        program.Move(View(), to.x, to.y, MK_LBUTTON);
        program.Key(VK_DELETE);
        program.Key('R');   // nor another mode
        program.Run([] { CMainFrame::Get()->PostMessage(WM_COMMAND, ID_ERASE_LINE); });
        program.Release(View(), to.x, to.y);
        EXPECT_TRUE(program.IsChecked(drag.nMode));
        EXPECT_NEAR(program.Run(drag.getX), drag.x + 3000, 250) << drag.nMode;
    }
    EXPECT_EQ(program.Boxes(), std::vector<CString>());

    // Escape and the right button put back what was dragged.
    for (const auto& drag : drags) {
        program.Command(drag.nMode);
        const float x = program.Run(drag.getX);
        const POINT from = At(x, drag.z), to = At(x + 3000, drag.z);
        for (const bool bEscape : {true, false}) {
            program.Press(View(), from.x, from.y);
            program.Move(View(), to.x, to.y, MK_LBUTTON);
            if (bEscape)
                program.Key(VK_ESCAPE);
            else
                program.Press(View(), to.x, to.y, MK_RBUTTON);
            program.Release(View(), to.x, to.y);
            if (!bEscape)
                program.Release(View(), to.x, to.y, MK_RBUTTON);
            EXPECT_EQ(program.Run(drag.getX), x) << drag.nMode;
        }
        EXPECT_TRUE(program.IsChecked(drag.nMode));
    }
}

TEST_F(MapTool, AKindOfPropCanBeChosenAgain)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Command(ID_MODE_PROP);
    const HWND hTree = program.Pane(ID_PANE_PROPS);
    const auto choose = [&] {
        const RECT row = program.Run([=] {
            HTREEITEM hItem = GetTreeNextItem(hTree, nullptr, TVGN_ROOT);
            while (HTREEITEM hChild = GetTreeNextItem(hTree, hItem, TVGN_CHILD)) {
                ExpandTreeItem(hTree, hItem, TVE_EXPAND);
                hItem = hChild;
            }
            EnsureTreeItemVisible(hTree, hItem);
            return GetTreeItemRect(hTree, hItem, true);
        });
        program.Click(hTree, row.left + 5, (row.top + row.bottom) / 2);
        return program.Run([=] { return Doc().m_Props.HasPreview() && GetTreeNextItem(hTree, nullptr, TVGN_CARET); });
    };
    EXPECT_TRUE(choose());
    program.Command(ID_MODE_HEIGHT);
    program.Command(ID_MODE_PROP);
    EXPECT_TRUE(choose());
    program.Run([] { Doc().SetModifiedFlag(false); });
    program.Command(ID_FILE_NEW);
    program.Key(VK_RETURN);   // the size as it is
    EXPECT_TRUE(choose());
}

TEST_F(MapTool, APropAtTheEndOfTheLandIsDraggedBack)
{
    Start();
    m_pProgram->Command(ID_MODE_PROP);
    const float fEnd = m_pProgram->Run([] {
        const float f = float(Doc().m_Map.m_Height.nCellsZ) * MAP_CELL_SIZE - 1;
        Doc().m_Props.SelectKind(1);
        Doc().m_Props.m_Placement.bSnap = false;
        Doc().m_Props.Place({20050, 0, f});
        Doc().m_Props.SelectKind(-1);
        Doc().m_Scene.FocusCamera(20050, 0, f);
        return f;
    });
    DragOver({{20050, fEnd}, {20050, fEnd - 500}, {20050, fEnd - 1000}});
    EXPECT_NEAR(m_pProgram->Run([] { return Doc().m_Props.GetProps().at(0)->z; }), fEnd - 1000, 100);
}

TEST_F(MapTool, ControlAndShiftMoveTheNewPropOnly)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        Doc().m_Props.SelectKind(1);
        for (const float x : {20050.0f, 26050.0f})
            Doc().m_Props.Place({x, 0, 20050});
        Doc().m_Props.SelectKind(-1);
        Doc().CheckPoint(PART_PROP);
    });
    program.Command(ID_MODE_PROP);
    ClickAt(20050, 20050);
    DragOver({{26050, 20050}, {28000, 20050}, {30050, 20050}}, MK_LBUTTON | MK_CONTROL | MK_SHIFT);
    program.Run([] {
        EXPECT_EQ(Doc().m_Props.GetSelection().size(), 2u);
        EXPECT_EQ(Doc().m_Props.GetProps().at(0)->x, 20050);
        EXPECT_NEAR(Doc().m_Props.GetProps().at(1)->x, 30050, 250);
    });
    program.Command(ID_EDIT_UNDO);
    EXPECT_EQ(program.Run([] { return Doc().m_Props.GetSelection().size(); }), 2u);   // ready for another try
}

/// As older maps have them.
TEST_F(MapTool, AnAreaThatIsALineCanBeClicked)
{
    Start();
    m_pProgram->Run([] {
        TWMapArea line;
        line.x0 = line.x1 = 20000;
        line.z0 = 10000;
        line.z1 = 15000;
        Doc().m_Areas.Assign(std::vector{line}, Doc().m_Map.m_Height);
    });
    m_pProgram->Command(ID_MODE_AREA);
    ClickAt(20050, 12000);
    EXPECT_TRUE(m_pProgram->Run([] { return Doc().m_Areas.GetSelected() != nullptr; }));
}

TEST_F(MapTool, ClicksLengthenAPathThatWasThereBefore)
{
    Start();
    m_pProgram->Run([] {
        Doc().m_Paths.BeginLine({10000, 0, 10000});
        Doc().m_Paths.SetLastPoint(0, {15000, 0, 10000});
        Doc().m_Paths.FinishLine();
    });
    const auto countPoints = [&] { return m_pProgram->Run([] { return Doc().m_Paths.GetLines().at(0).vecPoint.size(); }); };
    m_pProgram->Command(ID_MODE_PATH);
    DragOver({{10000, 20000}, {15000, 20000}});   // nothing is selected
    ASSERT_EQ(countPoints(), 2u);
    m_pProgram->Key(VK_SPACE);
    m_pProgram->Run([] { Doc().SelectPath(0); });
    ClickAt(20000, 10000);
    ClickAt(20000, 12000, MK_LBUTTON | MK_CONTROL);
    EXPECT_EQ(countPoints(), 4u);
    EXPECT_EQ(m_pProgram->Run([] { return Doc().m_Paths.GetLines().size(); }), 2u);

    const HWND hList = m_pProgram->Child(m_pProgram->Main(), ID_PANE_PATHS);
    const RECT row = m_pProgram->Run([=] { return GetListItemRect(hList, 0); });
    m_pProgram->Click(hList, row.left + 5, row.top + 5);
    m_pProgram->Key(VK_SPACE);   // a new path, though the list has the focus
    DragOver({{25000, 20000}, {28000, 20000}});
    EXPECT_EQ(countPoints(), 4u);
    EXPECT_EQ(m_pProgram->Run([] { return Doc().m_Paths.GetLines().size(); }), 3u);

    m_pProgram->Click(hList, row.left + 5, row.top + 5);
    m_pProgram->Key('3');   // the map's keys
    m_pProgram->Key(VK_ESCAPE);
    EXPECT_FALSE(m_pProgram->IsChecked(ID_MODE_PATH));
}

TEST_F(MapTool, DrawsPathsAndRivers)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Command(ID_MODE_PATH);
    DragOver({{20000, 20000}, {22000, 22000}, {24000, 23000}});
    ClickAt(28000, 20000);
    const auto line = [&](size_t n) { return program.Run([=] { return Doc().m_Paths.GetLines().at(n); }); };
    EXPECT_STREQ(line(0).szName, "Path0");
    ASSERT_EQ(line(0).vecPoint.size(), 3u);
    EXPECT_NEAR(line(0).vecPoint[2].x, 28000, 150);
    DragOver({{24000, 23000}, {24500, 25000}, {24000, 27000}});
    EXPECT_NEAR(line(0).vecPoint[1].z, 27000, 300);
    program.Key(VK_SPACE);
    DragOver({{10000, 10000}, {10000, 15000}});
    EXPECT_STREQ(line(1).szName, "Path1");
    ClickAt(28000, 20000);   // the end of the first one, which goes elsewhere
    program.Key(VK_DELETE);
    program.Key(VK_DELETE);   // nothing is selected now
    ClickAt(30000, 24000);
    ASSERT_EQ(line(0).vecPoint.size(), 3u);
    EXPECT_NEAR(line(0).vecPoint[2].x, 30000, 150);
    EXPECT_EQ(line(1).vecPoint.size(), 2u);
    ClickAt(10000, 15000);
    const auto count = [&] { return program.Run([] { return Doc().m_Paths.GetLines().size(); }); };
    program.Key(VK_DELETE);   // a path is not one point
    EXPECT_EQ(count(), 1u);
    DragOver({{12000, 10000}, {12000, 15000}});   // it is drawn anew
    EXPECT_EQ(line(0).vecPoint.size(), 3u);
    EXPECT_EQ(count(), 2u);

    program.Command(ID_MODE_RIVER);
    DragOver({{5000, 30000}, {15000, 30000}});
    DragOver({{25000, 32000}, {26000, 32000}});
    program.Run([] {
        ASSERT_EQ(Doc().m_Water.GetStrips().size(), 1u);
        EXPECT_EQ(Doc().m_Water.GetStrips()[0].size(), 3u);
        const std::vector<TwOverlayVertex> ribbon = Doc().m_Water.GetRibbon(0);
        EXPECT_NEAR(std::hypot(ribbon[0].x - ribbon[1].x, ribbon[0].z - ribbon[1].z), Doc().m_Water.GetWidth(), 1);
        Doc().SetModifiedFlag(false);
    });
    const auto getPlace = [] { return Doc().m_Water.GetStrips()[0][1].x; };
    const float fPlace = program.Run(getPlace);
    const POINT point = At(fPlace, 30000);
    program.Click(View(), point.x + 2, point.y);   // only selects it
    EXPECT_EQ(program.Run(getPlace), fPlace);
    EXPECT_FALSE(program.Run([] { return Doc().IsModified(); }));

    const CString strFolder = program.GetFolder() + "\\maps\\";
    EXPECT_TRUE(program.Run([=] { return Doc().m_Water.ExportVrml(strFolder); }));
    std::ifstream file(ToLinuxPath((strFolder + "Water_00.wrl").c_str()));
    const std::string text(std::istreambuf_iterator<char>(file), {});
    EXPECT_EQ(text.find("#VRML V2.0 utf8 \r\n"), 0u);
    EXPECT_NE(text.find("DEF Water01 Transform"), std::string::npos);
    EXPECT_EQ(text.find("DEF Water02"), std::string::npos);   // three points are two pieces

    // The first river is drawn anew.
    program.Key(VK_SPACE);
    DragOver({{5000, 45000}, {15000, 45000}});
    program.Key(VK_SPACE);
    for (const float x : {5000.0f, 15000.0f}) {
        ClickAt(x, 30000);
        program.Key(VK_DELETE);
    }
    for (const float x : {5000.0f, 15000.0f, 20000.0f})
        ClickAt(x, 20000);
    program.Key(VK_DELETE);   // the last one
    program.Run([] {
        ASSERT_EQ(Doc().m_Water.GetStrips().size(), 2u);
        EXPECT_NEAR(Doc().m_Water.GetStrips()[0][1].x, 15000, 150);
        for (const auto& strip : Doc().m_Water.GetStrips())
            EXPECT_EQ(strip.size(), 2u);
    });
}

TEST_F(MapTool, DialogsFit)
{
    Start();
    ExpectDialogsFit(*m_pProgram);
}
