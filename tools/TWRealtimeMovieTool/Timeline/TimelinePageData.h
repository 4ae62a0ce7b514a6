#pragma once
#include "twrealmovie.h"
#include <functional>
#include <map>
#include <string>

/// Places a record of the movie on the timeline.
struct TIMELINE_SIGNAL
{
    int nKind = -1;                 // RM_RECORD_KIND
    CRMRecord* pTarget = nullptr;   // null: the movie has no such record
};

/// One second of the movie: 40 frames with 8 rows for what starts there.
class CTimelinePage
{
public:
    static constexpr int COLUMNS = 40, ROWS = 8;
    static constexpr int GetKey(int nColumn, int nRow) { return nColumn * ROWS + nRow; }

    /// In the first free row when the cell is taken; false: so is the whole column.
    bool Insert(int nColumn, int nRow, const TIMELINE_SIGNAL& signal);
    /// Moves all columns; false: signals found no place and are gone.
    bool Rescale(int nNumerator, int nDenominator);

    std::map<int, TIMELINE_SIGNAL> m_Signals;   // by key
};

/// Where the user has put the movie's records on the timeline. The movie itself knows their times, but not their rows.
class CTimelinePageData
{
public:
    static constexpr int PAGES = 3600;
    using GetName = std::function<std::string(const TIMELINE_SIGNAL&)>;   // empty: none
    using FindTarget = std::function<CRMRecord*(int nKind, const std::string& name)>;

    bool AddSignal(int nPage, int nColumn, int nRow, const TIMELINE_SIGNAL& signal);
    const TIMELINE_SIGNAL* GetSignal(int nPage, int nColumn, int nRow) const;   // null: the cell is empty
    bool RemoveSignal(int nPage, int nColumn, int nRow);
    bool RemoveTarget(const CRMRecord* pTarget);   // from all pages, before its record goes; false: it had no signal
    bool HasTarget(const CRMRecord* pTarget) const;
    const CTimelinePage* GetPage(int nPage) const;
    void Clear() { m_Pages.clear(); }

    void Save(CTwDataStream& stream, const GetName& getName) const;
    /// Pages of an old movie have more columns until they are rescaled. false: damaged, and nothing changes.
    bool Load(CTwDataStream& stream, const FindTarget& findTarget, int nColumns = CTimelinePage::COLUMNS);
    /// After a change of the frame rate; calls onLoss with the number of each page, from 1, that lost signals.
    void RescaleAll(int nNumerator, int nDenominator, const std::function<void(int nPage)>& onLoss);

private:
    std::map<int, CTimelinePage> m_Pages;
};
