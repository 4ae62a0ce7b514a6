#pragma once
// Finds include files beside the file that is compiled.
#include "d3dx9compile.h"

#include <string>

/// The whole file; false when it cannot be read.
bool ReadEffectFile(const char* szPath, std::string& text);

class FolderInclude final : public ID3DXInclude
{
public:
    /// `szPath` names the file whose folder counts.
    explicit FolderInclude(const char* szPath);

    HRESULT Open(D3DXINCLUDE_TYPE type, const char* szName, const void* pParent, const void** ppData, UINT* pBytes) override;
    HRESULT Close(const void* pData) override;

private:
    std::string m_strFolder;   // with its separator, or empty
};
