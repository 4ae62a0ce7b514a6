#pragma once

#include "mtxlib.h"

#include <cstdint>

/// An edge of a cell, seen from above.
class NavigationLine
{
public:
    enum Side
    {
        ON_LINE = 0,
        BEHIND = 1,
        IN_FRONT = 2
    };
    enum Crossing
    {
        COLLINEAR = 0,
        CROSS_OUTSIDE_BOTH = 1,
        SEGMENTS_CROSS = 2,
        EDGE_CROSSED = 3,      // by the line through the segment
        SEGMENT_CROSSED = 4,   // by the line through the edge
        PARALLEL = 5
    };

    NavigationLine() = default;
    NavigationLine(const vector2& start, const vector2& end) : m_Start(start), m_End(end) {}

    /// Points within epsilon count as on the line.
    Side Classify(const vector2& point, float fEpsilon = 0) const;
    Crossing Intersect(const vector2& start, const vector2& end, vector2* pPoint) const;

    const vector2& GetStart() const { return m_Start; }
    const vector2& GetEnd() const { return m_End; }
    const vector2& GetNormal() const;

private:
    vector2 m_Start, m_End;
    mutable vector2 m_Normal;
    mutable bool m_bNormalComputed = false;
};

/// A triangle of the navigation mesh. Edges are numbered 0 AB, 1 BC, 2 CA.
class alignas(64) NavigationCell
{
public:
    enum PathResult
    {
        NO_RELATION = 0,
        ENDS_INSIDE = 1,
        LEAVES_CELL = 2
    };

    /// Corners clockwise seen from above. Clears the links and what searches have left.
    void Init(const vector3& a, const vector3& b, const vector3& c);

    /// How a motion goes on from this cell. Through an edge: the neighbour there (null: none), the edge and the point.
    PathResult ClassifyPath(const vector2& start, const vector2& end, NavigationCell** ppNext, int* pEdge, vector2* pPoint) const;

    /// Moves a point outside the cell to its inside.
    void ClampPoint(vector2& point) const;

    bool Contains(const vector2& point) const;
    float PlaneHeight(float x, float z) const;

    /// The number of the edge between two points, whatever its direction; -1: none.
    int FindEdge(const vector3& a, const vector3& b) const;

    // What a path search touches, in one line of the processor's cache.
    NavigationCell* m_pLink[3] = {};   // across each edge; null: none
    float m_fMidDistance[3] = {};      // between the edges' middles: AB to BC, BC to CA, CA to AB
    vector3 m_Center;
    uint64_t m_nArrival = UINT64_MAX;   // the last search that came here, and its cost so far
    signed char m_nArrivalEdge = 0;     // towards the goal

    bool m_bArea = false;      // belongs to a marked region
    bool m_bWalkable = true;   // false: closed, and no path ends here
    int m_nIndex = -1;         // in the mesh
    vector3 m_Vertex[3];
    vector3 m_Normal;
    float m_fPlaneD = 0;
    NavigationLine m_Edge[3];
    vector3 m_EdgeMid[3];
};
