#include "TokenArray.h"
#include "filesave.h"
#include "twdiagnostics.h"
#include "twfileio.h"
#include "twfilestream.h"
#include "twmemorystream.h"

#include <algorithm>
#include <cstdlib>
#include <memory>

namespace {

constexpr int stampTolerance = 5;
constexpr int longestName = 256;   // with its zero byte
constexpr DWORD smallestToken = 12;

bool ReadTokens(CTwDataStream& stream, std::vector<CToken>& tokens)
{
    int count = 0;
    if (!stream.ReadValue(count) || count < 0 || DWORD(count) > stream.GetLeft() / smallestToken)
        return false;
    tokens.resize(count);
    return std::all_of(tokens.begin(), tokens.end(), [&](CToken& token) { return token.Read(stream); });
}

bool ReadNames(CTwDataStream& stream, std::vector<std::string>& names)
{
    int count = 0;
    if (!stream.ReadValue(count) || count < 0 || DWORD(count) > stream.GetLeft() / sizeof(int))
        return false;
    for (int i = 0; i < count; ++i) {
        int length = 0;
        char name[longestName + 1] = {};
        if (!stream.ReadValue(length) || length < 0 || length > longestName || DWORD(length) > stream.GetLeft())
            return false;
        stream.Read(name, length, 0);
        names.push_back(name);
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

bool CTokenArray::SaveBinary(const char* path, int stamp) const
{
    FileSave save(path);
    CTwFileStream stream(save.GetPath(), 4);
    if (!stream.IsValid())
        return false;
    stream.WriteValue(GetCount());
    for (const CToken& token : m_pToken)
        token.Write(stream);
    stream.WriteValue(GetFileCount());
    for (const std::string& name : m_FileNames) {
        const int length = std::min(int(name.size()) + 1, longestName);
        stream.WriteValue(length);
        stream.Write(name.substr(0, length - 1).c_str(), length, 0);
    }
    stream.WriteValue(stamp);
    stream.Close();
    if (!save.CommitCache())
        return false;
    TwTrace("%s Binary Parser File Save...\n", path);
    return true;
}

bool CTokenArray::LoadBinary(const char* path, int expectedStamp)
{
    if (!TwAssert(m_nCurIndex == -1, "m_pToken == 0"))
        return false;
    const CTwFileData file(path);
    if (!file)
        return false;
    CTwMemoryStream stream(file.GetData(), file.GetSize());
    if (expectedStamp != -1) {
        int stamp = 0;
        stream.Seek(-int(sizeof stamp), 2);
        if (!stream.ReadValue(stamp) || std::abs(int64_t(stamp) - expectedStamp) > stampTolerance)
            return false;
        stream.Seek(0, 0);
    }
    CTokenArray loaded;
    if (!ReadTokens(stream, loaded.m_pToken) || !ReadNames(stream, loaded.m_FileNames)) {
        TwDebugPrint("%s is damaged\n", path);
        return false;
    }
    loaded.m_nCurIndex = 0;
    *this = std::move(loaded);
    return true;
}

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
    static const CToken empty;
    return m_nCurIndex >= 0 && m_nCurIndex < GetCount() ? m_pToken[m_nCurIndex] : empty;
}

std::string CTokenArray::GetTokenText() const
{
    TwAssert(m_nCurIndex >= 0, "m_nCurIndex >= 0");
    return DescribeToken(GetToken(), GetFileName(GetToken().GetFile()));
}

const char* CTokenArray::GetFileName(int index) const { return index >= 0 && index < GetFileCount() ? m_FileNames[index].c_str() : ""; }

int CTokenArray::FindFileName(const char* name) const
{
    const auto found = std::find(m_FileNames.begin(), m_FileNames.end(), name);
    return found == m_FileNames.end() ? -1 : int(found - m_FileNames.begin());
}
