/*
 * Gives the shared element a mesh: it loads a skin, makes an instance of it and drives that
 * instance frame by frame from the key tables, with blending, scale per axis and custom shader
 * parameters on top. A custom parameter is known by a running number over all submeshes, kept in
 * m_Custom, while m_Data carries the packed target worked out from it. That translation needs
 * m_ParameterCounts, which is read from a loaded object, so PackIDs has to run again after the
 * counts or the numbers change. Property pages edit m_Data, and a table's kind changes through
 * MakeTable, which detaches the pane first.
 */
#include "ToolFXMeshElement.h"
#include "FXToolManager.h"
#include "PaneLink.h"
#include "ParticleParams.h"
#include "StreamRecords.h"
#include "messages.h"
#include "resource.h"
#include "twkernel.h"
#include "twmaterial.h"
#include "twobjectmessages.h"
#include <algorithm>
#include <cmath>

namespace {

// The values are the indices of the "Table Type" choices and are written to files as they are, so
// their order must not change.
enum TABLE_TYPE
{
    TABLE_GRAPH,
    TABLE_COLOR,
    TABLE_STEPS,
    TABLE_INTERPOLATED
};

}

CToolFXMeshElement::CToolFXMeshElement(bool bElement) : CToolFXElement(FX_ELEMENT_MESH, bElement)
{
    for (TwFXCustomParameter& custom : m_Data.Custom)
        custom.nKind = TABLE_GRAPH;
}

// Called here because the base destructor could no longer reach this class's override, and the
// share of the skin has to be given back.
CToolFXMeshElement::~CToolFXMeshElement() { DeleteInstance(); }

void CToolFXMeshElement::AddMissingKeys()
{
    CToolFXElement::AddMissingKeys();
    for (CTwFXTable& table : m_Data.AxisScale)
        AddNeutralKeys(table, FX_VALUE_SCALE);
    for (int i = 0; i < CUSTOM_COUNT; ++i)
        SetCustomDefaults(i);
}

void CToolFXMeshElement::SetCustomDefaults(int nCustom)
{
    CTwFXTable& table = m_Data.Custom[nCustom].Table;
    const int nKind = m_Data.Custom[nCustom].nKind;
    // Keys that exist stay, which lets AddMissingKeys run repeatedly. To get fresh defaults the
    // table has to be cleared first, as MakeTable does.
    if (table.GetKeyCount())
        return;
    // A value table starts with a single key of 0 at time 0. Graph and color tables span 0 to 1
    // with the value 1 at both ends.
    if (nKind == TABLE_STEPS || nKind == TABLE_INTERPOLATED)
        return AddKey(table, FX_VALUE_SCALE, 0, 0);
    for (const float fTime : {0.0f, 1.0f})
        AddKey(table, nKind == TABLE_COLOR ? FX_VALUE_COLOR : FX_VALUE_SCALE, fTime, 1);
}

// Instance

int CToolFXMeshElement::CreateInstance()
{
    // An entry loads its own file, an element that of its source; without a source the path is
    // empty.
    CString strPath = !IsElement() ? m_strFilePath : m_pSource ? m_pSource->m_strFilePath : CString();
    // An element keeps what it has if there is no path or if its instance already comes from this
    // path. An entry gets past this test and loads anew with every call.
    if (IsElement() && (strPath.empty() || (m_nObject != -1 && m_strFilePath == strPath)))
        return 1;
    DeleteInstance();
    m_nLoadIndex = Manager().LoadFile(strPath, [](const char* szPath) { return Kernel().ShareSkin(szPath); });
    if (IsElement() && m_nLoadIndex == -1)
        ReportMissing(strPath);
    // A failed load returns 1 as well, so the result does not tell whether there is an instance;
    // HasInstance does.
    if (m_nLoadIndex == -1)
        return 1;
    m_Instance.Create(m_nLoadIndex);
    m_nObject = m_Instance.GetObject();
    // Remembered for the test at the top, which spares the next call a reload.
    m_strFilePath = strPath;
    if (!IsElement())
        return 1;
    // The counts come first, since PackIDs translates with them.
    ReadParameterCounts();
    PackIDs();
    return 1;
}

