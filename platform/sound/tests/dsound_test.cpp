/*
 * Tests the sounds against OpenAL's null driver and in real time, so a run takes many seconds. Two
 * library functions are replaced here, and g_bHasCard decides through them whether a card seems to
 * exist. The tests of the Sound fixture start without one and so exercise the loopback device,
 * while the SoundCard test takes the card away and brings it back during playback. RiffFind is
 * tested on bytes in memory.
 */
#include "dsound.h"

#include <AL/alc.h>
#include <AL/alext.h>
#include <chrono>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <string>
#include <thread>

/// A card that nobody hears. The library reads this when it is first used.
static const int CARD = setenv("ALSOFT_DRIVERS", "null", true);
static bool g_bHasCard = false;

/// These two stand before those of the library, so that a test can take the sound card away.
ALCdevice* alcOpenDevice(const ALCchar* szName)
{
    // RTLD_NEXT finds the library's function behind this one. A plain call by name would end up
    // here again.
    static const auto pfnOpen = reinterpret_cast<LPALCOPENDEVICE>(dlsym(RTLD_NEXT, "alcOpenDevice"));
    return g_bHasCard ? pfnOpen(szName) : nullptr;
}

void alcGetIntegerv(ALCdevice* pDevice, ALCenum nWhat, ALCsizei nSize, ALCint* pValues)
{
    static const auto pfnGet = reinterpret_cast<LPALCGETINTEGERV>(dlsym(RTLD_NEXT, "alcGetIntegerv"));
    pfnGet(pDevice, nWhat, nSize, pValues);
    // Overrides the answer after the real query, since the null driver's device itself stays
    // connected.
    if (nWhat == ALC_CONNECTED && !g_bHasCard)
        *pValues = ALC_FALSE;
}

namespace {

constexpr WAVEFORMATEX FORMAT = {WAVE_FORMAT_PCM, 1, 22050, 44100, 2, 16, 0};

bool IsPlaying(IDirectSoundBuffer* pBuffer)
{
    // GetStatus also lets time pass on the loopback device, so polling it is what brings a sound
    // to its end there.
    DWORD nStatus = 0;
    EXPECT_EQ(pBuffer->GetStatus(&nStatus), S_OK);
    return nStatus & DSBSTATUS_PLAYING;
}

void Wait(int ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); }

class Sound : public testing::Test
{
protected:
    Sound() { EXPECT_EQ(DirectSoundCreate8(&m_pDevice), S_OK); }
    ~Sound() override { m_pDevice->Release(); }

    IDirectSoundBuffer* Make(int ms, DWORD nFlags = DSBCAPS_CTRLVOLUME)
    {
        IDirectSoundBuffer* pBuffer = nullptr;
        // Rounds down to whole frames of 2 bytes: 33 ms are 1455 bytes, which become 1454.
        EXPECT_EQ(m_pDevice->CreateSoundBuffer(FORMAT, DWORD(44100 * ms / 1000 / 2 * 2), nFlags, &pBuffer), S_OK);
        void* pData;
        DWORD nBytes;
        EXPECT_EQ(pBuffer->Lock(&pData, &nBytes), S_OK);
        memset(pData, 0x11, nBytes);
        EXPECT_EQ(pBuffer->Unlock(), S_OK);
        return pBuffer;
    }

    IDirectSound8* m_pDevice = nullptr;
};

}

TEST_F(Sound, LastsAsLongAsItsWave)
{
    IDirectSoundBuffer* pBuffer = Make(10000);
    EXPECT_FALSE(IsPlaying(pBuffer));
    EXPECT_EQ(pBuffer->Play(0), S_OK);
    EXPECT_TRUE(IsPlaying(pBuffer));
    pBuffer->Release();

    pBuffer = Make(200);
    pBuffer->Play(0);
    while (IsPlaying(pBuffer))
        Wait(10);
    pBuffer->Play(DSBPLAY_LOOPING);
    // Three times the length of the sound, so only a looping one can still be playing.
    Wait(600);
    EXPECT_TRUE(IsPlaying(pBuffer));
    pBuffer->Stop();
    EXPECT_FALSE(IsPlaying(pBuffer));
    pBuffer->Release();
}

TEST_F(Sound, DuplicatesPlayByThemselves)
{
    IDirectSoundBuffer* pFirst = Make(10000);
    IDirectSoundBuffer* pSecond = nullptr;
    ASSERT_EQ(m_pDevice->DuplicateSoundBuffer(pFirst, &pSecond), S_OK);
    // Only the duplicate is started: the data is shared, but each buffer has its own source and
    // state.
    pSecond->Play(0);
    EXPECT_FALSE(IsPlaying(pFirst));
    EXPECT_TRUE(IsPlaying(pSecond));
    void* pData;
    DWORD nBytes;
    pFirst->Lock(&pData, &nBytes);
    EXPECT_EQ(pFirst->Unlock(), S_OK);   // while the other plays the old samples
    // The first buffer's end must not take away the samples that the second still plays.
    pFirst->Release();
    EXPECT_TRUE(IsPlaying(pSecond));
    pSecond->Release();
}

