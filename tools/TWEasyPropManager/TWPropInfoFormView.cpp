/*
 * Edits the values of one skin in a working copy, m_Fields, so that typing alone changes nothing
 * in the document. ShowSkin picks the skin and Refresh copies it into the fields; OnCommand notes
 * that the user typed, ReadFields checks the values, and Store writes them back through a skin
 * list line. Before another skin is shown, OfferChanges asks about typed values, because Refresh
 * drops them. The link and export buttons write just their own value and leave the other fields
 * waiting.
 */
#include "TWPropInfoFormView.h"
#include "TWEasyPropManagerDoc.h"
#include "TWPropInfoListView.h"
#include "resource.h"
#include <utility>

// A row's position is the type number stored in the skin, so the order matters. The last row, 13
// of 0 to 13, stands for PROP_TYPE_EMPTY instead of its own number.
constexpr const char* ATTR_TYPES[] = {
    "PROP_TYPE_NORMAL",    "PROP_TYPE_TOWER",     "PROP_TYPE_BRIDGE", "PROP_TYPE_GATE",    "PROP_TYPE_ENABLE_ATTACK_WALL",
    "PROP_TYPE_TRAP",      "PROP_TYPE_BILLBOARD", "PROP_TYPE_PICKUP", "PROP_TYPE_CRUMBLE", "PROP_TYPE_FALLDOWN",
    "PROP_TYPE_ANIMATION", "PROP_TYPE_ITEM",      "PROP_TYPE_WALL",   "Empty (-1)"};
constexpr int EMPTY_ROW = int(std::size(ATTR_TYPES)) - 1;

const MsgMap& CTWPropInfoFormView::Map()
{
    using Form = CTWPropInfoFormView;
    static const MsgMap map{CFormView::Map,
                            {Command<&Form::OnApply>(IDC_APPLY), Command<&Form::OnFreeIndex>(IDC_FREE_INDEX),
                             Command<&Form::OnLinkIndex>(IDC_LINK_INDEX), Command<&Form::OnFindBroken>(IDC_FIND_BR),
                             Command<&Form::OnExport>(IDC_EXPORT)}};
    return map;
}

CTWPropInfoFormView::CTWPropInfoFormView() : CFormView(IDD_PROP_INFO) {}

static CTWEasyPropManagerDoc& GetDoc() { return *CTWEasyPropManagerDoc::Get(); }

PropSkinInfo* CTWPropInfoFormView::GetSkin() const { return GetDoc().GetSkin(m_nSkin); }

void CTWPropInfoFormView::OnInitialUpdate()
{
    const HWND hTypes = ::GetDlgItem(m_hWnd, IDC_ATTR_TYPE);
    // The rows are added once; a second initial update would otherwise double them.
    if (::GetComboCount(hTypes) == 0) {
        for (const char* szType : ATTR_TYPES)
            ::AddComboText(hTypes, szType);
    }
    Refresh();
}

void CTWPropInfoFormView::ShowSkin(int nSkin, const CString& strGroup)
{
    m_nSkin = nSkin;
    m_strGroup = strGroup;
    Refresh();
}

void CTWPropInfoFormView::Refresh()
{
    const PropSkinInfo* pSkin = GetSkin();
    // Without a skin the fields show the values of a default PropSkinInfo.
    m_Fields = pSkin ? *pSkin : PropSkinInfo();
    m_strSkin = m_Fields.strSkinName;
    m_nAttrType = m_Fields.grid.nType == PROP_TYPE_EMPTY ? EMPTY_ROW : m_Fields.grid.nType;
    ShowFields();
    m_bChanged = false;
}

void CTWPropInfoFormView::ShowFields()
{
    // Filling an edit field sends EN_CHANGE while UpdateData is still running. The flag keeps
    // OnCommand from taking that for typing.
    m_bShowing = true;
    UpdateData(false);
    m_bShowing = false;
}

bool CTWPropInfoFormView::OnCommand(WPARAM wParam, LPARAM lParam)
{
    const UINT nID = LOWORD(wParam), nNotice = HIWORD(wParam);
    const bool bOfSkin = nID != IDC_RANGE_FROM && nID != IDC_RANGE_TO;
    // lParam is 0 for menus and accelerators, which change no field. The search range belongs to
    // no skin, and the export box is left out because OnExport stores it at once. An earlier
    // change stays marked, whatever command follows.
    m_bChanged |= !m_bShowing && lParam && bOfSkin && GetSkin() &&
                  (nNotice == EN_CHANGE || nNotice == CBN_SELCHANGE || (nNotice == BN_CLICKED && nID == IDC_AROUND_STAMP));
    return CFormView::OnCommand(wParam, lParam);
}

