/*
 * Effects share handles through tables that live as long as the process: equal names, or equal
 * technique or pass numbers, give the same pointer, so handles can be compared directly.
 */
#include "effecthandles.h"

#include <deque>
#include <map>

namespace {

// Handles point into these: neither moves its entries.
std::map<std::string, D3DXName, std::less<>>& Names()
{
    static std::map<std::string, D3DXName, std::less<>> names;
    return names;
}

std::deque<D3DXName>& Indices(D3DXName::Kind kind)
{
    static std::deque<D3DXName> techniques, passes;
    return kind == D3DXName::Technique ? techniques : passes;
}

}

D3DXHANDLE InternName(const std::string& name)
{
    const auto [entry, bIsNew] = Names().try_emplace(name);
    // Only a new name gets a number, taken after the insertion: the first is 1 - 1 = 0.
    if (bIsNew)
        entry->second = {D3DXName::Parameter, UINT(Names().size()) - 1, name};
    return &entry->second;
}

D3DXHANDLE FindName(const char* szName)
{
    const auto found = Names().find(std::string_view(szName));
    return found == Names().end() ? nullptr : &found->second;
}

D3DXHANDLE InternIndex(D3DXName::Kind kind, UINT nIndex)
{
    std::deque<D3DXName>& indices = Indices(kind);
    // Fills every gap up to `nIndex`, so an entry's position equals its number.
    while (indices.size() <= nIndex)
        indices.push_back({kind, UINT(indices.size()), ""});
    return &indices[nIndex];
}
