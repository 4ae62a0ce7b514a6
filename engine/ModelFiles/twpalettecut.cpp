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

void AddBone(BoneSet& bones, int bone)
{
    const auto place = std::lower_bound(bones.begin(), bones.end(), bone);
    if (place == bones.end() || *place != bone)
        bones.insert(place, bone);
}

/// The bones of each vertex: the first always counts, the second only when it is not 0.
class VertexBones
{
public:
    explicit VertexBones(const TwVertexElement& element)
        : m_pWords(reinterpret_cast<const WORD*>(element.Data.data())), m_nPerVertex(element.nStride / 2)
    {}

    void AddTo(BoneSet& bones, int vertex) const
    {
        const WORD* words = m_pWords + size_t(vertex) * m_nPerVertex;
        AddBone(bones, words[1]);
        for (int i = 0; i < m_nPerVertex; ++i)
            if (i != 1 && words[i])
                AddBone(bones, words[i]);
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
        for (int corner = 0; corner < 3; ++corner)
            vertexBones.AddTo(run.Bones, indices[i + corner]);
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
        const bool stitch = i + 3 < strip.size() && strip[i] == strip[i + 1] && strip[i + 2] == strip[i + 3];
        if (!stitch) {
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
std::vector<Palette> Group(std::vector<Run>& runs, size_t maxBones, bool strip)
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
        if (both.size() <= maxBones) {
            place(runs[i++], std::move(both));
            continue;
        }
        if (palette.Runs.empty())
            return {};
        for (size_t later = i + 1; later < runs.size(); ++later) {
            if (runs[later].bPlaced)
                continue;
            both = Unite(palette.Bones, runs[later].Bones);
            if (both.size() <= (strip ? maxBones : palette.Bones.size()))
                place(runs[later], std::move(both));
        }
        palettes.emplace_back();
    }
    return palettes;
}

/// Joins runs into one strip; each keeps its winding.
std::vector<WORD> JoinStrip(const std::vector<WORD>& strip, const Palette& palette)
{
    std::vector<WORD> out;
    for (const Run* run : palette.Runs) {
        const WORD first = strip[run->nFirst];
        if (!out.empty()) {
            out.push_back(out.back());
            out.push_back(first);
        }
        if (out.size() % 2 != run->nFirst % 2)
            out.push_back(first);
        out.insert(out.end(), strip.begin() + run->nFirst, strip.begin() + run->nFirst + run->nLength);
    }
    return out;
}

std::vector<WORD> JoinList(const std::vector<WORD>& indices, const Palette& palette)
{
    std::vector<WORD> out;
    for (const Run* run : palette.Runs)
        out.insert(out.end(), indices.begin() + run->nFirst, indices.begin() + run->nFirst + run->nLength);
    return out;
}

void RenumberBones(TwVertexElement& element, const BoneSet& bones)
{
    WORD* words = reinterpret_cast<WORD*>(element.Data.data());
    const int perVertex = element.nStride / 2;
    for (size_t i = 0; i < element.Data.size() / 2; ++i)
        if (words[i] || i % perVertex == 1)
            words[i] = WORD(std::lower_bound(bones.begin(), bones.end(), words[i]) - bones.begin());
}

/// The stream with only the vertices that the indices use, in their old order.
TwPaletteData BuildPalette(const TwStreamData& source, std::vector<WORD> indices, const BoneSet& bones)
{
    std::vector<int> newNumber(source.nVertexCount, -1);
    for (WORD index : indices)
        newNumber[index] = 0;
    TwPaletteData out;
    out.Bones = bones;
    TwStreamData& stream = out.Stream;
    for (int& number : newNumber)
        if (number == 0)
            number = stream.nVertexCount++;
    for (WORD& index : indices)
        index = WORD(newNumber[index]);

    stream.nPrimitiveType = source.nPrimitiveType;
    stream.nPrimitiveCount = int(stream.nPrimitiveType == D3DPT_TRIANGLESTRIP ? indices.size() - 2 : indices.size() / 3);
    stream.nLinkCount = source.nLinkCount;
    stream.Indices = std::move(indices);
    for (const TwVertexElement& element : source.Elements) {
        TwVertexElement& copy = stream.Add(element.nType, element.nUsage, element.nUsageIndex, element.nStride);
        for (int vertex = 0; vertex < source.nVertexCount; ++vertex)
            if (newNumber[vertex] >= 0)
                memcpy(&copy.Data[size_t(newNumber[vertex]) * copy.nStride], &element.Data[size_t(vertex) * copy.nStride], copy.nStride);
        if (element.nUsage == D3DDECLUSAGE_BLENDINDICES)
            RenumberBones(copy, bones);
    }
    return out;
}

}

std::vector<TwPaletteData> TwSplitBonePalettes(const TwStreamData& stream, int nMaxBones)
{
    const TwVertexElement* element = stream.Find(D3DDECLUSAGE_BLENDINDICES);
    if (!element || stream.Indices.size() < 3)
        return {};
    const bool strip = stream.nPrimitiveType == D3DPT_TRIANGLESTRIP;
    const bool restarts = strip && std::find(stream.Indices.begin(), stream.Indices.end(), 0xFFFF) != stream.Indices.end();
    const VertexBones vertexBones(*element);
    std::vector<Run> runs;
    std::vector<Palette> palettes;
    if (!restarts) {
        runs = strip ? CutStrip(stream.Indices, vertexBones) : CutList(stream.Indices, vertexBones);
        palettes = Group(runs, size_t(nMaxBones), strip);
    }
    if (palettes.empty() && strip) {
        // A part of the strip needs too many bones; its triangles by themselves may not.
        TwStreamData list = stream;
        list.Indices = stream.GetTriangles();
        list.nPrimitiveType = D3DPT_TRIANGLELIST;
        list.nPrimitiveCount = int(list.Indices.size() / 3);
        return TwSplitBonePalettes(list, nMaxBones);
    }
    std::vector<TwPaletteData> out;
    for (const Palette& palette : palettes)
        out.push_back(BuildPalette(stream, strip ? JoinStrip(stream.Indices, palette) : JoinList(stream.Indices, palette), palette.Bones));
    return out;
}
