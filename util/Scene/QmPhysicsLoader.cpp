/*
 * Reads actors, joints, collision shapes and simulation shapes from description files and keeps
 * them in caches that count their users. A Get method that misses its cache runs the matching Load
 * method, which fetches tokens from the compiled form or the text and lets a Reader take them in
 * the file's order. The Reader remembers a failure, so a record is read in one go and checked once
 * before it is stored. Collision group rules go another way: they are parsed from the text at each
 * call and passed straight to the physics manager.
 */
#include "QmPhysicsLoader.h"

#include "Parser.h"
#include "TokenArray.h"
#include "twcross.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twphysicsmgr.h"
#include "wintext.h"
#include "wintime.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>

namespace {

/// Loaded descriptions of one kind, by file name.
template <class Data>
class Cache
{
public:
    // Compares file names without folder or letter case, so a\x.txt and b\X.txt share the data
    // loaded for the first of them; the extension does count. An entry that pfnLoad leaves empty
    // is kept like the others and isn't loaded again while it has users.
    Data* Get(const char* szName, void (*pfnLoad)(const char*, Data*))
    {
        const std::string name(szName);
        // Without a backslash, npos + 1 wraps to 0 and the whole name is kept.
        const std::string file = name.substr(name.rfind('\\') + 1);
        for (Entry& entry : m_Entries)
            if (_stricmp(entry.sFile.c_str(), file.c_str()) == 0) {
                ++entry.nUsers;
                return entry.pData.get();
            }
        m_Entries.push_back({std::make_unique<Data>(), file, 1});
        Data* pData = m_Entries.back().pData.get();
        pfnLoad(szName, pData);
        return pData;
    }

    // Searches by address; an unknown pointer changes nothing. The last release destroys the data,
    // so the pointer must not be used after it.
    void Release(const Data* pData)
    {
        const auto found = std::find_if(m_Entries.begin(), m_Entries.end(), [=](const Entry& e) { return e.pData.get() == pData; });
        if (found != m_Entries.end() && --found->nUsers <= 0)
            m_Entries.erase(found);
    }

    void Clear()
    {
        std::erase_if(m_Entries, [](const Entry& entry) { return entry.nUsers <= 0; });
    }

private:
    struct Entry
    {
        // Callers hold the address of the data, which stays the same when the vector grows or
        // erases another entry.
        std::unique_ptr<Data> pData;
        std::string sFile;
        int nUsers;
    };
    std::vector<Entry> m_Entries;
};

// One cache for each kind of data, so the same file name can stand in several of them without a
// clash.
Cache<PHYSICS_DATA_CONTAINER> s_PhysicsData;
Cache<std::vector<CollisionMeshInfo>> s_CollisionMeshInfo;
Cache<std::vector<SimulInfo>> s_SimulInfo;

constexpr char DAMAGED[] = "%s is damaged";

bool ParseText(const std::string& path, CTokenList& list)
{
    const size_t nFile = path.rfind('\\') + 1;
    CParser parser;
    parser.Initialize(true);
    parser.EnableBlockComments(true);
    if (!parser.ParseFile(path.substr(0, nFile).c_str(), path.substr(nFile).c_str(), list))
        return false;
    if (!parser.ProcessHeaders(list)) {
        TwTellFile(DAMAGED, path.c_str());
        return false;
    }
    parser.ProcessMacros(list);
    return true;
}

/// Takes the compiled form while it is as old as the text, else compiles the text anew.
bool LoadTokens(const char* szName, CTokenArray& tokens)
{
    std::string path = Kernel().GetFullName(szName);
    const size_t nExtension = path.rfind('.');
    // A point before the last backslash belongs to a folder: a.b\c becomes a.b\c.txt.
    if (nExtension != std::string::npos && nExtension > path.rfind('\\'))
        path.erase(nExtension);
    const std::string text = path + ".txt", binary = path + ".bin";

    const int nStamp = TwGetFileTimeStamp(text.c_str());   // -1, any binary will do, without a text
    if (GetFileStamp(binary.c_str()) != -1 && tokens.LoadBinary(binary.c_str(), nStamp))
        return true;
    if (nStamp == -1) {
        TwTellFile("%s File Not Found", text.c_str());
        return false;
    }
    CTokenList list;
    if (!ParseText(text, list))
        return false;
    tokens.Build(list);
    // The stamp was taken before parsing, so a text changed in the meantime no longer matches the
    // binary saved here.
    if (!tokens.IsEnd())   // an empty text is told of at each start
        tokens.SaveBinary(binary.c_str(), nStamp);
    return true;
}

/// Reads the values of a description one after the other. Once a value is missing or of another type, the reader has failed for
/// good.
class Reader
{
public:
    explicit Reader(CTokenArray& tokens) : m_Tokens(tokens) {}

