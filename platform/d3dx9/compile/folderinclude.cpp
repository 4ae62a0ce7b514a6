#include "folderinclude.h"
#include "winfile.h"

#include <cstring>
#include <memory>

bool ReadEffectFile(const char* path, std::string& text)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> file(OpenBinaryFile(path, "r"), fclose);
    if (!file)
        return false;
    text.clear();
    char block[16384];
    while (const size_t bytes = fread(block, 1, sizeof(block), file.get()))
        text.append(block, bytes);
    return !ferror(file.get());
}

FolderInclude::FolderInclude(const char* path)
{
    const std::string text = path;
    m_strFolder = text.substr(0, text.find_last_of("\\/:") + 1);
}

HRESULT FolderInclude::Open(D3DXINCLUDE_TYPE, const char* name, const void*, const void** data, UINT* bytes)
{
    std::string text;
    if (!ReadEffectFile((m_strFolder + name).c_str(), text))
        return E_FAIL;
    char* copy = new char[text.size() + 1];
    memcpy(copy, text.c_str(), text.size() + 1);
    *data = copy;
    *bytes = UINT(text.size());
    return S_OK;
}

HRESULT FolderInclude::Close(const void* data)
{
    delete[] static_cast<const char*>(data);
    return S_OK;
}
