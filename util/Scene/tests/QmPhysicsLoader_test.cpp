/*
 * Writes small physics files, loads them through QmPhysicsLoader and checks the records that come
 * back, the sharing of loaded data, the compiled form kept beside the text, and damaged input. The
 * last test goes further and lets boxes fall in the simulation to see which groups collide. Each
 * test sets up an EngineScene before it writes or loads anything, and data taken with a Get call
 * goes back through the matching Release call.
 */
#include "QmPhysicsLoader.h"

#include "../../../engine/Streams/tests/damagedfile.h"
#include "../../../engine/tests/enginescene.cpp"
#include "twphysicsactor.h"
#include "twphysicsmgr.h"

#include <gtest/gtest.h>

namespace {

void Write(const char* szFile, const std::string& text)
{
    // The stream is a temporary, destroyed at the end of this statement, so it is gone before the
    // test loads the file.
    CTwFileStream(szFile, CTwFileStream::WRITE).Write(text.data(), DWORD(text.size()), 0);
}

// The blanks at both ends let the matrix be joined to the fields around it without running two of
// them together.
const std::string IDENTITY = " 1.0 0.0 0.0 0.0 0.0 1.0 0.0 0.0 0.0 0.0 1.0 0.0 0.0 0.0 0.0 1.0 ";
const std::string MOVED = " 2.0 0.0 0.0 0.0 0.0 2.0 0.0 0.0 0.0 0.0 2.0 0.0 5.0 6.0 7.0 1.0 ";   // and twice as large

}

TEST(PhysicsLoader, ReadsActorsAndJointsOfEachVersion)
{
    EngineScene scene;
    // In version 100 the number 3 alone tells the shape, and the half extents follow the first
    // matrix directly; version 102 puts a shape name such as "capsule" before the sizes.
    Write("old.txt", "100\n\"ActorInfo\" \"Crate\" \"\" \"\" 3" + MOVED + "1.0 2.0 3.0" + IDENTITY);
    // The last actor breaks off inside its matrix and must not be counted, which is why one actor
    // is expected below. The capsule's length of -30 has to arrive as 30.
    Write("new.txt", "102 /* the cape */\n"
                     "\"ActorInfo\" \"Root\" \"Bip01 Neck\" \"Cloth\" 0" +
                         IDENTITY + "\"capsule\" 4.0 -30.0" + IDENTITY +
                         "\"JointInfo\" \"Hinge\" \"\" -30.0 60.0 1.0 0.0 0.0 \"Root\" \"Tip\" 1.0 2.0 3.0 \"true\" 50.0 60.0\n"
                         "\"JointInfo\" \"Point_Point\" \"\" \"Root\" \"Tip\" 1.0 2.0 3.0 \"false\" 0.0 0.0\n"
                         "\"BoundingBoxInfo\" -1.0 -2.0 -3.0 1.0 2.0 3.0\n"
                         "\"ActorInfo\" \"Cut off\" \"\" \"\" 0 1.0 0.0");
    PHYSICS_DATA_CONTAINER data;
    QmPhysicsLoader::LoadPhysicsObjectInfo("old.txt", &data);
    ASSERT_EQ(data.Actors.size(), 1u);
    EXPECT_EQ(data.Actors[0].nShape, PHYSICS_BOX);
    EXPECT_EQ(data.Actors[0].vHalfExtents, D3DXVECTOR3(1, 2, 3));
    EXPECT_EQ(data.Actors[0].mLocal._11, 1);   // without its scale
    // The inverse must be built after the scale is taken out: with the 2 left in, this would be -6
    // / 2 = -3.
    EXPECT_EQ(data.Actors[0].mInverseLocal._42, -6);

    data = {};
    // The name may come without its extension; the first load gave it in full.
    QmPhysicsLoader::LoadPhysicsObjectInfo("new", &data);
    ASSERT_EQ(data.Actors.size(), 1u);
    ASSERT_EQ(data.Joints.size(), 2u);
    EXPECT_EQ(data.Actors[0].sLinkName, "Bip01 Neck");
    EXPECT_EQ(data.Actors[0].fLength, 30);
    EXPECT_EQ(data.Joints[0].fHighLimit, 60);
    EXPECT_TRUE(data.Joints[0].bBreakable);
    EXPECT_EQ(data.Joints[1].nType, PHYSICS_POINT_POINT);
    EXPECT_EQ(data.Joints[1].vAnchor, D3DXVECTOR3(1, 2, 3));
    EXPECT_TRUE(data.bHasBox);
}

TEST(PhysicsLoader, SharesByFileNameAndKeepsTheCompiledForm)
{
    EngineScene scene;
    Write("Cape.txt", "\"Bip01\" 5.0 6.0" + IDENTITY);
    std::vector<SimulInfo>* pFirst = QmPhysicsLoader::GetSimulInfo("Cape.txt");
    ASSERT_EQ(pFirst->size(), 1u);
    // Neither folder nor case counts, so this second request yields the same pointer and adds a
    // second user.
    EXPECT_EQ(QmPhysicsLoader::GetSimulInfo("Elsewhere\\cape.TXT"), pFirst);
    QmPhysicsLoader::ReleaseSimulInfo(pFirst);
    QmPhysicsLoader::ClearAllCaches();
    // One of the two users has released the data, so it must outlive the clearing of the caches
    // for the other one.
    EXPECT_EQ((*pFirst)[0].fHeight, 6);
    QmPhysicsLoader::ReleaseSimulInfo(pFirst);
    // Only the address is passed here; the data behind it may be gone, so the loader has to look
    // the pointer up before it touches it.
    QmPhysicsLoader::ReleaseSimulInfo(pFirst);   // no longer known

    Write("Cape.txt", "\"Bip01\" 5.0 7.0" + IDENTITY);   // right after it was compiled
    pFirst = QmPhysicsLoader::GetSimulInfo("Cape.txt");
    // Text and compiled form can be almost equally old, yet the new height 7 must win over the
    // compiled 6.
    EXPECT_EQ((*pFirst)[0].fHeight, 7);
    QmPhysicsLoader::ReleaseSimulInfo(pFirst);

    // With the text gone, the compiled form alone has to answer.
    DeleteFileA("Cape.txt");
    pFirst = QmPhysicsLoader::GetSimulInfo("Cape.txt");
    EXPECT_EQ(pFirst->size(), 1u);
    QmPhysicsLoader::ReleaseSimulInfo(pFirst);

    std::vector<CollisionMeshInfo>* pMissing = QmPhysicsLoader::GetCollisionMeshInfo("nowhere.txt");
    // A file that can't be found gives an empty container, not null, and it is released like any
    // other.
    EXPECT_TRUE(pMissing->empty());
    QmPhysicsLoader::ReleaseCollisionMeshInfo(pMissing);
}

