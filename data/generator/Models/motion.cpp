#include "motion.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "ASSignals.h"
#include "maker.h"
#include "script.h"
#include "twani.h"

namespace {

constexpr int KEY_STEP = 2;   // frames between two keys

/// What a creature does at a frame of an animation: the word, its number in the signal file, and its parameters. A window
/// gives the frames that it lasts as the first one.
struct SignalKind
{
    const char* szWord;
    int nType;
    bool bWindow;
    std::vector<int> Defaults;
    std::vector<std::pair<const char*, int>> Names;   // of parameters that sources set
};
const SignalKind SIGNAL_KINDS[] = {
    {"blow",
     SIGNAL_WEAPON_HIT,
     true,
     {0, 0, 6, 0, 0, 2, 10, 0, 120, 0, 0, 10, 0},
     {{"damage", HIT_DAMAGE},
      {"reaction", HIT_REACTION},
      {"index", HIT_REACTION_INDEX},
      {"lift", HIT_LIFT},
      {"push", HIT_PUSH},
      {"spark", HIT_SPARK},
      {"grab", HIT_NOTIFIES}}},
    {"area",
     SIGNAL_AREA_HIT,
     false,
     {0, 0, 6, 0, 0, 2, 10, 0, 120, 0, 0, 260, 0, 150, 0, 0, 0},
     {{"damage", HIT_DAMAGE},
      {"reaction", HIT_REACTION},
      {"lift", HIT_LIFT},
      {"push", HIT_PUSH},
      {"spark", HIT_SPARK},
      {"radius", HIT_RADIUS},
      {"low", HIT_LOW},
      {"high", HIT_HIGH}}},
    {"trail", SIGNAL_TRAIL, true, {0, 255, 220, 160, 20, 0, 10}, {}},
    {"shake", SIGNAL_SHAKE, false, {12, 1, 1, 30}, {}},
    {"shove", SIGNAL_PUSH_PROPS, false, {150, 1, 5, 2, 0, 0}, {{"speed", PUSH_SPEED}}},   // of props
    {"link", SIGNAL_LINK, true, {0, 0, 0, 0, 0, 0}, {{"button", LINK_BUTTON}, {"type", LINK_TYPE}, {"index", LINK_INDEX}}},
    {"step", SIGNAL_PARTICLE, false, {20, 0, 0, 0, 0, 100, 0, 0}, {}},
    {"shot", SIGNAL_MISSILE, false, {1, 0, 130, 40}, {}},
    {"jump", SIGNAL_JUMP, false, {0, 28, 0, 1}, {}},
    {"throw", SIGNAL_THROW, false, {0}, {}},
    {"ability", SIGNAL_ABILITY, false, {0}, {}},
};

template <class Vector>
auto Values(Vector& v) -> decltype(&v.x)
{
    return &v.x;
}

template <class Foot>
auto Values(Foot& foot) -> decltype(&foot.fPlace[0])
{
    return foot.fPlace;
}

/// A smooth way through the keys, at rest at both ends.
template <class Value>
Value Sample(const std::map<int, Value>& curve, float fFrame)
{
    const auto next = curve.upper_bound(int(std::floor(fFrame)));
    if (next == curve.begin())
        return next->second;
    if (next == curve.end())
        return std::prev(next)->second;
    const auto from = std::prev(next);
    const auto before = from == curve.begin() ? from : std::prev(from), after = std::next(next) == curve.end() ? next : std::next(next);
    const float fSpan = float(next->first - from->first), t = (fFrame - float(from->first)) / fSpan, t2 = t * t, t3 = t2 * t;
    // The slope at a key is that between its neighbours.
    const auto slope = [=](auto key, auto first, auto last, int i) {
        return first == key || last == key
                   ? 0
                   : (Values(last->second)[i] - Values(first->second)[i]) / float(last->first - first->first) * fSpan;
    };
    Value out;
    for (size_t i = 0; i < sizeof(Value) / sizeof(float); ++i) {
        const float a = Values(from->second)[i], b = Values(next->second)[i];
        const float fStart = slope(from, before, next, int(i)), fEnd = slope(next, from, after, int(i));
        Values(out)[i] = (2 * t3 - 3 * t2 + 1) * a + (t3 - 2 * t2 + t) * fStart + (3 * t2 - 2 * t3) * b + (t3 - t2) * fEnd;
    }
    return out;
}

/// Lets the keys go on before the start and behind the end.
template <class Value>
void Repeat(std::map<int, Value>& curve, int nLength)
{
    const std::map<int, Value> once = curve;
    for (const auto& [frame, value] : once)
        for (const int nShift : {-nLength, nLength})
            curve.emplace(frame + nShift, value);
}

}

