/*
 * Solves joints and contacts island by island, with SSE arithmetic on Bullet's solver bodies.
 * NxDynamicsWorld sorts the joints by island, and its IslandSolver passes each island with its
 * joints to the constraint solver. In NxSolver, convertJoints turns joints into anchor and angle
 * rows, solveSingleIteration works through these and Bullet's contact rows repeatedly, and
 * solveGroupCacheFriendlyFinish keeps the anchor impulses for the next step. Rows influence one
 * another only through the delta velocities of the bodies they share, so the impulse stored in a
 * row has to match what was applied to its bodies.
 */
#include "nxsolver.h"

#include <BulletCollision/CollisionDispatch/btSimulationIslandManager.h>

#include <algorithm>

namespace {

__m128 Load(const btVector3& v) { return _mm_loadu_ps(v.m_floats); }
void Store(btVector3& v, __m128 value) { _mm_storeu_ps(v.m_floats, value); }
__m128 All(float f) { return _mm_set1_ps(f); }

template <int lane>
__m128 Spread(__m128 v)
{
    return _mm_shuffle_ps(v, v, _MM_SHUFFLE(lane, lane, lane, lane));
}

__m128 Cross(__m128 a, __m128 b)
{
    const auto turned = [](__m128 v) { return _mm_shuffle_ps(v, v, _MM_SHUFFLE(3, 0, 2, 1)); };   // y, z, x
    // The difference comes out as z, x, y, and the outer turn puts it back in order. This needs
    // three shuffles instead of four.
    return turned(a * turned(b) - turned(a) * b);
}

/// The sum of the lanes' products, in all lanes.
__m128 Dot(__m128 a, __m128 b)
{
    // All four lanes count, so at least one factor needs a zero fourth lane. Products 1, 2, 4, 0
    // become 3, 3, 4, 4 and then 7 in every lane.
    __m128 v = a * b;
    v = v + _mm_shuffle_ps(v, v, _MM_SHUFFLE(2, 3, 0, 1));
    return v + _mm_shuffle_ps(v, v, _MM_SHUFFLE(1, 0, 3, 2));
}

__m128 Clamp(__m128 v, __m128 low, __m128 high) { return _mm_min_ps(_mm_max_ps(v, low), high); }

__m128 Combine(const __m128 (&pColumns)[3], __m128 v)
{
    // A matrix times a vector: each lane of v scales one column.
    return pColumns[0] * Spread<0>(v) + pColumns[1] * Spread<1>(v) + pColumns[2] * Spread<2>(v);
}

// Body A receives the impulse and body B its opposite. The turn columns already include the arm
// and the inverse inertia, so the impulse alone gives the change of spin.
void Apply(btSolverBody* pBodies, const NxAnchorRow& row, __m128 impulse)
{
    btVector3 &speedA = pBodies[row.a].m_deltaLinearVelocity, &spinA = pBodies[row.a].m_deltaAngularVelocity;
    btVector3 &speedB = pBodies[row.b].m_deltaLinearVelocity, &spinB = pBodies[row.b].m_deltaAngularVelocity;
    Store(speedA, Load(speedA) + impulse * All(row.inverseMassA));
    Store(spinA, Load(spinA) + Combine(row.turnA, impulse));
    Store(speedB, Load(speedB) - impulse * All(row.inverseMassB));
    Store(spinB, Load(spinB) - Combine(row.turnB, impulse));
}

// Each solves one row and returns by how much it changed the speed.

__m128 Solve(btSolverBody* pBodies, NxAnchorRow& row)
{
    const btSolverBody &a = pBodies[row.a], &b = pBodies[row.b];
    const __m128 now = Load(a.m_deltaLinearVelocity) + Cross(Load(a.m_deltaAngularVelocity), row.armA) - Load(b.m_deltaLinearVelocity) -
                       Cross(Load(b.m_deltaAngularVelocity), row.armB);
    // Solves all three directions at once. No limit applies, so right after Apply the anchors have
    // exactly the wanted relative speed, until another row moves one of the bodies.
    const __m128 missing = row.speed - now, impulse = Combine(row.mass, missing);
    row.impulse = row.impulse + impulse;
    Apply(pBodies, row, impulse);
    return missing;
}

__m128 Solve(btSolverBody* pBodies, NxAngleRow& row)
{
    btVector3 &spinA = pBodies[row.a].m_deltaAngularVelocity, &spinB = pBodies[row.b].m_deltaAngularVelocity;
    // The total impulse that would leave the relative spin as it was before solving. The bounds in
    // the row are measured from there.
    const __m128 unturned = row.impulse - Dot(row.axis, Load(spinA) - Load(spinB)) * row.inertia;
    // Picks the total nearest to zero that brings the spin into range. If unturned is 0, bounds of
    // 2 and 5 give 2, while bounds of -3 and 4 give 0, so a stop that isn't reached does nothing.
    const __m128 needed = Clamp(All(0), unturned + row.toLowest, unturned + row.toHighest);
    // The total is limited, not the change, so a later pass can take back what an earlier one
    // gave.
    const __m128 after = Clamp(needed, row.lowest, row.highest), change = after - row.impulse;
    row.impulse = after;
    Store(spinA, Load(spinA) + row.turnA * change);
    Store(spinB, Load(spinB) - row.turnB * change);
    return change * row.inverseInertia;
}

__m128 Solve(btSolverBody* pBodies, const btSolverConstraint& row)
{
    btSolverBody &a = pBodies[row.m_solverBodyIdA], &b = pBodies[row.m_solverBodyIdB];
    btVector3 &speedA = a.m_deltaLinearVelocity, &spinA = a.m_deltaAngularVelocity;
    btVector3 &speedB = b.m_deltaLinearVelocity, &spinB = b.m_deltaAngularVelocity;
    const __m128 normalA = Load(row.m_contactNormal1), normalB = Load(row.m_contactNormal2);
    const __m128 now = normalA * Load(speedA) + Load(row.m_relpos1CrossNormal) * Load(spinA) + normalB * Load(speedB) +
                       Load(row.m_relpos2CrossNormal) * Load(spinB);

    const __m128 before = All(row.m_appliedImpulse), mass = All(row.m_jacDiagABInv);
    // Bullet has already multiplied m_rhs by the mass, so only the current speed still needs it.
    const __m128 wanted = before + All(row.m_rhs) - before * All(row.m_cfm) - Dot(now, All(1)) * mass;
    const __m128 after = Clamp(wanted, All(row.m_lowerLimit), All(row.m_upperLimit)), change = after - before;
    // Bullet declares this member mutable, which lets it be written through the const row.
    row.m_appliedImpulse = _mm_cvtss_f32(after);

    // The normal for body B already carries its own sign, so both bodies add here, unlike in
    // Apply.
    Store(speedA, Load(speedA) + normalA * Load(a.m_invMass) * change);
    Store(spinA, Load(spinA) + Load(row.m_angularComponentA) * change);
    Store(speedB, Load(speedB) + normalB * Load(b.m_invMass) * change);
    Store(spinB, Load(spinB) + Load(row.m_angularComponentB) * change);
    // Dividing by the mass turns the impulse back into a speed, comparable with what the other
    // rows return.
    return change / mass;
}

}

