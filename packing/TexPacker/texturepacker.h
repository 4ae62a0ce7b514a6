#pragma once
#include "consolekit.h"
#include "packdriver.h"

/// Converts every texture below a folder into the console's layout, compressed. A folder with "_BILL" in its name holds the
/// slices of one array texture.
class TexturePacker
{
public:
    HRESULT Run(const std::vector<std::string>& arguments);

private:
    /// How a picture file is to be read; format 0 keeps the file's, levels 0 make the full chain.
    struct Reading
    {
        DWORD format = 0;
        UINT levels = 0;
        D3DCOLOR key = 0;
    };

    HRESULT PackBillboards(const std::string& source, const std::string& destination);
    HRESULT PackBillboardFolder(const std::string& source, const std::string& destination);
    HRESULT LoadSlices(const std::string& folder, const std::vector<PackEntry>& entries, std::vector<D3DXImage>& slices,
                       std::vector<std::string>& loaded);
    HRESULT PackTextures(const std::string& source, const std::string& destination);
    HRESULT PackTexture(const std::string& path, const std::string& target, bool bDeleteSource);
    HRESULT PackDds(const std::string& path, const std::string& target);
    HRESULT Convert(const std::string& path, const std::string& target, const Reading& reading);
    HRESULT ReadSource(const std::string& path, std::vector<BYTE>& bytes);
    HRESULT WriteTexture(const std::string& target, const DWORD pHeader[10], const std::vector<BYTE>& data);
    void DeleteSource(const std::string& path) const;

    bool m_bDeleteSources = false;
    std::string m_SourceFolder;   // Linux path without links
    int m_nFiles = 0;
    long long m_nBytesRead = 0, m_nBytesWritten = 0;
};
