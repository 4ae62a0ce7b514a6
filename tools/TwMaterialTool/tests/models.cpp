/*
 * Opens models, skins, animations and physics files in the running tool and checks what is drawn,
 * what the property grid and tree offer, and which bytes end up on disk. A typical test starts the
 * tool, opens the soldier, changes something through the user interface or directly in Info() and
 * Bridge(), saves, and compares the file with the bytes read before. SetParameter() and SetAlpha()
 * are used without or together with SetModified(), depending on whether the tool should think
 * there is something to save. Boxes() takes the messages away as it returns them, so its place
 * between two steps decides which of them are counted.
 */
#include "fixture.h"
#include "twaniobject.h"
#include "twcamera.h"
#include "twfilestream.h"
#include "twfxricheditview.h"
#include "twkernel.h"
#include "twmaterialtoolview.h"
#include "twobjectmessages.h"
#include "twpropertycontrol.h"
#include "twskinfile.h"
#include "twsubmeshview.h"
#include "wholesaves.h"
#include <cmath>

constexpr const char* SOLDIER = "char\\Soldier\\Spearman1.skin";

class Models : public MaterialTool
{
protected:
    /// Types a value into the line of that caption, as it stands in the property grid.
    void EditProperty(const char* szCaption, const char* szValue)
    {
        CXTPPropertyGrid& grid = CTwPropertyControl::GetInstance()->GetGrid();
        // The grid has lines only for what is shown, so a part has to be selected first. A caption
        // that is not found gives an empty rectangle, and the check below then reports it instead
        // of clicking at a wrong place.
        const RECT value = m_pProgram->Run([&] {
            const CXTPPropertyGridItem* pItem = grid.FindItem(szCaption);
            return pItem ? pItem->GetValueRect() : RECT{0, 0, 0, 0};
        });
        ASSERT_GT(value.right, value.left) << szCaption;
        m_pProgram->Click(grid.m_hWnd, value.left + 40, (value.top + value.bottom) / 2);
        m_pProgram->Type(szValue);
        // Return ends the editing of the line and hands the value over.
        m_pProgram->Key(VK_RETURN);
    }

    void SelectSubMesh()
    {
        // The tree is the first child window of the pane, and its root item stands for the first
        // part of the model. A model must be open, or there is no item to click.
        const HWND hTree = m_pProgram->Run([this] { return ::GetWindow(m_pProgram->Pane(ID_PANE_SUBMESH), GW_CHILD); });
        const RECT row = m_pProgram->Run([=] { return GetTreeItemRect(hTree, GetTreeNextItem(hTree, nullptr, TVGN_ROOT), true); });
        m_pProgram->Click(hTree, row.left + 5, row.top + 5);
    }

    // Refers to the box that the kernel itself holds, so tests can write to it as well as read it.
    // Call it inside Run(), and after a change UpdateBounds() or SaveBox(), depending on what
    // should follow from it.
    static AABB& GetBox() { return *reinterpret_cast<AABB*>(Kernel().SendObjectMessage(Bridge().GetModelObject(), OBJMSG_GET_MESH_BOX)); }

    CUSTOM_PARAMETER_INFO GetParameter(const char* szName)
    {
        // Returns a copy that stays valid after Run(). A name that the effect does not have makes
        // at() throw rather than give a wrong value.
        return m_pProgram->Run([=] { return Info().GetSubMesh(0).Parameters.at(Info().FindParameter(0, szName)); });
    }
};

TEST_F(Models, AreShownPaintedAndSaved)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const HWND hView = program.Run([] { return CMainFrame::GetActive3DView()->m_hWnd; });
    const RECT client = program.Run([=] {
        RECT rect;
        GetClientRect(hView, &rect);
        return rect;
    });
    const POINT middle = {client.right / 2, client.bottom / 2};
    constexpr COLORREF nGround = RGB(100, 100, 100);
    // The empty ground must have been drawn first, or a later difference in colour would not prove
    // that the model appeared.
    EXPECT_TRUE(program.WaitFor([&] { return program.Pixel(hView, middle.x, middle.y) == nGround; }));
    program.DropFiles(hView, {GetPath(SOLDIER), GetPath("prop\\Crate_BR.tm")});   // only one at a time
    EXPECT_EQ(program.Run([] { return Info().GetSubMeshCount(); }), 0);
    const auto floatTree = [&](bool bFloat) {
        program.Run([=] { CMainFrame::Get()->GetPaneManager()->FindPane(ID_PANE_SUBMESH)->Float(bFloat); });
    };
    floatTree(true);   // takes files as the view does
    program.DropFiles(program.Pane(ID_PANE_SUBMESH), {GetPath(SOLDIER)});
    floatTree(false);
    EXPECT_TRUE(program.WaitFor([&] { return program.Pixel(hView, middle.x, middle.y) != nGround; }));
    // Near the right edge the ground is still seen, so the middle changed because of the model and
    // not because the whole view did.
    EXPECT_EQ(program.Pixel(hView, client.right - 5, middle.y), nGround);

    // Taken before the edit: the new diffuse colour has no green, so the same pixel must get less
    // of it.
    const int nGreen = GetGValue(program.Pixel(hView, middle.x, middle.y));
    SelectSubMesh();
    EditProperty("MaterialDiffuse", "255,0,51");
    EditProperty("Two Side Enable", "True");
    EXPECT_TRUE(program.WaitFor([&] { return GetGValue(program.Pixel(hView, middle.x, middle.y)) < nGreen; }));
    program.Command(ID_FILE_SAVE);

    // The file is read here with the skin class and not through the tool, so this tells what was
    // written, whatever the tool still has in memory.
    TwSkinFile skin;
    CTwFileStream stream(GetPath(SOLDIER).c_str());
    ASSERT_TRUE(skin.Read(&stream));
    ASSERT_EQ(skin.SubMeshes.size(), 1u);
    EXPECT_EQ(skin.MeshFile, "Spearman.tm");
    EXPECT_EQ(skin.SubMeshes[0].Textures, std::vector<std::string>{"Spearman.dds"});
    EXPECT_TRUE(skin.SubMeshes[0].bTwoSided);

    // Empties the tool before the skin is opened again, so the values below can come from the file
    // alone.
    program.Command(ID_FILE_NEW);
    EXPECT_EQ(program.Run([] { return Info().GetSubMeshCount(); }), 0);
    Open(GetPath(SOLDIER));
    const CUSTOM_PARAMETER_INFO diffuse = GetParameter("MaterialDiffuse");
    EXPECT_FLOAT_EQ(diffuse.fValue[0], 1);
    EXPECT_FLOAT_EQ(diffuse.fValue[1], 0);
    // The typed 51 is a byte value: 51 / 255 = 0.2. The fourth value was not typed and is still 1.
    EXPECT_FLOAT_EQ(diffuse.fValue[2], 0.2f);
    EXPECT_FLOAT_EQ(diffuse.fValue[3], 1);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

