#pragma once
#include <cstdarg>
#include <string>
#include <vector>
#include "singleton.h"

class C3DDevice;

/// The on-screen console: the last 500 lines, in a panel over the top third of the screen. While it exists, it also shows what
/// TwConsolePrint prints.
class CTwDebugConsole : public CSingleton<CTwDebugConsole>
{
public:
    CTwDebugConsole();
    ~CTwDebugConsole();
    void Init(C3DDevice* pDevice);
    void Print(const char* szFormat, ...) __attribute__((format(printf, 2, 3)));
    void PrintV(const char* szFormat, va_list pArgs);
    void AddLine(const char* szText);
    /// While the console is open, its last line is the one that is typed: the report comes above it.
    void AddReport(const char* szText);
    void SetLastLine(const char* szText);
    void RemoveLastLine();
    /// Positive scrolls back in time.
    void Scroll(int nLines);
    void Render();
    bool IsVisible() const { return m_bVisible; }
    void SetVisible(bool bVisible) { m_bVisible = bVisible; }

private:
    static constexpr int MAX_LINES = 500;

    std::vector<std::string> m_Lines{MAX_LINES};   // a ring
    int m_nNewest = -1;
    int m_nCount = 0;
    int m_nScroll = 0;
    int m_nPanelWidth = 0;
    int m_nPanelHeight = 0;
    int m_nVisibleLines = 0;
    bool m_bVisible = false;
};
