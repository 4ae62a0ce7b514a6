#include "document.h"
#include "app.h"
#include "filereport.h"
#include "frame.h"
#include "savefiles.h"

constexpr const char* UNTITLED = "Untitled";

const MsgMap& CDocument::Map()
{
    static const MsgMap map{CCmdTarget::Map,
                            {Command<&CDocument::OnFileSave>(ID_FILE_SAVE), Command<&CDocument::OnFileSaveAs>(ID_FILE_SAVE_AS)}};
    return map;
}

CDocument::~CDocument()
{
    for (CView* pView : m_Views)
        pView->m_pDocument = nullptr;
}

bool CDocument::OnNewDocument()
{
    DeleteContents();
    m_strPath.clear();
    SetModifiedFlag(false);
    return true;
}

bool CDocument::OnOpenDocument(const char* szPath)
{
    CFile file;
    CFileException error;
    if (!file.Open(szPath, CFile::modeRead, &error))
        return ReportFile(szPath, "The file cannot be opened.", GetErrorText(error.m_nError));
    DeleteContents();
    bool bRead = false;
    CString strReason;
    try {
        CArchive archive(&file, CArchive::load);
        Serialize(archive);
        bRead = true;
    } catch (const CFileException& exception) {
        strReason = GetErrorText(exception.m_nError);
    } catch (const std::exception& exception) {
        strReason = exception.what();
    }
    if (!bRead) {   // what is left is no file's content
        ReportFile(szPath, "The file cannot be read.", strReason);
        DeleteContents();
        m_strPath.clear();
        SetTitle(UNTITLED);
    }
    SetModifiedFlag(false);
    return bRead;
}

bool CDocument::OnSaveDocument(const char* szPath)
{
    const bool bSaved = SaveFiles(szPath, [&] {
        FileSave save(szPath);
        CFile file(save.GetPath(), CFile::modeCreate | CFile::modeWrite);
        file.SetFilePath(szPath);
        CArchive archive(&file, CArchive::store);
        Serialize(archive);
        file.Close();
        return save.Commit();
    });
    if (bSaved)
        SetModifiedFlag(false);
    return bSaved;
}

void CDocument::OnCloseDocument()
{
    CSingleDocTemplate* pTemplate = AfxGetApp()->GetDocTemplate();
    if (pTemplate->m_pFrame)
        pTemplate->m_pFrame->DestroyWindow();
    pTemplate->m_pDocument = nullptr;
    DeleteContents();
    delete this;
}

void CDocument::Serialize(CArchive&) {}

bool CDocument::SaveModified()
{
    if (!IsModified())
        return true;
    const CString strName = m_strPath.empty() ? m_strTitle : m_strPath;
    switch (AfxMessageBox(("Save changes to " + strName + "?").c_str(), MB_YESNOCANCEL | MB_ICONQUESTION)) {
    case IDYES:
        return DoSave(m_strPath.empty() ? nullptr : m_strPath.c_str());
    case IDNO:
        return true;
    default:
        return false;
    }
}

bool CDocument::DoSave(const char* szPath)
{
    CString strPath = szPath ? szPath : "";
    if (strPath.empty()) {
        const CSingleDocTemplate* pTemplate = AfxGetApp()->GetDocTemplate();
        const CString strExtension = pTemplate->GetPart(CSingleDocTemplate::EXTENSION);
        const CString strFilter = pTemplate->GetPart(CSingleDocTemplate::FILTER) + "|*" + strExtension + "||";
        const CString strStart = m_strPath.empty() ? m_strTitle : m_strPath;
        CFileDialog dialog(false, strExtension.c_str(), strStart.c_str(), OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, strFilter.c_str(),
                           AfxGetMainWnd());
        dialog.m_strInitialDir = AfxGetApp()->m_strDocumentFolder;
        if (dialog.DoModal() != IDOK)
            return false;
        strPath = FollowFileLink(dialog.GetPathName());
    }
    if (!OnSaveDocument(strPath.c_str()))
        return false;
    SetPathName(strPath.c_str());
    return true;
}

void CDocument::OnFileSave() { DoSave(m_strPath.empty() ? nullptr : m_strPath.c_str()); }

void CDocument::OnFileSaveAs() { DoSave(nullptr); }