TEST_F(Models, OfferWhatTheirEffectShowsAndLoseNoLeavesNearBy)
{
    Start();
    Open(GetPath("prop\\Crate_BR.tm"));
    SelectSubMesh();
    const auto offers = [](const char* szEffect) {
        EXPECT_EQ(Info().SetFx(0, (Bridge().GetFxFolder() + szEffect).c_str()), 0);
        // The grid is filled again after the effect has changed, as its lines depend on what that
        // effect shows.
        CTwPropertyControl::GetInstance()->ShowSubMesh(0);
        std::string offered;
        // The order of this list is the order in the result, whatever order the grid has. Four
        // captions are looked for, so other lines of an effect do not matter here.
        for (const char* szValue : {"MaterialAmbient", "MaterialDiffuse", "WaterSpeed", "uvanimation_scale"})
            if (CTwPropertyControl::GetInstance()->GetGrid().FindItem(szValue))
                offered += std::string(szValue) + ' ';
        return offered;
    };
    m_pProgram->Run([&] {
        EXPECT_EQ(offers("Water.fx"), "WaterSpeed ");
        EXPECT_EQ(offers("Sky.fx"), "");
        EXPECT_EQ(offers("FxMesh.fx"), "MaterialAmbient uvanimation_scale ");
        EXPECT_EQ(offers("Diffuse.fx"), "MaterialAmbient MaterialDiffuse ");
        EXPECT_EQ(offers("Foliage.fx"), "MaterialAmbient MaterialDiffuse ");
    });
    const HWND hView = m_pProgram->Run([] { return CMainFrame::GetActive3DView()->m_hWnd; });
    RECT client;
    GetClientRect(hView, &client);
    // Foliage.fx was set last and is still in use, so this waits until the leaves cover the ground
    // in the middle of the view.
    EXPECT_TRUE(m_pProgram->WaitFor([&] { return m_pProgram->Pixel(hView, client.right / 2, client.bottom / 2) != RGB(100, 100, 100); }));
    m_pProgram->Answer(IDNO);   // to saving, at the end
}

TEST_F(Models, TurnWithTheMouse)
{
    Start();
    Open(GetPath(SOLDIER));
    const HWND hView = m_pProgram->Run([] { return CMainFrame::GetActive3DView()->m_hWnd; });
    const auto getMatrix = [] {
        // Brings the matrix up to date with the angles that the mouse has changed, before it is
        // read.
        Bridge().UpdateModelTransform();
        return *reinterpret_cast<const D3DXMATRIX*>(Kernel().SendObjectMessage(Bridge().GetModelObject(), OBJMSG_GET_MATRIX_BUFFER));
    };
    // Ten pixels turn the model by ten degrees, and pi / 18 is ten degrees. Its cosine is about
    // 0.985, far enough from 1 for the tolerance of 0.001 to tell them apart.
    const float fTenDegrees = std::cos(D3DX_PI / 18);
    const struct
    {
        POINT move;
        UINT nFlags;
        // The cases build on each other. The model starts turned by 180 degrees, cosine -1; the
        // first drag adds ten degrees and the second takes them back. The third tilts it, and the
        // tilt is still there in the fourth, which must leave the model alone.
        float fYaw, fPitch;   // cosines afterwards
    } cases[] = {
        {{10, 2}, MK_LBUTTON, -fTenDegrees, 1},   // mainly sideways
        {{-10, 0}, MK_LBUTTON, -1, 1},
        {{1, 10}, MK_LBUTTON, -1, fTenDegrees},
        {{10, 10}, MK_LBUTTON | MK_CONTROL, -1, fTenDegrees},   // turns the light
    };
    for (const auto& c : cases) {
        m_pProgram->Drag(hView, {{100, 100}, {100 + c.move.x, 100 + c.move.y}}, c.nFlags);
        const D3DXMATRIX matrix = m_pProgram->Run(getMatrix);
        EXPECT_NEAR(matrix._11, c.fYaw, 1e-3f) << c.move.x << ", " << c.move.y;
        EXPECT_NEAR(matrix._22, c.fPitch, 1e-3f) << c.move.x << ", " << c.move.y;
    }
}

