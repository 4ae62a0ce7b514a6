// The manager's files: projects, exported effects and particle packages.
#include "FXToolManager.h"
#include "EngineReport.h"
#include "FXToolScene.h"
#include "FileDataStream.h"
#include "FilesElsewhere.h"
#include "PaneLink.h"
#include "StreamRecords.h"
#include "ToolFXMeshElement.h"
#include "ToolFXParticleElement.h"
#include "messages.h"
#include "resource.h"
#include "savefiles.h"
#include "twdiagnostics.h"
#include "twfilestream.h"
#include "twparticle.h"
#include "winfile.h"
#include <algorithm>
#include <cstring>

namespace {

constexpr float VERSION = 1.8f;
constexpr char PROJECT_MARK[] = "Tarnwell FX Project File";
// Marks are written as exactly 24 bytes. The project mark has 24 characters and goes out without
// its terminator; the export mark has 23, and the zero written out here fills the last byte.
constexpr char EXPORT_MARK[25] = "Tarnwell FX Export File\0";
constexpr int MARK_SIZE = 24;

void WriteHeader(CTwDataStream& stream, const char* pMark)
{
    stream.Write(pMark, MARK_SIZE, 0);
    WriteRaw(stream, VERSION);
}

// Reads a count and as many entries. On false, the list may hold those read so far, so callers
// pass a list of their own and drop it.
bool ReadEntries(CTwDataStream& stream, CToolFXElementList& entries)
{
    int nCount;
    if (!ReadRaw(stream, nCount) || nCount < 0)
        return false;
    for (int i = 0; i < nCount; ++i) {
        std::unique_ptr<CToolFXElement> pEntry = CreateFXElement(stream, false);
        if (!pEntry || !pEntry->LoadProject(stream, VERSION))
            return false;
        entries.push_back(std::move(pEntry));
    }
    return true;
}

}

/// What a project file holds, read as a whole before anything is replaced.
struct FXProject
{
    int nShowGrid = 1;
    FXSceneSettings Scene;
    // Colour and mesh keep these defaults when a project older than version 1.1 is read, since
    // ReadProject does not look for them there.
    COLORREF nBackgroundColour = 0xFF000000;
    CString strBackgroundMesh;
    CToolFXElementList Entries;
    std::vector<std::unique_ptr<CToolFXObject>> Objects;
};

// Always returns false, so that a caller can note the reason and give up in one statement.
bool CFXToolManager::Fail(const CString& strReason)
{
    m_strError = strReason;
    return false;
}

/// Together with the particles that are being edited. The user is told of files that lie elsewhere, since only their names are kept.
bool CFXToolManager::Save(const CString& strPath, const std::function<void(CTwDataStream&)>& write)
{
    m_strError.clear();
    // The generator writes the edited particles first, and 0 means success; if it fails, the file
    // itself is not written.
    if (!SaveFiles(strPath, [&] { return SendToGenerator(WM_FX_WRITE_PARTICLE) == 0 && TwSaveStream(strPath.c_str(), write); }))
        return false;
    // Sent only once everything is written, so that after a failed save the particles do not pass
    // for saved.
    SendToGenerator(WM_FX_PARTICLE_SAVED);
    std::set<CString> files;
    for (const auto& pEntry : m_ListEntries)
        files.insert(pEntry->m_strFilePath);
    TellOfFilesElsewhere(strPath, files);
    return true;
}

static void AddMissingTextures(int nSkin, std::set<CString>& files)
{
    std::vector<std::string> names;
    Kernel().QueryKernel(KERNEL_QUERY_SKIN_INFO, nSkin, reinterpret_cast<intptr_t>(&names));
    for (const std::string& name : names)
        if (!name.empty() && Kernel().FindTexture(name.c_str()) == -1)
            files.insert(name);
}

