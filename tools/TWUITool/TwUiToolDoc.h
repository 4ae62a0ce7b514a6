#pragma once
#include "TableFiles.h"
#include "toolkit.h"

class TwUiWindow;

/// What a view shows of its surface: the point at its upper left corner, and how much it is enlarged.
struct ModeView
{
    int x = 0, y = 0;
    int nZoom = 1;
};

enum AlignCode
{
    ALIGN_LEFT,
    ALIGN_RIGHT,
    ALIGN_TOP,
    ALIGN_BOTTOM,
    CENTER_HORIZONTAL,
    CENTER_VERTICAL,
    SAME_WIDTH,
    SAME_HEIGHT,
    SAME_SIZE
};

enum ZoomTool
{
    ZOOM_OFF,
    ZOOM_IN,
    ZOOM_OUT
};

/// The layout that is edited: its file, its undo history and the copied windows. The windows themselves live in the interface
/// system, which exists from the view's first update on.
class CTwUiToolDoc : public CDocument
{
public:
    MESSAGE_MAP;
    static constexpr int WORK_WIDTH = 1280, WORK_HEIGHT = 720;
    static constexpr size_t MAX_SNAPSHOTS = 200;   // that Undo leads back to; large layouts take some 0.2 MB each

    CTwUiToolDoc();
    ~CTwUiToolDoc() override;
    static CTwUiToolDoc* Get() { return static_cast<CTwUiToolDoc*>(AfxGetApp()->GetFirstDocument()); }

    bool OnNewDocument() override;
    bool OnOpenDocument(const char* szPath) override;
    bool OnSaveDocument(const char* szPath) override;
    bool SaveModified() override;
    bool SaveTables();   // changed ones that belong to no layout, and headers that are missing. false: the user was told
    bool IsModified() override { return m_nChanges != 0; }

    void ChooseLanguage();
    /// The interface system is there: shows the file of the command line, or an empty layout.
    void OnSystemReady();
    void UpdateTitle();
    const CString& GetFile() const { return m_strFile; }   // of the layout; "*.uit": it has none yet
    /// Asks for a file; empty: cancelled.
    static CString ShowFileDialog(bool bOpen, const char* szTitle, const char* szFilter, const char* szFileName);
    struct ImageFile
    {
        CString strPath;   // empty: cancelled, or the user was told why it cannot be shown
        bool bLocal;       // each language has its own
    };
    /// For the control that shall show it, else for a page. The next picture that is loaded must be this one.
    static ImageFile ChooseImageFile(const TwUiWindow* pFor = nullptr);

    /// Where two texts have one number, that one or any, the user chooses which gets another. false: there still are two.
    static bool PartTexts(int nOnly = -1);

    // Editing
    /// Asks for the class name and makes a window there, which is selected; false: nothing was made.
    bool CreateControlAt(int nType, int x, int y);
    /// A layer's controls come along when it is cut.
    void CopySelection(bool bCut = false);
    void PasteClipboard();
    void DeleteSelection();
    void AlignSelection(AlignCode code);
    /// Layouts name the looks of their texts: the saved ones are changed at once, if the user agrees. false: it keeps its name.
    /// The look has another number afterwards, if another program has saved a new one under it.
    bool RenameFont(int& nAttr, const CString& strName);
    /// After every edit.
    void TakeSnapshot();
    void Undo();
    void Redo();

    ModeView m_ModeViews[4];   // by editing mode
    ZoomTool m_nZoomTool = ZOOM_OFF;

private:
    using WindowCopy = std::unique_ptr<TwUiWindow>;   // unknown to the interface system
    /// The whole layout: copies of the windows with their children, and their names.
    struct UndoSnapshot
    {
        std::vector<WindowCopy> windows;
        TwUiClassIDManager classes;
        std::string strFile;   // as it would be saved
    };

    void OnFileOpen();
    void OnFileSave();
    void OnEditCopy() { CopySelection(); }
    void OnEditCut();
    void OnEditPaste();
    void OnEditDelete();
    void OnAlign(UINT nID);
    void OnEditingMode(UINT nID);
    void OnTextTable();
    void OnZoomTool(UINT nID);
    void OnUpdateLayoutMode(CCmdUI* pUI);
    void OnUpdateSave(CCmdUI* pUI);
    void OnUpdatePaste(CCmdUI* pUI);
    void OnUpdateUndo(CCmdUI* pUI);
    void OnUpdateRedo(CCmdUI* pUI);
    void OnUpdateEditingMode(CCmdUI* pUI);
    void OnUpdateZoomTool(CCmdUI* pUI);

    bool SaveLayout();   // false: cancelled or failed
    /// What another program has made of the texts, font looks and texture pieces since they were read.
    void TakeOverTables();
    bool ReadTables(int* pFont = nullptr);   // the same without showing it; the font look may get another number
    void ShowTables();
    /// The numbers by which windows refer to a table, also those that undo and paste bring back.
    std::vector<int*> GetReferences(LayoutReference kind);
    /// The same of the names of windows. false: they stay out of the table, which cannot be read whole.
    bool TakeOverClasses();
    void RenumberClasses(const std::map<int, int>& moved);
    bool RenameFontEverywhere(int nAttr, const CString& strName);
    /// write changes only a few words of each. What this program has not read of them stays there, and is asked for later.
    bool SavePartsOfLayouts(const std::vector<CString>& layouts, const std::function<bool()>& write, const CTableFiles::Texts& tables);
    /// The names of windows: as the table has them, and those of the layout that it lacks.
    void LoadClasses(const char* szLayout = nullptr);
    /// The same for scenes, once for each number. Layouts are saved with the new one.
    void PartScenes();
    void MoveScene(int nID, const std::vector<CString>& layouts);   // to a free number
    void ClearLayout();
    void ClearHistory();
    void OnEdited();

    bool IsCutClass(int hClass, int nType, const TwUiWindow* pLayer) const;
    TwUiWindow* CreateWindowOfType(int nType, const char* szName, int x, int y, TwUiWindow* pLayer, int hOldClass = 0);
    void PasteChild(const TwUiWindow& copy, TwUiWindow* pLayer);
    static std::vector<TwUiWindow*> GetChosenWindows();   // those that are selected, else the one with the focus
    static void CloseWindowItem(TwUiWindow* pWindow);
    static WindowCopy CloneWindow(const TwUiWindow& window, TwUiClassIDManager& classes, bool bRelative);
    static void CopyWindowValues(TwUiWindow& target, const TwUiWindow& source);
    static UndoSnapshot CaptureSnapshot();
    void RestoreSnapshot(const UndoSnapshot& snapshot);
    static TwUiWindow* RecreateWindow(const TwUiWindow& copy, TwUiWindow* pParent);

    CTableFiles m_Tables;
    std::set<int> m_AskedScenes;   // numbers that two of them have, or had
    CString m_strFile;
    int m_nChanges = 0;   // since the last save or load
    bool m_bLanguageChosen = false;
    std::vector<WindowCopy> m_Clipboard;
    TwUiClassIDManager m_ClipboardClasses;
    std::set<int> m_CutClasses;              // of the clipboard: those that this layout had
    std::vector<UndoSnapshot> m_UndoStack;   // the last one is what is shown
    std::vector<UndoSnapshot> m_RedoStack;
};
