#pragma once

#include <utility>

namespace d3d9 {

/// Holds one reference on a counted object.
template <class T>
class Ref
{
public:
    Ref() = default;
    Ref(T* p) : m_p(p)
    {
        if (m_p)
            m_p->AddRef();
    }
    Ref(const Ref& other) : Ref(other.m_p) {}
    Ref(Ref&& other) noexcept : m_p(std::exchange(other.m_p, nullptr)) {}
    ~Ref()
    {
        if (m_p)
            m_p->Release();
    }
    Ref& operator=(Ref other) noexcept
    {
        std::swap(m_p, other.m_p);
        return *this;
    }

    /// Takes over the reference that a new object starts with.
    static Ref Own(T* p)
    {
        Ref ref;
        ref.m_p = p;
        return ref;
    }
    /// Hands out a new reference, as the getters of the interfaces do.
    T* Share() const
    {
        if (m_p)
            m_p->AddRef();
        return m_p;
    }

    T* Get() const { return m_p; }
    T* operator->() const { return m_p; }
    T& operator*() const { return *m_p; }
    explicit operator bool() const { return m_p != nullptr; }
    bool operator==(const T* p) const { return m_p == p; }

private:
    T* m_p = nullptr;
};

}
