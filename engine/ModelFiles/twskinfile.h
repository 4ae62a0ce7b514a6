#pragma once
#include <string>
#include <vector>
#include "wintypes.h"

class CTwDataStream;

/// An editable value of a material. Codes 33 to 35 and 39 to 41 have four numbers, 43 to 46 none, the others one.
struct TwSkinFileParam
{
    std::string Name;
    int nCode = 0;
    float fValue[4]{};
};

/// How one sub-mesh is dressed.
struct TwSkinFileSubMesh
{
    std::string EffectFile;
    std::vector<std::string> Textures;   // one per sampler, empty: none
    std::vector<TwSkinFileParam> Params;
    bool bAlphaBlend = false;
    float fAlpha = 1;
    bool bTwoSided = false;
    bool bTwoPassAlpha = false;
};

/// A skin file as it is stored. Old versions are read with defaults for what they lack; the newest is written.
struct TwSkinFile
{
    static constexpr int VERSION = 0x1004;

    std::string MeshFile;
    std::vector<TwSkinFileSubMesh> SubMeshes;

    /// False, with the old contents kept, when the file is truncated or damaged.
    bool Read(CTwDataStream* pStream);
    bool Write(CTwDataStream* pStream) const;

    /// How many numbers the parameter's value has: 4, 1 or 0; -1 for an unknown code.
    static int GetValueCount(int nCode);
    /// 33 to 48, or 32 for an unknown name; any letter case.
    static int FindCode(const char* szName);
};