void CToolFXMeshElement::DeleteInstance()
{
    // The instance goes before the skin it was made from. Resetting the index to -1 keeps a second
    // call from releasing the skin twice, and m_nObject at -1 makes the next CreateInstance load
    // again.
    m_Instance.Delete();
    m_nObject = -1;
    if (m_nLoadIndex != -1)
        Kernel().ReleaseSkin(m_nLoadIndex);
    m_nLoadIndex = -1;
}

void CToolFXMeshElement::Process(DWORD nFrame, float)
{
    if (m_nObject == -1)
        return;
    if (!IsElement()) {   // shown by itself
        D3DXMatrixIdentity(&m_World);
        Kernel().UpdateObject(m_nObject, &m_World);
        return;
    }
    if (!IsActive() || !m_bVisible || !IsActiveAt(nFrame))
        return;
    EvaluateColor(nFrame);
    const float fFrame = GetRelativeFrame(nFrame);
    m_World = m_Instance.Update(m_Data, {GetNormalizedTime(nFrame), fFrame, EvaluatePosition(nFrame), EvaluateRotation(nFrame),
                                         EvaluateScale(nFrame), m_Color, m_pParent});
    float fWhole;
    // Only the fraction of the loops is passed on. With 40 frames and a ratio of 2, frame 30 gives
    // 60 / 40 = 1.5 and thus a phase of 0.5. A negative ratio gives a negative phase, because modf
    // keeps the sign.
    const float fPhase = std::modf(fFrame * m_fLoopRatio / float(GetLength()), &fWhole);
    for (int i = 0; i < m_Instance.GetSubMeshCount(); ++i)
        Kernel().SendObjectMessage(m_nObject, OBJMSG_SET_UV_ANIMATION_TIME, i, reinterpret_cast<intptr_t>(&fPhase));
}

// Custom parameters

int CToolFXMeshElement::GetCustomPage(int nPage) const
{
    const CFXPropertyPage* pPage = GetPage(nPage);
    // Turns a page index into the index of a custom parameter, or -1 for other pages and for none.
    // It relies on the custom pages having the highest kinds, numbered upwards without gaps.
    return pPage && pPage->m_nPage >= FXPAGE_CUSTOM ? pPage->m_nPage - FXPAGE_CUSTOM : -1;
}

static std::vector<std::vector<CUSTOM_PARAMETER_INFO>> ReadParameters(int nObject)
{
    const int nSubMeshes = int(Kernel().SendObjectMessage(nObject, OBJMSG_GET_SUBMESH_COUNT));
    std::vector<std::vector<CUSTOM_PARAMETER_INFO>> parameters(nSubMeshes);
    // The kernel fills the vector through a pointer passed as an integer, so the compiler cannot
    // check its type. A submesh without parameters keeps an empty vector and thereby its place in
    // the numbering.
    for (int i = 0; i < nSubMeshes; ++i)
        Kernel().SendObjectMessage(nObject, OBJMSG_GET_CUSTOM_PARAMETERS, i, reinterpret_cast<intptr_t>(&parameters[i]));
    return parameters;
}

void CToolFXMeshElement::ReadParameterCounts()
{
    m_ParameterCounts.clear();
    for (const auto& subMesh : ReadParameters(m_nObject))
        m_ParameterCounts.push_back(int(subMesh.size()));
}

int CToolFXMeshElement::PackID(int nID) const
{
    // The submesh goes into the upper 16 bits and the index within it into the lower ones. With
    // counts of 3 and 2, number 4 becomes index 1 of submesh 1, packed as 65537, and number 5 lies
    // behind the end and gives -1. An unused parameter (-1) skips the loop, and without counts
    // nothing is found.
    for (size_t i = 0; nID >= 0 && i < m_ParameterCounts.size(); ++i) {
        if (nID < m_ParameterCounts[i])
            return int(i) << 16 | nID;
        nID -= m_ParameterCounts[i];
    }
    return -1;
}

void CToolFXMeshElement::PackIDs()
{
    for (int i = 0; i < CUSTOM_COUNT; ++i)
        m_Data.Custom[i].nTarget = PackID(m_Custom[i].nID);
}

bool CToolFXMeshElement::CanExport() const
{
    // An unused parameter is no obstacle, but a chosen one that cannot be packed is: Export would
    // write it as -1 and leave out its table.
    return std::all_of(std::begin(m_Custom), std::end(m_Custom), [this](const auto& c) { return c.nID == -1 || PackID(c.nID) != -1; });
}

