/*
 * Cuts a skinned stream into several that each need at most nMaxBones bones. TwSplitBonePalettes
 * cuts the indices into runs and notes the bones of each, Group gathers runs into palettes, and
 * BuildPalette makes each palette a stream with its own vertex and bone numbers. Palettes point
 * into the vector of runs, so that vector must stay unchanged until the last stream is built. A
 * strip that cannot be grouped as it stands is tried again as a triangle list.
 */
#include <algorithm>
#include <cstring>
#include <iterator>

#include "twmeshfile.h"

namespace {

using BoneSet = std::vector<int>;   // ascending

/// Triangles that stay together: one of a list, or the part of a strip between two stitches.
struct Run
{
    size_t nFirst;
    size_t nLength;
    BoneSet Bones;
    bool bPlaced = false;
};

struct Palette
{
    BoneSet Bones;
    std::vector<const Run*> Runs;
};

BoneSet Unite(const BoneSet& a, const BoneSet& b)
{
    BoneSet both;
    std::set_union(a.begin(), a.end(), b.begin(), b.end(), std::back_inserter(both));
    return both;
}

void AddBone(BoneSet& bones, int nBone)
{
    // Unite and RenumberBones rely on ascending numbers without duplicates, so a bone goes in at
    // its sorted place or not at all.
    const auto place = std::lower_bound(bones.begin(), bones.end(), nBone);
    if (place == bones.end() || *place != nBone)
        bones.insert(place, nBone);
}

/// The bones of each vertex: the first always counts, the second only when it is not 0.
class VertexBones
{
public:
    // Keeps a pointer into the element's data, so the element must outlive this object.
    explicit VertexBones(const TwVertexElement& element)
        : m_pWords(reinterpret_cast<const WORD*>(element.Data.data())), m_nPerVertex(element.nStride / 2)
    {}

    void AddTo(BoneSet& bones, int nVertex) const
    {
        const WORD* pWords = m_pWords + size_t(nVertex) * m_nPerVertex;
        // Word 1 counts even when it is 0, while a 0 in another word adds nothing: the words 5, 0
        // give bones 0 and 5.
        AddBone(bones, pWords[1]);
        for (int i = 0; i < m_nPerVertex; ++i)
            if (i != 1 && pWords[i])
                AddBone(bones, pWords[i]);
    }

private:
    const WORD* m_pWords;
    int m_nPerVertex;
};

std::vector<Run> CutList(const std::vector<WORD>& indices, const VertexBones& vertexBones)
{
    std::vector<Run> runs;
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
        Run& run = runs.emplace_back(Run{i, 3, {}});
        for (int nCorner = 0; nCorner < 3; ++nCorner)
            vertexBones.AddTo(run.Bones, indices[i + nCorner]);
    }
    return runs;
}

std::vector<Run> CutStrip(const std::vector<WORD>& strip, const VertexBones& vertexBones)
{
    std::vector<Run> runs;
    Run run{0, 0, {}};
    for (size_t i = 0; i < strip.size();) {
        vertexBones.AddTo(run.Bones, strip[i]);
        ++run.nLength;
        // A stitch doubles the last vertex of one part and the first of the next. In 0 1 2 2 3 3 4
        // 5 it is found at i = 2: one run is 0 1 2, the next starts at position 5, the second 3.
        // With a tripled first vertex the run starts at the third copy, so nFirst has the parity
        // that sets the winding.
        const bool bStitch = i + 3 < strip.size() && strip[i] == strip[i + 1] && strip[i + 2] == strip[i + 3];
        if (!bStitch) {
            ++i;
            continue;
        }
        runs.push_back(std::move(run));
        i += i + 4 < strip.size() && strip[i + 3] == strip[i + 4] ? 4 : 3;
        run = Run{i, 0, {}};
    }
    if (run.nLength)
        runs.push_back(std::move(run));
    return runs;
}

/// Fills one palette after the other; a full one still takes later runs that need no further bone (a list) or that fit (a strip).
std::vector<Palette> Group(std::vector<Run>& runs, size_t nMaxBones, bool bStrip)
{
    std::vector<Palette> palettes(1);
    for (size_t i = 0; i < runs.size();) {
        if (runs[i].bPlaced) {
            ++i;
            continue;
        }
        Palette& palette = palettes.back();
        const auto place = [&](Run& run, BoneSet bones) {
            run.bPlaced = true;
            palette.Runs.push_back(&run);
            palette.Bones = std::move(bones);
        };
        BoneSet both = Unite(palette.Bones, runs[i].Bones);
        if (both.size() <= nMaxBones) {
            place(runs[i++], std::move(both));
            continue;
        }
        // If even an empty palette cannot take the run, the run alone exceeds the limit and no
        // grouping exists.
        if (palette.Runs.empty())
            return {};
        for (size_t nLater = i + 1; nLater < runs.size(); ++nLater) {
            if (runs[nLater].bPlaced)
                continue;
            both = Unite(palette.Bones, runs[nLater].Bones);
            // With a limit of 4 and list triangles on bones {0,1,2}, {2,3}, {4,5} and {1,3}, the
            // first two fill a palette, the third does not fit, and the fourth still joins because
            // it adds no bone. {4,5} then opens the next palette.
            if (both.size() <= (bStrip ? nMaxBones : palette.Bones.size()))
                place(runs[nLater], std::move(both));
        }
        palettes.emplace_back();
    }
    return palettes;
}

