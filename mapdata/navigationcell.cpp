/*
 * Geometry of one triangular mesh cell and its edges, worked out mostly on the ground in x and z.
 * Init must come first: it turns the edges so that the inside lies in front of them, and Contains,
 * ClassifyPath and ClampPoint build on that. ClassifyPath follows a straight motion through the
 * cell and names the neighbour behind the edge where it leaves.
 */
#include "navigationcell.h"

#include <algorithm>

// Places are up to some ten thousand units large, so this is what a float can tell apart.
static constexpr float ON_LINE_WIDTH = 0.01f;

// Computed at the first call and kept. The normal points to the right of the direction: a line
// from (0, 0) to (0, 10) has (1, 0). A line without length gets a zero normal, so Classify puts
// every point on it.
const vector2& NavigationLine::GetNormal() const
{
    if (!m_bNormalComputed) {
        vector2 direction = m_End - m_Start;
        direction.normalize();
        m_Normal = {direction.y, -direction.x};
        m_bNormalComputed = true;
    }
    return m_Normal;
}

// The normal has length 1, so the product is a distance in world units and fEpsilon is one too. A
// distance of exactly fEpsilon still counts as on the line.
NavigationLine::Side NavigationLine::Classify(const vector2& point, float fEpsilon) const
{
    const float fDistance = DotProduct(point - m_Start, GetNormal());
    return fDistance > fEpsilon ? IN_FRONT : fDistance < -fEpsilon ? BEHIND : ON_LINE;
}

// Solves for the fractions along both lines where they meet. Edge (0, 0) to (10, 0) and segment
// (5, -5) to (5, 5) give 0.5 for both, the point (5, 0) and SEGMENTS_CROSS. For parallel lines
// pPoint is not written.
NavigationLine::Crossing NavigationLine::Intersect(const vector2& start, const vector2& end, vector2* pPoint) const
{
    const auto cross = [](const vector2& a, const vector2& b) { return double(a.x) * b.y - double(a.y) * b.x; };
    const vector2 edge = m_End - m_Start, segment = end - start, between = m_Start - start;
    const double dArea = cross(segment, edge);
    if (dArea == 0)
        return cross(between, segment) == 0 ? COLLINEAR : PARALLEL;

    constexpr double dCorner = 1e-6;
    const double dSegment = cross(between, edge) / dArea;
    double dEdge = cross(between, segment) / dArea;
    // Rounding could put such a crossing at -0.0000005, just outside; it is moved to 0.000001 and
    // counts as on the edge.
    if (std::abs(dEdge) < dCorner)   // a crossing at a corner belongs to the edge
        dEdge = dCorner;
    else if (std::abs(dEdge - 1) < dCorner)
        dEdge = 1 - dCorner;
    if (pPoint)
        *pPoint = start + segment * float(dSegment);
    const bool bOnEdge = dEdge >= 0 && dEdge <= 1, bOnSegment = dSegment >= 0 && dSegment <= 1;
    return bOnEdge && bOnSegment ? SEGMENTS_CROSS : bOnEdge ? EDGE_CROSSED : bOnSegment ? SEGMENT_CROSSED : CROSS_OUTSIDE_BOTH;
}

static vector3 GetMiddle(const vector3& a, const vector3& b) { return {(a.x + b.x) / 2, (a.y + b.y) / 2, (a.z + b.z) / 2}; }

void NavigationCell::Init(const vector3& a, const vector3& b, const vector3& c)
{
    *this = NavigationCell();
    m_Vertex[0] = a;
    m_Vertex[1] = b;
    m_Vertex[2] = c;
    m_Center = {(a.x + b.x + c.x) / 3, (a.y + b.y + c.y) / 3, (a.z + b.z + c.z) / 3};
    m_Normal = CrossProduct(b - a, c - a);
    m_Normal.normalize();
    // With this, the normal times a point plus m_fPlaneD is 0 on the plane; PlaneHeight solves
    // that for y.
    m_fPlaneD = -DotProduct(m_Normal, a);
    const bool bClockwise = m_Normal.y >= 0;   // from above; the inside must lie in front of every edge
    for (int i = 0; i < 3; ++i) {
        const vector3 &start = m_Vertex[i], &end = m_Vertex[(i + 1) % 3];
        const vector2 from(start.x, start.z), to(end.x, end.z);
        // Only the direction is swapped. Edge i still joins corners i and i + 1, so the index fits
        // m_pLink, m_EdgeMid and FindEdge.
        m_Edge[i] = bClockwise ? NavigationLine(from, to) : NavigationLine(to, from);
        m_EdgeMid[i] = GetMiddle(start, end);
    }
    for (int i = 0; i < 3; ++i)
        m_fMidDistance[i] = (m_EdgeMid[i] - m_EdgeMid[(i + 1) % 3]).length();
}

