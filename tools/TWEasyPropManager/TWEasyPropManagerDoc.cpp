/*
 * Holds the skins of the work folder and connects them with the skin list, the attribute file and
 * the buffer indices by which the maps know props. Skins come from the folder as bare names; the
 * skin list goes through the tree, and the attribute file gives cells to registered skins alone,
 * so the list has to be read before it. m_BufferMap tells which numbers are taken, and the maps of
 * the game are searched before a number is given out, changed or dropped. Skins are addressed by
 * index, so records are appended, and they are dropped together when the folder changes.
 */
#include "TWEasyPropManagerDoc.h"
#include "MainFrm.h"
#include "PathSetDlg.h"
#include "TWAttrEditView.h"
#include "TWFileManager.h"
#include "TWPropInfoFormView.h"
#include "TWPropInfoListView.h"
#include "TWPropManTreeCtrl.h"
#include "TextReport.h"
#include "filenames.h"
#include "filereport.h"
#include "resource.h"
#include "savefiles.h"
#include "wintext.h"
#include <algorithm>

constexpr const char* PATH_SECTION = "WorkPath";
constexpr const char* PATH_ENTRY = "path";
constexpr const char* LIST_FILTER = "skinlist files (*.txt)|*.txt|All Files (*.*)|*.*||";

const MsgMap& CTWEasyPropManagerDoc::Map()
{
    using Doc = CTWEasyPropManagerDoc;
    static const MsgMap map{CDocument::Map,
                            {Command<&Doc::OnOpenSkinList>(ID_OPEN_SKIN_LIST), Command<&Doc::OnSaveSkinList>(ID_SAVE_SKIN_LIST),
                             Command<&Doc::OnPathSet>(ID_SET_PATH), Command<&Doc::OnLinkBrSkin>(ID_LINK_BR),
                             Command<&Doc::OnToggleAlpha>(ID_TOGGLE_ALPHA), Command<&Doc::OnCameraReset>(ID_CAMERA_RESET),
                             Command<&Doc::OnCameraInsight>(ID_CAMERA_INSIGHT), Update<&Doc::OnUpdateToggleAlpha>(ID_TOGGLE_ALPHA)}};
    return map;
}

CTWEasyPropManagerDoc::CTWEasyPropManagerDoc() : m_strStartFolder(GetCurrentFolder()), m_Preview(m_strStartFolder)
{
    const CString strStored = AfxGetApp()->GetProfileString(PATH_SECTION, PATH_ENTRY);
    // A stored path without a drive colon is relative: "data\prop" is looked up below the folder
    // that the tool was started in.
    if (!strStored.empty())
        SetWorkPath(strStored.find(':') == CString::npos ? m_strStartFolder + '\\' + strStored : strStored);
    AddNewSkins();
}

CTWEasyPropManagerDoc::~CTWEasyPropManagerDoc() = default;

/// Inside the start folder it is stored without it: started in another one, the tool works on the props there.
void CTWEasyPropManagerDoc::SetWorkPath(const CString& strFolder)
{
    // The backslash at the end keeps a neighbour out: C:\Tool2 is not inside C:\Tool. For
    // C:\Tool\data\prop the entry becomes data\prop.
    const CString strStart = m_strStartFolder + '\\';
    const bool bInside = _strnicmp(strFolder.c_str(), strStart.c_str(), strStart.size()) == 0;
    m_strWorkPath = AfxGetApp()->m_strDocumentFolder = strFolder;
    AfxGetApp()->WriteProfileString(PATH_SECTION, PATH_ENTRY, strFolder.c_str() + (bInside ? strStart.size() : 0));
    for (const char* szFile : {"\\SkinList.txt", "\\PropAttr.twattr"})
        NoteFile((strFolder + szFile).c_str(), false);   // the tool begins without them, so saving asks
}

/// The user is told of a file that does not open.
static bool CheckReadable(const CString& strPath)
{
    CFile file;
    CFileException error;
    return file.Open(strPath.c_str(), CFile::modeRead, &error) ||
           ReportFile(strPath, "The file cannot be opened.", GetErrorText(error.m_nError));
}