// Refreshes the anchors, axes and current angles from the bodies' poses. AddAnchor and AddAngles
// read these results, so this has to run before them in each step.
void NxConstraint::Measure()
{
    m_calculatedTransformA = m_rbA.getCenterOfMassTransform() * m_frameInA;
    m_calculatedTransformB = m_rbB.getCenterOfMassTransform() * m_frameInB;
    calculateAngleInfo();
    for (int nAxis = 0; nAxis < 3; ++nAxis)
        testAngularLimitMotor(nAxis);
}

void NxSolver::convertJoints(btTypedConstraint** ppConstraints, int nCount, const btContactSolverInfo& info)
{
    m_anchors.clear();
    m_angles.clear();
    for (int i = 0; i < nCount; ++i) {
        // The cast is unchecked: every joint in the world must be an NxConstraint.
        auto& joint = static_cast<NxConstraint&>(*ppConstraints[i]);
        joint.Measure();
        // The anchor goes first because AddAngles takes the bodies and iteration count from the
        // last anchor row.
        AddAnchor(joint, info.m_timeStep);
        AddAngles(joint, info.m_timeStep);
        // Raises Bullet's iteration count to that of the most demanding joint.
        m_maxOverrideNumSolverIterations = std::max(m_maxOverrideNumSolverIterations, joint.getOverrideNumSolverIterations());
    }
}

