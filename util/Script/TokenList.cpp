/*
 * Keeps the file names of a token list free of duplicates and describes tokens for messages.
 */
#include "TokenList.h"

#include <algorithm>

void CTokenList::Clear()
{
    m_Tokens.clear();
    m_FileNames.clear();
}

int CTokenList::AddFileName(const std::string& name)
{
    const auto found = std::find(m_FileNames.begin(), m_FileNames.end(), name);
    // For an absent name this is the current size, which is the place that push_back gives it.
    const int nIndex = int(found - m_FileNames.begin());
    if (found == m_FileNames.end())
        m_FileNames.push_back(name);
    return nIndex;
}

const char* CTokenList::GetFileName(int nIndex) const { return nIndex >= 0 && nIndex < GetFileCount() ? m_FileNames[nIndex].c_str() : ""; }

std::string CTokenList::GetTokenText(const_iterator position) const { return DescribeToken(*position, GetFileName(position->GetFile())); }

std::string DescribeToken(const CToken& token, const char* szFileName)
{
    std::string text = token.ToString();
    if (token.GetLine())
        text += " at line " + std::to_string(token.GetLine()) + " in file " + szFileName;
    return text;
}
