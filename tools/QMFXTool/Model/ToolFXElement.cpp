/*
 * Carries the behaviour that mesh, particle and point light elements share, from creation by type
 * number to saving and exporting. An object is either an entry naming a file or an element with
 * frames and key tables, and copying, saving and loading branch on that. Edits come in through
 * PropertyChanged and values go back to the pages through UpdateProperty, while GetTableLink and
 * BindTable connect a page's table to the pane that edits it. The key tables are the shared state:
 * code that changes them here ends with OnKeysChanged, so that the key path follows.
 */
#include "ToolFXElement.h"
#include "FXToolManager.h"
#include "FXToolScene.h"
#include "KeyPathHelper.h"
#include "PaneLink.h"
#include "StreamRecords.h"
#include "ToolFXMeshElement.h"
#include "ToolFXObject.h"
#include "ToolFXParticleElement.h"
#include "ToolFXPointLightElement.h"
#include "messages.h"
#include "resource.h"
#include "twdiagnostics.h"
#include <algorithm>

CToolFXElement::CToolFXElement(int nType, bool bElement)
    : CTwFXElement(nType, nullptr), CFXPropertyHost(bElement ? FXHOST_ELEMENT : FXHOST_LIST_ITEM)
{}

CToolFXElement::~CToolFXElement() = default;

std::unique_ptr<CToolFXElement> CreateFXElement(int nType, bool bElement)
{
    std::unique_ptr<CToolFXElement> pElement;
    if (nType == FX_ELEMENT_MESH)
        pElement = std::make_unique<CToolFXMeshElement>(bElement);
    else if (nType == FX_ELEMENT_PARTICLE)
        pElement = std::make_unique<CToolFXParticleElement>(bElement);
    else if (nType == FX_ELEMENT_POINT_LIGHT)
        pElement = std::make_unique<CToolFXPointLightElement>(bElement);
    // The tables are filled after construction because CreateDefaultTables is virtual and leads to
    // AddMissingKeys: called from the base constructor, neither would reach the override of a
    // derived class.
    if (pElement && bElement)
        pElement->CreateDefaultTables();
    return pElement;
}

// Takes just the type number off the stream, which SaveProject writes first; LoadProject expects
// to start behind it. Null means a failed read or an unknown type.
std::unique_ptr<CToolFXElement> CreateFXElement(CTwDataStream& stream, bool bElement)
{
    int nType;
    return ReadRaw(stream, nType) ? CreateFXElement(nType, bElement) : nullptr;
}

// Tables

void CToolFXElement::AddKey(CTwFXTable& table, int nType, float fTime, float fValue)
{
    // The one value fills all three components, so 1 makes a color key of (1, 1, 1).
    table.AddKey(std::make_unique<CTwFXTableValue>(nType, fTime, fValue, fValue, fValue));
}

void CToolFXElement::CreateDefaultTables()
{
    // The color table gets its keys here because AddMissingKeys leaves that table out.
    for (const float fTime : {0.0f, 1.0f})
        AddKey(*GetTable(FX_TABLE_COLOR), FX_VALUE_COLOR, fTime, 1);
    AddMissingKeys();
    // CreateFXElement calls this for elements alone, so an entry made there has no key path. That
    // is why the other methods test the pointer first.
    m_pKeyPath = std::make_unique<CKeyPathHelper>(this);
}

void CToolFXElement::AddNeutralKeys(CTwFXTable& table, int nType)
{
    // Alpha and scale run over a life from 0 to 1 and get the value 1 at both ends. Position and
    // rotation count their times in frames and get a single key of 0 at frame 0; the flag itself
    // serves as that first value, 1 or 0.
    const bool bOverLife = nType == FX_VALUE_ALPHA || nType == FX_VALUE_SCALE;
    if (table.GetKeyCount())
        return;
    AddKey(table, nType, 0, bOverLife);
    if (bOverLife)
        AddKey(table, nType, 1, 1);
}