    bool HasFailed() const { return m_bFailed; }
    bool TellFailure(const char* szName) const
    {
        if (m_bFailed)
            TwTellFile(DAMAGED, Kernel().GetFullName(szName));
        return m_bFailed;
    }
    bool IsEnd() const { return m_Tokens.IsEnd(); }

    std::string String() { return Take(CToken::STRING) ? Past(std::string(m_Tokens.GetString())) : ""; }
    int Integer() { return Take(CToken::INTEGER) ? Past(m_Tokens.GetInteger()) : 0; }
    float Real() { return Take(CToken::REAL) ? Past(m_Tokens.GetReal()) : 0; }

    D3DXVECTOR3 Vector()
    {
        // Declarators are evaluated from left to right, which keeps x, y and z in the file's
        // order; function arguments would have no fixed order.
        const float x = Real(), y = Real(), z = Real();
        return {x, y, z};
    }

    D3DXMATRIX Matrix()
    {
        D3DXMATRIX matrix;
        for (auto& row : matrix.m)
            for (float& fValue : row)
                fValue = Real();
        return matrix;
    }

    /// The place of a word in a list, in any letter case; a word outside the list is a failure.
    int Word(std::initializer_list<const char*> words)
    {
        // After an earlier failure the text is empty and matches none of the words in use, so the
        // result is -1 again.
        const std::string text = String();
        int n = 0;
        for (const char* szWord : words) {
            if (_stricmp(text.c_str(), szWord) == 0)
                return n;
            ++n;
        }
        m_bFailed = true;
        return -1;
    }

private:
    // Checks without moving. The flag is tested first, so after a failure the position stays and
    // the getters return 0 or an empty text; IsEnd is tested before GetToken.
    bool Take(CToken::Type type)
    {
        m_bFailed = m_bFailed || m_Tokens.IsEnd() || m_Tokens.GetToken().GetType() != type;
        return !m_bFailed;
    }

    template <class T>
    T Past(T value)
    {
        // The value was fetched before this call, so it still belongs to the token that is left
        // here.
        m_Tokens.Next();
        return value;
    }

