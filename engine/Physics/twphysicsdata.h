// What the physics description files say about the parts of an object.
#pragma once

#include "d3dx9math.h"

#include <string>
#include <vector>

enum PHYSICS_SHAPE
{
    PHYSICS_SPHERE,
    PHYSICS_CAPSULE,
    PHYSICS_BOX
};

struct ActorInfo
{
    std::string sName;
    std::string sLinkName;    // the bone that it follows, or a mark such as "static"
    std::string sGroupName;   // empty: the default collision group
    int nTag = 0;
    int nShape = PHYSICS_SPHERE;
    D3DXVECTOR3 vHalfExtents{0, 0, 0};
    float fRadius = 0;
    float fLength = 0;   // of a capsule with its caps
    D3DXMATRIX mLocal;   // in the object's space, without scale
    D3DXMATRIX mInverseLocal;
};

enum PHYSICS_JOINT
{
    PHYSICS_POINT_POINT = 1,
    PHYSICS_HINGE
};

struct JointInfo
{
    std::string sActor1, sActor2;
    int nType = PHYSICS_POINT_POINT;
    D3DXVECTOR3 vAxis{0, 1, 0};
    D3DXVECTOR3 vAnchor{0, 0, 0};
    float fLowLimit = -90, fHighLimit = 90;   // degrees
    bool bBreakable = false;
    float fMaxForce = 0, fMaxTorque = 0;
    int nLevel = 0;   // place in the chain, written when a cloth or a ragdoll is built
};

struct PHYSICS_DATA_CONTAINER
{
    std::vector<ActorInfo> Actors;
    std::vector<JointInfo> Joints;
    bool bHasBox = false;
    D3DXVECTOR3 vBoxMin{0, 0, 0}, vBoxMax{0, 0, 0};
};

/// A sphere (height 0) or capsule that an animated object carries on a bone.
struct CollisionMeshInfo
{
    std::string sBoneName;
    float fRadius = 0, fHeight = 0;
    D3DXMATRIX mLocal;
};

/// The capsule of a bone in an animated object's ragdoll.
struct SimulInfo
{
    std::string sBoneName;
    float fRadius = 0, fHeight = 0;
    D3DXMATRIX mLocal;
};
