/*
 * Reads and writes two kinds of binary file for unit types: one with animations and part lists,
 * the other with signals and matrices. Loading fills a temporary object through small readers that
 * return false at the first bad or missing field, and the result is moved over only at the end.
 * The Write methods put out the same layout, so a change to a reader needs the same change in its
 * writer. Reserved bytes are skipped on loading and written as zeros, so their content isn't kept.
 * Two caches share the loaded objects by path and count their users.
 */
#include "ASData.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "twfilestream.h"
#include "twmemorystream.h"
#include "wintext.h"

#include <algorithm>
#include <functional>
#include <memory>

namespace {

constexpr int INFO_VERSION = 100;
constexpr int NAME_SIZE = 64;
constexpr int HEAD_RESERVE = 512;
constexpr int ANIMATION_RESERVE = 58;
constexpr int PART_RESERVE = 116;
constexpr int SIGNAL_RESERVE = 16;
constexpr int NO_SIGNALS = 65536;
constexpr int SELECTORS = 8;

/// Calls read with the file's bytes. false: the file is missing, or read failed. One of which read leaves a rest is damaged, too.
bool ReadFileWith(const char* szPath, const std::function<bool(CTwDataStream&)>& read)
{
    const CTwFileData file(szPath);
    if (!file)
        return false;
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    const bool bRead = read(stream);
    // Bytes left over only cause the message; the result is still that of read, so such a file is
    // loaded.
    if (!bRead || stream.GetLeft() > 0)
        TwTellFile("%s is damaged", szPath);
    return bRead;
}

template <class Data>
bool SaveFile(const char* szPath, const Data& data)
{
    return TwSaveStream(szPath, [&](CTwDataStream& stream) { data.Write(stream); });
}

bool Skip(CTwDataStream& stream, DWORD nBytes)
{
    // Compared before the move, to tell whether the bytes were there: with 10 left, skipping 16
    // gives false.
    const bool bGood = nBytes <= stream.GetLeft();
    stream.Seek(int(nBytes), 1);
    return bGood;
}

void WriteReserve(CTwDataStream& stream, DWORD nBytes)
{
    const std::vector<BYTE> zeros(nBytes);
    stream.Write(zeros.data(), nBytes, 0);
}

bool ReadName(CTwDataStream& stream, std::string& name)
{
    // The extra byte stays zero, so a name that fills all 64 bytes still ends.
    char szText[NAME_SIZE + 1] = {};
    if (stream.GetLeft() < NAME_SIZE)
        return false;
    stream.Read(szText, NAME_SIZE, 0);
    name = szText;
    return true;
}

void WriteName(CTwDataStream& stream, const std::string& name)
{
    char szText[NAME_SIZE] = {};
    CopyText(szText, sizeof szText, name.c_str());
    stream.Write(szText, sizeof szText, 0);
}

/// Numbers that follow one another.
template <class... Numbers>
bool ReadNumbers(CTwDataStream& stream, Numbers&... numbers)
{
    return (stream.ReadValue(numbers) && ...);
}

template <class... Numbers>
void WriteNumbers(CTwDataStream& stream, const Numbers&... numbers)
{
    (stream.WriteValue(numbers), ...);
}

bool ReadAnimation(CTwDataStream& stream, ASData::Animation& ani)
{
    return ReadNumbers(stream, ani.nType, ani.nIndex, ani.nNext, ani.nBlendFrames, ani.nForwardStep, ani.nValue7, ani.nAttr) &&
           Skip(stream, ANIMATION_RESERVE);
}

bool ReadPartList(CTwDataStream& stream, ASData::PartList& parts)
{
    SHORT nNames = 0;
    if (!ReadName(stream, parts.boneName) || !stream.ReadValue(nNames) || nNames < 0)
        return false;
    for (int i = 0; i < nNames; ++i) {
        if (!ReadName(stream, parts.partNames.emplace_back()))
            return false;
    }
    return ReadNumbers(stream, parts.nSelection, parts.nGroup, parts.nKind) && Skip(stream, PART_RESERVE);
}

/// Reads count records, as many as the bytes left can hold.
template <class Record>
bool ReadRecords(CTwDataStream& stream, int nCount, std::vector<Record>& records, bool (*pfnRead)(CTwDataStream&, Record&))
{
    // The list grows record by record instead of being sized from the count, so a count that is
    // too high ends at the missing bytes. A negative one gives an empty list and counts as
    // success.
    for (int i = 0; i < nCount; ++i) {
        if (!pfnRead(stream, records.emplace_back()))
            return false;
    }
    return true;
}

// The type isn't read here, as it stands in the directory that ReadSignals goes through. The
// number of parameters is checked before it serves as a size, because m_Param holds 31 values, or
// 124 bytes.
bool ReadSignal(CTwDataStream& stream, ASSignal& signal)
{
    if (!ReadNumbers(stream, signal.m_nFrame, signal.m_nSelector, signal.m_NumParam) ||
        !TwAssert(signal.m_NumParam > 0 && signal.m_NumParam <= ASSignal::MAX_PARAMS,
                  "m_pSignal[w].m_NumParam>0 && m_pSignal[w].m_NumParam<32"))
        return false;
    const DWORD nBytes = DWORD(signal.m_NumParam) * sizeof(DWORD);
    return stream.GetLeft() >= nBytes && stream.Read(signal.m_Param, nBytes, sizeof(DWORD)) && Skip(stream, SIGNAL_RESERVE);
}

/// A directory of types and positions, then the signals. Those that no unit can use are left out.
bool ReadSignals(CTwDataStream& stream, ASSignalList& list)
{
    int nSignals = 0;
    if (!stream.ReadValue(nSignals))
        return false;
    if (nSignals < 1 || nSignals == NO_SIGNALS)
        return true;
    constexpr DWORD nEntrySize = 8;
    const DWORD nDirectory = stream.Tell();
    // Dividing the bytes left avoids the overflow that a high count times 8 could give.
    if (DWORD(nSignals) > stream.GetLeft() / nEntrySize)
        return false;
    // Positions count from the start of the stream. With two signals and the directory at 520, no
    // body can begin before 536; a lower position would point into the directory or before it.
    const DWORD nBodies = nDirectory + DWORD(nSignals) * nEntrySize;
    for (int i = 0; i < nSignals; ++i) {
        ASSignal signal;
        DWORD nPosition = 0;
        stream.Seek(int(nDirectory + i * nEntrySize), 0);
        if (!ReadNumbers(stream, signal.m_nType, nPosition) || nPosition < nBodies)
            return false;
        stream.Seek(int(nPosition), 0);
        if (!ReadSignal(stream, signal))
            return false;
        // A signal that is left out has been read in full all the same, so a damaged one still
        // fails the file. After the last entry the stream stands behind that entry's body, and
        // there the next list has to begin.
        if (signal.m_nFrame >= 0 && signal.m_nSelector >= 0 && signal.m_nSelector < SELECTORS)
            list.m_pSignal.push_back(signal);
    }
    return true;
}

void WriteSignals(CTwDataStream& stream, const ASSignalList& list)
{
    stream.WriteValue(int(list.m_pSignal.size()));
    // Bodies follow the directory without gaps, in the same order. With the directory at 520 and
    // two signals of 2 and 5 parameters, the first body is at 520 + 16 = 536 and takes 12 + 8 + 16
    // = 36 bytes, which puts the second at 572.
    DWORD nPosition = stream.Tell() + DWORD(list.m_pSignal.size()) * 8;
    for (const ASSignal& signal : list.m_pSignal) {
        WriteNumbers(stream, signal.m_nType, nPosition);
        nPosition += 3 * sizeof(int) + signal.m_NumParam * sizeof(DWORD) + SIGNAL_RESERVE;
    }
    for (const ASSignal& signal : list.m_pSignal) {
        WriteNumbers(stream, signal.m_nFrame, signal.m_nSelector, signal.m_NumParam);
        stream.Write(signal.m_Param, signal.m_NumParam * sizeof(DWORD), sizeof(DWORD));
        WriteReserve(stream, SIGNAL_RESERVE);
    }
}

/// Files that several units share, by name.
template <class Data>
class Cache
{
public:
    // A path that fails to load gets no entry, so it is tried again next time. The pointer stays
    // good while the vector grows, because only the unique_ptr moves and not the object.
    Data* Acquire(const char* szPath)
    {
        for (Entry& entry : m_Entries) {
            if (_stricmp(entry.path.c_str(), szPath) == 0) {
                ++entry.nUsers;
                return entry.pData.get();
            }
        }
        auto pData = std::make_unique<Data>();
        if (!pData->Load(szPath))
            return nullptr;
        m_Entries.push_back({szPath, std::move(pData), 1});
        return m_Entries.back().pData.get();
    }

