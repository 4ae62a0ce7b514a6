#pragma once

#include <memory>
#include <string>

// Files that lie beside the saved ones while a program saves.

/// Tells other programs that such a file is needed; it ends with the program, however that ends.
class FileHold
{
public:
    explicit FileHold(int nFile) : m_nFile(nFile) {}
    ~FileHold();
    FileHold(const FileHold&) = delete;
    FileHold& operator=(const FileHold&) = delete;

private:
    int m_nFile;   // -1: it could not be opened
};

/// A name beside the target that nothing has yet. Linux paths.
std::string GetFreeName(const std::string& target);
/// null: somebody took the new file for a leftover before it was held.
std::shared_ptr<const FileHold> HoldFile(const std::string& path);

/// Removes what programs that were killed left beside the target, unless a save that can still be completed may need it.
void RemoveLeftovers(const std::string& target);