TEST(PhysicsLoader, DamageStaysWithinTheFile)
{
    EngineScene scene;
    Write("crate.txt", "102 \"ActorInfo\" \"Crate\" \"\" \"\" 3" + MOVED + "\"Box\" 1.0 2.0 3.0" + IDENTITY +
                           "\"JointInfo\" \"Point_Point\" \"\" \"Crate\" \"Lid\" 1.0 2.0 3.0 \"false\" 0.0 0.0");
    PHYSICS_DATA_CONTAINER good;
    // Loaded for its side effect: this leaves crate.bin, whose bytes are damaged below.
    QmPhysicsLoader::LoadPhysicsObjectInfo("crate", &good);
    DeleteFileA("crate.txt");   // the compiled form stays
    CTwFileStream file("crate.bin");
    std::vector<BYTE> bytes(file.GetSize());
    file.Read(bytes.data(), DWORD(bytes.size()), 0);
    file.Close();
    ReadDamaged(bytes, 200, [](CTwDataStream* pStream) {
        std::vector<BYTE> damaged(pStream->GetSize());
        pStream->Read(damaged.data(), DWORD(damaged.size()), 0);
        // No damaged.txt stands beside it, so the loader has nothing but these bytes to go by.
        CTwFileStream("damaged.bin", CTwFileStream::WRITE).Write(damaged.data(), DWORD(damaged.size()), 0);
        PHYSICS_DATA_CONTAINER data;
        QmPhysicsLoader::LoadPhysicsObjectInfo("damaged", &data);
        // The intact file holds one actor, so damage may lose it but must not make up more.
        EXPECT_LE(data.Actors.size(), 1u);
    });
}

TEST(PhysicsLoader, SettingsConsistOfRecords)
{
    const EngineScene scene;
    const struct
    {
        const char* szText;
        bool bDamaged;
    } cases[] = {{"stray SPHERICAL_JOINT_SETTING 0 1 -1.0 1.0 1 2.0 1 3.0 4.0 1 5.0 6.0 1 7.0 SELECT_JOINT \"x\" 1", false},
                 {"SKINS 2 \"Raider1\" \"Raider2\"", true}};
    for (const auto& c : cases) {
        TwResetAsserts();
        Write("PhysicsSetting.txt", c.szText);
        QmPhysicsLoader::LoadPhysicsSetting("PhysicsSetting.txt");
        EXPECT_EQ(TwHasToldFiles("physicssetting.txt"), c.bDamaged) << c.szText;
    }
}

TEST(PhysicsLoader, SettingsOpenAndCloseGroupPairs)
{
    EngineScene scene;
    // The pair flagged 1 is expected to stay closed below, while the one flagged true opens: the
    // flag has to be the word.
    Write("PhysicsSetting.txt", "stray 3 SELECT_JOINT \"x\" 1\nCOLLISION_GROUP \"Ragdoll\" \"Cloth\" 1\n"
                                "COLLISION_GROUP \"Ragdoll\" \"Crate\" true\n"
                                "COLLISION_GROUP \"Crate\" \"DEFAULT\" false\n");
    QmPhysicsLoader::LoadPhysicsSetting("PhysicsSetting.txt");
    // The lower box is held at height 0 and the upper one starts at 110. If they collide, it comes
    // to rest near 100; if not, two seconds of falling take it far below 90.
    const auto landsOn = [&](const char* szLower, const char* szUpper) {
        D3DXMATRIX low, high;
        D3DXMatrixTranslation(&low, 0, 0, 0);
        D3DXMatrixTranslation(&high, 0, 110, 0);
        const std::unique_ptr<CTwPhysicsActorBase> pLower(CreateRagdollBoxActor(50, 50, 50, low));
        const std::unique_ptr<CTwPhysicsActorBase> pUpper(CreateRagdollBoxActor(50, 50, 50, high));
        pLower->SetKinematic(true);
        pLower->SetGroup(szLower);
        pUpper->SetGroup(szUpper);
        for (int i = 0; i < 120; ++i) {
            scene.Kernel().SimulatePhysics(1 / 60.0f);
            // The results of a step are fetched before the next one starts.
            scene.Kernel().GetPhysicsMgr()->FetchResults();
        }
        D3DXVECTOR3 position;
        return pUpper->GetGlobalPosition(position).y > 90;
    };
    // The file names this pair the other way round; the order of the two groups must not matter.
    EXPECT_TRUE(landsOn("Crate", "Ragdoll"));
    EXPECT_FALSE(landsOn("Crate", "DEFAULT"));
    EXPECT_FALSE(landsOn("Ragdoll", "Cloth"));
    // The file doesn't mention this pair, so it collides as usual.
    EXPECT_TRUE(landsOn("Ragdoll", "DEFAULT"));
}
