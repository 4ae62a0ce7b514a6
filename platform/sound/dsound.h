#pragma once

#include "wintypes.h"

struct WAVEFORMATEX
{
    WORD wFormatTag, nChannels;
    DWORD nSamplesPerSec, nAvgBytesPerSec;
    WORD nBlockAlign, wBitsPerSample, cbSize;
};

constexpr WORD WAVE_FORMAT_PCM = 1;

// What a buffer allows to change.
enum : DWORD
{
    DSBCAPS_CTRLFREQUENCY = 0x20,
    DSBCAPS_CTRLPAN = 0x40,
    DSBCAPS_CTRLVOLUME = 0x80,
    DSBCAPS_LOCHARDWARE = 0x200
};
constexpr DWORD DSBPLAY_LOOPING = 1;
constexpr DWORD DSBSTATUS_PLAYING = 1;

/// One sound with its play position. Calls may come from any thread.
struct IDirectSoundBuffer
{
    virtual HRESULT Lock(void** ppData, DWORD* pBytes) = 0;   // the whole buffer
    virtual HRESULT Unlock() = 0;
    virtual HRESULT Play(DWORD nFlags) = 0;
    virtual HRESULT Stop() = 0;
    virtual HRESULT GetStatus(DWORD* pStatus) = 0;
    virtual HRESULT SetCurrentPosition(DWORD nBytes) = 0;
    virtual HRESULT SetVolume(LONG nVolume) = 0;   // hundredths of a decibel: 0 is full, -10000 silence
    virtual HRESULT SetFrequency(DWORD nSamplesPerSec) = 0;
    virtual HRESULT SetPan(LONG nPan) = 0;   // -10000 left to 10000 right; moves sounds with one channel
    virtual ULONG Release() = 0;

protected:
    ~IDirectSoundBuffer() = default;
};

/// The sound device. Without a sound card, sounds last and end as with one, unheard.
struct IDirectSound8
{
    /// PCM with 8 or 16 bits and 1 or 2 channels.
    virtual HRESULT CreateSoundBuffer(const WAVEFORMATEX& format, DWORD nBytes, DWORD nFlags, IDirectSoundBuffer** ppBuffer) = 0;

    /// The new buffer shares the sound's data.
    virtual HRESULT DuplicateSoundBuffer(IDirectSoundBuffer* pOriginal, IDirectSoundBuffer** ppBuffer) = 0;
    virtual ULONG Release() = 0;

protected:
    ~IDirectSound8() = default;
};

HRESULT DirectSoundCreate8(IDirectSound8** ppDevice);

/// Data and size of the first chunk of that name among the chunks from begin to end; null: none.
const BYTE* RiffFind(const BYTE* pBegin, const BYTE* pEnd, const char id[5], DWORD* pBytes);