void CFXToolManager::TellFilesNotShown(const CToolFXElement* pOnly) const
{
    std::set<CString> files;
    // Without pOnly the background and all entries are looked at, with it that element alone.
    if (!pOnly)
        AddMissingTextures(m_nBackgroundSkin, files);
    if (!pOnly && m_nBackgroundSkin == -1 && !m_strBackgroundMesh.empty())
        files.insert(m_strBackgroundMesh);
    for (const auto& pEntry : m_ListEntries) {
        if (pOnly && pEntry.get() != pOnly)
            continue;
        if (const auto* pMesh = dynamic_cast<const CToolFXMeshElement*>(pEntry.get()))
            AddMissingTextures(pMesh->GetSkin(), files);
        const auto* pParticle = dynamic_cast<const CToolFXParticleElement*>(pEntry.get());
        const CTwParticleGroup* pGroup = pParticle ? pParticle->GetGroup() : nullptr;
        // Without a group the loop makes no pass, so entries of other types add nothing here.
        for (int i = 0; pGroup && i < pGroup->GetEmitterCount(); ++i)
            if (*pGroup->GetEmitterTexture(i) && pGroup->GetEmitter(i)->GetTexture() == -1)
                files.insert(pGroup->GetEmitterTexture(i));
    }
    CString strMissing;
    for (const CString& strFile : files)
        strMissing += "< " + strFile + " > : 파일을 찾을 수 없습니다.\n";
    // Both texts are made before the first box opens, and an empty one opens none.
    for (const CString& strText : {strMissing, ReportOtherFiles()})
        if (!strText.empty())
            ShowMessage(strText, "QMFXTool");
}

/// All that counts as a change.
void CFXToolManager::WriteWork(CTwDataStream& stream) const
{
    // The order is that of ReadProject after the scene settings, so the two must change together.
    // Grid and scene settings are left out: SaveProject writes them itself, and a turned camera
    // does not count as a change.
    WriteRaw(stream, m_nBackgroundColour);
    WriteString(stream, m_strBackgroundMesh);
    WriteRaw(stream, GetListCount());
    for (const auto& pEntry : m_ListEntries)
        pEntry->SaveProject(stream);
    WriteRaw(stream, GetObjectCount());
    for (const auto& pObject : m_Objects)
        pObject->SaveProject(stream);
}

std::vector<BYTE> CFXToolManager::GetWork() const
{
    // Writes the work into memory; the bytes serve as a snapshot, which SaveProject and
    // LoadProject keep in m_SavedWork.
    CMemFile file;
    CFileDataStream stream(&file);
    WriteWork(stream);
    return file.GetData();
}

bool CFXToolManager::SaveProject(const CString& strPath)
{
    const auto write = [this](CTwDataStream& stream) {
        WriteHeader(stream, PROJECT_MARK);
        // Without a scene, default settings follow the grid flag, so the layout of the file stays
        // the same.
        WriteRaw(stream, int(m_bShowGrid));
        (m_pScene ? m_pScene->GetSettings() : FXSceneSettings()).Write(stream);
        WriteWork(stream);
    };
    if (!Save(strPath, write))
        return false;
    // Only a successful save renews the snapshot; after a failure the earlier one still stands.
    m_SavedWork = GetWork();
    m_strProjectFolder = GetFolder(strPath);
    return true;
}

bool CFXToolManager::ReadProject(CTwDataStream& stream, float fVersion, FXProject& project) const
{
    int nCount;
    if (!ReadRaw(stream, project.nShowGrid) || !project.Scene.Read(stream))
        return false;
    if (fVersion >= 1.1f && (!ReadRaw(stream, project.nBackgroundColour) || !ReadString(stream, project.strBackgroundMesh)))
        return false;
    if (!ReadEntries(stream, project.Entries) || !ReadRaw(stream, nCount) || nCount < 0)
        return false;
    for (int i = 0; i < nCount; ++i) {
        project.Objects.push_back(std::make_unique<CToolFXObject>());
        CToolFXObject& object = *project.Objects.back();
        if (!object.LoadProject(stream, fVersion))
            return false;
        // Entries are read before the objects because each element looks up its source among them.
        for (int n = 0; n < object.GetElementCount(); ++n)
            object.GetToolElement(n)->ResolveSource(project.Entries);
    }
    return true;
}

