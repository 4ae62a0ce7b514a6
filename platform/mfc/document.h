#pragma once
#include "file.h"
#include "msgmap.h"

class CFrameWnd;
class CView;

/// What a program's window shows: it is made new, opened, changed and saved. Its views show it.
class CDocument : public CCmdTarget
{
public:
    MESSAGE_MAP;

    ~CDocument() override;

    virtual bool OnNewDocument();
    /// Opens and reads the file; false after the user was told why it could not.
    virtual bool OnOpenDocument(const char* szPath);
    /// Writes beside the file and then puts it in its place; on failure the old file stays.
    virtual bool OnSaveDocument(const char* szPath);
    virtual void OnCloseDocument();
    virtual void DeleteContents() {}
    virtual void Serialize(CArchive& archive);
    /// Asks whether changes are to be saved; false: the user cancelled.
    virtual bool SaveModified();
    virtual bool IsModified() { return m_bModified; }
    virtual void SetModifiedFlag(bool bModified = true) { m_bModified = bModified; }

    /// Saves under a name; without one the user is asked for it. false: cancelled or failed.
    virtual bool DoSave(const char* szPath);
    void OnFileSave();
    void OnFileSaveAs();

    const CString& GetPathName() const { return m_strPath; }
    virtual void SetPathName(const char* szPath, bool bAddToRecent = true);
    const CString& GetTitle() const { return m_strTitle; }
    virtual void SetTitle(const char* szTitle);

    const std::vector<CView*>& GetViews() const { return m_Views; }
    /// The first view of that class; null: there is none.
    template <class View>
    View* FindView() const
    {
        for (CView* pView : m_Views)
            if (auto* pFound = dynamic_cast<View*>(pView))
                return pFound;
        return nullptr;
    }
    void UpdateAllViews(CView* pSender, LPARAM lHint = 0, CObject* pHint = nullptr);
    void AddView(CView* pView);
    void RemoveView(CView* pView);

private:
    CString m_strPath;
    CString m_strTitle;
    bool m_bModified = false;
    std::vector<CView*> m_Views;
};

/// Makes the one document of a program with its frame and its first view.
class CSingleDocTemplate
{
public:
    /// Parts of the template's text resource.
    enum Part
    {
        TITLE,
        DOCUMENT_NAME,
        NEW_NAME,
        FILTER,
        EXTENSION,
        TYPE_ID,
        TYPE_NAME
    };

    CSingleDocTemplate(UINT nID, const CRuntimeClass* pDocument, const CRuntimeClass* pFrame, const CRuntimeClass* pView);
    ~CSingleDocTemplate();

    /// A new document (null), or one read from a file. null: cancelled, or it could not be made.
    CDocument* OpenDocumentFile(const char* szPath, bool bMakeVisible = true);
    CDocument* GetDocument() const { return m_pDocument; }
    CString GetPart(Part part) const;
    UINT GetID() const { return m_nID; }

private:
    friend class CDocument;
    friend class CFrameWnd;
    bool CreateFrame();

    UINT m_nID;
    const CRuntimeClass* m_pDocumentClass;
    const CRuntimeClass* m_pFrameClass;
    const CRuntimeClass* m_pViewClass;
    CDocument* m_pDocument = nullptr;
    CFrameWnd* m_pFrame = nullptr;
};
