#include "QmInterfaceManager.h"

#include "3ddevice.h"
#include "QmCaption.h"
#include "QmCommandSelector.h"
#include "QmFadeEffect.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmInput.h"
#include "QmMenuManager.h"
#include "QmMinimap.h"
#include "QmPlayerGauge.h"
#include "QmSpeech.h"
#include "QmTextTable.h"
#include "QmWorld.h"
#include "TwLanguage.h"
#include "TwUiClassIDManager.h"
#include "TwUiDrawView.h"
#include "TwUiFont.h"
#include "TwUiFontAttrManager.h"
#include "TwUiSystem.h"
#include "TwUiUVManager.h"
#include "twcamera.h"
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twkernel.h"

#include <algorithm>
#include <string>

namespace {

/// What covers the gauges, from bottom to top.
enum SLOT
{
    SLOT_FADE = 60,
    SLOT_CAPTION,
    SLOT_SPEECH,
    SLOT_MENU
};

constexpr int INPUTS = 18;   // buttons and sticks of a pad

void LoadFromInterfaceFolder(CQmUVTable& table, const char* szName)
{
    const CTwFolder folder("interface");
    table.Load(szName);
}

}

CQmInterfaceManager::CQmInterfaceManager() = default;

CQmInterfaceManager::~CQmInterfaceManager()
{
    for (auto& pObject : m_InterfaceList)
        pObject.reset();
    g_TextTable = nullptr;
    g_pUiFont = nullptr;
    g_UiUV.Clear();
}

void CQmInterfaceManager::Initialize()
{
    if (!TwAssert(m_FadeEffectHandle == -1, "m_FadeEffectHandle == -1 && \"Duplication definition\""))
        return;
    m_FadeEffectHandle = Add(std::make_unique<CQmFadeEffect>(), SLOT_FADE);
    m_pPortrait = std::make_unique<CQmUVTable>();
    LoadFromInterfaceFolder(*m_pPortrait, "TestPortrait");

    m_pTextTable = std::make_unique<CQmTextTable>();
    g_TextTable = m_pTextTable.get();
    g_TextTable->LoadDefault(0);
    m_pFont = std::make_unique<CTwUiFont>();
    g_pUiFont = m_pFont.get();
    g_UiClassID.Load();
    g_UiFontAttr.Load();
    g_UiUV.Load();

    m_MenuHandle = Add(std::make_unique<CQmMenuManager>(), SLOT_MENU);
    m_SpeechHandle = Add(std::make_unique<CQmSpeech>(), SLOT_SPEECH);
    Find<CQmSpeech>(m_SpeechHandle)->Bind(m_pPortrait.get());
    LoadFromInterfaceFolder(m_InterfaceTable, "TestInterface");
}

int CQmInterfaceManager::FindFreeSlot() const
{
    for (int i = 0; i < SLOTS; ++i)
        if (!m_InterfaceList[i])
            return i;
    return -1;
}

int CQmInterfaceManager::Add(std::unique_ptr<CQmInterfaceObject> pObject, int nSlot)
{
    pObject->Setup();
    if (TwAssert(nSlot != -1, "0 && \"InterfaceObj꽉찼음\""))
        m_InterfaceList[nSlot] = std::move(pObject);
    return nSlot;
}

template <class T>
int CQmInterfaceManager::AddForPlayer(int nPlayer)
{
    const int nSlot = Add(std::make_unique<T>(), FindFreeSlot());
    if (nSlot != -1)
        m_InterfaceList[nSlot]->m_nPlayer = nPlayer;
    return nSlot;
}

void CQmInterfaceManager::Remove(int& nHandle)
{
    if (nHandle == -1)
        return;
    TwAssert(bool(m_InterfaceList[nHandle]), "m_InterfaceList[nIndex]");
    m_InterfaceList[nHandle].reset();
    nHandle = -1;
}

template <class T>
T* CQmInterfaceManager::Find(int nHandle) const
{
    return nHandle == -1 ? nullptr : static_cast<T*>(m_InterfaceList[nHandle].get());
}

template <class T, class Function>
void CQmInterfaceManager::ForEachPlayer(const int (&pHandles)[PLAYERS], Function function) const
{
    for (const int nHandle : pHandles)
        if (T* pObject = Find<T>(nHandle))
            function(*pObject);
}

void CQmInterfaceManager::SetupStage(int nPad0, int nPad1)
{
    m_nPad[0] = nPad0;
    m_nPad[1] = nPad1;
    for (int i = 0; i < PLAYERS; ++i) {
        if (m_nPad[i] == -1)
            continue;
        m_MinimapHandle[i] = AddForPlayer<CQmMinimap>(m_nPad[i]);
        m_SelectorHandle[i] = AddForPlayer<CQmCommandSelector>(m_nPad[i]);
        m_GaugeHandle[i] = AddForPlayer<CQmPlayerGauge>(m_nPad[i]);
    }
    m_CaptionHandle = Add(std::make_unique<CQmCaption>(), SLOT_CAPTION);
    if (CQmSpeech* pSpeech = Find<CQmSpeech>(m_SpeechHandle))
        pSpeech->Bind(m_pPortrait.get());
}

