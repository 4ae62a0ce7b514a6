/*
 * Gives each test a folder of its own, a map tool running on it and shortcuts to document and
 * view. Start ends a program that still runs, launches the next one, waits for its window and
 * switches to the camera from above. The static helpers work on the document directly and belong
 * inside Run. The others turn places of the map into points of the window and call Run themselves.
 */
#pragma once
#include "MainFrm.h"
#include "TWMapEditView.h"
#include "TWTriggerTypes.h"
#include "resource.h"
#include "testing/toolfixture.h"
#include <cmath>
#include <cstring>
#include <variant>

/// The tool on a small map of its own, seen from above. Tests point at places of the map.
class MapTool : public ToolFixture
{
protected:
    MapTool()
    {
        std::filesystem::create_directory(Linux("data"));
        // Links save copying the data. Writing through one changes the shared files, so a test
        // that writes must first put a copy in its place. Of char, only one folder is linked in.
        for (const auto& part : std::filesystem::directory_iterator(RUN_DIR "/data"))
            if (part.path().filename() != "char")
                std::filesystem::create_directory_symlink(part.path(), Linux("data/" + part.path().filename().string()));
        std::filesystem::create_directory(Linux("data/char"));
        std::filesystem::create_directory_symlink(RUN_DIR "/data/char/C_LS_SL1", Linux("data/char/C_LS_SL1"));
        std::filesystem::create_directory(Linux("maps"));
    }
    ~MapTool() override { Close(); }

    void Close()
    {
        if (m_pProgram) {
            // With the flag cleared, closing asks nothing about unsaved work.
            m_pProgram->Run([] { Doc().SetModifiedFlag(false); });
            m_pProgram->Boxes();   // the next program begins without them
        }
        m_pProgram.reset();
    }

    void Start(const char* szMap = "")
    {
        Close();
        Launch(szMap);
        ASSERT_NO_FATAL_FAILURE(WaitForWindow());
        ASSERT_EQ(m_pProgram->Boxes(), std::vector<CString>());
        m_pProgram->Command(ID_TOP_CAMERA);
    }

    static CTWMapToolDoc& Doc() { return *CTWMapToolDoc::Get(); }
    static TWTriggerManager& Manager() { return Doc().m_Triggers; }

    static void ChangeFog()
    {
        // Adds to the value instead of setting it, so repeated calls each make a new difference.
        Doc().m_Map.m_Env.fFogEnd += 1;
        Doc().SetModifiedFlag();
    }

    static void AddTroop(const char* szName)
    {
        Doc().CreateTroop(5000, 5000, 7000, 8000);
        // The new troop is the last one. The name must fit into its szName array.
        strcpy(Doc().m_Troops.GetItems().back()->szName, szName);
    }

    using Values = std::vector<std::variant<int, const char*>>;
    static void AddCondition(int nType, const Values& values)   // to the last trigger
    {
        // Needs a trigger to be there already. The item made from the template is then the last
        // one of that trigger.
        CTwTrigger& trigger = *Manager().m_Triggers.back();
        Manager().AddConditionFromTemplate(&trigger, FindTemplate(Manager().m_ConditionTemplates, nType));
        SetValues(*trigger.m_Conditions.back(), values);
    }
    static void AddAction(int nType, const Values& values)
    {
        CTwTrigger& trigger = *Manager().m_Triggers.back();
        Manager().AddActionFromTemplate(&trigger, FindTemplate(Manager().m_ActionTemplates, nType));
        SetValues(*trigger.m_Actions.back(), values);
    }
    static void SetValues(CTwTriggerItem& item, const Values& values)
    {
        // Takes one value for each parameter, in order. Whole numbers serve integer and float
        // parameters alike; a value of the wrong kind makes std::get throw.
        ASSERT_EQ(item.m_Params.size(), values.size());
        for (size_t i = 0; i < values.size(); ++i) {
            if (item.m_Params[i].IsString())
                item.m_Params[i].SetString(std::get<const char*>(values[i]));
            else if (item.m_Params[i].IsInteger())
                item.m_Params[i].SetInt(std::get<int>(values[i]));
            else
                item.m_Params[i].SetFloat(float(std::get<int>(values[i])));
        }
    }

    HWND View()
    {
        return m_pProgram->Run([] { return Doc().GetEditWindow(); });
    }

    /// Where a place of the map appears in the view.
    POINT At(float x, float z)
    {
        return m_pProgram->Run([=] {
            POINT point{-1, -1};
            // Rendered first, so that the projection uses the camera as it is now.
            Doc().m_Scene.Render();
            ProjectToView(*Doc().m_Scene.GetCamera(), {x, TerrainHeightAt(x, z, Doc().m_Map.m_Height), z}, Doc().m_Scene.GetViewSize(),
                          point);
            return point;
        });
    }
    void ClickAt(float x, float z, UINT nFlags = MK_LBUTTON)
    {
        const POINT point = At(x, z);
        m_pProgram->Click(View(), point.x, point.y, nFlags);
    }
    void DragOver(std::vector<std::pair<float, float>> places, UINT nFlags = MK_LBUTTON)
    {
        // Projects all places before the drag begins, because the drag itself may change the
        // ground or the view.
        std::vector<POINT> points;
        for (const auto& [x, z] : places)
            points.push_back(At(x, z));
        m_pProgram->Drag(View(), points, nFlags);
    }
    float HeightAt(float x, float z)
    {
        return m_pProgram->Run([=] { return TerrainHeightAt(x, z, Doc().m_Map.m_Height); });
    }
};
