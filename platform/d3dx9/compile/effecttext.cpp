#include "effecttext.h"
#include "glslang.h"
#include "macrolimit.h"
#include "wintext.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <map>

void SourceText::AddLine(std::string_view line, TextPlace place)
{
    m_Text.append(line).push_back('\n');
    m_Places.push_back(place);
}

void SourceText::AddLines(std::string_view lines, const SourceText& source, size_t firstLine)
{
    for (size_t line = firstLine; !lines.empty(); line++) {
        const size_t end = std::min(lines.find('\n'), lines.size());
        AddLine(lines.substr(0, end), source.GetPlace(line));
        lines.remove_prefix(std::min(end + 1, lines.size()));
    }
}

TextPlace SourceText::GetPlace(size_t line) const { return m_Places.empty() ? TextPlace() : m_Places[std::min(line, m_Places.size() - 1)]; }

std::string EffectSource::Describe(TextPlace place, const std::string& error) const
{
    const std::string& file = files[size_t(place.file) < files.size() ? size_t(place.file) : 0];
    return file + "(" + std::to_string(std::max(place.line, 1)) + "): error: " + error + "\n";
}

namespace {

/// Hands the compiler's questions for files to the program's handler, and ends where macros grow too much.
class Includer : public glslang::TShader::Includer
{
public:
    Includer(ID3DXInclude* pInclude, MacroLimit& macros) : m_pInclude(pInclude), m_Macros(macros) {}

    const std::optional<CompilerMessage>& GetRefusal() const { return m_Refusal; }

    IncludeResult* includeLocal(const char* name, const char* includer, size_t depth) override
    {
        return Open(D3DXINC_LOCAL, name, includer, depth);
    }

    IncludeResult* includeSystem(const char* name, const char* includer, size_t depth) override
    {
        // A local name that was not found is asked for again in this form.
        return m_bFailed ? nullptr : Open(D3DXINC_SYSTEM, name, includer, depth);
    }

    void releaseInclude(IncludeResult* result) override
    {
        if (!result)
            return;
        m_pInclude->Close(result->headerData);
        delete result;
    }

private:
    IncludeResult* Open(D3DXINCLUDE_TYPE type, const char* name, const char* includer, size_t depth)
    {
        constexpr size_t DEEPEST = 32;   // files that include each other never end
        constexpr size_t MOST_BYTES = 16 << 20, BYTES_A_FILE = 1000;   // of all files; opening one costs as much as a long text
        const void* data = nullptr;
        UINT bytes = 0;
        const auto parent = m_Opened.find(includer);
        m_bFailed = !m_pInclude || depth > DEEPEST || m_nBytes > MOST_BYTES ||
                    FAILED(m_pInclude->Open(type, name, parent == m_Opened.end() ? nullptr : parent->second, &data, &bytes)) || !data;
        if (m_bFailed)
            return nullptr;
        m_Refusal = m_Macros.Add(name, {static_cast<const char*>(data), bytes});
        if (m_Refusal) {
            m_pInclude->Close(data);
            m_bFailed = true;
            return nullptr;
        }
        m_Opened[name] = data;
        m_nBytes += bytes + BYTES_A_FILE;
        return new IncludeResult(name, static_cast<const char*>(data), bytes, nullptr);
    }

    ID3DXInclude* m_pInclude;
    MacroLimit& m_Macros;
    std::optional<CompilerMessage> m_Refusal;
    std::map<std::string, const void*> m_Opened;
    size_t m_nBytes = 0;
    bool m_bFailed = false;
};

int FindFile(std::vector<std::string>& files, std::string_view name)
{
    const auto found = std::find(files.begin(), files.end(), name);
    if (found != files.end())
        return int(found - files.begin());
    files.emplace_back(name);
    return int(files.size()) - 1;
}

/// Takes the lines with "#" out, which name file and line of what follows.
void ReadOrigins(std::string_view text, EffectSource& source)
{
    TextPlace place = {0, 1};
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        text.remove_prefix(std::min(text.size(), line.size() + 1));
        constexpr std::string_view ORIGIN = "#line ";
        if (!line.starts_with('#')) {
            source.text.AddLine(line, place);
            place.line++;
        } else if (line.starts_with(ORIGIN)) {
            place.line = atoi(std::string(line.substr(ORIGIN.size())).c_str());
            const size_t open = line.find('"'), close = line.rfind('"');
            if (open < close && close != line.npos)
                place.file = FindFile(source.files, line.substr(open + 1, close - open - 1));
        } else {
            place.line++;
        }
    }
}

}

