/*
 * Drives the running effect tool as a user would, with menu commands, clicks, drags and typed
 * keys, and checks that projects, exported effects, packages and particle files survive saving,
 * failing and reopening. A test first calls Start, with or without a project, then acts through
 * m_pProgram or Choose. Manager() and Kernel() hold the state that the tests share with the tool,
 * and they are reached inside lambdas given to Run. Messages of the tool are collected by Boxes,
 * so the order of acting and asking for them matters. Answers to questions and file dialogs are
 * given before the step that raises them.
 */
#include "EngineReport.h"
#include "FileDataStream.h"
#include "fixture.h"
#include "PaneLink.h"
#include "ParticleParams.h"
#include "StreamRecords.h"
#include "ToolFXParticleElement.h"
#include "messages.h"
#include "testing/savedfile.h"
#include "twparticle.h"
#include "wholesaves.h"
#include "twkernel.h"
#include "twfxloadobject.h"

// Follows one drag through the whole chain: the key in the live position table, the exported
// effect played by the engine alone, and the saved project opened again. The same isMoved check is
// used at all three places, so a value lost on the way shows where it went.
TEST_F(EffectTool, MovesAnElementByItsGizmoAndTheEngineFindsItThere)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), "fire/blaze.tpf 0/Position");
    const HWND hKeys = GetControl(ID_PANE_KEY_CONTROL, IDC_GRID);
    auto* pKeys = GetView<CGridScrollView>(hKeys);
    ASSERT_TRUE(pKeys);
    const POINT key = Middle(program.Run([=] { return pKeys->GetItemRect(0); }));
    program.Click(hKeys, key.x, key.y);

    // the red arrow, in the front view, which is not the active one
    if (program.Run([] { return Manager().GetScene()->IsMaximised(); }))
        program.Command(ID_VIEW_MAXIMIZE);
    const HWND hView = program.Child(program.Main(), IDC_MAIN_PANE);
    // Viewport 2 has a rectangle of its own only while no view fills the pane, which is why a
    // maximised scene is switched back first.
    const POINT centre = Middle(program.Run([] { return Manager().GetScene()->GetViewportRect(2); }));
    int x = 0;
    // The view may not be painted yet, so the search repeats until it succeeds or WaitFor gives
    // up. It goes from 80 pixels right of the centre inwards in steps of 3 and stops at the first
    // pixel that is nearly pure red. Because x is captured by reference, it keeps that place for
    // the drag below.
    EXPECT_TRUE(program.WaitFor([&] {
        const CDC dc(hView);
        for (x = centre.x + 80; x > centre.x; x -= 3) {
            const COLORREF nColor = dc.GetPixel(x, centre.y);
            if (GetRValue(nColor) > 200 && GetGValue(nColor) + GetBValue(nColor) < 50)
                return true;
        }
        return false;
    }));
    // The pointer travels 40 pixels to the right and 7 down. The red arrow may move the element
    // along its own axis only, so the key must become exactly (40, 0, 0) and the 7 pixels must
    // leave no trace in y or z.
    program.Drag(hView, {{x, centre.y}, {x + 10, centre.y + 7}, {x + 40, centre.y + 7}});
    const auto isMoved = [](const CTwFXTable& table) {
        const float* pPlace = table.GetKey(0)->GetData();
        return pPlace[0] == 40 && pPlace[1] == 0 && pPlace[2] == 0;
    };
    EXPECT_TRUE(program.Run([=] { return isMoved(Table(0, FX_TABLE_POSITION)); }));

    Choose(ID_FILE_SAVE_AS, GetPath("moved.fxw"));
    Choose(ID_EXPORT, GetPath("moved.tfx"));
    program.Command(ID_FILE_NEW);
    EXPECT_EQ(program.Run([] { return Manager().GetFirstEffectObject()->GetElementCount(); }), 0);
    // ID_FILE_NEW has emptied the tool, so what plays here comes from the exported file. The
    // current directory is set before the load because the effect's own files are looked for from
    // there. A failing ASSERT leaves just this lambda, and the test goes on behind it.
    program.Run([&] {
        CTwKernel& kernel = Kernel();
        kernel.SetCurrentDirectory(GetPath("").c_str());
        CTwFXTemplate effect;
        ASSERT_TRUE(effect.Load(GetPath("moved.tfx").c_str()));
        ASSERT_EQ(effect.GetElements().size(), 2u);
        EXPECT_TRUE(isMoved(*effect.GetElements()[0]->GetTable(FX_TABLE_POSITION)));
        CTwFXObject object;
        object.CreateElements(&effect);
        object.SetPlayState(FX_PLAY, 0);
        // Each round advances the engine by one frame and then updates the object. A particle
        // frame above 0 afterwards shows that the first element really got particles and that they
        // run.
        for (int i = 0; i < 3; ++i) {
            kernel.AdvanceFXFrame();
            object.UpdateLinks(0);
        }
        EXPECT_GT(kernel.GetParticleFrame(object.GetElement(0)->GetParticleIndex()), 0);
    });
    // Opening must bring back the moved key and must not itself count as a change, or the user
    // would be asked to save a project that was just opened.
    Choose(ID_FILE_OPEN, GetPath("moved.fxw"));
    EXPECT_TRUE(program.Run([=] { return isMoved(Table(0, FX_TABLE_POSITION)) && !Manager().IsModified(); }));
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

// A project that cannot be read or a target that cannot be written must give exactly one message
// with the full path, and the open project must stay as it was.
TEST_F(EffectTool, FilesThatFailAreNamedAndCostNothing)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    // Boxes hands over the messages gathered since the last call, so exactly one must have come
    // from the step just before. The line break after the path makes sure that the path is named
    // to its end, not just its beginning.
    const auto expectBox = [&](const CString& strPath) {
        const std::vector<CString> boxes = program.Boxes();
        ASSERT_EQ(boxes.size(), 1u);
        EXPECT_NE(boxes[0].find(strPath + "\n"), CString::npos) << ToUtf8(boxes[0]);
        EXPECT_EQ(program.Run([] { return Manager().GetFirstEffectObject()->GetElementCount(); }), 2);   // what was open stays
    };
    const std::string bytes = ReadBytes(GetPath("fire.fxw"));
    // 28 bytes reach just behind the version, a float at offset 24 (see ReadsOlderProjects), so
    // even the shortest cut still looks like a project. The lengths 28, 129, 230 and so on then
    // end at many different places in the data.
    for (size_t nLength = 28; nLength < bytes.size(); nLength += 101) {
        WriteBytes(GetPath("cut.fxw"), bytes.substr(0, nLength));
        Choose(ID_FILE_OPEN, GetPath("cut.fxw"));
        expectBox(GetPath("cut.fxw"));
    }
    std::filesystem::create_directory(ToLinuxPath(GetPath("folder.fxw").c_str()));
    // The folder "none" does not exist, so both writes must fail. The first pair is spelled out so
    // that the braces behind it can take its type.
    for (const auto& [nCommand, szFile] : {std::pair{UINT{ID_FILE_SAVE_AS}, "none\\new.fxw"}, {UINT{ID_EXPORT}, "none\\new.tfx"}}) {
        Choose(nCommand, GetPath(szFile));
        expectBox(GetPath(szFile));
    }
}

