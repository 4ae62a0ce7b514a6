/*
 * Keeps the tool's workspace in one shared instance: list entries, effect objects whose elements
 * refer to those entries through m_pSource, and settings. Panes and gizmos are told to let go
 * before effects or elements are removed. Engine instances are remade in two steps, with the
 * kernel's posted deletions carried out in between. Playing sets effect states, while painting
 * moves the kernel on.
 */
#include "FXToolManager.h"
#include "EngineReport.h"
#include "FXToolScene.h"
#include "PaneLink.h"
#include "messages.h"
#include "mfc.h"
#include "resource.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include <algorithm>

CFXToolManager* CFXToolManager::ms_pInstance = nullptr;

CFXToolManager* CFXToolManager::GetInstance()
{
    if (!ms_pInstance)
        ms_pInstance = new CFXToolManager;
    return ms_pInstance;
}

// The destructor sends messages through Reset. The pointer is cleared only afterwards, so a
// GetInstance call meanwhile makes no second manager.
void CFXToolManager::DestroyInstance()
{
    delete ms_pInstance;
    ms_pInstance = nullptr;
}

/// Nothing may show what is about to go.
void CFXToolManager::UnbindPanes() const
{
    SendToPane(ID_PANE_PROPERTIES, WM_FX_SHOW_PAGE);
    SendToPane(ID_PANE_TABLE_GRAPH, WM_FX_SET_GRAPH_TABLE);
    SendToPane(ID_PANE_TABLE_COLOR, WM_FX_SET_COLOR_TABLE);
    SendToPane(ID_PANE_KEY_CONTROL, WM_FX_SET_KEY_TABLE);
    SendToPane(ID_PANE_KEY_CONTROL, WM_FX_SET_KEY_ELEMENT);
    if (m_pScene)
        m_pScene->ReleaseGizmos();
}

// Views let go first, then effects are destroyed before the entries their elements refer to, and
// the kernel's groups go last. The data folder, last error and window pointers stay. The
// destructor passes false, which skips the panes' rebuild and the snapshot.
void CFXToolManager::Reset(bool bNotify)
{
    UnbindPanes();
    SendToPane(ID_PANE_PARTICLE_PREVIEW, WM_FX_PREVIEW_ENTRY);
    SendToGenerator(WM_FX_EDIT_PARTICLE, 0, 1);
    m_Objects.clear();
    m_ListEntries.clear();
    SetBackgroundMesh("");
    if (Kernel().IsInitialized()) {
        Kernel().DeleteAllParticleObjects();
        Kernel().ProcessPostCommands();   // now, while their groups are there
        Kernel().DestroyAllParticleGroups();
        Kernel().FlushResources();
    }
    m_strProjectFolder.clear();
    m_bLoop = false;
    m_nNavigationMode = NAVIGATE_SELECT;
    m_nGizmoHover = HOVER_NOTHING;
    m_bShowGrid = true;
    m_nPreviewOption = 0;
    m_nBackgroundColour = 0xFF000000;
    if (!bNotify)
        return;
    for (const UINT nPane : {ID_PANE_PARTICLE_LIST, ID_PANE_FRAME_CONTROL, ID_PANE_WORKSPACE})
        SendToPane(nPane, WM_FX_REBUILD, 1);
    if (m_pScene)
        m_pScene->ResetViews();
    // Taken last, so that whatever the panes and views changed while rebuilding belongs to the
    // unmodified state and IsModified starts out false.
    m_SavedWork = GetWork();
    RedrawScene();
}

// Settings

void CFXToolManager::SetBackgroundMesh(const CString& strPath)
{
    m_strBackgroundMesh = strPath;
    if (m_nBackgroundObject != -1)
        Kernel().DeleteObject(m_nBackgroundObject);
    if (m_nBackgroundSkin != -1)
        Kernel().ReleaseSkin(m_nBackgroundSkin);
    m_nBackgroundObject = -1;
    Kernel().FlushResources();
    // LoadFile gets the member, not the parameter, so success leaves the full path in
    // m_strBackgroundMesh. Failure leaves the path as given.
    m_nBackgroundSkin = strPath.empty() ? -1 : LoadFile(m_strBackgroundMesh, [](const char* szPath) { return Kernel().ShareSkin(szPath); });
    if (m_nBackgroundSkin != -1)
        m_nBackgroundObject = Kernel().CreateSkyBoxObjectFromSkin(m_nBackgroundSkin);
}

