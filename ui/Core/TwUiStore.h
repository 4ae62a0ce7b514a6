#pragma once

#include <string>

/// Writes all windows to a layout file.
class TwUiStore
{
public:
    virtual ~TwUiStore() = default;

    virtual bool Save(const char* szPath);   // false: the old file stays
    static std::string GetText();            // of that file
};
