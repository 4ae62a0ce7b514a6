/*
 * Drives the map tool through its commands, dialogs and message boxes, then checks the files on
 * disk and what the document holds. A test queues a file with ChooseFile or a reply with Answer
 * before the Command that will ask for it, and collects the messages afterwards with Boxes.
 * Fetching the boxes also empties the list, so a count covers what came since the last call. Code
 * that touches the document is handed to Run. Only the first test needs no program: it saves and
 * loads blend layers alone.
 */
#include "fixture.h"
#include "TWMapTool.h"
#include "testing/savedfile.h"
#include "twfilestream.h"
#include "wholesaves.h"

// Binary mode keeps line ends as they are on disk, so contents can be compared exactly. A file
// that cannot be opened gives an empty string and no error.
static std::string ReadBytes(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

using PaintedLayers = TestFolder;

TEST_F(PaintedLayers, OpenAsTheyWereSavedBefore)
{
    const auto save = [this](const CTwBlendTexture& layers) {
        EXPECT_TRUE(layers.SaveToFile(Drive("now.dds").c_str()));
        return Read("now.dds");
    };
    CTwBlendTexture layers;
    layers.GetMap().Create(4, 2);
    // Texel and layer both go into the weight, so swapped texels or layers change the saved bytes:
    // i = 5 adds 30 * 5 + 0 + 1 = 151 to layer 0 at (1, 1).
    for (int i = 0; i < 8; ++i)
        for (int nLayer = 0; nLayer < BLEND_CHANNELS; ++nLayer)
            layers.GetMap().AddWeight(nLayer, i % 4, i / 4, 30 * i + nLayer + 1);
    ExpectSavedFileOpens("tools/TWMapTool/tests/saved/layers.dds", save(layers), [&](const std::string& saved) {
        Write("before.dds", saved);
        CTwBlendTexture loaded;
        EXPECT_TRUE(loaded.Load(Drive("before.dds").c_str()));
        return save(loaded);
    });
}

TEST_F(MapTool, SavedMapsOpenAsTheyWere)
{
    Start();
    GuiProgram& program = *m_pProgram;
    // Fills the map with things a new map does not have, because whatever the file leaves out can
    // only be noticed if it differs from the defaults.
    program.Run([] {
        Doc().m_Props.SelectKind(1);
        // The offset is written straight into the placed prop, so ReseatAll has to follow. On flat
        // ground at height 0 the prop ends at 0 + 70 = 70, the y checked after reopening.
        Doc().m_Props.Place({20000, 0, 21000}).at(0)->fHeightOffset = 70;
        Doc().m_Props.SelectKind(-1);
        Doc().m_Props.ReseatAll();
        Doc().CreateArea(1000, 1000, 3000, 4000);
        Doc().CreateTroop(5000, 5000, 7000, 8000);
        Doc().m_Paths.BeginLine({1000, 0, 1000});
        Doc().m_Paths.SetLastPoint(0, {9000, 0, 1000});
        Doc().m_Paths.FinishLine();
        Doc().m_Water.AddPoint({1000, 0, 30000});
        Doc().m_Water.UpdateLastPoint({9000, 0, 30000});
        // Not the default height, so the check on the new map further down can tell a reset from a
        // leftover.
        Doc().m_Water.SetHeightAndWidth(-60, 900);
        Doc().m_Painter.FillCells({0, 0}, CELL_BLOCKED);
        Doc().m_Painter.PaintCells({{100, 100}}, CELL_REGION);
        Doc().m_Painter.SelectBrush(3);
        Doc().m_Painter.RaiseLowerHeight({{40, 40}}, true);
        Doc().m_Painter.PaintLayer({Doc().m_Painter.GetTexel({8000, 0, 8000})}, true, true);
        Doc().m_Triggers.AddTrigger("First");
        Doc().m_Map.m_Light.RotatePitch(128);
    });
    const CString strMap = program.GetFolder() + "\\maps\\Stage.twmap";
    // The map has no file yet, so the plain save command asks for one and the name must be queued
    // first.
    program.ChooseFile(strMap.c_str());
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    const std::filesystem::path folder = ToLinuxPath((program.GetFolder() + "\\maps").c_str());
    // One save writes the map and its companions side by side under the same base name.
    for (const char* szFile : {"Stage.twmap", "Stage.nav", "Stage.dds", "Stage.twtrg", "Stage.txt"})
        EXPECT_TRUE(std::filesystem::exists(folder / szFile)) << szFile;
    const std::string bytes = ReadBytes(folder / "Stage.twmap");

    program.Command(ID_VIEW_LIGHT);
    program.Command(ID_FILE_NEW);
    program.Top("TWMapTool - Map Size -");
    program.Key(VK_RETURN);
    EXPECT_FALSE(program.IsChecked(ID_VIEW_LIGHT));
    EXPECT_TRUE(program.Run([] { return Doc().m_Areas.GetItems().empty() && Doc().m_Props.GetProps().empty(); }));
    EXPECT_EQ(program.Run([] { return Doc().m_Water.GetHeight(); }), CTwWaterList().GetHeight());

    program.ChooseFile(strMap.c_str());
    program.Command(ID_FILE_OPEN);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    program.Run([] {
        ASSERT_EQ(Doc().m_Props.GetProps().size(), 1u);
        EXPECT_EQ(Doc().m_Props.GetProps()[0]->y, 70);
        EXPECT_EQ(Doc().m_Props.GetProps()[0]->fHeightOffset, 70);
        EXPECT_STREQ(Doc().m_Areas.GetItems().at(0)->szName, "NewArea0000");
        EXPECT_STREQ(Doc().m_Troops.GetItems().at(0)->szName, "Troop0");
        EXPECT_STREQ(Doc().m_Paths.GetLines().at(0).szName, "Path0");
        EXPECT_EQ(Doc().m_Water.GetStrips().size(), 1u);
        EXPECT_EQ(Doc().m_Cells.GetCell(0, 0), CELL_BLOCKED);
        EXPECT_EQ(Doc().m_Cells.GetCell(100, 100), CELL_REGION);
        EXPECT_NE(Doc().m_Blend.GetMap().GetTexel(73, 73), 0u);
        EXPECT_EQ(Doc().m_Triggers.m_Triggers.size(), 1u);
        // A light that points 45 degrees downwards has y = -sin 45, about -0.707. The tolerance
        // leaves room for rounding.
        EXPECT_NEAR(Doc().m_Map.m_Light.m_ZVector.y, -0.707f, 0.01f);
        EXPECT_NEAR(Doc().m_Map.m_Env.Light.m_ZVector.y, -0.707f, 0.01f);   // in the game too
        // Opening alone must not count as a change, or closing would ask about a map nobody
        // touched.
        EXPECT_FALSE(Doc().IsModified());
        // The next ones do not take over numbers or names.
        Doc().CreateArea(1000, 1000, 3000, 4000);
        EXPECT_STREQ(Doc().m_Areas.GetItems().at(1)->szName, "NewArea0001");
    });
    // Removing the added area brings back the saved content, so the next save must give the very
    // bytes of the first one.
    program.Run([] { Doc().m_Areas.Select(Doc().m_Areas.GetItems().at(1).get()), Doc().DeleteSelectedArea(); });
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(ReadBytes(folder / "Stage.twmap"), bytes);
}

TEST_F(MapTool, TheListingOfTriggersNamesWhatTheyMean)
{
    Start("data\\map\\Greyford.twmap");   // and nobody looks at the triggers
    m_pProgram->ChooseFile((m_pProgram->GetFolder() + "\\maps\\Other.twmap").c_str());
    m_pProgram->Command(ID_FILE_SAVE_AS);
    const std::string text = ReadBytes(std::filesystem::path(ToLinuxPath((m_pProgram->GetFolder() + "\\maps\\Other.txt").c_str())));
    // The listing shows the name that a parameter stands for; the general word in brackets must be
    // gone.
    EXPECT_NE(text.find("[Vanguard]"), std::string::npos);
    EXPECT_EQ(text.find("[TroopID]"), std::string::npos);
}

TEST_F(MapTool, FilesThatFailAreNamedAndNothingIsLost)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const std::filesystem::path folder = ToLinuxPath((program.GetFolder() + "\\maps").c_str());
    program.Run([] { Doc().CreateArea(1000, 1000, 3000, 4000); });
    // The messages are fetched once and kept, since a second call would find none. The first must
    // name the file, and the single area made above must still be there, which shows that the
    // failed command left the open map alone. The ASSERT leaves only the lambda, not the test.
    const auto expectMap = [&](const char* szName) {
        const std::vector<CString> boxes = program.Boxes();
        ASSERT_FALSE(boxes.empty());
        EXPECT_NE(boxes[0].find(szName), CString::npos) << boxes[0];
        EXPECT_EQ(program.Run([] { return Doc().m_Areas.GetItems().size(); }), 1u);
    };

    std::ofstream(folder / "Broken.twmap") << "no map at all";
    // Without unsaved changes the open command asks nothing, so the first box is the one about the
    // broken file.
    program.Run([] { Doc().SetModifiedFlag(false); });
    program.ChooseFile((program.GetFolder() + "\\maps\\Broken.twmap").c_str());
    program.Command(ID_FILE_OPEN);
    expectMap("Broken.twmap");
    std::ofstream(folder / "Broken.ter") << "nor terrain";
    program.ChooseFile((program.GetFolder() + "\\maps\\Broken.ter").c_str());
    program.Command(ID_LOAD_TERRAIN);
    expectMap("Broken.ter");
    for (const bool bMap : {true, false}) {   // whole, but without any ground
        const CString strName = bMap ? "Empty.twmap" : "Empty.ter", strPath = program.GetFolder() + "\\maps\\" + strName;
        // A manager with nothing loaded writes a well-formed file without a height map. Reading it
        // succeeds, so the lack of ground has to be noticed separately.
        ASSERT_TRUE(TwSaveStream(strPath.c_str(), [=](CTwDataStream& stream) {
            TWFileManager empty;
            return bMap ? empty.WriteMap(stream) : empty.WriteTerrain(stream);
        }));
        program.ChooseFile(strPath.c_str());
        program.Command(bMap ? UINT(ID_FILE_OPEN) : UINT(ID_LOAD_TERRAIN));
        expectMap(strName.c_str());
    }

    // A folder stands where the file should be.
    std::filesystem::create_directories(folder / "Taken.twmap" / "inside");
    // Gives the document a change that could get lost: the failed save must leave the modified
    // flag set.
    program.Run(ChangeFog);
    program.ChooseFile((program.GetFolder() + "\\maps\\Taken.twmap").c_str());
    program.Command(ID_FILE_SAVE_AS);
    expectMap("Taken.twmap");
    EXPECT_TRUE(program.Run([] { return Doc().IsModified(); }));
}

