/*
 * Finds where a capsule or sphere touches a mesh and reports it to Bullet as contact points. For
 * each pair, processCollision carries the shape's middle line into the mesh's frame and has Bullet
 * hand over the triangles near it. Each triangle first tries the ends of the line against its
 * face, then its edges if an end lies beside it. Add turns the results back into world space. A
 * sphere is treated as a capsule whose line has no length.
 */
#include "nxcapsule.h"

#include <algorithm>
#include <new>

namespace {

/// Where two lines from a to b and from c to d come closest.
void FindClosest(const btVector3& a, const btVector3& b, const btVector3& c, const btVector3& d, btVector3& onFirst, btVector3& onSecond)
{
    const btVector3 first = b - a, second = d - c, between = a - c;
    const float fLength1 = first.length2(), fLength2 = second.length2();
    const float fAlong1 = first.dot(between), fAlong2 = second.dot(between), fBoth = first.dot(second);
    // This is the product of both squared lengths times the squared sine of the angle between
    // them. Below a millionth the lines count as parallel, and the search starts from a.
    const float fArea = fLength1 * fLength2 - fBoth * fBoth;
    float s = fArea > 1e-6f * fLength1 * fLength2 ? std::clamp((fBoth * fAlong2 - fAlong1 * fLength2) / fArea, 0.0f, 1.0f) : 0;
    // The second line must have a length. processTriangle sees to that by dropping triangles
    // without area.
    const float t = std::clamp((fBoth * s + fAlong2) / fLength2, 0.0f, 1.0f);
    // Clamping t may have moved the nearest place on the first line, so s is worked out again. A
    // sphere's line has no length and keeps s = 0.
    if (fLength1 > 0)
        s = std::clamp((fBoth * t - fAlong1) / fLength1, 0.0f, 1.0f);
    onFirst = a + first * s;
    onSecond = c + second * t;
}

/// Compares the capsule's middle line with each triangle near it, in the mesh's own frame.
struct Contacts : btTriangleCallback
{
    btVector3 ends[2];
    int endCount;
    float radius, reach;   // reach: how far from the middle line a contact may lie
    btTransform meshPose;
    btManifoldResult* result;

    void Add(const btVector3& onMesh, const btVector3& normal, float fDistance)
    {
        // Distances run from the middle line, so the radius comes off: 0.45 with a radius of 0.5
        // gives -0.05, a depth.
        result->addContactPoint(meshPose.getBasis() * normal, meshPose * onMesh, fDistance - radius);
    }

    void processTriangle(btVector3* pCorners, int, int) override
    {
        btVector3 normal = (pCorners[1] - pCorners[0]).cross(pCorners[2] - pCorners[0]);
        const float fArea = normal.length();
        if (fArea == 0)
            return;
        normal /= fArea;
        float height[2] = {normal.dot(ends[0] - pCorners[0]), normal.dot(ends[1] - pCorners[0])};
        // The sum tells on which side the line's middle lies. The normal is turned to that side,
        // so a triangle works from both: heights of 0.3 and -0.5 become -0.3 and 0.5.
        if (height[0] + height[1] < 0) {
            normal = -normal;
            height[0] = -height[0];
            height[1] = -height[1];
        }
        if (std::min(height[0], height[1]) > reach)
            return;

        bool bAllAbove = true;
        for (int i = 0; i < endCount; ++i) {
            // Each end gets a contact of its own, so a capsule lying flat is held at both. If both
            // ends are above the face, the whole line is, and the edges need no look.
            if (!IsAbove(ends[i], pCorners, normal))
                bAllAbove = false;
            else if (height[i] <= reach)
                Add(ends[i] - normal * height[i], normal, height[i]);
        }
        if (!bAllAbove)
            TouchEdges(pCorners, normal);
    }

    static bool IsAbove(const btVector3& point, const btVector3* pCorners, const btVector3& normal)
    {
        int nSides = 0;
        for (int i = 0; i < 3; ++i)
            nSides += (pCorners[(i + 1) % 3] - pCorners[i]).cross(point - pCorners[i]).dot(normal) >= 0;
        // The normal may have been turned against the order of the corners, so a point inside is
        // on the inner side of all three edges or of none.
        return nSides == 0 || nSides == 3;
    }