void NxSolver::AddAnchor(NxConstraint& joint, float fSeconds)
{
    btRigidBody &bodyA = joint.getRigidBodyA(), &bodyB = joint.getRigidBodyB();
    const btVector3 &anchorA = joint.getCalculatedTransformA().getOrigin(), &anchorB = joint.getCalculatedTransformB().getOrigin();
    const btVector3 armA = anchorA - bodyA.getCenterOfMassPosition(), armB = anchorB - bodyB.getCenterOfMassPosition();
    NxAnchorRow row;
    row.joint = &joint;
    // The joint's angle rows start here and end where those of the next anchor start.
    row.firstAngle = m_angles.size();
    // This may enlarge the body pool, so references into it are taken only after both calls.
    row.a = getOrInitSolverBody(bodyA, fSeconds);
    row.b = getOrInitSolverBody(bodyB, fSeconds);
    row.iterations = joint.getOverrideNumSolverIterations();
    row.inverseMassA = bodyA.getInvMass();
    row.inverseMassB = bodyB.getInvMass();
    row.armA = Load(armA);
    row.armB = Load(armB);

    btMatrix3x3 response;   // the speed between the anchors that an impulse of 1 along x, y and z gives
    for (int i = 0; i < 3; ++i) {
        btVector3 along(0, 0, 0);
        along[i] = 1;
        const btVector3 turnA = bodyA.getInvInertiaTensorWorld() * armA.cross(along);
        const btVector3 turnB = bodyB.getInvInertiaTensorWorld() * armB.cross(along);
        // The speed of an anchor is that of the centre plus spin cross arm. B's share is added
        // because both its impulse and its part in the relative speed are negative.
        response[i] = along * (row.inverseMassA + row.inverseMassB) + turnA.cross(armA) + turnB.cross(armB);
        row.turnA[i] = Load(turnA);
        row.turnB[i] = Load(turnB);
    }
    // The inverse gives the impulse for a wanted speed, which needs at least one movable body.
    // With both arms zero and both masses 1, the response is 2 along each axis, so a speed of 1
    // takes an impulse of 0.5.
    const btMatrix3x3 mass = response.inverse();
    for (int i = 0; i < 3; ++i)
        row.mass[i] = Load(mass[i]);   // rows serve as columns: it is symmetric

    btVector3 speedA, speedB;
    m_tmpSolverBodyPool[row.a].getVelocityInLocalPointNoDelta(armA, speedA);
    m_tmpSolverBodyPool[row.b].getVelocityInLocalPointNoDelta(armB, speedB);
    constexpr float fShare = 0.2f;   // of the gap is closed in a step
    // The goal for the delta velocities, which is why the speed the bodies already have is taken
    // off. A gap of 0.1 and a step of 0.02 ask for 0.1 * 0.2 / 0.02 = 1 towards the other anchor.
    row.speed = Load((anchorB - anchorA) * (fShare / fSeconds) - speedA + speedB);

    // The impulse hardly changes from step to step, so most of the last one is a good start.
    row.impulse = Load(joint.impulse) * All(0.85f);
    // The bodies have to feel the starting impulse as well, or row.impulse would claim more than
    // was applied.
    Apply(&m_tmpSolverBodyPool[0], row, row.impulse);
    m_anchors.push_back(row);
}

namespace {

/// What a spring feels of a body that turns about the joint: its inertia, and its mass at the end of the arm.
float FindInertia(const btRigidBody& body, const btVector3& anchor, const btVector3& turn)
{
    // Divides by the inverse mass, so the body must be movable; the caller sorts out the fixed
    // ones.
    return (anchor - body.getCenterOfMassPosition()).length2() / body.getInvMass() + 1 / turn.length();
}

float FindInertia(const NxConstraint& joint, const btVector3& turnA, const btVector3& turnB)
{
    const btRigidBody &a = joint.getRigidBodyA(), &b = joint.getRigidBodyB();
    const btVector3 &anchorA = joint.getCalculatedTransformA().getOrigin(), &anchorB = joint.getCalculatedTransformB().getOrigin();
    // A fixed body acts like one of infinite inertia, which leaves only that of the other.
    if (a.getInvMass() == 0)
        return FindInertia(b, anchorB, turnB);
    if (b.getInvMass() == 0)
        return FindInertia(a, anchorA, turnA);
    const float fInertiaA = FindInertia(a, anchorA, turnA), fInertiaB = FindInertia(b, anchorB, turnB);
    // Two movable bodies share the motion and feel lighter than either alone: 6 and 3 give 2.
    return fInertiaA * fInertiaB / (fInertiaA + fInertiaB);
}

}

