#pragma once
#include "TimelinePageData.h"
#include "twrealmoviecommands.h"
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
    {ENTITY_OBJECT, 0, RM_CMD_NEW_OBJECT, RM_CMD_DELETE_OBJECT, RM_CMD_SET_OBJECT, RMT_OBJECT_NAME},
    {ENTITY_ACT, RM_KIND_ACT, RM_CMD_NEW_ACT, RM_CMD_DELETE_ACT, RM_CMD_SET_ACT, RMT_ACT_NAME},
    {ENTITY_LIP, RM_KIND_LIP, RM_CMD_NEW_LIP, RM_CMD_DELETE_LIP, RM_CMD_SET_LIP, RMT_LIP_NAME},
    {ENTITY_FACE, RM_KIND_FACE, RM_CMD_NEW_FACE, RM_CMD_DELETE_FACE, RM_CMD_SET_FACE, RMT_FACE_NAME},
    {ENTITY_BONE, RM_KIND_BONE, RM_CMD_NEW_BONE, RM_CMD_DELETE_BONE, RM_CMD_SET_BONE, RMT_BONE_NAME},
    {ENTITY_WAVE, RM_KIND_WAVE, RM_CMD_NEW_WAVE, RM_CMD_DELETE_WAVE, RM_CMD_SET_WAVE, RMT_WAVNAME},
    {ENTITY_CAMERA, RM_KIND_CAMERA, RM_CMD_NEW_CAMERA, RM_CMD_DELETE_CAMERA, RM_CMD_SET_CAMERA, RMT_CAMERA_NAME},
    {ENTITY_CAMERA_KEY, 0, 0, 0, RM_CMD_SET_CAMERA, 0},
    {ENTITY_EFFECT, RM_KIND_EFFECT, RM_CMD_NEW_EFFECT, RM_CMD_DELETE_EFFECT, RM_CMD_SET_EFFECT, RMT_EFFECT_NAME},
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

/// For the movie's commands about the entity, which must outlive it.
inline RM_COMMAND_PARAM MakeParam(const MovieEntity& entity, int nProperty)
{
    RM_COMMAND_PARAM param{};
    param.nProperty = nProperty;
    param.szName = entity.IsTrack() ? entity.strOwner.c_str() : entity.strName.c_str();
    param.szName2 = entity.IsTrack() ? entity.strName.c_str() : nullptr;
    param.nValue = entity.nKey;
    return param;
}
RM_COMMAND_PARAM MakeParam(MovieEntity&&, int) = delete;

constexpr int FRAMES_PER_SECOND = int(RM_FRAME_RATE);
constexpr float GetSeconds(int nFrame) { return float(nFrame) / FRAMES_PER_SECOND; }