// Skins

PropSkinInfo* CTWEasyPropManagerDoc::GetSkin(int nIndex) const
{
    return nIndex >= 0 && nIndex < GetSkinCount() ? m_Skins[nIndex].get() : nullptr;
}

// Names match without regard to case, as file names do in Windows. pIndex may be null; without a
// match it gets -1.
PropSkinInfo* CTWEasyPropManagerDoc::FindSkin(const char* szName, int* pIndex) const
{
    const auto skin =
        std::find_if(m_Skins.begin(), m_Skins.end(), [=](const auto& p) { return _stricmp(p->strSkinName.c_str(), szName) == 0; });
    if (pIndex)
        *pIndex = skin == m_Skins.end() ? -1 : int(skin - m_Skins.begin());
    return skin == m_Skins.end() ? nullptr : skin->get();
}

PropSkinInfo* CTWEasyPropManagerDoc::FindBroken(const PropSkinInfo& skin, CMapNumbers& maps)
{
    PropSkinInfo* pBroken = FindSkin(GetBrokenName(skin.strSkinName).c_str());
    if (!pBroken || !pBroken->bRegistered)
        return nullptr;
    // The search can change the counterpart: a registered one without a number is given a free
    // one, since a link needs a number to point at. The list view is filled again to show it.
    if (pBroken->nBufferIndex == -1) {
        pBroken->nBufferIndex = FindFreeBufferIndex(0, 0, maps);
        RegisterBufferIndex(pBroken->nBufferIndex, pBroken->strSkinName);
        FindView<CTWPropInfoListView>()->Fill();
    }
    return pBroken;
}

PropSkinInfo* CTWEasyPropManagerDoc::FindByBufferIndex(int nBufferIndex) const
{
    const auto skin =
        std::find_if(m_Skins.begin(), m_Skins.end(), [=](const auto& p) { return p->bRegistered && p->nBufferIndex == nBufferIndex; });
    // Skins without a number share -1, so it must not find one of them.
    return nBufferIndex == -1 || skin == m_Skins.end() ? nullptr : skin->get();
}

bool CTWEasyPropManagerDoc::RegisterBufferIndex(int nBufferIndex, const CString& strSkin)
{
    // emplace keeps an existing entry, so a number stays with the skin that took it first, and
    // another skin gets false.
    return m_BufferMap.emplace(nBufferIndex, strSkin).first->second == strSkin;   // it may lie in two groups
}

void CTWEasyPropManagerDoc::ReleaseBufferIndex(int nBufferIndex)
{
    // The entry comes back if a registered skin still has the number. The skin that gives it up
    // must therefore have lost its number or its registration before the call, or it is entered
    // again.
    m_BufferMap.erase(nBufferIndex);
    for (const auto& pSkin : m_Skins) {
        if (nBufferIndex != -1 && pSkin->bRegistered && pSkin->nBufferIndex == nBufferIndex)
            RegisterBufferIndex(nBufferIndex, pSkin->strSkinName);
    }
}

/// The maps of the game, with the numbers of their props.
static std::map<CString, std::vector<int>> ReadMaps(const CString& strStartFolder)
{
    const CString strFolder = strStartFolder + "\\data\\map\\";
    std::map<CString, std::vector<int>> maps;
    for (const CString& strName : FindFileNames(strFolder + "*.twmap")) {
        TWFileManager map;
        if (map.LoadMap((strFolder + strName).c_str()))   // one that cannot be read uses nothing
            maps.emplace(strName, std::move(map.m_vecUsedType));
    }
    return maps;
}

bool CMapNumbers::Contains(int nNumber)
{
    // The maps are read at the first question and kept for the life of the object, so one object
    // should serve a whole operation.
    if (!std::exchange(m_bRead, true))
        for (const auto& [strName, used] : ReadMaps(m_strStartFolder))
            m_Numbers.insert(used.begin(), used.end());
    return m_Numbers.contains(nNumber);
}