TEST_F(EffectTool, OpensAProjectWhoseBackgroundLiesInAFolderOfLongForeignName)
{
    Start("data\\FX\\fire.fxw");
    std::string folder = ToLinuxPath(GetPath("").c_str()) + '/';
    // 70 letters are 210 bytes in UTF-8, which a Linux file name can still hold (255), but 560
    // bytes in the path that the tool sees, far more than the 260 of MAX_PATH. A buffer of the
    // usual size anywhere between saving and loading would cut it.
    for (int i = 0; i < 70; ++i)
        folder += "\xE0\xB8\x81";   // a Thai letter, which takes 8 bytes in a path
    std::filesystem::create_directory(folder);
    // The mesh is copied with the files that belong to it, since a texture that is not found would
    // raise a message, and the test expects none.
    for (const std::string file : {"flag.skin", "flag.tm", "fxFlag.dds"})
        std::filesystem::copy_file(ToLinuxPath(GetPath(file.c_str()).c_str()), folder + '/' + file);
    m_pProgram->Run([&] {
        // The background is set and saved directly, but read back through the open command, so the
        // long path has to pass through the project file before it is compared.
        Manager().SetBackgroundMesh(ToDrivePath(folder + "/flag.skin"));
        EXPECT_TRUE(Manager().SaveProject(GetPath("far.fxw")));
    });
    Choose(ID_FILE_OPEN, GetPath("far.fxw"));
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    EXPECT_EQ(m_pProgram->Run([] { return Manager().GetBackgroundMesh(); }), ToDrivePath(folder + "/flag.skin"));
    EXPECT_FALSE(m_pProgram->Run([] { return Manager().IsModified(); }));
}

TEST_F(EffectTool, ABackgroundMayBeTypedWithSlashesAndIsNamedWhenItIsMissing)
{
    Start("data\\FX\\fire.fxw");
    // Does what the property grid does after an edit: it puts the text into the item and then
    // reports the change, on which the effect acts. The result tells whether a background object
    // exists afterwards.
    const auto type = [this](const char* szPath) {
        return m_pProgram->Run([=] {
            CToolFXObject& effect = *Manager().GetFirstEffectObject();
            constexpr int nBackgroundMesh = 3;
            effect.GetItem(0, nBackgroundMesh)->m_strValue = szPath;
            effect.PropertyChanged(0, nBackgroundMesh);
            return Manager().GetBackgroundObject() != -1;
        });
    };
    EXPECT_TRUE(type("data/FX/flag.skin"));
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    // A misspelt name must leave no background and be named in one message. An empty text also
    // leaves none, but that is a wish of the user and not a failure, so it must stay silent.
    EXPECT_FALSE(type("data/FX/flog.skin"));
    const std::vector<CString> boxes = m_pProgram->Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("flog.skin"), std::string::npos);
    EXPECT_FALSE(type(""));
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
}

TEST_F(EffectTool, TakesNoTextureWhoseNameParticlesWouldCut)
{
    constexpr WPARAM nChange = 4;
    Start("data\\FX\\fire.fxw");
    std::string file = ToLinuxPath(GetPath("").c_str()) + '/';
    // 33 letters make 264 bytes in the tool's spelling, and 268 with the extension, while the file
    // itself has a name of just 103 bytes and can be created without trouble.
    for (int i = 0; i < 33; ++i)
        file += "\xE0\xB8\x81";   // a Thai letter, which takes 8 bytes in a name
    std::filesystem::copy_file(ToLinuxPath(GetPath("dust.dds").c_str()), file + ".dds");
    ClickRow(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Particle/blaze.tpf");
    // Returns a copy of the name as a CString, so that the value from before can be compared with
    // the one after the refused choice.
    const auto getTexture = [] {
        const auto* pParticle = dynamic_cast<CToolFXParticleElement*>(Manager().FindListEntry("blaze.tpf"));
        return CString(pParticle->GetGroup()->GetEmitterTexture(0));
    };
    const CString strBefore = m_pProgram->Run(getTexture);
    m_pProgram->Command(ID_WINDOW_GENERATOR);
    ClickRow(m_pProgram->Child(m_pProgram->Child(m_pProgram->Main(), IDC_GENERATOR_PANE), IDC_TREE), "blaze.tpf/Object 00");
    // The file must be chosen before the command is sent, because the dialog opens while the
    // command is still being handled.
    m_pProgram->ChooseFile(ToDrivePath(file + ".dds").c_str());
    m_pProgram->Run([] { Manager().SendToGenerator(WM_COMMAND, nChange); });
    const std::vector<CString> boxes = m_pProgram->Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("so long a name"), CString::npos) << boxes[0];
    EXPECT_EQ(m_pProgram->Run(getTexture), strBefore);
    m_pProgram->Answer(IDNO);   // to saving, at the end
}

/// The game would refuse the whole effect.
TEST_F(EffectTool, ExportsNoEffectWithAFileNameThatItCannotHold)
{
    Start("data\\FX\\fire.fxw");
    const std::string folder = ToLinuxPath(GetPath("").c_str()) + '/';
    // With ".tpf", 63 letters take 508 bytes and 64 take 516, so the limit lies between the two.
    // The short name has to come first: its export succeeds and leaves the far.tfx that the
    // refused export of the second round must not damage.
    for (const int nLetters : {63, 64}) {
        std::string file = folder;
        for (int i = 0; i < nLetters; ++i)
            file += "\xE0\xB8\x81";   // a Thai letter, which takes 8 bytes in a name
        file += ".tpf";
        std::filesystem::copy_file(folder + "blaze.tpf", file);
        // Changing the file does not change the entry's name, so the second round finds the same
        // entry again as "blaze.tpf".
        m_pProgram->Run([&] { EXPECT_TRUE(Manager().ChangeFile(*Manager().FindListEntry("blaze.tpf"), ToDrivePath(file))); });
        Choose(ID_EXPORT, GetPath("far.tfx"));
        const std::vector<CString> boxes = m_pProgram->Boxes();
        // Braces of a list initialiser cannot stand here, hence the two typed numbers: no message
        // for 63 letters, one for 64.
        ASSERT_EQ(boxes.size(), nLetters == 63 ? 0u : 1u);
        EXPECT_TRUE(boxes.empty() || boxes[0].find("so long a name") != CString::npos);
        m_pProgram->Run([&] {   // what was exported before stays
            Kernel().SetCurrentDirectory(GetPath("").c_str());
            EXPECT_TRUE(CTwFXTemplate().Load(GetPath("far.tfx").c_str()));
        });
    }
}

