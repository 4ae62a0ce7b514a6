/*
 * Reads wave files whole and plays them through DirectSound buffers. CRTMSoundManager opens the
 * device, and its CreateSound passes a file through CRTMWaveFile into a CRTMSound, which from then
 * on owns the buffer. CRTMSoundMap keeps such sounds by name and hands requests to play, wait or
 * stop on to them. Initialize has to succeed first: without a device CreateSound returns null and
 * Load reports UNREADABLE.
 */
#include "RTMSound.h"
#include "twfileio.h"
#include "winfile.h"
#include <algorithm>
#include <cstring>

HRESULT CRTMWaveFile::Open(const char* szPath)
{
    constexpr size_t nHeader = 12, nFormat = 16;
    void* pData = nullptr;
    DWORD nSize = 0;
    if (const HRESULT nResult = LoadFile(szPath, &pData, &nSize); FAILED(nResult))
        return nResult;
    const std::unique_ptr<void, void (*)(void*)> owner(pData, TwFreeFileData);
    const BYTE* pBegin = static_cast<const BYTE*>(pData);
    const BYTE* pEnd = pBegin + nSize;
    if (nSize < nHeader || memcmp(pBegin, "RIFF", 4) != 0 || memcmp(pBegin + 8, "WAVE", 4) != 0)
        return E_FAIL;
    DWORD nFormatSize = 0, nSamples = 0;
    const BYTE* pFormat = RiffFind(pBegin + nHeader, pEnd, "fmt ", &nFormatSize);
    const BYTE* pSamples = RiffFind(pBegin + nHeader, pEnd, "data", &nSamples);
    if (!pFormat || nFormatSize < nFormat || !pSamples || nSamples == 0)
        return E_FAIL;
    // Copies the 16 bytes that a plain format chunk has at least; the rest of m_Format stays zero
    // from its initializer.
    memcpy(&m_Format, pFormat, nFormat);
    m_Samples.assign(pSamples, pSamples + nSamples);
    return S_OK;
}

void CRTMSound::Play(float fSkipped)
{
    // A looping sound that already runs is left alone, so repeated calls do not make it jump.
    if (m_bLoop && IsPlaying())
        return;
    // Counts whole sample blocks before turning them into bytes, so the position never falls
    // inside a block. Half a second at 44100 Hz with 4 bytes a block gives 22050 * 4 = 88200.
    const DWORD nSkipped = DWORD(fSkipped * float(m_Format.nSamplesPerSec)) * m_Format.nBlockAlign;
    if (!m_bLoop && nSkipped >= m_nBytes)
        return Stop();
    // The remainder matters for loops: 250 bytes into a loop of 100 is byte 50. Open refuses files
    // without samples, so m_nBytes is not 0 here.
    m_pBuffer->SetCurrentPosition(nSkipped % m_nBytes);
    Continue();
}

void CRTMSound::Continue() { m_pBuffer->Play(m_bLoop ? DSBPLAY_LOOPING : 0); }

void CRTMSound::Stop()
{
    m_pBuffer->Stop();
    // Otherwise a later Wait(false) would start the stopped sound again.
    m_bWaits = false;
}

void CRTMSound::Wait(bool bWait)
{
    // A sound that is not playing is not marked as waiting, so the end of the wait wakes just
    // those that it silenced.
    if (bWait == m_bWaits || (bWait && !IsPlaying()))
        return;
    bWait ? void(m_pBuffer->Stop()) : Continue();
    m_bWaits = bWait;
}

bool CRTMSound::IsPlaying() const
{
    DWORD nStatus = 0;
    return SUCCEEDED(m_pBuffer->GetStatus(&nStatus)) && nStatus & DSBSTATUS_PLAYING;
}

void CRTMSound::Adjust(float fVolume, bool bLoop)
{
    constexpr float fSilence = 10000;   // hundredths of a decibel below full
    // Linear in decibels: 1 gives 0, 0.5 gives -5000 and 0 gives -10000.
    m_pBuffer->SetVolume(LONG(std::clamp(fVolume, 0.0f, 1.0f) * fSilence - fSilence));
    m_bLoop = bLoop;
}

CRTMSoundManager::~CRTMSoundManager()
{
    if (m_pDevice)
        m_pDevice->Release();
}

HRESULT CRTMSoundManager::Initialize() { return DirectSoundCreate8(&m_pDevice); }

std::unique_ptr<CRTMSound> CRTMSoundManager::CreateSound(const char* szPath)
{
    CRTMWaveFile wave;
    IDirectSoundBuffer* pBuffer = nullptr;
    const auto nBytes = [&] { return DWORD(wave.m_Samples.size()); };
    if (!m_pDevice || FAILED(wave.Open(szPath)) ||
        FAILED(m_pDevice->CreateSoundBuffer(wave.m_Format, nBytes(), DSBCAPS_CTRLVOLUME, &pBuffer)))
        return nullptr;
    // Takes over the buffer before Lock, so that a failed Lock releases it on return.
    auto pSound = std::make_unique<CRTMSound>(pBuffer, wave.m_Format, nBytes());
    void* pData = nullptr;
    DWORD nSize = 0;
    if (FAILED(pBuffer->Lock(&pData, &nSize)))
        return nullptr;
    memcpy(pData, wave.m_Samples.data(), std::min(nSize, nBytes()));
    pBuffer->Unlock();
    return pSound;
}

CRTMSoundMap::Result CRTMSoundMap::Load(CRTMSoundManager& manager, const std::string& name, const std::string& path)
{
    if (_access(path.c_str(), 0) != 0)
        return MISSING;
    // The sound under a taken name stays; to replace it, call Remove first.
    if (m_Sounds.contains(name))
        return TAKEN;
    auto pSound = manager.CreateSound(path.c_str());
    if (!pSound)
        return UNREADABLE;
    m_Sounds[name] = std::move(pSound);
    return LOADED;
}

void CRTMSoundMap::Rename(const std::string& oldName, const std::string& newName)
{
    auto sound = m_Sounds.extract(oldName);
    if (sound.empty())
        return;
    sound.key() = newName;
    m_Sounds.insert(std::move(sound));
}

CRTMSound* CRTMSoundMap::Find(const std::string& name) const
{
    const auto sound = m_Sounds.find(name);
    return sound == m_Sounds.end() ? nullptr : sound->second.get();
}

void CRTMSoundMap::Play(const std::string& name, float fSkipped) const
{
    if (CRTMSound* pSound = Find(name))
        pSound->Play(fSkipped);
}

void CRTMSoundMap::WaitAll(bool bWait) const
{
    for (const auto& [name, pSound] : m_Sounds)
        pSound->Wait(bWait);
}

void CRTMSoundMap::StopAll() const
{
    for (const auto& [name, pSound] : m_Sounds) {
        pSound->Stop();
        pSound->Reset();
    }
}
