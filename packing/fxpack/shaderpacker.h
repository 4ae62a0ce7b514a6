#pragma once
#include "packdriver.h"

/// Compiles every effect file below a folder into the archive VxShaders.ccz, from which the console's build loads them.
class ShaderPacker
{
public:
    HRESULT Run(const std::vector<std::string>& arguments);

private:
    struct Entry
    {
        std::string name;
        DWORD offset, size;   // in m_Data
    };

    HRESULT PackFolder(const std::string& source, const std::string& destination);
    HRESULT PackEffect(const std::string& source, const std::string& destination, const std::string& name);
    HRESULT WriteArchive(const std::string& destination) const;

    std::vector<Entry> m_Entries;
    std::vector<BYTE> m_Data;
};
