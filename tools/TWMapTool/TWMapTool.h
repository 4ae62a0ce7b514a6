#pragma once
#include "ToolApp.h"

/// The program in which stages are made.
class CTWMapToolApp : public CToolApp
{
public:
    CTWMapToolApp() : CToolApp("Quillmarrow") {}
    static CTWMapToolApp& Get();

    bool InitInstance() override;
    int ExitInstance() override;

    /// Shows what was missing when a map was opened, if anything was, as a text file.
    void ShowErrorReport();

    CString m_strStartFolder;                    // without a backslash at its end
    std::map<CString, int> m_SkinReplacements;   // kinds that may replace others, by caption
    std::vector<CString> m_Errors;               // one per line, since the last report
    SIZE m_ViewSize = {0, 0};                    // of the map view when it was last closed

private:
    void OnAppAbout() override;
};
