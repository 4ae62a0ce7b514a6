/*
 * Prepares the data folder and settings for the tests of the material tool, launches it, and gives
 * them short ways to its paths, its open command and its two main singletons.
 */
#pragma once
#include "mainfrm.h"
#include "resource.h"
#include "testing/toolfixture.h"
#include "twmtbridge.h"
#include "twregistry.h"

/// The tool in a start folder with effects, a soldier and his movements. It draws fast, so that no test waits.
class MaterialTool : public ToolFixture
{
protected:
    MaterialTool()
    {
        AddParts({"fxc.exe", "data/Material", "data/Interface/Font", "data/arrow.tm", "data/light.tm", "data/blank.dds",
                  "data/PhysicsSetting.txt", "data/char/Soldier", "data/prop/Crate_BR.tm", "data/prop/Crate_BR.txt",
                  "data/prop/Crate.dds"});
        RegWriteDWORD(HKEY_LOCAL_MACHINE, SETTINGS_KEY, VALUE_FPS, 100);
    }

    void Start()
    {
        // The old program ends before the next is launched, so a second Start() in one test meets
        // what the first left behind.
        m_pProgram.reset();
        Launch();
        // An ASSERT leaves just its own function; the macro makes Start() return too.
        ASSERT_NO_FATAL_FAILURE(WaitForWindow());
        ASSERT_EQ(m_pProgram->Boxes(), std::vector<CString>());
    }

    CString GetPath(const char* szFile) { return m_pProgram->GetFolder() + "\\data\\" + szFile; }

    void Open(const CString& strPath)
    {
        m_pProgram->ChooseFile(strPath.c_str());
        m_pProgram->Command(ID_FILE_OPEN);
    }

    static CTwMeshInfoMgr& Info() { return *CTwMeshInfoMgr::GetInstance(); }
    static CTwMTBridge& Bridge() { return *CTwMTBridge::GetInstance(); }
};
