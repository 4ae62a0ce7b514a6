// How joints and contacts are solved: most of a step's time goes there.
#pragma once

#include <btBulletDynamicsCommon.h>

#include <vector>
#include <xmmintrin.h>

/// Bullet knows the joint's angles and limits; NxSolver makes its rows from them.
class NxConstraint : public btGeneric6DofSpring2Constraint
{
public:
    using btGeneric6DofSpring2Constraint::btGeneric6DofSpring2Constraint;

    /// Finds where the joint stands now: both frames in the world, the axes and the angles.
    void Measure();

    btVector3 impulse{0, 0, 0};   // that held the anchors together in the last step
};

/// An impulse at the anchors of a joint that holds them together, in all directions at once. Body a gets it, b its opposite.
struct NxAnchorRow
{
    NxConstraint* joint;
    size_t firstAngle;   // the joint's other rows go from here to the next joint's
    int a, b;            // the solver's bodies
    int iterations;
    float inverseMassA, inverseMassB;
    __m128 armA, armB;           // from the centres of mass to the anchors
    __m128 turnA[3], turnB[3];   // the spin that an impulse of 1 along x, y or z gives to each body
    __m128 mass[3];              // the impulse that changes the speed between the anchors by 1 along x, y or z
    __m128 speed;                // wanted between the anchors
    __m128 impulse;              // so far
};

/// An impulse about one axis of a joint that keeps the spin between its bodies in a range. Single values fill all four lanes.
struct NxAngleRow
{
    int a, b;
    int iterations;
    __m128 axis;
    __m128 turnA, turnB;              // the spin that an impulse of 1 gives to each body
    __m128 inertia, inverseInertia;   // the impulse that changes the spin between them by 1, and the reverse
    __m128 toLowest, toHighest;       // the impulse from the spin at the start to either end of the range
    __m128 lowest, highest;           // what the impulse may reach
    __m128 impulse;                   // so far
};

/// Bullet's solver with its joints and its innermost loop written anew.
class NxSolver : public btSequentialImpulseConstraintSolver
{
private:
    void convertJoints(btTypedConstraint** ppConstraints, int nCount, const btContactSolverInfo& info) override;
    btScalar solveSingleIteration(int nIteration, btCollisionObject**, int, btPersistentManifold**, int, btTypedConstraint**, int,
                                  const btContactSolverInfo& info, btIDebugDraw*) override;
    btScalar solveGroupCacheFriendlyFinish(btCollisionObject** ppBodies, int nCount, const btContactSolverInfo& info) override;

    void AddAnchor(NxConstraint& joint, float fSeconds);
    void AddAngles(NxConstraint& joint, float fSeconds);

    std::vector<NxAnchorRow> m_anchors;
    std::vector<NxAngleRow> m_angles;
};

/// Solves each group of touching bodies with its own joints. Bullet looks for them among all joints of the world, for every group.
class NxDynamicsWorld : public btDiscreteDynamicsWorld
{
public:
    using btDiscreteDynamicsWorld::btDiscreteDynamicsWorld;

    // Bodies know their places in the list, so that thousands of them leave quickly. Static ones are not in it.
    using btDiscreteDynamicsWorld::addRigidBody;
    void addRigidBody(btRigidBody* pBody) override;
    void removeRigidBody(btRigidBody* pBody) override;

    /// Makes the body known to the search for pairs alone, so that no step goes through all of them.
    void AddLastingTrigger(btRigidBody* pBody);

private:
    struct IslandSolver;

    void solveConstraints(btContactSolverInfo& info) override;

    // In steps: all joints as island and place in Bullet's list, and those of one island
    std::vector<std::pair<int, int>> m_joints;
    std::vector<btTypedConstraint*> m_islandJoints;
};
