#pragma once
#include "LayoutReferences.h"
#include "TextTableSet.h"
#include "TwUiClassIDManager.h"
#include "TwUiFontAttrManager.h"
#include "TwUiUVManager.h"
#include <functional>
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
    /// Those of the open layout's windows that the table lacks, too. They are in the table as it is here now.
    void NoteClassesOfLayout();

    /// Before Write: another copy of the tool may have named windows of its layouts since the table was read here. They also join
    /// the states to which the user can return. Gives old and new ids of windows that were made here. false: the table cannot be
    /// read whole.
    bool TakeOverClasses(const std::vector<TwUiClassIDManager*>& history, std::map<int, int>& moved);
    /// The user has agreed that such a table is replaced.
    void AllowClasses();
    /// Is told which of the rows that were made here got other numbers: old and new ones.
    using Renumber = std::function<void(LayoutReference, const std::map<int, int>&)>;
    /// The same for texts, font looks and texture pieces. Where the other program has changed the same ones, the user is asked.
    /// true: something came in.
    bool TakeOverOthers(const Renumber& renumber);
    /// The user saves: headers that are missing and tables that went away are written, too, though nothing has changed in them.
    void WantMissingFiles();
    std::string GetFirstChanged() const;   // of those that need no layout; empty: none
    /// For SaveFiles. Class names go to the disk with the layout that has their windows. bUnseen: also in the place of files that
    /// could not be read, for which SaveFiles asks; a no would keep back the others, too.
    bool Write(bool bWithClasses, bool bUnseen = true);
    void OnSaved();

private:
    using Texts = std::map<std::string, std::string>;   // by path

    static Texts Collect(const std::function<void()>& save);
    static Texts Collect(bool bClasses, bool bOthers);
    void NoteOthers();
    template <class Table>
    bool TakeOver(LayoutReference kind, Table& own, Table& read, const Renumber& renumber);
    void Note(const Texts& texts);

    Texts m_Saved, m_Written;
    TwUiClassIDManager m_ClassesRead, m_ClassesWritten;   // as they stand on the disk, and after this save
    CTextTableSet m_TextsRead;
    TwUiFontAttrManager m_FontsRead;
    TwUiUVManager m_PiecesRead;
    bool m_bOthersWritten = false;   // all but the class names, in this save
};
