/*
 * Keeps one effect under edit: its list of elements, its property page and its records in a
 * project or an export. Calls on the effect, such as drawing state, mouse input, checks and
 * saving, go on to the elements in list order. The frame count belongs to this object, whereas
 * grid, background colour and background mesh are kept by the manager and are only passed on here.
 * Panes hear of changes by message. LoadProject must read fields in the order in which SaveProject
 * writes them.
 */
#include "ToolFXObject.h"
#include "EngineReport.h"
#include "FXToolManager.h"
#include "KeyPathHelper.h"
#include "PaneLink.h"
#include "StreamRecords.h"
#include "messages.h"
#include "resource.h"

CToolFXObject::CToolFXObject() : CFXPropertyHost(FXHOST_OBJECT)
{
    constexpr DWORD nFrames = 120;
    m_nTotalFrames = nFrames;
}

bool CToolFXObject::UpdateLinks(float fCameraDistance)
{
    CTwFXObject::UpdateLinks(fCameraDistance);
    // Just the longest effect reports its frame, so that the frame ruler and the key marker follow
    // a single clock while several effects play.
    if (this != Manager().GetLongestEffect())
        return true;
    SendToPane(ID_PANE_FRAME_CONTROL, WM_FX_SET_CURRENT_FRAME, m_nFrame);
    SendToPane(ID_PANE_KEY_CONTROL, WM_FX_KEY_FRAME_MARKER, m_nFrame);
    return true;
}

void CToolFXObject::SetActive(bool bActive)
{
    for (int i = 0; i < GetElementCount(); ++i)
        GetToolElement(i)->SetActive(bActive);
}

int CToolFXObject::FindElementIndex(const CToolFXElement* pElement) const
{
    for (int i = 0; i < GetElementCount(); ++i)
        if (GetToolElement(i) == pElement)
            return i;
    return -1;
}

CToolFXElement* CToolFXObject::AddElement(std::unique_ptr<CToolFXElement> pElement)
{
    m_pVecElement.push_back(std::move(pElement));
    // The list holds pointers, so the returned address stays good when later elements make the
    // list grow. It ends when the element is removed.
    return GetToolElement(GetElementCount() - 1);
}

void CToolFXObject::RemoveElement(int nIndex)
{
    // An index of -1, as FindElementIndex gives for a foreign element, is ignored. Erasing also
    // destroys the element, since the list owns it.
    if (nIndex >= 0 && nIndex < GetElementCount())
        m_pVecElement.erase(m_pVecElement.begin() + nIndex);
}

// Swaps the two places and does not shift what lies between: A B C with 0 and 2 becomes C B A.
// Both indices must lie within the list.
void CToolFXObject::MoveElement(int nFrom, int nTo) { std::swap(m_pVecElement[nFrom], m_pVecElement[nTo]); }

void CToolFXObject::DeleteSelectedKeys()
{
    for (int i = 0; i < GetElementCount(); ++i) {
        CKeyPathHelper* pPath = GetToolElement(i)->GetKeyPath();
        if (!pPath || !pPath->IsArmed())
            continue;
        pPath->DeleteSelected();
        SendToPane(ID_PANE_KEY_CONTROL, WM_FX_SET_KEY_TABLE, WPARAM(-1), 0);
    }
}

// One invalid element makes the whole effect invalid; an effect without elements is valid.
bool CToolFXObject::IsValid()
{
    for (int i = 0; i < GetElementCount(); ++i)
        if (!GetToolElement(i)->IsValid())
            return false;
    return true;
}

const std::vector<FXPageRow>& CToolFXObject::GetPageRows() const
{
    static const std::vector<FXPageRow> rows = {{"Common Setting",
                                                 {{FXPROPERTY_TOTAL_FRAMES, "Total Frame", FXITEM_NUMBER, "Control total frame."},
                                                  {"Show Grid", FXITEM_CHECK, "Show grid."},
                                                  {"Background Color", FXITEM_COLOR},
                                                  {"Background Mesh", FXITEM_FILE, "Background Skin Mesh"}}}};
    return rows;
}

// The places of the rows in GetPageRows. PropertyChanged compares nItem with them, so a row that
// is moved or inserted there needs the same change here.
enum SETTING
{
    TOTAL_FRAME,
    SHOW_GRID,
    BACKGROUND_COLOR,
    BACKGROUND_MESH
};

