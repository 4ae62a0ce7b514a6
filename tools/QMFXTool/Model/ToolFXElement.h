#pragma once
#include "FXPropertyHost.h"
#include "twfxelement.h"

class CKeyPathHelper;
class CToolFXElement;
using CToolFXElementList = std::vector<std::unique_ptr<CToolFXElement>>;

constexpr int MOST_FRAMES = 1000000;   // of an effect, so that its grid still has a width

/// A key table with the pane that edits it.
struct FXTableLink
{
    UINT nPane = 0;   // 0: none
    CTwFXTable* pTable = nullptr;
    int nKind = 0;   // as the pane's message says
};

/// An engine element with what editing it takes. As an entry of the particle list it names a file; as an element of an effect
/// it plays the file of such an entry, driven by its key tables.
class CToolFXElement : public CTwFXElement, public CFXPropertyHost
{
public:
    CToolFXElement(int nType, bool bElement);
    ~CToolFXElement() override;

    bool IsValid() override { return CreateInstance() != 0; }
    void PropertyChanged(int nPage, int nItem) override;
    void UpdateProperty(int nPage, int nItem) override;
    void PageOpened(int nPage) override;
    bool MouseInput(float x0, float y0, float x1, float y1, int nMode) override;
    void SaveProject(CTwDataStream& stream) const override;
    bool LoadProject(CTwDataStream& stream, float fVersion) override;
    void Export(CTwDataStream& stream) const override;

    virtual void CreateDefaultTables();
    virtual void CopyFrom(const CToolFXElement& other);
    /// Fills the choices of a custom parameter's page.
    virtual void SetupCustomParameter(int) {}
    bool HasInstance() const { return GetObjectIndex() != -1 || GetParticleIndex() != -1; }
    /// Whether the instance still has something to show. Only particles come to an end.
    virtual bool IsInstanceAlive() { return false; }
    virtual void RecreateInstance() {}
    /// Together with the instance. The next one reads it anew, unless others use it.
    virtual void ReleaseFile() { DeleteInstance(); }
    /// What is not active is not played.
    virtual void SetActive(bool bActive) { m_bActive = bActive; }
    bool IsActive() const { return m_bActive; }

    bool IsElement() const { return GetMode() == FXHOST_ELEMENT; }
    int GetLength() const { return int(m_nEndFrame - m_nStartFrame); }
    void SetFrames(int nStart, int nEnd);
    // Both keep room for the keys of position and rotation, and tell the Properties when they had to differ from what was asked.
    void ChangeStartFrame(int nFrame);
    void ChangeEndFrame(int nFrame);
    /// The frame of the last key of position or rotation, counted from the start.
    int GetLastKeyFrame() const;
    /// Has position and rotation end in the last of so many frames, where they are then.
    void CutKeys(int nFrames);
    /// Keys were added or removed in a pane.
    void OnKeysChanged();
    /// Finds the entry whose name was read from a file.
    void ResolveSource(const CToolFXElementList& entries);
    CKeyPathHelper* GetKeyPath() const { return m_pKeyPath.get(); }
    const CString& GetSourceName() const { return m_pSource ? m_pSource->m_strName : m_strSourceName; }

    CString m_strFilePath;   // of an element: the file from which its instance was made last, or should have been
    char m_cIcon = 'S';
    COLORREF m_nTextColor = 0;
    COLORREF m_nBackColor = RGB(255, 255, 255);
    int m_nRow = 0;                        // in the frame grid
    bool m_bRecreate = false;              // a particle entry starts again when it has ended
    CToolFXElement* m_pSource = nullptr;   // the entry it was made from; null: missing

protected:
    /// What a page of that kind edits in a pane.
    virtual FXTableLink GetTableLink(int nPage);
    void BindTable(const FXTableLink& link);
    static FXPageRow LifePage(const char* szStart, const char* szEnd);
    static FXPageRow PositionPage(bool bInterpolation);
    static FXPageRow RotatePage(const char* szValue);
    static void AddKey(CTwFXTable& table, int nType, float fTime, float fValue);
    /// Keys that change nothing, so that there is something to edit; a table with keys stays.
    static void AddNeutralKeys(CTwFXTable& table, int nType);
    virtual void AddMissingKeys();
    /// Tells the user once that the element's file did not load.
    void ReportMissing(const CString& strPath);

private:
    bool m_bActive = true;
    CString m_strSourceName;   // as read from a file
    std::unique_ptr<CKeyPathHelper> m_pKeyPath;
};

/// By the type's number in files; null: there is no such type.
std::unique_ptr<CToolFXElement> CreateFXElement(int nType, bool bElement);
/// Reads the type too.
std::unique_ptr<CToolFXElement> CreateFXElement(CTwDataStream& stream, bool bElement);