TEST_F(MapTool, OnlyWhatASaveWouldChangeIsAskedAbout)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const auto isModified = [&] { return program.Run([] { return Doc().IsModified(); }); };
    // The state at the cleared flag counts as saved, and the edits that follow are measured
    // against it.
    program.Run([] {
        Doc().m_Water.AddPoint({1000, 0, 30000});
        Doc().m_Water.UpdateLastPoint({9000, 0, 30000});
        AddTroop("Bowmen");
        Manager().AddTrigger("First");
        Doc().SetModifiedFlag(false);
    });
    program.Command(ID_WATER_HEIGHT);
    program.Key(VK_RETURN);
    EXPECT_FALSE(isModified());
    // Renames the first troop, whatever its name is now, and reports the flag. Riders differs from
    // the saved state and sets it; going back to Bowmen clears it, so the flag follows the content
    // and not the number of edits.
    const auto rename = [&](const char* szName) {
        program.Run([=] { Doc().Rename(REFERENCE_TROOP, Doc().m_Troops.GetItems()[0]->szName, szName); });
        return isModified();
    };
    EXPECT_TRUE(rename("Riders"));
    EXPECT_FALSE(rename("Bowmen"));
    program.Command(ID_MODE_BLEND);
    ClickAt(20000, 20000);
    EXPECT_TRUE(isModified());
    program.Command(ID_EDIT_UNDO);
    EXPECT_FALSE(isModified());
    // The name is changed past the document, so the flag is raised by hand. It must stay up
    // because the trigger really differs from the saved one.
    program.Run([] {
        Manager().m_Triggers[0]->SetName("Second");
        Doc().SetModifiedFlag();
    });
    EXPECT_TRUE(isModified());

    program.Run([] { Doc().SetModifiedFlag(false); });
    program.ChooseFile((program.GetFolder() + "\\data\\map\\Greyford.twmap").c_str());
    program.Command(ID_FILE_OPEN);
    program.Command(ID_MODE_PROP);
    program.Run([] {
        const auto& props = Doc().m_Props.GetProps();
        // Takes a prop without a name, since triggers refer to props by name and deleting one in
        // use brings up a question. The result is dereferenced at once, so the opened map must
        // contain such a prop.
        Doc().m_Props.Select(std::find_if(props.begin(), props.end(), [](const auto& pProp) { return !*pProp->szName; })->get());
        Doc().DeleteSelectedProps();
    });
    EXPECT_TRUE(isModified());
    program.Command(ID_EDIT_UNDO);
    EXPECT_FALSE(isModified());
}

