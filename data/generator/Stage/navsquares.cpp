#include "navsquares.h"

#include <utility>

NavSquares::NavSquares(int side) : m_Side(side), m_States(size_t(side) * side, CLOSED) {}

std::vector<float> NavSquares::GetCorners() const
{
    std::vector<float> corners;
    for (int z = 0; z <= m_Side; z++)
        for (int x = 0; x <= m_Side; x++)
            corners.insert(corners.end(), {float(x) * NAV_SQUARE, 0, float(z) * NAV_SQUARE});
    return corners;
}

void NavSquares::AddTriangles(std::vector<int>& indices, int square) const
{
    const int corners = m_Side + 1, near = square / m_Side * corners + square % m_Side, far = near + corners;
    indices.insert(indices.end(), {near, far, far + 1, near, far + 1, near + 1});
}

/// Calls enter with the square and then with the neighbours of every square that it has answered with true.
template <class Enter>
void NavSquares::Spread(int first, Enter enter) const
{
    std::vector<int> waiting;
    if (enter(first))
        waiting.push_back(first);
    while (!waiting.empty()) {
        const int square = waiting.back(), x = square % m_Side;
        waiting.pop_back();
        for (const int next : {x > 0 ? square - 1 : -1, x + 1 < m_Side ? square + 1 : -1, square - m_Side, square + m_Side})
            if (next >= 0 && next < int(m_States.size()) && enter(next))
                waiting.push_back(next);
    }
}

std::vector<int> NavSquares::TakeGround(int first)
{
    std::vector<int> indices;
    Spread(first, [&](int square) {
        const State state = m_States[square];
        if (state != CLOSED)
            m_States[square] = TAKEN;
        if (state == OPEN_GROUND)
            AddTriangles(indices, square);
        return state == OPEN_GROUND || state == PASSAGE;
    });
    return indices;
}

std::vector<std::vector<int>> NavSquares::TakeObstacles()
{
    std::vector<std::vector<int>> obstacles;
    for (int first = 0; first < int(m_States.size()); first++) {
        std::vector<int> indices;
        Spread(first, [&](int square) {
            const bool left = std::exchange(m_States[square], TAKEN) != TAKEN;
            if (left)
                AddTriangles(indices, square);
            return left;
        });
        if (!indices.empty())
            obstacles.push_back(indices);
    }
    return obstacles;
}
