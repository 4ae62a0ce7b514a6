#pragma once

#include "QmMenuScreen.h"

/// The first menu: starts maps and recordings directly, sets languages and cameras, and leads to the title. A second list
/// beside it holds what there is to choose from.
class CQmMenuDebug : public CQmMenuScreen
{
public:
    CQmMenuDebug();
    ~CQmMenuDebug() override;
    void Update() override;
    void OnKey(TwUiWindow& from, int nKey) override;
    void SetParam(int nRow) override;

    static int GetLastRow();   // that was selected when the menu closed

private:
    enum LIST_MODE
    {
        LIST_NONE,
        LIST_MAPS,
        LIST_LANGUAGES,
        LIST_RECORDINGS
    };

    void DoAction(int nAction);
    void ListFiles(LIST_MODE mode, const char* szFolder, const char* szPattern);
    void ListLanguages();
    void TogglePlayerCount();
    void ToggleRecording();
    void GoToTitle();
    void Choose();

    TwUiListBox* GetActions() const;
    TwUiListBox* GetChoices() const;
    void OpenChoices(LIST_MODE mode);
    void CloseChoices();
    static void FitToList(TwUiWindow* pWindow, TwUiListBox* pList);

    TwUiHandle m_hSubWindow = 0;
    TwUiHandle m_hBackdrop = 0;   // between stages
    LIST_MODE m_nListMode = LIST_NONE;
};