TEST_F(EffectTool, AnEntryKeepsItsFileWhenTheNewOneCannotBeRead)
{
    Start("data\\FX\\fire.fxw");
    m_pProgram->Run([this] {
        CToolFXElement& entry = *Manager().FindListEntry("blaze.tpf");
        // The first file does not exist, and the second exists but holds no particles. In both
        // cases ChangeFile must return false, name the file in its error, keep the old path and
        // leave the element in the effect with its instance alive.
        for (const char* szFile : {"none.tpf", "flag.skin"}) {
            EXPECT_FALSE(Manager().ChangeFile(entry, GetPath(szFile)));
            EXPECT_NE(Manager().GetError().find(szFile), CString::npos);
            EXPECT_EQ(entry.m_strFilePath, GetPath("blaze.tpf"));
            EXPECT_TRUE(Manager().GetFirstEffectObject()->GetToolElement(0)->HasInstance());
        }
    });
}

/// The game would refuse the whole effect.
TEST_F(EffectTool, ExportsNoEffectWithoutItsParticles)
{
    // The tool starts without a project so that the particle file can be removed before anything
    // has read it.
    Start();
    const std::string before = ReadBytes(GetPath("fire.tfx"));
    std::filesystem::remove(ToLinuxPath(GetPath("blaze.tpf").c_str()));
    Choose(ID_FILE_OPEN, GetPath("fire.fxw"));
    // Takes away what opening had to say about the removed file, so that the one message counted
    // below belongs to the export.
    m_pProgram->Boxes();
    Choose(ID_EXPORT, GetPath("fire.tfx"));
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    // The comparison stands inside EXPECT_TRUE so that a failure does not print the binary
    // contents of both files.
    EXPECT_TRUE(ReadBytes(GetPath("fire.tfx")) == before);
}

TEST_F(EffectTool, NamesTheTexturesThatItsParticlesAndModelsMiss)
{
    Start();
    // The first texture stays deleted during the second round. Still one message is expected
    // there, so a project must report what its own elements need and nothing left over from the
    // project before.
    for (const auto& [szTexture, szProject] : {std::pair{"blazeFlame.dds", "fire.fxw"}, {"fxFlag.dds", "flag.fxw"}}) {
        std::filesystem::remove(ToLinuxPath(GetPath(szTexture).c_str()));
        Choose(ID_FILE_OPEN, GetPath(szProject));
        const std::vector<CString> boxes = m_pProgram->Boxes();
        ASSERT_EQ(boxes.size(), 1u) << szProject;
        EXPECT_NE(boxes[0].find(szTexture), CString::npos) << ToUtf8(boxes[0]);
    }
}

