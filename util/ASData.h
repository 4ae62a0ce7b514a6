#pragma once

#include "d3dx9math.h"

#include <string>
#include <vector>

class CTwDataStream;

// ASData::PartList
enum PART_SELECTION
{
    PART_WORN = 1,        // always there; the lists of a group share one random choice
    PART_BY_SIGNAL = 2,   // shown and hidden by signals of animations; with a choice of its own
    PART_BY_SIGNAL_2 = 3
};
enum PART_KIND
{
    PART_RIGID,
    PART_CLOTH,
    PART_COLLISION_MESH,
    PART_RAGDOLL
};
constexpr int PARTS_SHOWN = 1;   // the group of those by signal that are shown from the start

/// The animations and exchangeable parts of a unit type.
class ASData
{
public:
    struct Animation
    {
        int nType;    // 0 to 22
        int nIndex;   // within the type
        int nNext;    // number of the animation that follows plus 1; 0: none
        int nBlendFrames;
        int nForwardStep;   // distance forward for each frame step
        int nValue7;
        int nAttr;   // 0, 256, 512 or 1024
    };
    struct PartList
    {
        std::string boneName;
        std::vector<std::string> partNames;
        int nSelection;   // PART_SELECTION; any other: not used
        int nGroup;       // 0 to 20
        int nKind;        // PART_KIND
    };

    bool Load(const char* szPath);   // false: missing or damaged; the data stays as it was
    bool Save(const char* szPath) const;
    void Write(CTwDataStream& stream) const;

    // nAni is the animation's number.
    int GetAniAttr(int nAni) const { return GetAni(nAni).nAttr; }
    int GetAniType(int nAni) const { return GetAni(nAni).nType; }
    int GetAniIndex(int nAni) const { return GetAni(nAni).nIndex; }
    int GetAniBlendFrame(int nAni) const { return GetAni(nAni).nBlendFrames; }
    int GetNextAni(int nAni) const { return GetAni(nAni).nNext; }
    int GetForwardStep(int nAni) const { return GetAni(nAni).nForwardStep; }

    /// The nearest animation of that type; -1: it has none.
    int FindAni(int nType, int nIndex, int nAttr) const;
    int GetAniCount(int nAttr, int nType) const;

    int m_nInfoWord = 0;
    std::vector<Animation> m_AniList;
    std::vector<PartList> m_PartLists;

private:
    const Animation& GetAni(int nAni) const;
};

/// Something that a unit does at a frame of an animation. The meaning of selector and parameters depends on the type.
struct ASSignal
{
    static constexpr int MAX_PARAMS = 31;

    int GetInt(int n) const { return int(m_Param[n]); }
    float GetFloat(int n) const;

    int m_nFrame = 0;
    int m_nType = 0;
    int m_nSelector = 0;   // 0 to 7
    int m_NumParam = 0;
    DWORD m_Param[MAX_PARAMS] = {};   // whole or real numbers
};

struct ASSignalList
{
    std::vector<ASSignal> m_pSignal;
};

/// The signals of each animation of a unit type, and the matrices that they refer to.
class ASSignalData
{
public:
    bool Load(const char* szPath);   // always true; a missing or damaged file gives no signals
    bool Save(const char* szPath) const;
    void Write(CTwDataStream& stream) const;

    const ASSignalList& GetSignals(int nAni) const;   // empty for an unknown animation

    std::vector<ASSignalList> m_SignalLists;   // one for each animation
    std::vector<D3DXMATRIX> m_Matrices;
};

// Both kinds are loaded once for all users and freed by the last release. szPath is a full path, in any letter case.
ASSignalData* AcquireSignalData(const char* szPath);
ASData* AcquireUnitInfo(const char* szPath);   // null: missing or damaged
void ReleaseSignalData(const ASSignalData* pData);
void ReleaseUnitInfo(const ASData* pData);
