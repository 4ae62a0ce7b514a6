#pragma once
#include "TimelinePageData.h"
#include <string>

/// What the user can select. Tracks are those of an object, keys those of a camera.
enum ENTITY_KIND
{
    ENTITY_ACT = 1,
    ENTITY_LIP = 2,
    ENTITY_FACE = 4,
    ENTITY_BONE = 8,
    ENTITY_SETTINGS = 10,
    ENTITY_OBJECT = 16,
    ENTITY_WAVE = 32,
    ENTITY_CAMERA = 64,
    ENTITY_EFFECT = 128,
    ENTITY_CAMERA_KEY = 144,
    ENTITY_AREA = 176,
    ENTITY_LIGHT = 192,
    ENTITY_POINT_LIGHT = 208,
    ENTITY_PACKAGE = 224
};

/// Names one thing of the movie or its map.
struct MovieEntity
{
    int nKind = ENTITY_SETTINGS;
    std::string strName = {};    // of a key: its camera's
    std::string strOwner = {};   // the object of a track
    int nKey = 0;

    bool IsTrack() const { return nKind == ENTITY_ACT || nKind == ENTITY_LIP || nKind == ENTITY_FACE || nKind == ENTITY_BONE; }
    bool operator==(const MovieEntity&) const = default;
};
/// "track::object"
inline std::string GetFullName(const MovieEntity& entity)
{
    return entity.IsTrack() ? entity.strName + "::" + entity.strOwner : entity.strName;
}

/// The movie's commands for one kind of record.
struct EntityCommands
{
    int nKind;
    int nSignal;   // on the timeline; 0: it has no place there
    int nCreate, nRemove, nSet;
    int nRename;   // property of nSet
};
constexpr EntityCommands ENTITY_COMMANDS[] = {
    {ENTITY_OBJECT, 0, 1, 10, 35, 0},
    {ENTITY_ACT, RM_KIND_ACT, 2, 11, 36, 14},
    {ENTITY_LIP, RM_KIND_LIP, 3, 12, 37, 26},
    {ENTITY_FACE, RM_KIND_FACE, 4, 13, 38, 29},
    {ENTITY_BONE, RM_KIND_BONE, 5, 14, 39, 32},
    {ENTITY_WAVE, RM_KIND_WAVE, 6, 15, 40, 28},
    {ENTITY_CAMERA, RM_KIND_CAMERA, 7, 16, 41, 47},
    {ENTITY_CAMERA_KEY, 0, 0, 0, 41, 0},
    {ENTITY_EFFECT, RM_KIND_EFFECT, 8, 18, 42, 46},
    {ENTITY_PACKAGE, RM_KIND_PACKAGE, 0, 0, 0, 0},
};
constexpr const EntityCommands* FindCommands(int nKind)   // null: the movie has no such records
{
    for (const EntityCommands& row : ENTITY_COMMANDS)
        if (row.nKind == nKind)
            return &row;
    return nullptr;
}
constexpr int GetSignalEntity(int nSignal)
{
    for (const EntityCommands& row : ENTITY_COMMANDS)
        if (row.nSignal == nSignal)
            return row.nKind;
    return ENTITY_SETTINGS;
}

/// Movie time: 40 frames a second.
constexpr int FRAMES_A_SECOND = 40;
constexpr float GetSeconds(int nFrame) { return float(nFrame) / FRAMES_A_SECOND; }
