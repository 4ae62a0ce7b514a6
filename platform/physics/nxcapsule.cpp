#include "nxcapsule.h"

#include <algorithm>
#include <new>

namespace {

/// Where two lines from a to b and from c to d come closest.
void FindClosest(const btVector3& a, const btVector3& b, const btVector3& c, const btVector3& d, btVector3& onFirst, btVector3& onSecond)
{
    const btVector3 first = b - a, second = d - c, between = a - c;
    const float length1 = first.length2(), length2 = second.length2();
    const float along1 = first.dot(between), along2 = second.dot(between), both = first.dot(second);
    const float area = length1 * length2 - both * both;
    float s = area > 1e-6f * length1 * length2 ? std::clamp((both * along2 - along1 * length2) / area, 0.0f, 1.0f) : 0;
    const float t = std::clamp((both * s + along2) / length2, 0.0f, 1.0f);
    if (length1 > 0)
        s = std::clamp((both * t - along1) / length1, 0.0f, 1.0f);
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

    void Add(const btVector3& onMesh, const btVector3& normal, float distance)
    {
        result->addContactPoint(meshPose.getBasis() * normal, meshPose * onMesh, distance - radius);
    }

    void processTriangle(btVector3* corners, int, int) override
    {
        btVector3 normal = (corners[1] - corners[0]).cross(corners[2] - corners[0]);
        const float area = normal.length();
        if (area == 0)
            return;
        normal /= area;
        float height[2] = {normal.dot(ends[0] - corners[0]), normal.dot(ends[1] - corners[0])};
        if (height[0] + height[1] < 0) {
            normal = -normal;
            height[0] = -height[0];
            height[1] = -height[1];
        }
        if (std::min(height[0], height[1]) > reach)
            return;

        bool allAbove = true;
        for (int i = 0; i < endCount; ++i) {
            if (!IsAbove(ends[i], corners, normal))
                allAbove = false;
            else if (height[i] <= reach)
                Add(ends[i] - normal * height[i], normal, height[i]);
        }
        if (!allAbove)
            TouchEdges(corners, normal);
    }

    static bool IsAbove(const btVector3& point, const btVector3* corners, const btVector3& normal)
    {
        int sides = 0;
        for (int i = 0; i < 3; ++i)
            sides += (corners[(i + 1) % 3] - corners[i]).cross(point - corners[i]).dot(normal) >= 0;
        return sides == 0 || sides == 3;
    }

    void TouchEdges(const btVector3* corners, const btVector3& normal)
    {
        float nearest = reach * reach;
        btVector3 onMesh(0, 0, 0), way(0, 0, 0);
        for (int i = 0; i < 3; ++i) {
            btVector3 onLine, onEdge;
            FindClosest(ends[0], ends[1], corners[i], corners[(i + 1) % 3], onLine, onEdge);
            const float distance = (onLine - onEdge).length2();
            if (distance >= nearest)
                continue;
            nearest = distance;
            onMesh = onEdge;
            way = onLine - onEdge;
        }
        if (nearest == reach * reach)
            return;
        const float distance = btSqrt(nearest);
        Add(onMesh, distance > SIMD_EPSILON ? way / distance : normal, distance);
    }
};

class Algorithm : public btCollisionAlgorithm
{
public:
    Algorithm(const btCollisionAlgorithmConstructionInfo& info, const btCollisionObjectWrapper* a, const btCollisionObjectWrapper* b)
        : btCollisionAlgorithm(info), m_ownManifold(!info.m_manifold), m_manifold(info.m_manifold)
    {
        if (a->getCollisionShape()->isConcave())
            std::swap(a, b);
        if (m_ownManifold)
            m_manifold = m_dispatcher->getNewManifold(a->getCollisionObject(), b->getCollisionObject());
    }
    ~Algorithm() override
    {
        if (m_ownManifold)
            m_dispatcher->releaseManifold(m_manifold);
    }

    void processCollision(const btCollisionObjectWrapper* a, const btCollisionObjectWrapper* b, const btDispatcherInfo&,
                          btManifoldResult* result) override
    {
        if (a->getCollisionShape()->isConcave())
            std::swap(a, b);
        const btCollisionShape* form = a->getCollisionShape();
        const auto* mesh = static_cast<const btConcaveShape*>(b->getCollisionShape());
        const auto* capsule = form->getShapeType() == CAPSULE_SHAPE_PROXYTYPE ? static_cast<const btCapsuleShape*>(form) : nullptr;

        result->setPersistentManifold(m_manifold);
        Contacts contacts;
        contacts.meshPose = b->getWorldTransform();
        contacts.result = result;
        contacts.radius = capsule ? capsule->getRadius() : static_cast<const btSphereShape*>(form)->getRadius();
        contacts.reach = contacts.radius + m_manifold->getContactBreakingThreshold();
        contacts.endCount = capsule ? 2 : 1;
        const btTransform pose = contacts.meshPose.inverseTimes(a->getWorldTransform());
        const btVector3 half = pose.getBasis().getColumn(1) * (capsule ? capsule->getHalfHeight() : 0),
                        reach(contacts.reach, contacts.reach, contacts.reach);
        contacts.ends[0] = pose.getOrigin() - half;
        contacts.ends[1] = pose.getOrigin() + half;
        mesh->processAllTriangles(&contacts, pose.getOrigin() - half.absolute() - reach, pose.getOrigin() + half.absolute() + reach);
        result->refreshContactPoints();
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
    return new (info.m_dispatcher1->allocateCollisionAlgorithm(sizeof(Algorithm))) Algorithm(info, a, b);
}