void NxSolver::AddAngles(NxConstraint& joint, float fSeconds)
{
    constexpr float fNear = 0.15f;   // more than an angle changes in a step, short of the fastest spins
    const NxAnchorRow& anchor = m_anchors.back();
    const btSolverBody &a = m_tmpSolverBodyPool[anchor.a], &b = m_tmpSolverBodyPool[anchor.b];
    const btVector3 spins = a.m_angularVelocity + a.m_externalTorqueImpulse - b.m_angularVelocity - b.m_externalTorqueImpulse;
    for (int i = 0; i < 3; ++i) {
        const btRotationalLimitMotor2& angle = *joint.getRotationalLimitMotor(i);
        const float fOverLowest = angle.m_currentPosition - angle.m_loLimit, fUnderHighest = angle.m_hiLimit - angle.m_currentPosition;
        // A lowest limit above the highest means a free axis, as is usual in Bullet. A negative
        // distance means the stop has been passed and also counts as near.
        const bool bNearStop = angle.m_loLimit <= angle.m_hiLimit && std::min(fOverLowest, fUnderHighest) < fNear;
        if (!bNearStop && !angle.m_enableSpring)
            continue;

        const btVector3 axis = joint.getAxis(i);
        const btVector3 turnA = joint.getRigidBodyA().getInvInertiaTensorWorld() * axis;
        const btVector3 turnB = joint.getRigidBodyB().getInvInertiaTensorWorld() * axis;
        const float fSpin = axis.dot(spins), fInverseInertia = axis.dot(turnA + turnB);
        NxAngleRow row;
        row.a = anchor.a;
        row.b = anchor.b;
        row.iterations = anchor.iterations;
        row.inverseInertia = All(fInverseInertia);
        row.inertia = All(1 / fInverseInertia);
        row.impulse = All(0);
        row.axis = Load(axis);
        row.turnA = Load(turnA);
        row.turnB = Load(turnB);
        if (bNearStop) {
            // The spin may use up only this share of the remaining angle. With a share of 10 per
            // second, 0.1 above the lowest stop allows a spin down to -1, and 0.05 beyond it
            // demands at least 0.5 back.
            const float fShare = angle.m_stopERP / fSeconds;
            row.toLowest = All((-fOverLowest * fShare - fSpin) / fInverseInertia);
            row.toHighest = All((fUnderHighest * fShare - fSpin) / fInverseInertia);
            row.lowest = All(-SIMD_INFINITY);
            row.highest = All(SIMD_INFINITY);
            m_angles.push_back(row);
        }
        if (angle.m_enableSpring) {
            // Not stiffer than the step can follow.
            const float fInertia = FindInertia(joint, turnA, turnB);
            // For an inertia of 1 and a step of 0.02 the stiffness ends at 1 / (16 * 0.0004) =
            // 156.25 and the damping at 50, where it just stops the spin within one step.
            const float fStiffness = std::min(angle.m_springStiffness, fInertia / (16 * fSeconds * fSeconds));
            const float fDamping = std::min(angle.m_springDamping, fInertia / fSeconds);
            // The spring pulls towards an angle of 0.
            const float fBrake = -fDamping * fSpin * fSeconds, fPush = fBrake - fStiffness * angle.m_currentPosition * fSeconds;
            // The spin change the spring would give the whole inertia, expressed as an impulse of
            // this row.
            const __m128 goal = All(fPush / (fInertia * fInverseInertia));
            row.toLowest = row.toHighest = bNearStop ? Clamp(goal, row.toLowest, row.toHighest) : goal;   // not against the stop
            // The anchor rows resist the turn, so reaching the goal can take more than the row's
            // own inertia suggests. These limits stop the spring from exceeding its real push: a
            // push of -2 and a brake of 1 allow -2 to 1.
            row.lowest = All(std::min({fPush, fBrake, 0.0f}));
            row.highest = All(std::max({fPush, fBrake, 0.0f}));
            m_angles.push_back(row);
        }
    }
}

