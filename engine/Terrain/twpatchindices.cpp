/*
 * Builds triangle lists for a terrain patch at four levels of detail, numbered on the finest grid
 * whatever the level. BuildPatchIndices gives the patch, if wanted without some of its borders,
 * and BuildStitchIndices gives a strip that fills such a gap against a coarser neighbour. Both
 * describe triangles at a side by their place along and away from it, and IndexWriter turns that
 * into vertex numbers with one common winding.
 */
#include "twpatchindices.h"

#include <utility>

namespace {

class IndexWriter
{
public:
    std::vector<WORD> m_Indices;

    void AddQuad(int x, int z, int nStep)
    {
        // For x 0, z 0 and step 1 this gives the triangles 0, 42, 1 and 0, 41, 42, cut along the
        // diagonal from the quad's first corner.
        const int a = x + PATCH_SIDE_VERTICES * z, nAbove = a + PATCH_SIDE_VERTICES * nStep;
        for (int n : {a, nAbove + nStep, a + nStep, a, nAbove, nAbove + nStep})
            m_Indices.push_back(WORD(n));
    }

    /// A triangle near a side, its corners given as (along the side, away from it).
    using Point = std::pair<int, int>;
    void AddAtSide(int nSide, const Point& a, const Point& b, const Point& c)
    {
        // Placing a triangle at the left or top is a reflection, which reverses its winding, so
        // two corners are swapped back. The right side is a quarter turn and keeps it.
        const bool bMirrored = nSide == PATCH_LEFT || nSide == PATCH_TOP;
        for (const Point& p : {a, bMirrored ? c : b, bMirrored ? b : c})
            m_Indices.push_back(GetVertex(nSide, p.first, p.second));
    }

private:
    static WORD GetVertex(int nSide, int nAlong, int nAway)
    {
        const bool bUpright = nSide == PATCH_LEFT || nSide == PATCH_RIGHT;
        // Counts inwards from the far edge for right and top: at the right, 3 along and 1 away is
        // vertex (39, 3), number 162.
        const int nAcross = nSide == PATCH_RIGHT || nSide == PATCH_TOP ? PATCH_CELLS - nAway : nAway;
        return WORD(bUpright ? nAcross + PATCH_SIDE_VERTICES * nAlong : nAlong + PATCH_SIDE_VERTICES * nAcross);
    }
};

/// The quads along a side; those at its ends are shared with the next sides, cut through the patch's corner.
void AddBorder(IndexWriter& writer, int nSide, int nQuads, int nStep)
{
    constexpr int nEnd = PATCH_CELLS;
    writer.AddAtSide(nSide, {0, 0}, {nStep, nStep}, {nStep, 0});
    for (int i = 1; i < nQuads - 1; ++i) {
        const int nAlong = i * nStep, nFar = nEnd - nStep;
        const int position[PATCH_SIDES][2] = {{nAlong, 0}, {0, nAlong}, {nFar, nAlong}, {nAlong, nFar}};
        writer.AddQuad(position[nSide][0], position[nSide][1], nStep);
    }
    writer.AddAtSide(nSide, {nEnd - nStep, 0}, {nEnd - nStep, nStep}, {nEnd, 0});
}

}

std::vector<WORD> BuildPatchIndices(int nLevel, int nWithout)
{
    const int nQuads = PATCH_QUADS[nLevel], nStep = PATCH_CELLS / nQuads;
    // At level 1 the inner part has 8 x 8 quads, and the four borders bring it to 200 triangles.
    // Level 0 is written whole, and nWithout has no effect there.
    const int nBorder = nLevel == 0 ? 0 : 1;   // the coarsest level never adapts
    IndexWriter writer;
    for (int nRow = nBorder; nRow < nQuads - nBorder; ++nRow)
        for (int nColumn = nBorder; nColumn < nQuads - nBorder; ++nColumn)
            writer.AddQuad(nColumn * nStep, nRow * nStep, nStep);
    for (int nSide = 0; nBorder && nSide < PATCH_SIDES; ++nSide)
        if (!(nWithout & 1 << nSide))
            AddBorder(writer, nSide, nQuads, nStep);
    return writer.m_Indices;
}

std::vector<WORD> BuildStitchIndices(int nLevel, int nSide, int nNeighbourLevel)
{
    const int nFine = PATCH_QUADS[nLevel], nCoarse = PATCH_QUADS[nNeighbourLevel];
    const int nFineStep = PATCH_CELLS / nFine, nCoarseStep = PATCH_CELLS / nCoarse;
    const auto inner = [=](int i) { return IndexWriter::Point(i * nFineStep, nFineStep); };
    const auto edge = [=](int j) { return IndexWriter::Point(j * nCoarseStep, 0); };

    // The inner vertices are shared out as evenly as possible among the few on the edge.
    const int nInner = nFine - 2, nRest = nInner % (nCoarse + 1) ? 1 : 0;
    const int nFan = nInner / (nCoarse + 1) + nRest;
    IndexWriter writer;
    int i = 1;
    for (int j = 0; j <= nCoarse; ++j) {
        for (int n = j == 0 ? nRest : 0; n < nFan && i < nFine - 1; ++n, ++i)
            writer.AddAtSide(nSide, edge(j), inner(i), inner(i + 1));
        // Moves on to the next edge vertex. Only the neighbour's own vertices are used on the
        // shared edge, so no gap can open there.
        if (j < nCoarse)
            writer.AddAtSide(nSide, edge(j), inner(i), edge(j + 1));
    }
    return writer.m_Indices;
}
