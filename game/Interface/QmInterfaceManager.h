#pragma once

#include "SmartPtr.h"
#include "d3dx9math.h"
#include "singleton.h"

#include <memory>

class CQmMenuManager;
class CQmUVTable;

/// All that is drawn over the scene: gauges, minimap, texts and the menus.
class CQmInterfaceManager : public CSingleton<CQmInterfaceManager>
{
public:
    CQmInterfaceManager();
    ~CQmInterfaceManager() override;

    void Initialize();                       // once, at the game's start
    void SetupStage(int nPad0, int nPad1);   // -1: no second player
    void Release();                          // the stage's objects
    void Update();                           // once an update
    void PreRender();                        // once a frame
    void GetText(const char* szStageTable);
    void ToggleMinimap();
    void DrawText3D(int nPlayer, const D3DXVECTOR3& vPoint, const char* szText);

    CQmMenuManager* GetMenuManager();
    CQmUVTable* GetPortraitTable();
    CQmUVTable* GetInterfaceTable();

    // For missions
    void Fade(bool bIn, int nSeconds, const float* pRGB);   // null: black
    int IsFading();                                         // updates of the fade; -1: none
    void ShowCaption(int nText);
    bool IsCaptionDone();
    void SetLetterBox(bool bOn);
    float GetLetterBoxState();
    void Say(int nPortrait, int nText);
    bool IsSpeechPlaying();
    void ShowMinimap(bool bShow);
    void SetMinimapScale(float fScale);
    void SetMinimapPoint(int nMode, const CSmartPtr& hTroop, float u, float v, int nUpdates);
    void SetShow(bool bShow);

private:
    std::unique_ptr<CQmMenuManager> m_pMenuManager;
};
