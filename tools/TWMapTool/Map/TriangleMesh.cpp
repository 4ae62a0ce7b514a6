#include "TriangleMesh.h"
#include <algorithm>
#include <cmath>
#include <limits>

/// Twice the area of a triangle; positive when it turns like the polygon that it is cut from.
static LONGLONG Cross(POINT a, POINT b, POINT c) { return LONGLONG(b.x - a.x) * (c.y - a.y) - LONGLONG(b.y - a.y) * (c.x - a.x); }

static LONGLONG LengthSquared(POINT a, POINT b)
{
    const LONGLONG x = b.x - a.x, y = b.y - a.y;
    return x * x + y * y;
}

/// Whether the line from a to b runs through the point or across the edge from c to d.
static bool Meets(POINT a, POINT b, POINT c, POINT d)
{
    const auto within = [](POINT from, POINT to, POINT p) {
        return Cross(from, to, p) == 0 && std::min(from.x, to.x) <= p.x && p.x <= std::max(from.x, to.x) && std::min(from.y, to.y) <= p.y &&
               p.y <= std::max(from.y, to.y);
    };
    const auto sign = [](LONGLONG n) { return (n > 0) - (n < 0); };
    return within(a, b, c) || within(a, b, d) ||
           (sign(Cross(a, b, c)) * sign(Cross(a, b, d)) < 0 && sign(Cross(c, d, a)) * sign(Cross(c, d, b)) < 0);
}

std::vector<int> TriangulatePolygon(const std::vector<POINT>& points, int nLongestEdge)
{
    constexpr double fNone = std::numeric_limits<double>::infinity();
    const int n = int(points.size());
    if (n < 3)
        return {};
    const auto at = [=](int i, int j) { return size_t(i * n + j); };
    const auto isEdge = [&](int i, int j) {   // may be an edge of a triangle
        if (LengthSquared(points[i], points[j]) > LONGLONG(nLongestEdge) * nLongestEdge)
            return false;
        if (j - i == 1 || j - i == n - 1)
            return true;
        for (int k = 0; k < n; ++k) {
            const int nNext = (k + 1) % n;
            if (k != i && k != j && nNext != i && nNext != j && Meets(points[i], points[j], points[k], points[nNext]))
                return false;
        }
        // The edges at both ends may only touch there.
        for (const int k : {(i + 1) % n, (i + n - 1) % n, (j + 1) % n, (j + n - 1) % n})
            if (k != i && k != j && Meets(points[i], points[j], points[k], points[k]))
                return false;
        return true;
    };

    // Best cut of the points from i to j, whose last edge joins both: the least sum of inner edges, and the third corner there
    std::vector<double> cost(size_t(n * n), fNone);
    std::vector<int> corner(size_t(n * n), -1);
    for (int nSpan = 1; nSpan < n; ++nSpan)
        for (int i = 0; i + nSpan < n; ++i) {
            const int j = i + nSpan;
            if (!isEdge(i, j))
                continue;
            if (nSpan == 1) {
                cost[at(i, j)] = 0;
                continue;
            }
            const double fOwn = std::sqrt(double(LengthSquared(points[i], points[j])));
            for (int k = i + 1; k < j; ++k) {
                const double fCost = cost[at(i, k)] + cost[at(k, j)] + fOwn;
                if (fCost < cost[at(i, j)] && Cross(points[i], points[k], points[j]) > 0) {
                    cost[at(i, j)] = fCost;
                    corner[at(i, j)] = k;
                }
            }
        }

    std::vector<int> triangles;
    if (cost[at(0, n - 1)] == fNone)
        return triangles;
    std::vector<POINT> waiting = {{0, n - 1}};
    while (!waiting.empty()) {
        const auto [i, j] = waiting.back();
        waiting.pop_back();
        if (j - i < 2)
            continue;
        const int k = corner[at(i, j)];
        triangles.insert(triangles.end(), {int(i), k, int(j)});
        waiting.push_back({i, k});
        waiting.push_back({k, j});
    }
    return triangles;
}

// Mesh

int TriangleMesh::AddVertex(POINT point)
{
    m_Vertices.push_back(point);
    m_Users.emplace_back();
    return int(m_Vertices.size()) - 1;
}

void TriangleMesh::AddTriangle(int a, int b, int c, int nPart)
{
    for (const int n : {a, b, c})
        m_Users[size_t(n)].push_back(int(m_Triangles.size()));
    m_Triangles.push_back({{a, b, c}, nPart});
}

