// The pages with parameters: one condition or action, and one variable.
#include "ParamListDlg.h"
#include "TWMapToolDoc.h"
#include "TWTriggerTextSelDlg.h"
#include "TriggerContentView.h"
#include "triggerids.h"
#include "triggermessages.h"
#include <algorithm>

constexpr int MARGIN = 5, WIDEST = 600;
constexpr int ROW_HEIGHT = 20, ROW_STEP = 25;
constexpr DWORD CHILD = WS_CHILD | WS_VISIBLE;
constexpr RECT UNPLACED = {0, 0, 0, 0};

static const CFont& GetTextFont()
{
    static const CFont font("새굴림", 12);
    return font;
}

static const CFont& GetTitleFont()
{
    static const CFont font("새굴림", 14, true);
    return font;
}

const MsgMap& CTriggerParamPage::Map()
{
    using Page = CTriggerParamPage;
    static const MsgMap map{CTriggerPage::Map,
                            {Wm<WM_CREATE, &Page::OnCreate>(), Message<&Page::OnKey>(WM_TRIGGER_KEY),
                             Message<&Page::OnComboSelect>(WM_TRIGGER_COMBO_SELECT), Message<&Page::OnPick>(WM_TRIGGER_PARAM_PICK),
                             Control<&Page::OnComplete>(ID_COMPLETE, BN_CLICKED)}};
    return map;
}

int CTriggerParamPage::OnCreate(CREATESTRUCT* pCreate)
{
    if (CTriggerPage::OnCreate(pCreate) == -1)
        return -1;
    m_Complete.Create("Complete", CHILD | WS_TABSTOP, UNPLACED, this, ID_COMPLETE);
    m_Complete.SetFont(&GetTextFont());
    return 0;
}

static bool IsOneOf(const CString& strKey, std::initializer_list<const char*> keys)
{
    return std::any_of(keys.begin(), keys.end(), [&](const char* szKey) { return strKey == szKey; });
}

void CTriggerParamPage::CreateRows(UINT nFirstLabelID, UINT nFirstID)
{
    m_nFirstID = nFirstID;
    m_Rows.clear();
    for (const TWTriggerDefaultData& param : GetParams()) {
        const CString strKey = Manager().GetParamName(param.m_nDefIndex);
        const bool bPicked = FindNameReference(strKey.c_str()) != REFERENCE_NONE || strKey == "TextID";
        const bool bCombo = !bPicked && (param.GetCtrlType() == TWTriggerDefaultData::TW_TG_CTRL_COMBOBOX ||
                                         IsOneOf(strKey, {"PortraitID", "FXID", "AI_ID"}));
        const auto n = UINT(m_Rows.size());
        m_Rows.push_back(std::make_unique<CTWTriggerParamCtrl>(Manager().GetParamCaption(param.m_nDefIndex), strKey.c_str(), bCombo, this,
                                                               nFirstLabelID + n, nFirstID + n));
        if (bPicked)
            m_Rows.back()->SetPicked();
        LoadRow(int(n));
    }
}

void CTriggerParamPage::LoadRow(int nRow)
{
    m_bLoading = true;
    m_Rows[size_t(nRow)]->Load(GetParams()[size_t(nRow)]);
    m_bLoading = false;
}

void CTriggerParamPage::Refresh()
{
    for (int i = 0; i < int(m_Rows.size()); ++i)
        if (!m_Rows[size_t(i)]->IsTypedInto())
            LoadRow(i);
}

int CTriggerParamPage::LayoutRows(int nTop, int nWidth)
{
    for (const auto& pRow : m_Rows) {
        pRow->Place({MARGIN, nTop, std::min(nWidth - MARGIN, WIDEST), nTop + ROW_HEIGHT});
        nTop += ROW_STEP;
    }
    return nTop;
}

void CTriggerParamPage::FocusRow(int nRow)
{
    if (!m_Rows.empty())
        m_Rows[nRow < int(m_Rows.size()) ? size_t(nRow) : 0]->SetFocus();
}

