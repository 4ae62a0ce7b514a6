/*
 * Checks how keys and elements of an effect behave, from imported rotations to the panes that edit
 * them. The Import tests call ConvertKeys on a table of their own and need no window. The
 * EffectTool tests first open a workspace with Start, since m_pProgram is used right after it.
 * They then read and change the tool's data in functions given to Run, and work the panes by
 * simulated mouse and keys. A property is changed in two steps throughout: the value is written
 * into its item, then PropertyChanged makes the element act on it.
 */
#include "ImportDlg.h"
#include "TableColorView.h"
#include "fixture.h"
#include "twfxtable.h"
#include "twkernel.h"
#include "twobjectmessages.h"
#include "twparticle.h"

// Goes from angles to quaternions, through ConvertKeys back to degrees, and from these to
// quaternions again. Rotations are compared, not angles, because different angles can describe the
// same rotation.
TEST(Import, RotationsComeOutAsTheEngineTurnsThem)
{
    constexpr float fRadians = D3DX_PI / 180;
    TwKeyList<TwRotationKey> keys;
    std::vector<D3DXQUATERNION> rotations;
    // The last two samples have a middle angle of 90 and -90 degrees. There the first and third
    // angle turn about the same line, so only their combination can be recovered, and a plain
    // conversion breaks down.
    for (const D3DXVECTOR3& angles :
         {D3DXVECTOR3(30, 40, 50), D3DXVECTOR3(-170, -80, 100), D3DXVECTOR3(25, 90, 0), D3DXVECTOR3(10, -90, 65)}) {
        D3DXQUATERNION rotation;
        // The function takes yaw, pitch and roll, so x turns about the Y axis, y about the X axis
        // and z about the Z axis. The check below must pass the angles in the same order.
        D3DXQuaternionRotationYawPitchRoll(&rotation, angles.x * fRadians, angles.y * fRadians, angles.z * fRadians);
        // The time comes from the number of rotations stored so far, which gives 0, 10, 20 and 30.
        // It must therefore be pushed before the rotation is added to the other list.
        keys.push_back({10 * int(rotations.size()), rotation});
        rotations.push_back(rotation);
    }
    CTwFXTable table;
    // Scaling brings time 30 to frame 15, the last of 16 frames, so the keys at 0, 10, 20 and 30
    // land on 0, 5, 10 and 15.
    ASSERT_TRUE(ConvertKeys(table, keys, FIT_SCALE, 16, 30));
    ASSERT_EQ(table.GetKeyCount(), 4);
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(table.GetKey(i)->m_fTime, 5 * i);
        const float* pDegrees = table.GetKey(i)->GetData();
        D3DXQUATERNION again;
        D3DXQuaternionRotationYawPitchRoll(&again, pDegrees[0] * fRadians, pDegrees[1] * fRadians, pDegrees[2] * fRadians);
        // The dot product of two unit quaternions is 1 or -1 if they mean the same rotation, since
        // q and -q turn alike; hence the absolute value.
        EXPECT_NEAR(std::fabs(again.x * rotations[i].x + again.y * rotations[i].y + again.z * rotations[i].z + again.w * rotations[i].w), 1,
                    1e-5f)
            << i;
    }
    // Cut to 11 frames, the last being frame 10, the key at 10 just stays while those at 20 and 30
    // go. The table still holds the four keys from before, so a count of 2 also shows that
    // ConvertKeys replaces old keys instead of adding to them.
    ASSERT_TRUE(ConvertKeys(table, keys, FIT_CUT, 11, 30));
    EXPECT_EQ(table.GetKeyCount(), 2);   // at 0 and 10
}