/// The maps that have props of one of these numbers.
static std::vector<CString> FindMaps(const CString& strStartFolder, const std::vector<int>& numbers)
{
    std::vector<CString> maps;
    for (const auto& [strName, used] : ReadMaps(strStartFolder))
        if (std::find_first_of(used.begin(), used.end(), numbers.begin(), numbers.end()) != used.end())
            maps.push_back(strName);
    return maps;
}

/// Whether the numbers may go, although these files and skins know props by them.
static bool ConfirmLostNumbers(const std::vector<CString>& users)
{
    CString strQuestion = "These know a prop by the number that it loses:";
    for (const CString& strUser : users)
        strQuestion += '\n' + strUser;
    return users.empty() || AfxMessageBox((strQuestion + "\nGo on?").c_str(), MB_YESNO | MB_ICONWARNING) == IDYES;
}

// Decides whether the skin may change its number; the number itself is not set here. The refusals
// and the question come first, so a false leaves the links untouched. If 12 becomes 30, links to
// 12 are turned to 30, and with -1 they end up as none. If another registered skin also has the
// old number, the links stay, as they still lead somewhere.
bool CTWEasyPropManagerDoc::PrepareBufferIndex(const PropSkinInfo& skin, int nNew)
{
    const int nOld = skin.nBufferIndex;
    const auto findOther = [&](int nIndex) {
        const auto has = [&](const auto& p) { return p.get() != &skin && p->bRegistered && p->nBufferIndex == nIndex; };
        const auto other = std::find_if(m_Skins.begin(), m_Skins.end(), has);
        return nIndex == -1 || other == m_Skins.end() ? nullptr : other->get();
    };
    if (nNew == nOld)
        return true;
    if (IsReservedType(nNew)) {
        AfxMessageBox(('[' + std::to_string(nNew) + "] The map tool needs this number itself.").c_str(), MB_ICONWARNING);
        return false;
    }
    if (findOther(nNew)) {
        AfxMessageBox(('[' + std::to_string(nNew) + "] Buffer에 다른 Skin이 이미 등록되어 있습니다.").c_str(), MB_ICONWARNING);
        return false;
    }
    if (nOld == -1 || findOther(nOld))   // the other one answers to it
        return true;
    if (!ConfirmLostNumbers(FindMaps(m_strStartFolder, {nOld})))
        return false;
    for (const auto& pSkin : m_Skins)
        if (pSkin->nLinkID == nOld)
            pSkin->nLinkID = nNew;
    return true;
}

bool CTWEasyPropManagerDoc::ConfirmRemoval(const std::vector<int>& skins) const
{
    std::vector<int> numbers;
    for (const int nSkin : skins)
        if (GetSkin(nSkin)->nBufferIndex != -1)
            numbers.push_back(GetSkin(nSkin)->nBufferIndex);
    if (numbers.empty())
        return true;
    std::vector<CString> users = FindMaps(m_strStartFolder, numbers);
    for (int i = 0; i < GetSkinCount(); ++i) {
        // Skins that leave together do not count as users of each other, so removing an intact
        // prop along with its broken one asks nothing about their link.
        const bool bStays = GetSkin(i)->bRegistered && std::find(skins.begin(), skins.end(), i) == skins.end();
        if (bStays && std::find(numbers.begin(), numbers.end(), GetSkin(i)->nLinkID) != numbers.end())
            users.push_back(GetSkin(i)->strSkinName);
    }
    return ConfirmLostNumbers(users);
}

int CTWEasyPropManagerDoc::FindFreeBufferIndex(int nFrom, int nTo, CMapNumbers& maps) const
{
    if (nFrom == 0 && nTo == 0)
        nTo = BUFFER_COUNT;
    // nTo is exclusive and 0 is not given out: 10 and 20 try 10 to 19, while 0 and 0 try 1 to
    // BUFFER_COUNT - 1.
    for (int i = std::max(nFrom, 1); i < std::min(nTo, BUFFER_COUNT); ++i) {
        // The maps come last in the test, since asking them the first time loads them all.
        if (!m_BufferMap.contains(i) && !IsReservedType(i) && !maps.Contains(i))
            return i;
    }
    return -1;
}

