#pragma once
#include "dsound.h"
#include <map>
#include <memory>
#include <string>
#include <vector>

/// A wave file, read whole.
class CRTMWaveFile
{
public:
    HRESULT Open(const char* szPath);   // fails for what is no wave file or has no samples

    WAVEFORMATEX m_Format{};
    std::vector<BYTE> m_Samples;
};

/// One sound, ready to play.
class CRTMSound
{
public:
    CRTMSound(IDirectSoundBuffer* pBuffer, const WAVEFORMATEX& format, DWORD nBytes)
        : m_pBuffer(pBuffer), m_Format(format), m_nBytes(nBytes)
    {}
    ~CRTMSound() { m_pBuffer->Release(); }
    CRTMSound(const CRTMSound&) = delete;
    CRTMSound& operator=(const CRTMSound&) = delete;

    /// Without the first seconds. One that plays already begins again; a repeated one plays on.
    void Play(float fSkipped);
    void Stop();
    void Wait(bool bWait);   // then it goes on from there
    void Reset() { m_pBuffer->SetCurrentPosition(0); }
    bool IsPlaying() const;
    void Adjust(float fVolume, bool bLoop);   // 1 is full, 0 silence

private:
    void Continue();

    IDirectSoundBuffer* m_pBuffer;
    WAVEFORMATEX m_Format;
    DWORD m_nBytes;
    bool m_bLoop = false;
    bool m_bWaits = false;
};

/// Makes sounds from wave files.
class CRTMSoundManager
{
public:
    ~CRTMSoundManager();
    HRESULT Initialize();
    std::unique_ptr<CRTMSound> CreateSound(const char* szPath);   // null: not readable

private:
    IDirectSound8* m_pDevice = nullptr;
};

/// The sounds that the movie plays, by the names under which it asks for them.
class CRTMSoundMap
{
public:
    enum Result
    {
        LOADED,
        MISSING,      // no such file
        UNREADABLE,   // no sound, or damaged
        TAKEN         // the name has a sound
    };
    Result Load(CRTMSoundManager& manager, const std::string& name, const std::string& path);
    void Rename(const std::string& oldName, const std::string& newName);
    bool Remove(const std::string& name) { return m_Sounds.erase(name) != 0; }
    CRTMSound* Find(const std::string& name) const;   // null: none
    void Play(const std::string& name, float fSkipped) const;
    void WaitAll(bool bWait) const;
    void StopAll() const;   // and back to their starts
    void Clear() { m_Sounds.clear(); }

private:
    std::map<std::string, std::unique_ptr<CRTMSound>> m_Sounds;
};
