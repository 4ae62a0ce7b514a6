/*
 * Saves reports and terrain heights as text files and opens reports in an editor. The height file
 * starts with the vertex counts, followed by one height per line.
 */
#include "TextReport.h"
#include "filereport.h"
#include "printtotext.h"
#include "toolkit.h"

bool SaveTextReport(const char* szPath, const std::string& text) { return SaveTextFile(szPath, ToShownUtf8(text)); }

void ShowTextReport(const char* szPath)
{
    if (!OpenTextEditor(szPath))
        ReportFile(szPath, "No text editor could be started.");
}

void HeightGridText::Set(int nMapWidth, int nMapHeight, const SHORT* pHeights)
{
    m_nColumns = nMapWidth + 1;
    m_nRows = nMapHeight + 1;
    // Copied, so the caller's heights may go afterwards. 40 x 40 cells have 41 x 41 = 1681
    // vertices.
    m_Heights.assign(pHeights, pHeights + size_t(m_nColumns) * m_nRows);
}

bool HeightGridText::Write(const char* szPath) const
{
    std::string text = std::to_string(m_nColumns) + ' ' + std::to_string(m_nRows) + '\n';
    for (const float fHeight : m_Heights)
        text += std::to_string(fHeight) + '\n';   // as %f writes it
    return SaveTextFile(szPath, text);
}