TEST_F(Models, StayWhenAFileCannotBeRead)
{
    Start();
    Open(GetPath(SOLDIER));
    const std::string skinBytes = ReadBytes(GetPath(SOLDIER)), ani = ReadBytes(GetPath("char\\Soldier\\Soldier.ta"));
    const std::string meshBytes = ReadBytes(GetPath("char\\Soldier\\Spear.tm"));
    std::string old = skinBytes, changed = skinBytes, lost = skinBytes;
    old[7] = 2;                             // version 0x1002
    changed[7] = 5;                         // 0x1005
    // The name keeps its length, so the rest of the skin is read as before and just the mesh
    // cannot be found.
    lost[lost.find("Spearman.tm")] = 'X';   // a mesh that there is not
    const struct
    {
        const char* szFile;
        std::string strBytes;
    } cases[] = {
        {"char\\Soldier\\Cut.skin", skinBytes.substr(0, skinBytes.size() / 2)},
        {"char\\Soldier\\Old.skin", old},
        {"char\\Soldier\\New.skin", changed},
        {"char\\Soldier\\Lost.skin", lost},
        {"char\\Soldier\\Cut.tm", meshBytes.substr(0, meshBytes.size() / 2)},
        {"char\\Soldier\\Cut.ta", ani.substr(0, ani.size() / 2)},
        {"char\\Soldier\\Empty.tm", ""},
        {"char\\Soldier\\Model.xyz", "text"},
    };
    // One message has to name the file, and the soldier with his single part must still be there.
    // The files differ in where reading fails: in the middle, at the version, at a mesh that is
    // named, at once, or at the kind of file.
    for (const auto& c : cases) {
        WriteBytes(GetPath(c.szFile), c.strBytes);
        Open(GetPath(c.szFile));
        const std::vector<CString> boxes = m_pProgram->Boxes();
        ASSERT_EQ(boxes.size(), 1u) << c.szFile;
        EXPECT_NE(boxes[0].find(c.szFile), CString::npos) << ToUtf8(boxes[0]);
        EXPECT_EQ(m_pProgram->Run([] { return Info().GetSubMeshCount(); }), 1) << c.szFile;
    }
    for (const char* szNone : {"char\\Soldier\\None.skin", "char\\Soldier\\None.tm", "char\\Soldier\\None.ta"}) {
        Open(GetPath(szNone));
        const std::vector<CString> boxes = m_pProgram->Boxes();
        ASSERT_EQ(boxes.size(), 1u) << szNone;
        EXPECT_NE(boxes[0].find("No such file"), CString::npos) << ToUtf8(boxes[0]);
    }
    m_pProgram->Command(ID_FILE_SAVE);   // the skin that was opened last is still the one to be saved
    // Saving gives the same bytes, so none of the failed attempts has changed the model or the
    // path it is saved to. The damaged skin, tried first, is left as it was too.
    EXPECT_EQ(ReadBytes(GetPath(SOLDIER)), skinBytes);
    EXPECT_EQ(ReadBytes(GetPath(cases[0].szFile)), cases[0].strBytes);

    // Now the file under the model's own path is different from the model in memory. Saving must
    // ask before it replaces that file, and No has to keep it.
    WriteBytes(GetPath(SOLDIER), lost);   // somebody else's, which is opened in vain
    Open(GetPath(SOLDIER));
    // Takes away the message about the failed opening, so that the one counted below is the
    // question of the save.
    m_pProgram->Boxes();
    SelectSubMesh();
    EditProperty("Alpha", "0.5");
    m_pProgram->Answer(IDNO);
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    EXPECT_EQ(ReadBytes(GetPath(SOLDIER)), lost);
    m_pProgram->Answer(IDNO);   // at the end, whether to save
}

TEST_F(Models, AskForANameWhenTheirSkinIsNotWhole)
{
    Start();
    // The tool uses Windows paths, the standard library here those of Linux, hence the conversion.
    // The effect goes before the skin is opened, so the skin names one that is not there.
    std::filesystem::remove(ToLinuxPath(GetPath("Material\\Diffuse.fx").c_str()));
    const std::string skin = ReadBytes(GetPath(SOLDIER));
    Open(GetPath(SOLDIER));
    const std::vector<CString> boxes = m_pProgram->Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("Diffuse.fx"), CString::npos) << ToUtf8(boxes[0]);
    m_pProgram->Command(ID_FILE_SAVE);   // the dialog for a name is cancelled
    EXPECT_EQ(ReadBytes(GetPath(SOLDIER)), skin);
}

TEST_F(Models, TellWhatIsMissing)
{
    Start();
    GuiProgram& program = *m_pProgram;
    std::filesystem::remove(ToLinuxPath(GetPath("char\\Soldier\\Spearman.dds").c_str()));
    const std::string skin = ReadBytes(GetPath(SOLDIER));
    Open(GetPath(SOLDIER));
    const std::vector<CString> boxes = program.Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("Spearman.dds"), CString::npos) << ToUtf8(boxes[0]);
    program.Command(ID_FILE_SAVE);
    // The name of the missing file must be written again, or a save would cut the model off from a
    // texture that may come back.
    EXPECT_EQ(ReadBytes(GetPath(SOLDIER)), skin);   // the texture keeps its place
    // Reloading the effect sets its samplers up anew, and the name without a file has to survive
    // that as well.
    program.Run([] { Info().ReloadFx("Diffuse.fx"); });
    program.Command(ID_FILE_SAVE);
    EXPECT_EQ(ReadBytes(GetPath(SOLDIER)), skin);
    // Trying the textures again must tell once more that this one is missing.
    program.Command(ID_RELOAD_TEXTURES);
    EXPECT_EQ(program.Boxes().size(), 1u);

    // Returns how many messages the opening gave: 0 means that the file was accepted.
    const auto openSimul = [&](const char* szFile) {
        program.ChooseFile(GetPath(szFile).c_str());
        program.Command(ID_OPEN_SIMUL);
        return program.Boxes().size();
    };
    // The same file is tried twice. It is turned down while the soldier has no animation and
    // accepted once one is open, so the order of these steps matters.
    EXPECT_EQ(openSimul("char\\Soldier\\Spearman_Body.txt"), 1u);   // collision shapes of an animated model
    Open(GetPath("char\\Soldier\\Soldier.ta"));
    EXPECT_EQ(openSimul("char\\Soldier\\Spearman_Body.txt"), 0u);
    WriteBytes(GetPath("Notes.txt"), "no physics\n");
    EXPECT_EQ(openSimul("Notes.txt"), 1u);
}