/// Between its keys an element mixes the angles, so a wheel must not whirl back where they begin anew.
TEST(Import, WhatTurnsGoesOnTurning)
{
    constexpr float fRadians = D3DX_PI / 180;
    constexpr int nStep = 45, nFrames = 10;   // degrees and frames between two keys
    const struct
    {
        // The axis of the spin, and the pose it starts from in degrees of yaw, pitch and roll.
        // Spinning about X is the hard case: a pitch of 135 can also be read as 45 with yaw and
        // roll at 180, and mixing towards those angles would leave the path of the spin.
        D3DXVECTOR3 axis, start;
    } cases[] = {{{1, 0, 0}, {0, 0, 0}},  {{0, 1, 0}, {0, 0, 0}},  {{0, 0, 1}, {0, 0, 0}},
                 {{0, -1, 0}, {0, 0, 0}}, {{1, 0, 0}, {60, 0, 0}}, {{0, 0, 1}, {-100, 35, 0}}};
    for (const auto& c : cases) {
        const auto turn = [](const D3DXVECTOR3& angles) {
            D3DXQUATERNION rotation;
            D3DXMATRIX matrix;
            D3DXQuaternionRotationYawPitchRoll(&rotation, angles.x * fRadians, angles.y * fRadians, angles.z * fRadians);
            // The function returns the address of the local matrix; dereferencing it here hands
            // out a copy before the local ends.
            return *D3DXMatrixRotationQuaternion(&matrix, &rotation);
        };
        const auto getPose = [&](float fDegrees) {
            D3DXMATRIX matrix;
            // D3DX multiplies row vectors, so the left matrix acts first: the model spins about
            // its own axis and is then put into the starting pose.
            return *D3DXMatrixRotationAxis(&matrix, &c.axis, fDegrees * fRadians) * turn(c.start);
        };
        TwKeyList<TwRotationKey> keys;
        // Both ends count: 19 keys from frame 0 to 180, which turn by 810 degrees, or two and a
        // quarter turns.
        for (int i = 0; i <= 18; ++i) {
            const D3DXMATRIX pose = getPose(float(nStep * i));
            D3DXQUATERNION rotation;
            // A quaternion made from a matrix knows nothing of full turns: 405 degrees looks like
            // 45. ConvertKeys has to find out from the neighbouring keys how the angles go on.
            keys.push_back({nFrames * i, *D3DXQuaternionRotationMatrix(&rotation, &pose)});
        }
        CTwFXTable table;
        // A length of 1000 lies far beyond the last key at 180, so nothing is cut and the keys
        // stay on their frames.
        ASSERT_TRUE(ConvertKeys(table, keys, FIT_CUT, 1000, 1000));
        for (int nFrame = 0; nFrame < 18 * nFrames; ++nFrame) {
            // The three angles are mixed linearly, each by itself, as opposed to mixing the
            // rotations. Frames between two keys are thus where a jump in the angles would show.
            const D3DXMATRIX shown = turn(D3DXVECTOR3(table.Evaluate(float(nFrame), TwFXLinearVector)));
            // The product is made a float before the division, so that fractions survive: frame 5
            // gives 45 * 5 / 10 = 22.5 degrees.
            const D3DXMATRIX wanted = getPose(float(nStep * nFrame) / nFrames);
            // Walks through the 3x3 rotation part, i / 3 being the row and i % 3 the column.
            // Matrices also avoid the question of the quaternion's sign.
            for (int i = 0; i < 9; ++i)
                ASSERT_NEAR(shown.m[i / 3][i % 3], wanted.m[i / 3][i % 3], 0.01f) << &c - cases << " frame " << nFrame;
        }
    }
}