void CToolFXMeshElement::ResetCustom(int nCustom)
{
    m_Custom[nCustom].nID = -1;
    MakeTable(nCustom, TABLE_GRAPH);
    PackIDs();
}

/// Without the skin the parameter stays as it is: the file may be back next time.
void CToolFXMeshElement::SetupCustomParameter(int nPage)
{
    const int nCustom = GetCustomPage(nPage);
    if (nCustom == -1)
        return;
    CustomParameter& custom = m_Custom[nCustom];
    // The source's object is preferred, so the choices can be listed even if this element has no
    // instance of its own.
    const int nObject = m_pSource && m_pSource->GetObjectIndex() != -1 ? m_pSource->GetObjectIndex() : m_nObject;
    custom.strChoices = "None";
    if (nObject != -1) {
        // The counts are rebuilt along with the list, and their growing size serves as the submesh
        // number in the label: "Sub00", then "Sub01".
        m_ParameterCounts.clear();
        int nTotal = 0;
        for (const auto& subMesh : ReadParameters(nObject)) {
            char szSubMesh[16];
            snprintf(szSubMesh, sizeof(szSubMesh), "|Sub%02d ", int(m_ParameterCounts.size()));
            // Choices are added in the order of the running numbers, with "None" in front, so
            // number n is choice n + 1.
            for (const CUSTOM_PARAMETER_INFO& parameter : subMesh)
                custom.strChoices += CString(szSubMesh) + parameter.szName;
            m_ParameterCounts.push_back(int(subMesh.size()));
            nTotal += int(subMesh.size());
        }
        // The skin may have fewer parameters than when the number was chosen: with 5 in total, 4
        // is the highest valid number.
        if (custom.nID >= nTotal) {
            ResetCustom(nCustom);
            ShowMessage("Semantic Error : FX 파일 안에서 찾을 수 없습니다.\n커스텀 파라메터를 리셋합니다.", "Error");
        }
        PackIDs();
    }
    CFXPropertyPage* pPage = GetPage(nPage);
    // A choice item keeps its list in the description. The page exists, since GetCustomPage would
    // have returned -1 otherwise.
    pPage->GetItem(pPage->FindItem(FXPROPERTY_SEMANTIC))->m_strDescription = custom.strChoices;
}

void CToolFXMeshElement::MakeTable(int nCustom, int nKind)
{
    // Fetched while the old kind still holds, so the null table reaches the pane that shows the
    // keys now.
    FXTableLink link = GetTableLink(FXPAGE_CUSTOM + nCustom);
    link.pTable = nullptr;   // its keys are about to go
    BindTable(link);
    // Set before the defaults are made, because SetCustomDefaults picks the keys by the kind.
    m_Data.Custom[nCustom].nKind = nKind;
    m_Data.Custom[nCustom].Table.Clear();
    SetCustomDefaults(nCustom);
}

void CToolFXMeshElement::ChangeTableType(int nCustom, int nKind)
{
    // Choosing the same kind again must not cost the user the keys.
    if (m_Data.Custom[nCustom].nKind == nKind)
        return;
    MakeTable(nCustom, nKind);
    // Asked for again, since the new kind may belong to another pane than the one just detached.
    const FXTableLink link = GetTableLink(FXPAGE_CUSTOM + nCustom);
    BindTable(link);
    ShowPane(link.nPane);
}

// Properties

