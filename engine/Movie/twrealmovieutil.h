#pragma once
#include <cmath>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <tuple>
#include "twcross.h"
#include "twdatastream.h"
#include "wintext.h"

constexpr float RM_FRAME_RATE = 40;

/// Movie frames a second: RM_FRAME_RATE, but 60 while a file of version 100 is read.
extern float g_fRMFrameRate;

/// What a movie stores: in a file of its own, or as part of the movie file.
class CTwRMData
{
public:
    virtual ~CTwRMData() = default;
    virtual void Save(CTwDataStream* pStream) = 0;
    /// 1, or 0 for a damaged file, which leaves nothing behind.
    virtual int Load(CTwDataStream* pStream) = 0;
    virtual int LoadText(CTwDataStream* /*pStream*/) { return 0; }
};

/// A text of a record, cut to the size of its field in the file.
template <int SIZE>
class CRMText
{
public:
    CRMText() = default;
    CRMText(const char* szText) { *this = szText; }
    CRMText& operator=(const char* szText)   // null: empty
    {
        CopyText(m_szText, SIZE, szText ? szText : "");
        return *this;
    }

    const char* c_str() const { return m_szText; }
    operator const char*() const { return m_szText; }
    bool IsEmpty() const { return !m_szText[0]; }

private:
    char m_szText[SIZE] = {};
};
using CRMName = CRMText<64>;

/// What every record has: its name, which is its key in the movie or the object, and when it starts. -1: not placed.
struct CRMRecord
{
    CRMName Name;
    float fStartTime = -1;   // seconds
    int nStartFrame = -1;    // cameras have the time alone

    void SetStart(float fTime, int nFrame)
    {
        fStartTime = fTime;
        nStartFrame = nFrame;
    }
    void SetStartFrame(int nFrame) { SetStart(float(nFrame) / g_fRMFrameRate, nFrame); }
    /// Computes the start time from the start frame, which counts where a file holds both.
    void DeriveStartTime()
    {
        if (nStartFrame != -1)
            SetStartFrame(nStartFrame);
    }
    bool HasStarted(int nFrame) const { return nStartFrame >= 0 && nStartFrame <= nFrame; }
};

/// Owns records by name, in the order of their names.
template <class T>
class CRMRecords
{
public:
    T* Find(const char* szName) const
    {
        const auto found = m_Records.find(szName ? szName : "");
        return found == m_Records.end() ? nullptr : found->second.get();
    }

    /// Adds a record under its own name. When that is empty or taken, the record is deleted and null returned.
    T* Insert(std::unique_ptr<T> pRecord)
    {
        if (pRecord->Name.IsEmpty() || Find(pRecord->Name))
            return nullptr;
        T* const pInserted = pRecord.get();
        m_Records.emplace(pInserted->Name.c_str(), std::move(pRecord));
        return pInserted;
    }

    bool Rename(const char* szOld, const char* szNew)
    {
        const CRMName name(szNew);
        if (!Find(szOld) || name.IsEmpty() || Find(name))
            return false;
        auto node = m_Records.extract(m_Records.find(szOld));
        node.mapped()->Name = name;
        node.key() = name.c_str();
        m_Records.insert(std::move(node));
        return true;
    }

    bool Delete(const char* szName)
    {
        const auto found = m_Records.find(szName ? szName : "");
        if (found == m_Records.end())
            return false;
        m_Records.erase(found);
        return true;
    }

    void Clear() { m_Records.clear(); }
    int GetCount() const { return int(m_Records.size()); }

    /// The first free name that the pattern makes of this number or a higher one.
    CRMName MakeName(const char* szPattern, int nNumber) const
    {
        CRMName name;
        do {
            char szName[64];
            snprintf(szName, sizeof(szName), szPattern, nNumber++);
            name = szName;
        } while (Find(name));
        return name;
    }

    // Pairs of name and pointer.
    auto begin() const { return m_Records.begin(); }
    auto end() const { return m_Records.end(); }

private:
    std::map<std::string, std::unique_ptr<T>, std::less<>> m_Records;
};

// Values in files take 4 bytes each. The readers return false for what is truncated or does not fit.

void RMWriteText(CTwDataStream* pStream, const char* szText);
bool RMReadText(CTwDataStream* pStream, char* szText, int nSize);
template <int SIZE>
bool RMReadText(CTwDataStream* pStream, CRMText<SIZE>& text)
{
    char szText[SIZE];
    if (!RMReadText(pStream, szText, SIZE))
        return false;
    text = szText;
    return true;
}

void RMWriteFrame(CTwDataStream* pStream, const CTwCross& frame);
bool RMReadFrame(CTwDataStream* pStream, CTwCross& frame);

/// Sets the frame's rotation to yaw, then pitch, then roll, each in 1024 steps per turn. Its position stays.
void RMTurnFrame(CTwCross& frame, int nYaw, int nPitch, int nRoll);

/// How many records or values follow; each takes at least 4 bytes.
bool RMReadCount(CTwDataStream* pStream, int& nCount);
bool RMReadCount(CTwDataStream* pStream, int& nCount, int nMost);

inline bool RMReadValue(CTwDataStream* pStream, int& nValue) { return pStream->ReadValue(nValue); }
inline bool RMReadValue(CTwDataStream* pStream, float& fValue)
{
    if (!pStream->ReadValue(fValue))
        return false;
    if (!std::isfinite(fValue))
        fValue = 0;
    return true;
}

template <class... T>
void RMWriteValues(CTwDataStream* pStream, const T&... values)
{
    (pStream->WriteValue(values), ...);
}
template <class... T>
bool RMReadValues(CTwDataStream* pStream, T&... values)
{
    return (RMReadValue(pStream, values) && ...);
}

/// The size of the values in bytes, then the values.
template <class... T>
void RMWriteBlock(CTwDataStream* pStream, const std::tuple<T&...>& values)
{
    pStream->WriteValue(int(4 * sizeof...(T)));
    std::apply([&](const auto&... value) { RMWriteValues(pStream, value...); }, values);
}
/// A shorter block leaves the last values as they are.
template <class... T>
bool RMReadBlock(CTwDataStream* pStream, std::tuple<T&...> values)
{
    int nBytes;
    if (!pStream->ReadValue(nBytes) || nBytes < 0 || nBytes > int(4 * sizeof...(T)) || nBytes % 4 != 0)
        return false;
    const auto read = [&](auto& value) { return (nBytes -= 4) < 0 || RMReadValue(pStream, value); };
    return std::apply([&](auto&... value) { return (read(value) && ...); }, values);
}

/// The number of records, then what the function writes of each.
template <class T>
void RMSaveAll(CTwDataStream* pStream, const CRMRecords<T>& records, void (T::*pfnSave)(CTwDataStream*) const)
{
    pStream->WriteValue(records.GetCount());
    for (const auto& [name, pRecord] : records)
        (pRecord.get()->*pfnSave)(pStream);
}

/// In the kernel's current directory.
bool RMFileExists(const std::string& name);

/// Prefixes the movies' folder, which files before version 102 left out.
void RMAddDataFolder(CRMName& folder);

/// "dir\file" becomes "dir\folder\file\".
std::string RMInsertFolder(const std::string& path, const std::string& folder);

/// How many whole frames fit into the time.
int RMTimeToFrame(float fSeconds, float fRate = RM_FRAME_RATE);

// From 60 to 40 frames a second.
int RMConvertFrame60To40(int nFrame);
void RMConvertFrame60To40(int& nFrame, float& fTime);