TEST_F(MapTool, TheSessionsEndAsksAboutTheMapAlsoBehindADialog)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Run([] { Doc().SetModifiedFlag(false); });
    program.Command(ID_HEIGHT_RATE);
    // The dialog runs its own message loop. Waiting for it makes sure that the questions below
    // come while the dialog is open.
    ASSERT_TRUE(program.WaitFor(IsModalLoop));
    EXPECT_TRUE(program.Run(MayEndSession));
    EXPECT_EQ(program.Boxes().size(), 0u);
    // Cancel must hold the session and No must let it end, with one question each time. The fog is
    // changed in each round so that there is something to ask about.
    for (const int nAnswer : {IDCANCEL, IDNO}) {
        program.Run(ChangeFog);
        program.Answer(nAnswer);
        EXPECT_EQ(program.Run(MayEndSession), nAnswer == IDNO);
        EXPECT_EQ(program.Boxes().size(), 1u);
    }
    // Closes the dialog and waits until its loop has ended, so the fixture can shut the program
    // down.
    program.Key(VK_ESCAPE);
    EXPECT_TRUE(program.WaitFor([] { return !IsModalLoop(); }));
}

TEST_F(MapTool, WhatAMapLacksIsListed)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const std::filesystem::path folder = ToLinuxPath(program.GetFolder().c_str());
    const CString strMap = program.GetFolder() + "\\maps\\Stage.twmap";
    program.Run([] { Doc().m_Map.SetLightMapTexture("Gone.dds"); });
    program.ChooseFile(strMap.c_str());
    program.Command(ID_FILE_SAVE_AS);
    std::filesystem::remove(folder / "maps/Stage.twtrg");
    program.Command(ID_FILE_NEW);
    program.Key(VK_RETURN);
    program.ChooseFile(strMap.c_str());
    program.Command(ID_FILE_OPEN);
    // Things that are not there go into the report file and not into a box. The texts searched for
    // end with the closing quote, so the path before the name does not matter.
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    const std::string report = ReadBytes(folder / "MaptoolErrorReport.txt");
    EXPECT_NE(report.find("Stage.twtrg'"), std::string::npos) << report;
    EXPECT_NE(report.find("Gone.dds'"), std::string::npos) << report;
    EXPECT_FALSE(program.Run([] { return Doc().m_Map.GetLightMapTexture(); }));

    // What was missing and came while the map was open is not replaced unasked.
    std::filesystem::copy_file(folder / "maps/Stage.twmap", folder / "maps/Other.twmap");
    program.ChooseFile((program.GetFolder() + "\\maps\\Other.twmap").c_str());
    program.Command(ID_FILE_OPEN);
    std::ofstream(folder / "maps/Other.twtrg") << "theirs";
    // Drops whatever opening reported, so the count below covers the save alone.
    program.Boxes();
    program.Answer(IDNO);
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(ReadBytes(folder / "maps/Other.twtrg"), "theirs");
}