void CToolFXElement::AddMissingKeys()
{
    // For a light, just scale and position are filled; its alpha and rotation tables stay as they
    // are.
    const bool bLight = GetType() == FX_ELEMENT_POINT_LIGHT;
    for (const int nTable : {FX_TABLE_ALPHA, FX_TABLE_SCALE, FX_TABLE_POSITION, FX_TABLE_ROTATION})
        if (!bLight || nTable == FX_TABLE_SCALE || nTable == FX_TABLE_POSITION)
            AddNeutralKeys(*GetTable(nTable), nTable);   // a table's number is that of its values
}

void CToolFXElement::CopyFrom(const CToolFXElement& other)
{
    // The path comes along for elements too. ReportMissing compares against it, so a copy of an
    // element whose file is missing does not report that same file again.
    m_strFilePath = other.m_strFilePath;
    m_cIcon = other.m_cIcon;
    m_nTextColor = other.m_nTextColor;
    m_nBackColor = other.m_nBackColor;
    if (!other.IsElement())
        return;   // an entry has neither frames nor keys to give
    m_nRow = other.m_nRow;
    m_nStartFrame = other.m_nStartFrame;
    m_nEndFrame = other.m_nEndFrame;
    m_nPositionMode = other.m_nPositionMode;
    for (int i = 0; i < FX_TABLE_COUNT; ++i) {
        // Cleared first, so that no key of the old curve can remain among the copied ones.
        GetTable(i)->Clear();
        GetTable(i)->CopyFrom(*other.GetTable(i));
    }
    OnKeysChanged();
}

void CToolFXElement::ReportMissing(const CString& strPath)
{
    // The exchange stores the new path and compares the old one in a single step. A second failure
    // on the same path is therefore silent, while a failure on a different path is reported.
    if (std::exchange(m_strFilePath, strPath) != strPath)
        ShowMessage("< " + strPath + " > : 파일을 찾을 수 없습니다.");
}

void CToolFXElement::OnKeysChanged()
{
    if (m_pKeyPath)
        m_pKeyPath->Rebuild();
}

int CToolFXElement::GetLastKeyFrame() const
{
    // Alpha, scale and color are left out because their times are shares of the life, not frames.
    // Fractions are dropped: a last key at 12.5 gives 12.
    return int(std::max(GetTable(FX_TABLE_POSITION)->GetMaxTime(), GetTable(FX_TABLE_ROTATION)->GetMaxTime()));
}

void CToolFXElement::CutKeys(int nFrames)
{
    // With 30 frames the last one is 29. If a table reaches 40, its value at 29 is worked out, the
    // keys from 29 on go, and one key at 29 takes that value, so the motion up to there ends at
    // the same place. A table that ends at 29 or earlier is left alone.
    const float fLast = float(nFrames - 1);
    for (const int nTable : {FX_TABLE_POSITION, FX_TABLE_ROTATION}) {
        CTwFXTable& table = *GetTable(nTable);
        if (table.GetMaxTime() <= fLast)
            continue;
        const bool bSpline = nTable == FX_TABLE_POSITION && m_nPositionMode != 0;
        // Has to come before the removal, since the value at the cut depends on the keys behind
        // it.
        const D3DXVECTOR3 value(table.Evaluate(fLast, bSpline ? TwFXCatmullRom : TwFXLinearVector));
        // Runs backwards so that a removal does not shift the indices still to be visited. A key
        // exactly at the cut goes as well, otherwise two would share that time.
        for (int i = table.GetKeyCount() - 1; i >= 0; --i)
            if (table.GetKey(i)->m_fTime >= fLast)
                table.RemoveKey(size_t(i));
        table.AddKey(std::make_unique<CTwFXTableValue>(nTable, fLast, value.x, value.y, value.z));
    }
    OnKeysChanged();
}

// Frames

void CToolFXElement::SetFrames(int nStart, int nEnd)
{
    // Stores the range unchecked and tells no pane; the caller has to pass a start below the end,
    // because GetLength is their plain difference.
    m_nStartFrame = DWORD(nStart);
    m_nEndFrame = DWORD(nEnd);
}