TEST_F(Models, KeepWhatWasChosenWhileTheirEffectIsWorkedOn)
{
    Start();
    Open(GetPath(SOLDIER));
    const CString strFx = GetPath("Material\\Diffuse.fx");
    const std::string whole = ReadBytes(strFx);
    std::string without = whole;   // the texture has another name for a while
    for (size_t i = 0; (i = without.find("diffuseTexture", i)) != std::string::npos; ++i)
        without[i] = 'X';
    const float fHalf[] = {0.5f, 0.5f, 0.5f, 1};
    m_pProgram->Run([&] { Info().SetParameter(0, "MaterialDiffuse", TW_PARAM_MATERIAL_DIFFUSE, fHalf); });
    // First the sampler loses its name, then it gets it back. In between its file is empty and the
    // kernel uses the blank texture; afterwards both file and texture must be there again without
    // having been chosen anew.
    for (const std::string& text : {without, whole}) {
        WriteBytes(strFx, text);
        m_pProgram->Run([] { Info().ReloadFx("Diffuse.fx"); });
        m_pProgram->Run([&] {
            const CTwSamplerInfo& sampler = Info().GetSubMesh(0).Samplers.at(0);
            EXPECT_EQ(sampler.strFile, text == whole ? "Spearman.dds" : "");
            CTwKernel& kernel = Kernel();   // an empty one looks as in the game
            EXPECT_EQ(kernel.SendObjectMessage(Info().GetObjectHandle(), OBJMSG_GET_SAMPLER_TEXTURE, 0, 0),
                      text == whole ? sampler.nTexture : kernel.GetBlankTexture());
        });
    }
    EXPECT_FLOAT_EQ(GetParameter("MaterialDiffuse").fValue[0], 0.5f);
    // Picking the effect that the part already has must not put its values back to their defaults.
    m_pProgram->Run([&] { EXPECT_EQ(Info().PickFx(0, strFx.c_str()), 0); });   // which it has
    EXPECT_FLOAT_EQ(GetParameter("MaterialDiffuse").fValue[0], 0.5f);
    EXPECT_EQ(m_pProgram->Run([] { return Info().GetSubMesh(0).Samplers.at(0).strFile; }), "Spearman.dds");
    // SetParameter() does not mark the model as changed, and neither may the reloading, so the
    // tool has nothing to save.
    EXPECT_FALSE(m_pProgram->Run([] { return Info().IsModified(); }));
}

TEST_F(Models, TellWhichFilesTheirSkinWillNotFind)
{
    Start();
    Open(GetPath(SOLDIER));
    const auto saveAs = [&](const char* szFile) {
        m_pProgram->ChooseFile(GetPath(szFile).c_str());
        m_pProgram->Command(ID_FILE_SAVE_AS);
        return m_pProgram->Boxes();
    };
    // Beside the mesh and texture, their bare names still lead to them, so there is nothing to
    // tell. One folder for characters and another for the skin would break that, as the next save
    // shows.
    EXPECT_EQ(saveAs("char\\Soldier\\Beside.skin"), std::vector<CString>());
    const std::vector<CString> boxes = saveAs("Elsewhere.skin");
    ASSERT_EQ(boxes.size(), 1u);
    for (const char* szFile : {"Spearman.tm", "Spearman.dds"})
        EXPECT_NE(boxes[0].find(szFile), CString::npos) << ToUtf8(boxes[0]);
}

TEST_F(Models, KeepTheirColorWhenItsDialogIsClosed)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Open(GetPath(SOLDIER));
    const float fHalf[] = {0.5f, 0.5f, 0.5f, 1};
    program.Run([&] { Info().SetParameter(0, "MaterialDiffuse", TW_PARAM_MATERIAL_DIFFUSE, fHalf); });
    SelectSubMesh();
    // A colour of whole bytes cannot hold 0.5, since 127 / 255 is about 0.498 and 128 / 255 about
    // 0.502. The value must therefore stay as it is on OK too, when no other colour was picked,
    // and not go through the dialog and back.
    for (const UINT nID : {IDCANCEL, IDOK}) {
        program.Run([] { CTwPropertyControl::GetInstance()->GetGrid().FindItem("MaterialDiffuse")->OnInplaceButtonDown(); });
        const HWND hDialog = program.Top("MaterialDiffuse");
        program.Run([=] { ClickButton(GetDlgItem(hDialog, nID)); });
        EXPECT_FLOAT_EQ(GetParameter("MaterialDiffuse").fValue[0], 0.5f);
    }
    EXPECT_FALSE(program.Run([] { return Info().IsModified(); }));
}

TEST_F(Models, AreNotLostSilently)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Open(GetPath(SOLDIER));
    const std::string skin = ReadBytes(GetPath(SOLDIER));
    SelectSubMesh();
    EditProperty("Alpha", "0.5");

    // The file can be read but not written. The answer is Yes, so closing leads to a save that
    // fails, and the window must stay because the changes would be lost.
    SetFileAttributesA(GetPath(SOLDIER).c_str(), FILE_ATTRIBUTE_READONLY);
    program.Answer(IDYES);
    const HWND hMain = program.Main();
    // The message is posted, not sent, so Run() can return while the question is still open.
    program.Run([=] { PostMessage(hMain, WM_CLOSE, 0, 0); });
    const std::vector<CString> boxes = program.Boxes();   // the question, then why it cannot be saved
    ASSERT_EQ(boxes.size(), 2u);
    EXPECT_NE(boxes[1].find(SOLDIER), CString::npos) << ToUtf8(boxes[1]);
    EXPECT_EQ(ReadBytes(GetPath(SOLDIER)), skin);
    EXPECT_TRUE(program.Run([=] { return IsWindow(hMain); }));

    // With the file writable again the same answer lets the save succeed, and then the program may
    // end.
    SetFileAttributesA(GetPath(SOLDIER).c_str(), FILE_ATTRIBUTE_NORMAL);
    program.Answer(IDYES);
    program.Run([=] { PostMessage(hMain, WM_CLOSE, 0, 0); });
    EXPECT_TRUE(program.WaitForEnd());
    EXPECT_NE(ReadBytes(GetPath(SOLDIER)), skin);
}