// Makes an element by double-click, lengthens it by its right edge, then tries to shorten it past
// one of its keys.
TEST_F(EffectTool, ElementsAreMadeFromTheListAndKeepRoomForTheirKeys)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    const HWND hGrid = GetControl(ID_PANE_FRAME_CONTROL, IDC_GRID);
    auto* pGrid = GetView<CGridScrollView>(hGrid);
    ASSERT_TRUE(pGrid);
    const RECT above = program.Run([=] { return pGrid->GetItemRect(1); });
    // Eight pixels below the second box is the free row where the third element will lie. Nothing
    // is selected in the particle list yet, so the tool can only show a message.
    program.DoubleClick(hGrid, above.left + 105, above.bottom + 8);
    // Asking for the boxes also clears them, on which the last check of this test relies: it
    // expects none although one was shown here.
    EXPECT_EQ(program.Boxes().size(), 1u) << "says what to select";
    ClickRow(GetControl(ID_PANE_PARTICLE_LIST, IDC_TREE), "Point Light/Point Light");
    program.DoubleClick(hGrid, above.left + 105, above.bottom + 8);
    ASSERT_EQ(program.Run([] { return Manager().GetFirstEffectObject()->GetElementCount(); }), 3);
    const auto getFrames = [] {
        const CToolFXElement& element = *Manager().GetFirstEffectObject()->GetToolElement(2);
        return std::pair(int(element.GetStartFrame()), int(element.GetEndFrame()));
    };
    const auto [nStart, nEnd] = program.Run(getFrames);
    // A new element is one frame long; the end is the frame after its last one.
    EXPECT_EQ(nEnd, nStart + 1);

    const RECT made = program.Run([=] { return pGrid->GetItemRect(2); });
    // As the element covers a single frame, its width gives the pixels per frame. One is added
    // because the box ends a pixel short of the next frame.
    const int nFrame = made.right - made.left + 1, y = (made.top + made.bottom) / 2;   // pixels
    program.Click(hGrid, made.left - 1, y);                                            // a double-click there made it, too
    EXPECT_TRUE(program.Run([=] { return pGrid->GetSelectedItem(); }));
    // Takes hold of the right edge and pulls it over 20 frames in two moves. The end must follow
    // while the start stays.
    program.Drag(hGrid, {{made.right, y}, {made.right + 10 * nFrame, y}, {made.right + 20 * nFrame, y}});
    EXPECT_EQ(program.Run(getFrames), std::pair(nStart, nEnd + 20));

    program.Run([] {
        CTwFXTable& table = Table(2, FX_TABLE_POSITION);
        // The time of a key counts from the start of its element, so this one lies at frame nStart
        // + 15 of the effect.
        table.AddKey(std::make_unique<CTwFXTableValue>(FX_VALUE_POSITION, 15.0f, 0.0f, 0.0f, 0.0f));
    });
    // Pulls the edge back to where the end would be nStart + 6, which would leave the key at 15
    // outside. The element has to stop shrinking while it still contains that key, and without a
    // message.
    program.Drag(hGrid, {{made.right + 20 * nFrame, y}, {made.right + 15 * nFrame, y}, {made.right + 5 * nFrame, y}});
    EXPECT_GT(program.Run(getFrames).second, nStart + 15);
    EXPECT_EQ(program.Boxes(), std::vector<CString>());
}

// Switches off the loop of an element, copies and pastes it by the context menu, and looks at the
// particle that the copy really plays.
TEST_F(EffectTool, PastedElementsPlayAsTheirBoxesSay)
{
    Start("data\\FX\\fire.fxw");
    GuiProgram& program = *m_pProgram;
    program.Run([] {
        CToolFXElement& element = *Manager().GetFirstEffectObject()->GetToolElement(0);
        for (int i = 0; i < element.GetPageCount(); ++i)
            if (const int nLoop = element.GetPage(i)->FindItem(FXPROPERTY_LOOP); nLoop != -1) {
                // Writing the value alone changes only what the box shows; PropertyChanged passes
                // it on to the element.
                element.GetItem(i, nLoop)->m_bValue = false;
                element.PropertyChanged(i, nLoop);
            }
    });
    const HWND hGrid = GetControl(ID_PANE_FRAME_CONTROL, IDC_GRID);
    const RECT bar = program.Run([pGrid = GetView<CGridScrollView>(hGrid)] { return pGrid->GetItemRect(0); });
    // The number is how often Down is pressed after the menu opens, so it depends on the order of
    // entries in Frame Grid Context. The line between Remove and Copy Element is skipped by the
    // keys and does not count.
    for (const int nEntry : {2, 3}) {   // Copy Element, Paste Element
        program.Press(hGrid, bar.left + 50, bar.top + 5, MK_RBUTTON);
        program.Release(hGrid, bar.left + 50, bar.top + 5, MK_RBUTTON);
        for (int i = 0; i < nEntry; ++i)
            program.Key(VK_DOWN);
        program.Key(VK_RETURN);
    }
    ASSERT_EQ(program.Run([] { return Manager().GetFirstEffectObject()->GetElementCount(); }), 3);
    program.Run([] {
        // The copy comes last, at index 2. The flag is read from the kernel's particle and not
        // from the property, since a copied property that was never applied would look right in
        // its box.
        const int nParticle = Manager().GetFirstEffectObject()->GetToolElement(2)->GetParticleIndex();
        ASSERT_NE(nParticle, -1);
        EXPECT_FALSE(Kernel().GetParticleObject(nParticle)->m_bLoop);
    });
}