    CTokenArray& m_Tokens;
    bool m_bFailed = false;
};

bool IsUnscaled(const D3DXVECTOR3& scale)
{
    constexpr float fTolerance = 0.0001f;
    // Walks x, y and z as three floats in a row. 1.00005 passes, 1.001 doesn't.
    return std::all_of(&scale.x, &scale.x + 3, [](float fLength) { return std::fabs(fLength - 1) <= fTolerance; });
}

ActorInfo ReadActor(Reader& reader, int nVersion, const char* szFile)
{
    ActorInfo actor;
    actor.sName = reader.String();
    actor.sLinkName = reader.String();
    actor.sGroupName = reader.String();
    actor.nTag = reader.Integer();
    actor.mLocal = reader.Matrix();
    // Scale is only reported and the actor is kept. After a failure the matrix holds zeros, which
    // would set off a false message.
    if (!reader.HasFailed() && !IsUnscaled(RemoveScale(actor.mLocal)))
        TwDebugPrint("Novodex 에러> %s : %s Actor에 스케일 성분 있음\n", szFile, actor.sName.c_str());

    // The place in the list is used as the shape, so the words must keep the order of the shape
    // constants. Below version 101 the file has no such word.
    actor.nShape = nVersion < 101 ? PHYSICS_BOX : reader.Word({"Sphere", "Capsule", "Box"});
    if (actor.nShape == PHYSICS_BOX)
        actor.vHalfExtents = reader.Vector();
    else
        actor.fRadius = reader.Real();
    if (actor.nShape == PHYSICS_CAPSULE)
        actor.fLength = std::fabs(reader.Real());
    // The sixteen stored numbers must be passed over, or the next record's word would be looked
    // for among them.
    reader.Matrix();   // always made anew
    // Gives the inverse a value even if the inversion writes none because mLocal has no inverse.
    D3DXMatrixIdentity(&actor.mInverseLocal);
    D3DXMatrixInverse(&actor.mInverseLocal, nullptr, &actor.mLocal);
    return actor;
}

JointInfo ReadJoint(Reader& reader, int nVersion)
{
    JointInfo joint;
    // "Hinge" gives PHYSICS_POINT_POINT + 1. An unknown word gives one less than
    // PHYSICS_POINT_POINT, but the failure makes the caller drop that joint.
    joint.nType = reader.Word({"Point_Point", "Hinge"}) + PHYSICS_POINT_POINT;
    reader.String();   // a name without use
    // Reading these five numbers from an older file would take the actor names for numbers and
    // fail the reader.
    if (joint.nType == PHYSICS_HINGE && nVersion >= 102) {
        joint.fLowLimit = reader.Real();
        joint.fHighLimit = reader.Real();
        joint.vAxis = reader.Vector();
    }
    joint.sActor1 = reader.String();
    joint.sActor2 = reader.String();
    joint.vAnchor = reader.Vector();
    joint.bBreakable = reader.Word({"false", "true"}) == 1;
    joint.fMaxForce = reader.Real();
    joint.fMaxTorque = reader.Real();
    return joint;
}

}

void QmPhysicsLoader::LoadPhysicsObjectInfo(const char* szName, PHYSICS_DATA_CONTAINER* pData)
{
    // Set before the file is tried, so the flag holds even when nothing can be read.
    pData->bHasBox = false;
    CTokenArray tokens;
    if (!LoadTokens(szName, tokens))
        return;
    Reader reader(tokens);
    // Decides which fields ReadActor and ReadJoint expect. An empty file already fails here and is
    // told of below.
    const int nVersion = reader.Integer();
    while (!reader.IsEnd() && !reader.HasFailed()) {
        enum
        {
            ACTOR,
            JOINT,
            BOX
        };
        // An unknown word fails the reader, matches no branch as -1 and so ends the loop.
        const int nRecord = reader.Word({"ActorInfo", "JointInfo", "BoundingBoxInfo"});
        if (nRecord == ACTOR) {
            ActorInfo actor = ReadActor(reader, nVersion, szName);
            // Drops a record that broke off half-way; those before it stay.
            if (!reader.HasFailed())
                pData->Actors.push_back(std::move(actor));
        } else if (nRecord == JOINT) {
            JointInfo joint = ReadJoint(reader, nVersion);
            if (!reader.HasFailed())
                pData->Joints.push_back(std::move(joint));
        } else if (nRecord == BOX) {
            pData->vBoxMin = reader.Vector();
            pData->vBoxMax = reader.Vector();
            pData->bHasBox = !reader.HasFailed();
        }
    }
    reader.TellFailure(szName);
}

void QmPhysicsLoader::LoadCollisionMeshInfo(const char* szName, std::vector<CollisionMeshInfo>* pData)
{
    CTokenArray tokens;
    if (!LoadTokens(szName, tokens))
        return;
    Reader reader(tokens);
    while (!reader.IsEnd()) {
        CollisionMeshInfo info;
        // Only a capsule has a height behind its radius. For a sphere, that read would swallow the
        // first number of the matrix.
        const bool bCapsule = reader.Word({"Sphere", "Capsule"}) == 1;
        info.sBoneName = reader.String();
        info.fRadius = reader.Real();
        info.fHeight = bCapsule ? reader.Real() : 0;
        info.mLocal = reader.Matrix();
        // Returning here is what ends the loop after a failure: a failed reader no longer moves,
        // so IsEnd would not become true.
        if (!TwAssert(!reader.TellFailure(szName), "Collision Mesh Format invalid"))
            return;
        pData->push_back(info);
    }
}

