/*
 * Serves includes from the folder of one main file, whichever file asks; Open hands out a heap
 * copy that Close must free.
 */
#include "folderinclude.h"
#include "winfile.h"

#include <cstring>
#include <memory>

bool ReadEffectFile(const char* szPath, std::string& text)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> file(OpenBinaryFile(szPath, "r"), fclose);
    if (!file)
        return false;
    text.clear();
    char szBlock[16384];
    while (const size_t nBytes = fread(szBlock, 1, sizeof(szBlock), file.get()))
        text.append(szBlock, nBytes);
    // The loop ends both at the end of the file and at a read error; only ferror tells them apart.
    return !ferror(file.get());
}

FolderInclude::FolderInclude(const char* szPath)
{
    const std::string text = szPath;
    // "fx/a.fx" gives "fx/". Without a separator npos + 1 wraps to 0, which leaves the folder
    // empty.
    m_strFolder = text.substr(0, text.find_last_of("\\/:") + 1);
}

HRESULT FolderInclude::Open(D3DXINCLUDE_TYPE, const char* szName, const void*, const void** ppData, UINT* pBytes)
{
    std::string text;
    if (!ReadEffectFile((m_strFolder + szName).c_str(), text))
        return E_FAIL;
    char* szCopy = new char[text.size() + 1];
    memcpy(szCopy, text.c_str(), text.size() + 1);
    *ppData = szCopy;
    *pBytes = UINT(text.size());
    return S_OK;
}

HRESULT FolderInclude::Close(const void* pData)
{
    delete[] static_cast<const char*>(pData);
    return S_OK;
}