TEST_F(MapTool, HeightsComeFromAPicture)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const CString strPicture = program.GetFolder() + "\\maps\\Land.tga";
    {
        constexpr char szHeader[18] = {0, 0, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 2, 0, 2, 0, 24, 0};   // 2 x 2 texels, the lower row first
        std::ofstream file(ToLinuxPath(strPicture.c_str()), std::ios::binary);
        file.write(szHeader, sizeof szHeader);
        for (const char nGrey : {10, 20, 30, 40})
            file << nGrey << nGrey << nGrey;
    }
    program.ChooseFile(strPicture.c_str());
    program.Command(ID_HEIGHT_LOAD);
    program.Top("Height Initialize");
    // The height of one grey step: grey 10 becomes 10 * 5 = 50 and grey 40 becomes 200.
    program.Type("5");
    program.Key(VK_RETURN);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    // The far places lie 1000 in from the edge. The width serves for z as well, so the map must be
    // square.
    const float fEnd = program.Run([] { return float(Doc().m_Map.m_Height.nCellsX) * MAP_CELL_SIZE; }) - 1000;
    // Texels follow each other along x, beginning with the row at low z. Grey 20 is therefore at
    // the far x (100), and 30 begins the row at the far z (150).
    const struct
    {
        float x, z, fHeight;
    } places[] = {{1000, 1000, 50}, {fEnd, 1000, 100}, {1000, fEnd, 150}, {fEnd, fEnd, 200}};
    for (const auto& place : places)
        EXPECT_EQ(HeightAt(place.x, place.z), place.fHeight) << place.x << ", " << place.z;
}

TEST_F(MapTool, ReportsNameWhatTheMapUses)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Command(ID_USED_SKIN_LIST);
    EXPECT_EQ(program.Boxes(), std::vector<CString>{"오브젝트들이 존재하지 않습니다."});
    program.Run([] {
        Doc().m_Props.SelectKind(1);
        Doc().m_Props.m_Placement.nCount = 2;
        Doc().m_Props.Place({20000, 0, 20000});
    });
    // Both reports go to the same path, so each is read before the next one replaces it.
    const auto report = [&](UINT nCommand) {
        program.ChooseFile((program.GetFolder() + "\\maps\\Report.txt").c_str());
        program.Command(nCommand);
        EXPECT_EQ(program.Boxes(), std::vector<CString>());
        return ReadBytes(ToLinuxPath((program.GetFolder() + "\\maps\\Report.txt").c_str()));
    };
    const std::string skins = report(ID_USED_SKIN_LIST);
    // Position 0 ties the heading to the very start of the file, with nothing in front of it.
    EXPECT_EQ(skins.find("** Used skin list **\r\n\r\nRockA.skin "), 0u) << skins;
    EXPECT_NE(skins.find(" 2\r\n"), std::string::npos) << skins;
    const std::string textures = report(ID_TEXTURE_LIST);
    EXPECT_NE(textures.find(".dds\r\n"), std::string::npos) << textures;
}

