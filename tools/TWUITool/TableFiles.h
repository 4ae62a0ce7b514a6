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

/// The files of the tables beside the layouts: texts, font looks, texture pieces, names of windows, and their headers. The tables as
/// they are here are g_TextTableSet and its like; this remembers what the files have, so that only what was changed here is written,
/// and what others have saved in them meanwhile comes together with it.
class CTableFiles
{
public:
    /// What stands in files, by their paths.
    using Texts = std::map<std::string, std::string>;

    /// The tables were just read.
    void NoteAll();
    void NoteClasses();

    /// Before a save. Where both have changed texts, font looks or texture pieces, or a file has lost some, the user is asked. getNumbers
    /// gives the numbers by which the open layout knows them: those stay, and follow rows that get other ones. true: something came in.
    bool TakeOver(const std::function<std::vector<int*>(LayoutReference)>& getNumbers);
    /// The same for the names of windows. strLayout is the open layout's file, whose windows keep their ids; history has those that
    /// undo and redo bring back. Gives old and new ids of windows that were made here. false: the table cannot be read whole.
    bool TakeOverClasses(const CString& strLayout, std::vector<const TwUiClassIDManager*> history, std::map<int, int>& moved);
    /// The user has agreed that such a table is replaced.
    void AllowClasses();

    /// Whether texts, font looks or texture pieces were changed here.
    bool IsChanged();
    /// What a save writes: files of changed tables, headers that are missing, and tables that went away. Class names go to the disk with
    /// the layout that has their windows. bUnseen: also in the place of files that could not be read, for which SaveFiles asks; a no
    /// would keep back the others, too.
    Texts GetTexts(bool bClasses, bool bUnseen);
    static bool Write(const Texts& texts);   // for SaveFiles
    void OnSaved(const Texts& texts);

private:
    void NoteRead(const Texts& texts);

    // as the files have them
    CTextTableSet m_Texts;
    TwUiFontAttrManager m_Fonts;
    TwUiUVManager m_Pieces;
    TwUiClassIDManager m_Classes;
};
