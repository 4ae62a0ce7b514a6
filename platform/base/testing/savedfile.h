#pragma once

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <functional>
#include <gtest/gtest.h>
#include <string>
#include <type_traits>

/// Whether a file that was saved long ago still opens: a test that writes a file and reads it back passes when both sides change
/// alike. szFile: from the source folder on. today: what the program saves for the same content. saveAgain: opens a file's bytes and
/// saves what it holds.
///
/// When a form changes on purpose, keep its file as an older form, and test a new one beside it: the test makes it and fails until
/// it is there.
template <class Bytes>
void ExpectSavedFileOpens(const char* szFile, const Bytes& today, const std::type_identity_t<std::function<Bytes(const Bytes&)>>& saveAgain,
                          bool bOlderForm = false)
{
    SCOPED_TRACE(szFile);
    const std::string path = std::string(SOURCE_DIR "/") + szFile;
    if (!std::filesystem::exists(path)) {
        std::filesystem::create_directories(std::filesystem::path(path).parent_path());
        std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(today.data()), std::streamsize(today.size()));
        ADD_FAILURE() << "The file was missing and has been made. Look at it and add it.";
    }
    std::ifstream file(path, std::ios::binary);
    const Bytes saved{std::istreambuf_iterator<char>(file), {}};
    const auto expectToday = [&](const Bytes& bytes, const char* szWrong) {
        const auto nFirst = std::mismatch(bytes.begin(), bytes.end(), today.begin(), today.end()).first - bytes.begin();
        EXPECT_TRUE(bytes == today) << szWrong << ", from byte " << nFirst << " on; it has " << bytes.size() << ", not " << today.size();
    };
    if (!bOlderForm)
        expectToday(saved, "The program saves something else now");
    expectToday(saveAgain(saved), "The file is read as something else");
}
