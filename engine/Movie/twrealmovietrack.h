#pragma once
#include "twliptable.h"

class CRMObject;

/// A record of an object: what it does from a frame of the movie on.
struct CRMTrack : CRMRecord
{
    CRMObject* pObject = nullptr;

    void ConvertTo40Fps() { RMConvertFrame60To40(nStartFrame, fStartTime); }
    /// "track::object"
    std::string GetDisplayName() const;
};

// Every Load starts after the name.

/// Plays a part of one of the object's animations.
struct CRMAct : CRMTrack
{
    int nAnimation = 0;   // 0, the shapes of the mouth, never plays
    int nLoopCount = 1;
    int nReserved = 0;
    int nBeginFrame = 0;
    int nEndFrame = 0;   // 0: the whole animation

    int GetPlayFrames() const;   // no more than the animation has
    /// Returns 1 when it was past the animation's end.
    int ClampEndFrame();

    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream);
};

/// Moves the object's mouth by the sounds of a spoken line.
struct CRMLip : CRMTrack
{
    CRMName LipFile;
    CRMName WaveName;
    CRMName Folder;   // of the lip file
    int nTextId = -1;
    CTwRMKeyArray Keys;
    bool bStarted = false;

    bool HasFiles() const { return !LipFile.IsEmpty() && !WaveName.IsEmpty(); }
    /// Reads the lip file; 1, or 0 when there is none, and the mouth stays still.
    int LoadKeys();

    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream);
    void SaveEx(CTwDataStream* pStream) const;
    bool LoadEx(CTwDataStream* pStream);
};

/// Blends an expression in.
struct CRMFace : CRMTrack
{
    int nAnimation = 0;
    float fDuration = -1;   // seconds
    int nDurationFrames = -1;
    float fBlendFrames = 1;   // until the weight is highest
    // Only stored
    float fMaxWeight = 0;
    float fWeightStep = 0;
    float fWeight = 0;

    void SetBlendFrames(float fFrames);
    void UpdateBlendStep();
    float GetWeight(int nFrame) const;
    void ConvertTo40Fps();

    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream);
};

/// Names bones that "Use Bone" events turn.
struct CRMBone : CRMTrack
{
    static constexpr int BONE_COUNT = 4;

    // Kept for the movie's author.
    int nValue = -1;
    float fValues[3] = {};
    float fValue = -1;

    CRMName BoneNames[BONE_COUNT];
    int nUsed[BONE_COUNT] = {};

    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream);
};