void CDocument::SetPathName(const char* szPath, bool bAddToRecent)
{
    m_strPath = szPath;
    CFileDialog::SetLastFile(m_strPath);
    const size_t nCut = m_strPath.find_last_of("\\/");
    SetTitle(nCut == CString::npos ? szPath : szPath + nCut + 1);
    if (nCut != CString::npos)
        AfxGetApp()->m_strDocumentFolder = m_strPath.substr(0, nCut + 1);
    if (bAddToRecent)
        AfxGetApp()->AddToRecentFileList(szPath);
}

void CDocument::SetTitle(const char* szTitle)
{
    m_strTitle = szTitle;
    if (auto* pFrame = dynamic_cast<CFrameWnd*>(AfxGetMainWnd()))
        pFrame->UpdateTitle();
}

void CDocument::UpdateAllViews(CView* pSender, LPARAM lHint, CObject* pHint)
{
    for (CView* pView : std::vector(m_Views)) {
        if (pView != pSender)
            pView->OnUpdate(pSender, lHint, pHint);
    }
}

void CDocument::AddView(CView* pView)
{
    m_Views.push_back(pView);
    pView->m_pDocument = this;
}

void CDocument::RemoveView(CView* pView)
{
    std::erase(m_Views, pView);
    pView->m_pDocument = nullptr;
}

CSingleDocTemplate::CSingleDocTemplate(UINT nID, const CRuntimeClass* pDocument, const CRuntimeClass* pFrame, const CRuntimeClass* pView)
    : m_nID(nID), m_pDocumentClass(pDocument), m_pFrameClass(pFrame), m_pViewClass(pView)
{}

CSingleDocTemplate::~CSingleDocTemplate() { delete m_pDocument; }

CString CSingleDocTemplate::GetPart(Part part) const
{
    const CString strAll = LoadText(m_nID);
    size_t nStart = 0;
    for (int i = 0; i < part; ++i) {
        nStart = strAll.find('\n', nStart);
        if (nStart == CString::npos)
            return "";
        ++nStart;
    }
    return strAll.substr(nStart, strAll.find('\n', nStart) - nStart);
}

bool CSingleDocTemplate::CreateFrame()
{
    CCreateContext context{m_pViewClass, m_pDocument, nullptr};
    m_pFrame = static_cast<CFrameWnd*>(m_pFrameClass->Create());
    if (m_pFrame->LoadFrame(m_nID, WS_OVERLAPPEDWINDOW, nullptr, &context))
        return true;
    m_pFrame = nullptr;
    return false;
}

CDocument* CSingleDocTemplate::OpenDocumentFile(const char* szPath, bool bMakeVisible)
{
    const bool bFirst = !m_pDocument;
    if (!bFirst && !m_pDocument->SaveModified())
        return nullptr;
    if (bFirst)
        m_pDocument = static_cast<CDocument*>(m_pDocumentClass->Create());
    if (!m_pFrame && !CreateFrame()) {
        delete std::exchange(m_pDocument, nullptr);
        return nullptr;
    }
    if (bFirst)
        m_pFrame->RecalcLayout();

    const CString strPath = szPath ? FollowFileLink(szPath) : "";
    if (szPath) {
        FinishSavesFor(strPath);
        NoteFile(strPath.c_str());   // the document may find that it cannot read all of it
    }
    const bool bOpened = szPath ? m_pDocument->OnOpenDocument(strPath.c_str()) : m_pDocument->OnNewDocument();
    if (!bOpened) {
        if (szPath)
            NoteFile(strPath.c_str(), false);
        if (bFirst)
            m_pDocument->OnCloseDocument();
        return nullptr;
    }
    if (szPath) {
        m_pDocument->SetPathName(strPath.c_str());
    } else {
        const CString strName = GetPart(DOCUMENT_NAME);
        m_pDocument->SetTitle(strName.empty() ? UNTITLED : strName.c_str());
    }
    CWinApp* pApp = AfxGetApp();
    if (!pApp->m_pMainWnd)
        pApp->m_pMainWnd = m_pFrame;
    m_pFrame->InitialUpdate();
    if (bMakeVisible && !bFirst)
        m_pFrame->ShowWindow(SW_SHOW);
    return m_pDocument;
}
