#pragma once

#include <functional>
#include <string>
#include <vector>

/// While it lives, one operation of this process that changes the disk fails, below one folder and in the user's folder. It is
/// counted over all threads.
class DiskFaults
{
public:
    enum Kind
    {
        ONE_FAILS,
        PROGRAM_ENDS   // nothing reaches the disk from there on, as if the program had ended
    };

    /// nOperation: the first is 1.
    DiskFaults(const std::string& linuxFolder, int nOperation, Kind kind, int nError);
    ~DiskFaults();
    DiskFaults(const DiskFaults&) = delete;
    DiskFaults& operator=(const DiskFaults&) = delete;

    /// What failed, such as "rename /tmp/x/a.txt"; empty: fewer operations were made.
    std::string GetFailed() const;
};

/// How a test saves a document.
struct SaveTrial
{
    std::string folder;                // Linux path
    std::vector<std::string> files;    // names in it that belong to the document
    std::function<void()> change;      // gives the document a content that it never had, in all of its files
    std::function<bool()> save;        // as the user does it; true: it counts as saved
    std::function<bool()> wasTold;     // the user has read a message since the last call
};

/// Saves again and again, with each disk operation failing in turn and with the program ending there: each time all files are old
/// or all are new, and what was not saved is told and can be saved afterwards.
void ExpectWholeSaves(const SaveTrial& trial);