void CFXToolManager::SetLoop(bool bLoop)
{
    m_bLoop = bLoop;
    for (const auto& pObject : m_Objects)
        pObject->SetLoop(bLoop);
}

void CFXToolManager::SetDataFolderOfFile(const CString& strPath) { m_strDataFolder = GetFolder(strPath); }

// Tries the kernel's full name for the path, then the data folder with the bare file name. strPath
// changes only when the loader accepts a file, and slot 0 counts as success. An empty path gives
// -1.
int CFXToolManager::LoadFile(CString& strPath, const std::function<int(const char*)>& load) const
{
    const char* szName = TwGetFileName(strPath.c_str());
    CString candidates[] = {Kernel().GetFullName(strPath.c_str()), m_strDataFolder + szName};
    if (szName == strPath.c_str())   // as projects name their files, which lie beside them
        std::swap(candidates[0], candidates[1]);
    for (const CString& strCandidate : candidates)
        if (!strPath.empty() && TwFileExists(strCandidate.c_str()))
            if (const int nSlot = load(strCandidate.c_str()); nSlot >= 0) {
                strPath = strCandidate;
                return nSlot;
            }
    return -1;
}

void CFXToolManager::RedrawScene()
{
    if (m_pScene)
        m_pScene->Invalidate();
}

void CFXToolManager::DeviceReset() const
{
    SendToPane(ID_PANE_PARTICLE_PREVIEW, WM_FX_DEVICE_RESET);
    SendToGenerator(WM_FX_DEVICE_RESET);
}

LRESULT CFXToolManager::SendToGenerator(UINT nMessage, WPARAM wParam, LPARAM lParam) const
{
    return m_pGenerator ? m_pGenerator->SendMessage(nMessage, wParam, lParam) : 0;
}

// Particle list

CToolFXElement* CFXToolManager::FindListEntry(const CString& strName) const
{
    for (const auto& pEntry : m_ListEntries)
        if (pEntry->m_strName == strName)
            return pEntry.get();
    return nullptr;
}

bool CFXToolManager::CanAddListEntry(const CString& strName, const CString& strPath, const CToolFXElement* pExcept) const
{
    const auto getFile = [](const CString& strPath) { return TwGetFileName(strPath.c_str()); };
    return std::none_of(m_ListEntries.begin(), m_ListEntries.end(), [&](const auto& pEntry) {
        const bool bSameFile = !strPath.empty() && _stricmp(getFile(pEntry->m_strFilePath), getFile(strPath)) == 0;
        return pEntry.get() != pExcept && (pEntry->m_strName == strName || bSameFile);
    });
}

bool CFXToolManager::ChangeFile(CToolFXElement& entry, const CString& strPath)
{
    const CString strOld = entry.m_strFilePath;
    // The entry and each element made from it release the file before the flush, so that they do
    // not hold the old contents when CreateInstance runs again.
    const auto read = [&](const CString& strFile) {
        entry.ReleaseFile();
        ForEachElement([&](CToolFXElement& element) {
            if (element.m_pSource == &entry)
                element.ReleaseFile();
        });
        Kernel().FlushResources();
        entry.m_strFilePath = strFile;
        entry.CreateInstance();
        return ReportOtherFiles();
    };
    m_strError = read(strPath);
    if (m_strError.empty() && !entry.HasInstance())
        m_strError = "파일 읽기에 실패하였습니다.\n" + strPath;
    // The result of going back is dropped, so m_strError keeps the reason the new file failed.
    if (!m_strError.empty())
        read(strOld);
    // Needed after a failure as well, since read released the files of the elements in both cases.
    RecreateElements();
    ForEachElement([&](CToolFXElement& element) {   // another skin has other parameters
        for (int i = 0; element.m_pSource == &entry && i < element.GetPageCount(); ++i)
            element.SetupCustomParameter(i);
    });
    SendToPane(ID_PANE_PROPERTIES, WM_FX_SHOW_PAGE, 0, -1);
    return m_strError.empty();
}

CToolFXElement* CFXToolManager::AddListEntry(std::unique_ptr<CToolFXElement> pEntry)
{
    m_ListEntries.push_back(std::move(pEntry));
    return m_ListEntries.back().get();
}

std::unique_ptr<CToolFXElement> CFXToolManager::RemoveListEntry(const CToolFXElement* pEntry)
{
    const auto found = std::find_if(m_ListEntries.begin(), m_ListEntries.end(), [=](const auto& p) { return p.get() == pEntry; });
    if (found == m_ListEntries.end())
        return nullptr;
    std::unique_ptr<CToolFXElement> pRemoved = std::move(*found);
    m_ListEntries.erase(found);
    return pRemoved;
}

