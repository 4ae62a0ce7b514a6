#pragma once
#include <string>
#include <vector>

/// Turns the game's scripts and tables into binary token files beside them. Works below data\ of the current folder.
class ScriptBaker
{
public:
    ScriptBaker();

    /// Arguments such as "-ai" choose what is converted; without any it is everything.
    void Run(const std::vector<std::string>& arguments);

private:
    void BakeFolder(const char* szFolder, const char* szPattern, const char* szBinaryMark, const char* szExtension);
    void BakePartsTables();
    void BakeFile(const std::string& name, const std::string& output);

    std::string m_Data;   // the data folder, with a backslash at its end
};
