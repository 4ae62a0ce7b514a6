#include "script.h"

#include <fstream>
#include <iterator>
#include <sstream>
#include <stdexcept>

#include "wintext.h"

Script::Script(const std::filesystem::path& path) : m_Path(path.string())
{
    std::ifstream file(path, std::ios::binary);
    const std::string text(std::istreambuf_iterator<char>(file), {});
    std::istringstream stream(FromUtf8(text));
    CParser parser;
    parser.Initialize(true);
    if (!parser.ParseStream(stream, m_List) || !parser.ProcessHeaders(m_List) || !parser.ProcessMacros(m_List))
        throw std::runtime_error(m_Path + ": " + parser.GetLastError());
    m_Place = m_List.begin();
}

void Script::Fail(const std::string& reason) const
{
    const int nLine = IsEnd() ? 0 : m_Place->GetLine();
    throw std::runtime_error(m_Path + ":" + std::to_string(nLine) + ": " + reason);
}

bool Script::Accept(const char* szWord)
{
    if (IsEnd() || m_Place->IsString() || m_Place->GetText() != std::string_view(szWord))
        return false;
    ++m_Place;
    return true;
}

bool Script::IsNumber() const { return !IsEnd() && (m_Place->IsInteger() || m_Place->GetType() == CToken::REAL); }

bool Script::IsText() const { return !IsEnd() && m_Place->IsString(); }

std::string Script::GetWord()
{
    if (IsEnd() || m_Place->IsString() || IsNumber())
        Fail("a word is missing");
    return (m_Place++)->GetText();
}

std::string Script::GetText()
{
    if (!IsText())
        Fail("a text in quotes is missing");
    return (m_Place++)->GetString();
}

float Script::GetNumber()
{
    if (!IsNumber())
        Fail("a number is missing");
    const CToken& token = *m_Place++;
    return token.IsInteger() ? float(token.GetInteger()) : token.GetReal();
}

int Script::GetInt()
{
    if (IsEnd() || !m_Place->IsInteger())
        Fail("a whole number is missing");
    return (m_Place++)->GetInteger();
}

D3DXVECTOR3 Script::GetVector()
{
    const float x = GetNumber(), y = GetNumber();
    return {x, y, GetNumber()};
}

std::string Script::GetNumbered(int nFirst, std::vector<std::string>& before)
{
    const int nNumber = GetInt(), nFree = nFirst + int(before.size());
    const std::string name = IsText() ? m_Place->GetString() : "";
    if (nNumber >= nFirst && nNumber < nFree)
        Fail("\"" + name + "\" has the number of \"" + before[nNumber - nFirst] + "\": give it " + std::to_string(nFree) +
             ", and choose it again in the maps that were made with it");
    if (nNumber != nFree)
        Fail("\"" + name + "\" has the number " + std::to_string(nNumber) + ", but there is no " + std::to_string(nFree));
    before.push_back(GetText());
    return name;
}
