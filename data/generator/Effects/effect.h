#pragma once
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "twfxelement.h"
#include "twfxmeshdata.h"

class Script;

/// A mesh, particles or a light, shown from one frame to another.
struct Element
{
    int nType = 0, nStart = 0, nEnd = 0, nRange = 500;
    bool bLoop = false, bTrail = false;
    std::string Name;
    CTwFXTable Tables[FX_TABLE_COUNT];
    TwFXMeshData Mesh;

    void Read(Script& script);
    void Save(CTwDataStream* pStream) const;
};

struct Effect
{
    std::string Name;   // "FX/smoke"
    int nFrames;
    std::vector<std::unique_ptr<Element>> Elements;
};

/// The effects as a project of the effect tool.
std::vector<BYTE> GetProject(std::span<const Effect> effects);
