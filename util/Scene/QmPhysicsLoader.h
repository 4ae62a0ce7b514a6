#pragma once

#include "twphysicsdata.h"

#include <vector>

/// Reads physics descriptions and shares each among all who ask for it. A name means name.txt and its compiled form name.bin,
/// whichever extension it has; folders don't distinguish two names.
class QmPhysicsLoader
{
public:
    /// Applies the file's rules on which collision groups meet.
    static void LoadPhysicsSetting(const char* szName);

    // Never null: what cannot be read is empty. Each call is undone by one release.
    static PHYSICS_DATA_CONTAINER* GetPhysicsData(const char* szName);
    static std::vector<CollisionMeshInfo>* GetCollisionMeshInfo(const char* szName);
    static std::vector<SimulInfo>* GetSimulInfo(const char* szName);
    static void ReleasePhysicsData(const PHYSICS_DATA_CONTAINER* pData);
    static void ReleaseCollisionMeshInfo(const std::vector<CollisionMeshInfo>* pData);
    static void ReleaseSimulInfo(const std::vector<SimulInfo>* pData);

    // Drop what nobody uses.
    static void ClearPhysicsData();
    static void ClearCollisionMeshInfo();
    static void ClearSimulInfo();
    static void ClearAllCaches();

    // Past the caches; records are added.
    static void LoadPhysicsObjectInfo(const char* szName, PHYSICS_DATA_CONTAINER* pData);
    static void LoadCollisionMeshInfo(const char* szName, std::vector<CollisionMeshInfo>* pData);
    static void LoadSimulInfo(const char* szName, std::vector<SimulInfo>* pData);
};