int CTriggerParamPage::FindRow(LPARAM nID) const
{
    const LPARAM nRow = nID - LPARAM(m_nFirstID);
    return nRow >= 0 && nRow < LPARAM(m_Rows.size()) ? int(nRow) : -1;
}

void CTriggerParamPage::StoreRow(int nRow)
{
    if (nRow == -1 || m_bLoading || m_Rows[size_t(nRow)]->IsPicked())
        return;
    m_Rows[size_t(nRow)]->Store(GetParams()[size_t(nRow)]);
    OnParamChanged(nRow);
}

bool CTriggerParamPage::OnCommand(WPARAM wParam, LPARAM lParam)
{
    if (lParam && HIWORD(wParam) == EN_CHANGE)
        StoreRow(FindRow(LOWORD(wParam)));
    return CTriggerPage::OnCommand(wParam, lParam);
}

LRESULT CTriggerParamPage::OnComboSelect(WPARAM, LPARAM nID)
{
    StoreRow(FindRow(nID));
    return 0;
}

LRESULT CTriggerParamPage::OnKey(WPARAM nKey, LPARAM nID)
{
    if (nKey == VK_RETURN)
        Leave();
    else if (nKey == VK_ESCAPE)
        Cancel();
    else if (nKey == VK_TAB)
        OnTab(FindRow(nID), UINT(nID));
    return 0;
}

LRESULT CTriggerParamPage::OnPick(WPARAM, LPARAM nID)
{
    const int nRow = FindRow(nID);
    if (nRow != -1 && m_Rows[size_t(nRow)]->IsPicked())
        PickParam(nRow);
    return 0;
}

// Conditions and actions

const MsgMap& CTriggerItemPage::Map()
{
    using Page = CTriggerItemPage;
    static const MsgMap map{CTriggerParamPage::Map,
                            {Wm<WM_CREATE, &Page::OnCreate>(), Message<&Page::OnSearch>(WM_TRIGGER_SEARCH),
                             Message<&Page::OnComboSelect>(WM_TRIGGER_COMBO_SELECT)}};
    return map;
}

CTwTriggerItem& CTriggerItemPage::GetItem() const { return ::GetItem(*m_View.GetTrigger(), m_nKind, m_nItem); }

template <class T>
static std::vector<CString> GetCaptions(const TWOwnedList<T>& templates)
{
    std::vector<CString> captions;
    for (const auto& pTemplate : templates)
        captions.push_back(pTemplate->m_szCaption);
    return captions;
}

int CTriggerItemPage::OnCreate(CREATESTRUCT* pCreate)
{
    if (CTriggerParamPage::OnCreate(pCreate) == -1)
        return -1;
    const bool bCondition = m_nKind == ITEM_CONDITION;
    const CTwTrigger& trigger = *m_View.GetTrigger();
    if (bCondition)   // for Escape
        Manager().SetEditCondition(*trigger.m_Conditions[size_t(m_nItem)]);
    else
        Manager().SetEditAction(*trigger.m_Actions[size_t(m_nItem)]);
    m_Kinds.Create(this, bCondition ? ID_CONDITION_SEARCH : ID_ACTION_SEARCH, bCondition ? ID_CONDITION_KIND : ID_ACTION_KIND);
    m_Kinds.SetEntries(bCondition ? GetCaptions(Manager().m_ConditionTemplates) : GetCaptions(Manager().m_ActionTemplates));
    m_Kinds.Select(FindKind());
    m_Name.Create("", CHILD | SS_CENTERIMAGE, UNPLACED, this, bCondition ? ID_CONDITION_NAME : ID_ACTION_NAME);
    m_Name.SetFont(&GetTitleFont());
    m_SentenceLabel.Create("Complete Sentence", CHILD | SS_CENTER, UNPLACED, this);
    m_SentenceLabel.SetFont(&GetTextFont());
    m_Sentence.Create(CHILD | WS_BORDER | ES_MULTILINE | ES_READONLY, UNPLACED, this, ID_SENTENCE);
    m_Sentence.SetFont(&GetTextFont());
    return 0;
}