btScalar NxSolver::solveSingleIteration(int nIteration, btCollisionObject**, int, btPersistentManifold**, int, btTypedConstraint**, int,
                                        const btContactSolverInfo& info, btIDebugDraw*)
{
    btSolverBody* pBodies = &m_tmpSolverBodyPool[0];
    __m128 residual = All(0);
    const auto solve = [&](auto& row) {
        const __m128 change = Solve(pBodies, row);
        residual = _mm_max_ps(residual, change * change);
    };

    // In strides, so that a row seldom waits for the one before it to finish with the same body.
    const auto solveJoints = [&](auto& rows) {
        constexpr int nStride = 5;
        auto* row = rows.data();
        const int nCount = int(rows.size());
        // With 12 rows the order is 0, 5, 10, 1, 6, 11, 2, 7, 3, 8, 4, 9. A row runs only while
        // the pass number is below its own count, so a joint needs a positive count to be solved
        // at all.
        for (int nFirst = 0; nFirst < nStride; ++nFirst)
            for (int i = nFirst; i < nCount; i += nStride)
                if (nIteration < row[i].iterations)
                    solve(row[i]);
    };
    solveJoints(m_angles);
    solveJoints(m_anchors);

    // The fourth lane has no meaning for anchor rows and is left out.
    const auto largest = [&] { return std::max({residual[0], residual[1], residual[2]}); };
    // Passes beyond this number exist only for joints that ask for more, so contacts sit them out.
    if (nIteration >= info.m_numIterations)
        return largest();

    for (int i = 0; i < m_tmpSolverContactConstraintPool.size(); ++i)
        solve(m_tmpSolverContactConstraintPool[i]);
    for (int i = 0; i < m_tmpSolverContactFrictionConstraintPool.size(); ++i) {
        btSolverConstraint& row = m_tmpSolverContactFrictionConstraintPool[i];
        // Friction follows the contact impulse just solved: a friction of 0.5 under a pressure of
        // 4 may use -2 to 2.
        const float fPressure = m_tmpSolverContactConstraintPool[row.m_frictionIndex].m_appliedImpulse;
        if (fPressure <= 0)
            continue;
        row.m_upperLimit = row.m_friction * fPressure;
        row.m_lowerLimit = -row.m_upperLimit;
        solve(row);
    }
    return largest();
}

btScalar NxSolver::solveGroupCacheFriendlyFinish(btCollisionObject** ppBodies, int nCount, const btContactSolverInfo& info)
{
    for (size_t i = 0; i < m_anchors.size(); ++i) {
        const NxAnchorRow& anchor = m_anchors[i];
        // AddAnchor starts from this value in the next step.
        Store(anchor.joint->impulse, anchor.impulse);
        btJointFeedback* pFeedback = anchor.joint->getJointFeedback();
        if (!pFeedback)
            continue;
        __m128 torque = Cross(anchor.armA, anchor.impulse);
        // If two anchors start at 0 and 2 and there are 5 angle rows, the first owns rows 0 and 1,
        // the second 2 to 4.
        const size_t nEnd = i + 1 < m_anchors.size() ? m_anchors[i + 1].firstAngle : m_angles.size();
        for (size_t nAngle = anchor.firstAngle; nAngle < nEnd; ++nAngle)
            torque = torque + m_angles[nAngle].axis * m_angles[nAngle].impulse;
        // An impulse divided by the step is the mean force: 0.5 over 0.02 gives 25.
        Store(pFeedback->m_appliedForceBodyA, anchor.impulse / All(info.m_timeStep));
        Store(pFeedback->m_appliedTorqueBodyA, torque / All(info.m_timeStep));
    }
    // Comes last, since the base class writes the velocities back to the bodies and empties its
    // pools.
    return btSequentialImpulseConstraintSolver::solveGroupCacheFriendlyFinish(ppBodies, nCount, info);
}