TEST_F(MapTool, ALightSetBringsItsGlowAndLeavesTheSky)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const auto getSky = [] { return CString(Doc().m_Map.GetSkySkin()); };
    const CString strSky = program.Run(getSky);
    // Two empty names would be equal as well, so the comparison after the import only means
    // something if the sky has a name.
    EXPECT_FALSE(strSky.empty());
    program.ChooseFile((program.GetFolder() + "\\data\\set\\Dusk.light").c_str());
    program.Command(ID_IMPORT_SET);
    EXPECT_EQ(program.Run(getSky), strSky);
    program.Run([] {
        const TWEnvironment& environment = Doc().m_Map.m_Env;
        EXPECT_GT(environment.fGlow, 0);
        // Glow and scene share the light, and the shares add up to 1: a glow of 0.25 leaves 0.75
        // for the scene.
        EXPECT_EQ(environment.fGlowIntensity, environment.fGlow);
        EXPECT_EQ(environment.fSceneIntensity, 1 - environment.fGlow);
    });
}

TEST_F(MapTool, TerrainMovesFromMapToMap)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        Doc().m_Painter.SelectBrush(3);
        Doc().m_Painter.RaiseLowerHeight(BrushWay(10, {100, 100}), true);
    });
    const float fHill = HeightAt(20000, 20000);
    EXPECT_GT(fHill, 50);
    const CString strTerrain = program.GetFolder() + "\\maps\\Hill.ter";
    program.ChooseFile(strTerrain.c_str());
    program.Command(ID_SAVE_TERRAIN);
    program.Run([] {
        // Flattens the ground once the hill is saved, so the height alone tells whether a later
        // load took place.
        Doc().m_Painter.ScaleHeights(0);
        Doc().CreateArea(1000, 1000, 3000, 4000);
        Doc().m_Props.SelectKind(1);
        strcpy(Doc().m_Props.Place({10000, 0, 10000}).at(0)->szName, "Gate");
        Manager().AddTrigger("Opening");
        AddAction(ACT_GATE_OPEN, {"Gate"});
        Doc().m_Map.SetTroopAIScript("Greyford.vxs");
        Doc().m_Map.SetTextTableName("Camp_KOR.txt");
        // A list of three entries is easy to recognise: a longer one after the load shows that the
        // paths were made anew for the loaded ground.
        Doc().m_Map.m_vecNavVertex.assign(3, -1);
    });
    EXPECT_EQ(HeightAt(20000, 20000), 0);
    // The two rounds below use the answers in this order. No keeps the flat ground at 0, and Yes
    // brings the saved hill back.
    program.Answer(IDNO);
    program.Answer(IDYES);
    for (const float fHeight : {0.0f, fHill}) {
        program.ChooseFile(strTerrain.c_str());
        program.Command(ID_LOAD_TERRAIN);
        // Loading terrain replaces the props, so Gate would go. The question lists the triggers
        // that use it by number and name.
        EXPECT_EQ(program.Boxes(), std::vector<CString>{"Do without Gate?\nThese triggers use it:\n0 - Opening"});
        EXPECT_EQ(HeightAt(20000, 20000), fHeight);
    }
    EXPECT_EQ(HeightAt(20000, 20000), fHill);
    program.Run([] {   // what is not terrain stays
        EXPECT_EQ(Doc().m_Areas.GetItems().size(), 1u);
        EXPECT_STREQ(Doc().m_Map.GetTroopAIScript(), "Greyford.vxs");
        EXPECT_STREQ(Doc().m_Map.GetTextTableName(), "Camp_KOR.txt");
        EXPECT_GT(Doc().m_Map.m_vecNavVertex.size(), 3u);   // troops march over this ground now

        Doc().m_Props.SelectKind(1);
        // Gate went with the terrain loaded above, so this is the only prop. That it is still
        // there after No shows that the load was refused.
        Doc().m_Props.Place({10000, 0, 10000});
    });
    program.ChooseFile(strTerrain.c_str());
    program.Answer(IDNO);
    program.Command(ID_LOAD_TERRAIN);
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(program.Run([] { return Doc().m_Props.GetProps().size(); }), 1u);
}