// Builds a project in which nearly everything that can be set differs from its neighbours, then
// hands the saved bytes to ExpectSavedFileOpens together with the path of a stored file. The
// values must therefore come out the same in each run, and changing one of them changes the files
// that are written.
TEST_F(EffectTool, OpensWhatWasSavedBefore)
{
    Start();
    GuiProgram& program = *m_pProgram;
    program.Run([this] {
        CFXToolManager& manager = Manager();
        manager.SetShowGrid(false);
        manager.SetBackgroundColour(0xFF102030);
        FXSceneSettings settings;
        settings.nActive = 1;
        settings.Views[VIEWPORT_COUNT - 1].Camera = CTwCross();   // drawing corrects cameras that are not straight
        for (int i = 0; i < VIEWPORT_COUNT; ++i) {
            for (int nDrawn = 0; nDrawn < 2; ++nDrawn)
                settings.Views[i].Camera.Orthonormalize();   // and the signs of their zeros: a view may be drawn by now or not
            // Each view gets six numbers of its own, so fields that are swapped on saving or
            // loading are noticed: view 2 has its position at (21, 22, 23) and its pivot at (24,
            // 25, 26). The position is set after the camera was straightened, so it goes into the
            // settings exactly as written.
            settings.Views[i].Camera.SetPosition(10.0f * i + 1, 10.0f * i + 2, 10.0f * i + 3);
            settings.Views[i].vPivot = {10.0f * i + 4, 10.0f * i + 5, 10.0f * i + 6};
        }
        manager.GetScene()->SetSettings(settings);
        const struct
        {
            int nType;
            const char *szName, *szFile;
        } entries[] = {
            {FX_ELEMENT_MESH, "Flag", "flag.skin"}, {FX_ELEMENT_PARTICLE, "불꽃", "blaze.tpf"}, {FX_ELEMENT_POINT_LIGHT, "Lamp", ""}};
        // The three kinds of entry cover a mesh, particles with a name outside ASCII, and a light
        // without a file. Icon and colours are derived from the type, so they differ between the
        // entries.
        for (const auto& [nType, szName, szFile] : entries) {
            std::unique_ptr<CToolFXElement> pEntry = CreateFXElement(nType, false);
            pEntry->m_strName = szName;
            pEntry->m_strFilePath = *szFile ? GetPath(szFile) : CString();
            pEntry->m_cIcon = char('A' + nType);
            pEntry->m_nTextColor = 0x010203 * (nType + 1);
            pEntry->m_nBackColor = 0x102030 * (nType + 1);
            // The list takes ownership of the entry. The pointer that AddListEntry returns goes to
            // the workspace pane, which makes an element of the effect from it.
            SendToPane(ID_PANE_WORKSPACE, WM_FX_CREATE_ELEMENT, reinterpret_cast<WPARAM>(manager.AddListEntry(std::move(pEntry))));
        }
        CToolFXObject& effect = *manager.GetFirstEffectObject();
        for (int i = 0; i < effect.GetElementCount(); ++i) {
            CToolFXElement& element = *effect.GetToolElement(i);
            element.m_nRow = i + 3;
            element.SetFrames(i + 10, 10 * i + 50);
            for (int nTable = 0; nTable < FX_TABLE_COUNT; ++nTable) {
                // Dividing by 64 gives fractions that a float holds exactly, so the bytes do not
                // depend on rounding: table 3 of element 2 gets 23/64 = 0.359375. The tables are
                // cleared before the two keys are added, so no default key remains among them.
                const float f = float(10 * i + nTable) / 64;
                element.GetTable(nTable)->Clear();
                element.GetTable(nTable)->AddKey(std::make_unique<CTwFXTableValue>(nTable, 0.0f, f, f + 1, f + 2));
                element.GetTable(nTable)->AddKey(std::make_unique<CTwFXTableValue>(nTable, 1.0f, f + 3, f + 4, f + 5));
            }
            // The whole list is offered to each page. FindItem returns -1 for a property that the
            // page does not have, and that property is then skipped.
            constexpr std::pair<int, float> values[] = {
                {FXPROPERTY_BLEND_OPERATION, 1}, {FXPROPERTY_SOURCE_BLEND, 2}, {FXPROPERTY_DEST_BLEND, 3}, {FXPROPERTY_DEPTH, 0},
                {FXPROPERTY_LOOP_RATIO, 2.5f},   {FXPROPERTY_FACING_AXIS, 5},  {FXPROPERTY_FIXED_AXIS, 4}, {FXPROPERTY_SEMANTIC, 2},
                {FXPROPERTY_TABLE_TYPE, 2},      {FXPROPERTY_ITERATE, 1},      {FXPROPERTY_LOOP, 0},       {FXPROPERTY_STOP, 0},
                {FXPROPERTY_ATTENUATION, 345},   {FXPROPERTY_INTERPOLATION, 1}};
            for (int nPage = 0; nPage < element.GetPageCount(); ++nPage)
                for (const auto& [nProperty, fValue] : values)
                    if (const int nItem = element.GetPage(nPage)->FindItem(nProperty); nItem != -1) {
                        // The value is stored in all three forms, so the item finds it whatever
                        // its kind: 2.5 becomes 2, 2.5 and true, and 0 becomes 0, 0 and false.
                        // PropertyChanged then carries it into the element, which would otherwise
                        // keep its old setting.
                        CFXPropertyItem& item = *element.GetItem(nPage, nItem);
                        item.m_nValue = int(fValue);
                        item.m_fValue = fValue;
                        item.m_bValue = fValue != 0;
                        element.PropertyChanged(nPage, nItem);
                    }
        }
    });
    // Takes the manager's method as a parameter, so that export, project and package go through
    // the same steps. The result is the content of the file just written.
    const auto save = [&](bool (CFXToolManager::*pfnSave)(const CString&)) {
        const CString strPath = GetPath("now");
        EXPECT_TRUE(program.Run([&] { return (Manager().*pfnSave)(strPath); }));
        return ReadBytes(strPath);
    };
    const auto load = [&](bool (CFXToolManager::*pfnLoad)(const CString&), const std::string& saved) {
        const CString strPath = GetPath("before");
        WriteBytes(strPath, saved);
        EXPECT_TRUE(program.Run([&] { return (Manager().*pfnLoad)(strPath); }));
    };
    // Both must be saved before the first load below replaces the project that was built above.
    const std::string effect = save(&CFXToolManager::Export), package = save(&CFXToolManager::SavePackage);
    ExpectSavedFileOpens("engine/EffectFiles/tests/saved/all.tfx", effect,
                         [](const std::string& saved) { return saved; });   // not read here
    // A stored project must not only open, it must also export to the same effect as the one built
    // here. The bytes that are returned are those of the loaded project saved again.
    ExpectSavedFileOpens("tools/QMFXTool/tests/saved/all.fxw", save(&CFXToolManager::SaveProject), [&](const std::string& saved) {
        load(&CFXToolManager::LoadProject, saved);
        EXPECT_TRUE(save(&CFXToolManager::Export) == effect);
        return save(&CFXToolManager::SaveProject);
    });
    ExpectSavedFileOpens("tools/QMFXTool/tests/saved/list.package", package, [&](const std::string& saved) {
        // Loading a package adds to the list what it does not have yet. Without the reset, the
        // entries built above would still be there and could hide that the package brought
        // nothing.
        program.Run([] { Manager().Reset(true); });
        load(&CFXToolManager::LoadPackage, saved);
        return save(&CFXToolManager::SavePackage);
    });
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

/// Older files lack what later versions added; read and saved again, they have it.
TEST_F(EffectTool, ReadsOlderProjects)
{
    Start();
    // The size of the scene settings is measured by writing default ones to memory, so the offset
    // below follows when their format grows.
    CMemFile scene;
    CFileDataStream stream(&scene);
    FXSceneSettings().Write(stream);
    constexpr int nVersion = 24;
    // The settings begin 8 bytes behind the start of the version, and the background colour
    // follows them.
    const size_t nColor = nVersion + 8 + scene.GetData().size();   // here and behind it stands what counts
    const struct
    {
        const char* szFile;
        float fVersion;
        // nTail bytes are taken from the end of the file and nMiddle bytes from the place of the
        // colour. The first project loses its last 4 bytes, the second loses 8 in the middle.
        size_t nTail, nMiddle;   // bytes that it lacks
    } projects[] = {{"flag.fxw", 1.7f, 4, 0}, {"fire.fxw", 1.0f, 0, 8}};
    for (const auto& project : projects) {
        Choose(ID_FILE_OPEN, GetPath(project.szFile));
        m_pProgram->Run([] { Manager().SetBackgroundColour(0xFF000000); });   // as when a file has none
        m_pProgram->Command(ID_FILE_SAVE);
        const std::string present = ReadBytes(GetPath(project.szFile));
        // The older file is made from one that the tool has just saved: cut the tail, write the
        // old version number over the new one, and remove the middle part. With nMiddle at 0 the
        // erase does nothing.
        std::string older = present.substr(0, present.size() - project.nTail);
        memcpy(&older[nVersion], &project.fVersion, sizeof(float));
        older.erase(nColor, project.nMiddle);
        WriteBytes(GetPath("older.fxw"), older);
        Choose(ID_FILE_OPEN, GetPath("older.fxw"));
        m_pProgram->Command(ID_FILE_SAVE);
        // The comparison starts at the colour, so the version and the scene settings before it
        // play no part. From there on, the file must be the same as if nothing had been taken out.
        EXPECT_EQ(ReadBytes(GetPath("older.fxw")).substr(nColor), present.substr(nColor)) << project.fVersion;
    }
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
}

TEST_F(EffectTool, TheLightThatAListGetsHasANameOfItsOwn)
{
    Start("data\\FX\\fire.fxw");
    m_pProgram->Run([this] {
        const CToolFXElement* pLight = Manager().FindListEntry("Point Light");
        // The elements made from the light have to go before the list entry, as they point to it
        // through m_pSource.
        SendToPane(ID_PANE_WORKSPACE, WM_FX_REMOVE_ELEMENTS, reinterpret_cast<WPARAM>(pLight));   // which it would leave without a source
        Manager().RemoveListEntry(pLight);
        // The particles take a name that a new light might well be given. After loading, the list
        // has a light again, and it must bear another name while the element still belongs to the
        // particles.
        Manager().FindListEntry("blaze.tpf")->m_strName = "Light";
        EXPECT_TRUE(Manager().SaveProject(GetPath("dark.fxw")) && Manager().LoadProject(GetPath("dark.fxw")));
        ASSERT_EQ(Manager().GetListCount(), 2);
        const CToolFXElement &fire = *Manager().GetListEntry(0), &light = *Manager().GetListEntry(1);
        EXPECT_EQ(light.GetType(), FX_ELEMENT_POINT_LIGHT);
        EXPECT_NE(light.m_strName, fire.m_strName);
        EXPECT_EQ(Manager().GetFirstEffectObject()->GetToolElement(0)->m_pSource, &fire);
    });
}

TEST_F(EffectTool, FindsItsFilesAfterAnotherFolderWasUsed)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    const CString strOther = program.GetFolder() + "\\Other\\";
    std::filesystem::create_directory(ToLinuxPath(strOther.c_str()));
    // 100 bytes are too few for a project, so opening fails, but the tool has by then been in the
    // other folder. What follows must not look there for the files of the open project.
    WriteBytes(strOther + "cut.fxw", ReadBytes(GetPath("fire.fxw")).substr(0, 100));
    Choose(ID_FILE_OPEN, strOther + "cut.fxw");
    EXPECT_EQ(program.Boxes().size(), 1u);
    program.Run([&] {
        EXPECT_TRUE(Manager().SavePackage(strOther + "list.fpp"));
        EXPECT_TRUE(Manager().LoadPackage(strOther + "list.fpp"));   // nothing new in it
        EXPECT_EQ(Manager().GetListCount(), 2);
        Manager().GetFirstEffectObject()->SetTotalFrames(20000);
    });
    const std::vector<CString> boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("blaze.tpf"), CString::npos);   // which the package will miss there
    // Saved beside its particles again, the project must find blaze.tpf for the preview and when
    // it is opened. The length of 20000 frames must come back unchanged and without a message.
    Choose(ID_FILE_SAVE_AS, GetPath("long.fxw"));
    ClickRow(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Particle/blaze.tpf");
    EXPECT_TRUE(program.Run([] { return Manager().FindListEntry("blaze.tpf")->GetParticleIndex() != -1; }));
    Choose(ID_FILE_OPEN, GetPath("long.fxw"));
    EXPECT_EQ(program.Run([] { return Manager().GetFirstEffectObject()->GetTotalFrames(); }), 20000u);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

TEST_F(EffectTool, APackageTellsWhichPicturesOthersKeepAway)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    const CString strOther = program.GetFolder() + "\\Other\\";
    std::filesystem::create_directory(ToLinuxPath(strOther.c_str()));
    // The other folder gets particles that use blazeFlame.dds and a picture of that name with
    // different contents. The open project already uses its own blazeFlame.dds, so the package's
    // picture cannot be shown, and the tool has to say so.
    WriteBytes(strOther + "flare.tpf", ReadBytes(GetPath("blaze.tpf")));
    WriteBytes(strOther + "blazeFlame.dds", ReadBytes(GetPath("dust.dds")));
    program.Run([&] {
        CMemFile file;
        CFileDataStream stream(&file);
        std::unique_ptr<CToolFXElement> pFlare = CreateFXElement(FX_ELEMENT_PARTICLE, false);
        pFlare->m_strName = pFlare->m_strFilePath = "flare.tpf";
        // Writes the package by hand: the number 1 and then a single entry. The entry has no
        // folder in its path, so its file must be found beside the package and not beside the
        // project.
        WriteRaw(stream, 1);
        pFlare->SaveProject(stream);
        WriteBytes(strOther + "list.fpp", std::string(file.GetData().begin(), file.GetData().end()));
    });
    program.ChooseFile((strOther + "list.fpp").c_str());
    program.Run([hTree = GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE)] { SendMessage(GetParent(hTree), WM_COMMAND, ID_LOAD_PACKAGE, 0); });
    EXPECT_TRUE(program.Run([] { return Manager().FindListEntry("flare.tpf")->GetParticleIndex() != -1; }));
    const std::vector<CString> boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("Other\\blazeFlame.dds"), CString::npos) << ToUtf8(boxes[0]);
}

