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

Wave MakeWave(float fSeconds) { return Wave(size_t(fSeconds * RATE)); }

/// A tone that begins at that second, with harmonics of falling strength; it swells for a while and fades.
void AddTone(Wave& wave, float fStart, float fLength, float fPitch, float fStrength, float fSwell, int nHarmonics, float fBend = 0)
{
    const size_t nFirst = size_t(fStart * RATE), nCount = std::min(size_t(fLength * RATE), wave.size() - nFirst);
    float fTurn = 0;
    for (size_t i = 0; i < nCount; ++i) {
        const float t = float(i) / RATE, fLeft = fLength - t;
        fTurn += TURN * fPitch * (1 + fBend * t) / RATE;
        float fValue = 0;
        for (int n = 1; n <= nHarmonics; ++n)
            fValue += std::sin(fTurn * float(n)) / float(n);
        wave[nFirst + i] += fValue * fStrength * std::min({t / fSwell, fLeft / (0.5f * fLength), 1.0f});
    }
}

/// Noise between two pitches, roughly; the function gives its strength over time.
template <class Strength>
void AddNoise(Wave& wave, float fLow, float fHigh, int nSeed, Strength strength)
{
    const float fSlow = std::exp(-TURN * fLow / RATE), fFast = std::exp(-TURN * fHigh / RATE);
    float fBelow = 0, fWithin = 0;
    for (size_t i = 0; i < wave.size(); ++i) {
        const float fNoise = 2 * Random(int(i), nSeed, 1) - 1;
        fWithin = fFast * fWithin + (1 - fFast) * fNoise;
        fBelow = fSlow * fBelow + (1 - fSlow) * fWithin;
        wave[i] += (fWithin - fBelow) * 4 * strength(float(i) / RATE);
    }
}

void Save(Output& output, const std::string& name, const Wave& wave)
{
    float fLoudest = 0.01f;
    for (const float fValue : wave)
        fLoudest = std::max(fLoudest, std::fabs(fValue));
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
    const BYTE* pBytes = reinterpret_cast<const BYTE*>(&header);
    std::vector<BYTE> file(pBytes, pBytes + sizeof header);
    for (const float fValue : wave) {
        const short nSample = short(std::lround(fValue / fLoudest * 26000));
        file.push_back(BYTE(nSample & 0xFF));
        file.push_back(BYTE(nSample >> 8));
    }
    output.Put("data/Sound/" + name + ".wav", file);
}

void MakeSounds(const std::filesystem::path&, Output& output)
{
    const auto fading = [](float fStart, float fSpeed, float fStrength = 1) {
        return [=](float t) { return t < fStart ? 0 : fStrength * std::exp(-(t - fStart) * fSpeed); };
    };
    Wave horn = MakeWave(2.4f);
    AddTone(horn, 0, 0.9f, 174.6f, 1, 0.08f, 9, 0.02f);
    AddTone(horn, 0.8f, 1.6f, 261.6f, 1, 0.1f, 9);
    Save(output, "horn", horn);

    Wave drum = MakeWave(1.6f);
    for (const float fBeat : {0.0f, 0.4f, 0.6f, 0.8f, 1.2f}) {
        AddTone(drum, fBeat, 0.38f, 78, 1, 0.004f, 2, -1.2f);
        AddNoise(drum, 100, 900, int(fBeat * 10), fading(fBeat, 34, 0.4f));
    }
    Save(output, "drum", drum);

    Wave clash = MakeWave(1.2f);
    for (const float fPitch : {1130.0f, 1790.0f, 2630.0f, 3710.0f, 4490.0f})
        AddTone(clash, 0, 1.1f - fPitch / 6000, fPitch, 0.5f, 0.002f, 1);
    AddNoise(clash, 1500, 7000, 5, fading(0, 26, 1.4f));
    Save(output, "clash", clash);

    Wave arrows = MakeWave(1.5f);
    for (int i = 0; i < 9; ++i) {
        const float fStart = 0.09f * float(i) + 0.05f * Random(i, 1, 2);
        AddNoise(arrows, 900, 3200, 10 + i, [=](float t) { return t < fStart ? 0 : 0.8f * std::exp(-std::fabs(t - fStart - 0.12f) * 22); });
    }
    Save(output, "arrows", arrows);

    // Begins as it ends.
    Wave river = MakeWave(3);
    AddNoise(river, 200, 1600, 30, [](float t) { return 0.8f + 0.3f * std::sin(TURN * t / 3 * 2); });
    AddNoise(river, 900, 3500, 31, [](float t) { return 0.25f * std::pow(std::sin(TURN * t / 3 * 5), 4.0f); });
    const size_t nOverlap = RATE / 2;
    for (size_t i = 0; i < nOverlap; ++i) {
        const float t = float(i) / float(nOverlap);
        river[i] = river[i] * std::sqrt(t) + river[river.size() - nOverlap + i] * std::sqrt(1 - t);
    }
    river.resize(river.size() - nOverlap);
    Save(output, "river", river);

    Wave crow = MakeWave(1.7f);
    for (const float fCall : {0.0f, 0.5f, 1.0f}) {
        AddTone(crow, fCall, 0.34f, 520, 0.7f, 0.03f, 14, -0.5f);
        AddNoise(crow, 800, 2600, int(fCall * 4) + 40,
                 [=](float t) { return t < fCall || t > fCall + 0.34f ? 0 : 0.7f * std::sin((t - fCall) / 0.34f * TURN / 2); });
    }
    Save(output, "crow", crow);
}

const Maker SOUNDS("sounds", MakeSounds);

}