TEST_F(Models, PlayAndMergeAnimations)
{
    Start();
    GuiProgram& program = *m_pProgram;
    const CString strAni = GetPath("char\\Soldier\\Soldier.ta");
    Open(GetPath(SOLDIER));
    // Puts the focus somewhere else first, to show that opening an animation moves it to the
    // model. Otherwise the arrow key below would go to the tree.
    program.Run([] { CTwSubMeshView::GetInstance()->SetFocus(); });
    Open(strAni);
    const HWND hFrame = program.Child(program.Main(), ID_FRAME_INFO), hAni = program.Child(program.Main(), ID_ANI_INFO);
    const int nAnimations = program.Run([] { return Bridge().GetAnimationCount(); });
    const int nFrames = program.Run([] { return Bridge().GetAnimationLength(); });
    ASSERT_GT(nAnimations, 1);
    program.Key(VK_LEFT);   // which go to the model now
    // One step back from the first frame leads to the last. The text counts from 1, while
    // GetCurrentFrame() counts from 0.
    EXPECT_EQ(program.Text(hFrame), "Cur Frame: " + std::to_string(nFrames) + '/' + std::to_string(nFrames));
    program.Command(ID_NEXT_ANIMATION);
    EXPECT_EQ(program.Text(hAni), "Cur Ani: 2/" + std::to_string(nAnimations));
    program.Command(ID_PLAY);
    // Playing must stop by itself and return to frame 0, which the text then shows as 1.
    EXPECT_TRUE(program.WaitFor([] { return !Bridge().IsPlaying() && Bridge().GetCurrentFrame() == 0; }));   // once, to its end
    EXPECT_EQ(program.Text(hFrame), "Cur Frame: 1/" + std::to_string(program.Run([] { return Bridge().GetAnimationLength(); })));

    program.Command(ID_MERGE_ANI);
    const HWND hDialog = program.Top("모델 애니메이션 합치기");
    const auto press = [&](UINT nID) { program.Run([=] { ClickButton(GetDlgItem(hDialog, nID)); }); };
    for (int i = 0; i < 5; ++i) {
        program.ChooseFile(strAni.c_str());
        press(IDC_ADD);
    }
    const HWND hList = program.Child(hDialog, IDC_FILE_LIST);
    const RECT row = program.Run([=] { return GetListItemRect(hList, 2); });
    program.Click(hList, row.left + 5, row.top + 5);
    // The row after the deleted one is selected, or the last if there is none. From five files
    // with row 2 selected: four are left and row 2 is selected, three and row 2, then two and row
    // 1.
    for (const int nNext : {2, 2, 1}) {
        press(IDC_DELETE);
        EXPECT_EQ(program.Run([=] { return GetListNextItem(hList, -1, LVNI_SELECTED); }), nNext);
    }
    const std::string bytes = ReadBytes(strAni);
    // The target is one of the files being joined. It has to be refused, as writing it would
    // destroy what is still to be read.
    program.ChooseFile(strAni.c_str());
    press(IDOK);   // over a file that is joined
    EXPECT_EQ(program.Boxes().size(), 1u);
    EXPECT_EQ(ReadBytes(strAni), bytes);
    // A physics file with the name of the target is already there. The animation is saved, but the
    // No to the question must keep these bytes.
    WriteBytes(GetPath("char\\Soldier\\Both.txt"), "102\n");   // some body's physics
    program.ChooseFile(GetPath("char\\Soldier\\Both.ta").c_str());
    press(IDOK);
    EXPECT_EQ(program.Boxes().size(), 1u);   // asks, and the answer is No
    EXPECT_EQ(ReadBytes(GetPath("char\\Soldier\\Both.txt")), "102\n");
    // Two of the five files were left in the list, each with the same animations, so the merged
    // file has twice as many. It is opened at once and begins with its first.
    EXPECT_EQ(program.Run([] { return Bridge().GetAnimationCount(); }), 2 * nAnimations);
    EXPECT_EQ(program.Text(hAni), "Cur Ani: 1/" + std::to_string(2 * nAnimations));

    program.Command(ID_MERGE_ANI_COMPARE);   // the choice of its files is cancelled
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
    EXPECT_FALSE(program.Run([] { return Bridge().IsPlaying(); }));
    EXPECT_EQ(program.Run([] { return Bridge().GetAniMergeList().GetCount(); }), 2) << "the list of before is still there";
}

TEST_F(Models, SaveTheBoxThatWasTyped)
{
    Start();
    Open(GetPath(SOLDIER));
    const std::string mesh = ReadBytes(GetPath("char\\Soldier\\Spearman.tm"));
    for (const char* szTyped : {"", "-123"}) {
        m_pProgram->Command(ID_BOUNDING_BOX);
        const HWND hDialog = m_pProgram->Top("바운딩 박스 편집");
        m_pProgram->Type(szTyped);   // over the first number
        m_pProgram->Run([=] { ClickButton(GetDlgItem(hDialog, IDOK)); });
        // Equal bytes are expected for the empty text and different ones for the number: an
        // emptied field must not be saved as if it were 0.
        EXPECT_EQ(ReadBytes(GetPath("char\\Soldier\\Spearman.tm")) == mesh, !*szTyped);
    }
    // Reads the mesh again, so the box below is the one from the file and not the one the dialog
    // left in memory.
    Open(GetPath(SOLDIER));
    EXPECT_EQ(m_pProgram->Run([] { return GetBox().vMin.x; }), -123);
}