TEST_F(EffectTool, ProjectAndParticlesAreSavedAsOne)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Choose(ID_FILE_OPEN, GetPath("fire.fxw"));
    ClickRow(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Particle/blaze.tpf");
    int nChange = 0;
    // Changes both files at once, and differently with each call, because the counter goes into
    // the colour of the project and into the gravity of the first emitter. The emitter is set
    // behind the generator's back, so the generator must be told that its particles are modified,
    // or saving would leave blaze.tpf alone.
    const auto change = [&] {
        program.Run([&] {
            Manager().SetBackgroundColour(++nChange);
            auto* pGroup = static_cast<CToolFXParticleElement*>(Manager().FindListEntry("blaze.tpf"))->GetGroup();
            PARTICLE_EMITTER_DATA data;
            pGroup->GetEmitter(0)->GetParam(&data);
            data.fGravity = float(nChange);
            pGroup->GetEmitter(0)->SetParam(&data);
            Manager().SendToGenerator(WM_FX_MARK_MODIFIED);
        });
    };
    ExpectWholeSaves(program, {"data/FX/fire.fxw", "data/FX/blaze.tpf"}, change, [&] { program.Command(ID_FILE_SAVE); });
}

TEST_F(EffectTool, ParticlesThatAnotherProgramSavedAreReplacedOnlyAfterAQuestion)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Choose(ID_FILE_OPEN, GetPath("fire.fxw"));
    ClickRow(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Particle/blaze.tpf");
    const std::string other = ReadBytes(GetPath("smoke.tpf"));
    // The file is replaced after the generator has read it, as if another program had saved it
    // meanwhile.
    WriteBytes(GetPath("blaze.tpf"), other);
    program.Run([] {
        Manager().SendToGenerator(WM_FX_MARK_MODIFIED);
        Manager().SetBackgroundColour(7);
    });
    // No must come before Yes. After No the file still has the foreign contents and the particles
    // are still unsaved, so the next save asks again. After Yes the file is replaced, and there
    // would be nothing left to ask.
    for (const int nAnswer : {IDNO, IDYES}) {
        program.Answer(nAnswer);
        program.Command(ID_FILE_SAVE);
        EXPECT_EQ(program.Boxes().size(), 1u);
        EXPECT_FALSE(program.Run([] { return Manager().IsModified(); }));   // the project is saved
        EXPECT_EQ(ReadBytes(GetPath("blaze.tpf")) == other, nAnswer == IDNO);
    }
}