const std::vector<FXPageRow>& CToolFXMeshElement::GetPageRows() const
{
    // Built on the first call and shared by all mesh elements. The semantic row therefore offers
    // just "None", and SetupCustomParameter fills in the choices for one element's page.
    static const std::vector<FXPageRow> rows = [] {
        std::vector<FXPageRow> pages = {
            LifePage("Set start frame of the specific element.", "Set end frame of the specific element."),
            {"Alpha",
             {GetLinkRow(FXPROPERTY_GRAPH),
              {FXPROPERTY_BLEND_OPERATION, "Blend Operation", FXITEM_CHOICE, BLEND_OPERATIONS},
              {FXPROPERTY_SOURCE_BLEND, "Source Blend", FXITEM_CHOICE, BLEND_FACTORS},
              {FXPROPERTY_DEST_BLEND, "Dest Blend", FXITEM_CHOICE, BLEND_FACTORS},
              {FXPROPERTY_DEPTH, "Check Depth Buffer", FXITEM_CHECK, "Enable / Disable Check Z-Buffer"}},
             FXPAGE_ALPHA},
            {"Color", {GetLinkRow(FXPROPERTY_COLORS)}, FXPAGE_COLOR},
            {"Scale", {GetLinkRow(FXPROPERTY_GRAPH)}, FXPAGE_SCALE},
            PositionPage(false),
            RotatePage("Rotating axis of the selected key."),
            {"UVW Ani", {{FXPROPERTY_LOOP_RATIO, "Loop Count Ratio", FXITEM_FLOAT}}},
            {"Scale - X", {GetLinkRow(FXPROPERTY_GRAPH)}, FXPAGE_AXIS_SCALE},
            {"Scale - Y", {GetLinkRow(FXPROPERTY_GRAPH)}, FXPAGE_AXIS_SCALE + 1},
            {"Scale - Z", {GetLinkRow(FXPROPERTY_GRAPH)}, FXPAGE_AXIS_SCALE + 2},
            {"Fixed View Axis",
             {{FXPROPERTY_FACING_AXIS, "바라보는 축", FXITEM_CHOICE, "None|X|-X|Y|-Y|Z|-Z"},
              {FXPROPERTY_FIXED_AXIS, "고정 축", FXITEM_CHOICE, "None|X|Y|Z|Billboard"}}},
        };
        // The numbers run on from FXPAGE_CUSTOM because GetTableLink and GetCustomPage subtract it
        // to get the index.
        int nPage = FXPAGE_CUSTOM;
        for (const char* szName : {"Custom Parameter1", "Custom Parameter2", "Custom Parameter3", "Custom Parameter4"})
            pages.push_back(
                {szName,
                 {{FXPROPERTY_SEMANTIC, "Semantic", FXITEM_CHOICE, "None"},
                  {FXPROPERTY_TABLE_TYPE, "Table Type", FXITEM_CHOICE, "Graph|Color|Value(NoInterpolation)|Value(Interpolation)"},
                  {FXPROPERTY_KEY_VALUE, "Value", FXITEM_FLOAT, "", false}},
                 nPage++});
        return pages;
    }();
    return rows;
}

FXTableLink CToolFXMeshElement::GetTableLink(int nPage)
{
    // The comparisons depend on the order of the page kinds: common pages, then axis scales, then
    // custom parameters.
    if (nPage < FXPAGE_AXIS_SCALE)
        return CToolFXElement::GetTableLink(nPage);
    if (nPage < FXPAGE_CUSTOM)
        return {ID_PANE_TABLE_GRAPH, &m_Data.AxisScale[nPage - FXPAGE_AXIS_SCALE], 1};
    TwFXCustomParameter& parameter = m_Data.Custom[nPage - FXPAGE_CUSTOM];
    switch (parameter.nKind) {
    case TABLE_GRAPH:
        return {ID_PANE_TABLE_GRAPH, &parameter.Table, 2};
    case TABLE_COLOR:
        return {ID_PANE_TABLE_COLOR, &parameter.Table, 0};
    // Both kinds of value table are edited in the key pane, with or without interpolation.
    default:
        return {ID_PANE_KEY_CONTROL, &parameter.Table, 2};
    }
}

