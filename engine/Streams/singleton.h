#pragma once

#include "twdiagnostics.h"

/// Gives a class one instance that every part of the program reaches. T derives from CSingleton<T>.
template <class T>
class CSingleton
{
public:
    CSingleton()
    {
        TwAssert(!ms_obj, "!ms_obj : 중복 생성 하지마세요.");
        ms_obj = this;
    }
    virtual ~CSingleton()
    {
        TwAssert(ms_obj, "ms_obj");
        ms_obj = nullptr;
    }
    CSingleton(const CSingleton&) = delete;
    CSingleton& operator=(const CSingleton&) = delete;

    /// Calling it without an instance is the caller's error; it returns null.
    static T* GetInstance()
    {
        TwAssert(ms_obj, "ms_obj");
        return static_cast<T*>(ms_obj);
    }

    static bool HasInstance() { return ms_obj != nullptr; }

private:
    static inline CSingleton* ms_obj = nullptr;
};
