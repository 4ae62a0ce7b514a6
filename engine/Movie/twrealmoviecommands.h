#pragma once

/// What `CTwRealMovie::ExecuteCommand` does for editors. Its first value is a RM_COMMAND_PARAM unless said otherwise.
enum RM_COMMAND
{
    // Give the new record's name.
    RM_CMD_NEW_OBJECT = 1,
    RM_CMD_NEW_ACT,
    RM_CMD_NEW_LIP,
    RM_CMD_NEW_FACE,
    RM_CMD_NEW_BONE,
    RM_CMD_NEW_WAVE,
    RM_CMD_NEW_CAMERA,
    RM_CMD_NEW_EFFECT,
    RM_CMD_NOTHING,

    RM_CMD_DELETE_OBJECT = 10,
    RM_CMD_DELETE_ACT,
    RM_CMD_DELETE_LIP,
    RM_CMD_DELETE_FACE,
    RM_CMD_DELETE_BONE,
    RM_CMD_DELETE_WAVE,
    RM_CMD_DELETE_CAMERA,
    RM_CMD_DELETE_CAMERA_KEY,
    RM_CMD_DELETE_EFFECT,

    // Read a property.
    RM_CMD_GET_OBJECT = 19,
    RM_CMD_GET_ACT,
    RM_CMD_GET_LIP,
    RM_CMD_GET_FACE,
    RM_CMD_GET_BONE,
    RM_CMD_GET_WAVE,
    RM_CMD_GET_CAMERA,
    RM_CMD_GET_EFFECT,

    RM_CMD_FIND_OBJECT = 27,
    RM_CMD_FIND_ACT,
    RM_CMD_FIND_LIP,
    RM_CMD_FIND_FACE,
    RM_CMD_FIND_BONE,
    RM_CMD_FIND_WAVE,
    RM_CMD_FIND_CAMERA,
    RM_CMD_FIND_EFFECT,

    // Write a property.
    RM_CMD_SET_OBJECT = 35,
    RM_CMD_SET_ACT,
    RM_CMD_SET_LIP,
    RM_CMD_SET_FACE,
    RM_CMD_SET_BONE,
    RM_CMD_SET_WAVE,
    RM_CMD_SET_CAMERA,
    RM_CMD_SET_EFFECT,

    RM_CMD_FIND_BY_KIND = 53,   // first value: a RM_RECORD_KIND; tracks are named "track::object"
    RM_CMD_SET_START,           // property: the record's kind
    RM_CMD_GET_NAME,            // as above
    RM_CMD_BUILD_EVENTS,        // first value: the list of sounds
    RM_CMD_LIST,                // property: a RM_LIST
    RM_CMD_KEEP_CAMERAS,        // property 1: while the record is not null, playing leaves the camera to the program
};

/// What RM_CMD_LIST lists.
enum RM_LIST
{
    RM_LIST_OBJECTS = 107,
    RM_LIST_ACTS,
    RM_LIST_LIPS,
    RM_LIST_FACES,
    RM_LIST_BONES,
    RM_LIST_WAVES,
    RM_LIST_CAMERAS,
    RM_LIST_EFFECTS,
    RM_LIST_SET_MAP,   // lists nothing: takes over the map's file and path
    RM_LIST_NOTHING,
};

/// Properties of records, which the RM_CMD_GET and RM_CMD_SET commands name. Names in the plural are the first of several.
enum RM_PROPERTY
{
    RMT_RECORD = 0,   // reading: the record itself
    RMT_OBJECT_NAME = 0,
    RMT_SKIN = 1,
    RMT_ANI_FILE = 2,
    RMT_ANI_COUNT = 3,
    RMT_X = 4,   // of objects, cameras and effects
    RMT_Y = 5,
    RMT_Z = 6,
    RMT_YAW = 7,
    RMT_RELOAD = 8,   // recreates an object or camera from its files

    // The result holds the link slot.
    RMT_LINKED_OBJECT = 9,
    RMT_LINK = 10,
    RMT_LINK_AGAIN = 11,
    RMT_LINK_BONE = 12,
    RMT_UNLINK = 13,   // 1: forgets the object, 2: the bone

    RMT_ACT_NAME = 14,
    RMT_ANIMATION = 15,   // of acts and faces
    RMT_STARTTIME = 16,   // seconds; of a lip that is written, frames
    RMT_STARTFRAME = 17,
    RMT_TEXT_ID = 18,   // of lips and waves
    RMT_VOICE = 19,
    RMT_ACT_LOOPS = 20,
    RMT_ACT_BEGIN = 21,
    RMT_ACT_END = 22,
    RMT_CAMERA_FRAME = 23,
    RMT_CAMERA_KEY = 24,
    RMT_CAMERA_KEY_COUNT = 25,
    RMT_LIP_NAME = 26,
    RMT_LIP_FILE = 27,
    RMT_WAVNAME = 28,   // a wave's own, or that of a lip's wave
    RMT_FACE_NAME = 29,
    RMT_FACE_DURATION = 30,
    RMT_FACE_BLEND = 31,

    RMT_BONE_NAME = 32,
    RMT_BONE_VALUE = 33,
    RMT_BONES = 34,         // 4
    RMT_BONES_USED = 38,    // 4
    RMT_BONE_FLOATS = 42,   // 3
    RMT_BONE_FLOAT = 45,

    RMT_EFFECT_NAME = 46,
    RMT_CAMERA_NAME = 47,
    RMT_WAVE_FILE = 48,
    RMT_WAVE_VOLUME = 49,
    RMT_WAVE_LOOP = 50,
    RMT_WAVE_OBJECT = 51,

    RMT_CAMERA_FILE = 52,
    RMT_CAMERA_RELATIVE = 53,
    RMT_CAMERA_FOV = 54,
    RMT_KEY_X = 55,
    RMT_KEY_Y = 56,
    RMT_KEY_Z = 57,
    RMT_KEY_FOV = 58,
    RMT_KEY_DURATION = 59,
    RMT_KEY_SWAY = 60,
    RMT_KEY_ROLL = 61,
    RMT_KEY_MOVE = 62,

    RMT_EFFECT_TYPE = 63,   // a RM_EVENT_TYPE
    RMT_EFFECT_TARGET = 64,
    RMT_EFFECT_OBJECT = 65,
    RMT_EFFECT_DURATION = 66,   // frames
    RMT_EFFECT_VALUE = 67,
    RMT_EFFECT_SECOND_NAME = 68,
    RMT_EFFECT_PARAMS = 69,   // 3
    RMT_EFFECT_YAW = 72,
    RMT_EFFECT_ROLL = 73,
    RMT_EFFECT_PITCH = 74,
    RMT_EFFECT_FLOATS = 75,        // 4
    RMT_EFFECT_FIND_OBJECT = 79,   // 1: looks its object up by name; 0: forgets it
};
