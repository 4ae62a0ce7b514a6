// Hand-written files: texts go to the code page of the programs that read them.
#include "assemble.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <sstream>
#include <stdexcept>
#include <utility>

#include "TwLanguage.h"
#include "maker.h"
#include "twfilestream.h"
#include "versions.h"
#include "winpath.h"
#include "wintext.h"

namespace {

namespace fs = std::filesystem;

/// Sources of the generator, which programs never see.
const char* const GENERATOR_FOLDERS[] = {"generator", "tests", "models", "skeletons", "motions", "effects", "pictures"};
const char* const GENERATOR_FILES[] = {"CMakeLists.txt", "units.txt",    "props.txt",     "cameras.txt",
                                       "default.cam",    "Greyford.map", "Greyford.trig", "prop/SkinList.dat"};

constexpr BYTE FIRST_OF_THREE = 0xE0;   // begins a letter of three bytes in UTF-8, as Korean and Japanese ones are

bool IsGeneratorSource(const fs::path& name)
{
    const auto is = [](const fs::path& part) { return [=](const char* szText) { return part == szText; }; };
    return std::any_of(std::begin(GENERATOR_FOLDERS), std::end(GENERATOR_FOLDERS), is(*name.begin())) ||
           std::any_of(std::begin(GENERATOR_FILES), std::end(GENERATOR_FILES), is(name));
}

/// 0: no text, so the file is copied as it is.
int GetCodePage(const fs::path& name, const std::string& content)
{
    if (name.extension() == ".xml" || content.find('\0') != std::string::npos)
        return 0;
    const std::string text = name.generic_string();
    const bool bJapanese = text.starts_with("text/JPN/") || name.stem().string().ends_with("_JPN");
    return bJapanese ? CP_JAPANESE : text.starts_with("text/ENG/") ? CP_WESTERN : CP_KOREAN;
}

/// Whether a line of a text in a code page is UTF-8. Read in the code page it would become other letters.
bool IsUtf8Line(const std::string& line, int nCodePage)
{
    const std::string encoded = EncodeText(line, nCodePage);
    return IsUtf8(line) && encoded != line && ToUtf8(encoded, nCodePage) == line;
}

}

void AssembleFiles(const fs::path& source, Output& output)
{
    std::vector<fs::path> names;
    for (const auto& entry : fs::recursive_directory_iterator(source))
        if (entry.is_regular_file())
            names.push_back(entry.path().lexically_relative(source));
    std::sort(names.begin(), names.end());
    for (const fs::path& name : names) {
        if (IsGeneratorSource(name))
            continue;
        std::ifstream file(source / name, std::ios::binary);
        const std::string content(std::istreambuf_iterator<char>(file), {}), text = ConvertForSources(name, content);
        const auto write = [&](CTwDataStream& stream) { stream.Write(text.data(), DWORD(text.size()), 1); };
        if (text != content && !IsCommitted(source, name) && TwSaveStream(ToDrivePath((source / name).string()).c_str(), write))
            std::printf("brought to UTF-8, as all sources are: %s\n", (source / name).c_str());
        output.PutSource("data/" + name.generic_string(), ConvertForPrograms(name, text));
    }
}

static const Maker FILES("assemble", AssembleFiles);

std::string ConvertForSources(const fs::path& name, const std::string& content)
{
    const int nCodePage = GetCodePage(name, content);
    if (!nCodePage || IsUtf8(content))
        return content;
    // Version control may have brought lines of both together.
    std::istringstream lines(content);
    std::string text;
    int nLine = 1;
    for (std::string line; std::getline(lines, line); ++nLine) {
        if (!IsUtf8Line(line, nCodePage)) {
            const std::string saved = std::exchange(line, ToUtf8(line, nCodePage));
            if (EncodeText(line, nCodePage) != saved)
                return content;   // no text, or with letters that only programs can write
        } else if (std::none_of(line.begin(), line.end(), [](char c) { return BYTE(c) >= FIRST_OF_THREE; })) {
            throw std::runtime_error(name.string() + ", line " + std::to_string(nLine) + ": may be UTF-8 or in code page " +
                                     std::to_string(nCodePage) + ", as other lines are; save all as UTF-8");
        }
        text += line + (lines.eof() ? "" : "\n");
    }
    return text;
}

std::string ConvertForPrograms(const fs::path& name, const std::string& content)
{
    const int nCodePage = GetCodePage(name, content);
    if (!nCodePage || !IsUtf8(content))
        return content;
    std::string text = EncodeText(content, nCodePage);
    if (ToUtf8(text, nCodePage) != content)
        throw std::runtime_error(name.string() + ": has characters that code page " + std::to_string(nCodePage) + " lacks");
    return text;
}
