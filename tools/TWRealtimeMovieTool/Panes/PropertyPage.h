/*
 * Describes what the property window shows as plain data, apart from the grid that draws it.
 * MakePropertyPage turns an entity into rows, and the window compares them with the rows it holds
 * to choose between a rebuilt grid and new values in the old one. An edit goes back to the
 * document as a row's id and text, so the ids tie both directions together. The tables at the end
 * hold texts for numbers, and FindName leads from a text back to its place.
 */
#pragma once
#include "MovieEntity.h"
#include "wintypes.h"
#include <vector>

class CTWRealtimeMovieToolDoc;

// ITEM_BOOL, ITEM_FLOAT, ITEM_NUMBER and ITEM_FILE each get a grid item class of their own.
// ITEM_TEXT and ITEM_COMBO share the plain one, to which the row adds its choices. ITEM_CATEGORY
// opens a group that takes the rows after it.
enum ITEM_KIND
{
    ITEM_CATEGORY,
    ITEM_BOOL,
    ITEM_FLOAT,
    ITEM_NUMBER,
    ITEM_TEXT,
    ITEM_FILE,
    ITEM_COMBO
};

/// Ids of property items. Where several follow one another, the first is named.
enum PROPERTY_ID : UINT
{
    PROPERTY_MAP_FILE = 101,
    PROPERTY_FOV = 105,
    // Counts on from the value above: 106 here, 111 at PROPERTY_FOG_FAR. A name put in between
    // shifts those after it, up to the next explicit value.
    PROPERTY_CAMERA_YAW,
    PROPERTY_CAMERA_PITCH,
    PROPERTY_CAMERA_ROLL,
    PROPERTY_UI_SCALE,
    PROPERTY_FOG_NEAR,
    PROPERTY_FOG_FAR,
    PROPERTY_TEXT_TABLE = 113,
    PROPERTY_WAVE_BANK,

    PROPERTY_OBJECT_NAME = 1002,
    PROPERTY_SKIN,
    PROPERTY_ANIMATION,
    PROPERTY_OBJECT_TYPE,
    // The next value leaves 1007, 1008 and 1009 to this one.
    PROPERTY_OBJECT_PLACE = 1007,
    PROPERTY_OBJECT_YAW = 1010,
    PROPERTY_LINKED_OBJECT = 1012,
    PROPERTY_LINK_BONE = 1022,
    PROPERTY_PART = 1033,
    PROPERTY_PART_USE = 1041,

    PROPERTY_ACT_NAME = 10002,
    PROPERTY_ACT_ANIMATION,
    PROPERTY_ACT_START,
    PROPERTY_ACT_REPEAT,
    PROPERTY_ACT_DURATION,
    PROPERTY_ACT_BEGIN,
    PROPERTY_ACT_END,

    PROPERTY_LIP_NAME = 11002,
    PROPERTY_LIP_FILE,
    PROPERTY_LIP_WAVE,
    PROPERTY_LIP_START,
    PROPERTY_LIP_TEXT,

    PROPERTY_FACE_NAME = 12002,
    PROPERTY_FACE_ANIMATION,
    PROPERTY_FACE_TIME,
    PROPERTY_FACE_USE_TIME,
    PROPERTY_FACE_BLEND,

    PROPERTY_BONE_NAME = 12501,
    PROPERTY_BONE = 12502,
    PROPERTY_BONE_USE = 12506,

    PROPERTY_WAVE_NAME = 13002,
    PROPERTY_WAVE_FILE,
    PROPERTY_WAVE_VOLUME,
    PROPERTY_WAVE_TIME,
    PROPERTY_WAVE_LIFE,
    PROPERTY_WAVE_LOOP,
    PROPERTY_WAVE_OBJECT,
    PROPERTY_WAVE_TEXT,
    PROPERTY_WAVE_VOICE,