// Appends a record for each skin file that has none yet and returns how many. Existing records
// keep their index and, being held by pointer, their address; one whose file is gone stays.
int CTWEasyPropManagerDoc::AddNewSkins()
{
    const size_t nBefore = m_Skins.size();
    if (m_strWorkPath.empty())
        return 0;
    for (const CString& strName : FindFileNames(m_strWorkPath + "\\*.skin")) {
        if (FindSkin(strName.c_str()))
            continue;
        m_Skins.push_back(std::make_unique<PropSkinInfo>());
        m_Skins.back()->strSkinName = strName;
    }
    return int(m_Skins.size() - nBefore);
}

void CTWEasyPropManagerDoc::OnLinksChanged()
{
    SetListModified();
    FindView<CTWPropInfoFormView>()->Refresh();
    FindView<CTWPropInfoListView>()->ShowValues();
}

void CTWEasyPropManagerDoc::SelectSkin(int nIndex)
{
    m_Preview.ShowProp(GetSkin(nIndex));
    RedrawPreview();
}

void CTWEasyPropManagerDoc::RedrawPreview() const
{
    if (auto* pView = FindView<CTWAttrEditView>())
        pView->Invalidate(false);
}

/// Tree and views let go of the old skins before they are deleted. Their files are no longer the ones to save to.
void CTWEasyPropManagerDoc::ChangeFolder(const CString& strFolder)
{
    SetWorkPath(strFolder);
    SelectSkin(-1);
    if (CTWPropManTreeCtrl* pTree = CMainFrame::GetTree())
        pTree->Reset();
    if (auto* pForm = FindView<CTWPropInfoFormView>())
        pForm->ShowSkin(-1, "");
    ReleaseAllBufferIndices();
    m_Skins.clear();
    // The base version is named, so this class's own question for a folder and refresh of the
    // preview do not run here.
    CDocument::OnNewDocument();
    SetTitle("Untitled");
    m_strSkinList.clear();
    m_bListModified = false;
    AddNewSkins();
    if (auto* pList = FindView<CTWPropInfoListView>())
        pList->Fill();
}

void CTWEasyPropManagerDoc::OnPathSet()
{
    constexpr const char* szSame =
        "기존의 패스명과 동일합니다.\r\n여기에 새로 데이터를 추가 하시겠습니까??\r\n중복된 파일 이름은 추가되지 않습니다.\r\n"
        "(YES:추가 NO:새로리스트작성 CANCEL:취소)";
    const CString strUsual = m_strStartFolder + "\\data\\prop";   // also the preview's folder
    CPathSetDlg dialog(m_strWorkPath.empty() ? strUsual : m_strWorkPath, AfxGetMainWnd());
    if (dialog.DoModal() != IDOK || dialog.m_strPath.empty())
        return;
    const bool bSame = _stricmp(dialog.m_strPath.c_str(), m_strWorkPath.c_str()) == 0;
    // Another folder counts as a no to the question and starts a new list. The same folder leaves
    // the choice: yes adds its new files, no starts over, cancel changes nothing.
    const int nAnswer = bSame ? AfxMessageBox(szSame, MB_YESNOCANCEL | MB_ICONQUESTION) : IDNO;
    if (nAnswer == IDYES)
        AfxMessageBox((std::to_string(AddNewSkins()) + "개의 skin을 추가하였습니다.").c_str());
    else if (nAnswer == IDNO && SaveModified())
        ChangeFolder(dialog.m_strPath);
}

// The prop attribute file

bool CTWEasyPropManagerDoc::OnNewDocument()
{
    if (!CDocument::OnNewDocument())
        return false;
    if (m_strWorkPath.empty())
        OnPathSet();
    m_Preview.ShowProp(m_Preview.GetProp());
    RedrawPreview();
    return true;
}

