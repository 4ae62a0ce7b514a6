#include "TWFrameDummyView.h"
#include "DlgChangeTrg.h"
#include "TWMapToolDoc.h"
#include "TWTriggerTreeView.h"
#include "TWTriggerTypes.h"
#include "TriggerContentView.h"
#include "resource.h"

const MsgMap& CTWFrameDummyView::Map()
{
    using View = CTWFrameDummyView;
    static const MsgMap map{CView::Map,
                            {Wm<WM_CREATE, &View::OnCreate>(), Wm<WM_SIZE, &View::OnSize>(), Wm<WM_SETFOCUS, &View::OnSetFocus>(),
                             Command<&View::OnTriggerSort>(ID_TRIGGER_SORT), Command<&View::OnTestTrigger>(ID_TEST_TRIGGER)}};
    return map;
}

int CTWFrameDummyView::OnCreate(CREATESTRUCT* pCreate)
{
    auto* pContext = static_cast<CCreateContext*>(pCreate->pParam);
    const bool bCreated = CView::OnCreate(pCreate) != -1 && m_Splitter.CreateStatic(this, 1, 2) &&
                          m_Splitter.CreateView(0, 0, ClassOf<CTWTriggerTreeView>(), {200, 400}, pContext) &&
                          m_Splitter.CreateView(0, 1, ClassOf<CTriggerContentView>(), {300, 100}, pContext);
    return bCreated ? 0 : -1;
}

void CTWFrameDummyView::OnSize(UINT nType, int cx, int cy)
{
    CView::OnSize(nType, cx, cy);
    m_Splitter.MoveWindow(0, 0, cx, cy);
}

void CTWFrameDummyView::OnSetFocus(CWnd*) { m_Splitter.GetPane(0, 0)->SetFocus(); }

void CTWFrameDummyView::OnTriggerSort()
{
    CTWMapToolDoc& doc = *CTWMapToolDoc::Get();
    doc.FindView<CTriggerContentView>()->ShowPage(TRIGGER_PAGE_TRIGGER, -1);   // its trigger may go
    if (CDlgChangeTrg dialog(doc.m_Triggers, this); dialog.DoModal() == IDOK)
        doc.SetModifiedFlag();
    doc.FindView<CTWTriggerTreeView>()->Rebuild();
}

/// Names that belong to nothing on the map go; the user is told which.
static bool ClearLostNames(CTWMapToolDoc& doc, CTwTriggerItem& item)
{
    const auto hasArea = [&](const char* szName) { return doc.m_Areas.FindByName(szName) != nullptr; };
    const auto hasTroop = [&](const char* szName) { return doc.m_Troops.FindByName(szName) != nullptr; };
    const auto hasPath = [&](const char* szName) { return doc.m_Paths.FindByName(szName) != nullptr; };
    const auto hasProp = [&](const char* szName) { return doc.m_Props.IsNameUsed(szName); };
    const struct
    {
        TRIGGER_REFERENCE reference;
        const char* szKind;
        std::function<bool(const char*)> exists;
    } kinds[] = {{REFERENCE_AREA, "AreaName", hasArea},
                 {REFERENCE_TROOP, "TroopName", hasTroop},
                 {REFERENCE_PATH, "PathName", hasPath},
                 {REFERENCE_PROP, "PropName", hasProp}};
    CString strReport;
    for (TWTriggerDefaultData& param : item.m_Params)
        for (const auto& kind : kinds) {
            const char* szName = param.IsString() ? param.GetString() : nullptr;
            const bool bOfKind = FindNameReference(doc.m_Triggers.GetParamName(param.m_nDefIndex)) == kind.reference;
            if (!szName || !*szName || !bOfKind || kind.exists(szName))
                continue;
            strReport += CString("\n") + kind.szKind + ':' + szName;
            param.SetString("");
        }
    if (strReport.empty())
        return false;
    AfxMessageBox((strReport + "\nProperty names was changed in using at trigger. please specify name one more the other name").c_str());
    return true;
}

/// "CON_FORCE_ELIMINATED" for a condition or action that battles don't know; "" for the others.
static CString GetUnknownName(const CTwTriggerItem& item, TRIGGER_ITEM kind)
{
    const bool bCondition = kind == ITEM_CONDITION;
    if (!item.IsEnabled() || item.m_nType < 0 ||
        (bCondition ? IsKnownInBattle(TRIGGER_CONDITION(item.m_nType)) : IsKnownInBattle(TRIGGER_ACTION(item.m_nType))))
        return "";
    char szName[64];
    (bCondition ? TWTriggerManager::GetConditionName : TWTriggerManager::GetActionName)(item.m_nType, szName);
    return szName;
}

void CTWFrameDummyView::OnTestTrigger()
{
    CTWMapToolDoc& doc = *CTWMapToolDoc::Get();
    bool bChanged = false;
    CString strUnknown;
    for (const auto& pTrigger : doc.m_Triggers.m_Triggers)
        for (const TRIGGER_ITEM kind : {ITEM_CONDITION, ITEM_ACTION})
            for (int i = 0; i < CountItems(*pTrigger, kind); ++i) {
                CTwTriggerItem& item = GetItem(*pTrigger, kind, i);
                bChanged |= ClearLostNames(doc, item);
                if (const CString strName = GetUnknownName(item, kind); !strName.empty())
                    strUnknown += CString("\n") + pTrigger->m_szName + ": " + strName;
            }
    if (!strUnknown.empty())
        AfxMessageBox(("These do nothing in a battle:" + strUnknown).c_str());
    else if (!bChanged)
        AfxMessageBox("All triggers find their names, and battles know what they ask and do.", MB_OK | MB_ICONINFORMATION);
    if (bChanged)
        doc.SetModifiedFlag();
    doc.UpdateAllViews(nullptr, HINT_TRIGGERS);
}