    PROPERTY_CAMERA_NAME = 14002,
    PROPERTY_CAMERA_FILE,
    PROPERTY_CAMERA_TIME,
    PROPERTY_CAMERA_PLACE = 14006,
    PROPERTY_CAMERA_FOV = 14010,
    PROPERTY_CAMERA_LENGTH,
    PROPERTY_KEY_INDEX = 14013,
    PROPERTY_KEY_PLACE,
    PROPERTY_KEY_YAW = 14017,
    PROPERTY_KEY_ROLL,
    PROPERTY_KEY_PITCH,
    PROPERTY_KEY_FOV,
    PROPERTY_KEY_DURATION,
    PROPERTY_KEY_CUMULATIVE,
    PROPERTY_KEY_SWAY,
    PROPERTY_KEY_ROLL_TYPE,
    PROPERTY_KEY_MOVE,
    PROPERTY_KEY_TARGET,

    PROPERTY_EFFECT_NAME = 15002,
    PROPERTY_EFFECT_TYPE,
    PROPERTY_EFFECT_TARGET,
    PROPERTY_EFFECT_START,
    PROPERTY_EFFECT_USE_TIME,
    PROPERTY_EFFECT_PARAMS = 15008,
    PROPERTY_EFFECT_OBJECT = 15011,
    PROPERTY_EFFECT_STRING,
    PROPERTY_EFFECT_PLACE,
    PROPERTY_EFFECT_ANGLES = 15016,
    PROPERTY_EFFECT_FLOATS = 15019,

    PROPERTY_AREA_NAME = 16002,
    PROPERTY_AREA_VALUES = 16007,
    PROPERTY_LIGHT_NAME = 17001,
    PROPERTY_LIGHT_DIRECTION,

    PROPERTY_PACKAGE_NAME = 20001,
    PROPERTY_PACKAGE_TIME,
    PROPERTY_ITEM_USE = 20100,
    PROPERTY_ITEM_TYPE = 20200,
    PROPERTY_ITEM_NAME = 20300,
};

// The byte taken off is for the closing null.
constexpr int LONGEST_RECORD_NAME = sizeof(CRMName) - 1;   // bytes that most records hold

/// One line of the property window.
struct PropertyRow
{
    int nKind = ITEM_CATEGORY;
    UINT nID = 0;
    std::string strCaption;
    // Written as the grid item gives it back, since Refresh compares the two texts and sets the
    // item anew when they differ.
    std::string strValue;
    std::vector<std::string> choices;   // of combos
    UINT nFlags = 0;                    // ITEM_HAS_; 0: as the kind has them
    bool bReadOnly = false;
    int nLongest = 0;                    // bytes that the movie holds of a text; 0: any
    const char* szExtension = nullptr;   // of files
    std::string strDescription;

    /// Whether both are the same but for their values.
    bool IsSameItem(const PropertyRow& other) const
    {
        // Values and descriptions may differ because Refresh writes them into the items already
        // there. nLongest and szExtension are not compared either, so they must follow from the
        // fields that are.
        return nKind == other.nKind && nID == other.nID && strCaption == other.strCaption && choices == other.choices &&
               nFlags == other.nFlags && bReadOnly == other.bReadOnly;
    }
};

/// What the property window shows of the entity, with its present values.
std::vector<PropertyRow> MakePropertyPage(const CTWRealtimeMovieToolDoc& doc, const MovieEntity& entity);

constexpr const char* MOVE_TYPES[] = {"0) 등속도", "1) 가속도", "2) 감속도"};
constexpr const char* OBJECT_TYPES[] = {"none", "Player 1", "Player 2", "P1 Weapon", "P2 Weapon"};
/// The first stands for -1.
constexpr const char* SOUND_CATEGORIES[] = {"NONE",     "MOVE",   "ATTACK", "ORB",  "SWING", "CROWD AMBIENCE", "ALWAYS BACK", "FOOT",
                                            "LAND",     "DOWN",   "RUN",    "WALK", "HIT",   "IMPACT",         "DAMAGE",      "VOICE",
                                            "AMBIENCE", "OBJECT", "SYSTEM", "BGM"};

/// The text's place among the names; an unknown one counts as the first.
template <size_t N>
int FindName(const char* const (&pNames)[N], const std::string& text)
{
    for (size_t i = 0; i < N; ++i)
        if (text == pNames[i])
            return int(i);
    // In SOUND_CATEGORIES the place is one above the number: NONE at 0 is -1, MOVE at 1 is 0.
    return 0;
}
