#pragma once

#include <cstddef>
#include <memory>
#include <string>
#include <vector>

// How every program saves. Names are drive paths; see winpath.h.
//
// One file: write to FileSave::GetPath(), close, Commit. Whole contents: SaveTextFile, SaveBinaryFile.
// Files that belong together: let a SaveSet live around whatever writes them (documents: SaveFiles in savefiles.h). Each
// FileSave in it is then only made ready, and SaveSet::Commit puts all of them in place, or none.
// Files that are read to be saved again: NoteFile, so that nobody's changes are overwritten unseen.

class FileHold;

/// New content of a file, written beside it under a name that no other file has. Destroyed before Commit has succeeded, it
/// leaves the old file as it was and nothing else. A link is replaced, never followed.
class FileSave
{
public:
    explicit FileSave(const char* szPath);
    ~FileSave();
    FileSave(const FileSave&) = delete;
    FileSave& operator=(const FileSave&) = delete;

    const char* GetPath() const { return m_Path.c_str(); }

    /// Puts the closed file in the place of the old one, whose permissions it takes over. A file that lacks bytes, because a
    /// write failed, is refused. false: GetLastError tells why.
    bool Commit();
    /// The same for files that are checked when read and can be made anew: it does not wait for the disk.
    bool CommitCache();

private:
    bool Finish(bool bLasting);
    int CheckWritten(bool bLasting) const;

    std::string m_Target;   // Linux paths
    std::string m_Written;
    std::string m_Path;   // drive path of m_Written
    std::shared_ptr<const FileHold> m_pHold;
    int m_nError = 0;
    bool m_bDone = false;
};

bool SaveBinaryFile(const char* szPath, const void* pData, size_t nBytes);
/// Line ends, LF in the text, become CR LF, but a file that had bare LFs keeps them.
bool SaveTextFile(const char* szPath, const std::string& text);

/// A file gets another's name or, without one, is removed. Linux paths.
struct SaveStep
{
    std::string from, to;
    std::shared_ptr<const FileHold> pHold = {};   // on a file that was made for this save
};

/// Files that are saved as one, by this thread. The main file is the one that the user named: it may be a link, whose target
/// is then replaced, and it changes last. A program that ends half-way through Commit leaves notes with which FinishSaves
/// completes the work. A set within a set adds its files, or its failure, to the outer one.
class SaveSet
{
public:
    explicit SaveSet(const char* szMainPath);
    ~SaveSet();
    SaveSet(const SaveSet&) = delete;
    SaveSet& operator=(const SaveSet&) = delete;

    /// false: no file has changed.
    bool Commit();
    bool IsPartOfAnother() const { return m_pOuter; }

    /// The first file that could not be written, empty if none, and why.
    std::string GetFailedPath() const;
    int GetError() const { return m_nError; }

    /// Old files that would be lost unseen: they changed since this program read or wrote them, could not be read, or lie
    /// beside a main file that is new.
    std::vector<std::string> GetUnseenFiles() const;

private:
    friend class FileSave;
    friend std::string GetNewestContent(const char* szPath);
    void Add(const SaveStep& file);
    void NoteFailure(const std::string& target, int nError);

    std::string m_Main;
    bool m_bMainIsNew;
    std::vector<SaveStep> m_Files;   // new file and target
    std::string m_Failed;
    int m_nError = 0;
    SaveSet* m_pOuter;
};

/// This program has read the file and may save it again; or it is there and could not be read, so that what was made in its
/// place must not replace it unasked.
void NoteFile(const char* szPath, bool bReadable = true);

/// Whether replacing the file would lose what this program has not read: it has changed since, or could not be read.
bool IsFileUnseen(const char* szPath);

/// Where this thread can read the file's newest content: while a SaveSet is being written, beside it.
std::string GetNewestContent(const char* szPath);

/// Completes the saves of programs that ended in the middle. false: a file could not be replaced; GetLastError tells why.
bool FinishSaves(std::string* pFailedPath = nullptr);
