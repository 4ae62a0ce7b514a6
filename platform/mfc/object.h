#pragma once
#include <memory>
#include <string>
#include <type_traits>
#include <utility>

class CObject;

/// What a program can ask of a class by its name: make one, tell whether an object is of it.
class CRuntimeClass
{
public:
    CRuntimeClass(const char* szMangledName, CObject* (*pfnCreate)(), bool (*pfnIsKind)(const CObject*));
    CRuntimeClass(const CRuntimeClass&) = delete;

    /// A new object, which the caller owns; null when the class has no public constructor without arguments.
    CObject* Create() const { return m_pfnCreate ? m_pfnCreate() : nullptr; }
    const std::string& GetName() const { return m_strName; }
    /// Finds the classes that ClassOf was called for before.
    static const CRuntimeClass* Find(const char* szName);

private:
    friend class CObject;
    std::string m_strName;
    CObject* (*m_pfnCreate)();
    bool (*m_pfnIsKind)(const CObject*);
};

/// Root of everything that is asked for its class: windows, views, documents, items of a grid.
class CObject
{
public:
    virtual ~CObject() = default;
    bool IsKindOf(const CRuntimeClass* pClass) const { return pClass->m_pfnIsKind(this); }
};

template <class T>
const CRuntimeClass* ClassOf()
{
    constexpr auto create = []() -> CObject* (*)() {
        if constexpr (std::is_default_constructible_v<T> && !std::is_abstract_v<T>)
            return []() -> CObject* { return new T; };
        else
            return nullptr;
    };
    static const CRuntimeClass runtimeClass{typeid(T).name(), create(),
                                            [](const CObject* p) { return dynamic_cast<const T*>(p) != nullptr; }};
    return &runtimeClass;
}
