#pragma once
#include "glslang.h"

#include <deque>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

/// Finds macros that grow without reason before the compiler library expands them, which knows no limit. Conditions are not
/// judged: of several definitions of a name, all count.
class MacroLimit
{
public:
    /// Expands all files so far with the definitions of all; an error names the place where too much begins.
    std::optional<CompilerMessage> Add(const std::string& fileName, std::string_view text);

private:
    struct Macro;

    /// The macros that a word came out of; they are not expanded in it again.
    struct Origin
    {
        std::string_view macro;
        const Origin* outer;
    };

    struct Word
    {
        std::string_view text;
        int line = 0;
        bool startsLine = false;
        const Origin* origin = nullptr;
        int depth = 0;
    };

    struct Macro
    {
        bool hasArguments = false;
        std::vector<std::string_view> arguments;
        std::vector<Word> body;
    };

    struct File
    {
        std::string name;
        std::vector<Word> words;   // without definitions
    };

    static std::vector<Word> Split(std::string_view text);
    void Define(const std::vector<Word>& line);
    /// The line where the limit is passed, or 0.
    int FindTooMuch(const File& file);
    /// `rest`: what follows, the next word last.
    bool Expand(const Word& name, const std::vector<Macro>& macros, std::vector<Word>& rest);
    bool Replace(const Word& name, const Macro& macro, const std::vector<std::vector<Word>>& values, std::vector<Word>& out);
    bool Count(size_t nBytes);

    std::set<std::string, std::less<>> m_Texts;
    std::deque<std::string> m_Joined;
    std::deque<Origin> m_Origins;
    std::map<std::string_view, std::vector<Macro>> m_Macros;
    std::vector<File> m_Files;
    size_t m_nGrown = 0;
};
