#pragma once

#include <memory>

template <class T>
struct TwComRelease
{
    void operator()(T* pObject) const { pObject->Release(); }
};

/// Holds the reference on an object of the graphics device.
template <class T>
using TwComPtr = std::unique_ptr<T, TwComRelease<T>>;

/// Stands for a T** in a call that hands out an object: TwReceive(pointer).
template <class T>
class TwReceive
{
public:
    explicit TwReceive(TwComPtr<T>& pPlace) : m_pPlace(pPlace) {}
    ~TwReceive() { m_pPlace.reset(m_pObject); }
    TwReceive(const TwReceive&) = delete;
    TwReceive& operator=(const TwReceive&) = delete;
    operator T**() { return &m_pObject; }

private:
    TwComPtr<T>& m_pPlace;
    T* m_pObject = nullptr;
};