// Skins and cells stay; code that replaces the cells has to call ClearCells as well.
void CTWEasyPropManagerDoc::DeleteContents()
{
    CDocument::DeleteContents();
    m_Preview.DeleteObjects();
    m_bAttrFileLoaded = false;
    m_nLostGrids = 0;
}

bool CTWEasyPropManagerDoc::OnOpenDocument(const char* szPath)
{
    TWPropAttrFile file;
    if (!CheckReadable(szPath))
        return false;
    // The file is read completely before anything is cleared, so a damaged one leaves the present
    // cells in place.
    if (!file.Read(szPath)) {
        ReportFile(szPath, "The file cannot be read.", "It is damaged.");
        return false;
    }
    DeleteContents();
    ClearCells();
    for (const TWPropAttrRecord& record : file.m_vecRecord) {
        PropSkinInfo* pSkin = FindSkin(record.szName);
        // A record is taken over when its skin is in the prop tree. The others are not kept,
        // merely counted, so that saving over this file can warn.
        if (pSkin && pSkin->bRegistered)
            pSkin->Read(record);
        else
            ++m_nLostGrids;
    }
    m_bAttrFileLoaded = true;
    SetModifiedFlag(false);
    // DeleteContents made the preview forget its objects, so the same prop is shown once more;
    // this also gives its grid the size of the model again.
    m_Preview.ShowProp(m_Preview.GetProp());
    if (m_nLostGrids > 0 && m_nLostGrids == int(file.m_vecRecord.size()))
        AfxMessageBox("No group has the props of this file. Open Skinlist.txt, which opens it again.");
    return true;
}

void CTWEasyPropManagerDoc::ClearCells()
{
    for (const auto& pSkin : m_Skins)
        pSkin->grid = {pSkin->grid.nType, 0, 0, {}};
}

/// Whether the user gives up what the file holds and the tool could not take over.
static bool AcceptLoss(const CString& strWhat, int nLost)
{
    const CString strText = strWhat + ' ' + std::to_string(nLost) + "개는 저장되지 않습니다.\r\n저장하시겠습니까?";
    return nLost == 0 || AfxMessageBox(strText.c_str(), MB_YESNO | MB_ICONWARNING) == IDYES;
}

/// Values that were typed into a cell or the form but not applied do not count yet. false: one is refused.
static bool FinishEdits(const CTWEasyPropManagerDoc& doc)
{
    if (auto* pList = doc.FindView<CTWPropInfoListView>())
        pList->StoreOpenCell();
    auto* pForm = doc.FindView<CTWPropInfoFormView>();
    return !pForm || pForm->OfferChanges();
}

bool CTWEasyPropManagerDoc::OnSaveDocument(const char* szPath)
{
    if (!FinishEdits(*this))
        return false;
    // Saving over the file that was read would destroy the records that the tool could not take
    // over; another path leaves them whole and asks nothing.
    if (_stricmp(szPath, GetPathName().c_str()) == 0 && !AcceptLoss("읽을 때 Skinlist에 등록되지 않은 Prop의 속성", m_nLostGrids))
        return false;
    TWPropAttrFile file;
    for (const auto& pSkin : m_Skins) {
        // A grid without marked cells gets no record, so a prop whose last mark was removed drops
        // out of the file.
        if (!pSkin->grid.IsEmpty())
            file.m_vecRecord.push_back(pSkin->MakeRecord());
    }
    if (!SaveFiles(szPath, [&] { return file.Write(szPath); }))
        return false;
    m_nLostGrids = 0;
    m_bAttrFileLoaded = true;
    SetModifiedFlag(false);
    AfxMessageBox((std::to_string(file.m_vecRecord.size()) + " 개의 속성을 저장하였습니다.").c_str());
    return true;
}

bool CTWEasyPropManagerDoc::SaveModified()
{
    if (!FinishEdits(*this))
        return false;
    // The list is settled before the attribute file, for which the base class asks. Cancel, a
    // refused edit or a save that fails gives false, and callers must then leave the data alone.
    if (m_bListModified) {
        const int nAnswer = AfxMessageBox("Skinlist가 변경되었습니다. 저장하시겠습니까?", MB_YESNOCANCEL | MB_ICONQUESTION);
        if (nAnswer == IDCANCEL || (nAnswer == IDYES && !SaveSkinList()))
            return false;   // after a no it stays changed: the tool may go on with it
    }
    return CDocument::SaveModified();
}