void Preprocess(std::string_view text, const char* fileName, const D3DXMACRO* macros, ID3DXInclude* include, EffectSource& source)
{
    UseGlslang();
    source.files = {fileName};
    std::string definitions;
    for (; macros && macros->Name; macros++)
        definitions += "#define " + std::string(macros->Name) + " " + (macros->Definition ? macros->Definition : "") + "\n";

    // A closing zero belongs to many texts in memory.
    text = text.substr(0, text.find('\0'));
    const std::string withEnd = std::string(text) + "\n";
    const char* start = withEnd.data();
    const int length = int(withEnd.size());
    glslang::TShader shader(EShLangFragment);
    shader.setPreamble(definitions.c_str());
    shader.setStringsWithLengthsAndNames(&start, &length, &fileName, 1);
    const auto refuse = [&](const CompilerMessage& message) {
        throw EffectError({message.file.empty() ? 0 : FindFile(source.files, message.file), message.line}, message.text);
    };
    MacroLimit macroLimit;
    macroLimit.Add("", definitions);
    if (const auto refusal = macroLimit.Add(fileName, withEnd))
        refuse(*refusal);
    Includer includer(include, macroLimit);
    std::string preprocessed;
    if (!shader.preprocess(GetDefaultResources(), SHADER_VERSION, ENoProfile, false, false, SHADER_MESSAGES, &preprocessed, includer))
        refuse(includer.GetRefusal() ? *includer.GetRefusal() : FindFirstError(shader.getInfoLog()));
    ReadOrigins(preprocessed, source);
}

bool Token::IsWord(const char* lowerCase) const
{
    return kind == TokenKind::Word && text.size() == strlen(lowerCase) && _strnicmp(text.data(), lowerCase, text.size()) == 0;
}

std::vector<Token> Tokenize(const SourceText& source)
{
    const std::string& text = source.GetText();
    const auto isWord = [](char c) { return isalnum(BYTE(c)) || c == '_' || (c & 0x80); };
    std::vector<Token> tokens;
    size_t at = 0, line = 0;
    while (at < text.size()) {
        const char c = text[at];
        if (isspace(BYTE(c)) || c == '\0') {
            line += c == '\n';
            at++;
            continue;
        }
        Token token;
        size_t end = at + 1;
        if (c == '"') {
            end = text.find_first_of("\"\n", at + 1);
            if (end == text.npos || text[end] == '\n')
                throw EffectError(source.GetPlace(line), "text without an end");
            end++;
            token.kind = TokenKind::String;
        } else if (isdigit(BYTE(c)) || (c == '.' && isdigit(BYTE(text[at + 1])))) {
            const bool hexadecimal = (text[at + 1] | 32) == 'x';
            while (isWord(text[end]) || text[end] == '.' ||
                   (!hexadecimal && (text[end - 1] | 32) == 'e' && (text[end] == '-' || text[end] == '+')))
                end++;
            token.kind = TokenKind::Number;
        } else if (isWord(c)) {
            while (isWord(text[end]))
                end++;
            token.kind = TokenKind::Word;
        } else {
            token.kind = TokenKind::Sign;
        }
        token.text = std::string_view(text).substr(at, end - at);
        token.offset = at;
        token.line = line;
        token.place = source.GetPlace(line);
        tokens.push_back(token);
        at = end;
    }
    Token last;
    last.offset = text.size();
    last.place = tokens.empty() ? source.GetPlace(0) : tokens.back().place;
    tokens.push_back(last);
    return tokens;
}
