#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "TWPropAttrFile.h"

/// A kind of thing that stands on maps.
struct PropKind
{
    std::string Name, Group, Broken;   // Broken: what it breaks into; empty: it does not break
    int nID = 0;
    int nType = 0;         // PROP_TYPE
    int nEffect = -1;      // shown when it breaks; -1: none
    bool bFades = false;   // before the camera
    bool bRolls = false;
    bool bSolid = false;    // has a mesh that units stand on
    bool bWall = false;     // troops plan their ways round it
    bool bShadow = false;   // casts one
    TWPropAttrRecord Ground;
};

/// All kinds by number, from 1 on. source is the folder data/ of the repository.
const std::vector<PropKind>& GetPropKinds(const std::filesystem::path& source);