TEST_F(MapTool, MapsAndTerrainFilesOfOneNameHaveTheirOwnLayers)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const CString strFolder = program.GetFolder() + "\\maps\\";
    const auto paint = [&](int nTexel) {
        program.Run([=] {
            // The mark goes straight into the first texel, past the painter, so the flag is raised
            // by hand. It tells later which state of the layers a file holds.
            Doc().m_Blend.GetMap().m_Texels[0] = DWORD(nTexel);
            Doc().SetModifiedFlag();
        });
    };
    // Runs a command on a file and returns the mark that the document has afterwards. After a load
    // this shows whose layers were read.
    const auto choose = [&](const char* szFile, UINT nCommand) {
        program.ChooseFile((strFolder + szFile).c_str());
        program.Command(nCommand);
        return int(program.Run([] { return Doc().m_Blend.GetMap().m_Texels[0]; }));
    };
    paint(1);
    choose("Camp.twmap", ID_FILE_SAVE);
    choose("Camp.ter", ID_SAVE_TERRAIN);
    paint(2);
    program.Command(ID_FILE_SAVE);
    // The terrain was saved with 1, and the map was saved with 2 after that. Reading 2 here would
    // mean that both use one layers file.
    EXPECT_EQ(choose("Camp.ter", ID_LOAD_TERRAIN), 1);
    paint(3);
    choose("Camp.ter", ID_SAVE_TERRAIN);
    program.Run([] { Doc().SetModifiedFlag(false); });
    // The terrain has 3 by now, while the map must still bring its own 2.
    EXPECT_EQ(choose("Camp.twmap", ID_FILE_OPEN), 2);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());

    // The terrain was there first.
    choose("Hill.ter", ID_SAVE_TERRAIN);
    paint(4);
    // Without a queued answer the map must not appear beside the terrain of the same name. The
    // terrain's layers must still hold 2 and not the 4 just painted. With Yes the same save goes
    // through.
    choose("Hill.twmap", ID_FILE_SAVE_AS);
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_FALSE(std::filesystem::exists(ToLinuxPath((strFolder + "Hill.twmap").c_str())));
    EXPECT_EQ(choose("Hill.ter", ID_LOAD_TERRAIN), 2);
    program.Answer(IDYES);
    choose("Hill.twmap", ID_FILE_SAVE_AS);
    EXPECT_TRUE(std::filesystem::exists(ToLinuxPath((strFolder + "Hill.twmap").c_str())));
}

TEST_F(MapTool, MiniMapsMayBeLargerThanTheWindow)
{
    Start();
    const CString strPath = m_pProgram->GetFolder() + "\\maps\\Mini.bmp";
    m_pProgram->Run([] {
        Doc().m_Props.SelectKind(1);
        Doc().m_Props.Select(Doc().m_Props.Place({10000, 0, 10000}).at(0));
        const float fEdge = float(Doc().m_Map.m_Height.nCellsX) * MAP_CELL_SIZE;   // a river along the middle of the map
        Doc().m_Water.AddPoint({0, 0, fEdge / 2});
        Doc().m_Water.UpdateLastPoint({fEdge, 0, fEdge / 2});
    });
    const HWND hMain = m_pProgram->Main();
    m_pProgram->Run([=] { ::SetWindowPos(hMain, nullptr, 0, 0, 700, 900, SWP_NOMOVE | SWP_NOZORDER); });   // the view is now a tall one
    m_pProgram->ChooseFile(strPath.c_str());
    m_pProgram->Command(ID_MINIMAP);
    m_pProgram->Key(VK_DOWN);
    m_pProgram->Key(VK_DOWN);
    m_pProgram->Key(VK_RETURN);
    m_pProgram->Run([=] {
        CBitmap picture;
        ASSERT_TRUE(picture.LoadFile(strPath.c_str()));
        EXPECT_EQ(picture.GetSize().cx, 1024);
        EXPECT_TRUE(Doc().m_Props.GetSingle());   // still selected
        // Reads a pixel on the diagonal. The river crosses at half the depth of the map, so the
        // diagonal meets it at 512 of 1024, while 10 and 1010 lie near opposite corners.
        const auto color = [&](int n) { return picture.GetRow(n)[n]; };
        for (const int n : {10, 1010})   // meadow up to the edges
            EXPECT_GT(color(n) >> 8 & 0xFF, 20u) << n;
        EXPECT_GT(color(512) & 0xFF, (color(10) & 0xFF) + 30) << "no river";

        const std::string before = ReadBytes(strPath);
        Doc().m_Props.MovePreview({20000, 0, 20000});
        EXPECT_TRUE(Doc().m_Scene.CaptureMiniMap(1024, 1024, strPath.c_str()));
        // Compared inside EXPECT_TRUE, so that a failure does not print two whole pictures.
        EXPECT_TRUE(ReadBytes(strPath) == before) << "shows a prop that is not placed yet";
    });
}

