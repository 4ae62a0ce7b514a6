// Projects of the effect tool: all numbers as the processor has them.
#include <algorithm>
#include <cstring>

#include "effect.h"

namespace {

class Writer
{
public:
    void Put(const void* pData, size_t nSize)
    {
        const BYTE* pBytes = static_cast<const BYTE*>(pData);
        Bytes.insert(Bytes.end(), pBytes, pBytes + nSize);
    }
    template <class Number>
    void Put(Number number)
    {
        Put(&number, sizeof number);
    }
    void Put(const std::string& text)
    {
        Put(int(text.size()));
        Put(text.data(), text.size());
    }
    void Put(const CTwFXTable& table)
    {
        Put(table.GetKeyCount());
        for (int i = 0; i < table.GetKeyCount(); ++i) {
            const CTwFXTableValue& key = *table.GetKey(i);
            Put(key.GetType());
            Put(key.m_fTime);
            Put(key.GetData(), key.GetSize());
        }
    }

    std::vector<BYTE> Bytes;
};

constexpr int VIEWS = 4;

/// From above, the left and the front; the last one, in perspective, fills the window.
void PutViews(Writer& out)
{
    struct View
    {
        int nKind;
        float fFrame[12];   // right, up, front, position
        float fPivot[3];
    };
    static const View views[VIEWS] = {
        {2, {1, 0, 0, 0, 0, 1, 0, -1, 0, 0, 700, 0}, {}},
        {0, {0, 0, -1, 0, 1, 0, 1, 0, 0, -700, 0, 0}, {}},
        {4, {1, 0, 0, 0, 1, 0, 0, 0, 1, 0, 0, -700}, {}},
        {6,
         {0.6912199f, -0.0020278f, -0.7226415f, -0.2785797f, 0.9219563f, -0.2690538f, -0.6667895f, -0.3872886f, -0.6367096f, 313.87299f,
          182.30556f, 299.71371f},
         {}},
    };
    out.Put(VIEWS - 1);
    out.Put(1);
    out.Put(views, sizeof views);
}

std::string GetSource(const Element& element) { return element.nType == FX_ELEMENT_POINT_LIGHT ? "Point Light" : element.Name; }

void PutElement(Writer& out, const Element& element, int nRow)
{
    out.Put(element.nType);
    out.Put(GetSource(element) + " " + std::to_string(nRow));
    out.Put(GetSource(element));
    for (const int nNumber : {element.nStart, element.nEnd, nRow, 0})
        out.Put(nNumber);
    for (const CTwFXTable& table : element.Tables)
        out.Put(table);
    if (element.nType == FX_ELEMENT_POINT_LIGHT) {
        out.Put(element.nRange);
    } else if (element.nType == FX_ELEMENT_PARTICLE) {
        for (const int nFlag : {int(element.bTrail), int(element.bLoop), 1})
            out.Put(nFlag);
    } else {
        const TwFXMeshData& mesh = element.Mesh;
        for (const int nNumber :
             {mesh.nReserved, mesh.nFacingMode, mesh.nFacingAxis, mesh.nBlendOp, mesh.nSrcBlend, mesh.nDestBlend, mesh.nDepth})
            out.Put(nNumber);
        for (const CTwFXTable& table : mesh.AxisScale)
            out.Put(table);
        for (const TwFXCustomParameter& custom : mesh.Custom) {
            out.Put(custom.nTarget);   // of the first sub-mesh
            if (custom.nTarget == -1)
                continue;
            out.Put(custom.nKind);
            out.Put(custom.Table);
        }
    }
}

}

std::vector<BYTE> GetProject(std::span<const Effect> effects)
{
    Writer out;
    out.Put("Tarnwell FX Project File", 24);
    out.Put(1.8f);
    out.Put(1);   // with a grid
    PutViews(out);
    out.Put(0x00504840);      // behind everything
    out.Put(std::string());   // no mesh there

    std::vector<const Element*> sources;
    for (const Effect& effect : effects)
        for (const auto& element : effect.Elements)
            if (std::none_of(sources.begin(), sources.end(),
                             [&](const Element* pOther) { return GetSource(*pOther) == GetSource(*element); }))
                sources.push_back(element.get());
    out.Put(int(sources.size()));
    for (const Element* pSource : sources) {
        out.Put(pSource->nType);
        out.Put(pSource->Name);
        out.Put(GetSource(*pSource));
        out.Put("MPL"[pSource->nType]);
        out.Put(0x00FFFFFF);
        out.Put(pSource->nType == FX_ELEMENT_PARTICLE ? 0x00306090 : 0x00705030);
    }

    out.Put(int(effects.size()));
    for (const Effect& effect : effects) {
        out.Put(effect.Name.substr(effect.Name.rfind('/') + 1));
        out.Put(effect.nFrames);
        out.Put(int(effect.Elements.size()));
        for (size_t i = 0; i < effect.Elements.size(); ++i)
            PutElement(out, *effect.Elements[i], int(i));
    }
    return out.Bytes;
}
