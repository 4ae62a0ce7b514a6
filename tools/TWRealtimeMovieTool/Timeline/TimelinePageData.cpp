/*
 * Keeps the signals of the timeline by page, column and row, and saves and loads them. A signal
 * that meets a taken cell goes to a free row of its column and replaces nothing; adding, rescaling
 * and loading share this rule. Pages arise when a signal is added or a file is read, while looking
 * one up creates none. Signals refer to records by pointer, which a file can't hold, so the caller
 * supplies functions that give a name for a signal and find the record again.
 */
#include "TimelinePageData.h"
#include <algorithm>

// Numbers of the file are little-endian, whatever the stream does with elements.
constexpr int RAW = 0;
// The five numbers that Save writes before each name, 4 bytes each; the name itself is not
// counted.
constexpr int RECORD_SIZE = 20;
// In bytes. Save cuts names to this and Load refuses longer ones, so both need the same limit.
constexpr int LONGEST_NAME = 128;

bool CTimelinePage::Insert(int nColumn, int nRow, const TIMELINE_SIGNAL& signal)
{
    // emplace leaves an existing entry alone, so its result tells whether the cell was free. If
    // not, the first free row from the top is taken; false means that the column is full and the
    // signal was not stored.
    if (m_Signals.emplace(GetKey(nColumn, nRow), signal).second)
        return true;
    for (int nFree = 0; nFree < ROWS; ++nFree)
        if (m_Signals.emplace(GetKey(nColumn, nFree), signal).second)
            return true;
    return false;
}

bool CTimelinePage::Rescale(int nNumerator, int nDenominator)
{
    const std::map<int, TIMELINE_SIGNAL> old = std::move(m_Signals);
    m_Signals.clear();
    // A key is column * ROWS + row. At 1 to 2, columns 4 and 5 both become 2, and where their rows
    // collide, Insert moves the later signal. The sizes differ if one found no room.
    for (const auto& [nKey, signal] : old)
        Insert(std::min(nNumerator * (nKey / ROWS) / nDenominator, COLUMNS - 1), nKey % ROWS, signal);
    return m_Signals.size() == old.size();
}

static bool IsCell(int nPage, int nColumn, int nRow)
{
    return nPage >= 0 && nPage < CTimelinePageData::PAGES && nColumn >= 0 && nColumn < CTimelinePage::COLUMNS && nRow >= 0 &&
           nRow < CTimelinePage::ROWS;
}

bool CTimelinePageData::AddSignal(int nPage, int nColumn, int nRow, const TIMELINE_SIGNAL& signal)
{
    // The cell is checked first, as m_Pages[nPage] would create a page for any number.
    return IsCell(nPage, nColumn, nRow) && m_Pages[nPage].Insert(nColumn, nRow, signal);
}

const CTimelinePage* CTimelinePageData::GetPage(int nPage) const
{
    const auto page = m_Pages.find(nPage);
    return page == m_Pages.end() ? nullptr : &page->second;
}

const TIMELINE_SIGNAL* CTimelinePageData::GetSignal(int nPage, int nColumn, int nRow) const
{
    const CTimelinePage* pPage = IsCell(nPage, nColumn, nRow) ? GetPage(nPage) : nullptr;
    if (!pPage)
        return nullptr;
    const auto signal = pPage->m_Signals.find(CTimelinePage::GetKey(nColumn, nRow));
    // Points into the page: it is no longer valid once the signal is removed or the page rescaled.
    return signal == pPage->m_Signals.end() ? nullptr : &signal->second;
}

bool CTimelinePageData::RemoveSignal(int nPage, int nColumn, int nRow)
{
    // GetSignal has made sure that the page exists, so the index adds none. A page stays even when
    // its last signal goes.
    return GetSignal(nPage, nColumn, nRow) && m_Pages[nPage].m_Signals.erase(CTimelinePage::GetKey(nColumn, nRow));
}

