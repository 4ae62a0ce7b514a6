#include "TableFiles.h"
#include "TwUiSystem.h"
#include "filesave.h"
#include "tpGrammer.h"
#include "twdiagnostics.h"
#include <algorithm>

using File = std::pair<const std::string, std::string>;   // path, and the text that it should have

/// Also when somebody's copy broke off and left nothing in it.
static bool IsGone(const File& file) { return !file.second.empty() && ReadLayout(file.first).empty(); }

static bool IsUnseen(const File& file) { return IsFileUnseen(file.first.c_str()); }

CTableFiles::Texts CTableFiles::Collect(const std::function<void()>& save)
{
    Texts texts;
    tpGrammer::s_pCollected = &texts;
    save();
    tpGrammer::s_pCollected = nullptr;
    return texts;
}

CTableFiles::Texts CTableFiles::Collect(bool bClasses, bool bOthers)
{
    return Collect([=] {
        if (bClasses)
            g_UiClassID.Save();
        if (bOthers) {
            g_UiFontAttr.Save();
            g_UiUV.Save();
            g_TextTableSet.Save();
        }
    });
}

void CTableFiles::Note(const Texts& texts)
{
    for (const auto& [path, text] : texts) {
        m_Saved[path] = text;
        NoteFile(path.c_str(), !tpGrammer::s_damaged.contains(path));
    }
}

void CTableFiles::NoteAll()
{
    Note(Collect(false, true));
    NoteOthers();
    NoteClasses();
}

void CTableFiles::NoteOthers()
{
    m_TextsRead = g_TextTableSet;
    m_FontsRead = g_UiFontAttr;
    m_PiecesRead.CopyList(g_UiUV);
}

void CTableFiles::NoteClasses()
{
    m_ClassesRead = g_UiClassID;
    Note(Collect(true, false));
}

void CTableFiles::NoteClassesOfLayout() { m_ClassesRead = g_UiClassID; }

void CTableFiles::WantMissingFiles()
{
    if (!tpGrammer::s_damaged.empty())
        return;   // names would be missing in the headers
    std::erase_if(m_Saved, IsGone);
}

std::string CTableFiles::GetFirstChanged() const
{
    for (const auto& [path, text] : Collect(false, true)) {
        const auto saved = m_Saved.find(path);
        if (saved == m_Saved.end() || saved->second != text)
            return path;
    }
    return "";
}

/// Whether a window of the open layout has no name there, as when somebody has put an older table back.
static bool LacksWindows(const TwUiClassIDManager& table)
{
    for (int i = 0; i < g_UiClassID.GetCount(); ++i) {
        const int hClass = g_UiClassID.GetClassID(i);
        if (!table.GetName(hClass) && TwUiSystem::GetInstance()->FindWindowByClass(hClass))
            return true;
    }
    return false;
}

bool CTableFiles::TakeOverClasses(const std::vector<TwUiClassIDManager*>& history, std::map<int, int>& moved)
{
    const Texts files = Collect(true, false);
    if (std::none_of(files.begin(), files.end(), IsUnseen))
        return true;
    const auto note = [&](bool bReadable) {
        for (const auto& [path, text] : files)
            NoteFile(path.c_str(), bReadable);
    };
    note(true);
    TwUiClassIDManager now;
    if (!now.Load()) {
        note(false);
        return false;
    }
    std::vector<TwUiClassIDManager*> own = history;
    own.push_back(&g_UiClassID);
    moved = TwUiClassIDManager::FindMoves(own, m_ClassesRead, now);
    for (TwUiClassIDManager* pClasses : own)
        pClasses->Merge(m_ClassesRead, now, moved);
    if (LacksWindows(now))
        std::erase_if(m_Saved, [&](const File& file) { return files.contains(file.first); });
    now.AddMissing(m_ClassesRead);
    m_ClassesRead = now;
    return true;
}

void CTableFiles::AllowClasses()
{
    for (const auto& [path, text] : Collect(true, false))
        NoteFile(path.c_str());
}

static bool AskWhoseStays(LayoutReference kind, const std::set<int>& both)
{
    constexpr const char* names[] = {"font looks", "texts", "pieces of textures"};   // by kind
    CString strText = CString("Another program has changed these ") + names[kind] + ", too:\n";
    for (const int nID : both)
        strText += "\n" + std::to_string(nID);
    strText += "\n\nSave yours in their place?";
    return AfxMessageBox(strText.c_str(), MB_YESNO | MB_DEFBUTTON2 | MB_ICONWARNING) == IDYES;
}

static bool Load(CTextTableSet& table) { return table.Load(); }
static bool Load(TwUiFontAttrManager& table) { return table.Load(); }
static bool Load(TwUiUVManager& table) { return table.LoadList(); }
static void Copy(TwUiUVManager& target, const TwUiUVManager& source) { target.CopyList(source); }
template <class Table>
static void Copy(Table& target, const Table& source)
{
    target = source;
}

template <class Table>
bool CTableFiles::TakeOver(LayoutReference kind, Table& own, Table& read, const Renumber& renumber)
{
    const Texts files = Collect([&] { own.Save(); });
    Texts unseen;
    std::copy_if(files.begin(), files.end(), std::inserter(unseen, unseen.end()), IsUnseen);
    if (unseen.empty())
        return false;
    const auto note = [&](bool bReadable) {
        for (const auto& [path, text] : unseen)
            NoteFile(path.c_str(), bReadable);
    };
    note(true);   // as they are before they are read: they may change again while the user is asked
    const auto isLost = [](const auto& file) { return !file.first.ends_with(".h") && IsGone(file); };
    const auto isDamaged = [](const auto& file) { return tpGrammer::s_damaged.contains(file.first); };
    Table now;
    if (std::any_of(files.begin(), files.end(), isLost) || !Load(now) || std::any_of(files.begin(), files.end(), isDamaged)) {
        note(false);   // SaveFiles asks
        return false;
    }
    std::map<int, int> moved;
    const std::set<int> both = own.Merge(read, now, false, moved);
    if (!both.empty() && !AskWhoseStays(kind, both))
        own.Merge(read, now, true, moved);
    renumber(kind, moved);
    for (const auto& [path, text] : Collect([&] { now.Save(); }))
        m_Saved[path] = text;
    Copy(read, now);
    WantMissingFiles();
    return true;
}

bool CTableFiles::TakeOverOthers(const Renumber& renumber)
{
    const bool bTexts = TakeOver(REFERENCE_TEXT, g_TextTableSet, m_TextsRead, renumber);
    const bool bFonts = TakeOver(REFERENCE_FONT, g_UiFontAttr, m_FontsRead, renumber);
    const bool bPieces = TakeOver(REFERENCE_PIECE, g_UiUV, m_PiecesRead, renumber);
    return bTexts || bFonts || bPieces;
}

void CTableFiles::OnSaved()
{
    if (m_bOthersWritten)
        NoteOthers();
    m_Saved = m_Written;
    m_ClassesRead = m_ClassesWritten;
}

bool CTableFiles::Write(bool bWithClasses, bool bUnseen)
{
    m_ClassesWritten = bWithClasses ? g_UiClassID : m_ClassesRead;
    m_Written = m_Saved;
    Texts texts = Collect(false, true);
    m_bOthersWritten = bUnseen || std::erase_if(texts, IsUnseen) == 0;
    if (bWithClasses)
        texts.merge(Collect(true, false));
    for (const auto& [path, text] : texts) {
        std::string& saved = m_Written[path];
        if (saved == text)
            continue;
        if (!tpGrammer::SaveText(path.c_str(), text))
            return false;
        saved = text;
    }
    return true;
}