bool CFXToolManager::IsListEntry(const CToolFXElement* pEntry) const
{
    return std::any_of(m_ListEntries.begin(), m_ListEntries.end(), [=](const auto& p) { return p.get() == pEntry; });
}

// Effect objects

CToolFXObject* CFXToolManager::AddEffectObject(std::unique_ptr<CToolFXObject> pObject)
{
    m_Objects.push_back(std::move(pObject));
    return m_Objects.back().get();
}

// Of equally long effects the first wins: with 40, 90 and 90 frames it is the second.
CToolFXObject* CFXToolManager::GetLongestEffect() const
{
    const auto longest = std::max_element(m_Objects.begin(), m_Objects.end(),
                                          [](const auto& a, const auto& b) { return a->GetTotalFrames() < b->GetTotalFrames(); });
    return longest == m_Objects.end() ? nullptr : longest->get();
}

CToolFXObject* CFXToolManager::FindEffectOf(const CToolFXElement& element) const
{
    for (const auto& pObject : m_Objects)
        if (pObject->FindElementIndex(&element) != -1)
            return pObject.get();
    return nullptr;
}

void CFXToolManager::RemoveEffectObject(const CToolFXObject* pObject)
{
    UnbindPanes();
    std::erase_if(m_Objects, [=](const auto& p) { return p.get() == pObject; });
    RedrawScene();
}

// Visits in list order, which RecreateElements relies on. The visitor must not add or remove
// effects or elements, as the loops run over the live lists.
void CFXToolManager::ForEachElement(const std::function<void(CToolFXElement&)>& visit) const
{
    for (const auto& pObject : m_Objects)
        for (int i = 0; i < pObject->GetElementCount(); ++i)
            visit(*pObject->GetToolElement(i));
}

// Takes the first free number: with Fire - 1 and Fire - 3 taken, Fire gives Fire - 2. Names in the
// particle list do not count.
CString CFXToolManager::MakeUniqueName(const CString& strBase) const
{
    for (int i = 1;; ++i)
        if (CString strName = strBase + " - " + std::to_string(i); !NameExists(strName))
            return strName;
}

CFXPropertyHost* CFXToolManager::FindHost(const CString& strName) const
{
    for (const auto& pObject : m_Objects)
        if (pObject->m_strName == strName)
            return pObject.get();
    return FindElement(strName);
}

CToolFXElement* CFXToolManager::FindElement(const CString& strName) const
{
    CToolFXElement* pFound = nullptr;
    ForEachElement([&](CToolFXElement& element) {
        if (!pFound && element.m_strName == strName)
            pFound = &element;
    });
    return pFound;
}

bool CFXToolManager::RemoveElement(CToolFXElement* pElement)
{
    for (const auto& pObject : m_Objects) {
        const int nIndex = pObject->FindElementIndex(pElement);
        if (nIndex == -1)
            continue;
        UnbindPanes();
        pObject->RemoveElement(nIndex);
        RedrawScene();
        return true;
    }
    return false;
}

CFXPropertyPage* CFXToolManager::FindPropertyPage(HTREEITEM hTreeItem) const
{
    CFXPropertyPage* pFound = nullptr;
    const auto search = [&](const CFXPropertyHost& host) {
        for (int i = 0; i < host.GetPageCount(); ++i)
            if (host.GetPage(i)->m_hTreeItem == hTreeItem)
                pFound = host.GetPage(i);
    };
    for (const auto& pObject : m_Objects)
        search(*pObject);
    ForEachElement(search);
    return pFound;
}

bool CFXToolManager::MoveElement(const CToolFXElement* pElement, bool bUp)
{
    for (const auto& pObject : m_Objects) {
        const int nFrom = pObject->FindElementIndex(pElement);
        const int nTo = bUp ? nFrom - 1 : nFrom + 1;
        // The test for -1 cannot be dropped: moving down from -1 would give 0, which passes the
        // range check in a filled effect that lacks the element.
        if (nFrom == -1 || nTo < 0 || nTo >= pObject->GetElementCount())
            continue;
        pObject->MoveElement(nFrom, nTo);
        RecreateElements();
        return true;
    }
    return false;
}