void CToolFXElement::ChangeStartFrame(int nFrame)
{
    const int nEnd = int(m_nEndFrame);
    // With the end at 100 and the last key at frame 20, the latest start is 79: that leaves 21
    // frames, numbered 0 to 20. The outer max keeps the upper bound from falling below 0, as
    // std::clamp requires a range that is not reversed.
    const int nLast = std::max(0, nEnd - GetLastKeyFrame() - 1);
    const int nStart = std::clamp(nFrame, 0, std::max(0, std::min(nEnd - 1, nLast)));
    m_nStartFrame = DWORD(nStart);
    SendToPane(ID_PANE_FRAME_CONTROL, WM_FX_SET_START_FRAME, reinterpret_cast<WPARAM>(this), nStart);
    if (nStart != nFrame)
        SendToPane(ID_PANE_PROPERTIES, WM_FX_SHOW_PAGE, 0, -1);
}

void CToolFXElement::ChangeEndFrame(int nFrame)
{
    const int nStart = int(m_nStartFrame);
    // The order of the limits decides which one wins: at least one frame, then the effect's total,
    // and the room for the keys last. With start 10, last key 20 and a total of 100, asking for 15
    // gives 31 and asking for 150 gives 100. An element that belongs to no effect has no upper
    // limit.
    int nEnd = std::max(nFrame, nStart + 1);
    if (const CToolFXObject* pObject = Manager().FindEffectOf(*this))
        nEnd = std::min(nEnd, int(pObject->GetTotalFrames()));
    nEnd = std::max(nEnd, nStart + GetLastKeyFrame() + 1);
    m_nEndFrame = DWORD(nEnd);
    SendToPane(ID_PANE_FRAME_CONTROL, WM_FX_SET_END_FRAME, reinterpret_cast<WPARAM>(this), nEnd);
    if (nEnd != nFrame)
        SendToPane(ID_PANE_PROPERTIES, WM_FX_SHOW_PAGE, 0, -1);
}

// Pages

FXPageRow CToolFXElement::LifePage(const char* szStart, const char* szEnd)
{
    return {"Life",
            {{FXPROPERTY_START_FRAME, "Start Frame", FXITEM_NUMBER, szStart}, {FXPROPERTY_END_FRAME, "End Frame", FXITEM_NUMBER, szEnd}},
            FXPAGE_LIFE};
}

FXPageRow CToolFXElement::PositionPage(bool bInterpolation)
{
    FXPageRow row = {"Position",
                     {GetLinkRow(FXPROPERTY_KEYS),
                      {FXPROPERTY_KEY_POSITION, "Select Key Position", FXITEM_VECTOR, "positional value of the selected key.", false}},
                     FXPAGE_POSITION};
    // The index of the choice is stored as m_nPositionMode, so 0 is linear and 1 is the spline
    // that CutKeys evaluates with.
    if (bInterpolation)
        row.items.push_back({FXPROPERTY_INTERPOLATION, "Interpolation Type", FXITEM_CHOICE, "Linear|Spline"});
    return row;
}

FXPageRow CToolFXElement::RotatePage(const char* szValue)
{
    return {"Rotate",
            {GetLinkRow(FXPROPERTY_KEYS), {FXPROPERTY_KEY_ROTATION, "Select Key Rotation", FXITEM_VECTOR, szValue, false}},
            FXPAGE_ROTATION};
}

FXTableLink CToolFXElement::GetTableLink(int nPage)
{
    switch (nPage) {
    case FXPAGE_ALPHA:
        return {ID_PANE_TABLE_GRAPH, GetTable(FX_TABLE_ALPHA), 0};
    case FXPAGE_SCALE:
        return {ID_PANE_TABLE_GRAPH, GetTable(FX_TABLE_SCALE), 1};
    case FXPAGE_COLOR:
        return {ID_PANE_TABLE_COLOR, GetTable(FX_TABLE_COLOR), 0};
    case FXPAGE_POSITION:
        return {ID_PANE_KEY_CONTROL, GetTable(FX_TABLE_POSITION), 0};
    case FXPAGE_ROTATION:
        return {ID_PANE_KEY_CONTROL, GetTable(FX_TABLE_ROTATION), 1};
    default:
        // Pane 0 means that BindTable sends nothing and PageOpened shows no pane.
        return {};
    }
}

