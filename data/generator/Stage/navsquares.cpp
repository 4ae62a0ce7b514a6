#include "navsquares.h"

#include <utility>

NavSquares::NavSquares(int nSide) : m_Side(nSide), m_States(size_t(nSide) * nSide, CLOSED) {}

std::vector<float> NavSquares::GetCorners() const
{
    std::vector<float> corners;
    for (int z = 0; z <= m_Side; ++z)
        for (int x = 0; x <= m_Side; ++x)
            corners.insert(corners.end(), {float(x) * NAV_SQUARE, 0, float(z) * NAV_SQUARE});
    return corners;
}

void NavSquares::AddTriangles(std::vector<int>& indices, int nSquare) const
{
    const int nCorners = m_Side + 1, nNear = nSquare / m_Side * nCorners + nSquare % m_Side, nFar = nNear + nCorners;
    indices.insert(indices.end(), {nNear, nFar, nFar + 1, nNear, nFar + 1, nNear + 1});
}

/// Calls enter with the square and then with the neighbours of every square that it has answered with true.
template <class Enter>
void NavSquares::Spread(int nFirst, Enter enter) const
{
    std::vector<int> waiting;
    if (enter(nFirst))
        waiting.push_back(nFirst);
    while (!waiting.empty()) {
        const int nSquare = waiting.back(), x = nSquare % m_Side;
        waiting.pop_back();
        for (const int nNext : {x > 0 ? nSquare - 1 : -1, x + 1 < m_Side ? nSquare + 1 : -1, nSquare - m_Side, nSquare + m_Side})
            if (nNext >= 0 && nNext < int(m_States.size()) && enter(nNext))
                waiting.push_back(nNext);
    }
}

std::vector<int> NavSquares::TakeGround(int nFirst)
{
    std::vector<int> indices;
    Spread(nFirst, [&](int nSquare) {
        const State state = m_States[nSquare];
        if (state != CLOSED)
            m_States[nSquare] = TAKEN;
        if (state == OPEN_GROUND)
            AddTriangles(indices, nSquare);
        return state == OPEN_GROUND || state == PASSAGE;
    });
    return indices;
}

std::vector<std::vector<int>> NavSquares::TakeObstacles()
{
    std::vector<std::vector<int>> obstacles;
    for (int nFirst = 0; nFirst < int(m_States.size()); ++nFirst) {
        std::vector<int> indices;
        Spread(nFirst, [&](int nSquare) {
            const bool bLeft = std::exchange(m_States[nSquare], TAKEN) != TAKEN;
            if (bLeft)
                AddTriangles(indices, nSquare);
            return bLeft;
        });
        if (!indices.empty())
            obstacles.push_back(indices);
    }
    return obstacles;
}