void QmPhysicsLoader::LoadSimulInfo(const char* szName, std::vector<SimulInfo>* pData)
{
    CTokenArray tokens;
    if (!LoadTokens(szName, tokens))
        return;
    Reader reader(tokens);
    while (!reader.IsEnd()) {
        SimulInfo info;
        info.sBoneName = reader.String();
        info.fRadius = reader.Real();
        // With no shape word in front, the height stands in each record, unlike in collision
        // meshes.
        info.fHeight = reader.Real();
        info.mLocal = reader.Matrix();
        if (!TwAssert(!reader.TellFailure(szName), "false"))
            return;
        pData->push_back(info);
    }
}

void QmPhysicsLoader::LoadPhysicsSetting(const char* szName)
{
    CTokenList list;
    const std::string path = Kernel().GetFullName(szName);
    if (!ParseText(path, list))
        return;
    CTokenArray tokens;
    tokens.Build(list);
    for (; !tokens.IsEnd(); tokens.Next()) {
        if (!tokens.GetToken().IsVariable()) {
            TwTellFile(DAMAGED, path.c_str());   // the records after it count all the same
            continue;
        }
        const std::string word = tokens.GetToken().GetVariable();
        // Number of values behind the word. Two steps from SELECT_JOINT end on its second value,
        // and the loop's own Next() goes on to the following record.
        const int nJointValues = word == "SELECT_JOINT" ? 2 : word == "SPHERICAL_JOINT_SETTING" ? 14 : 0;
        for (int i = 0; i < nJointValues; ++i)   // they change nothing
            tokens.Next();
        if (word != "COLLISION_GROUP")
            continue;
        // Evaluated from left to right: first group, second group, switch. The position ends on
        // the switch, which the loop then leaves.
        const CToken &group1 = tokens.Next(), &group2 = tokens.Next(), &enable = tokens.Next();
        if (!group1.IsString() || !group2.IsString() || enable.GetType() != CToken::BOOLEAN)
            TwTellFile(DAMAGED, path.c_str());
        else
            Kernel().GetPhysicsMgr()->SetGroupCollision(group1.GetString(), group2.GetString(), enable.GetBoolean());
    }
}

PHYSICS_DATA_CONTAINER* QmPhysicsLoader::GetPhysicsData(const char* szName) { return s_PhysicsData.Get(szName, LoadPhysicsObjectInfo); }
void QmPhysicsLoader::ReleasePhysicsData(const PHYSICS_DATA_CONTAINER* pData) { s_PhysicsData.Release(pData); }
void QmPhysicsLoader::ClearPhysicsData() { s_PhysicsData.Clear(); }

std::vector<CollisionMeshInfo>* QmPhysicsLoader::GetCollisionMeshInfo(const char* szName)
{
    return s_CollisionMeshInfo.Get(szName, LoadCollisionMeshInfo);
}
void QmPhysicsLoader::ReleaseCollisionMeshInfo(const std::vector<CollisionMeshInfo>* pData) { s_CollisionMeshInfo.Release(pData); }
void QmPhysicsLoader::ClearCollisionMeshInfo() { s_CollisionMeshInfo.Clear(); }

std::vector<SimulInfo>* QmPhysicsLoader::GetSimulInfo(const char* szName) { return s_SimulInfo.Get(szName, LoadSimulInfo); }
void QmPhysicsLoader::ReleaseSimulInfo(const std::vector<SimulInfo>* pData) { s_SimulInfo.Release(pData); }
void QmPhysicsLoader::ClearSimulInfo() { s_SimulInfo.Clear(); }

void QmPhysicsLoader::ClearAllCaches()
{
    ClearPhysicsData();
    ClearCollisionMeshInfo();
    ClearSimulInfo();
}