bool CTWPropInfoFormView::OfferChanges()
{
    // The mark is cleared before the question and set again if a value is refused, so the next
    // attempt to leave asks once more. It is set only while a skin is shown, which is why
    // GetSkin() is used unchecked below.
    if (!std::exchange(m_bChanged, false))
        return true;
    const CString strQuestion = "'" + GetSkin()->strSkinName + "'의 변경된 값을 적용하시겠습니까?";
    if (AfxMessageBox(strQuestion.c_str(), MB_YESNO | MB_ICONQUESTION) != IDYES) {
        Refresh();
        return true;
    }
    m_bChanged = !ReadFields();
    if (m_bChanged)
        return false;
    Store(*GetSkin());
    return true;
}

void CTWPropInfoFormView::DoDataExchange(CDataExchange* pDX)
{
    constexpr int nMaxFxName = 31;
    PropSkinInfo& fields = m_Fields;
    // Name and group are exchanged for display; Store does not take them from these two strings.
    DDX_Text(pDX, IDC_SKIN_NAME, m_strSkin);
    DDX_Text(pDX, IDC_GROUP_NAME, m_strGroup);
    DDX_Text(pDX, IDC_BUFFER_INDEX, fields.nBufferIndex);
    DDX_Text(pDX, IDC_RANGE_FROM, m_nFrom);
    DDX_Text(pDX, IDC_RANGE_TO, m_nTo);
    DDX_Check(pDX, IDC_AROUND_STAMP, fields.bAroundStamp);
    DDX_Check(pDX, IDC_EXPORT, fields.nExport);
    DDX_Text(pDX, IDC_SEARCH_DISTANCE, fields.fSearchDistance);
    DDX_Text(pDX, IDC_CLIP_TYPE, fields.nClipType);
    DDX_Text(pDX, IDC_BROKEN, fields.nBroken);
    DDX_Text(pDX, IDC_CLIMB, fields.nClimb);
    DDX_Text(pDX, IDC_RECV_SHADOW, fields.nRecvShadow);
    DDX_Text(pDX, IDC_DYNAMIC, fields.nDynamic);
    DDX_Text(pDX, IDC_ALPHA_BLOCK, fields.nAlphaBlock);
    DDX_Text(pDX, IDC_LINK_ID, fields.nLinkID);
    DDX_Text(pDX, IDC_FX_INDEX, fields.nFxIndex);
    // The ids of the two effect names must follow each other.
    for (int i = 0; i < 2; ++i) {
        DDX_Text(pDX, IDC_FX_NAME0 + i, fields.strFxName[i]);
        DDV_MaxChars(pDX, fields.strFxName[i], nMaxFxName);
    }
    DDX_Text(pDX, IDC_SHADOW_TYPE, fields.nShadowType);
    DDX_CBIndex(pDX, IDC_ATTR_TYPE, m_nAttrType);
}

/// Skin lists give 0 back as none.
static bool IsBufferIndex(int n) { return n == -1 || (n > 0 && n < CTWEasyPropManagerDoc::BUFFER_COUNT); }

bool CTWPropInfoFormView::ReadFields()
{
    // The text lands in m_Fields before it is checked. After a refusal the copy may hold a bad
    // value, but the skin has not been touched.
    if (!UpdateData())
        return false;
    // With BUFFER_COUNT at 3000, the numbers 1 to 2999 and -1 pass, while 0 and 3000 are refused.
    if (!IsBufferIndex(m_Fields.nBufferIndex) || !IsBufferIndex(m_Fields.nLinkID)) {
        const CString strLast = std::to_string(CTWEasyPropManagerDoc::BUFFER_COUNT - 1);
        AfxMessageBox(("Buffer index: 1 ~ " + strLast + ", -1").c_str(), MB_ICONWARNING);
        return false;
    }
    if (m_Fields.nFxIndex == 0) {
        AfxMessageBox("FX index: 1 ~, -1", MB_ICONWARNING);
        return false;
    }
    for (const std::string& name : m_Fields.strFxName)
        if (name.find(',') != std::string::npos) {
            AfxMessageBox((name + "\nThe name of an effect cannot hold a comma.").c_str(), MB_ICONWARNING);
            return false;
        }
    // This is no refusal: the type falls back to the empty row, and the other values can still be
    // stored.
    if (m_nAttrType != EMPTY_ROW && !GetDoc().IsAttrFileLoaded()) {
        AfxMessageBox("PropAttr.twattr 파일을 로드해야 속성 파일에 입력한 타입이 적용됩니다.");
        m_nAttrType = EMPTY_ROW;
        ShowFields();
    }
    return true;
}