// The skin lists

void CTWEasyPropManagerDoc::OnOpenSkinList()
{
    CFileDialog dialog(true, "*.txt", nullptr, OFN_HIDEREADONLY | OFN_FILEMUSTEXIST, LIST_FILTER, AfxGetMainWnd());
    dialog.m_strTitle = "Skinlist";
    dialog.m_strInitialDir = m_strWorkPath;
    if (dialog.DoModal() != IDOK)
        return;
    const CString strPath = dialog.GetPathName();
    TWSkinList list;
    if (!CheckReadable(strPath) || !SaveModified())
        return;
    if (!list.ReadText(strPath.c_str())) {
        ReportFile(strPath, "The file cannot be read.", "It is damaged.");
        return;
    }
    const CString strFolder = strPath.substr(0, strPath.rfind('\\'));
    // Files that were added to the folder since are taken up first, or the list's lines for them
    // would count as lost.
    AddNewSkins();
    if (m_Skins.empty())   // no folder was chosen yet, or it is gone
        ChangeFolder(strFolder);
    NoteFile(strPath.c_str());
    m_strSkinList = strPath;
    m_nLostSkins = CMainFrame::GetTree()->Read(list);
    m_bListModified = false;
    // A flag that is still set after SaveModified means that the cell changes were given up. It is
    // cleared so that opening the attribute file does not ask again, but remembered because the
    // cells themselves are still there.
    const bool bGivenUp = IsModified();   // the user was asked already
    SetModifiedFlag(false);

    const CString strAttr = strFolder + "\\PropAttr.twattr";
    const bool bStandard = _stricmp(dialog.GetFileName().c_str(), "skinlist.txt") == 0;
    // Given-up cells go in one of three ways: the standard attribute file replaces them, the open
    // file is read again, or they are cleared. The standard file is tried for a list named
    // skinlist.txt alone.
    if (bStandard && AfxGetApp()->OpenDocumentFile(strAttr.c_str()))
        AfxMessageBox("기본 파일인 'PropAttr.twattr' 파일을 로드 하였습니다.");
    else if (bGivenUp && (GetPathName().empty() || !OnOpenDocument(CString(GetPathName()).c_str())))
        ClearCells();
    FindView<CTWPropInfoListView>()->Fill();
}

void CTWEasyPropManagerDoc::WriteReport(const char* szFile, const CString& strText) const
{
    const CString strPath = m_strStartFolder + '\\' + szFile;
    // If writing fails, nothing is shown, so an older report is not taken for the new one.
    if (SaveFiles(strPath, [&] { return SaveTextReport(strPath.c_str(), strText); }))
        ShowTextReport(strPath.c_str());
}

bool CTWEasyPropManagerDoc::SaveSkinList()
{
    if (!FinishEdits(*this))
        return false;
    CFileDialog dialog(false, "*.txt", m_strSkinList.c_str(), OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, LIST_FILTER, AfxGetMainWnd());
    dialog.m_strTitle = "Skinlist";
    dialog.m_strInitialDir = m_strWorkPath;
    if (dialog.DoModal() != IDOK)
        return false;
    const TWSkinList list = CMainFrame::GetTree()->MakeList();
    const CString strPath = dialog.GetPathName();
    // As with the attribute file, writing elsewhere leaves the old list whole, so the loss matters
    // for the same path alone.
    if (_stricmp(strPath.c_str(), m_strSkinList.c_str()) == 0 && !AcceptLoss("읽을 때 폴더에 없던 Prop", m_nLostSkins))
        return false;
    if (!SaveFiles(strPath, [&] { return list.WriteText(strPath.c_str()); }))
        return false;
    m_strSkinList = strPath;
    m_nLostSkins = 0;
    m_bListModified = false;
    // The text list is saved by now, so declining or cancelling the binary one does not make the
    // result false.
    if (AfxMessageBox("Skinlist file을 저장하였습니다.\r\nlist를 Binary파일로 저장하시겠습니까?", MB_YESNO | MB_ICONQUESTION) == IDYES)
        SaveSkinListBinary();
    // Fresh files of the folder are taken up before the report, which lists them as unused.
    AddNewSkins();
    CString strUnused = "** Prop 폴더에 있으나, 등록 안된 Prop 들 **\n\n";
    for (const auto& pSkin : m_Skins) {
        if (!pSkin->bRegistered)
            strUnused += pSkin->strSkinName + '\n';
    }
    WriteReport("UnusedProps.txt", strUnused);
    return true;
}

