#include "NavMeshBuilder.h"
#include "AttributeGrid.h"
#include "TWFileManager.h"
#include <algorithm>
#include <array>

namespace {

constexpr int SQUARE = 4;   // cells
constexpr int BLOCK = 2;    // squares; from larger ones more triangles would remain
constexpr POINT SIDES[] = {{-1, 0}, {0, -1}, {1, 0}, {0, 1}};

/// What a square is: open, blocked, or from FIRST_PART on the number of its region or group.
enum SQUARE_VALUE
{
    OPEN,
    BLOCKED,
    FIRST_PART
};

bool IsBlockedCell(BYTE nCell) { return nCell == CELL_WALL || nCell == CELL_BLOCKED; }

/// The attribute grid in squares. What lies outside is blocked.
class SquareGrid
{
public:
    SquareGrid(int nWidth, int nHeight) : m_nWidth(nWidth / SQUARE), m_nHeight(nHeight / SQUARE)
    {
        m_Values.assign(size_t(m_nWidth) * m_nHeight, OPEN);
    }

    int GetWidth() const { return m_nWidth; }
    int GetHeight() const { return m_nHeight; }
    bool IsInside(int x, int z) const { return x >= 0 && z >= 0 && x < m_nWidth && z < m_nHeight; }
    int Get(int x, int z) const { return IsInside(x, z) ? m_Values[Index(x, z)] : BLOCKED; }
    void Set(int x, int z, int nValue) { m_Values[Index(x, z)] = nValue; }

    template <class Function>
    void ForEach(Function function) const
    {
        for (int z = 0; z < m_nHeight; ++z)
            for (int x = 0; x < m_nWidth; ++x)
                function(x, z);
    }

private:
    size_t Index(int x, int z) const { return size_t(z) * m_nWidth + x; }

