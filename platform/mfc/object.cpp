#include "object.h"
#include <cxxabi.h>
#include <vector>

static std::vector<const CRuntimeClass*>& AllClasses()
{
    static std::vector<const CRuntimeClass*> classes;
    return classes;
}

CRuntimeClass::CRuntimeClass(const char* szMangledName, CObject* (*pfnCreate)(), bool (*pfnIsKind)(const CObject*))
    : m_pfnCreate(pfnCreate), m_pfnIsKind(pfnIsKind)
{
    const std::unique_ptr<char, void (*)(void*)> name(abi::__cxa_demangle(szMangledName, nullptr, nullptr, nullptr), free);
    m_strName = name ? name.get() : szMangledName;
    AllClasses().push_back(this);
}

const CRuntimeClass* CRuntimeClass::Find(const char* szName)
{
    for (const CRuntimeClass* pClass : AllClasses()) {
        if (pClass->m_strName == szName)
            return pClass;
    }
    return nullptr;
}
