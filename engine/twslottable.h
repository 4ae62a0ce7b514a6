#pragma once

#include <algorithm>
#include <cstring>

#include "twdiagnostics.h"
#include "twfilepath.h"
#include "twkernel.h"
#include "wintext.h"

// What the kernel's tables of shared resources have in common: arrays of pointers, null where a slot is free, to resources that
// count their references.

/// Some meshes and textures are their loader's own.
template <class Resource>
bool IsForAll(const Resource& resource)
{
    if constexpr (requires { resource.IsShared(); })
        return resource.IsShared();
    return true;
}

/// Slot of the resource whose file has this name, in whatever folder; -1: none. Created textures have no name.
template <class List>
int FindFile(const List& list, const char* szFile)
{
    const char* szName = szFile ? TwGetFileName(szFile) : "";
    if (!*szName)
        return -1;
    for (size_t i = 0; i < list.size(); ++i)
        if (list[i] && IsForAll(*list[i]) && std::strcmp(list[i]->GetFileName(), szName) == 0)
            return int(i);
    return -1;
}

template <class List>
int FindEmpty(const List& list, int nFirst = 0)
{
    const auto found = std::find(list.begin() + nFirst, list.end(), nullptr);
    return found == list.end() ? -1 : int(found - list.begin());
}

template <class List>
auto GetEntry(const List& list, int nSlot)
{
    return nSlot >= 0 && nSlot < int(list.size()) ? list[nSlot] : nullptr;
}

template <class List>
void DestroyEntry(List& list, int nSlot)
{
    if (!GetEntry(list, nSlot))
        return;
    delete list[nSlot];
    list[nSlot] = nullptr;
}

template <class List>
void DestroyEntries(List& list)
{
    for (int i = 0; i < int(list.size()); ++i)
        DestroyEntry(list, i);
}

/// Calls the function with the slots that nobody refers to.
template <class List, class Visit>
void ForEachUnused(const List& list, Visit visit)
{
    TwAssert(!IsRenderThread(), "!IsRenderThread()");
    for (int i = 0; i < int(list.size()); ++i)
        if (list[i] && TwAssert(list[i]->GetRefCount() >= 0, "GetRefCount() >= 0") && list[i]->GetRefCount() == 0)
            visit(i, *list[i]);
}

/// Where a file goes that may be loaded already: into the slot that the caller names, the one that holds the file, or a free one.
/// bShared: it was loaded, and has one more reference. nSlot -1: there is no free slot, or another file has it.
struct FilePlace
{
    int nSlot;
    bool bShared;
};

template <class List>
FilePlace FindPlace(List& list, int nSlot, const char* szFile, int nFirstFree, const char* szNoSlot, const char* szOtherFile)
{
    if (!szFile || nSlot >= int(list.size()))
        return {-1, false};
    if (nSlot == -1)
        nSlot = FindFile(list, szFile);
    if (nSlot == -1)
        nSlot = FindEmpty(list, nFirstFree);
    if (!TwAssert(nSlot >= 0, szNoSlot))
        return {-1, false};
    if (!list[nSlot])
        return {nSlot, false};
    if (!TwAssert(_stricmp(TwGetFileName(szFile), list[nSlot]->GetFileName()) == 0, szOtherFile))
        return {-1, false};
    list[nSlot]->AddRef();
    return {nSlot, true};
}