    // A pointer that isn't in the list, such as null, changes nothing. After the last user has
    // gone, a later Acquire reads the file anew.
    void Release(const Data* pData)
    {
        const auto entry = std::find_if(m_Entries.begin(), m_Entries.end(), [=](const Entry& e) { return e.pData.get() == pData; });
        if (entry != m_Entries.end() && --entry->nUsers == 0)
            m_Entries.erase(entry);
    }

private:
    struct Entry
    {
        std::string path;
        std::unique_ptr<Data> pData;
        int nUsers;
    };
    std::vector<Entry> m_Entries;
};

Cache<ASSignalData> signalCache;
Cache<ASData> infoCache;

}

bool ASData::Load(const char* szPath)
{
    ASData loaded;
    const bool bLoaded = ReadFileWith(szPath, [&](CTwDataStream& stream) {
        int nVersion = 0, nAnimations = 0, nPartLists = 0;
        if (!stream.ReadValue(nVersion) || nVersion != INFO_VERSION) {
            TwConsolePrint("Invalid Unit Info Data Version");
            return false;
        }
        return ReadNumbers(stream, loaded.m_nInfoWord, nAnimations) && Skip(stream, HEAD_RESERVE) &&
               ReadRecords(stream, nAnimations, loaded.m_AniList, ReadAnimation) && stream.ReadValue(nPartLists) &&
               ReadRecords(stream, nPartLists, loaded.m_PartLists, ReadPartList);
    });
    if (bLoaded)
        *this = std::move(loaded);
    return bLoaded;
}

