// Two people who make a text or a scene at the same time give it the same number, and version control keeps both.
#include "LayoutReferences.h"
#include "TextTableSet.h"
#include "TextTools.h"
#include "TwUiToolDoc.h"
#include "TwUiTypes.h"
#include "tpGrammer.h"

static CString DescribeTwins(const CString& strWhat, const CString& strNumber, const CString& strFirst, const CString& strSecond)
{
    return "Two " + strWhat + " have the number " + strNumber + ":\n\n1.  " + strFirst + "\n\n2.  " + strSecond;
}

/// Which one the user chooses: 0, 1, or -1 for none.
static int AskWhichMoves(const CString& strTwins)
{
    const CString strText = strTwins + "\n\nWhich one gets another number? Yes: the first. No: the second. Cancel: none.";
    const int nAnswer = AfxMessageBox(strText.c_str(), MB_YESNOCANCEL | MB_DEFBUTTON3 | MB_ICONWARNING);
    return nAnswer == IDYES ? 0 : nAnswer == IDNO ? 1 : -1;
}

bool CTwUiToolDoc::PartTexts(int nOnly)
{
    std::map<int, std::vector<CString>> texts;   // by number
    for (int i = 0; i < g_TextTableSet.GetCount(); ++i) {
        int nID = 0;
        char szText[2000];
        g_TextTableSet.GetByIndex(i, sizeof szText, &nID, szText, nullptr);
        texts[nID].push_back(FromLanguageText(szText));
    }
    bool bParted = true;
    for (auto& [nID, twins] : texts) {
        const CString strNumber = std::to_string(nID);
        while (twins.size() > 1 && (nOnly == -1 || nID == nOnly)) {
            const CString strUsers = ListUsers(REFERENCE_TEXT, {strNumber});
            const CString strTwins = DescribeTwins("texts", strNumber, twins[0], twins[1]) +
                                     (strUsers.empty() ? "" : "\n\nThese files show the one that keeps it:\n" + strUsers);
            if (g_Language.GetIndex() != TwLANGUAGE_ENG)
                AfxMessageBox((strTwins + "\n\nIn English the tool can give one of them another number.").c_str(), MB_OK | MB_ICONWARNING);
            const int nTwin = g_Language.GetIndex() == TwLANGUAGE_ENG ? AskWhichMoves(strTwins) : -1;
            if (nTwin == -1 || !g_TextTableSet.PartTwins(nID, nTwin)) {
                bParted = false;
                break;
            }
            twins.erase(twins.begin() + nTwin);
        }
    }
    return bParted;
}

void CTwUiToolDoc::PartScenes()
{
    std::map<int, std::map<std::string, std::vector<CString>>> scenes;   // by number and name: their layouts
    for (const auto& [strLayout, text] : ReadLayouts())
        for (const LayoutWindow& window : FindWindows(text))
            if (window.nType == TwUiTYPE_LAYER)
                scenes[window.nClass][window.name].push_back(strLayout);
    for (const auto& [nID, twins] : scenes) {
        if (twins.size() == 1 || !m_AskedScenes.insert(nID).second)
            continue;
        const auto describe = [](const auto& scene) { return scene.first + ListLines(scene.second); };
        const auto first = twins.begin(), second = std::next(first);
        char szNumber[16];
        snprintf(szNumber, sizeof szNumber, "0x%X", unsigned(nID));   // as their properties show it
        const int nTwin =
            AskWhichMoves(DescribeTwins("scenes", szNumber, describe(*first), describe(*second)) +
                          "\n\nThe game opens a scene by its number. The files of the one that gets another are saved with it.");
        if (nTwin != -1)
            MoveScene(nID, (nTwin ? second : first)->second);
    }
}

void CTwUiToolDoc::MoveScene(int nID, const std::vector<CString>& layouts)
{
    const TwUiClassIDManager before = g_UiClassID;
    const int nNew = g_UiClassID.NewClassID(TwUiTYPE_LAYER, "", 0);
    g_UiClassID.Remove(nNew);
    std::map<CString, std::string> moved;
    for (const CString& strLayout : layouts) {
        moved[strLayout] = RenumberScene(ReadLayout(strLayout), nID, nNew);
        for (const LayoutWindow& window : FindWindows(moved[strLayout]))
            if (TwUiClassIDManager::IsInScene(window.nClass, nNew))
                g_UiClassID.Remove(window.nClass - nNew + nID, window.name.c_str());
        AddWindows(g_UiClassID, moved[strLayout]);
    }
    const auto write = [&] {
        return std::all_of(moved.begin(), moved.end(),
                           [](const auto& layout) { return tpGrammer::SaveText(layout.first.c_str(), layout.second); });
    };
    if (!SavePartsOfLayouts(layouts, write, m_Tables.GetTexts(true, false)))
        g_UiClassID = before;
}