TEST_F(Models, FallApart)
{
    Start();
    // The fixture adds the mesh and physics of the crate but not its skin, which this test needs
    // in order to save.
    std::filesystem::copy(RUN_DIR "/data/prop/Crate_BR.skin", ToLinuxPath(GetPath("prop\\Crate_BR.skin").c_str()));
    Open(GetPath("prop\\Crate_BR.skin"));
    m_pProgram->ChooseFile(GetPath("prop\\Crate_BR.txt").c_str());
    m_pProgram->Command(ID_OPEN_SIMUL);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    const std::string skin = ReadBytes(GetPath("prop\\Crate_BR.skin"));
    // The model now consists of pieces, yet saving must write the skin of the whole one and not a
    // list of the pieces.
    m_pProgram->Command(ID_FILE_SAVE);   // still says how all parts look
    EXPECT_EQ(ReadBytes(GetPath("prop\\Crate_BR.skin")), skin);
    Open(GetPath("prop\\Crate_BR.tm"));   // takes the place of the pieces
    EXPECT_EQ(m_pProgram->Run([] { return Info().GetSubMeshCount(); }), 1);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());

    // The first round uses the good file: the model falls apart and the tree is empty, because
    // pieces cannot be edited. The second starts from those pieces with the damaged file, and the
    // tree must have its root again.
    for (const char* szText : {"", "102\n"}) {   // the second time their file is damaged: the whole model is back, and can be edited
        if (*szText)
            WriteBytes(GetPath("prop\\Crate_BR.txt"), szText);
        m_pProgram->ChooseFile(GetPath("prop\\Crate_BR.txt").c_str());
        m_pProgram->Command(ID_OPEN_SIMUL);
        const HWND hTree = m_pProgram->Run([this] { return ::GetWindow(m_pProgram->Pane(ID_PANE_SUBMESH), GW_CHILD); });
        EXPECT_EQ(m_pProgram->Run([=] { return GetTreeNextItem(hTree, nullptr, TVGN_ROOT) != nullptr; }), *szText != 0);
    }
    // The messages of both rounds are counted together, so the single one belongs to the damaged
    // file.
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
}

TEST_F(Models, AreFramedHoweverSmallTheyAre)
{
    Start();
    Open(GetPath(SOLDIER));
    for (const float fSize : {100.0f, 0.9f, 0.01f}) {
        m_pProgram->Run([=] {
            CTwKernel& kernel = Kernel();
            // Each size is written right into the kernel's box. The bounds have to be computed
            // from it before the camera is placed, and the camera before its distance is read.
            GetBox() = {{-fSize, -fSize, -fSize}, {fSize, fSize, fSize}};
            Bridge().UpdateBounds();
            Bridge().ResetCamera();
            Bridge().UpdateModelTransform();
            CTwCamera& camera = *kernel.GetCamera(kernel.GetCameraIndex(0));
            const float fDistance = -fSize - camera.GetObjectMatrix()->_43;   // of the side in front
            // The side in front must lie behind the near plane, or it would be cut off, and closer
            // than five times the size, or the model would look tiny. At 0.01 the distance must
            // stay below 0.05, so a fixed near plane that suits the soldier would not do.
            EXPECT_LT(camera.GetNearZ(), fDistance) << fSize;
            EXPECT_LT(fDistance, 5 * fSize) << fSize;
        });
    }
}

TEST_F(Models, ShowInTheMenuWhatIsOn)
{
    Start();
    Open(GetPath(SOLDIER));
    // Each command switches its setting over. All four are off at the start, so the first call
    // turns one on and the second off again, before the next is tried.
    for (const UINT nID : {ID_SHOW_GRID, ID_SHOW_BOX, ID_WIREFRAME, ID_SHOW_LIGHTS})
        for (const bool bOn : {true, false}) {
            m_pProgram->Command(nID);
            EXPECT_EQ(m_pProgram->IsChecked(nID), bOn) << nID;
        }
}

TEST_F(Models, AreSavedWholeOrNotAtAll)
{
    Start();
    Open(GetPath(SOLDIER));
    // Lives outside the lambda and grows with each call, so each save has other bytes to write
    // than the one before.
    float fAlpha = 0;
    const auto change = [&] {
        m_pProgram->Run([&] {
            Info().SetAlpha(0, fAlpha += 0.001f);
            // SetAlpha() leaves the model unmarked; without this the tool would see nothing to
            // save.
            Info().SetModified();
        });
    };
    ExpectWholeSaves(*m_pProgram, {"data/char/Soldier/Spearman1.skin"}, change, [&] { m_pProgram->Command(ID_FILE_SAVE); });
}

TEST_F(Models, AreSavedAlsoWhenAnEffectStaysAsSomebodyElseHasIt)
{
    Start();
    Open(GetPath(SOLDIER));
    m_pProgram->Run([] {
        auto& editor = *CTwFxRichEditView::GetInstance();
        ASSERT_TRUE(editor.LoadFx(0, false));
        editor.GetRichEditCtrl().ReplaceSel("// mine\n");
        Info().SetAlpha(0, 0.5f);
        Info().SetModified();
    });
    const CString strEffect = m_pProgram->Run([] { return CString(Bridge().GetFxEntry(0)->strPath); });
    // The effect now has two different changes, "mine" in the editor and "theirs" on disk. Saving
    // asks about it, and No must keep the file without stopping the save of the model, which is
    // then no longer modified.
    const std::string theirs = ReadBytes(strEffect) + "// theirs\n";
    WriteBytes(strEffect, theirs);
    m_pProgram->Answer(IDNO);
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(m_pProgram->Boxes().size(), 1u);
    EXPECT_EQ(ReadBytes(strEffect), theirs);
    EXPECT_FALSE(m_pProgram->Run([] { return Info().IsModified(); }));
    m_pProgram->Answer(IDNO);   // at the end, whether to save the effect
}

