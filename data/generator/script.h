#pragma once
#include <filesystem>
#include <string>
#include <vector>

#include "Parser.h"
#include "d3dx9math.h"

/// Reads one of the generator's text sources, word by word. Whatever is not as expected ends the run with file and line.
class Script
{
public:
    explicit Script(const std::filesystem::path& path);

    bool IsEnd() const { return m_Place == m_List.end(); }
    /// Takes the next word if it is this one.
    bool Accept(const char* szWord);
    bool IsNumber() const;
    bool IsText() const;

    std::string GetWord();
    std::string GetText();   // in quotes
    float GetNumber();
    int GetInt();
    D3DXVECTOR3 GetVector();
    /// The number and the name that begin an entry. Maps hold the number, so it must follow those of the names before: two people
    /// may have added an entry each.
    std::string GetNumbered(int nFirst, std::vector<std::string>& before);

    [[noreturn]] void Fail(const std::string& reason) const;

private:
    std::string m_Path;
    CTokenList m_List;
    CTokenList::iterator m_Place;
};
