#pragma once

#include "singleton.h"
#include "twdiagnostics.h"
#include "wintypes.h"

#include <string>
#include <vector>

struct TwTextureInfo
{
    int nWidth;
    int nHeight;
};

/// Stands in the engine's place: knows the data folder, and counts the references on textures without loading them.
class CTwKernel : public CSingleton<CTwKernel>
{
public:
    explicit CTwKernel(const std::string& folder) : m_Folder(folder) {}

    const char* GetFullName(const char* szName)
    {
        m_FullName = m_Folder + '\\' + szName;
        return m_FullName.c_str();
    }

    int LoadTexture(const char* szName, DWORD)
    {
        if (!TwFileExists(GetFullName(szName)))
            return -1;
        for (size_t i = 0; i < Textures.size(); ++i)
            if (Textures[i].Name == szName) {
                ++Textures[i].nReferences;
                return int(i);
            }
        Textures.push_back({szName, 1});
        return int(Textures.size()) - 1;
    }
    void AddTextureRef(int nSlot) { Textures.at(nSlot).nReferences++; }
    void ReleaseTexture(int nSlot) { Textures.at(nSlot).nReferences--; }
    TwTextureInfo GetTextureInfo(int) const { return {64, 32}; }

    struct Texture
    {
        std::string Name;
        int nReferences;
    };
    std::vector<Texture> Textures;

private:
    std::string m_Folder;
    std::string m_FullName;
};

inline CTwKernel& Kernel() { return *CTwKernel::GetInstance(); }