void CQmInterfaceManager::Release()
{
    for (int i = 0; i < PLAYERS; ++i) {
        Remove(m_MinimapHandle[i]);
        Remove(m_SelectorHandle[i]);
        Remove(m_GaugeHandle[i]);
        m_nPad[i] = -1;
    }
    Remove(m_CaptionHandle);
    if (CQmSpeech* pSpeech = Find<CQmSpeech>(m_SpeechHandle))
        pSpeech->Bind(m_pPortrait.get());
    if (CQmFadeEffect* pFade = Find<CQmFadeEffect>(m_FadeEffectHandle))
        *pFade = {};
    if (g_TextTable)
        g_TextTable->EndStage();
}

/// Names the files that could not be read since the last call: in the battle, without one in the first list.
void CQmInterfaceManager::NameBrokenFiles()
{
    constexpr int nMostNames = 3;   // which a line holds
    CQmCaption* pCaption = Find<CQmCaption>(m_CaptionHandle);
    std::string& failure = g_QMGameData.Failure;
    std::string names;
    int nNames = 0;
    for (const std::string& path : TwTakeToldFiles()) {
        const std::string name = TwGetFileName(path.c_str());
        const bool bNamed = pCaption ? pCaption->IsInNotices(name) : failure.find(name) != failure.npos;
        if (!bNamed && ++nNames <= nMostNames)
            names += (nNames == 1 ? "" : pCaption ? ", " : "\n") + name;   // the list has no room for long lines
    }
    if (nNames > nMostNames)
        names += " and " + std::to_string(nNames - nMostNames) + " more";
    if (nNames == 0)
        return;
    const std::string notice = "These files cannot be read:\n" + names;
    if (pCaption)
        pCaption->AddNotice(notice);
    else
        failure += (failure.empty() ? "" : "\n") + notice;
}

void CQmInterfaceManager::Update()
{
    NameBrokenFiles();
    for (int nPlayer = 0; nPlayer < PLAYERS; ++nPlayer) {
        if (m_nPad[nPlayer] == -1)
            continue;
        for (int nButton = 0; nButton < INPUTS; ++nButton) {
            const int nValue = CQmInput::GetInstance()->GetButton(m_nPad[nPlayer], nButton);
            for (const auto& pObject : m_InterfaceList)
                if (pObject)
                    pObject->OnInput(nPlayer, nButton, nValue);
        }
    }
    for (const auto& pObject : m_InterfaceList)
        if (pObject)
            pObject->Update();
}

void CQmInterfaceManager::PreRender()
{
    if (!g_pUiFont)
        return;
    if (!g_QMGameData.bMenuShow) {   // menus do what they are told all the same, or a pause would never end
        GetMenuManager()->Render();
        return;
    }
    g_pUiFont->AdvanceSpecialFrames(GetFrameCount());
    for (const auto& pObject : m_InterfaceList)
        if (pObject)
            pObject->Render();
}

void CQmInterfaceManager::GetText(const char* szStageTable)
{
    if (g_TextTable && !g_TextTable->LoadStage(szStageTable))
        ShowNotice(std::string(TwGetFileName(g_TextTable->GetStagePath().c_str())) + " cannot be read,\nso nobody speaks in this battle.");
}

/// Of a page that is open already.
static void ReadTextsAnew(TwUiWindow& window)
{
    if (window.m_nTextID != -1)
        window.SetTextID(window.m_nTextID);
    for (TwUiWindow* pChild : window.m_children)
        ReadTextsAnew(*pChild);
}

bool CQmInterfaceManager::ChooseLanguage(int nLanguage)
{
    const int nOld = g_Language.GetIndex();
    g_Language.SetLanguage(nLanguage);
    if (!g_TextTable->UpdateLanguage()) {
        g_Language.SetLanguage(nOld);
        g_TextTable->UpdateLanguage();
        return false;
    }
    m_pFont->UpdateLanguage();
    g_UiUV.UpdateLanguage();
    for (TwUiWindow* pWindow : TwUiSystem::GetInstance()->m_windows)
        ReadTextsAnew(*pWindow);
    return true;
}

void CQmInterfaceManager::ToggleMinimap()
{
    ForEachPlayer<CQmMinimap>(m_MinimapHandle, [](CQmMinimap& minimap) { minimap.m_bShow = !minimap.m_bShow; });
}

void CQmInterfaceManager::DrawText3D(int nPlayer, const D3DXVECTOR3& vPoint, const char* szText)
{
    CTwKernel& kernel = Kernel();
    const CTwCamera* pCamera = kernel.GetCamera(CQmWorld::GetInstance()->GetPlayerCamera(nPlayer));
    if (!pCamera || !g_pUiFont)
        return;
    D3DVIEWPORT9 viewport = pCamera->GetViewport();
    viewport.X = viewport.Y = 0;   // texts are placed within the player's part of the screen
    D3DXVECTOR3 point;
    D3DXVec3Project(&point, &vPoint, &viewport, pCamera->GetViewProjectionMatrix(), nullptr, nullptr);
    if (point.z <= 0 || point.z >= 1)
        return;
    kernel.SetUILayer(g_QMGameData.nPlayerCount == 2 ? nPlayer : -1);
    const std::string styled = std::string("@(reset)@(scale=1.1,1.1)") + szText;   // else it looks as the last text did
    g_pUiFont->DrawText(int(point.x), int(point.y), -1, -1, styled.c_str(), 1);
    kernel.SetUILayer(-1);
}