TEST_F(EffectTool, NothingIsLostByAWrongAnswer)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Choose(ID_FILE_OPEN, GetPath("fire.fxw"));
    const HWND hList = GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), hMain = program.Main();
    ClickRow(hList, "Particle/blaze.tpf");
    program.Run([] { Manager().SendToGenerator(WM_FX_MARK_MODIFIED); });
    program.Answer(IDCANCEL);
    // The message is posted, so Run returns at once and does not wait for the question that
    // closing raises.
    program.Run([=] { PostMessage(hMain, WM_CLOSE, 0, 0); });
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_TRUE(program.Run([=] { return IsWindow(hMain); }));

    // what was changed stays in the generator when it is neither saved nor given up, or cannot be saved
    program.Answer(IDCANCEL);
    ClickRow(hList, "Point Light/Point Light");
    EXPECT_EQ(program.Boxes().size(), 1u);
    // With the file read-only, the answer Yes leads to a save that fails. That makes two messages,
    // the question and the failure, and the selection must stay on blaze.tpf.
    SetFileAttributesA(GetPath("blaze.tpf").c_str(), FILE_ATTRIBUTE_READONLY);
    program.Answer(IDYES);
    ClickRow(hList, "Point Light/Point Light");
    EXPECT_EQ(program.Boxes().size(), 2u);
    CString strName;
    program.Run([&] { SendToPane(ID_PANE_PARTICLE_LIST, WM_FX_GET_LIST_SELECTION, reinterpret_cast<WPARAM>(&strName)); });
    EXPECT_EQ(strName, "blaze.tpf");
    SetFileAttributesA(GetPath("blaze.tpf").c_str(), FILE_ATTRIBUTE_NORMAL);
    // Now that the file can be written, saving clears what was pending, so the one message
    // expected below comes from the file that is no project.
    program.Command(ID_FILE_SAVE);

    // a file that is no project cannot cost one
    const std::string project = ReadBytes(GetPath("fire.fxw"));
    Choose(ID_FILE_OPEN, GetPath("dust.dds"));
    EXPECT_EQ(program.Boxes().size(), 1u);
    program.Command(ID_FILE_SAVE);   // the dialog for a name is cancelled
    EXPECT_EQ(ReadBytes(GetPath("fire.fxw")), project);
}

TEST_F(EffectTool, ANameThatIsBeingTypedCountsInCommandsAndAtTheEnd)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Choose(ID_FILE_OPEN, GetPath("fire.fxw"));
    const HWND hMain = program.Main();
    ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), "fire/blaze.tpf 0");
    // VK_F1 + 1 is F2, which opens the name for editing, and Ctrl+A selects the old text so that
    // typing replaces it. Enter is not pressed: the edit is still open when the next command
    // arrives.
    const auto rename = [&](const char* szName) {
        program.Key(VK_F1 + 1);
        program.Key('A', MK_CONTROL);
        program.Type(szName);
    };
    rename("Glow");
    program.Command(ID_FILE_SAVE);
    EXPECT_NE(ReadBytes(GetPath("fire.fxw")).find("Glow"), std::string::npos);
    rename("Coal");
    program.Answer(IDCANCEL);
    // The question can appear only if the half-typed name has been taken over as a change, because
    // the project was saved just before. Cancelling it keeps the project open, and the save below
    // makes it clean again for the last name.
    program.DropFiles(hMain, {GetPath("flag.fxw")});
    EXPECT_EQ(program.Boxes().size(), 1u);
    program.Command(ID_FILE_SAVE);
    rename("Ember");
    program.Answer(IDCANCEL);
    program.Run([=] { PostMessage(hMain, WM_CLOSE, 0, 0); });
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_TRUE(program.Run([=] { return IsWindow(hMain); }));
}

