#include "QmMenuDebug.h"

#include "QmCameraObject.h"
#include "QmCaption.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "QmInput.h"
#include "QmInterfaceManager.h"
#include "QmMenuMessageBox.h"
#include "QmWorld.h"
#include "TwLanguage.h"
#include "TwUiFont.h"
#include "TwUiFontAttrManager.h"
#include "TwUiGameView.h"
#include "TwUiListBox.h"
#include "TwUiSystem.h"
#include "wintext.h"

#include <algorithm>

namespace {

constexpr int ACTION_LAYER = 0x200000, ACTION_LIST = 0x202001, CHOICE_LAYER = 0x100000, CHOICE_LIST = 0x102001, ACTION_HINT = 0x204001;
constexpr int BACKDROP = 0x2D00000, BACKDROP_FAILURE = 0x2D04001;

/// What the rows of the list do, in their order.
enum ACTION
{
    ACTION_LOAD_MAP,
    ACTION_LANGUAGE,
    ACTION_PLAYERS,
    ACTION_FREE_CAMERA,
    ACTION_EDIT_CAMERA,
    ACTION_SAVE_CAMERA,
    ACTION_TITLE,
    ACTION_RECORD,
    ACTION_REPLAY
};

int g_nLastRow = 0;

std::string GetPlayersText() { return "Player Set : (" + std::to_string(g_QMGameData.nPlayerCount) + ')'; }

TwUiSystem& UI() { return *TwUiSystem::GetInstance(); }

}

CQmMenuDebug::CQmMenuDebug() : CQmMenuScreen(SCREEN_DEBUG)
{
    if (!CQmWorld::GetInstance()->m_bLoaded)
        m_hBackdrop = UI().CreateWindowFromClass(BACKDROP, -1, -1);
    m_hSubWindow = CreateLayer(CHOICE_LAYER);
    m_hWindow = CreateLayer(ACTION_LAYER);
    const std::string actions[] = {
        "Load Map",       std::string("Local Language : ") + g_Language.GetCode(),
        GetPlayersText(), "Free Cam",
        "Cam Edit",       "Cam Save",
        "Title",          std::string("Save Set : ") + (g_QMGameData.bRecordInput ? "true" : "false"),
        "Save Play",
    };
    int nAction = 0;
    for (const std::string& text : actions)
        AddToList(ACTION_LIST, text.c_str(), nAction++);
    FocusControl(ACTION_LIST);
    if (TwUiListBox* pList = GetActions())
        FitToList(TwUiGetWindow(m_hWindow), pList);
    if (TwUiWindow* pSubWindow = TwUiGetWindow(m_hSubWindow))
        pSubWindow->SetStyle(TwUiSTYLE_VISIBLE, false);
    CQmMenuDebug::Update();   // the first picture comes before the next update
}

CQmMenuDebug::~CQmMenuDebug()
{
    if (const TwUiListBox* pList = GetActions())
        g_nLastRow = pList->m_nCurSel;
    DestroyWindow(m_hSubWindow);
    DestroyWindow(m_hBackdrop);
}

void CQmMenuDebug::Update()
{
    TellMissingController(ACTION_HINT);
    TwUiWindow* pBackdrop = TwUiGetWindow(m_hBackdrop);
    if (TwUiWindow* pText = pBackdrop ? pBackdrop->FindByClass(BACKDROP_FAILURE) : nullptr)
        pText->SetText(CQmCaption::EncodeNotice(g_QMGameData.Failure).c_str());
}

void CQmMenuDebug::SetParam(int nRow)
{
    if (TwUiListBox* pList = GetActions())
        pList->SetCurSel(nRow);
}

int CQmMenuDebug::GetLastRow() { return g_nLastRow; }

TwUiListBox* CQmMenuDebug::GetActions() const { return static_cast<TwUiListBox*>(FindControl(ACTION_LIST)); }

TwUiListBox* CQmMenuDebug::GetChoices() const
{
    TwUiWindow* pWindow = TwUiGetWindow(m_hSubWindow);
    return pWindow ? static_cast<TwUiListBox*>(pWindow->FindByClass(CHOICE_LIST)) : nullptr;
}

/// A text of the menus' font that is as wide as the file's name is shown.
static std::string GetMeasurable(const char* szName)
{
    std::string text = TwUiGameView::ToMenuText(szName);
    if (!text.empty())
        return text;
    text = ToUtf8(szName);
    std::erase_if(text, [](char c) { return (c & 0xC0) == 0x80; });   // one byte is left of each letter
    for (char& c : text)
        if (c & 0x80)
            c = 'W';
    return text;
}

/// Makes list and window as wide as the widest text.
void CQmMenuDebug::FitToList(TwUiWindow* pWindow, TwUiListBox* pList)
{
    constexpr int nBorder = 20, nRight = 1;
    int nListWidth = pList->m_nWidth;
    for (int i = 0; i < pList->GetItemCount(); ++i) {
        int nWidth = 0, nHeight = 0, nLines = 0;
        const std::string text = g_UiFontAttr.GetAttrString(pList->m_nFontAttr[TwUiSTATE_ACTIVE]) + GetMeasurable(pList->GetItemText(i));
        g_pUiFont->MeasureText(&nWidth, &nHeight, &nLines, 0, 0, -1, -1, text.c_str());
        nListWidth = std::max(nListWidth, nWidth + 2 * pList->m_nTextPosX);
    }
    pWindow->SetRect(pWindow->m_nX, pWindow->m_nY, nListWidth + nBorder, pWindow->m_nHeight);
    pList->ResizeEdge(nRight, pList->m_nX + nListWidth, pList->m_nY);
}