TEST_F(Models, KeepTheirMeshFileWhenItIsAnother)
{
    Start();
    Open(GetPath(SOLDIER));
    const CString strMesh = GetPath("char\\Soldier\\Spearman.tm");
    const std::string bytes = ReadBytes(strMesh), other = ReadBytes(GetPath("char\\Soldier\\Spear.tm"));
    const auto saveBox = [&] {
        const bool bSaved = m_pProgram->Run([] {
            // The box grows with each call, also when the save is refused, so the later save has
            // something new to write.
            GetBox().vMin.x -= 1;
            return Info().SaveBox();
        });
        m_pProgram->Boxes();
        return bSaved;
    };
    // Another mesh now lies under the same name. The box belongs to the one that was opened, so
    // the save must refuse and leave the file alone.
    WriteBytes(strMesh, other);
    EXPECT_FALSE(saveBox());
    EXPECT_EQ(ReadBytes(strMesh), other);
    WriteBytes(strMesh, bytes);
    EXPECT_TRUE(saveBox());
    const std::string saved = ReadBytes(strMesh);
    // The box is replaced in its place, so the length stays the same while the bytes differ.
    ASSERT_EQ(saved.size(), bytes.size());
    EXPECT_NE(saved, bytes);
}

TEST_F(Models, OpeningAndClosingChangesNoFile)
{
    Start();
    ExpectFolderStays([this] { Open(GetPath(SOLDIER)); });
}

TEST_F(Models, AreSavedWithThePartsThatTheirMeshGotSince)
{
    Start();
    // Captain.tm has two parts, but the skin lists one. Saving must add the second part to the
    // skin instead of keeping the old number.
    WriteBytes(GetPath("char\\Soldier\\Spearman.tm"), ReadBytes(RUN_DIR "/data/char/Soldier/Captain.tm"));
    Open(GetPath(SOLDIER));
    m_pProgram->Command(ID_FILE_SAVE);
    CTwFileStream stream(GetPath(SOLDIER).c_str());
    TwSkinFile skin;
    ASSERT_TRUE(skin.Read(&stream));
    EXPECT_EQ(skin.SubMeshes.size(), 2u);
}

TEST_F(Models, AreReadAnewFromTheirFiles)
{
    const auto getPath = [this](const char* szFile) { return GetPath("char\\Soldier\\") + szFile; };
    // Puts other contents under the names the skin uses, both mesh and texture, while the skin
    // itself stays the same.
    const auto change = [&] {
        for (const auto& [szOld, szNew] : {std::pair("Spearman.tm", "Archer.tm"), {"Spearman.dds", "Archer.dds"}})
            WriteBytes(getPath(szOld), ReadBytes(getPath(szNew)));
    };
    // Returns what can be compared between two openings: the colours in the view and the bytes of
    // the mesh after a save. An old mesh or picture that was kept somewhere would show in one of
    // them.
    const auto open = [&] {
        GuiProgram& program = *m_pProgram;
        Open(GetPath(SOLDIER));
        program.Run([] { Bridge().Render(); });
        std::string seen = GetColors(program.Run([] { return CMainFrame::GetActive3DView()->m_hWnd; }));
        program.Run([&] {
            EXPECT_TRUE(Bridge().OpenSky(GetPath(SOLDIER).c_str()));   // which holds all its files
            GetBox().vMin.x -= 1;
            // SaveBox() refuses when the file is not the mesh that was opened, so its success
            // shows that the model came from the present file.
            EXPECT_TRUE(Info().SaveBox());
        });
        EXPECT_EQ(program.Boxes(), std::vector<CString>());
        return seen + ReadBytes(getPath("Spearman.tm"));
    };
    ExpectFilesAreReadAnew([this] { Start(); }, change, open);
}

TEST_F(Models, ASkyShowsItsPictureAsItIsNow)
{
    AddParts({"data/sky"});
    Start();
    const auto open = [&] {
        m_pProgram->Run([&] {
            EXPECT_TRUE(Bridge().OpenSky(GetPath("sky\\sky.skin").c_str()));
            Bridge().Render();
        });
        return GetColors(m_pProgram->Run([] { return CMainFrame::GetActive3DView()->m_hWnd; }));
    };
    // The same path is opened twice with another picture in between. The view must differ, so the
    // texture may not be taken from the first opening.
    const std::string before = open();
    WriteBytes(GetPath("sky\\Sky.dds"), ReadBytes(GetPath("prop\\Crate.dds")));
    EXPECT_NE(open(), before);
}

TEST_F(Models, MayBeCalledLikeTheToolsOwn)
{
    Start();
    const CString strMesh = GetPath("char\\Soldier\\arrow.tm"), strOwn = GetPath("arrow.tm");
    // The soldier's mesh gets the name of a mesh that the tool has for itself, in another folder.
    // Were meshes told apart by name alone, the tool's arrow would be shown, or even saved over.
    WriteBytes(strMesh, ReadBytes(GetPath("char\\Soldier\\Spearman.tm")));
    const std::string own = ReadBytes(strOwn), bytes = ReadBytes(strMesh);
    Open(strMesh);
    EXPECT_GT(m_pProgram->Run([] { return GetBox().vMax.y - GetBox().vMin.y; }), 100);   // as high as a man
    m_pProgram->Run([] {
        GetBox().vMin.x -= 1;
        EXPECT_TRUE(Info().SaveBox());
    });
    Open(strMesh);
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    EXPECT_EQ(ReadBytes(strMesh).size(), bytes.size());
    // The changed box must have gone to the opened file and not to the tool's own one.
    EXPECT_EQ(ReadBytes(strOwn), own);
}