CQmMenuManager* CQmInterfaceManager::GetMenuManager() { return Find<CQmMenuManager>(m_MenuHandle); }

void CQmInterfaceManager::Fade(bool bIn, int nSeconds, const float* pRGB)
{
    CQmFadeEffect* pFade = Find<CQmFadeEffect>(m_FadeEffectHandle);
    if (!pFade)
        return;
    if (bIn)
        pFade->FadeIn(nSeconds, pRGB);
    else
        pFade->FadeOut(nSeconds);
}

int CQmInterfaceManager::IsFading()
{
    const CQmFadeEffect* pFade = Find<CQmFadeEffect>(m_FadeEffectHandle);
    return pFade ? pFade->GetTotal() : -1;
}

/// 0: the language has no such text.
static int GetTextLength(int nText) { return CQmInput::GetInstance()->GetTextLength(nText, int(GetTableText(nText).size())); }

bool CQmInterfaceManager::ShowCaption(int nText)
{
    CQmCaption* pCaption = Find<CQmCaption>(m_CaptionHandle);
    const int nLength = pCaption ? GetTextLength(nText) : 0;
    if (nLength > 0)
        pCaption->Show(nText, nLength);
    return nLength > 0;
}

void CQmInterfaceManager::ShowNotice(const std::string& text)
{
    TwConsolePrint("%s", text.c_str());
    if (CQmCaption* pCaption = Find<CQmCaption>(m_CaptionHandle))
        pCaption->AddNotice(text);
}

bool CQmInterfaceManager::IsCaptionDone()
{
    const CQmCaption* pCaption = Find<CQmCaption>(m_CaptionHandle);
    return !pCaption || pCaption->IsDone();
}

void CQmInterfaceManager::SetLetterBox(bool bOn)
{
    if (CQmCaption* pCaption = Find<CQmCaption>(m_CaptionHandle))
        pCaption->m_bLetterBox = bOn;
}

float CQmInterfaceManager::GetLetterBoxState()
{
    const CQmCaption* pCaption = Find<CQmCaption>(m_CaptionHandle);
    return pCaption ? pCaption->GetLetterBoxState() : 0;
}

bool CQmInterfaceManager::Say(int nPortrait, int nText)
{
    constexpr int nPanelHeight = 200;
    CQmSpeech* pSpeech = Find<CQmSpeech>(m_SpeechHandle);
    const int nLength = pSpeech ? GetTextLength(nText) : 0;
    if (nLength == 0)
        return false;
    const C3DDevice& device = *Kernel().GetDevice();
    pSpeech->Start(nPortrait, nText, nLength, 0, device.GetBackBufferHeight() - nPanelHeight, device.GetBackBufferWidth(), nPanelHeight);
    return true;
}

bool CQmInterfaceManager::IsSpeechPlaying()
{
    const CQmSpeech* pSpeech = Find<CQmSpeech>(m_SpeechHandle);
    return pSpeech && pSpeech->IsActive();
}

int CQmInterfaceManager::GetSpeakerEnd() const
{
    const CQmSpeech* pSpeech = Find<CQmSpeech>(m_SpeechHandle);
    return pSpeech && pSpeech->IsActive() ? pSpeech->GetPortraitWidth() : 0;
}

void CQmInterfaceManager::ShowMinimap(bool bShow)
{
    ForEachPlayer<CQmMinimap>(m_MinimapHandle, [=](CQmMinimap& minimap) { minimap.m_bShow = bShow; });
}

void CQmInterfaceManager::SetMinimapScale(float fScale)
{
    constexpr float fClosest = 100;   // a few points of the picture
    if (fScale > 0)
        ForEachPlayer<CQmMinimap>(m_MinimapHandle, [=](CQmMinimap& minimap) { minimap.m_fTargetZoom = std::min(fScale, fClosest); });
}

void CQmInterfaceManager::SetMinimapPoint(int nMode, const CSmartPtr& hTroop, float u, float v, int nUpdates)
{
    ForEachPlayer<CQmMinimap>(m_MinimapHandle,
                              [&](CQmMinimap& minimap) { minimap.GetUnitLayer()->SetPoint(nMode, hTroop, u, v, nUpdates); });
}

void CQmInterfaceManager::SetShow(bool bShow)
{
    ForEachPlayer<CQmMinimap>(m_MinimapHandle, [=](CQmMinimap& minimap) { minimap.m_bShow = bShow; });
    ForEachPlayer<CQmPlayerGauge>(m_GaugeHandle, [=](CQmPlayerGauge& gauge) { gauge.m_bShow = bShow; });
}
