#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "ASData.h"
#include "output.h"
#include "pose.h"

class Script;

/// One animation: key poses with smooth ways between them, and the signals that it gives.
class Motion
{
public:
    /// Reads what follows the word "motion".
    Motion(Script& script, const Skeleton& skeleton, const std::map<std::string, PoseValues>& poses);

    Pose GetPose(float fFrame) const;

    int nType, nIndex, nAttribute;
    int nFrames = 1;
    int nNext[3] = {-1, 0, 0};       // type, index and attribute of what follows, of a loop itself; -1: nothing
    int nStep = 0;                   // forward, per frame
    std::vector<ASSignal> Signals;   // of those that strike, the matrix is still missing

private:
    template <class Value>
    using Curve = std::map<int, Value>;   // by frame

    void ReadKey(Script& script, const std::map<std::string, PoseValues>& poses);
    bool ReadSignal(Script& script);

    const Skeleton* m_pSkeleton;
    bool m_bLoop = false;
    std::map<std::string, Curve<D3DXVECTOR3>> m_Turns;
    Curve<D3DXVECTOR3> m_Moves;
    std::map<std::string, Curve<FootPlace>> m_Feet;
};

/// Reads a pose: bones with their turns, "move" and "foot". Stops at the first other word.
void ReadPose(Script& script, const Skeleton& skeleton, const std::map<std::string, PoseValues>& poses, PoseValues& values);

/// The animations of a creature, in the order of their file.
class MotionSet
{
public:
    MotionSet(const std::filesystem::path& path, const std::filesystem::path& source);

    void Write(Output& output) const;
    const std::string& GetFile() const { return m_File; }
    const std::vector<Motion>& GetMotions() const { return m_Motions; }
    const Skeleton& GetSkeleton() const { return *m_pSkeleton; }

private:
    std::string m_File;   // "char/Soldier/Soldier.ta"
    const Skeleton* m_pSkeleton = nullptr;
    std::vector<Motion> m_Motions;
};
