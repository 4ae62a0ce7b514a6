#pragma once

#include "TWFileManager.h"
#include "TWMapReport.h"
#include "testing/testfolder.h"
#include "twmemorystream.h"

#include <functional>
#include <random>

using Bytes = std::vector<BYTE>;

/// Collects the reports that users would see.
class Reports
{
public:
    Reports()
    {
        texts.clear();
        g_pfnMapReport = [](const char* szText) { texts.push_back(szText); };
    }
    ~Reports() { g_pfnMapReport = m_pfnOld; }

    /// All texts since the last call, joined by "|".
    static std::string Take()
    {
        std::string all;
        for (const std::string& text : texts)
            all += (all.empty() ? "" : "|") + text;
        texts.clear();
        return all;
    }

private:
    static inline std::vector<std::string> texts;
    void (*m_pfnOld)(const char*) = g_pfnMapReport;
};

/// What the function writes.
inline Bytes Written(const std::function<void(CTwDataStream&)>& write)
{
    Bytes bytes(4 << 20);
    CTwMemoryStream stream(bytes.data(), DWORD(bytes.size()));
    write(stream);
    bytes.resize(stream.Tell());
    return bytes;
}

inline Bytes ToBytes(const std::string& text) { return Bytes(text.begin(), text.end()); }
inline std::string ToString(const Bytes& bytes) { return std::string(bytes.begin(), bytes.end()); }

/// Calls the function with cut and randomly changed copies of the bytes.
inline void ForEachDamage(const Bytes& good, int nCopies, const std::function<void(Bytes&)>& use)
{
    std::mt19937 random(1);
    testing::internal::CaptureStderr();   // thousands of traces
    for (int i = 0; i < nCopies; ++i) {
        Bytes damaged = good;
        if (i % 4 == 0)
            damaged.resize(random() % good.size());
        for (int nChange = i % 4; nChange > 0 && !damaged.empty(); --nChange) {
            static constexpr BYTE values[] = {0, 1, 0x7F, 0x80, 0xFF};
            damaged[random() % damaged.size()] = values[random() % std::size(values)];
        }
        use(damaged);
    }
    testing::internal::GetCapturedStderr();
}