void CToolFXElement::BindTable(const FXTableLink& link)
{
    // The pane receives a bare pointer to a table that the element owns. Before the keys are
    // thrown away, a null table has to be sent the same way, as the mesh's MakeTable does.
    const auto pTable = reinterpret_cast<WPARAM>(link.pTable);
    if (link.nPane == ID_PANE_TABLE_GRAPH) {
        SendToPane(link.nPane, WM_FX_SET_GRAPH_TABLE, pTable, link.nKind);
    } else if (link.nPane == ID_PANE_TABLE_COLOR) {
        SendToPane(link.nPane, WM_FX_SET_COLOR_TABLE, pTable, link.nKind);
    } else if (link.nPane == ID_PANE_KEY_CONTROL) {
        SendToPane(link.nPane, WM_FX_SET_KEY_ELEMENT, reinterpret_cast<WPARAM>(this));
        SendToPane(link.nPane, WM_FX_SET_KEY_FRAMES, GetLength());
        SendToPane(link.nPane, WM_FX_SET_KEY_TABLE, pTable, link.nKind);
    }
}

void CToolFXElement::PropertyChanged(int nPage, int nItem)
{
    const CFXPropertyItem* pItem = GetItem(nPage, nItem);
    // A missing item becomes FXPROPERTY_OTHER, which no case handles, so pItem is not dereferenced
    // and the scene is merely redrawn.
    switch (pItem ? pItem->m_nProperty : FXPROPERTY_OTHER) {
    case FXPROPERTY_START_FRAME:
        ChangeStartFrame(pItem->m_nValue);
        break;
    case FXPROPERTY_END_FRAME:
        ChangeEndFrame(pItem->m_nValue);
        break;
    case FXPROPERTY_INTERPOLATION:
        m_nPositionMode = pItem->m_nValue;
        break;
    case FXPROPERTY_KEY_POSITION:
        SendToPane(ID_PANE_KEY_CONTROL, WM_FX_SET_KEY_VALUE, 0, reinterpret_cast<LPARAM>(pItem->m_Vector));
        if (m_pKeyPath)
            m_pKeyPath->SetGizmoPosition(D3DXVECTOR3(pItem->m_Vector));
        break;
    case FXPROPERTY_KEY_ROTATION:
        SendToPane(ID_PANE_KEY_CONTROL, WM_FX_SET_KEY_VALUE, 0, reinterpret_cast<LPARAM>(pItem->m_Vector));
        break;
    }
    Manager().RedrawScene();
}

void CToolFXElement::UpdateProperty(int nPage, int nItem)
{
    CFXPropertyItem* pItem = GetItem(nPage, nItem);
    if (!pItem)
        return;
    // Refreshing a link row is what binds the page's table to its pane. The argument nPage is an
    // index here, whereas GetTableLink wants the page's kind, hence the detour over m_nPage.
    if (pItem->m_nKind == FXITEM_LINK)
        BindTable(GetTableLink(GetPage(nPage)->m_nPage));
    else if (pItem->m_nProperty == FXPROPERTY_START_FRAME)
        pItem->m_nValue = int(m_nStartFrame);
    else if (pItem->m_nProperty == FXPROPERTY_END_FRAME)
        pItem->m_nValue = int(m_nEndFrame);
    else if (pItem->m_nProperty == FXPROPERTY_INTERPOLATION)
        pItem->m_nValue = m_nPositionMode;
}

void CToolFXElement::PageOpened(int nPage)
{
    // The life page has no table, so its pane is named directly. Unlike in UpdateProperty, nPage
    // is the kind of the page here.
    const UINT nPane = nPage == FXPAGE_LIFE ? UINT(ID_PANE_FRAME_CONTROL) : GetTableLink(nPage).nPane;
    if (nPane)
        ShowPane(nPane);
    // Keys can be picked in the scene just while the position page is open; MouseInput gives up on
    // a path that is not armed. Each gizmo is let go when the page opened is not its own.
    const bool bArm = nPage == FXPAGE_POSITION;
    if (m_pKeyPath)
        m_pKeyPath->SetArmed(bArm);
    CFXToolScene* pScene = Manager().GetScene();
    if (!pScene)
        return;
    if (!bArm)
        pScene->GetMoveGizmo().Release();
    if (nPage != FXPAGE_ROTATION)
        pScene->GetRotateGizmo().Release();
    pScene->Invalidate();
}