void CToolFXObject::PropertyChanged(int nPage, int nItem)
{
    const CFXPropertyItem* pItem = GetItem(nPage, nItem);
    if (!pItem)
        return;
    CFXToolManager& manager = Manager();
    if (nItem == TOTAL_FRAME) {
        const int nFrames = pItem->m_nValue;
        CString strElement;
        // On a refusal strElement names the element that is too long, or is empty, and then no
        // message appears. m_nTotalFrames is still the old count while the item holds the refused
        // one, hence the page is shown again.
        if (!manager.CanSetTotalFrames(*this, nFrames, strElement)) {
            if (!strElement.empty())
                ShowMessage("전체 프레임을 줄일 수 없습니다. \n< " + strElement + " > 엘리먼트의 길이를 줄여주세요.");
            SendToPane(ID_PANE_PROPERTIES, WM_FX_SHOW_PAGE, 0, -1);
            return;
        }
        SetTotalFrames(DWORD(nFrames));
        // The ruler gets the count of the longest effect, not of this one: cut from 200 to 100
        // beside an effect of 150, it gets 150.
        SendToPane(ID_PANE_FRAME_CONTROL, WM_FX_SET_TOTAL_FRAMES, manager.GetLongestEffect()->GetTotalFrames());
    } else if (nItem == SHOW_GRID) {
        manager.SetShowGrid(pItem->m_bValue);
    } else if (nItem == BACKGROUND_COLOR) {
        manager.SetBackgroundColour(pItem->m_nColor);
    } else if (nItem == BACKGROUND_MESH) {
        const CString strOld = manager.GetBackgroundMesh();
        manager.SetBackgroundMesh(pItem->m_strValue);
        // The new mesh is already set when the report is made. If the report has any text, the old
        // path is put back and the page is shown again.
        if (const CString strOthers = ReportOtherFiles(); !strOthers.empty()) {
            manager.SetBackgroundMesh(strOld);
            ShowMessage(strOthers);
            SendToPane(ID_PANE_PROPERTIES, WM_FX_SHOW_PAGE, 0, -1);
        }
        manager.TellFilesNotShown();
    }
    manager.RedrawScene();
}

void CToolFXObject::UpdateProperty(int nPage, int nItem)
{
    CFXPropertyItem* pItem = GetItem(nPage, nItem);
    if (!pItem)
        return;
    const CFXToolManager& manager = Manager();
    pItem->m_nValue = int(m_nTotalFrames);
    pItem->m_bValue = manager.GetShowGrid();
    pItem->m_nColor = manager.GetBackgroundColour();
    pItem->m_strValue = manager.GetBackgroundMesh();
}

bool CToolFXObject::MouseInput(float x0, float y0, float x1, float y1, int nMode)
{
    bool bChanged = false;
    // The operator does not stop at the first true, so later elements get the input even when an
    // earlier one has changed.
    for (int i = 0; i < GetElementCount(); ++i)
        bChanged |= GetToolElement(i)->MouseInput(x0, y0, x1, y1, nMode);
    return bChanged;
}

void CToolFXObject::SaveProject(CTwDataStream& stream) const
{
    WriteString(stream, m_strName);
    WriteRaw(stream, m_nTotalFrames);
    WriteRaw(stream, GetElementCount());
    for (int i = 0; i < GetElementCount(); ++i)
        GetToolElement(i)->SaveProject(stream);
}

bool CToolFXObject::LoadProject(CTwDataStream& stream, float fVersion)
{
    int nCount;
    // Each value is tested only after its read succeeded, so nCount is never used unset. After a
    // failure further down, the name, the frame count and the elements read so far stay in this
    // object.
    if (!ReadString(stream, m_strName) || !ReadRaw(stream, m_nTotalFrames) || !ReadRaw(stream, nCount) || nCount < 0 ||
        m_nTotalFrames < 1 || m_nTotalFrames > MOST_FRAMES)
        return false;
    for (int i = 0; i < nCount; ++i) {
        std::unique_ptr<CToolFXElement> pElement = CreateFXElement(stream, true);
        if (!pElement || !pElement->LoadProject(stream, fVersion))
            return false;
        AddElement(std::move(pElement));
    }
    return true;
}

void CToolFXObject::Export(CTwDataStream& stream) const
{
    stream.WriteValue(m_nTotalFrames);
    stream.WriteValue(GetElementCount());
    for (int i = 0; i < GetElementCount(); ++i)
        GetToolElement(i)->Export(stream);
}