    void TouchEdges(const btVector3* pCorners, const btVector3& normal)
    {
        // An edge must be nearer than reach to count, so an unchanged value below means that none
        // was found.
        float fNearest = reach * reach;
        btVector3 onMesh(0, 0, 0), way(0, 0, 0);
        for (int i = 0; i < 3; ++i) {
            btVector3 onLine, onEdge;
            FindClosest(ends[0], ends[1], pCorners[i], pCorners[(i + 1) % 3], onLine, onEdge);
            const float fDistance = (onLine - onEdge).length2();
            if (fDistance >= fNearest)
                continue;
            fNearest = fDistance;
            onMesh = onEdge;
            way = onLine - onEdge;
        }
        if (fNearest == reach * reach)
            return;
        const float fDistance = btSqrt(fNearest);
        // Where the line crosses the edge itself there is no direction between them, and the
        // triangle's normal stands in.
        Add(onMesh, fDistance > SIMD_EPSILON ? way / fDistance : normal, fDistance);
    }
};

class Algorithm : public btCollisionAlgorithm
{
public:
    Algorithm(const btCollisionAlgorithmConstructionInfo& info, const btCollisionObjectWrapper* a, const btCollisionObjectWrapper* b)
        : btCollisionAlgorithm(info), m_ownManifold(!info.m_manifold), m_manifold(info.m_manifold)
    {
        // Either partner may be the mesh, so the order is settled here and again in
        // processCollision.
        if (a->getCollisionShape()->isConcave())
            std::swap(a, b);
        if (m_ownManifold)
            m_manifold = m_dispatcher->getNewManifold(a->getCollisionObject(), b->getCollisionObject());
    }
    ~Algorithm() override
    {
        // A manifold that came with the construction info belongs to someone else and is left
        // alone.
        if (m_ownManifold)
            m_dispatcher->releaseManifold(m_manifold);
    }

    void processCollision(const btCollisionObjectWrapper* a, const btCollisionObjectWrapper* b, const btDispatcherInfo&,
                          btManifoldResult* pResult) override
    {
        if (a->getCollisionShape()->isConcave())
            std::swap(a, b);
        const btCollisionShape* pForm = a->getCollisionShape();
        const auto* pMesh = static_cast<const btConcaveShape*>(b->getCollisionShape());
        const auto* pCapsule = pForm->getShapeType() == CAPSULE_SHAPE_PROXYTYPE ? static_cast<const btCapsuleShape*>(pForm) : nullptr;

        pResult->setPersistentManifold(m_manifold);
        Contacts contacts;
        contacts.meshPose = b->getWorldTransform();
        contacts.result = pResult;
        contacts.radius = pCapsule ? pCapsule->getRadius() : static_cast<const btSphereShape*>(pForm)->getRadius();
        // Contacts are made a little before touching: with a radius of 0.5 and a threshold of
        // 0.02, up to 0.52 from the line.
        contacts.reach = contacts.radius + m_manifold->getContactBreakingThreshold();
        contacts.endCount = pCapsule ? 2 : 1;
        const btTransform pose = contacts.meshPose.inverseTimes(a->getWorldTransform());
        // A btCapsuleShape stands along its own y axis, hence column 1. Its half height leaves out
        // the round caps.
        const btVector3 half = pose.getBasis().getColumn(1) * (pCapsule ? pCapsule->getHalfHeight() : 0),
                        reach(contacts.reach, contacts.reach, contacts.reach);
        contacts.ends[0] = pose.getOrigin() - half;
        contacts.ends[1] = pose.getOrigin() + half;
        pMesh->processAllTriangles(&contacts, pose.getOrigin() - half.absolute() - reach, pose.getOrigin() + half.absolute() + reach);
        // The manifold lasts from step to step, so points that have since come apart must be
        // dropped.
        pResult->refreshContactPoints();
    }

    btScalar calculateTimeOfImpact(btCollisionObject*, btCollisionObject*, const btDispatcherInfo&, btManifoldResult*) override
    {
        return 1;
    }
    void getAllContactManifolds(btManifoldArray& all) override { all.push_back(m_manifold); }

private:
    bool m_ownManifold;
    btPersistentManifold* m_manifold;
};

}

btCollisionAlgorithm* NxCapsuleOnMesh::CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                                const btCollisionObjectWrapper* a, const btCollisionObjectWrapper* b)
{
    // The memory comes from the dispatcher, which also takes it back, so this must not be freed
    // with delete.
    return new (info.m_dispatcher1->allocateCollisionAlgorithm(sizeof(Algorithm))) Algorithm(info, a, b);
}
