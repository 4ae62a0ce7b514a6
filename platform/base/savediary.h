#pragma once

#include "filesave.h"

/// Goes on to the first step that fails and gives its error and file; 0: all are taken. A step that was taken before counts as taken.
int TakeSteps(const std::vector<SaveStep>& steps, std::string& failed);

/// Whether a program ended in the middle of a save that FinishSaves has still to complete, or one is saving just now.
bool HasUnfinishedSaves();

/// Steps written down in the user's folder before they are taken, so that they can be completed when the program ends in between.
/// As long as this program lives, no other one touches them.
class SaveDiary
{
public:
    SaveDiary() = default;
    ~SaveDiary();
    SaveDiary(const SaveDiary&) = delete;
    SaveDiary& operator=(const SaveDiary&) = delete;

    /// In the place of what was written before. false: that still stands.
    bool Write(const std::vector<SaveStep>& steps);
    void Remove();

private:
    std::string m_Path;
    int m_nFile = -1;   // open and locked
};