bool TriangleMesh::AddPolygon(const std::vector<int>& vertices, int nLongestEdge, int nPart)
{
    std::vector<POINT> points;
    for (const int n : vertices)
        points.push_back(m_Vertices[size_t(n)]);
    const std::vector<int> triangles = TriangulatePolygon(points, nLongestEdge);
    for (size_t i = 0; i < triangles.size(); i += 3)
        AddTriangle(vertices[size_t(triangles[i])], vertices[size_t(triangles[i + 1])], vertices[size_t(triangles[i + 2])], nPart);
    return !triangles.empty();
}

void TriangleMesh::Unlink(int nTriangle)
{
    Triangle& triangle = m_Triangles[size_t(nTriangle)];
    for (const int n : triangle.nVertex)
        std::erase(m_Users[size_t(n)], nTriangle);
    triangle.nPart = DEAD;
}

/// The neighbours of a vertex in their order around it; a border vertex has a first and a last one. Empty: they form no single ring.
std::vector<int> TriangleMesh::FindRing(int nVertex, bool& bClosed) const
{
    const std::vector<int>& users = m_Users[size_t(nVertex)];
    std::vector<std::pair<int, int>> edges;   // opposite to the vertex
    for (const int nTriangle : users) {
        const int* p = m_Triangles[size_t(nTriangle)].nVertex;
        const int n = int(std::find(p, p + 3, nVertex) - p);
        edges.emplace_back(p[(n + 1) % 3], p[(n + 2) % 3]);
    }
    const auto endsAt = [&](int n) { return std::any_of(edges.begin(), edges.end(), [=](const auto& edge) { return edge.second == n; }); };
    const auto first = std::find_if(edges.begin(), edges.end(), [&](const auto& edge) { return !endsAt(edge.first); });
    bClosed = first == edges.end();
    std::vector<int> ring = {bClosed ? edges[0].first : first->first};
    while (ring.size() <= edges.size()) {
        const auto next = std::find_if(edges.begin(), edges.end(), [&](const auto& edge) { return edge.first == ring.back(); });
        if (next == edges.end())
            break;
        ring.push_back(next->second);
    }
    if (ring.size() != edges.size() + 1 || (bClosed && ring.back() != ring.front()))
        return {};
    if (bClosed)
        ring.pop_back();
    return ring;
}

bool TriangleMesh::RemoveVertex(int nVertex, int nLongestEdge)
{
    constexpr size_t nMostUsers = 32;
    const std::vector<int> users = m_Users[size_t(nVertex)];
    if (users.size() < 2 || users.size() > nMostUsers)
        return false;
    const int nPart = m_Triangles[size_t(users[0])].nPart;
    if (std::any_of(users.begin(), users.end(), [&](int n) { return m_Triangles[size_t(n)].nPart != nPart; }))
        return false;
    bool bClosed;
    const std::vector<int> ring = FindRing(nVertex, bClosed);
    if (ring.size() < 3)
        return false;
    const auto at = [this](int n) { return m_Vertices[size_t(n)]; };
    if (!bClosed && Cross(at(ring.front()), at(nVertex), at(ring.back())) != 0)
        return false;   // the border has a corner here
    if (!AddPolygon(ring, nLongestEdge, nPart))
        return false;
    for (const int n : users)
        Unlink(n);
    return true;
}

void TriangleMesh::Simplify(int nLongestEdge, const TwProgress& progress)
{
    const size_t nCount = m_Vertices.size(), nPart = nCount / 50 + 1;
    bool bChanged = true, bStopped = false;
    for (bool bFirst = true; bChanged && !bStopped; bFirst = false) {   // the first round takes nearly all the time
        bChanged = false;
        for (size_t i = 0; i < nCount && !bStopped; ++i) {
            bChanged |= RemoveVertex(int(i), nLongestEdge);
            bStopped = progress && i % nPart == 0 && !progress(bFirst ? int(100 * i / nCount) : 100);
        }
    }
    std::erase_if(m_Triangles, [](const Triangle& triangle) { return triangle.nPart == DEAD; });
    for (std::vector<int>& users : m_Users)
        users.clear();
    for (size_t i = 0; i < m_Triangles.size(); ++i)
        for (const int n : m_Triangles[i].nVertex)
            m_Users[size_t(n)].push_back(int(i));
}