void CQmMenuDebug::OnKey(TwUiWindow& from, int nKey)
{
    if (from.m_hClass == ACTION_LIST) {
        if (nKey == KEY_BACK)
            Push(MENU_CMD_CLOSE_DEBUG);
        else if (nKey == KEY_CONFIRM)
            DoAction(GetActions()->GetItemData(GetActions()->m_nCurSel));
    } else if (from.m_hClass == CHOICE_LIST) {
        if (nKey == KEY_BACK)
            CloseChoices();
        else if (nKey == KEY_CONFIRM && GetChoices()->GetItemCount() > 0)
            Choose();
    }
}

void CQmMenuDebug::DoAction(int nAction)
{
    CQmCameraObject* pCamera = CQmCameraObject::GetCamera(0);
    switch (nAction) {
    case ACTION_LOAD_MAP:
        ListFiles(LIST_MAPS, "map", "*.twmap");
        return;
    case ACTION_LANGUAGE:
        ListLanguages();
        return;
    case ACTION_PLAYERS:
        TogglePlayerCount();
        return;
    case ACTION_TITLE:
        GoToTitle();
        return;
    case ACTION_RECORD:
        ToggleRecording();
        return;
    case ACTION_REPLAY:
        ListFiles(LIST_RECORDINGS, "input", "*.inp");
        return;
    case ACTION_FREE_CAMERA:
        Push(MENU_CMD_FREE_CAMERA);
        return;
    case ACTION_EDIT_CAMERA:
        if (pCamera)
            CQmInput::GetInstance()->EditCamera(!pCamera->GetEditMode());
        break;
    case ACTION_SAVE_CAMERA:
        if (pCamera)
            pCamera->SaveEventCamera();
        break;
    }
    Push(MENU_CMD_CLOSE_DEBUG);
}

void CQmMenuDebug::OpenChoices(LIST_MODE mode)
{
    constexpr int nGap = 10;
    TwUiWindow *pWindow = TwUiGetWindow(m_hWindow), *pSubWindow = TwUiGetWindow(m_hSubWindow);
    TwUiListBox* pList = GetChoices();
    m_nListMode = mode;
    pSubWindow->SetStyle(TwUiSTYLE_VISIBLE, true);
    pSubWindow->SetPos(pWindow->m_nX + pWindow->m_nWidth + nGap, pSubWindow->m_nY);
    FitToList(pSubWindow, pList);
    UI().SetFocusWindow(pList);
}

void CQmMenuDebug::CloseChoices()
{
    TwUiGetWindow(m_hSubWindow)->SetStyle(TwUiSTYLE_VISIBLE, false);
    FocusControl(ACTION_LIST);
}

void CQmMenuDebug::ListFiles(LIST_MODE mode, const char* szFolder, const char* szPattern)
{
    TwUiListBox* pList = GetChoices();
    if (!pList)
        return;
    pList->Clear();
    for (const std::string& file : FindDataFiles(szFolder, szPattern))
        pList->AddItem(file.c_str(), 0);
    if (mode == LIST_MAPS && pList->GetItemCount() == 0)
        Ask(MESSAGE_NO_MAP, *GetActions());
    else
        OpenChoices(mode);
}

void CQmMenuDebug::ListLanguages()
{
    TwUiListBox* pList = GetChoices();
    if (!pList)
        return;
    pList->Clear();
    for (int i = 0; i < MAX_LANGAUGES; ++i)
        pList->AddItem(CTwLanguage::GetCode(i), i);
    pList->SetCurSel(g_Language.GetIndex());
    OpenChoices(LIST_LANGUAGES);
}

void CQmMenuDebug::TogglePlayerCount()
{
    if (CQmWorld::GetInstance()->m_bLoaded)
        return;
    g_QMGameData.nPlayerCount = g_QMGameData.nPlayerCount == 2 ? 1 : g_QMGameData.nPlayerCount + 1;
    GetActions()->SetItemText(ACTION_PLAYERS, GetPlayersText().c_str());
}

void CQmMenuDebug::ToggleRecording()
{
    g_QMGameData.bRecordInput = !g_QMGameData.bRecordInput;
    if (!g_QMGameData.bRecordInput)
        CQmInput::GetInstance()->Release();
    GetActions()->SetItemText(ACTION_RECORD, g_QMGameData.bRecordInput ? "Save Set :true" : "Save Set :false");
}

/// Goes to the title, also from a stage, which ends.
void CQmMenuDebug::GoToTitle()
{
    SetPause(false);
    ReleaseStage();
    SetGameState(GAME_STATE_MENU, 0);
    UI().SetFocusWindow(nullptr);
    Push(MENU_CMD_CLOSE_ALL);
    Push(MENU_CMD_LOGO);
}

void CQmMenuDebug::Choose()
{
    const TwUiListBox& list = *GetChoices();
    switch (m_nListMode) {
    case LIST_MAPS:
        SetGameState(GAME_STATE_STAGE_START, reinterpret_cast<intptr_t>(list.GetItemText(list.m_nCurSel)));
        Push(MENU_CMD_CLOSE_ALL);   // a page left open would cover the stage
        break;
    case LIST_LANGUAGES:
        if (CQmInterfaceManager::GetInstance()->ChooseLanguage(list.GetItemData(list.m_nCurSel)))
            Push(MENU_CMD_CLOSE_DEBUG);
        else
            Ask(MESSAGE_NO_TEXTS, list);
        break;
    case LIST_RECORDINGS:
        if (CQmInput::GetInstance()->StartReplay(list.GetItemText(list.m_nCurSel)))
            Push(MENU_CMD_CLOSE_ALL);
        else
            Ask(MESSAGE_NO_RECORDING, list);
        break;
    case LIST_NONE:
        break;
    }
}
