/*
 * Copies a token list into an array that is read with a cursor, and keeps that array in a binary
 * file. Build or LoadBinary fills an empty array and sets the cursor to the first token; Clear
 * must come before it is filled again. SaveBinary writes the tokens, the file names and the stamp
 * in this order, each list behind its count, and LoadBinary depends on it.
 */
#include "TokenArray.h"
#include "filesave.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "twfilestream.h"
#include "twmemorystream.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int STAMP_TOLERANCE = 5;
constexpr int LONGEST_NAME = 256;   // with its zero byte
// A record without a value: type, line and file index of 4 bytes each. With 120 bytes left, a
// count above 10 is refused before memory is taken for it.
constexpr DWORD SMALLEST_TOKEN = 12;

bool ReadTokens(CTwDataStream& stream, std::vector<CToken>& tokens)
{
    int nCount = 0;
    if (!stream.ReadValue(nCount) || nCount < 0 || DWORD(nCount) > stream.GetLeft() / SMALLEST_TOKEN)
        return false;
    tokens.resize(nCount);
    return std::all_of(tokens.begin(), tokens.end(), [&](CToken& token) { return token.Read(stream); });
}

bool ReadNames(CTwDataStream& stream, std::vector<std::string>& names)
{
    int nCount = 0;
    if (!stream.ReadValue(nCount) || nCount < 0 || DWORD(nCount) > stream.GetLeft() / sizeof(int))
        return false;
    for (int i = 0; i < nCount; ++i) {
        int nLength = 0;
        // One byte more than the longest name, and zeroed, so the text ends even if the bytes from
        // the file hold no zero.
        char szName[LONGEST_NAME + 1] = {};
        if (!stream.ReadValue(nLength) || nLength < 0 || nLength > LONGEST_NAME || DWORD(nLength) > stream.GetLeft())
            return false;
        stream.Read(szName, nLength, 0);
        names.push_back(szName);
    }
    return true;
}

}

void CTokenArray::Clear() { *this = CTokenArray(); }

void CTokenArray::Build(const CTokenList& list)
{
    TwAssert(m_nCurIndex == -1, "m_pToken == 0");
    m_pToken.assign(list.begin(), list.end());
    m_FileNames.clear();
    for (int i = 0; i < list.GetFileCount(); ++i)
        m_FileNames.push_back(list.GetFileName(i));
    m_nCurIndex = 0;
}

bool CTokenArray::SaveBinary(const char* szPath, int nStamp) const
{
    FileSave save(szPath);
    CTwFileStream stream(save.GetPath(), CTwFileStream::WRITE);
    if (!stream.IsValid())
        return false;
    stream.WriteValue(GetCount());
    for (const CToken& token : m_pToken)
        token.Write(stream);
    stream.WriteValue(GetFileCount());
    for (const std::string& name : m_FileNames) {
        // The length counts the zero byte. A name of 300 characters gives min(301, 256) = 256, so
        // 255 characters and the zero are written, which ReadNames still accepts.
        const int nLength = std::min(int(name.size()) + 1, LONGEST_NAME);
        stream.WriteValue(nLength);
        stream.Write(name.substr(0, nLength - 1).c_str(), nLength, 0);
    }
    stream.WriteValue(nStamp);
    stream.Close();
    if (!save.CommitCache())
        return false;
    TwForgetFile(szPath);
    TwTrace("%s Binary Parser File Save...\n", szPath);
    return true;
}

bool CTokenArray::LoadBinary(const char* szPath, int nExpectedStamp)
{
    if (!TwAssert(m_nCurIndex == -1, "m_pToken == 0"))
        return false;
    const CTwFileData file(szPath);
    if (!file)
        return false;
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    if (nExpectedStamp != -1) {
        int nStamp = 0;
        // The stamp is the last value in the file, so an outdated file is turned down before its
        // tokens are parsed. The difference is taken in 64 bits, where two int stamps can't
        // overflow.
        stream.Seek(-int(sizeof nStamp), 2);
        if (!stream.ReadValue(nStamp) || std::abs(int64_t(nStamp) - nExpectedStamp) > STAMP_TOLERANCE)
            return false;
        stream.Seek(0, 0);
    }
    // Filled aside and moved over only when both parts were read, so damage leaves this array as
    // it was.
    CTokenArray loaded;
    if (!ReadTokens(stream, loaded.m_pToken) || !ReadNames(stream, loaded.m_FileNames)) {
        TwTellFile("%s is damaged", szPath);
        return false;
    }
    loaded.m_nCurIndex = 0;
    *this = std::move(loaded);
    return true;
}

// Stops one past the last token, where IsEnd is true and the empty token is returned; further
// calls stay there.
const CToken& CTokenArray::Next()
{
    if (m_nCurIndex < GetCount())
        ++m_nCurIndex;
    return GetToken();
}

const CToken& CTokenArray::Prev()
{
    if (m_nCurIndex > 0)
        --m_nCurIndex;
    return GetToken();
}

const CToken& CTokenArray::GetToken() const
{
    static const CToken empty{};
    return m_nCurIndex >= 0 && m_nCurIndex < GetCount() ? m_pToken[m_nCurIndex] : empty;
}

std::string CTokenArray::GetTokenText() const
{
    TwAssert(m_nCurIndex >= 0, "m_nCurIndex >= 0");
    return DescribeToken(GetToken(), GetFileName(GetToken().GetFile()));
}

const char* CTokenArray::GetFileName(int nIndex) const { return nIndex >= 0 && nIndex < GetFileCount() ? m_FileNames[nIndex].c_str() : ""; }

int CTokenArray::FindFileName(const char* szName) const
{
    const auto found = std::find(m_FileNames.begin(), m_FileNames.end(), szName);
    return found == m_FileNames.end() ? -1 : int(found - m_FileNames.begin());
}