TEST_F(EffectTool, OpeningAndClosingChangesNoFile)
{
    Start("data\\FX\\fire.fxw");
    // The click brings the particles into the generator, so the check covers them as well as the
    // project.
    ExpectFolderStays([this] { ClickRow(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Particle/blaze.tpf"); });
}

TEST_F(EffectTool, WhatAnElementTakesItGivesBack)
{
    // Walks through all items of all elements of the first effect. UpdateProperty comes before the
    // visitor, so the item holds what the element has now and not what was last typed into it.
    const auto visit = [](const auto& visitor) {
        for (int i = 0; i < Manager().GetFirstEffectObject()->GetElementCount(); ++i) {
            CFXPropertyHost& host = *Manager().GetFirstEffectObject()->GetToolElement(i);
            for (int nPage = 0; nPage < host.GetPageCount(); ++nPage)
                for (int nItem = 0; nItem < host.GetPage(nPage)->GetItemCount(); ++nItem) {
                    host.UpdateProperty(nPage, nItem);
                    visitor(host, nPage, nItem, *host.GetPage(nPage)->GetItem(nItem));
                }
        }
    };
    Start();
    for (const char* szFile : {"fire.fxw", "flag.fxw"})
        for (const int nValue : {2000000000, -2000000000}) {
            Choose(ID_FILE_OPEN, GetPath(szFile));
            std::vector<CString> shown, again;
            m_pProgram->Run([&] {
                visit([&](CFXPropertyHost& host, int nPage, int nItem, CFXPropertyItem& item) {
                    if (!item.m_bEditable || (item.m_nKind != FXITEM_NUMBER && item.m_nKind != FXITEM_FLOAT))
                        return;
                    item.m_nValue = nValue;
                    item.m_fValue = float(nValue);
                    host.PropertyChanged(nPage, nItem);
                });
                // The shown values are collected in a second walk, after all changes are done,
                // because a later change may alter an item that was visited earlier.
                visit([&](CFXPropertyHost&, int, int, const CFXPropertyItem& item) {
                    shown.push_back(item.m_strName + ' ' + item.GetText());
                });
            });
            // The dot in the name must not pass for an extension: the tool has to add its own,
            // which gives v1.2.fxw.
            Choose(ID_FILE_SAVE_AS, GetPath("v1.2"));
            Choose(ID_FILE_OPEN, GetPath("v1.2.fxw"));
            m_pProgram->Run([&] {
                visit([&](CFXPropertyHost&, int, int, const CFXPropertyItem& item) {
                    again.push_back(item.m_strName + ' ' + item.GetText());
                });
            });
            EXPECT_EQ(again, shown) << szFile << nValue;
        }
}

TEST_F(EffectTool, ShowsFilesAsTheyAreNow)
{
    // Writes the contents of other files over the mesh and the particles while the names stay the
    // same, so a copy kept under the old name would be shown wrongly.
    const auto change = [this] {
        for (const auto& [szOld, szNew] : {std::pair("flag.tm", "METEOR_MDL0.tm"), {"blaze.tpf", "smoke.tpf"}})
            WriteBytes(GetPath(szOld), ReadBytes(GetPath(szNew)));
    };
    // Reduces what the tool has loaded to a text that can be compared: the height of the mesh box,
    // the total of the particle group and its first texture. These do not depend on chance. A mesh
    // without a box adds nothing to the text.
    const auto open = [this] {
        Choose(ID_FILE_OPEN, GetPath("flag.fxw"));
        const std::string seen = m_pProgram->Run([] {
            const int nObject = Manager().GetFirstEffectObject()->GetToolElement(0)->GetObjectIndex();
            const auto* pBox = reinterpret_cast<const AABB*>(Kernel().SendObjectMessage(nObject, OBJMSG_GET_MESH_BOX));
            return pBox ? std::to_string(pBox->vMax.y) + ' ' : std::string();
        });
        Choose(ID_FILE_OPEN, GetPath("fire.fxw"));   // whose particles fly at random
        EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
        return seen + m_pProgram->Run([] {
            const CTwParticleGroup& group = *static_cast<CToolFXParticleElement*>(Manager().FindListEntry("blaze.tpf"))->GetGroup();
            return std::to_string(group.GetTotal()) + ' ' + group.GetEmitterTexture(0);
        });
    };
    ExpectFilesAreReadAnew(
        [this] {
            Stop();
            Start();
        },
        change, open);
}

TEST_F(EffectTool, ParticlesGoToTheFileThatWasChosen)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Choose(ID_FILE_OPEN, GetPath("fire.fxw"));
    const HWND hList = GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE);
    const CString strOther = program.GetFolder() + "\\Other\\";
    std::filesystem::create_directory(ToLinuxPath(strOther.c_str()));
    // Opens the row's context menu with the right button. nEntry is the number of times Down is
    // pressed before Enter, so 1 is the first entry and 0 would choose none.
    const auto chooseInMenu = [&](const char* szRow, int nEntry) {
        const POINT row = ClickRow(hList, szRow);
        program.Press(hList, row.x, row.y, MK_RBUTTON);
        program.Release(hList, row.x, row.y, MK_RBUTTON);
        for (int i = 0; i < nEntry; ++i)
            program.Key(VK_DOWN);
        program.Key(VK_RETURN);
    };
    const auto create = [&](const char* szPath) {
        chooseInMenu("Particle", 2);
        program.Type("spark");
        program.Key(VK_TAB);
        program.Type(szPath);
        program.Key(VK_RETURN);
    };
    // Looks the entry up each time, because "spark" is removed and created again during the test
    // and an older pointer would no longer be valid.
    const auto getGroup = [] { return static_cast<CToolFXParticleElement*>(Manager().FindListEntry("spark"))->GetGroup(); };
    // Adds one emitter, shows the entry to the generator, marks it modified and saves. Each call
    // therefore makes the particle file longer, and the sizes below tell which file was written.
    const auto addObject = [&] {
        program.Run([&] {
            const PARTICLE_EMITTER_DATA data = GetNewEmitterData();
            getGroup()->AddEmitter(&data);
            Manager().SendToGenerator(WM_FX_EDIT_PARTICLE, reinterpret_cast<WPARAM>(Manager().FindListEntry("spark")));
            Manager().SendToGenerator(WM_FX_MARK_MODIFIED);
        });
        program.Command(ID_FILE_SAVE);
    };
    create((strOther + "spark").c_str());   // the wrong folder
    const std::string empty = ReadBytes(strOther + "spark.tpf");
    ASSERT_FALSE(empty.empty());
    ClickRow(hList, "Particle/spark");
    program.Answer(IDYES);
    program.Run([=] { SendMessage(GetParent(hList), WM_COMMAND, ID_REMOVE, 0); });
    EXPECT_EQ(program.Boxes().size(), 1u);
    // The new entry has the same name as the removed one, but another file. Saving must write the
    // one beside the project and leave the file in the other folder as it was when first created.
    create("spark");   // beside the project
    addObject();
    const std::string saved = ReadBytes(GetPath("spark.tpf"));
    EXPECT_GT(saved.size(), empty.size());
    EXPECT_EQ(ReadBytes(strOther + "spark.tpf"), empty);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());

    // the project moves, and its files are copied as the tool says
    Choose(ID_FILE_SAVE_AS, strOther + "fire.fxw");
    EXPECT_EQ(program.Boxes().size(), 1u);
    WriteBytes(strOther + "spark.tpf", saved);
    // The project now lives in the other folder, so the second emitter must go to the copy there.
    // The file in the old folder keeps its single emitter, which the count further down relies on.
    addObject();
    EXPECT_EQ(ReadBytes(GetPath("spark.tpf")), saved);
    EXPECT_GT(ReadBytes(strOther + "spark.tpf").size(), saved.size());

    // another file of that name
    program.Run([&] {
        // Without an entry, this message takes the particles out of the generator before their
        // file is changed. The file chosen next has one emitter and the one before had two, so a
        // count of 1 proves that it was really read.
        Manager().SendToGenerator(WM_FX_EDIT_PARTICLE);
        EXPECT_TRUE(Manager().ChangeFile(*Manager().FindListEntry("spark"), GetPath("spark.tpf")));
    });
    EXPECT_EQ(program.Run([=] { return getGroup()->GetEmitterCount(); }), 1);
    // a second texture of a name that is in use
    WriteBytes(strOther + "blazeFlame.dds", ReadBytes(GetPath("dust.dds")));
    program.Run([&] {
        getGroup()->SetEmitterTexture(0, (strOther + "blazeFlame.dds").c_str());
        EXPECT_NE(ReportOtherFiles().find("Other\\blazeFlame.dds"), CString::npos);
    });
}

TEST_F(EffectTool, ElementsLieOverEachOtherInTheirOrder)
{
    Start("data\\FX\\burst.fxw");
    m_pProgram->Run([] {
        CToolFXObject& effect = *Manager().GetFirstEffectObject();
        const auto add = [] {
            SendToPane(ID_PANE_WORKSPACE, WM_FX_CREATE_ELEMENT, reinterpret_cast<WPARAM>(Manager().FindListEntry("burst.tpf")));
        };
        // burst.fxw comes with one element, and this makes a second one from the same particles.
        add();
        ASSERT_EQ(effect.GetElementCount(), 2);
        const auto expectOrder = [&](const char* szWhat) {   // the particles that were made last lie in front
            // m_nBorn grows with each particle object that is made, so comparing it tells which of
            // the two lies in front.
            const auto getBorn = [&](int n) { return Kernel().GetParticleObject(effect.GetToolElement(n)->GetParticleIndex())->m_nBorn; };
            EXPECT_LT(getBorn(0), getBorn(1)) << szWhat;
        };
        EXPECT_TRUE(Manager().MoveElement(effect.GetToolElement(0), false));
        expectOrder("moved");
        CToolFXElement& first = *effect.GetToolElement(0);
        // Reports a change of the loop setting without altering it. That may make the particles of
        // the first element anew, and they must not end up in front of those of the second.
        for (int nPage = 0; nPage < first.GetPageCount(); ++nPage)
            if (const int nLoop = first.GetPage(nPage)->FindItem(FXPROPERTY_LOOP); nLoop != -1)
                first.PropertyChanged(nPage, nLoop);
        expectOrder("another setting");

        while (effect.GetElementCount() < 310)   // more than half of what the engine can play
            add();
        // The move makes particles anew for elements that already have some. If the old ones were
        // kept until the new ones exist, 620 would be needed at once, and the last elements would
        // be left with an index of -1.
        EXPECT_TRUE(Manager().MoveElement(effect.GetToolElement(0), false));
        EXPECT_NE(effect.GetToolElement(309)->GetParticleIndex(), -1);
    });
}