bool ASData::Save(const char* szPath) const { return SaveFile(szPath, *this); }

void ASData::Write(CTwDataStream& stream) const
{
    WriteNumbers(stream, INFO_VERSION, m_nInfoWord, int(m_AniList.size()));
    WriteReserve(stream, HEAD_RESERVE);
    for (const Animation& ani : m_AniList) {
        WriteNumbers(stream, ani.nType, ani.nIndex, ani.nNext, ani.nBlendFrames, ani.nForwardStep, ani.nValue7, ani.nAttr);
        WriteReserve(stream, ANIMATION_RESERVE);
    }
    stream.WriteValue(int(m_PartLists.size()));
    for (const PartList& parts : m_PartLists) {
        WriteName(stream, parts.boneName);
        stream.WriteValue(SHORT(parts.partNames.size()));
        for (const std::string& name : parts.partNames)
            WriteName(stream, name);
        WriteNumbers(stream, parts.nSelection, parts.nGroup, parts.nKind);
        WriteReserve(stream, PART_RESERVE);
    }
}

// An unknown number gives an animation of zeros, so the public getters return 0, which for
// GetNextAni means that none follows. It is static because a reference to it is returned.
const ASData::Animation& ASData::GetAni(int nAni) const
{
    static constexpr Animation none = {};
    return TwAssert(nAni >= 0 && nAni < int(m_AniList.size()), "nAniIndex < m_nAniNum") ? m_AniList[nAni] : none;
}