int CTriggerItemPage::FindKind() const
{
    const int nType = GetItem().m_nType;
    return m_nKind == ITEM_CONDITION ? FindTemplate(Manager().m_ConditionTemplates, nType)
                                     : FindTemplate(Manager().m_ActionTemplates, nType);
}

void CTriggerItemPage::Fill()
{
    char szName[64];
    if (m_nKind == ITEM_CONDITION)
        TWTriggerManager::GetConditionName(GetItem().m_nType, szName);
    else
        TWTriggerManager::GetActionName(GetItem().m_nType, szName);
    m_Name.SetWindowText(szName);
    m_nKind == ITEM_CONDITION ? CreateRows(ID_CONDITION_PARAM_LABEL, ID_CONDITION_PARAM)
                              : CreateRows(ID_ACTION_PARAM_LABEL, ID_ACTION_PARAM);
    ShowSentence();
    RECT client;
    GetClientRect(&client);
    Layout(client.right, client.bottom);
}

void CTriggerItemPage::Layout(int nWidth, int)
{
    constexpr int nSentenceHeight = 100, nButtonHeight = 25, nButtonWidth = 115;
    const int nRight = std::min(nWidth - MARGIN, WIDEST);
    m_Kinds.Place({MARGIN, 20, nRight, 40});
    m_Name.MoveWindow({10, 45, nRight, 85});
    const int nTop = LayoutRows(90, nWidth), nLabel = (nRight - MARGIN) / 5;
    m_SentenceLabel.MoveWindow({MARGIN, nTop, MARGIN + nLabel, nTop + nSentenceHeight});
    m_Sentence.MoveWindow({MARGIN + nLabel, nTop, nRight, nTop + nSentenceHeight});
    const int nButton = nTop + nSentenceHeight + MARGIN;
    m_Complete.MoveWindow({MARGIN, nButton, MARGIN + nButtonWidth, nButton + nButtonHeight});
}

void CTriggerItemPage::ShowSentence()
{
    RenderItemSentence(Manager(), GetItem());
    m_Sentence.SetWindowText(GetItem().m_szText);
}

void CTriggerItemPage::Refresh()
{
    CTriggerParamPage::Refresh();
    ShowSentence();
}

void CTriggerItemPage::OnParamChanged(int)
{
    ShowSentence();
    m_bChanged = true;
    Doc().SetModifiedFlag();
}

LRESULT CTriggerItemPage::OnSearch(WPARAM, LPARAM)
{
    const int nTemplate = m_Kinds.GetEntry();
    if (nTemplate == -1 || nTemplate == FindKind())
        return 0;
    if (m_nKind == ITEM_CONDITION)
        Manager().CopyConditionTemplate(m_View.GetTrigger(), nTemplate, m_nItem);
    else
        Manager().CopyActionTemplate(m_View.GetTrigger(), nTemplate, m_nItem);
    Fill();
    m_bChanged = true;
    Doc().SetModifiedFlag();
    return 0;
}

LRESULT CTriggerItemPage::OnComboSelect(WPARAM wParam, LPARAM nID)
{
    const bool bKind = nID == ID_CONDITION_KIND || nID == ID_ACTION_KIND;
    return bKind ? OnSearch(0, 0) : CTriggerParamPage::OnComboSelect(wParam, nID);
}

void CTriggerItemPage::OnTab(int nRow, UINT nID)
{
    if (nID == ID_CONDITION_SEARCH || nID == ID_ACTION_SEARCH)
        m_Kinds.FocusCombo();
    else if (nRow + 1 < int(m_Rows.size()))
        FocusRow(nRow + 1);
    else
        m_Kinds.SetFocus();
}

