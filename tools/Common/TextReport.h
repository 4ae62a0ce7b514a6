#pragma once
#include "filesave.h"
#include "wintypes.h"
#include <string>
#include <vector>

/// As SaveTextFile, in the code that text editors expect and with paths as people know them.
bool SaveTextReport(const char* szPath, const std::string& text);
/// Opens a report in the user's text editor and goes on; tells the user when that fails.
void ShowTextReport(const char* szPath);

/// Terrain heights as text for modelling programs.
class HeightGridText
{
public:
    /// The grid has one vertex more than cells each way, row by row.
    void Set(int nMapWidth, int nMapHeight, const SHORT* pHeights);
    bool Write(const char* szPath) const;   // as SaveTextFile

private:
    int m_nColumns = 0;
    int m_nRows = 0;
    std::vector<float> m_Heights;
};
