// Sounds, computed from decaying sines and filtered noise.
#include <algorithm>
#include <cmath>

#include "maker.h"
#include "paint.h"
#include "twdatastream.h"

namespace {

constexpr int RATE = 22050;
constexpr float TURN = 6.2831853f;

using Wave = std::vector<float>;

Wave MakeWave(float seconds) { return Wave(size_t(seconds * RATE)); }

/// A tone that begins at that second, with harmonics of falling strength; it swells for a while and fades.
void AddTone(Wave& wave, float start, float length, float pitch, float strength, float swell, int harmonics, float bend = 0)
{
    const size_t first = size_t(start * RATE), count = std::min(size_t(length * RATE), wave.size() - first);
    float turn = 0;
    for (size_t i = 0; i < count; i++) {
        const float t = float(i) / RATE, left = length - t;
        turn += TURN * pitch * (1 + bend * t) / RATE;
        float value = 0;
        for (int n = 1; n <= harmonics; n++)
            value += std::sin(turn * float(n)) / float(n);
        wave[first + i] += value * strength * std::min({t / swell, left / (0.5f * length), 1.0f});
    }
}

/// Noise between two pitches, roughly; the function gives its strength over time.
template <class Strength>
void AddNoise(Wave& wave, float low, float high, int seed, Strength strength)
{
    const float slow = std::exp(-TURN * low / RATE), fast = std::exp(-TURN * high / RATE);
    float below = 0, within = 0;
    for (size_t i = 0; i < wave.size(); i++) {
        const float noise = 2 * Random(int(i), seed, 1) - 1;
        within = fast * within + (1 - fast) * noise;
        below = slow * below + (1 - slow) * within;
        wave[i] += (within - below) * 4 * strength(float(i) / RATE);
    }
}

void Save(Output& output, const std::string& name, const Wave& wave)
{
    float loudest = 0.01f;
    for (const float value : wave)
        loudest = std::max(loudest, std::fabs(value));
    struct
    {
        char szRiff[4] = {'R', 'I', 'F', 'F'};
        DWORD nSize = 0;
        char szWave[8] = {'W', 'A', 'V', 'E', 'f', 'm', 't', ' '};
        DWORD nFormatSize = 16;
        WORD nFormat = 1, nChannels = 1;
        DWORD nRate = RATE, nBytesPerSecond = RATE * 2;
        WORD nBlock = 2, nBits = 16;
        char szData[4] = {'d', 'a', 't', 'a'};
        DWORD nDataSize = 0;
    } header;
    header.nDataSize = DWORD(wave.size() * 2);
    header.nSize = header.nDataSize + sizeof header - 8;
    const BYTE* bytes = reinterpret_cast<const BYTE*>(&header);
    std::vector<BYTE> file(bytes, bytes + sizeof header);
    for (const float value : wave) {
        const short sample = short(std::lround(value / loudest * 26000));
        file.push_back(BYTE(sample & 0xFF));
        file.push_back(BYTE(sample >> 8));
    }
    output.Put("data/Sound/" + name + ".wav", file);
}

void MakeSounds(const std::filesystem::path&, Output& output)
{
    const auto fading = [](float start, float speed, float strength = 1) {
        return [=](float t) { return t < start ? 0 : strength * std::exp(-(t - start) * speed); };
    };
    Wave horn = MakeWave(2.4f);
    AddTone(horn, 0, 0.9f, 174.6f, 1, 0.08f, 9, 0.02f);
    AddTone(horn, 0.8f, 1.6f, 261.6f, 1, 0.1f, 9);
    Save(output, "horn", horn);

    Wave drum = MakeWave(1.6f);
    for (const float beat : {0.0f, 0.4f, 0.6f, 0.8f, 1.2f}) {
        AddTone(drum, beat, 0.38f, 78, 1, 0.004f, 2, -1.2f);
        AddNoise(drum, 100, 900, int(beat * 10), fading(beat, 34, 0.4f));
    }
    Save(output, "drum", drum);

    Wave clash = MakeWave(1.2f);
    for (const float pitch : {1130.0f, 1790.0f, 2630.0f, 3710.0f, 4490.0f})
        AddTone(clash, 0, 1.1f - pitch / 6000, pitch, 0.5f, 0.002f, 1);
    AddNoise(clash, 1500, 7000, 5, fading(0, 26, 1.4f));
    Save(output, "clash", clash);

    Wave arrows = MakeWave(1.5f);
    for (int i = 0; i < 9; i++) {
        const float start = 0.09f * float(i) + 0.05f * Random(i, 1, 2);
        AddNoise(arrows, 900, 3200, 10 + i, [=](float t) { return t < start ? 0 : 0.8f * std::exp(-std::fabs(t - start - 0.12f) * 22); });
    }
    Save(output, "arrows", arrows);

    // Begins as it ends.
    Wave river = MakeWave(3);
    AddNoise(river, 200, 1600, 30, [](float t) { return 0.8f + 0.3f * std::sin(TURN * t / 3 * 2); });
    AddNoise(river, 900, 3500, 31, [](float t) { return 0.25f * std::pow(std::sin(TURN * t / 3 * 5), 4.0f); });
    const size_t overlap = RATE / 2;
    for (size_t i = 0; i < overlap; i++) {
        const float t = float(i) / float(overlap);
        river[i] = river[i] * std::sqrt(t) + river[river.size() - overlap + i] * std::sqrt(1 - t);
    }
    river.resize(river.size() - overlap);
    Save(output, "river", river);

    Wave crow = MakeWave(1.7f);
    for (const float call : {0.0f, 0.5f, 1.0f}) {
        AddTone(crow, call, 0.34f, 520, 0.7f, 0.03f, 14, -0.5f);
        AddNoise(crow, 800, 2600, int(call * 4) + 40,
                 [=](float t) { return t < call || t > call + 0.34f ? 0 : 0.7f * std::sin((t - call) / 0.34f * TURN / 2); });
    }
    Save(output, "crow", crow);
}

const Maker Sounds("sounds", MakeSounds);

}
