#include "nxdata.h"

namespace {

constexpr DWORD green = 0xFF00FF00, grey = 0xFF808080, blue = 0xFF4040FF, yellow = 0xFFFFFF00, red = 0xFFFF0000, white = 0xFFFFFFFF;

DWORD ColorOf(const NxActor& actor)
{
    if (actor.m->trigger)
        return yellow;
    if (actor.m->IsKinematic())
        return blue;
    return actor.IsDynamic() && !actor.IsSleeping() ? green : grey;
}

btVector3 Split(DWORD color) { return {float(color >> 16 & 255), float(color >> 8 & 255), float(color & 255)}; }

class LineCollector : public btIDebugDraw
{
public:
    NxDebugRenderable data;

    void drawLine(const btVector3& from, const btVector3& to, const btVector3& color) override
    {
        const DWORD argb = 0xFF000000 | DWORD(color.x()) << 16 | DWORD(color.y()) << 8 | DWORD(color.z());
        data.lines.push_back({FromBullet(from), FromBullet(to), argb});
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
    for (const NxActor* actor : m->actors)
        m->world.debugDrawObject(actor->m->body->getWorldTransform(), actor->m->body->getCollisionShape(), Split(ColorOf(*actor)));
    m->world.setDebugDrawer(nullptr);

    constexpr float axisLength = 0.1f;
    for (const NxJoint* joint : m->joints) {
        if (joint->IsBroken())
            continue;
        const auto& constraint = *joint->m->constraint;
        const btTransform frame = constraint.getRigidBodyA().getWorldTransform() * constraint.getFrameOffsetA();
        lines.drawLine(frame.getOrigin(), frame * btVector3(axisLength, 0, 0), Split(red));
    }
    for (int i = 0; i < m->dispatcher.getNumManifolds(); ++i) {
        const btPersistentManifold* contact = m->dispatcher.getManifoldByIndexInternal(i);
        for (int point = 0; point < contact->getNumContacts(); ++point)
            lines.data.points.push_back({FromBullet(contact->getContactPoint(point).getPositionWorldOnB()), white});
    }
    renderer.renderData(lines.data);
}