/// Such an element could neither be moved nor shortened, and typing its end led beyond that of the effect.
TEST_F(EffectTool, AKeyBehindTheEndOfItsElementComesToTheLastFrame)
{
    Start("data\\FX\\fire.fxw");
    m_pProgram->Run([this] {
        // Frames run from 0 to nFrames - 1, so a key at nFrames lies just one behind the end.
        const int nFrames = Manager().GetFirstEffectObject()->GetToolElement(0)->GetLength();
        // The X value equals the time, so the position on the way tells the frame: with 30 frames,
        // the key at 30 has X 30, and moved to frame 29 it must have X 29.
        Table(0, FX_TABLE_POSITION)
            .AddKey(std::make_unique<CTwFXTableValue>(FX_VALUE_POSITION, float(nFrames), float(nFrames), 0.0f, 0.0f));
        // The key is put right on the way through the file, so the project is saved and loaded
        // before anything is checked. The element is then fetched again, to look at the loaded
        // one.
        ASSERT_TRUE(Manager().SaveProject(GetPath("late.fxw")) && Manager().LoadProject(GetPath("late.fxw")));
        CToolFXElement& element = *Manager().GetFirstEffectObject()->GetToolElement(0);
        EXPECT_EQ(element.GetLastKeyFrame(), nFrames - 1);
        EXPECT_NEAR(Table(0, FX_TABLE_POSITION).GetKey(1)->GetData()[0], nFrames - 1, 0.01f);   // where it was then
        // Typing the end that the element already has must leave its length alone.
        element.ChangeEndFrame(nFrames);
        EXPECT_EQ(element.GetLength(), nFrames);
    });
}

// Sets the model to face the viewer, then paints three views in turn and measures whether its
// front points at the camera of each.
TEST_F(EffectTool, AModelThatFacesTheViewFacesEachOne)
{
    Start("data\\FX\\flag.fxw");
    m_pProgram->Run([] {
        CToolFXElement& flag = *Manager().GetFirstEffectObject()->GetToolElement(0);
        for (int nPage = 0; nPage < flag.GetPageCount(); ++nPage)
            for (int i = 0; CFXPropertyItem* pItem = flag.GetItem(nPage, i); ++i) {
                // Positions in the lists of choices of the two properties. The loop around this
                // ends when GetItem returns null behind the last item of a page.
                constexpr int nZ = 5, nBillboard = 4;
                const int nProperty = pItem->m_nProperty;
                if (nProperty != FXPROPERTY_FACING_AXIS && nProperty != FXPROPERTY_FIXED_AXIS)
                    continue;
                pItem->m_nValue = nProperty == FXPROPERTY_FACING_AXIS ? nZ : nBillboard;
                flag.PropertyChanged(nPage, i);
            }
        CFXToolScene& scene = *Manager().GetScene();
        CTwObject& camera = *Kernel().GetObject(scene.GetCamera());
        D3DXMATRIX elsewhere;   // as the preview leaves it
        D3DXMatrixTranslation(&elsewhere, 300, -2000, 700);
        for (const int nView : {FXVIEW_LEFT, FXVIEW_FRONT, FXVIEW_PERSPECTIVE}) {
            scene.SetView(nView);
            // The camera object is put in a wrong place before each painting. The flag can then
            // face the view only if painting takes the view's own camera, and not what was left in
            // the object.
            camera.SetObjectMatrix(&elsewhere);
            Manager().PaintStep();
            scene.Paint();
            const D3DXMATRIX& place = *flag.GetWorldMatrix();
            // In a D3DX matrix row 3 is the position and row 2 the Z axis, which was chosen above
            // as the side that faces the viewer.
            D3DXVECTOR3 toCamera = scene.GetActiveView().Camera.GetPosition() - D3DXVECTOR3(place.m[3]), front(place.m[2]);
            D3DXVec3Normalize(&toCamera, &toCamera);
            D3DXVec3Normalize(&front, &front);
            // Both vectors have length 1, so the product is the cosine of the angle between them;
            // 0.999 allows about 2.5 degrees.
            EXPECT_GT(D3DXVec3Dot(&toCamera, &front), 0.999f) << nView;
        }
    });
}