/// A damaged project leaves the workspace as it was; a file of another kind empties it.
bool CFXToolManager::LoadProject(const CString& strPath)
{
    CTwFileStream stream(strPath.c_str());
    if (!stream.IsValid())
        return Fail(GetErrorText(GetLastError()));
    char szMark[MARK_SIZE];
    float fVersion;
    if (!ReadRaw(stream, szMark) || memcmp(szMark, PROJECT_MARK, MARK_SIZE) != 0 || !ReadRaw(stream, fVersion)) {
        Reset(true);
        return Fail("This is not a project of the effect tool.");
    }
    FXProject project;
    if (!ReadProject(stream, fVersion, project))
        return Fail("The file is damaged.");

    Reset(false);
    // Comes first, because m_strProjectFolder is taken from the data folder it sets.
    SetDataFolderOfFile(strPath);
    m_strProjectFolder = m_strDataFolder;
    m_bShowGrid = project.nShowGrid != 0;
    m_nBackgroundColour = project.nBackgroundColour;
    SetBackgroundMesh(project.strBackgroundMesh);
    // The owning pointers move but the entries stay at their addresses, so the sources found in
    // ReadProject still hold.
    m_ListEntries = std::move(project.Entries);
    m_Objects = std::move(project.Objects);
    const bool bLight = std::any_of(m_ListEntries.begin(), m_ListEntries.end(),
                                    [](const auto& pEntry) { return pEntry->GetType() == FX_ELEMENT_POINT_LIGHT; });
    if (!bLight)
        SendToPane(ID_PANE_PARTICLE_LIST, WM_FX_REBUILD, 1);
    for (const UINT nPane : {ID_PANE_PARTICLE_LIST, ID_PANE_WORKSPACE, ID_PANE_FRAME_CONTROL})
        SendToPane(nPane, WM_FX_REBUILD, 0);
    if (m_pScene)
        m_pScene->SetSettings(project.Scene);
    // Taken after the panes have been rebuilt, so whatever that changes in the work does not count
    // as a change by the user.
    m_SavedWork = GetWork();
    Start();
    return true;
}

bool CFXToolManager::Export(const CString& strPath)
{
    const CToolFXObject* pObject = GetFirstEffectObject();
    // All checks come before Save, so a refused export writes nothing.
    if (GetObjectCount() != 1)
        return Fail("The workspace needs exactly one effect object.");
    constexpr size_t nLongest = 511;   // of a file's name in an effect
    for (int i = 0; i < pObject->GetElementCount(); ++i) {
        const CToolFXElement &element = *pObject->GetToolElement(i), *pSource = element.m_pSource;
        // The source's bare file name in the folder of the export: exporting to fx\a with
        // art\smoke as the source gives fx\smoke. An element without an instance passes when that
        // file exists, and a point light passes without one.
        const CString strBeside = pSource ? GetFolder(strPath) + TwGetFileName(pSource->m_strFilePath.c_str()) : CString();
        if (element.GetType() != FX_ELEMENT_POINT_LIGHT && !element.HasInstance() && !TwFileExists(strBeside.c_str()))
            return Fail("< " + element.m_strName + " > : without its file the game cannot open the effect.");
        // Counts the bytes of the bare name without its folder: 511 pass, 512 are refused.
        if (pSource && strlen(TwGetFileName(pSource->m_strFilePath.c_str())) > nLongest)
            return Fail(pSource->m_strFilePath + "\nEffects cannot hold so long a name. Give the file a shorter one.");
        const auto* pMesh = dynamic_cast<const CToolFXMeshElement*>(pObject->GetToolElement(i));
        if (pMesh && !pMesh->CanExport())
            return Fail("< " + pMesh->m_strName + " > : its custom parameters need the skin file.");
    }
    const auto write = [=](CTwDataStream& stream) {
        WriteHeader(stream, EXPORT_MARK);
        pObject->Export(stream);
    };
    return Save(strPath, write);
}

static bool IsPackaged(const std::unique_ptr<CToolFXElement>& pEntry) { return pEntry->GetType() != FX_ELEMENT_POINT_LIGHT; }

bool CFXToolManager::SavePackage(const CString& strPath)
{
    const auto write = [this](CTwDataStream& stream) {
        // Count and loop use the same test; otherwise ReadEntries would expect more or fewer
        // entries than follow. A package has neither mark nor version.
        WriteRaw(stream, int(std::count_if(m_ListEntries.begin(), m_ListEntries.end(), IsPackaged)));
        for (const auto& pEntry : m_ListEntries)
            if (IsPackaged(pEntry))
                pEntry->SaveProject(stream);
    };
    return Save(strPath, write);
}

bool CFXToolManager::LoadPackage(const CString& strPath)
{
    CTwFileStream stream(strPath.c_str());
    if (!stream.IsValid())
        return Fail(GetErrorText(GetLastError()));
    CToolFXElementList entries;
    // All entries are read before the first is added, so a damaged package leaves the list as it
    // was.
    if (!ReadEntries(stream, entries))
        return Fail("The file is damaged.");
    SetDataFolderOfFile(strPath);
    // Adds to the list instead of replacing it. Entries that CanAddListEntry refuses are dropped
    // with the local list, and the load still succeeds.
    for (auto& pEntry : entries)
        if (CanAddListEntry(pEntry->m_strName, pEntry->m_strFilePath))
            AddListEntry(std::move(pEntry));
    SendToPane(ID_PANE_PARTICLE_LIST, WM_FX_REBUILD, 0);
    return true;
}
