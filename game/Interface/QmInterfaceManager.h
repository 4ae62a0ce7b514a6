#pragma once

#include "QmInterfaceDataDefine.h"
#include "SmartPtr.h"
#include "d3dx9math.h"
#include "singleton.h"

#include <array>
#include <memory>
#include <string>

class CQmMenuManager;
class CQmMinimap;
class CQmPlayerGauge;
class CQmTextTable;
class CTwUiFont;

/// All that is drawn over the scene: gauges, minimap, texts and the menus. What it drives stands in numbered slots and is
/// drawn in their order.
class CQmInterfaceManager : public CSingleton<CQmInterfaceManager>
{
public:
    CQmInterfaceManager();
    ~CQmInterfaceManager() override;

    void Initialize();                       // once, at the game's start
    void SetupStage(int nPad0, int nPad1);   // -1: no second player
    void Release();                          // the stage's objects
    void Update();                           // once per update
    void PreRender();                        // once a frame
    void GetText(const char* szStageTable);
    bool ChooseLanguage(int nLanguage);   // false: there are no texts in it, and nothing changes
    void ToggleMinimap();
    void DrawText3D(int nPlayer, const D3DXVECTOR3& point, const char* szText);

    CQmMenuManager* GetMenuManager();
    CQmUVTable* GetPortraitTable() { return m_pPortrait.get(); }
    CQmUVTable* GetInterfaceTable() { return &m_InterfaceTable; }   // of TestInterfaceUV.txt

    // For missions
    void Fade(bool bIn, int nSeconds, const float* pRGB);   // in: covers the screen; null: black
    int IsFading();                                         // updates of the fade; -1: none
    bool ShowCaption(int nText);                            // false: the language has no such text
    void ShowNotice(const std::string& text);               // of something that is wrong with the stage; also on the console
    bool IsCaptionDone();
    void SetLetterBox(bool bOn);
    float GetLetterBoxState();
    bool Say(int nPortrait, int nText);   // false as above
    bool IsSpeechPlaying();
    int GetSpeakerEnd() const;   // right edge of the speaker's picture; 0: nobody speaks
    void ShowMinimap(bool bShow);
    void SetMinimapScale(float fScale);
    void SetMinimapPoint(int nMode, const CSmartPtr& hTroop, float u, float v, int nUpdates);
    void SetShow(bool bShow);   // gauges and minimaps

private:
    static constexpr int SLOTS = 64;
    static constexpr int PLAYERS = 2;

    void NameBrokenFiles();
    int FindFreeSlot() const;                                          // -1: none
    int Add(std::unique_ptr<CQmInterfaceObject> pObject, int nSlot);   // sets it up; returns the slot
    template <class T>
    int AddForPlayer(int nPlayer);
    void Remove(int& nHandle);
    template <class T>
    T* Find(int nHandle) const;   // null for -1
    template <class T, class Function>
    void ForEachPlayer(const int (&pHandles)[PLAYERS], Function function) const;

    std::array<std::unique_ptr<CQmInterfaceObject>, SLOTS> m_InterfaceList;
    int m_MenuHandle = -1, m_SpeechHandle = -1, m_FadeEffectHandle = -1, m_CaptionHandle = -1;
    int m_MinimapHandle[PLAYERS] = {-1, -1}, m_SelectorHandle[PLAYERS] = {-1, -1}, m_GaugeHandle[PLAYERS] = {-1, -1};
    int m_nPad[PLAYERS] = {-1, -1};

    std::unique_ptr<CQmUVTable> m_pPortrait;
    CQmUVTable m_InterfaceTable;
    std::unique_ptr<CQmTextTable> m_pTextTable;
    std::unique_ptr<CTwUiFont> m_pFont;
};