void CTWEasyPropManagerDoc::SaveSkinListBinary()
{
    // The proposed name follows the text list, skinlist.txt giving skinlist.dat, so m_strSkinList
    // has to be set before.
    const CString strName = m_strSkinList.substr(0, m_strSkinList.rfind('.')) + ".dat";
    CFileDialog dialog(false, "*.dat", strName.c_str(), OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT,
                       "skinlist data files (*.dat)|*.dat|All Files (*.*)|*.*||", AfxGetMainWnd());
    dialog.m_strTitle = "Skinlist";
    dialog.m_strInitialDir = m_strWorkPath;
    if (dialog.DoModal() != IDOK)
        return;
    const TWSkinList list = CMainFrame::GetTree()->MakeList();
    const CString strPath = dialog.GetPathName();
    if (!SaveFiles(strPath, [&] { return list.WriteBinary(strPath.c_str()); }))
        return;
    const auto nSkins = std::count_if(list.m_vecLine.begin(), list.m_vecLine.end(), [](const auto& line) { return !line.bGroup; });
    AfxMessageBox(('[' + dialog.GetFileName() + "] " + std::to_string(nSkins) + "개의 데이터를 저장하였습니다.").c_str());
}

void CTWEasyPropManagerDoc::OnLinkBrSkin()
{
    if (!FinishEdits(*this))
        return;
    CString strLinks;
    // One object for the whole run, so FindBroken loads the maps once at most, however many
    // numbers it gives out.
    CMapNumbers maps(m_strStartFolder);
    for (const auto& pSkin : m_Skins) {
        // The broken skin's own link is not touched here: the turn of its intact partner writes
        // it, and that may already be over.
        if (pSkin->strSkinName.find("_BR.") != CString::npos) {
            pSkin->nBroken = 0;
            continue;
        }
        // The link goes both ways. With oak.skin at 12 and oak_BR.skin at 40, the first gets link
        // 40 and nBroken 1, the second link 12 and nBroken 0. Without a registered counterpart the
        // link becomes -1.
        PropSkinInfo* pBroken = FindBroken(*pSkin, maps);
        pSkin->nLinkID = pBroken ? pBroken->nBufferIndex : -1;
        pSkin->nBroken = pBroken != nullptr;
        if (!pBroken)
            continue;
        pBroken->nLinkID = pSkin->nBufferIndex;
        strLinks += "P: [" + pSkin->strSkinName + "][" + std::to_string(pSkin->nBufferIndex) + "] \t\t C: [" + pBroken->strSkinName + "][" +
                    std::to_string(pBroken->nBufferIndex) + "]\n";
    }
    OnLinksChanged();
    if (!strLinks.empty())
        WriteReport("EPM_BRResult.txt", "** 연결된 Skin들 **\n\n" + strLinks);
}

// The preview

void CTWEasyPropManagerDoc::OnToggleAlpha()
{
    // The change shows with the next paint, which RedrawPreview asks for by invalidating the view.
    m_Preview.ToggleAlpha();
    RedrawPreview();
}

void CTWEasyPropManagerDoc::OnCameraReset()
{
    m_Preview.ResetCamera();
    RedrawPreview();
}

void CTWEasyPropManagerDoc::OnCameraInsight()
{
    m_Preview.SetCameraInsight();
    RedrawPreview();
}