/// All that the fields hold; name, group and cells are the skin's own.
void CTWPropInfoFormView::Store(PropSkinInfo& skin)
{
    // The old number is kept aside because Read overwrites it and the number table must still be
    // told which one to release.
    CTWEasyPropManagerDoc& doc = GetDoc();
    const int nBefore = skin.nBufferIndex;
    TWSkinListLine line = m_Fields.MakeLine();
    line.nPropType = m_nAttrType == EMPTY_ROW ? PROP_TYPE_EMPTY : m_nAttrType;
    // A refused number is put back in the line and in the field. For example, 12 changed to 40 and
    // refused is stored and shown as 12.
    if (!doc.PrepareBufferIndex(skin, line.nBufferIndex))   // the other values are stored
        line.nBufferIndex = m_Fields.nBufferIndex = nBefore;
    ShowFields();
    // The type belongs to the attribute file, which is the document's own file, so it sets the
    // document's flag. The other values belong to the skin list and are marked by SetListModified.
    if (line.nPropType != skin.grid.nType)
        doc.SetModifiedFlag();
    skin.Read(line);
    m_bChanged = false;
    // The old number goes first and the present one is entered after it, so an unchanged number
    // ends up registered again.
    doc.ReleaseBufferIndex(nBefore);
    if (skin.bRegistered && skin.nBufferIndex != -1)   // its group may have gone while it was shown
        doc.RegisterBufferIndex(skin.nBufferIndex, skin.strSkinName);
    doc.SetListModified();
    doc.SelectSkin(m_nSkin);
    // The list shows just the skins that have a number, so a new number may add or remove a row.
    // ShowValues alone would not do that.
    doc.FindView<CTWPropInfoListView>()->Fill();
}

void CTWPropInfoFormView::OnApply()
{
    if (PropSkinInfo* pSkin = GetSkin(); pSkin && ReadFields())
        Store(*pSkin);
}

void CTWPropInfoFormView::OnFreeIndex()
{
    CMapNumbers maps(GetDoc().GetStartFolder());
    TakeFreeIndex(maps);
}

void CTWPropInfoFormView::TakeFreeIndex(CMapNumbers& maps)
{
    // Reading first also brings the typed search range into m_nFrom and m_nTo.
    if (!ReadFields())
        return;
    m_Fields.nBufferIndex = GetDoc().FindFreeBufferIndex(m_nFrom, m_nTo, maps);
    ShowFields();
    // Without a skin the number is merely shown. If none is free, the field shows -1 and the skin
    // is not stored.
    if (PropSkinInfo* pSkin = GetSkin(); pSkin && m_Fields.nBufferIndex != -1)
        Store(*pSkin);
}

void CTWPropInfoFormView::OnLinkIndex()
{
    PropSkinInfo* pSkin = GetSkin();
    if (!pSkin || !ReadFields())
        return;
    // Linking works on both sides. If the skin's index field holds 12 and the link field 40, skin
    // 40 gets the link 12. If the link field holds -1 and the stored link is 40, skin 40 loses its
    // link. The stored link must therefore be read before it is overwritten. A link to a number
    // that no skin has is still kept on this side.
    const int nLink = m_Fields.nLinkID;
    PropSkinInfo* pOther = GetDoc().FindByBufferIndex(nLink == -1 ? pSkin->nLinkID : nLink);
    if (pOther)
        pOther->nLinkID = nLink == -1 ? -1 : m_Fields.nBufferIndex;
    pSkin->nLinkID = nLink;
    GetDoc().SetListModified();
    GetDoc().FindView<CTWPropInfoListView>()->ShowValues();
}

void CTWPropInfoFormView::OnFindBroken()
{
    PropSkinInfo* pSkin = GetSkin();
    if (!pSkin || !ReadFields())
        return;
    // One object serves both searches, so the maps need not be read a second time.
    CMapNumbers maps(GetDoc().GetStartFolder());
    if (m_Fields.nBufferIndex == -1)
        TakeFreeIndex(maps);   // the pieces couldn't point back at it
    PropSkinInfo* pBroken = GetDoc().FindBroken(*pSkin, maps);
    if (pBroken) {
        // The former partner is cut loose before the new link is set. If it is the same skin as
        // pBroken, it gets its link back just below.
        if (PropSkinInfo* pBefore = GetDoc().FindByBufferIndex(pSkin->nLinkID))
            pBefore->nLinkID = -1;
        pSkin->nLinkID = m_Fields.nLinkID = pBroken->nBufferIndex;
        pBroken->nLinkID = pSkin->nBufferIndex;
    }
    // The flag becomes 1 when a broken form was found and 0 when not; in the second case the links
    // stay as they were.
    pSkin->nBroken = m_Fields.nBroken = pBroken != nullptr;
    ShowFields();
    GetDoc().SetListModified();
    GetDoc().FindView<CTWPropInfoListView>()->ShowValues();
}

void CTWPropInfoFormView::OnExport()
{
    if (PropSkinInfo* pSkin = GetSkin()) {
        // The box is read directly, not through UpdateData, so a bad text in another field cannot
        // stop it.
        pSkin->nExport = ::GetButtonCheck(::GetDlgItem(m_hWnd, IDC_EXPORT));
        GetDoc().SetListModified();
        GetDoc().FindView<CTWPropInfoListView>()->ShowValues();
    }
}