TEST_F(MapTool, SmallMiniMapsShowTrees)
{
    Start();
    const CString strPath = m_pProgram->GetFolder() + "\\maps\\Mini.bmp";
    m_pProgram->Run([=] {
        constexpr int nOak = 3;
        const float fMiddle = float(Doc().m_Map.m_Height.nCellsX) * MAP_CELL_SIZE / 2;
        Doc().m_Props.SelectKind(nOak);
        ASSERT_EQ(Doc().m_Props.Place({fMiddle, 0, fMiddle}).size(), 1u);
        ASSERT_TRUE(Doc().m_Scene.CaptureMiniMap(256, 256, strPath.c_str()));
        CBitmap picture;
        ASSERT_TRUE(picture.LoadFile(strPath.c_str()));
        ASSERT_EQ(picture.GetSize().cx, 256);
        // Meadow is greener than red and leaves this at 0. A pixel 0x784628 has red 120 and green
        // 70, which counts as 50.
        int nReddest = 0;   // more than green
        // The tree stands in the middle of the map, at pixel 128 of 256. The range from 124 to 131
        // covers 8 x 8 pixels around it.
        for (int y = 124; y < 132; ++y)
            for (int x = 124; x < 132; ++x)
                nReddest = std::max(nReddest, int(picture.GetRow(y)[x] >> 16 & 0xFF) - int(picture.GetRow(y)[x] >> 8 & 0xFF));
        EXPECT_GT(nReddest, 30);
    });
}

TEST_F(MapTool, NoSaveLosesWork)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        Doc().m_Blend.GetMap().Create(16, 16);   // each save is made again and again
        Doc().m_Blend.CreateTexture();
    });
    program.ChooseFile((program.GetFolder() + "\\maps\\Stage.twmap").c_str());
    program.Command(ID_FILE_SAVE);
    int nChange = 0;
    const auto change = [&] {
        program.Run([&] {
            // Each round puts a new number into the map (fog), the layers (texel) and the triggers
            // with their listing (name), so an old state of any of the four files can be told from
            // the new one.
            ++nChange;
            Doc().m_Map.m_Env.fFogStart = float(nChange);
            Doc().m_Blend.GetMap().m_Texels[0] = DWORD(nChange);
            Doc().m_Triggers.Clear();
            Doc().m_Triggers.AddTrigger(std::to_string(nChange).c_str());
            Doc().SetModifiedFlag();
        });
    };
    ExpectWholeSaves(program, {"maps/Stage.twmap", "maps/Stage.dds", "maps/Stage.twtrg", "maps/Stage.txt"}, change,
                     [&] { program.Command(ID_FILE_SAVE); });
}

TEST_F(MapTool, MapsMayShareTheirFileOfPaths)
{
    // Written before the program starts, so the paths file is already there at the first save.
    // Finding it must not bring up a box.
    Write("maps/Camp.nav", "of Camp.v1");
    Start();
    const CString strMap = m_pProgram->GetFolder() + "\\maps\\Camp.v2.twmap";
    m_pProgram->ChooseFile(strMap.c_str());
    m_pProgram->Command(ID_FILE_SAVE_AS);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    EXPECT_TRUE(std::filesystem::exists(ToLinuxPath(strMap.c_str())));
}

TEST_F(MapTool, WhatCannotBeReadIsKept)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const std::filesystem::path folder = ToLinuxPath((program.GetFolder() + "\\maps").c_str());
    const CString strMap = program.GetFolder() + "\\maps\\Stage.twmap";
    program.Run([] {
        Doc().m_Props.SelectKind(1);
        // The kind is swapped after placing, so the document holds a prop whose number matches no
        // kind.
        Doc().m_Props.Place({20000, 0, 21000}).at(0)->nTypeID = 31999;   // no such kind
        Doc().m_Props.SelectKind(-1);
        Doc().m_Triggers.AddTrigger("First");
    });
    program.ChooseFile(strMap.c_str());
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    // Damages two companions after a good save, while the map file itself stays readable.
    for (const char* szFile : {"Stage.twtrg", "Stage.dds"})
        std::ofstream(folder / szFile) << "damaged";

    program.ChooseFile(strMap.c_str());
    program.Command(ID_FILE_OPEN);
    const std::string report = ReadBytes(folder.parent_path() / "MaptoolErrorReport.txt");
    for (const char* szPart : {"31999", "Stage.twtrg", "Stage.dds"})
        EXPECT_NE(report.find(szPart), std::string::npos) << szPart << "\n" << report;
    program.Boxes();
    program.Run([] {
        EXPECT_EQ(Doc().m_Props.GetProps().size(), 1u);
        ChangeFog();
    });
    program.Answer(IDNO);   // what is damaged stays as it is
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(ReadBytes(folder / "Stage.twtrg"), "damaged");
    // A refused save must keep the document marked as changed, or it could be closed without a
    // question.
    EXPECT_TRUE(program.Run([] { return Doc().IsModified(); }));
    program.Answer(IDYES);
    program.Command(ID_FILE_SAVE);
    EXPECT_NE(ReadBytes(folder / "Stage.twtrg"), "damaged");
    // Reads the file without the tool, to show that the prop of the unknown kind was written back
    // with its number and not dropped.
    TWFileManager map;
    ASSERT_TRUE(map.LoadMap(strMap.c_str()));
    ASSERT_EQ(map.m_vecProp.size(), 1u);
    EXPECT_EQ(map.m_vecProp[0].nTypeID, 31999);
}