bool CToolFXElement::MouseInput(float x0, float y0, float x1, float y1, int nMode)
{
    CFXToolScene* pScene = Manager().GetScene();
    if (!m_pKeyPath || !m_pKeyPath->IsArmed() || !pScene)
        return false;
    const bool bChanged = m_pKeyPath->SelectInRect(x0, y0, x1, y1, nMode);
    // The gizmo is handed a pointer to the key path, which stays owned by this element. An empty
    // selection releases it.
    if (m_pKeyPath->GetFirstSelected())
        pScene->GetMoveGizmo().Attach(m_pKeyPath.get());
    else
        pScene->GetMoveGizmo().Release();
    return bChanged;
}

// Files

void CToolFXElement::SaveProject(CTwDataStream& stream) const
{
    WriteRaw(stream, GetType());
    if (!IsElement()) {
        // The folder is dropped, so after loading an entry holds a bare file name.
        WriteString(stream, TwGetFileName(m_strFilePath.c_str()));
        WriteString(stream, m_strName);
        WriteRaw(stream, m_cIcon);
        WriteRaw(stream, m_nTextColor);
        WriteRaw(stream, m_nBackColor);
        return;
    }
    WriteString(stream, m_strName);
    // An element refers to its entry by name. If the entry is missing, GetSourceName returns the
    // name read from the file, so saving again keeps the reference.
    WriteString(stream, GetSourceName());
    WriteRaw(stream, m_nStartFrame);
    WriteRaw(stream, m_nEndFrame);
    WriteRaw(stream, m_nRow);
    WriteRaw(stream, m_nPositionMode);
    for (int i = 0; i < FX_TABLE_COUNT; ++i)
        WriteKeyTable(stream, *GetTable(i));
}

bool CToolFXElement::LoadProject(CTwDataStream& stream, float)
{
    if (!IsElement())
        return ReadString(stream, m_strFilePath) && ReadString(stream, m_strName) && ReadRaw(stream, m_cIcon) &&
               ReadRaw(stream, m_nTextColor) && ReadRaw(stream, m_nBackColor);
    if (!ReadString(stream, m_strName) || !ReadString(stream, m_strSourceName) || !ReadRaw(stream, m_nStartFrame) ||
        !ReadRaw(stream, m_nEndFrame) || !ReadRaw(stream, m_nRow) || !ReadRaw(stream, m_nPositionMode))
        return false;
    // Guarantees a length of at least 1. CutKeys below then gets a last frame of 0 or more, and
    // code that divides by the length does not meet zero.
    if (m_nStartFrame >= m_nEndFrame || m_nEndFrame > MOST_FRAMES || m_nRow < 0)
        return false;
    for (int i = 0; i < FX_TABLE_COUNT; ++i)
        if (!ReadKeyTable(stream, *GetTable(i)))
            return false;
    // Virtual, so a derived override runs here before the derived LoadProject has read its own
    // part of the stream.
    AddMissingKeys();
    CutKeys(GetLength());   // nobody could take hold of one behind the end
    return true;
}

void CToolFXElement::ResolveSource(const CToolFXElementList& entries)
{
    // Name and type both have to match, since entries of different types may share a name; among
    // equal ones the first is taken. The pointer belongs to the list and holds as long as the
    // entry does.
    const auto found = std::find_if(entries.begin(), entries.end(),
                                    [this](const auto& p) { return p->m_strName == m_strSourceName && p->GetType() == GetType(); });
    m_pSource = found == entries.end() ? nullptr : found->get();
}

void CToolFXElement::Export(CTwDataStream& stream) const
{
    const char* szFile = m_pSource ? TwGetFileName(m_pSource->m_strFilePath.c_str()) : "";
    // The length counts no terminator. A missing source writes 0 and no characters. Name and row
    // are left out, unlike in SaveProject.
    const int nLength = int(strlen(szFile));
    stream.WriteValue(GetType());
    stream.WriteValue(nLength);
    if (nLength)
        stream.Write(szFile, nLength, 0);
    stream.WriteValue(m_nStartFrame);
    stream.WriteValue(m_nEndFrame);
    stream.WriteValue(m_nPositionMode);
    for (int i = 0; i < FX_TABLE_COUNT; ++i)
        GetTable(i)->Save(&stream);
}