    int m_nWidth, m_nHeight;
    std::vector<int> m_Values;
};

/// Blocks every way that is one square wide, and what becomes so narrow by that. Marked regions are ways however narrow they are.
void CloseGaps(SquareGrid& grid)
{
    const auto isBlocked = [&](int x, int z) { return grid.Get(x, z) == BLOCKED; };
    std::vector<POINT> waiting;
    grid.ForEach([&](int x, int z) { waiting.push_back({x, z}); });
    while (!waiting.empty()) {
        const auto [x, z] = waiting.back();
        waiting.pop_back();
        const bool bNarrow = (isBlocked(x - 1, z) && isBlocked(x + 1, z)) || (isBlocked(x, z - 1) && isBlocked(x, z + 1));
        if (grid.Get(x, z) != OPEN || !bNarrow)
            continue;
        grid.Set(x, z, BLOCKED);
        for (const POINT side : SIDES)
            waiting.push_back({x + side.x, z + side.y});
    }
}

/// Numbers the connected groups of squares with that value; gives their count.
int NumberGroups(SquareGrid& grid, int nValue)
{
    int nNext = FIRST_PART;
    grid.ForEach([&](int nX, int nZ) {
        if (grid.Get(nX, nZ) != nValue)
            return;
        std::vector<POINT> waiting = {{nX, nZ}};
        while (!waiting.empty()) {
            const auto [x, z] = waiting.back();
            waiting.pop_back();
            if (!grid.IsInside(x, z) || grid.Get(x, z) != nValue)
                continue;
            grid.Set(x, z, nNext);
            for (const POINT side : SIDES)
                waiting.push_back({x + side.x, z + side.y});
        }
        ++nNext;
    });
    return nNext - FIRST_PART;
}

/// Squares that hold a cell which passes the test get the value.
template <class Test>
void MarkSquares(SquareGrid& grid, int nWidth, const std::vector<BYTE>& cells, int nValue, Test pfnTest)
{
    grid.ForEach([&](int x, int z) {
        for (int nRow = z * SQUARE; nRow < (z + 1) * SQUARE; ++nRow) {
            const auto first = cells.begin() + ptrdiff_t(nRow) * nWidth + x * SQUARE;
            if (std::any_of(first, first + SQUARE, pfnTest))
                grid.Set(x, z, nValue);
        }
    });
}

/// The corner that a free square of a slanting border loses, so that the border becomes straight; -1: none. Corners are counted
/// as in SIDES: 0 lies between sides 0 and 1.
template <class Solid>
int FindCutCorner(int nX, int nZ, Solid isSolid)
{
    constexpr int nStep = 1, nLongStep = 2;
    for (int n = 0; n < 4; ++n) {
        const POINT a = SIDES[n], b = SIDES[(n + 1) % 4];
        if (!isSolid(nX + a.x, nZ + a.y) || !isSolid(nX + b.x, nZ + b.y) || isSolid(nX - a.x, nZ - a.y) || isSolid(nX - b.x, nZ - b.y))
            continue;
        // How far the solid side goes on beside free squares
        const auto run = [&](POINT side, POINT along) {
            int nLength = 1;
            while (nLength <= nLongStep && isSolid(nX + side.x - along.x * nLength, nZ + side.y - along.y * nLength) &&
                   !isSolid(nX - along.x * nLength, nZ - along.y * nLength))
                ++nLength;
            return nLength;
        };
        const int nRunA = run(a, b), nRunB = run(b, a);
        if (std::min(nRunA, nRunB) <= nStep && std::max(nRunA, nRunB) <= nLongStep)
            return n;
    }
    return -1;
}

/// The blocks of open ground with nothing blocked around them: most of a large map.
class OpenBlocks
{
public:
    explicit OpenBlocks(const SquareGrid& grid) : m_nWidth(grid.GetWidth() / BLOCK), m_nHeight(grid.GetHeight() / BLOCK)
    {
        m_IsOpen.assign(size_t(m_nWidth) * m_nHeight, true);
        for (int z = -1; z <= m_nHeight * BLOCK; ++z)
            for (int x = -1; x <= m_nWidth * BLOCK; ++x)
                if (const int nValue = grid.Get(x, z); nValue != OPEN)
                    Close(x, z, nValue == BLOCKED ? 1 : 0);
    }

    bool IsOpen(int nColumn, int nRow) const
    {
        return nColumn >= 0 && nRow >= 0 && nColumn < m_nWidth && nRow < m_nHeight && m_IsOpen[size_t(nRow) * m_nWidth + nColumn];
    }
    bool Covers(int x, int z) const { return IsOpen(x / BLOCK, z / BLOCK); }

    template <class Function>
    void ForEach(Function function) const
    {
        for (int nRow = 0; nRow < m_nHeight; ++nRow)
            for (int nColumn = 0; nColumn < m_nWidth; ++nColumn)
                if (IsOpen(nColumn, nRow))
                    function(nColumn, nRow);
    }

private:
    void Close(int x, int z, int nAround)
    {
        for (int nRow = std::max(z - nAround, 0) / BLOCK; nRow <= (z + nAround) / BLOCK && nRow < m_nHeight; ++nRow)
            for (int nColumn = std::max(x - nAround, 0) / BLOCK; nColumn <= (x + nAround) / BLOCK && nColumn < m_nWidth; ++nColumn)
                m_IsOpen[size_t(nRow) * m_nWidth + nColumn] = false;
    }

    int m_nWidth, m_nHeight;
    std::vector<bool> m_IsOpen;
};

/// Two triangles for each square, or the one that a cut corner leaves (or fills).
class SquareMesh
{
public:
    SquareMesh(const SquareGrid& grid, int nWidth, int nHeight) : m_nColumns(grid.GetWidth() + 1)
    {
        // Nobody walks on the outermost column and row of cells.
        for (int z = 0; z <= grid.GetHeight(); ++z)
            for (int x = 0; x <= grid.GetWidth(); ++x)
                m_Mesh.AddVertex({std::min(x * SQUARE, nWidth - 1), std::min(z * SQUARE, nHeight - 1)});
    }