TEST_F(MapTool, OpensMapsWithMorePropsThanTheEngineHolds)
{
    Start();
    const CString strMap = m_pProgram->GetFolder() + "\\maps\\Full.twmap";
    // Writes the file straight from a manager, past the tool. The tents all stand at one place,
    // because only their number matters.
    m_pProgram->Run([&] {
        TWMapProp tent;
        tent.nTypeID = 9;
        tent.x = tent.z = 2000;
        TWFileManager map;
        map.CreateHeightMap(40, 40);
        map.m_vecProp.assign(DEFAULT_TW_OBJECT_COUNT, tent);
        EXPECT_TRUE(TwSaveStream(strMap.c_str(), [&](CTwDataStream& stream) { return map.WriteMap(stream); }));
    });
    m_pProgram->ChooseFile(strMap.c_str());
    m_pProgram->Command(ID_FILE_OPEN);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);   // not all of them can be seen
    // The document keeps all props even if the engine cannot show them, so a later save would
    // still have them.
    EXPECT_EQ(m_pProgram->Run([] { return Doc().m_Props.GetProps().size(); }), size_t(DEFAULT_TW_OBJECT_COUNT));
}

TEST_F(MapTool, NamesTooLongForTheBlendTextureAreRefused)
{
    Start();
    const CString strMap = m_pProgram->GetFolder() + "\\maps\\" + CString(60, 'a') + ".twmap";
    m_pProgram->ChooseFile(strMap.c_str());
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    // _access gives 0 for a file that exists. When the name is refused, not even the map file may
    // be written.
    EXPECT_NE(_access(strMap.c_str(), 0), 0);
}

TEST_F(MapTool, OpeningAndClosingWritesNothing)
{
    std::filesystem::copy(std::filesystem::path(RUN_DIR) / "data/map", Linux("maps"), std::filesystem::copy_options::recursive);
    Launch("maps\\Greyford.twmap");
    ASSERT_NO_FATAL_FAILURE(WaitForWindow());
    ExpectNothingWritten(*m_pProgram, Drive("").c_str());
    // Ends the program without clearing the modified flag first, as Close would do. Close then
    // finds nothing left to end.
    m_pProgram.reset();
}

TEST_F(MapTool, PropsShowAsTheyAreNow)
{
    constexpr int nTent = 9;
    // Removes only the link and puts a real copy in its place. The test overwrites files in this
    // folder, and through the link that would change the data which the tests share.
    std::filesystem::remove(Linux("data/prop"));
    std::filesystem::copy(RUN_DIR "/data/prop", Linux("data/prop"));
    const auto getPath = [this](const char* szFile) { return m_pProgram->GetFolder() + '\\' + szFile; };
    const auto place = [this](float x) {
        // PlaceProps starts the placing, the click sets one tent, and Escape ends the placing
        // before the next command.
        m_pProgram->Run([] { Doc().FindView<CTWMapEditView>()->PlaceProps(nTent); });
        ClickAt(x, 20000);
        m_pProgram->Key(VK_ESCAPE);
    };
    Start();
    place(20000);
    m_pProgram->ChooseFile(getPath("maps\\Stage.twmap").c_str());
    m_pProgram->Command(ID_FILE_SAVE);
    // Brings the saved map from the running program's folder into the fixture's, so a program
    // started later can find it.
    for (const auto& file : std::filesystem::directory_iterator(ToLinuxPath(getPath("maps").c_str())))
        std::filesystem::copy(file.path(), Linux("maps"));

    // Changes what a tent looks like, by giving it the mesh of RockB, and what it covers, by
    // setting the footprint cells in the table to 1.
    const auto change = [&] {
        ::WriteBytes(getPath("data\\prop\\Tent.tm"), ::ReadBytes(getPath("data\\prop\\RockB.tm")));
        TWPropAttrFile cells;
        ASSERT_TRUE(cells.Read(getPath("data\\prop\\PropAttr.twattr").c_str()));
        for (TWPropAttrRecord& record : cells.m_vecRecord)
            std::fill(record.vecCell.begin(), record.vecCell.end(), BYTE(1));
        ASSERT_TRUE(cells.Write(getPath("data\\prop\\PropAttr.twattr").c_str()));
    };
    // Opens the map with its saved tent, places a second one at 24000 and returns the view's
    // colours together with the bytes of the map saved anew. The result thus covers both the look
    // and the saved data, for a loaded prop and for a fresh one.
    const auto open = [&] {
        m_pProgram->ChooseFile(getPath("maps\\Stage.twmap").c_str());
        m_pProgram->Command(ID_FILE_OPEN);
        place(24000);
        m_pProgram->ChooseFile(getPath("maps\\Other.twmap").c_str());
        m_pProgram->Command(ID_FILE_SAVE_AS);
        return GetColors(View()) + ::ReadBytes(getPath("maps\\Other.twmap"));
    };
    ExpectFilesAreReadAnew([this] { Start(); }, change, open);
}
