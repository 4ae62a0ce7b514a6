#pragma once

#include <cstddef>
#include <vector>

constexpr float NAV_SQUARE = 500;   // width in the world

/// The map in squares of two triangles each, from which the meshes of its navigation are taken. Every square goes into one mesh.
class NavSquares
{
public:
    enum State
    {
        CLOSED,
        OPEN_GROUND,
        PASSAGE,   // opens and closes
        TAKEN
    };

    explicit NavSquares(int nSide);

    int Find(float x, float z) const { return int(z) * m_Side + int(x); }   // counted in squares
    void Set(int x, int z, State state) { m_States[size_t(z) * m_Side + x] = state; }

    std::vector<float> GetCorners() const;
    void AddTriangles(std::vector<int>& indices, int nSquare) const;

    /// The ground that can be reached from a square. Passages lead on, but are meshes of their own.
    std::vector<int> TakeGround(int nFirst);
    /// What is left, a mesh for all that hangs together.
    std::vector<std::vector<int>> TakeObstacles();

private:
    template <class Enter>
    void Spread(int nFirst, Enter enter) const;

    int m_Side;
    std::vector<State> m_States;
};
