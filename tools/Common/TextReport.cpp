#include "TextReport.h"
#include "toolkit.h"

void ShowTextReport(const char* szPath)
{
    if (!OpenTextEditor(szPath))
        AfxMessageBox((CString(szPath) + "\nThe text editor does not start.\n" + GetErrorText(GetLastError())).c_str(),
                      MB_OK | MB_ICONWARNING);
}

bool SaveTextReport(const char* szPath, const std::string& strText)
{
    FILE* pFile = OpenTextFile(GetSavePath(szPath).c_str(), "w");
    if (!pFile)
        return false;
    const bool bWritten = fwrite(strText.data(), 1, strText.size(), pFile) == strText.size();
    return (fclose(pFile) == 0) & bWritten && CommitSave(szPath);
}

void HeightGridText::Set(int nMapWidth, int nMapHeight, const SHORT* pHeights)
{
    m_nColumns = nMapWidth + 1;
    m_nRows = nMapHeight + 1;
    m_Heights.assign(pHeights, pHeights + static_cast<size_t>(m_nColumns) * m_nRows);
}

bool HeightGridText::Write(const char* szPath) const
{
    std::string strText = std::to_string(m_nColumns) + ' ' + std::to_string(m_nRows) + '\n';
    for (const float fHeight : m_Heights)
        strText += std::to_string(fHeight) + '\n';   // as %f writes it
    return SaveTextReport(szPath, strText);
}
