/*
 * Fixture for tests that work on real files. The constructor makes the folder and points an
 * environment variable to "home" below it; the destructor restores the variable before it deletes
 * the folder. Names given to the helpers are relative to the folder.
 */
#pragma once

#include "win32.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>

/// Gives each test an empty folder of its own, which is also the user's folder, and removes it afterwards.
class TestFolder : public testing::Test
{
protected:
    TestFolder()
    {
        // mkdtemp writes the final name over the X's, so this has to be an array that can be
        // changed.
        char szName[] = "/tmp/tarnwell_test_XXXXXX";
        m_Folder = mkdtemp(szName);
        const char* szHome = getenv("TARNWELL_HOME");
        m_OldHome = szHome ? szHome : "";
        setenv("TARNWELL_HOME", (m_Folder + "/home").c_str(), 1);
    }

    ~TestFolder() override
    {
        // An empty old value stands for a variable that was not set.
        m_OldHome.empty() ? unsetenv("TARNWELL_HOME") : setenv("TARNWELL_HOME", m_OldHome.c_str(), 1);
        std::filesystem::remove_all(m_Folder);
    }

    std::string Linux(const std::string& name) const { return m_Folder + "/" + name; }
    std::string Drive(const std::string& name) const { return ToDrivePath(Linux(name)); }

    void Write(const std::string& name, const std::string& content) const
    {
        std::filesystem::create_directories(std::filesystem::path(Linux(name)).parent_path());
        // A link at this name is removed itself, so the new content does not go into the file it
        // points to.
        std::filesystem::remove(Linux(name));   // much faster than emptying it
        std::ofstream(Linux(name), std::ios::binary) << content;
    }

    std::string Read(const std::string& name) const
    {
        // A missing file reads as an empty text.
        std::ifstream file(Linux(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::string m_Folder;

private:
    std::string m_OldHome;
};