namespace {

int FindIsland(const btTypedConstraint* pJoint)
{
    const int nIsland = pJoint->getRigidBodyA().getIslandTag();
    // Static bodies carry a negative tag and belong to no island, so the other body decides.
    return nIsland >= 0 ? nIsland : pJoint->getRigidBodyB().getIslandTag();
}

}

struct NxDynamicsWorld::IslandSolver : btSimulationIslandManager::IslandCallback
{
    NxDynamicsWorld& world;
    btContactSolverInfo& info;

    IslandSolver(NxDynamicsWorld& world, btContactSolverInfo& info) : world(world), info(info) {}

    void processIsland(btCollisionObject** ppBodies, int nBodyCount, btPersistentManifold** ppContacts, int nContactCount,
                       int nIsland) override
    {
        std::vector<btTypedConstraint*>& own = world.m_islandJoints;
        own.clear();
        // No index is below 0, so this finds the island's first joint; its others follow directly
        // because the list is sorted.
        auto joint = std::lower_bound(world.m_joints.begin(), world.m_joints.end(), std::pair(nIsland, 0));
        for (; joint != world.m_joints.end() && joint->first == nIsland; ++joint)
            own.push_back(world.m_constraints[joint->second]);
        constexpr int nEnoughForJoints = 10, nEnoughForStacks = 50;
        // This limits the contact passes; joints follow their own counts. The value stays in info,
        // so it is set anew for each island.
        info.m_numIterations = own.empty() ? nEnoughForStacks : nEnoughForJoints;
        world.m_constraintSolver->solveGroup(ppBodies, nBodyCount, ppContacts, nContactCount, own.data(), int(own.size()), info, nullptr,
                                             world.getDispatcher());
    }
};

void NxDynamicsWorld::addRigidBody(btRigidBody* pBody)
{
    btDiscreteDynamicsWorld::addRigidBody(pBody);
    // The base class appends a body that isn't static to its list, so its place is the last one.
    // removeRigidBody relies on this user index, so nothing else may change it.
    pBody->setUserIndex(pBody->isStaticObject() ? -1 : m_nonStaticRigidBodies.size() - 1);
}

void NxDynamicsWorld::removeRigidBody(btRigidBody* pBody)
{
    // Fills the hole with the last body instead of searching and shifting. Of four bodies,
    // removing number 1 moves number 3 there and gives it index 1.
    if (const int nIndex = pBody->getUserIndex(); nIndex >= 0) {
        m_nonStaticRigidBodies[nIndex] = m_nonStaticRigidBodies[m_nonStaticRigidBodies.size() - 1];
        m_nonStaticRigidBodies[nIndex]->setUserIndex(nIndex);
        m_nonStaticRigidBodies.pop_back();
    }
    // Names btCollisionWorld on purpose: the version in btDiscreteDynamicsWorld hands rigid bodies
    // back to removeRigidBody, which would never end.
    btCollisionWorld::removeCollisionObject(pBody);
}

// Enters the body in the broadphase only, not in the world's object list, so pairs with it are
// found without it costing time in each step. The box is taken once, so shape and pose must be set
// beforehand.
void NxDynamicsWorld::AddLastingTrigger(btRigidBody* pBody)
{
    btVector3 low, high;
    pBody->getAabb(low, high);
    constexpr int nGroup = btBroadphaseProxy::StaticFilter, nMeets = btBroadphaseProxy::AllFilter ^ btBroadphaseProxy::StaticFilter;
    const int nForm = pBody->getCollisionShape()->getShapeType();
    pBody->setBroadphaseHandle(getBroadphase()->createProxy(low, high, nForm, pBody, nGroup, nMeets, getDispatcher()));
}

void NxDynamicsWorld::solveConstraints(btContactSolverInfo& info)
{
    // Islands form and break up between steps, so the list is built anew each time.
    m_joints.clear();
    for (int i = 0; i < m_constraints.size(); ++i)
        m_joints.emplace_back(FindIsland(m_constraints[i]), i);
    // Sorts by island, then by index, which keeps the joints of an island in the order of
    // m_constraints.
    std::sort(m_joints.begin(), m_joints.end());
    IslandSolver islands(*this, info);
    m_islandManager->buildAndProcessIslands(getDispatcher(), this, &islands);
}
