#pragma once

#include <string>

/// An error in the use of a window's list of children.
class TwUiException
{
public:
    explicit TwUiException(const char* szText) : m_Text(szText) {}
    virtual ~TwUiException() = default;

    const char* GetText() const { return m_Text.c_str(); }

private:
    std::string m_Text;
};
