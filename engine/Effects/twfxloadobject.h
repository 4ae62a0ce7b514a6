#pragma once

#include "twfxelement.h"

#include <memory>
#include <string>
#include <vector>

class CTwDataStream;

/// An effect as its file describes it, shared by all that play it.
class CTwFXTemplate
{
public:
    virtual ~CTwFXTemplate() = default;

    int Load(const char* szFile);                 // 0: failed
    int LoadFromStream(CTwDataStream* pStream);   // 0: failed
    void AddRef();
    int Release();   // returns the references left; the kernel deletes
    int GetRefCount() const { return m_nRefCount; }
    const char* GetFileName() const { return m_FileName.c_str(); }
    DWORD GetTotalFrames() const { return m_nTotalFrames; }
    const std::vector<std::unique_ptr<CTwFXElement>>& GetElements() const { return m_Elements; }

private:
    int LoadFromFile(const char* szFile);

    std::string m_FileName;
    DWORD m_nTotalFrames = 0;
    std::vector<std::unique_ptr<CTwFXElement>> m_Elements;
    int m_nRefCount = 1;
    bool m_bLacksFile = false;   // of an element, which has been told
};