TEST_F(EffectTool, SemanticListsTheParametersOfTheSkinThatIsShown)
{
    Start("data\\FX\\flag.fxw");
    const CString strOther = GetPath("Other.skin");
    // The other skin is a copy under a new name in the test's own folder. The files copied below
    // have to lie beside it for it to load.
    std::filesystem::copy(RUN_DIR "/data/prop/Tent.skin", ToLinuxPath(strOther.c_str()));
    for (const char* szPart : {"Tent.tm", "Canvas.dds", "Timber.dds"})
        std::filesystem::copy(std::string(RUN_DIR "/data/prop/") + szPart, ToLinuxPath(GetPath(szPart).c_str()));
    m_pProgram->Run([&] {
        CToolFXElement& flag = *Manager().GetFirstEffectObject()->GetToolElement(0);
        // Searches for the page and the item at each call instead of keeping a pointer, as
        // changing the file may rebuild them.
        const auto getChoices = [&] {
            for (int i = 0; i < flag.GetPageCount(); ++i)
                if (flag.GetPage(i)->m_nPage == FXPAGE_CUSTOM)
                    return flag.GetItem(i, flag.GetPage(i)->FindItem(FXPROPERTY_SEMANTIC))->m_strDescription;
            return CString();
        };
        const CString strFlag = getChoices();
        EXPECT_NE(strFlag, "None");
        // The file is changed in the list entry from which the flag was made, and not in the flag;
        // the placed element has to follow its source. The cast is needed because the element sees
        // its source as const.
        EXPECT_TRUE(Manager().ChangeFile(const_cast<CToolFXElement&>(*flag.m_pSource), strOther)) << Manager().GetError();
        EXPECT_NE(getChoices(), strFlag);
    });
}

// Gives the custom value a table of steps, adds a second key in the Key Control pane and removes
// it by the context menu.
TEST_F(EffectTool, KeysOfACustomValueAreRemovedByTheirMenu)
{
    constexpr int nSteps = 2;   // of the table types
    Start("data\\FX\\flag.fxw");
    GuiProgram& program = *m_pProgram;
    const auto getElement = [] { return Manager().GetFirstEffectObject()->GetToolElement(0); };
    const std::string path = program.Run([=] {
        CToolFXElement& flag = *getElement();
        for (int i = 0; i < flag.GetPageCount(); ++i)
            if (flag.GetPage(i)->m_nPage == FXPAGE_CUSTOM) {
                const int nType = flag.GetPage(i)->FindItem(FXPROPERTY_TABLE_TYPE);
                flag.GetItem(i, nType)->m_nValue = nSteps;
                flag.PropertyChanged(i, nType);
            }
        return Manager().GetFirstEffectObject()->m_strName + "/" + flag.m_strName;
    });
    // The path is made of the names of effect, element and table. Selecting the row brings its
    // keys into the Key Control pane, so the type must have been changed before.
    ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), path + "/Custom Parameter1");
    const HWND hKeys = GetControl(ID_PANE_KEY_CONTROL, IDC_GRID);
    auto* pKeys = GetView<CGridScrollView>(hKeys);
    ASSERT_TRUE(pKeys);
    const RECT first = program.Run([=] { return pKeys->GetItemRect(0); });
    // The first key gives both the row and the width of a frame; the point lies ten frames to the
    // right of its middle, where there is no key yet.
    const POINT key = {Middle(first).x + 10 * (first.right - first.left + 1), Middle(first).y};
    // Opens the dialog for a new value, and Return presses its default button. The second key
    // shows that it was accepted.
    program.DoubleClick(hKeys, key.x, key.y);
    program.Key(VK_RETURN);
    EXPECT_EQ(program.Run([=] { return pKeys->GetItemCount(); }), 2);
    program.Press(hKeys, key.x, key.y, MK_RBUTTON);
    program.Release(hKeys, key.x, key.y, MK_RBUTTON);
    // Remove is the first entry of the menu, so one Down reaches it.
    program.Key(VK_DOWN);   // Remove
    program.Key(VK_RETURN);
    EXPECT_EQ(program.Run([=] { return pKeys->GetItemCount(); }), 1);
}