    void AddSquare(int x, int z, int nPart)
    {
        const std::array<int, 4> corners = GetCorners(x, z);
        m_Mesh.AddTriangle(corners[0], corners[1], corners[2], nPart);
        m_Mesh.AddTriangle(corners[0], corners[2], corners[3], nPart);
    }

    /// A whole block with no vertex inside, and none on those of its sides where another one follows: near, right, far, left.
    void AddBlock(int x, int z, const std::array<bool, 4>& follows, int nLongestEdge, int nPart)
    {
        constexpr POINT corners[] = {{0, 0}, {BLOCK, 0}, {BLOCK, BLOCK}, {0, BLOCK}}, steps[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
        std::vector<int> outline;
        for (size_t nSide = 0; nSide < 4; ++nSide)
            for (int i = 0; i < (follows[nSide] ? 1 : BLOCK); ++i)
                outline.push_back((z + corners[nSide].y + steps[nSide].y * i) * m_nColumns + x + corners[nSide].x + steps[nSide].x * i);
        m_Mesh.AddPolygon(outline, nLongestEdge, nPart);
    }

    /// The half beside that corner, or the other one.
    void AddHalf(int x, int z, int nCorner, bool bBeside, int nPart)
    {
        const std::array<int, 4> corners = GetCorners(x, z);
        const int n = bBeside ? nCorner : (nCorner + 2) % 4;
        m_Mesh.AddTriangle(corners[(n + 3) % 4], corners[n], corners[(n + 1) % 4], nPart);
    }

    TwNavMesh Finish(int nLongestEdge, int nParts, const TwProgress& progress = {})
    {
        m_Mesh.Simplify(nLongestEdge, progress);
        TwNavMesh mesh;
        mesh.Parts.resize(size_t(nParts));
        std::vector<int> numbers(m_Mesh.GetVertices().size(), -1);
        for (const TriangleMesh::Triangle& triangle : m_Mesh.GetTriangles()) {
            std::vector<int>& faces = triangle.nPart < FIRST_PART ? mesh.Faces : mesh.Parts[size_t(triangle.nPart - FIRST_PART)];
            for (const int n : triangle.nVertex) {
                int& nNumber = numbers[size_t(n)];
                if (nNumber == -1) {
                    nNumber = int(mesh.Vertices.size() / 3);
                    const POINT point = m_Mesh.GetVertices()[size_t(n)];
                    mesh.Vertices.insert(mesh.Vertices.end(),
                                         {float(point.x) * ATTRIBUTE_CELL_SIZE, 0.0f, float(point.y) * ATTRIBUTE_CELL_SIZE});
                }
                faces.push_back(nNumber);
            }
        }
        return mesh;
    }

private:
    /// Corner n lies between sides n and n + 1: near left, near right, far right, far left.
    std::array<int, 4> GetCorners(int x, int z) const
    {
        const int n = z * m_nColumns + x;
        return {n, n + 1, n + m_nColumns + 1, n + m_nColumns};
    }

    int m_nColumns;
    TriangleMesh m_Mesh;
};

}

TwNavMesh BuildNavigationMesh(int nWidth, int nHeight, const std::vector<BYTE>& cells, const TwProgress& progress)
{
    constexpr int nLongestEdge = 40, nRegion = -1;
    SquareGrid grid(nWidth, nHeight);
    MarkSquares(grid, nWidth, cells, BLOCKED, IsBlockedCell);
    MarkSquares(grid, nWidth, cells, nRegion, [](BYTE nCell) { return nCell == CELL_REGION; });
    CloseGaps(grid);
    const int nRegions = NumberGroups(grid, nRegion);

    SquareMesh mesh(grid, nWidth, nHeight);
    const auto isBlocked = [&](int x, int z) { return grid.Get(x, z) == BLOCKED; };
    const OpenBlocks blocks(grid);
    blocks.ForEach([&](int x, int z) {
        const std::array<bool, 4> follows = {blocks.IsOpen(x, z - 1), blocks.IsOpen(x + 1, z), blocks.IsOpen(x, z + 1),
                                             blocks.IsOpen(x - 1, z)};
        mesh.AddBlock(x * BLOCK, z * BLOCK, follows, nLongestEdge, OPEN);
    });
    grid.ForEach([&](int x, int z) {
        if (isBlocked(x, z) || blocks.Covers(x, z))
            return;
        if (const int nCorner = FindCutCorner(x, z, isBlocked); nCorner != -1)
            mesh.AddHalf(x, z, nCorner, false, grid.Get(x, z));
        else
            mesh.AddSquare(x, z, grid.Get(x, z));
    });
    return mesh.Finish(nLongestEdge, nRegions, progress);
}

TwNavMesh BuildCollisionMesh(int nWidth, int nHeight, const std::vector<BYTE>& cells)
{
    constexpr int nLongestEdge = 80, nRegion = -1;
    SquareGrid grid(nWidth, nHeight);
    MarkSquares(grid, nWidth, cells, BLOCKED, IsBlockedCell);
    MarkSquares(grid, nWidth, cells, nRegion, [](BYTE nCell) { return nCell == CELL_REGION; });
    CloseGaps(grid);
    const int nGroups = NumberGroups(grid, BLOCKED);

    SquareMesh mesh(grid, nWidth, nHeight);
    const auto isSolid = [&](int x, int z) { return grid.IsInside(x, z) && grid.Get(x, z) >= FIRST_PART; };
    grid.ForEach([&](int x, int z) {
        if (isSolid(x, z))
            return mesh.AddSquare(x, z, grid.Get(x, z));
        const int nCorner = FindCutCorner(x, z, isSolid);
        if (nCorner == -1)
            return;
        const POINT a = SIDES[nCorner], b = SIDES[(nCorner + 1) % 4];
        const int nGroup = grid.Get(x + a.x, z + a.y);
        if (nGroup == grid.Get(x + b.x, z + b.y))
            mesh.AddHalf(x, z, nCorner, true, nGroup);
    });
    return mesh.Finish(nLongestEdge, nGroups);
}

NAVIGATION_RESULT MakeNavigation(TWFileManager& map, const CTwAttributeGrid& grid, const TwProgress& progress)
{
    bool bStopped = false;
    const auto goOn = [&](int nPercent) {
        bStopped = progress && !progress(nPercent);
        return !bStopped;
    };
    goOn(0);   // the squares take a while, too
    TwNavMesh mesh = BuildNavigationMesh(grid.m_nWidth, grid.m_nHeight, grid.m_Cells, goOn);
    if (bStopped)
        return NAVIGATION_STOPPED;
    const int nVertices = int(mesh.Vertices.size() / 3), nIndices = int(mesh.Faces.size());
    const bool bMade = map.SetPathFindData(nVertices, nIndices, mesh.Vertices.data(), mesh.Faces.data());
    if (!bMade) {   // the old one still leads through ground that is blocked now
        map.m_vecNavVertex.clear();
        map.m_vecNavIndex.clear();
        mesh.Parts.clear();
    }
    map.m_vecAreaList = std::move(mesh.Parts);
    return bMade ? NAVIGATION_MADE : NAVIGATION_NO_GROUND;
}

void MakeCollision(TWFileManager& map, const CTwAttributeGrid& grid)
{
    TwNavMesh mesh = BuildCollisionMesh(grid.m_nWidth, grid.m_nHeight, grid.m_Cells);
    map.m_vecColVertex.clear();
    map.m_vecColIndex.clear();
    map.SetCollisionData(int(mesh.Vertices.size() / 3), mesh.Vertices.data());
    map.m_vecCollisionList = std::move(mesh.Parts);
}
