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