void CToolFXMeshElement::PropertyChanged(int nPage, int nItem)
{
    const CFXPropertyItem* pItem = GetItem(nPage, nItem);
    const int nCustom = GetCustomPage(nPage);
    switch (pItem ? pItem->m_nProperty : FXPROPERTY_OTHER) {
    case FXPROPERTY_BLEND_OPERATION:
        // The choices count from 0 and the stored blend values from 1; UpdateProperty takes the 1
        // off again.
        m_Data.nBlendOp = pItem->m_nValue + 1;
        break;
    case FXPROPERTY_SOURCE_BLEND:
        m_Data.nSrcBlend = pItem->m_nValue + 1;
        break;
    case FXPROPERTY_DEST_BLEND:
        m_Data.nDestBlend = pItem->m_nValue + 1;
        break;
    case FXPROPERTY_DEPTH:
        m_Data.nDepth = pItem->m_bValue;
        break;
    case FXPROPERTY_LOOP_RATIO:
        m_fLoopRatio = pItem->m_fValue;
        break;
    case FXPROPERTY_FACING_AXIS:
        m_Data.nFacingMode = pItem->m_nValue;
        break;
    case FXPROPERTY_FIXED_AXIS:
        m_Data.nFacingAxis = pItem->m_nValue;
        break;
    case FXPROPERTY_SEMANTIC:
        // Choice 0 is "None" and becomes -1; choice 3 becomes number 2. Without the deletion that
        // follows, CreateInstance would keep the present instance, as its path is unchanged. Once
        // the skin is loaded, it also packs the new number.
        m_Custom[nCustom].nID = pItem->m_nValue - 1;
        DeleteInstance();   // a new one has the skin's own values again
        CreateInstance();
        break;
    case FXPROPERTY_TABLE_TYPE:
        ChangeTableType(nCustom, pItem->m_nValue);
        break;
    case FXPROPERTY_KEY_VALUE:
        SendToPane(ID_PANE_KEY_CONTROL, WM_FX_SET_KEY_VALUE, 0, reinterpret_cast<LPARAM>(&pItem->m_fValue));
        break;
    }
    // The base handles the common properties and redraws the scene, so this call is needed after
    // the cases above too.
    CToolFXElement::PropertyChanged(nPage, nItem);
}

void CToolFXMeshElement::UpdateProperty(int nPage, int nItem)
{
    CFXPropertyItem* pItem = GetItem(nPage, nItem);
    const int nCustom = GetCustomPage(nPage);
    switch (pItem ? pItem->m_nProperty : FXPROPERTY_OTHER) {
    case FXPROPERTY_BLEND_OPERATION:
        pItem->m_nValue = m_Data.nBlendOp - 1;
        break;
    case FXPROPERTY_SOURCE_BLEND:
        pItem->m_nValue = m_Data.nSrcBlend - 1;
        break;
    case FXPROPERTY_DEST_BLEND:
        pItem->m_nValue = m_Data.nDestBlend - 1;
        break;
    case FXPROPERTY_DEPTH:
        pItem->m_bValue = m_Data.nDepth != 0;
        break;
    case FXPROPERTY_LOOP_RATIO:
        pItem->m_fValue = m_fLoopRatio;
        break;
    case FXPROPERTY_FACING_AXIS:
        pItem->m_nValue = m_Data.nFacingMode;
        break;
    case FXPROPERTY_FIXED_AXIS:
        pItem->m_nValue = m_Data.nFacingAxis;
        break;
    case FXPROPERTY_SEMANTIC:
        pItem->m_nValue = m_Custom[nCustom].nID + 1;
        // A custom page has no link row, so refreshing its semantic item takes over binding the
        // table.
        BindTable(GetTableLink(FXPAGE_CUSTOM + nCustom));
        break;
    case FXPROPERTY_TABLE_TYPE:
        pItem->m_nValue = m_Data.Custom[nCustom].nKind;
        break;
    }
    CToolFXElement::UpdateProperty(nPage, nItem);
}

void CToolFXMeshElement::CopyFrom(const CToolFXElement& other)
{
    CToolFXElement::CopyFrom(other);
    const auto* pMesh = dynamic_cast<const CToolFXMeshElement*>(&other);
    // An element of another type shares no more than the base has already copied, and an entry has
    // no mesh settings to give.
    if (!pMesh || !other.IsElement())
        return;
    const auto copyTable = [](CTwFXTable& to, const CTwFXTable& from) {
        to.Clear();
        to.CopyFrom(from);
    };
    m_fLoopRatio = pMesh->m_fLoopRatio;
    m_Data.nFacingMode = pMesh->m_Data.nFacingMode;
    m_Data.nFacingAxis = pMesh->m_Data.nFacingAxis;
    m_Data.nBlendOp = pMesh->m_Data.nBlendOp;
    m_Data.nSrcBlend = pMesh->m_Data.nSrcBlend;
    m_Data.nDestBlend = pMesh->m_Data.nDestBlend;
    m_Data.nDepth = pMesh->m_Data.nDepth;
    for (int i = 0; i < 3; ++i)
        copyTable(m_Data.AxisScale[i], pMesh->m_Data.AxisScale[i]);
    for (int i = 0; i < CUSTOM_COUNT; ++i) {
        m_Custom[i] = pMesh->m_Custom[i];
        m_Data.Custom[i].nKind = pMesh->m_Data.Custom[i].nKind;
        copyTable(m_Data.Custom[i].Table, pMesh->m_Data.Custom[i].Table);
    }
    // The targets are not copied but worked out with this element's own counts. Before its first
    // instance there are none, so they are -1 until CreateInstance packs them.
    PackIDs();
}