// The tolerance makes a point on a shared edge belong to both cells, so none falls between them.
bool NavigationCell::Contains(const vector2& point) const
{
    return std::none_of(m_Edge, m_Edge + 3,
                        [&](const NavigationLine& edge) { return edge.Classify(point, ON_LINE_WIDTH) == NavigationLine::BEHIND; });
}

// The outputs are set for LEAVES_CELL only, and *ppNext is null where the edge has no neighbour.
NavigationCell::PathResult NavigationCell::ClassifyPath(const vector2& start, const vector2& end, NavigationCell** ppNext, int* pEdge,
                                                        vector2* pPoint) const
{
    if (Contains(end))
        return ENDS_INSIDE;

    // The motion is in the cell from the last edge that it enters by to the first one that it leaves by.
    double dEnter = 0, dLeave = 2;
    int nEdge = -1;
    for (int i = 0; i < 3; ++i) {
        const vector2& normal = m_Edge[i].GetNormal();
        const double dStart = DotProduct(start - m_Edge[i].GetStart(), normal), dEnd = DotProduct(end - m_Edge[i].GetStart(), normal);
        // Both ends lie behind the same edge, so the straight motion cannot touch the cell.
        if (dStart < -ON_LINE_WIDTH && dEnd < -ON_LINE_WIDTH)
            return NO_RELATION;
        // A motion parallel to the edge neither enters nor leaves by it, and would divide by zero
        // below.
        if (dStart == dEnd)
            continue;
        // The fraction of the motion at which it meets the edge: from 4 in front to 6 behind gives
        // 4 / 10 = 0.4.
        const double dAt = dStart / (dStart - dEnd);
        if (dEnd > dStart) {
            dEnter = std::max(dEnter, dAt);
        } else if (dEnd < -ON_LINE_WIDTH && dAt < dLeave) {
            dLeave = dAt;
            nEdge = i;
        }
    }
    // A start a hair behind the edge gives a small negative fraction; the crossing must not lie
    // before the start.
    dLeave = std::clamp(dLeave, 0.0, 1.0);
    const vector2 motion = end - start;
    // Leaving before entering means that the motion passes beside the cell. The gap is turned into
    // world units to compare it with the tolerance.
    if (nEdge < 0 || (dEnter - dLeave) * motion.length() > ON_LINE_WIDTH)
        return NO_RELATION;
    *ppNext = m_pLink[nEdge];
    *pEdge = nEdge;
    *pPoint = start + motion * float(dLeave);
    return LEAVES_CELL;
}

void NavigationCell::ClampPoint(vector2& point) const
{
    const vector2 center(m_Center.x, m_Center.z);
    NavigationCell* pNext;
    int nEdge;
    vector2 crossing;
    switch (ClassifyPath(center, point, &pNext, &nEdge, &crossing)) {
    case ENDS_INSIDE:
        break;
    case LEAVES_CELL:
        // Stops at nine tenths of the way, so with the crossing 10 units from the center the point
        // ends up 9 from it, off the edge.
        point = center + (crossing - center) * 0.9f;
        break;
    case NO_RELATION:
        point = center;
        break;
    }
}

// Works for places outside the triangle too, as it uses the endless plane. An upright cell has no
// single height and gives 0.
float NavigationCell::PlaneHeight(float x, float z) const
{
    return m_Normal.y == 0 ? 0 : -(m_Normal.x * x + m_Normal.z * z + m_fPlaneD) / m_Normal.y;
}

// Accepts the corners in either order, since two neighbours may run along their shared edge in
// opposite directions. The corners must match exactly.
int NavigationCell::FindEdge(const vector3& a, const vector3& b) const
{
    for (int i = 0; i < 3; ++i) {
        const vector3 &start = m_Vertex[i], &end = m_Vertex[(i + 1) % 3];
        if ((start == a && end == b) || (start == b && end == a))
            return i;
    }
    return -1;
}
