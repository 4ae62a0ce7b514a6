#pragma once

/// A quick hand takes many steps at once: the most of them that are allowed, so that it gets as far as a slow one.
template <typename Allows>
int GetAllowedSteps(int nSteps, const Allows& allows)
{
    while (nSteps && !allows(nSteps))
        nSteps += nSteps > 0 ? -1 : 1;
    return nSteps;
}