// An exact match ends the search. Otherwise the last animation with the wanted index or with index
// 0 is taken, and only without one the last with the wanted attribute. If number 4 has the index
// and number 6 has index 0, both with another attribute, the result is 6.
int ASData::FindAni(int nType, int nIndex, int nAttr) const
{
    int nSameIndex = -1, nSameAttr = -1;
    for (int i = 0; i < int(m_AniList.size()); ++i) {
        const Animation& ani = m_AniList[i];
        if (ani.nType != nType)
            continue;
        if (ani.nIndex == nIndex && ani.nAttr == nAttr)
            return i;
        if (ani.nIndex == nIndex || ani.nIndex == 0)
            nSameIndex = i;
        if (ani.nAttr == nAttr)
            nSameAttr = i;
    }
    return nSameIndex >= 0 ? nSameIndex : nSameAttr;
}

int ASData::GetAniCount(int nAttr, int nType) const
{
    return int(
        std::count_if(m_AniList.begin(), m_AniList.end(), [=](const Animation& ani) { return ani.nAttr == nAttr && ani.nType == nType; }));
}

float ASSignal::GetFloat(int n) const
{
    // Copies the bits, since a cast of the DWORD would convert its value instead.
    float fValue;
    memcpy(&fValue, &m_Param[n], sizeof fValue);
    return fValue;
}

// Returning true makes the cache keep even an empty result, so a missing file isn't tried again
// while it has users.
bool ASSignalData::Load(const char* szPath)
{
    ASSignalData loaded;
    const bool bLoaded = ReadFileWith(szPath, [&](CTwDataStream& stream) {
        int nWord = 0, nLists = 0, nMatrices = 0;
        // The number of matrices is checked against the bytes left before the list is sized by it:
        // 640 bytes allow at most 10 of 64 bytes.
        if (!ReadNumbers(stream, nWord, nLists) || !Skip(stream, HEAD_RESERVE) ||
            !ReadRecords(stream, nLists, loaded.m_SignalLists, ReadSignals) || !stream.ReadValue(nMatrices) || nMatrices < 0 ||
            DWORD(nMatrices) > stream.GetLeft() / sizeof(D3DXMATRIX))
            return false;
        loaded.m_Matrices.resize(nMatrices);
        const DWORD nBytes = DWORD(nMatrices * sizeof(D3DXMATRIX));
        return stream.Read(loaded.m_Matrices.data(), nBytes, sizeof(float)) == nBytes;
    });
    *this = bLoaded ? std::move(loaded) : ASSignalData();
    return true;
}

bool ASSignalData::Save(const char* szPath) const { return SaveFile(szPath, *this); }

void ASSignalData::Write(CTwDataStream& stream) const
{
    // Load reads the first word but doesn't keep it, so it becomes 0 here.
    WriteNumbers(stream, 0, int(m_SignalLists.size()));
    WriteReserve(stream, HEAD_RESERVE);
    for (const ASSignalList& list : m_SignalLists)
        WriteSignals(stream, list);
    stream.WriteValue(int(m_Matrices.size()));
    stream.Write(m_Matrices.data(), DWORD(m_Matrices.size() * sizeof(D3DXMATRIX)), sizeof(float));
}

const ASSignalList& ASSignalData::GetSignals(int nAni) const
{
    static const ASSignalList none;
    return nAni >= 0 && nAni < int(m_SignalLists.size()) ? m_SignalLists[nAni] : none;
}

ASSignalData* AcquireSignalData(const char* szPath) { return signalCache.Acquire(szPath); }

ASData* AcquireUnitInfo(const char* szPath) { return infoCache.Acquire(szPath); }

void ReleaseSignalData(const ASSignalData* pData) { signalCache.Release(pData); }

void ReleaseUnitInfo(const ASData* pData) { infoCache.Release(pData); }