void ReadPose(Script& script, const Skeleton& skeleton, const std::map<std::string, PoseValues>& poses, PoseValues& values)
{
    for (;;) {
        if (script.Accept("pose")) {
            const std::string name = script.GetText();
            const auto pose = poses.find(name);
            if (pose == poses.end())
                script.Fail("no pose " + name);
            values = pose->second;
        } else if (script.Accept("move")) {
            values.Move = script.GetVector();
        } else if (script.Accept("foot")) {
            FootPlace& foot = values.Feet[script.GetWord()];
            for (int i = 0; i < 4; ++i)
                foot.fPlace[i] = i < 3 || script.IsNumber() ? script.GetNumber() : 0;
        } else if (script.IsText()) {
            std::string bone = script.GetText();
            if (skeleton.Find(bone) == -1)
                bone = "Bip01 " + bone;
            if (skeleton.Find(bone) == -1)
                script.Fail("no " + bone);
            values.Turns[bone] = script.GetVector();
        } else {
            return;
        }
    }
}

Motion::Motion(Script& script, const Skeleton& skeleton, const std::map<std::string, PoseValues>& poses) : m_pSkeleton(&skeleton)
{
    nType = script.GetInt();
    nIndex = script.GetInt();
    nAttribute = script.GetInt();
    while (!script.IsEnd()) {
        if (script.Accept("frames"))
            nFrames = script.GetInt();
        else if (script.Accept("next"))
            for (int& nValue : nNext)
                nValue = script.GetInt();
        else if (script.Accept("pace"))
            nStep = script.GetInt();
        else if (script.Accept("loop"))
            m_bLoop = true;
        else if (script.Accept("key"))
            ReadKey(script, poses);
        else if (!ReadSignal(script))
            break;
    }
    if (!m_bLoop)
        return;
    if (nNext[0] == -1) {
        nNext[0] = nType;
        nNext[1] = nIndex;
        nNext[2] = nAttribute;
    }
    for (auto& [bone, curve] : m_Turns)
        Repeat(curve, nFrames);
    for (auto& [side, curve] : m_Feet)
        Repeat(curve, nFrames);
    Repeat(m_Moves, nFrames);
}

void Motion::ReadKey(Script& script, const std::map<std::string, PoseValues>& poses)
{
    const int nFrame = script.GetInt();
    PoseValues values;
    ReadPose(script, *m_pSkeleton, poses, values);
    for (const auto& [bone, turn] : values.Turns)
        m_Turns[bone][nFrame] = turn;
    if (values.Move)
        m_Moves[nFrame] = *values.Move;
    for (const auto& [side, foot] : values.Feet)
        m_Feet[side][nFrame] = foot;
}

bool Motion::ReadSignal(Script& script)
{
    for (const SignalKind& kind : SIGNAL_KINDS) {
        if (!script.Accept(kind.szWord))
            continue;
        ASSignal signal;
        signal.m_nFrame = script.GetInt();
        signal.m_nType = kind.nType;
        signal.m_NumParam = int(kind.Defaults.size());
        std::copy(kind.Defaults.begin(), kind.Defaults.end(), signal.m_Param);
        if (kind.bWindow)
            signal.m_Param[SIGNAL_FRAMES] = script.GetInt() - signal.m_nFrame;
        for (size_t i = 0; i < kind.Names.size(); ++i)
            if (script.Accept(kind.Names[i].first)) {
                signal.m_Param[kind.Names[i].second] = script.GetInt();
                i = size_t(-1);   // in any order
            }
        if (kind.nType == SIGNAL_WEAPON_HIT || kind.nType == SIGNAL_AREA_HIT)
            signal.m_Param[HIT_PUSH] = -signal.m_Param[HIT_PUSH];   // stored as a speed towards who strikes
        if (kind.nType == SIGNAL_LINK) {                            // the same press leads on outside and within an orb burst
            ++signal.m_Param[LINK_BUTTON];
            Signals.push_back(signal);
            signal.m_nType = SIGNAL_BURST_LINK;
        }
        Signals.push_back(signal);
        return true;
    }
    return false;
}

Pose Motion::GetPose(float fFrame) const
{
    PoseValues values;
    for (const auto& [bone, curve] : m_Turns)
        values.Turns[bone] = Sample(curve, fFrame);
    if (!m_Moves.empty())
        values.Move = Sample(m_Moves, fFrame);
    for (const auto& [side, curve] : m_Feet)
        values.Feet[side] = Sample(curve, fFrame);
    return Pose(*m_pSkeleton, values);
}

MotionSet::MotionSet(const std::filesystem::path& path, const std::filesystem::path& source)
{
    Script script(path);
    std::map<std::string, PoseValues> poses;
    while (!script.IsEnd()) {
        if (script.Accept("file")) {
            m_File = script.GetText();
        } else if (script.Accept("skeleton")) {
            m_pSkeleton = &Skeleton::Get(source, script.GetText());
        } else if (script.Accept("define")) {
            const std::string name = script.GetText();
            PoseValues values;
            ReadPose(script, *m_pSkeleton, poses, values);
            poses[name] = values;
        } else if (script.Accept("take")) {
            // Animations of these types from another creature with the same bones.
            const MotionSet other(source / "motions" / (script.GetText() + ".motion"), source);
            while (script.IsNumber()) {
                const int nType = script.GetInt();
                std::copy_if(other.m_Motions.begin(), other.m_Motions.end(), std::back_inserter(m_Motions),
                             [=](const Motion& motion) { return motion.nType == nType; });
            }
        } else if (script.Accept("motion")) {
            m_Motions.emplace_back(script, *m_pSkeleton, poses);
        } else {
            script.Fail("motion is missing");
        }
    }
}

