#include "TableFiles.h"
#include "TextTools.h"
#include "TwUiSystem.h"
#include "filesave.h"
#include "tpGrammer.h"
#include "twdiagnostics.h"
#include "wintext.h"
#include <algorithm>

using Texts = CTableFiles::Texts;

static bool IsUnseen(const Texts::value_type& file) { return IsFileUnseen(file.first.c_str()); }

/// Also when somebody's copy broke off and left nothing in it.
static bool IsGone(const std::string& path) { return !TwFileExists(path.c_str()) || ReadLayout(path).empty(); }

/// The files of these tables.
static Texts Collect(auto&... tables)
{
    Texts texts;
    tpGrammer::s_pCollected = &texts;
    (tables.Save(), ...);
    tpGrammer::s_pCollected = nullptr;
    return texts;
}

void CTableFiles::NoteRead(const Texts& texts)
{
    for (const auto& [path, text] : texts)
        NoteFile(path.c_str(), !tpGrammer::s_damaged.contains(path));
    OnSaved(texts);
}

void CTableFiles::NoteAll() { NoteRead(Collect(g_TextTableSet, g_UiFontAttr, g_UiUV, g_UiClassID)); }
void CTableFiles::NoteClasses() { NoteRead(Collect(g_UiClassID)); }

// What others have saved

static void Load(TwUiUVManager& table) { table.Load(false); }
static void Load(auto& table) { table.Load(); }

/// If others have saved files of the table: reads them, and has merge(base, now) bring both together. Files that are missing, empty or
/// damaged change nothing; SaveFiles asks before it replaces the damaged ones.
template <class Table>
static bool TakeOverTable(Table& own, Table& read, auto merge)
{
    Texts files = Collect(own);
    std::erase_if(files, [](const auto& file) { return !IsUnseen(file); });
    for (const auto& [path, text] : files)
        NoteFile(path.c_str());   // before they are read: they may change again while the user is asked
    if (files.empty())
        return false;
    Table there, base;
    Load(there);
    TwClearAssertText();   // a missing file comes back with the save
    for (const auto& [path, text] : files)
        if (tpGrammer::s_damaged.contains(path))
            NoteFile(path.c_str(), false);
    base.Take(read, [](const std::string&) { return true; });
    read.Take(there, [](const std::string& path) { return !tpGrammer::s_damaged.contains(path) && !IsGone(path); });
    merge(base, read);
    return true;
}

/// What the user reads of a row.
static CString DescribeRow(LayoutReference kind, int nID, const std::string& name)
{
    char szText[2000], szStart[61];
    const bool bText = kind == REFERENCE_TEXT && g_TextTableSet.GetText(nID, sizeof szText, szText, nullptr);
    CopyText(szStart, sizeof szStart, (bText ? FromLanguageText(szText) : CString(name)).c_str());
    return std::to_string(nID) + "  " + szStart;
}

static bool AskWhetherTheirs(LayoutReference kind, const std::map<int, std::string>& rows, bool bGone)
{
    constexpr const char* names[] = {"font looks", "texts", "pieces of textures"};   // by kind
    std::vector<CString> lines;
    std::set<std::string> values;   // by which layouts refer to them
    for (const auto& [nID, name] : rows) {
        lines.push_back(DescribeRow(kind, nID, name));
        values.insert(kind == REFERENCE_FONT ? name : std::to_string(nID));
    }
    const CString strRows = ListLines(lines);
    const CString strText =
        bGone ? CString("Somebody has removed these ") + names[kind] + ", or has put an older table back:\n" + strRows +
                    DescribeUsers(kind, values) + "\n\nRemove them here, too?"
              : CString("Another program has changed these ") + names[kind] + ", too:\n" + strRows + "\n\nSave yours in their place?";
    return (AfxMessageBox(strText.c_str(), MB_YESNO | MB_DEFBUTTON2 | MB_ICONWARNING) == IDYES) == bGone;
}

bool CTableFiles::TakeOver(const std::function<std::vector<int*>(LayoutReference)>& getNumbers)
{
    const auto takeOver = [&](LayoutReference kind, auto& own, auto& read) {
        return TakeOverTable(own, read, [&](const auto& base, const auto& now) {
            std::set<int> used;
            for (const int* pNumber : getNumbers(kind))
                used.insert(*pNumber);
            const std::map<int, int> moved = own.Merge(base, now,
                                                       {[&](int nID) { return used.contains(nID); },
                                                        [=](const auto& rows, bool bGone) { return AskWhetherTheirs(kind, rows, bGone); }});
            for (int* pNumber : getNumbers(kind))
                if (const auto found = moved.find(*pNumber); found != moved.end())
                    *pNumber = found->second;
        });
    };
    const bool bTexts = takeOver(REFERENCE_TEXT, g_TextTableSet, m_Texts);
    const bool bFonts = takeOver(REFERENCE_FONT, g_UiFontAttr, m_Fonts);
    const bool bPieces = takeOver(REFERENCE_PIECE, g_UiUV, m_Pieces);
    return bTexts || bFonts || bPieces;
}

bool CTableFiles::TakeOverClasses(const CString& strLayout, std::vector<const TwUiClassIDManager*> history, std::map<int, int>& moved)
{
    history.push_back(&g_UiClassID);
    TakeOverTable(g_UiClassID, m_Classes, [&](TwUiClassIDManager& base, const TwUiClassIDManager& now) {
        AddWindows(base, ReadLayout(strLayout));
        moved = TwUiClassIDManager::FindMoves(history, base, now);
        g_UiClassID.Renumber(moved);
        std::set<int> used;
        for (const auto& [strPath, text] : ReadLayouts())
            for (const LayoutWindow& window : FindWindows(text))
                used.insert(window.nClass);
        g_UiClassID.Merge(base, now, [&](int nID) { return used.contains(nID) || TwUiSystem::GetInstance()->FindWindowByClass(nID); });
    });
    const Texts files = Collect(g_UiClassID);
    return std::none_of(files.begin(), files.end(), IsUnseen);
}

void CTableFiles::AllowClasses()
{
    for (const auto& [path, text] : Collect(g_UiClassID))
        NoteFile(path.c_str());
}

// Saving

bool CTableFiles::IsChanged() { return Collect(g_TextTableSet, g_UiFontAttr, g_UiUV) != Collect(m_Texts, m_Fonts, m_Pieces); }

Texts CTableFiles::GetTexts(bool bClasses, bool bUnseen)
{
    Texts texts = Collect(g_TextTableSet, g_UiFontAttr, g_UiUV), read = Collect(m_Texts, m_Fonts, m_Pieces, m_Classes);
    if (!bUnseen)
        std::erase_if(texts, IsUnseen);
    if (bClasses)
        texts.merge(Collect(g_UiClassID));
    const bool bWhole = tpGrammer::s_damaged.empty();   // else names would be missing in the headers
    std::erase_if(texts, [&](const auto& file) {
        const auto& [path, text] = file;
        return read[path] == text && !(bWhole && !text.empty() && IsGone(path));
    });
    return texts;
}

bool CTableFiles::Write(const Texts& texts)
{
    return std::all_of(texts.begin(), texts.end(), [](const auto& file) { return tpGrammer::SaveText(file.first.c_str(), file.second); });
}

void CTableFiles::OnSaved(const Texts& texts)
{
    const TwUiFileChoice isSaved = [&](const std::string& path) { return texts.contains(path); };
    m_Texts.Take(g_TextTableSet, isSaved);
    m_Fonts.Take(g_UiFontAttr, isSaved);
    m_Pieces.Take(g_UiUV, isSaved);
    m_Classes.Take(g_UiClassID, isSaved);
}