bool CTimelinePageData::RemoveTarget(const CRMRecord* pTarget)
{
    size_t nRemoved = 0;
    // With null this removes the signals that have no target.
    for (auto& [nPage, page] : m_Pages)
        nRemoved += std::erase_if(page.m_Signals, [=](const auto& entry) { return entry.second.pTarget == pTarget; });
    return nRemoved > 0;
}

bool CTimelinePageData::HasTarget(const CRMRecord* pTarget) const
{
    return std::any_of(m_Pages.begin(), m_Pages.end(), [=](const auto& page) {
        const auto& signals = page.second.m_Signals;
        return std::any_of(signals.begin(), signals.end(), [=](const auto& entry) { return entry.second.pTarget == pTarget; });
    });
}

void CTimelinePageData::RescaleAll(int nNumerator, int nDenominator, const std::function<void(int nPage)>& onLoss)
{
    for (auto& [nPage, page] : m_Pages)
        if (!page.Rescale(nNumerator, nDenominator))
            onLoss(nPage + 1);
}

// File

static void WriteInt(CTwDataStream& stream, int nValue) { stream.Write(&nValue, sizeof nValue, RAW); }
static bool ReadInt(CTwDataStream& stream, int& nValue)
{
    // The bytes left are checked first, so a file that is cut short fails here.
    return stream.GetLeft() >= sizeof nValue && stream.Read(&nValue, sizeof nValue, RAW) == sizeof nValue;
}

void CTimelinePageData::Save(CTwDataStream& stream, const GetName& getName) const
{
    WriteInt(stream, int(m_Pages.size()));
    for (const auto& [nPage, page] : m_Pages) {
        for (const int nValue : {nPage, int(page.m_Signals.size()), RECORD_SIZE})
            WriteInt(stream, nValue);
        for (const auto& [nKey, signal] : page.m_Signals) {
            const std::string name = getName(signal).substr(0, LONGEST_NAME);
            for (const int nValue : {nKey, nKey / CTimelinePage::ROWS, nKey % CTimelinePage::ROWS, signal.nKind, int(name.size())})
                WriteInt(stream, nValue);
            if (!name.empty())
                stream.Write(name.data(), DWORD(name.size()), RAW);
        }
    }
}

bool CTimelinePageData::Load(CTwDataStream& stream, const FindTarget& findTarget, int nColumns)
{
    // Filled apart from the present pages, which stay untouched if the file is refused.
    CTimelinePageData data;
    int nPages, nPage, nSignals, nRecordSize;
    if (!ReadInt(stream, nPages))
        return false;
    for (; nPages > 0; --nPages) {
        if (!ReadInt(stream, nPage) || !ReadInt(stream, nSignals) || !ReadInt(stream, nRecordSize) || nPage < 0 || nPage >= PAGES)
            return false;
        CTimelinePage& page = data.m_Pages[nPage];
        for (; nSignals > 0; --nSignals) {
            int nKey, nColumn, nRow, nKind, nLength;
            for (int* pValue : {&nKey, &nColumn, &nRow, &nKind, &nLength})
                if (!ReadInt(stream, *pValue))
                    return false;
            // The sign of nLength is tested before the cast, which would turn a negative one into
            // a huge size. The name is allocated only after these checks.
            if (nColumn < 0 || nRow < 0 || nRow >= CTimelinePage::ROWS || nKind < RM_KIND_ACT || nKind > RM_KIND_PACKAGE || nLength < 0 ||
                nLength > LONGEST_NAME || stream.GetLeft() < DWORD(nLength))
                return false;
            std::string name(size_t(nLength), '\0');
            if (nLength > 0)
                stream.Read(name.data(), DWORD(nLength), RAW);
            // The cell comes from column and row; nKey is read just to get past it. With nColumns
            // 30, column 45 ends up in 29. nColumns has to be at least 1.
            page.Insert(std::min(nColumn, nColumns - 1), nRow, {nKind, name.empty() ? nullptr : findTarget(nKind, name)});
        }
    }
    if (stream.GetLeft() > 0)   // a file of another kind, or zeros
        return false;
    *this = std::move(data);
    return true;
}
