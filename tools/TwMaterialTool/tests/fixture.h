#pragma once
#include "guitest.h"
#include "mainfrm.h"
#include "resource.h"
#include "twmtbridge.h"
#include "twregistry.h"
#include <filesystem>
#include <fstream>

/// The tool in a start folder with effects, a soldier and his movements. It draws fast, so that no test waits.
class MaterialTool : public testing::Test
{
protected:
    MaterialTool()
    {
        std::string path = std::filesystem::temp_directory_path() / "materialtoolXXXXXX";
        m_Folder = mkdtemp(path.data());
        for (const char* szPart :
             {"data/Material", "data/Interface/Font", "data/arrow.tm", "data/light.tm", "data/blank.dds", "data/PhysicsSetting.txt",
              "data/char/Soldier", "data/prop/Crate_BR.tm", "data/prop/Crate_BR.txt", "data/prop/Crate.dds"}) {
            const std::filesystem::path to = m_Folder / szPart;
            std::filesystem::create_directories(to.parent_path());
            std::filesystem::copy(std::filesystem::path(RUN_DIR) / szPart, to, std::filesystem::copy_options::recursive);
        }
        std::filesystem::copy(RUN_DIR "/fxc.exe", m_Folder / "fxc.exe");
        RegWriteDWORD(HKEY_LOCAL_MACHINE, SETTINGS_KEY, VALUE_FPS, 100);
    }
    ~MaterialTool() override
    {
        m_pProgram.reset();
        std::filesystem::remove_all(m_Folder);
    }

    void Start()
    {
        m_pProgram.reset();
        m_pProgram = std::make_unique<GuiProgram>("", ToDrivePath(m_Folder.string()).c_str());
        const auto isReady = [] { return CMainFrame::Get() && CMainFrame::Get()->IsWindowVisible(); };
        for (int i = 0; i < 10 && !m_pProgram->WaitFor(isReady); ++i)   // shaders that no cache holds yet take their time
            ;
        ASSERT_TRUE(m_pProgram->Run(isReady));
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

    std::filesystem::path m_Folder;
    std::unique_ptr<GuiProgram> m_pProgram;
};

inline std::string ReadBytes(const CString& strPath)
{
    std::ifstream file(ToLinuxPath(strPath.c_str()), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

inline void WriteBytes(const CString& strPath, const std::string& strBytes)
{
    std::ofstream(ToLinuxPath(strPath.c_str()), std::ios::binary) << strBytes;
}
