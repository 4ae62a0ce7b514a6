#pragma once
#include "wintypes.h"
#include <functional>
#include <vector>

/// Hears now and then how much of the work is done. false: stop.
using TwProgress = std::function<bool(int nPercent)>;

/// Triangles on a plane with whole-numbered vertices, each belonging to a part. No vertex lies within an edge.
class TriangleMesh
{
public:
    struct Triangle
    {
        int nVertex[3];   // all turn the same way
        int nPart;
    };

    int AddVertex(POINT point);
    void AddTriangle(int a, int b, int c, int nPart);
    /// false: it cannot be cut into triangles with edges of at most that length, and nothing is added.
    bool AddPolygon(const std::vector<int>& vertices, int nLongestEdge, int nPart);

    /// Removes the vertices that the shape of the parts does not need, as far as no edge becomes longer than that. One that is
    /// stopped leaves more of them.
    void Simplify(int nLongestEdge, const TwProgress& progress = {});

    const std::vector<POINT>& GetVertices() const { return m_Vertices; }
    const std::vector<Triangle>& GetTriangles() const { return m_Triangles; }

private:
    bool RemoveVertex(int nVertex, int nLongestEdge);
    std::vector<int> FindRing(int nVertex, bool& bClosed) const;
    void Unlink(int nTriangle);

    std::vector<POINT> m_Vertices;
    std::vector<Triangle> m_Triangles;       // nPart DEAD: no more there, until Simplify ends
    std::vector<std::vector<int>> m_Users;   // triangles at each vertex

    static constexpr int DEAD = -1;
};

/// Cuts a polygon into triangles with the shortest inner edges; three positions each. Empty: it cannot be done with edges of at
/// most that length. Points may lie on a straight line.
std::vector<int> TriangulatePolygon(const std::vector<POINT>& points, int nLongestEdge);