TEST_F(Models, LoseNoNamesWhileTheirEffectIsWorkedOn)
{
    Start();
    Open(GetPath(SOLDIER));
    const CString strFx = GetPath("Material\\Diffuse.fx");
    const std::string whole = ReadBytes(strFx), skin = ReadBytes(GetPath(SOLDIER));
    std::string without = whole;   // the texture has another name for a while
    for (size_t i = 0; (i = without.find("diffuseTexture", i)) != std::string::npos; ++i)
        without[i] = 'X';
    // Puts the text into the effect's file, reloads it as the tool does, and tells whether the
    // model then counts as changed.
    const auto apply = [&](const std::string& text) {
        WriteBytes(strFx, text);
        return m_pProgram->Run([] {
            Info().ReloadFx("Diffuse.fx");
            return Info().IsModified();
        });
    };
    // The sampler has lost its name for now, but the model is not marked as changed. A save at
    // this point must therefore leave the skin with its texture.
    EXPECT_FALSE(apply(without));
    m_pProgram->Command(ID_FILE_SAVE);   // nothing was changed
    EXPECT_EQ(ReadBytes(GetPath(SOLDIER)), skin);
    EXPECT_FALSE(apply(whole));

    apply(without);
    m_pProgram->Run([] { Info().SetModified(); });
    // Reloading gives no message, so the one below comes from the save.
    EXPECT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    m_pProgram->Command(ID_FILE_SAVE);
    const std::vector<CString> boxes = m_pProgram->Boxes();
    ASSERT_EQ(boxes.size(), 1u);
    EXPECT_NE(boxes[0].find("Spearman.dds"), CString::npos) << ToUtf8(boxes[0]);
    // This time the model was marked as changed, so the skin is written without the texture. The
    // message has to name it, because the file no longer does.
    EXPECT_EQ(ReadBytes(GetPath(SOLDIER)).find("Spearman.dds"), std::string::npos);
    // The texture returns with its sampler although the skin on disk has lost it. The model now
    // differs from its file and counts as modified, and the next save restores the first bytes.
    EXPECT_TRUE(apply(whole));
    m_pProgram->Command(ID_FILE_SAVE);
    EXPECT_EQ(ReadBytes(GetPath(SOLDIER)), skin);
}

TEST_F(Models, SayWhichEffectsLeaveTheirBonesAndGetTheirLookBack)
{
    Start();
    GuiProgram& program = *m_pProgram;
    Open(GetPath(SOLDIER));
    const std::string skin = ReadBytes(GetPath(SOLDIER));
    const HWND hTree = program.Run([&] { return ::GetWindow(program.Pane(ID_PANE_SUBMESH), GW_CHILD); });
    const auto pick = [&](int nFx) {   // as from the menu of the effect
        const RECT row = program.Run([=] {
            const HTREEITEM hFolder = GetTreeNextItem(hTree, GetTreeNextItem(hTree, nullptr, TVGN_ROOT), TVGN_CHILD);
            return GetTreeItemRect(hTree, GetTreeNextItem(hTree, hFolder, TVGN_CHILD), true);
        });
        // The right click selects the effect and opens its menu, which Escape closes again. The
        // command is then sent directly, so the test does not depend on where its entry stands.
        // The result is the number of questions asked.
        program.Press(hTree, row.left + 5, row.top + 5, MK_RBUTTON);
        program.Release(hTree, row.left + 5, row.top + 5, MK_RBUTTON);
        program.Key(VK_ESCAPE);
        program.Run([=] { CTwSubMeshView::GetInstance()->SendMessage(WM_COMMAND, ID_FX_FIRST + UINT(nFx)); });
        return program.Boxes().size();
    };
    const auto find = [&](const char* szFx) {
        return program.Run([=] {
            int i = 0;
            // Looks for the place of the effect in the list, since the menu commands are numbered
            // by it: ID_FX_FIRST plus this index.
            while (Bridge().GetFxEntry(i) != Bridge().FindFx(szFx))
                ++i;
            return i;
        });
    };
    std::string fitting;
    // No message means that the effect was taken without a question. For the others the answer No
    // leaves the part with the effect it had, so the round can go on with the next.
    for (int i = 0; i < program.Run([] { return Bridge().GetFxCount(); }); ++i)
        if (pick(i) == 0)   // else the answer was No
            fitting += program.Run([] { return Info().GetSubMesh(0).strFx; }) + ' ';
    EXPECT_EQ(fitting, "default.fx Diffuse.fx Specular.fx ");

    // In both rounds the texture is given up for Foliage.fx, saved, and must return with
    // Diffuse.fx so that the skin has its first bytes again. The second round opens the changed
    // skin in between, so the look has to come back after a new reading too.
    for (const bool bOpenedAgain : {false, true}) {
        program.Answer(IDYES);
        EXPECT_EQ(pick(find("Foliage.fx")), 1u);
        EXPECT_EQ(program.Run([] { return Info().GetSubMesh(0).Samplers.at(0).strFile; }), "");
        program.Command(ID_FILE_SAVE);
        EXPECT_NE(ReadBytes(GetPath(SOLDIER)), skin);
        if (bOpenedAgain)
            Open(GetPath(SOLDIER));
        EXPECT_EQ(pick(find("Diffuse.fx")), 0u);
        EXPECT_EQ(program.Run([] { return CTwPropertyControl::GetInstance()->GetSubMesh(); }), 0) << "its values are shown";
        program.Command(ID_FILE_SAVE);
        EXPECT_EQ(ReadBytes(GetPath(SOLDIER)), skin);
    }

    Open(GetPath("char\\Soldier\\Spear.tm"));   // without bones
    // A mesh without bones has none to leave, so the same effect is taken without a question.
    EXPECT_EQ(pick(find("Foliage.fx")), 0u);
    program.Answer(IDNO);   // to saving, at the end
}
