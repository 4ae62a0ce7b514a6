/*
 * Gathers lines and points that show the state of a scene and hands them to the renderer in one
 * piece. Bullet draws the shapes of both actor lists into a LineCollector, which stores lines
 * instead of showing them. Joint axes and contact points are then added to the same data.
 */
#include "nxdata.h"

namespace {

constexpr DWORD GREEN = 0xFF00FF00, GREY = 0xFF808080, BLUE = 0xFF4040FF, YELLOW = 0xFFFFFF00, RED = 0xFFFF0000, WHITE = 0xFFFFFFFF;

DWORD ColorOf(const NxActor& actor)
{
    // The order decides: a kinematic trigger is yellow, and a sleeping kinematic actor stays blue.
    // Static actors share grey with sleepers.
    if (actor.m->trigger)
        return YELLOW;
    if (actor.m->IsKinematic())
        return BLUE;
    return actor.IsDynamic() && !actor.IsSleeping() ? GREEN : GREY;
}

// Channels run from 0 to 255 and drawLine packs them again: BLUE becomes (64, 64, 255) and returns
// as 0xFF4040FF. Alpha is dropped here and set to full there.
btVector3 Split(DWORD nColor) { return {float(nColor >> 16 & 255), float(nColor >> 8 & 255), float(nColor & 255)}; }

class LineCollector : public btIDebugDraw
{
public:
    NxDebugRenderable data;

    void drawLine(const btVector3& from, const btVector3& to, const btVector3& color) override
    {
        const DWORD nArgb = 0xFF000000 | DWORD(color.x()) << 16 | DWORD(color.y()) << 8 | DWORD(color.z());
        data.lines.push_back({FromBullet(from), FromBullet(to), nArgb});
    }
    void drawContactPoint(const btVector3&, const btVector3&, btScalar, int, const btVector3&) override {}
    void reportErrorWarning(const char*) override {}
    void draw3dText(const btVector3&, const char*) override {}
    void setDebugMode(int) override {}
    int getDebugMode() const override { return DBG_DrawWireframe; }
};

}

void NxScene::Visualize(NxDebugRenderer& renderer)
{
    LineCollector lines;
    m->world.setDebugDrawer(&lines);
    for (const auto* pList : {&m->actors, &m->lastingTriggers})
        for (const NxActor* pActor : *pList)
            m->world.debugDrawObject(pActor->m->body->getWorldTransform(), pActor->m->body->getCollisionShape(), Split(ColorOf(*pActor)));
    // The collector lives on the stack, so the world must let go of it before this method returns.
    m->world.setDebugDrawer(nullptr);

    constexpr float fAxisLength = 0.1f;
    for (const NxJoint* pJoint : m->joints) {
        // A broken joint has no constraint to read a frame from.
        if (pJoint->IsBroken())
            continue;
        const auto& constraint = *pJoint->m->constraint;
        const btTransform frame = constraint.getRigidBodyA().getWorldTransform() * constraint.getFrameOffsetA();
        // The x axis of the frame is the joint's axis, about which it twists.
        lines.drawLine(frame.getOrigin(), frame * btVector3(fAxisLength, 0, 0), Split(RED));
    }
    for (int i = 0; i < m->dispatcher.getNumManifolds(); ++i) {
        const btPersistentManifold* pContact = m->dispatcher.getManifoldByIndexInternal(i);
        for (int nPoint = 0; nPoint < pContact->getNumContacts(); ++nPoint)
            lines.data.points.push_back({FromBullet(pContact->getContactPoint(nPoint).getPositionWorldOnB()), WHITE});
    }
    renderer.renderData(lines.data);
}