TEST_F(Sound, OnlyAllowsWhatWasAskedFor)
{
    IDirectSoundBuffer* pBuffer = Make(100);
    EXPECT_EQ(pBuffer->SetVolume(-5000), S_OK);
    // Make allows only the volume to be changed unless it is told otherwise.
    EXPECT_TRUE(FAILED(pBuffer->SetPan(0)));
    EXPECT_TRUE(FAILED(pBuffer->SetFrequency(11025)));
    pBuffer->Release();

    // At a tenth of its rate it lasts ten times as long.
    pBuffer = Make(2000, DSBCAPS_CTRLFREQUENCY | DSBCAPS_CTRLPAN);
    EXPECT_EQ(pBuffer->SetFrequency(2205), S_OK);
    EXPECT_EQ(pBuffer->SetPan(-10000), S_OK);
    pBuffer->Play(0);
    // Longer than the 2 seconds at the normal rate. At 2205 instead of 22050 samples per second
    // the sound lasts 20.
    Wait(2500);
    EXPECT_TRUE(IsPlaying(pBuffer));
    pBuffer->Release();

    // Each entry has one value that is not supported: the tag, three channels, 24 bits, no
    // channel.
    for (const auto& [nTag, nChannels, nBits] : {std::tuple(2, 1, 16), {1, 3, 16}, {1, 1, 24}, {1, 0, 8}}) {
        WAVEFORMATEX other = FORMAT;
        other.wFormatTag = WORD(nTag);
        other.nChannels = WORD(nChannels);
        other.wBitsPerSample = WORD(nBits);
        EXPECT_EQ(m_pDevice->CreateSoundBuffer(other, 100, 0, &pBuffer), E_INVALIDARG);
    }
}

TEST(SoundCard, MayGoAndComeBack)
{
    // setenv returns 0 when it succeeded, so the card appears only if the null driver could be
    // chosen.
    g_bHasCard = CARD == 0;
    setenv("DISPLAY", ":0", false);   // unattended programs do not look for cards
    unsetenv("TARNWELL_UNATTENDED");
    IDirectSound8* pDevice = nullptr;
    ASSERT_EQ(DirectSoundCreate8(&pDevice), S_OK);
    IDirectSoundBuffer *pOnce = nullptr, *pLoop = nullptr, *pStopped = nullptr;
    for (IDirectSoundBuffer** ppBuffer : {&pOnce, &pLoop, &pStopped})
        ASSERT_EQ(pDevice->CreateSoundBuffer(FORMAT, 8 * 44100, 0, ppBuffer), S_OK);
    // Uploads the silence that the buffers were made with. Without samples a source would have
    // nothing to play.
    for (IDirectSoundBuffer* pBuffer : {pOnce, pLoop, pStopped})
        pBuffer->Unlock();
    pOnce->Play(0);
    pLoop->Play(DSBPLAY_LOOPING);
    for (const bool bHasCard : {false, true}) {   // it is looked for every three seconds
        g_bHasCard = bHasCard;
        // Longer than the pause between two looks, so the next GetStatus notices the change.
        Wait(3200);
        EXPECT_TRUE(IsPlaying(pOnce)) << bHasCard;
        EXPECT_TRUE(IsPlaying(pLoop)) << bHasCard;
        EXPECT_FALSE(IsPlaying(pStopped)) << bHasCard;
    }
    // 8.6 seconds after its start the sound of 8 seconds must be over. Begun anew at either
    // change, it would still play.
    Wait(2200);
    EXPECT_FALSE(IsPlaying(pOnce)) << "it goes on from its place and does not begin anew";
    EXPECT_TRUE(IsPlaying(pLoop));
    for (IDirectSoundBuffer* pBuffer : {pOnce, pLoop, pStopped})
        pBuffer->Release();
    pDevice->Release();
}

TEST(Riff, ChunksAreFoundAndCut)
{
    // The length is given because the text contains zeros. The first chunk has an odd size and a
    // padding byte, and the last claims far more than the 4 bytes it has.
    const std::string wave("fact\3\0\0\0abc\0fmt \2\0\0\0xydata\xFF\xFF\xFF\xFFrest", 34);
    const auto find = [&](const char* id, size_t nLength) {
        DWORD nBytes = 0;
        const BYTE* pBegin = reinterpret_cast<const BYTE*>(wave.data());
        const BYTE* pFound = RiffFind(pBegin, pBegin + nLength, id, &nBytes);
        return pFound ? std::string(reinterpret_cast<const char*>(pFound), nBytes) : "?";
    };
    EXPECT_EQ(find("fmt ", wave.size()), "xy");
    EXPECT_EQ(find("data", wave.size()), "rest");
    EXPECT_EQ(find("none", wave.size()), "?");
    // Cuts the data at every place, even inside a chunk's head, and no cut may yield more than the
    // 4 bytes.
    for (size_t nLength = 0; nLength <= wave.size(); ++nLength)
        EXPECT_LE(find("data", nLength).size(), 4u);
}
