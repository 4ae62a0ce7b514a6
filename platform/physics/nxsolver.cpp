#include "nxdata.h"

#include <algorithm>
#include <xmmintrin.h>

namespace {

__m128 Load(const btVector3& v) { return _mm_loadu_ps(v.m_floats); }
void Add(btVector3& v, __m128 change) { _mm_storeu_ps(v.m_floats, _mm_add_ps(Load(v), change)); }

float Sum(__m128 v)
{
    v = _mm_add_ps(v, _mm_movehl_ps(v, v));
    return _mm_cvtss_f32(_mm_add_ss(v, _mm_shuffle_ps(v, v, 1)));
}

/// One row of a joint or contact: the impulse along it that brings the speed to its goal, within the row's limits.
float SolveRow(btSolverBody& a, btSolverBody& b, const btSolverConstraint& row)
{
    btVector3 &linearA = a.internalGetDeltaLinearVelocity(), &angularA = a.internalGetDeltaAngularVelocity();
    btVector3 &linearB = b.internalGetDeltaLinearVelocity(), &angularB = b.internalGetDeltaAngularVelocity();
    const __m128 normalA = Load(row.m_contactNormal1), normalB = Load(row.m_contactNormal2);
    const __m128 speedA = _mm_add_ps(_mm_mul_ps(normalA, Load(linearA)), _mm_mul_ps(Load(row.m_relpos1CrossNormal), Load(angularA)));
    const __m128 speedB = _mm_add_ps(_mm_mul_ps(normalB, Load(linearB)), _mm_mul_ps(Load(row.m_relpos2CrossNormal), Load(angularB)));

    const float before = row.m_appliedImpulse;
    const float wanted = before + row.m_rhs - before * row.m_cfm - Sum(_mm_add_ps(speedA, speedB)) * row.m_jacDiagABInv;
    const float after = std::min(std::max(wanted, row.m_lowerLimit), row.m_upperLimit);
    row.m_appliedImpulse = after;

    const __m128 impulse = _mm_set1_ps(after - before);
    Add(linearA, _mm_mul_ps(_mm_mul_ps(normalA, Load(a.internalGetInvMass())), impulse));
    Add(angularA, _mm_mul_ps(Load(row.m_angularComponentA), impulse));
    Add(linearB, _mm_mul_ps(_mm_mul_ps(normalB, Load(b.internalGetInvMass())), impulse));
    Add(angularB, _mm_mul_ps(Load(row.m_angularComponentB), impulse));
    return (after - before) / row.m_jacDiagABInv;
}

}

btScalar NxSolver::solveSingleIteration(int iteration, btCollisionObject**, int, btPersistentManifold**, int, btTypedConstraint**, int,
                                        const btContactSolverInfo& info, btIDebugDraw*)
{
    float residual = 0;
    const auto solve = [&](const btSolverConstraint& row) {
        const float change = SolveRow(m_tmpSolverBodyPool[row.m_solverBodyIdA], m_tmpSolverBodyPool[row.m_solverBodyIdB], row);
        residual = std::max(residual, change * change);
    };

    // In strides, so that a row seldom waits for the one before it to finish with the same body.
    constexpr int stride = 13;
    const int rowCount = m_tmpSolverNonContactConstraintPool.size();
    for (int first = 0; first < stride; ++first)
        for (int i = first; i < rowCount; i += stride)
            if (iteration < m_tmpSolverNonContactConstraintPool[i].m_overrideNumSolverIterations)
                solve(m_tmpSolverNonContactConstraintPool[i]);
    if (iteration >= info.m_numIterations)
        return residual;

    for (int i = 0; i < m_tmpSolverContactConstraintPool.size(); ++i)
        solve(m_tmpSolverContactConstraintPool[i]);
    for (int i = 0; i < m_tmpSolverContactFrictionConstraintPool.size(); ++i) {
        btSolverConstraint& row = m_tmpSolverContactFrictionConstraintPool[i];
        const float pressure = m_tmpSolverContactConstraintPool[row.m_frictionIndex].m_appliedImpulse;
        if (pressure <= 0)
            continue;
        row.m_upperLimit = row.m_friction * pressure;
        row.m_lowerLimit = -row.m_upperLimit;
        solve(row);
    }
    return residual;
}