/// Joins runs into one strip; each keeps its winding.
std::vector<WORD> JoinStrip(const std::vector<WORD>& strip, const Palette& palette)
{
    std::vector<WORD> out;
    for (const Run* pRun : palette.Runs) {
        const WORD nFirst = strip[pRun->nFirst];
        if (!out.empty()) {
            out.push_back(out.back());
            out.push_back(nFirst);
        }
        // Winding alternates along a strip, so a run must start at an odd position if it did so in
        // the source. One more copy of its first vertex shifts it and adds only a flat triangle.
        if (out.size() % 2 != pRun->nFirst % 2)
            out.push_back(nFirst);
        out.insert(out.end(), strip.begin() + pRun->nFirst, strip.begin() + pRun->nFirst + pRun->nLength);
    }
    return out;
}

std::vector<WORD> JoinList(const std::vector<WORD>& indices, const Palette& palette)
{
    std::vector<WORD> out;
    for (const Run* pRun : palette.Runs)
        out.insert(out.end(), indices.begin() + pRun->nFirst, indices.begin() + pRun->nFirst + pRun->nLength);
    return out;
}

void RenumberBones(TwVertexElement& element, const BoneSet& bones)
{
    WORD* pWords = reinterpret_cast<WORD*>(element.Data.data());
    const int nPerVertex = element.nStride / 2;
    // The element holds just the vertices that this palette uses, so each of their bones is found:
    // with bones 3, 7, 9, bone 7 becomes 1.
    for (size_t i = 0; i < element.Data.size() / 2; ++i)
        if (pWords[i] || i % nPerVertex == 1)
            pWords[i] = WORD(std::lower_bound(bones.begin(), bones.end(), pWords[i]) - bones.begin());
}

/// The stream with only the vertices that the indices use, in their old order.
TwPaletteData BuildPalette(const TwStreamData& source, std::vector<WORD> indices, const BoneSet& bones)
{
    std::vector<int> newNumber(source.nVertexCount, -1);
    for (WORD nIndex : indices)
        newNumber[nIndex] = 0;
    TwPaletteData out;
    out.Bones = bones;
    TwStreamData& stream = out.Stream;
    // Used vertices are marked 0 first and numbered in this second pass, which keeps their old
    // order: indices 5 2 7 become 1 0 2.
    for (int& nNumber : newNumber)
        if (nNumber == 0)
            nNumber = stream.nVertexCount++;
    for (WORD& nIndex : indices)
        nIndex = WORD(newNumber[nIndex]);

    stream.nPrimitiveType = source.nPrimitiveType;
    // For a strip this includes the flat triangles between runs: 0 1 2 2 3 3 4 5 counts 6, of
    // which 4 are flat.
    stream.nPrimitiveCount = int(stream.nPrimitiveType == D3DPT_TRIANGLESTRIP ? indices.size() - 2 : indices.size() / 3);
    stream.nLinkCount = source.nLinkCount;
    stream.Indices = std::move(indices);
    for (const TwVertexElement& element : source.Elements) {
        TwVertexElement& copy = stream.Add(element.nType, element.nUsage, element.nUsageIndex, element.nStride);
        for (int nVertex = 0; nVertex < source.nVertexCount; ++nVertex)
            if (newNumber[nVertex] >= 0)
                memcpy(&copy.Data[size_t(newNumber[nVertex]) * copy.nStride], &element.Data[size_t(nVertex) * copy.nStride], copy.nStride);
        if (element.nUsage == D3DDECLUSAGE_BLENDINDICES)
            RenumberBones(copy, bones);
    }
    return out;
}

}

std::vector<TwPaletteData> TwSplitBonePalettes(const TwStreamData& stream, int nMaxBones)
{
    const TwVertexElement* pElement = stream.Find(D3DDECLUSAGE_BLENDINDICES);
    if (!pElement || stream.Indices.size() < 3)
        return {};
    const bool bStrip = stream.nPrimitiveType == D3DPT_TRIANGLESTRIP;
    // CutStrip would take the restart mark 0xFFFF for a vertex number, so such a strip goes
    // through the triangle list instead.
    const bool bRestarts = bStrip && std::find(stream.Indices.begin(), stream.Indices.end(), 0xFFFF) != stream.Indices.end();
    const VertexBones vertexBones(*pElement);
    std::vector<Run> runs;
    std::vector<Palette> palettes;
    if (!bRestarts) {
        runs = bStrip ? CutStrip(stream.Indices, vertexBones) : CutList(stream.Indices, vertexBones);
        palettes = Group(runs, size_t(nMaxBones), bStrip);
    }
    if (palettes.empty() && bStrip) {
        // A part of the strip needs too many bones; its triangles by themselves may not.
        TwStreamData list = stream;
        // The copy is a list, so this call cannot come here again; if one triangle is still too
        // big, the result is empty.
        list.Indices = stream.GetTriangles();
        list.nPrimitiveType = D3DPT_TRIANGLELIST;
        list.nPrimitiveCount = int(list.Indices.size() / 3);
        return TwSplitBonePalettes(list, nMaxBones);
    }
    std::vector<TwPaletteData> out;
    for (const Palette& palette : palettes)
        out.push_back(BuildPalette(stream, bStrip ? JoinStrip(stream.Indices, palette) : JoinList(stream.Indices, palette), palette.Bones));
    return out;
}