namespace {

D3DXQUATERNION Round(const D3DXQUATERNION& q)
{
    const auto round = [](float fValue) { return std::round(fValue * 32768) / 32768; };
    return {round(q.x), round(q.y), round(q.z), round(q.w)};
}

D3DXVECTOR3 Round(const D3DXVECTOR3& v)
{
    const auto round = [](float fValue) { return std::round(fValue * 128) / 128; };
    return {round(v.x), round(v.y), round(v.z)};
}

float GetError(const D3DXQUATERNION& a, const D3DXQUATERNION& b)
{
    const float fDot = std::fabs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w);
    return 2 * std::acos(std::min(fDot, 1.0f)) * 180 / 3.14159265f;
}

float GetError(const D3DXVECTOR3& a, const D3DXVECTOR3& b)
{
    const D3DXVECTOR3 way = a - b;
    return D3DXVec3Length(&way);
}

D3DXQUATERNION Between(const D3DXQUATERNION& a, const D3DXQUATERNION& b, float t)
{
    D3DXQUATERNION out;
    return *D3DXQuaternionSlerp(&out, &a, &b, t);
}

D3DXVECTOR3 Between(const D3DXVECTOR3& a, const D3DXVECTOR3& b, float t) { return a + (b - a) * t; }

/// The places of the keys that are needed: the others lie on the way between them.
template <class Value>
void Reduce(const std::vector<Value>& values, size_t nFirst, size_t nLast, std::vector<size_t>& kept)
{
    constexpr float fTolerance = 0.05f;
    size_t nWorst = nFirst;
    float fError = fTolerance;
    for (size_t i = nFirst + 1; i < nLast; ++i) {
        const float fOff = GetError(values[i], Between(values[nFirst], values[nLast], float(i - nFirst) / float(nLast - nFirst)));
        if (fOff > fError) {
            fError = fOff;
            nWorst = i;
        }
    }
    if (nWorst == nFirst) {
        kept.push_back(nFirst);
        return;
    }
    Reduce(values, nFirst, nWorst, kept);
    Reduce(values, nWorst, nLast, kept);
}

template <class Value, class Add>
void AddKeys(const std::vector<Value>& values, Add add)
{
    std::vector<size_t> kept;
    Reduce(values, 0, values.size() - 1, kept);
    kept.push_back(values.size() - 1);
    if (kept.size() == 2 && GetError(values.front(), values.back()) < 0.01f)
        kept.pop_back();
    for (const size_t i : kept)
        add(int(i) * KEY_STEP, values[i]);
}

}

void MotionSet::Write(Output& output) const
{
    std::unique_ptr<CTwBone> root = m_pSkeleton->MakeTree(int(m_Motions.size()));
    std::vector<int> frames;
    for (size_t nAni = 0; nAni < m_Motions.size(); ++nAni) {
        const Motion& motion = m_Motions[nAni];
        frames.push_back(motion.nFrames);
        std::vector<Pose> poses;
        for (int nFrame = 0; nFrame <= motion.nFrames; nFrame += KEY_STEP)
            poses.push_back(motion.GetPose(float(nFrame)));
        for (size_t nBone = 0; nBone < m_pSkeleton->GetBones().size(); ++nBone) {
            CTwBoneKeyTrack* pTrack = root->FindByName(m_pSkeleton->GetBones()[nBone].Name.c_str())->GetTrack(int(nAni));
            std::vector<D3DXQUATERNION> turns;
            std::vector<D3DXVECTOR3> places;
            for (const Pose& pose : poses) {
                turns.push_back(Round(pose.GetRotation(int(nBone))));
                places.push_back(Round(pose.GetRootPlace()));
            }
            AddKeys(turns, [=](int nFrame, const D3DXQUATERNION& q) { pTrack->AddRotationKey({nFrame, q}); });
            if (nBone == 0)
                AddKeys(places, [=](int nFrame, const D3DXVECTOR3& v) { pTrack->AddPositionKey({nFrame, v}); });
        }
    }
    CTwAni ani;
    ani.Build(std::move(root), frames, false);
    output.Put("data/" + m_File, [&](CTwDataStream* pStream) { return ani.Save(pStream); });
}

namespace {

void MakeMotions(const std::filesystem::path& source, Output& output)
{
    for (const auto& path : ListSources(source / "motions", ".motion"))
        MotionSet(path, source).Write(output);
}

const Maker MOTIONS("motions", MakeMotions);

}
