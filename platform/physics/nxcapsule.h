// Capsules and spheres on meshes.
#pragma once

#include <btBulletCollisionCommon.h>

/// Makes the contacts between a capsule or sphere and a mesh, first one or the other. Bullet's own way asks its general
/// algorithm for each triangle, and so finds only one end of a capsule that lies on the ground.
struct NxCapsuleOnMesh : btCollisionAlgorithmCreateFunc
{
    btCollisionAlgorithm* CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info, const btCollisionObjectWrapper* a,
                                                   const btCollisionObjectWrapper* b) override;
};
