#pragma once
#include "MovieEntity.h"

class CTwDataStream;

/// The tool's way to the engine's movie, and what of it the tool shows.
class CTWRTMEngineBridge
{
public:
    static CTwRealMovie* GetMovie();   // null: none yet
    static intptr_t SendMovieCommand(int nCommand, RM_COMMAND_PARAM& param, intptr_t nValue = 0);
    static CRMRecord* FindRecord(int nKind, const std::string& fullName);   // RM_RECORD_KIND; null: none
    static CRMRecord* GetRecord(const MovieEntity& entity);                 // null also for what has no place on the timeline
    /// As FindRecord finds it; empty: such records have no names on the timeline.
    static std::string GetRecordName(const TIMELINE_SIGNAL& signal);
    static MovieEntity GetEntity(const TIMELINE_SIGNAL& signal);

    // Both replace the movie: pointers into the old one become invalid.
    void ResetMovie();
    void LoadMovie(CTwDataStream& stream);
    void Release();   // empties it

    bool m_bCameraView = false;   // the work camera follows the movie's
    bool m_bLight = true;
    bool m_bAxisLines = false;
    bool m_bPlayedEvent = false;   // names what starts

private:
    static void Prepare();
};
