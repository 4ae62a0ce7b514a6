#pragma once
#include "TwUiClassIDManager.h"
#include <map>
#include <string>
#include <vector>

/// What the tables beside the layouts hold on the disk: class names, font looks, texture pieces, texts, and their headers. Only
/// tables that were changed here are written, so that what others have changed in the files meanwhile stays.
class CTableFiles
{
public:
    // After reading
    void NoteAll();
    void NoteClasses();

    /// Before Write: another copy of the tool may have named windows of its layouts since the table was read here. They also join
    /// the states to which the user can return.
    void TakeOverClasses(const std::vector<TwUiClassIDManager*>& history);
    /// The user saves: headers that are missing are written, too, though no table has changed.
    void WantHeaders();
    std::string GetFirstChanged() const;   // of those that need no layout; empty: none
    /// For SaveFiles. Class names go to the disk with the layout that has their windows.
    bool Write(bool bWithClasses);
    void OnSaved();

private:
    using Texts = std::map<std::string, std::string>;   // by path

    static Texts Collect(bool bClasses, bool bOthers);
    void Note(const Texts& texts);

    Texts m_Saved, m_Written;
    TwUiClassIDManager m_ClassesRead, m_ClassesWritten;   // as they stand on the disk, and after this save
};
