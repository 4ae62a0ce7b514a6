#include "TextReport.h"
#include "toolkit.h"

void ShowTextReport(const char* szPath)
{
    if (!OpenTextEditor(szPath))
        AfxMessageBox((CString(szPath) + "\nThe text editor does not start.\n" + GetErrorText(GetLastError())).c_str(),
                      MB_OK | MB_ICONWARNING);
}

void HeightGridText::Set(int nMapWidth, int nMapHeight, const SHORT* pHeights)
{
    m_nColumns = nMapWidth + 1;
    m_nRows = nMapHeight + 1;
    m_Heights.assign(pHeights, pHeights + static_cast<size_t>(m_nColumns) * m_nRows);
}

bool HeightGridText::Write(const char* szPath) const
{
    FILE* pFile = OpenTextFile(GetSavePath(szPath).c_str(), "w");
    if (!pFile)
        return false;
    fprintf(pFile, "%d %d\n", m_nColumns, m_nRows);
    for (const float fHeight : m_Heights)
        fprintf(pFile, "%f\n", static_cast<double>(fHeight));
    const bool bWritten = !ferror(pFile);
    return (fclose(pFile) == 0) & bWritten && CommitSave(szPath);
}
