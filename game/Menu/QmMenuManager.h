#pragma once

#include "QmInterfaceDataDefine.h"

#include <cstdint>
#include <deque>
#include <memory>
#include <string>
#include <vector>

class CQmMenuScreen;

enum MENU_SCREEN_ID
{
    SCREEN_DEBUG,
    SCREEN_MESSAGE_BOX,   // may be open several times
    SCREEN_LOGO,
    SCREEN_LOAD_DATA,
    SCREEN_MAIN_OPENING,
    SCREEN_TITLE,
    SCREEN_SELECT_CHAR,
    SCREEN_SELECT_CHAR_2P,
    SCREEN_LIBRARY,
    SCREEN_OPTION,
    SCREEN_EXTRAS,   // has no screen
    SCREEN_CHAR_OPENING,
    SCREEN_SELECT_STAGE,
    SCREEN_STAGE_NAME,
    SCREEN_STAGE_MISSION,
    SCREEN_PREPARATION,
    SCREEN_UNIT,
    SCREEN_GUARDIAN,
    SCREEN_ITEM,
    SCREEN_CHAR_STATUS,
    SCREEN_MOVIE_STOCK,
    SCREEN_CHAR_STOCK,
    SCREEN_ITEM_STOCK,
    SCREEN_MISSION_CLEAR,
    SCREEN_CREATION,
    SCREEN_GAME_CLEAR,
    SCREEN_STAGE_RESULT,
    SCREEN_GET_ORB,
    SCREEN_LV_UP,
    SCREEN_GET_ITEM,
    SCREEN_BATTLE_RESULT,
    SCREEN_END,
    SCREEN_SAVE,
    SCREEN_GAME_OVER,
    SCREEN_PAUSE,
    SCREEN_CONTROL,
    SCREEN_COUNT
};

/// What screens and the game ask for. Most lead to a screen and close those that lead there.
enum MENU_COMMAND_ID
{
    MENU_CMD_NONE = -1,
    MENU_CMD_CLOSE_ALL,
    MENU_CMD_OPEN_DEBUG,
    MENU_CMD_CLOSE_DEBUG,
    MENU_CMD_DEBUG_MENU,   // opens or closes it
    MENU_CMD_ASK,          // message type, screen that asks, window that gets the focus back
    MENU_CMD_ANSWER,       // box, screen that asked, message type, window, answer
    MENU_CMD_LOGO,
    MENU_CMD_LOAD_DATA,
    MENU_CMD_MAIN_OPENING,
    MENU_CMD_TITLE,
    MENU_CMD_SELECT_CHAR,
    MENU_CMD_SELECT_CHAR_2P,
    MENU_CMD_LIBRARY,
    MENU_CMD_OPTION,
    MENU_CMD_EXTRAS,   // has no effect
    MENU_CMD_CHAR_OPENING,
    MENU_CMD_SELECT_STAGE,
    MENU_CMD_STAGE_NAME,
    MENU_CMD_STAGE_MISSION,
    MENU_CMD_PREPARATION,   // a PREPARATION_FROM
    MENU_CMD_UNIT,
    MENU_CMD_GUARDIAN,
    MENU_CMD_ITEM,
    MENU_CMD_CHAR_STATUS,
    MENU_CMD_START_STAGE,
    MENU_CMD_MOVIE_STOCK,
    MENU_CMD_CHAR_STOCK,
    MENU_CMD_ITEM_STOCK,
    MENU_CMD_MISSION_CLEAR,
    MENU_CMD_CREATION,
    MENU_CMD_STAGE_WON,
    MENU_CMD_STAGE_RESULT,
    MENU_CMD_GET_ORB,
    MENU_CMD_LV_UP,
    MENU_CMD_GET_ITEM,
    MENU_CMD_BATTLE_RESULT,
    MENU_CMD_END,
    MENU_CMD_SAVE,
    MENU_CMD_STAGE_LOST,
    MENU_CMD_RESULT_DONE,
    MENU_CMD_PAUSE,
    MENU_CMD_CONTINUE,
    MENU_CMD_CONTROL,
    MENU_CMD_LEAVE_STAGE,
    MENU_CMD_FREE_CAMERA   // starts or ends its flight
};

/// First value of MENU_CMD_PREPARATION.
enum PREPARATION_FROM
{
    PREPARATION_FROM_PAGE = 0,       // whichever is open
    PREPARATION_FROM_MISSION = 14,   // confirmed
    PREPARATION_BACK_FROM_MISSION = 19
};

struct MENU_COMMAND
{
    int nCommand;
    intptr_t dwParam1, dwParam2, dwParam3, dwParam4, dwParam5;
};

/// The stack of menu screens. Pad buttons become keys of the interface library; screens and the game change the stack by
/// commands only, which are carried out once a frame.
class CQmMenuManager : public CQmInterfaceObject
{
public:
    CQmMenuManager();
    ~CQmMenuManager() override;

    void Update() override;
    void Render() override;

    void PushCommand(int nCommand, intptr_t p1 = 0, intptr_t p2 = 0, intptr_t p3 = 0, intptr_t p4 = 0, intptr_t p5 = 0);
    int GetTopScreenID() const;   // -1: no screen is open
    bool HasScreen(int nID, const CQmMenuScreen* pScreen = nullptr) const;
    int GetReader() const;   // the player whose buttons the menus name

    int m_nInputPad = -1;   // whose buttons drive the menus; -1: both

private:
    using ScreenList = std::vector<std::unique_ptr<CQmMenuScreen>>;

    void PollInput();
    void SendButtonKey(int nButton);

    void ProcessCommands();
    void ProcessCommand(const MENU_COMMAND& command);
    void Answer(const MENU_COMMAND& command);
    void StartStage();
    void ReturnToPreparation(int nFrom);
    void KeepWayOn();
    void ShowLoadingPage();

    bool OpenScreen(int nID, intptr_t dwParam1 = 0, intptr_t dwParam2 = 0, intptr_t dwParam3 = 0);
    bool CloseScreen(int nID, const CQmMenuScreen* pScreen = nullptr);
    void CloseQuestions(const CQmMenuScreen* pListener);
    int CloseFirst(const std::vector<int>& ids);   // returns its id; -1: none of them is open
    void DestroyAllScreens();
    void LoadLayoutOnce(int nID);
    bool LoadScreenLayout(int nID);
    ScreenList::const_iterator Find(int nID, const CQmMenuScreen* pScreen) const;

    int m_nLastPad = 0;                   // that pressed a button here
    int m_nTop = -1, m_nTopUpdates = 0;   // the top screen, and for how long
    ScreenList m_ScreenList;              // the last one is the top
    std::deque<MENU_COMMAND> m_CommandQueue;
    std::vector<int> m_LoadedLayoutList;
    intptr_t m_hLoadingPage = 0;
};

/// Files of a folder of the data that match the pattern, by name.
std::vector<std::string> FindDataFiles(const char* szFolder, const char* szPattern);