// Reads the green part of a skin's colour before, while and after a table drives the parameter.
TEST_F(EffectTool, AParameterThatIsGivenUpReturnsToTheSkinsOwnValue)
{
    Start("data\\FX\\flag.fxw");
    m_pProgram->Run([] {
        CToolFXElement& flag = *Manager().GetFirstEffectObject()->GetToolElement(0);
        // Picks the parameter that the table drives, by its place in the list; 0 gives it up.
        const auto choose = [&](int nParameter) {
            for (int i = 0; i < flag.GetPageCount(); ++i)
                if (flag.GetPage(i)->m_nPage == FXPAGE_CUSTOM) {
                    const int nSemantic = flag.GetPage(i)->FindItem(FXPROPERTY_SEMANTIC);
                    flag.GetItem(i, nSemantic)->m_nValue = nParameter;
                    flag.PropertyChanged(i, nSemantic);
                }
        };
        const auto getGreen = [&] {
            // Starts as zeros, so a message without an answer would read as 0. The check that the
            // skin's own value is above 0 rules that out, and makes the later 0 meaningful.
            float color[4] = {};
            Kernel().SendObjectMessage(flag.GetObjectIndex(), OBJMSG_GET_EDITABLE_PARAMETER, 0, 0, reinterpret_cast<intptr_t>(color));
            return color[1];
        };
        const float fOwn = getGreen();
        EXPECT_GT(fOwn, 0);
        choose(1);   // MaterialAmbient
        // The choice alone does not write to the skin; the element has to be shown and processed
        // at time 0 before the value of the table arrives there.
        flag.Show();
        flag.Process(0, 0);
        EXPECT_EQ(getGreen(), 0);   // a graph drives the first number only
        // No Process follows here, so the skin's own value has to come back as soon as the
        // parameter is given up.
        choose(0);
        EXPECT_EQ(getGreen(), fOwn);
    });
}

// Shows a colour table in its pane, then makes the tool drop that table and checks that the pane
// lets go of its keys.
TEST_F(EffectTool, NoPaneKeepsTheKeysOfAParameterThatAnotherSkinLacks)
{
    constexpr int nColor = 1, nLacking = 1000;   // a table type, and a parameter
    Start("data\\FX\\flag.fxw");
    GuiProgram& program = *m_pProgram;
    const std::string path = program.Run([=] {
        CToolFXElement& flag = *Manager().GetFirstEffectObject()->GetToolElement(0);
        // Chooses colour as the type of table, then a parameter number far beyond those the skin
        // has. That number stands for one that was valid with another skin.
        for (int i = 0; i < flag.GetPageCount(); ++i)
            if (flag.GetPage(i)->m_nPage == FXPAGE_CUSTOM)
                for (const auto& [nProperty, nValue] : {std::pair(FXPROPERTY_TABLE_TYPE, nColor), {FXPROPERTY_SEMANTIC, nLacking}}) {
                    const int nItem = flag.GetPage(i)->FindItem(nProperty);
                    flag.GetItem(i, nItem)->m_nValue = nValue;
                    flag.PropertyChanged(i, nItem);
                }
        return Manager().GetFirstEffectObject()->m_strName + "/" + flag.m_strName;
    });
    ClickRow(GetControl(ID_PANE_WORKSPACE, IDC_TREE), path + "/Custom Parameter1");
    auto* pColors = GetView<CTableColorView>(GetControl(ID_PANE_TABLE_COLOR, IDC_COLOR_TABLE));
    ASSERT_TRUE(pColors);
    // The colour table starts with two keys, which proves that the pane shows it before it is
    // taken away.
    EXPECT_EQ(program.Run([=] { return pColors->GetKeyCount(); }), 2);
    program.Run([] {
        CToolFXElement& entry = *Manager().GetFirstEffectObject()->GetToolElement(0)->m_pSource;
        // Loading the same file again is enough, since the parameters are checked against the skin
        // on each change. The path is passed as a copy, so that the argument is not the entry's
        // own member while the entry is being changed.
        EXPECT_TRUE(Manager().ChangeFile(entry, CString(entry.m_strFilePath)));
    });
    EXPECT_EQ(program.Boxes().size(), 1u);   // the parameter is reset, its table is a graph again
    // The pane has to be empty: the keys it showed belonged to the colour table, which no longer
    // exists.
    EXPECT_EQ(program.Run([=] { return pColors->GetKeyCount(); }), 0);
}
