// Files in memory, good and damaged, to try readers with.
#pragma once
#include <cstring>
#include <functional>
#include <memory>
#include <random>
#include <vector>
#include "twmemorystream.h"

/// The bytes that a writer produces.
inline std::vector<BYTE> Written(const std::function<bool(CTwDataStream*)>& write)
{
    std::vector<BYTE> bytes(1 << 20);
    CTwMemoryStream stream(bytes.data(), DWORD(bytes.size()));
    write(&stream);
    bytes.resize(stream.Tell());
    return bytes;
}

/// Reads cut and damaged copies of a file. The reader may refuse or accept them; it must stay within them.
inline void ReadDamaged(const std::vector<BYTE>& good, int nCopies, const std::function<void(CTwDataStream*)>& read)
{
    std::mt19937 random(1);
    for (int i = 0; i < nCopies; ++i) {
        std::vector<BYTE> bytes = good;
        if (random() % 4 == 0)
            bytes.resize(random() % good.size());
        for (size_t nChanges = random() % 4; nChanges > 0 && !bytes.empty(); --nChanges) {
            const size_t nPlace = random() % bytes.size();
            const BYTE values[] = {0, 1, 0x7F, 0x80, 0xFF, BYTE(random())};
            bytes[nPlace] = values[random() % 6];
        }
        const std::unique_ptr<BYTE[]> exact(new BYTE[bytes.size()]);   // so that the sanitizer sees its end
        memcpy(exact.get(), bytes.data(), bytes.size());
        CTwMemoryStream stream(exact.get(), DWORD(bytes.size()));
        read(&stream);
    }
}
