#pragma once
// Finds include files beside the file that is compiled.
#include "d3dx9compile.h"

#include <string>

/// The whole file; false when it cannot be read.
bool ReadEffectFile(const char* path, std::string& text);

class FolderInclude final : public ID3DXInclude
{
public:
    /// `path` names the file whose folder counts.
    explicit FolderInclude(const char* path);

    HRESULT Open(D3DXINCLUDE_TYPE type, const char* name, const void* parent, const void** data, UINT* bytes) override;
    HRESULT Close(const void* data) override;

private:
    std::string m_strFolder;   // with its separator, or empty
};
