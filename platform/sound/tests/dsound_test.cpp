#include "dsound.h"

#include <chrono>
#include <gtest/gtest.h>
#include <string>
#include <thread>

namespace {

constexpr WAVEFORMATEX format = {WAVE_FORMAT_PCM, 1, 22050, 44100, 2, 16, 0};

bool IsPlaying(IDirectSoundBuffer* buffer)
{
    DWORD status = 0;
    EXPECT_EQ(buffer->GetStatus(&status), S_OK);
    return status & DSBSTATUS_PLAYING;
}

void Wait(int ms) { std::this_thread::sleep_for(std::chrono::milliseconds(ms)); }

class Sound : public testing::Test
{
protected:
    Sound() { EXPECT_EQ(DirectSoundCreate8(&m_pDevice), S_OK); }
    ~Sound() override { m_pDevice->Release(); }

    IDirectSoundBuffer* Make(int ms, DWORD flags = DSBCAPS_CTRLVOLUME)
    {
        IDirectSoundBuffer* buffer = nullptr;
        EXPECT_EQ(m_pDevice->CreateSoundBuffer(format, DWORD(44100 * ms / 1000 / 2 * 2), flags, &buffer), S_OK);
        void* data;
        DWORD bytes;
        EXPECT_EQ(buffer->Lock(&data, &bytes), S_OK);
        memset(data, 0x11, bytes);
        EXPECT_EQ(buffer->Unlock(), S_OK);
        return buffer;
    }

    IDirectSound8* m_pDevice = nullptr;
};

}

TEST_F(Sound, LastsAsLongAsItsWave)
{
    IDirectSoundBuffer* buffer = Make(10000);
    EXPECT_FALSE(IsPlaying(buffer));
    EXPECT_EQ(buffer->Play(0), S_OK);
    EXPECT_TRUE(IsPlaying(buffer));
    buffer->Release();

    buffer = Make(200);
    buffer->Play(0);
    while (IsPlaying(buffer))
        Wait(10);
    buffer->Play(DSBPLAY_LOOPING);
    Wait(600);
    EXPECT_TRUE(IsPlaying(buffer));
    buffer->Stop();
    EXPECT_FALSE(IsPlaying(buffer));
    buffer->Release();
}

TEST_F(Sound, DuplicatesPlayByThemselves)
{
    IDirectSoundBuffer* first = Make(10000);
    IDirectSoundBuffer* second = nullptr;
    ASSERT_EQ(m_pDevice->DuplicateSoundBuffer(first, &second), S_OK);
    second->Play(0);
    EXPECT_FALSE(IsPlaying(first));
    EXPECT_TRUE(IsPlaying(second));
    void* data;
    DWORD bytes;
    first->Lock(&data, &bytes);
    EXPECT_EQ(first->Unlock(), S_OK);   // while the other plays the old samples
    first->Release();
    EXPECT_TRUE(IsPlaying(second));
    second->Release();
}

TEST_F(Sound, OnlyAllowsWhatWasAskedFor)
{
    IDirectSoundBuffer* buffer = Make(100);
    EXPECT_EQ(buffer->SetVolume(-5000), S_OK);
    EXPECT_TRUE(FAILED(buffer->SetPan(0)));
    EXPECT_TRUE(FAILED(buffer->SetFrequency(11025)));
    buffer->Release();

    // At a tenth of its rate it lasts ten times as long.
    buffer = Make(2000, DSBCAPS_CTRLFREQUENCY | DSBCAPS_CTRLPAN);
    EXPECT_EQ(buffer->SetFrequency(2205), S_OK);
    EXPECT_EQ(buffer->SetPan(-10000), S_OK);
    buffer->Play(0);
    Wait(2500);
    EXPECT_TRUE(IsPlaying(buffer));
    buffer->Release();

    for (const auto& [tag, channels, bits] : {std::tuple(2, 1, 16), {1, 3, 16}, {1, 1, 24}, {1, 0, 8}}) {
        WAVEFORMATEX other = format;
        other.wFormatTag = WORD(tag);
        other.nChannels = WORD(channels);
        other.wBitsPerSample = WORD(bits);
        EXPECT_EQ(m_pDevice->CreateSoundBuffer(other, 100, 0, &buffer), E_INVALIDARG);
    }
}

TEST(Riff, ChunksAreFoundAndCut)
{
    const std::string wave("fact\3\0\0\0abc\0fmt \2\0\0\0xydata\xFF\xFF\xFF\xFFrest", 34);
    const auto find = [&](const char* id, size_t length) {
        DWORD bytes = 0;
        const BYTE* begin = reinterpret_cast<const BYTE*>(wave.data());
        const BYTE* found = RiffFind(begin, begin + length, id, &bytes);
        return found ? std::string(reinterpret_cast<const char*>(found), bytes) : "?";
    };
    EXPECT_EQ(find("fmt ", wave.size()), "xy");
    EXPECT_EQ(find("data", wave.size()), "rest");
    EXPECT_EQ(find("none", wave.size()), "?");
    for (size_t length = 0; length <= wave.size(); ++length)
        EXPECT_LE(find("data", length).size(), 4u);
}