void CTriggerItemPage::PickParam(int nRow)
{
    TWTriggerDefaultData& param = GetParams()[size_t(nRow)];
    const CString& strKey = m_Rows[size_t(nRow)]->GetKey();
    if (strKey == "TextID") {
        TWTriggerTextSelDlg dialog(this);
        if (!dialog.Prepare(Doc().m_Map.GetTextTableName()))
            AfxMessageBox("You'll have to select your text table in maptool");
        dialog.SetChosenId(param.GetInt());
        if (dialog.DoModal() != IDOK || dialog.GetChosenId() == -1)
            return;
        param.SetInt(dialog.GetChosenId());
    } else {
        ParamListDlg dialog(strKey, param.GetString() ? param.GetString() : "", this);
        if (dialog.DoModal() != IDOK || dialog.GetChosenName().empty())
            return;
        param.SetString(dialog.GetChosenName().c_str());
    }
    LoadRow(nRow);
    OnParamChanged(nRow);
}

void CTriggerItemPage::Leave()
{
    const TRIGGER_ITEM kind = m_nKind;
    const int nItem = m_nItem;
    m_View.ShowTrigger().SelectRow(kind, nItem);
}

void CTriggerItemPage::Cancel()
{
    CTwTrigger& trigger = *m_View.GetTrigger();
    if (!m_bNew && !m_bChanged)
        return Leave();
    if (m_bNew)
        RemoveItems(trigger, m_nKind, {m_nItem});
    else if (m_nKind == ITEM_CONDITION)
        Manager().ApplyEditCondition(&trigger, m_nItem);
    else
        Manager().ApplyEditAction(&trigger, m_nItem);
    m_View.OnTriggersEdited();   // the map may have been saved since
    Leave();
}

// Variables

std::vector<TWTriggerDefaultData>& CTriggerVariablePage::GetParams() const { return Manager().m_Variables[size_t(m_nVariable)]->m_Values; }

void CTriggerVariablePage::Fill()
{
    if (!m_Title.m_hWnd) {
        m_Title.Create("      Trigger variable setting", CHILD | SS_CENTERIMAGE, UNPLACED, this, ID_VARIABLE_TITLE);
        m_Title.SetFont(&GetTitleFont());
    }
    CreateRows(ID_VARIABLE_PARAM_LABEL, ID_VARIABLE_PARAM);
    RECT client;
    GetClientRect(&client);
    Layout(client.right, client.bottom);
}

void CTriggerVariablePage::Layout(int nWidth, int)
{
    m_Title.MoveWindow({MARGIN, 45, std::min(nWidth - MARGIN, WIDEST), 90});
    const int nBottom = LayoutRows(100, nWidth);
    m_Complete.MoveWindow({MARGIN, nBottom, 120, nBottom + 25});
}

void CTriggerVariablePage::OnParamChanged(int nRow)
{
    constexpr int nText = 3;   // of the types
    std::vector<TWTriggerDefaultData>& values = GetParams();
    m_bChanged = true;
    Doc().SetModifiedFlag();
    if (nRow != CTwTriggerVariable::TYPE || values.size() <= CTwTriggerVariable::VALUE)
        return;
    TWTriggerDefaultData& value = values[CTwTriggerVariable::VALUE];
    const int nType =
        values[CTwTriggerVariable::TYPE].GetInt() == nText ? TWTriggerDefaultData::TW_TG_TYPE_STRING : TWTriggerDefaultData::TW_TG_TYPE_INT;
    if (value.GetType() == nType)
        return;
    value.SetType(nType);
    LoadRow(CTwTriggerVariable::VALUE);
}

void CTriggerVariablePage::Leave()
{
    m_View.ShowPage(TRIGGER_PAGE_VARIABLE_LIST, m_nVariable);
    m_View.FocusPage();
}

void CTriggerVariablePage::Cancel()
{
    if (m_bNew)
        Manager().DeleteVariable(m_nVariable);
    else if (m_bChanged)
        GetParams() = m_Before;
    if (m_bNew || m_bChanged)
        m_View.OnTriggersEdited();   // the map may have been saved since
    Leave();
}