TEST_F(EffectTool, EffectsOfOneProjectKeepTheirOwnLengths)
{
    Start("data\\FX\\Effects.fxw");
    GuiProgram& program = *m_pProgram;
    const auto getEffect = [](const char* szName) { return dynamic_cast<CToolFXObject*>(Manager().FindHost(szName)); };
    const auto getEnd = [=] { return int(getEffect("fire")->GetToolElement(0)->GetEndFrame()); };
    program.Run([=] {
        CToolFXElement& fire = *getEffect("fire")->GetToolElement(0);   // longer than the first effect
        // An end within the effect is taken as typed, while 700 is cut to 600, the length of this
        // element's own effect. The shorter first effect must have no say in it.
        for (const auto& [nTyped, nEnd] : {std::pair(580, 580), {700, 600}, {590, 590}}) {
            fire.ChangeEndFrame(nTyped);
            EXPECT_EQ(getEnd(), nEnd);
        }
        CToolFXObject& ring = *getEffect("ring");
        CFXPropertyItem& item = *ring.GetItem(0, 0);
        for (const int nFrames : {100, 110}) {
            item.m_nValue = nFrames;
            ring.PropertyChanged(0, 0);
            EXPECT_EQ(int(ring.GetTotalFrames()), nFrames);
        }
        // Frame 400 lies inside fire, but behind the end of ring at 110. When play resumes there,
        // fire must go on and ring must stay stopped.
        Manager().GoToFrame(400);
        Manager().PaintStep();
        Manager().TogglePlay();
        EXPECT_EQ(getEffect("fire")->GetPlayState(), FX_RESUME);
        EXPECT_EQ(ring.GetPlayState(), FX_STOP);
    });
    const HWND hGrid = GetControl(ID_PANE_FRAME_CONTROL, IDC_GRID);
    // Finds the bar by the element's name, since its row depends on the other effects in the grid.
    // When there is none, the empty rectangle makes the drag below miss and the check of the end
    // frame fail.
    const auto getBar = [=, pGrid = GetView<CGridScrollView>(hGrid)] {
        for (int i = 0; i < pGrid->GetItemCount(); ++i)
            if (pGrid->GetItem(i)->m_strLabel == getEffect("fire")->GetToolElement(0)->m_strName)
                return pGrid->GetItemRect(i);
        return RECT{};
    };
    const RECT bar = program.Run(getBar);
    const int y = (bar.top + bar.bottom) / 2;
    // Pulls the bar 55 pixels to the right. Its end must pass 590, the last value typed above,
    // although the first effect is shorter than that.
    program.Drag(hGrid, {{300, y}, {315, y}, {355, y}});
    EXPECT_GT(program.Run(getEnd), 590);
    program.Run([=] {   // keys for which the first effect has no frames
        CToolFXElement& fire = *getEffect("fire")->GetToolElement(0);
        // The x of each key equals its time, so the table is a straight line on which time t gives
        // the value t. This makes it easy to tell below whether a paste has cut the keys or
        // squeezed them.
        for (const float fTime : {80.0f, 400.0f})
            fire.GetTable(FX_TABLE_POSITION)->AddKey(std::make_unique<CTwFXTableValue>(FX_VALUE_POSITION, fTime, fTime, 0.0f, 0.0f));
        fire.OnKeysChanged();
    });
    for (const int nEntry : {2, 3}) {   // Copy Element, Paste Element: into the first effect
        program.Press(hGrid, 300, y, MK_RBUTTON);
        program.Release(hGrid, 300, y, MK_RBUTTON);
        for (int i = 0; i < nEntry; ++i)
            program.Key(VK_DOWN);
        program.Key(VK_RETURN);
    }
    program.Run([=] {
        CToolFXObject& first = *Manager().GetFirstEffectObject();
        const CToolFXElement& pasted = *first.GetToolElement(first.GetElementCount() - 1);
        // The pasted element must end with the shorter effect, and its last key must lie on its
        // last frame. Reading t at time t shows that the keys were cut at the end, with a value
        // between the neighbours there, and not pressed together.
        EXPECT_EQ(pasted.GetEndFrame(), first.GetTotalFrames());
        EXPECT_EQ(pasted.GetLastKeyFrame(), pasted.GetLength() - 1);
        for (const float fTime : {40.0f, 200.0f, float(pasted.GetLastKeyFrame())})
            EXPECT_NEAR(*pasted.GetTable(FX_TABLE_POSITION)->Evaluate(fTime, TwFXLinearVector), fTime, 0.01f);
        EXPECT_EQ(first.GetElementCount(), 2);
    });
    EXPECT_EQ(program.Boxes(), std::vector<CString>());

    // an effect file holds one effect
    const std::string effect = ReadBytes(GetPath("fire.tfx"));
    // With several effects open, the export must be refused with one message, and the file that is
    // already there must keep its bytes.
    Choose(ID_EXPORT, GetPath("fire.tfx"));
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_TRUE(ReadBytes(GetPath("fire.tfx")) == effect);

    // a project may also have none
    const CString strEmpty = GetPath("empty.fxw");
    program.Run([&] {
        // The first effect is asked for anew in each round, as the one before is gone by then. The
        // empty project must be saved and loaded like any other.
        while (Manager().GetObjectCount())
            Manager().RemoveEffectObject(Manager().GetFirstEffectObject());
        EXPECT_TRUE(Manager().SaveProject(strEmpty));
        EXPECT_TRUE(Manager().LoadProject(strEmpty));
    });
    // Selecting particles, double-clicking where a bar used to be and stopping must all work with
    // no effect to act on, and none of them may create one.
    ClickRow(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Particle/smoke.tpf");
    program.DoubleClick(hGrid, 300, y);
    program.Command(ID_PLAY_STOP);
    EXPECT_EQ(program.Run([] { return Manager().GetObjectCount(); }), 0);
}
