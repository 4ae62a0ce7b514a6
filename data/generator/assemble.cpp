// Hand-written files: texts go to the code page of the programs that read them.
#include "assemble.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <stdexcept>

#include "TwLanguage.h"
#include "maker.h"
#include "wintext.h"

namespace {

namespace fs = std::filesystem;

/// Sources of the generator, which programs never see.
const char* const GENERATOR_FOLDERS[] = {"generator", "tests", "models", "skeletons", "motions", "effects", "pictures"};
const char* const GENERATOR_FILES[] = {"CMakeLists.txt", "units.txt", "props.txt", "cameras.txt", "Greyford.map", "Greyford.trig"};

bool IsGeneratorSource(const fs::path& name)
{
    const auto is = [](const fs::path& part) { return [=](const char* szText) { return part == szText; }; };
    return std::any_of(std::begin(GENERATOR_FOLDERS), std::end(GENERATOR_FOLDERS), is(*name.begin())) ||
           std::any_of(std::begin(GENERATOR_FILES), std::end(GENERATOR_FILES), is(name));
}

/// 0: the file is copied as it is, like all that the tools save.
int GetCodePage(const fs::path& name, const std::string& content)
{
    if (name.extension() == ".xml" || content.find('\0') != std::string::npos || !IsUtf8(content))
        return 0;
    const std::string text = name.generic_string();
    const bool bJapanese = text.starts_with("text/JPN/") || name.stem().string().ends_with("_JPN");
    return bJapanese ? CP_JAPANESE : text.starts_with("text/ENG/") ? CP_WESTERN : CP_KOREAN;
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
        const std::string text(std::istreambuf_iterator<char>(file), {});
        output.PutSource("data/" + name.generic_string(), ConvertForPrograms(name, text));
    }
}

const Maker FILES("assemble", AssembleFiles);

}

std::string ConvertForPrograms(const fs::path& name, const std::string& content)
{
    const int nCodePage = GetCodePage(name, content);
    if (!nCodePage)
        return content;
    std::string text = EncodeText(content, nCodePage);
    if (ToUtf8(text, nCodePage) != content)
        throw std::runtime_error(name.string() + ": has characters that code page " + std::to_string(nCodePage) + " lacks");
    return text;
}