// Files

void CToolFXMeshElement::SaveProject(CTwDataStream& stream) const
{
    CToolFXElement::SaveProject(stream);
    if (!IsElement())
        return;
    WriteRaw(stream, m_fLoopRatio);
    // LoadProject reads these in the same order, with the depth flag last because older files lack
    // it.
    for (const int nValue : {m_Data.nFacingMode, m_Data.nFacingAxis, m_Data.nBlendOp, m_Data.nSrcBlend, m_Data.nDestBlend, m_Data.nDepth})
        WriteRaw(stream, nValue);
    for (const CTwFXTable& table : m_Data.AxisScale)
        WriteKeyTable(stream, table);
    for (int i = 0; i < CUSTOM_COUNT; ++i) {
        WriteRaw(stream, m_Custom[i].nID);
        // An unused parameter is a lone -1 in the file; its kind and table are not kept.
        if (m_Custom[i].nID == -1)
            continue;
        WriteRaw(stream, m_Data.Custom[i].nKind);
        WriteKeyTable(stream, m_Data.Custom[i].Table);
    }
}

bool CToolFXMeshElement::LoadProject(CTwDataStream& stream, float fVersion)
{
    if (!CToolFXElement::LoadProject(stream, fVersion))
        return false;
    if (!IsElement())
        return true;
    // Reads the values from left to right and stops at the first failure.
    const auto read = [&](auto&... values) { return (ReadRaw(stream, values) && ...); };
    if (!read(m_fLoopRatio))
        return false;
    // What an older file lacks keeps the value it had before loading.
    if (fVersion >= 1.5f && !read(m_Data.nFacingMode, m_Data.nFacingAxis, m_Data.nBlendOp, m_Data.nSrcBlend, m_Data.nDestBlend))
        return false;
    if (fVersion >= 1.6f && !read(m_Data.nDepth))
        return false;
    if (fVersion >= 1.5f)
        for (CTwFXTable& table : m_Data.AxisScale)
            if (!ReadKeyTable(stream, table))
                return false;
    // Files from 1.8 on hold the full number of parameters, those of 1.7 hold three and earlier
    // ones none.
    const int nCustomCount = fVersion >= 1.8f ? CUSTOM_COUNT : fVersion >= 1.7f ? 3 : 0;
    for (int i = 0; i < nCustomCount; ++i) {
        if (!read(m_Custom[i].nID))
            return false;
        if (m_Custom[i].nID == -1)
            continue;
        TwFXCustomParameter& parameter = m_Data.Custom[i];
        // Numbers below -1 are refused, as is a kind outside TABLE_TYPE, since the kind decides
        // which pane and which default keys the table gets.
        if (m_Custom[i].nID < -1 || !read(parameter.nKind) || !ReadKeyTable(stream, parameter.Table) || parameter.nKind < TABLE_GRAPH ||
            parameter.nKind > TABLE_INTERPOLATED)
            return false;
    }
    // The base has run this already, but before the tables above were read. This second run gives
    // neutral keys to those that came in empty.
    AddMissingKeys();
    return true;
}

void CToolFXMeshElement::Export(CTwDataStream& stream) const
{
    CToolFXElement::Export(stream);
    stream.WriteValue(m_fLoopRatio);
    for (const int nValue : {m_Data.nFacingMode, m_Data.nFacingAxis, m_Data.nBlendOp, m_Data.nSrcBlend, m_Data.nDestBlend, m_Data.nDepth})
        stream.WriteValue(nValue);
    for (const CTwFXTable& table : m_Data.AxisScale)
        table.Save(&stream);
    for (int i = 0; i < CUSTOM_COUNT; ++i) {
        // Writes the packed target instead of the running number kept in projects, so the reader
        // needs no parameter counts. The target is worked out afresh, and -1 stands alone without
        // kind or table.
        const int nTarget = PackID(m_Custom[i].nID);
        stream.WriteValue(nTarget);
        if (nTarget == -1)
            continue;
        stream.WriteValue(m_Data.Custom[i].nKind);
        m_Data.Custom[i].Table.Save(&stream);
    }
}