// An element may end exactly at nFrames: one ending at 90 allows 90, while 89 returns its name.
// False with an empty name means nFrames lies outside 1 to MOST_FRAMES.
bool CFXToolManager::CanSetTotalFrames(const CToolFXObject& effect, int nFrames, CString& strElement) const
{
    strElement.clear();
    for (int i = 0; i < effect.GetElementCount() && strElement.empty(); ++i)
        if (int(effect.GetToolElement(i)->GetEndFrame()) > nFrames)
            strElement = effect.GetToolElement(i)->m_strName;
    return strElement.empty() && nFrames >= 1 && nFrames <= MOST_FRAMES;
}

bool CFXToolManager::MouseInput(float x0, float y0, float x1, float y1, int nMode)
{
    bool bChanged = false;
    // With |= each effect gets the input even after one has changed, where || would stop there.
    for (const auto& pObject : m_Objects)
        bChanged |= pObject->MouseInput(x0, y0, x1, y1, nMode);
    return bChanged;
}

void CFXToolManager::DeleteSelectedKeys()
{
    if (!m_pScene)
        return;
    m_pScene->ReleaseGizmos();
    for (const auto& pObject : m_Objects)
        pObject->DeleteSelectedKeys();
    RedrawScene();
}

void CFXToolManager::ForEachElementDelete()
{
    ForEachElement([](CToolFXElement& element) { element.DeleteInstance(); });
    Kernel().ProcessPostCommands();   // until then the particles keep their places, which the new ones need
}

// IsValid is called for its side effect, not its answer: RecreateElements relies on it to bring
// back the instances deleted before.
void CFXToolManager::ForEachElementRecreate()
{
    ForEachElement([](CToolFXElement& element) { element.IsValid(); });
}

void CFXToolManager::RecreateElements()
{
    ForEachElementDelete();
    ForEachElementRecreate();
}

// Playing

bool CFXToolManager::Start()
{
    // One invalid effect stops the start before any frame is set. Success leaves the effects
    // paused at frame 0.
    for (const auto& pObject : m_Objects)
        if (!pObject->IsValid())
            return false;
    GoToFrame(0);
    RedrawScene();
    return true;
}

bool CFXToolManager::AnyPlaying() const
{
    return std::any_of(m_Objects.begin(), m_Objects.end(), [](const auto& p) { return p->GetPlayState() == FX_PLAY; });
}

void CFXToolManager::PauseAll()
{
    for (const auto& pObject : m_Objects)
        if (pObject->GetPlayState() == FX_PLAY)
            pObject->SetPlayState(FX_PAUSE, 0);
}

/// Goes on where it was paused. Effects that had ended there begin again only together with the others.
void CFXToolManager::TogglePlay()
{
    const auto isPaused = [](const auto& pObject) { return pObject->GetPlayState() == FX_PAUSE; };
    // With one effect paused and another ended, only the paused one goes on. With none paused, all
    // get FX_PLAY.
    const bool bResume = std::any_of(m_Objects.begin(), m_Objects.end(), isPaused);
    for (const auto& pObject : m_Objects)
        if (!bResume || isPaused(pObject))
            pObject->SetPlayState(bResume ? FX_RESUME : FX_PLAY, m_bLoop ? -1 : 0);
}

void CFXToolManager::GoToFrame(int nFrame)
{
    for (const auto& pObject : m_Objects) {
        // Clamped before the cast, which would turn -1 into 4294967295.
        pObject->SetFrame(DWORD(std::max(0, nFrame)));
        // Also pauses effects that had ended, so the next TogglePlay resumes them with the others.
        pObject->SetPlayState(FX_PAUSE, 0);
    }
}

// Undoes HideAll, updates the links and then moves the kernel on. Each call advances a frame, so
// it must not be repeated per view.
void CFXToolManager::PaintStep()
{
    Kernel().DeleteFinishedParticleObjects();
    for (const auto& pObject : m_Objects) {
        pObject->SetShow(true);
        pObject->UpdateLinks(0);
    }
    Kernel().AdvanceFXFrame();
}

// Processes mesh elements at the effect's current frame without advancing the kernel, so it can
// run for one view after another.
void CFXToolManager::TurnModelsToCamera()
{
    for (const auto& pObject : m_Objects)
        for (int i = 0; i < pObject->GetElementCount(); ++i)
            if (CToolFXElement* pElement = pObject->GetToolElement(i); pElement->GetType() == FX_ELEMENT_MESH)
                pElement->Process(pObject->GetCurrentFrame(), 0);
}

void CFXToolManager::HideAll()
{
    for (const auto& pObject : m_Objects)
        pObject->SetShow(false);
}
