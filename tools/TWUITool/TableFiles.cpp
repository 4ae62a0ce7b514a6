#include "TableFiles.h"
#include "TextTableSet.h"
#include "TwUiFontAttrManager.h"
#include "TwUiUVManager.h"
#include "filesave.h"
#include "tpGrammer.h"
#include "twdiagnostics.h"

CTableFiles::Texts CTableFiles::Collect(bool bClasses, bool bOthers)
{
    Texts texts;
    tpGrammer::s_pCollected = &texts;
    if (bClasses)
        g_UiClassID.Save();
    if (bOthers) {
        g_UiFontAttr.Save();
        g_UiUV.Save();
        g_TextTableSet.Save(0);
    }
    tpGrammer::s_pCollected = nullptr;
    return texts;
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
    NoteClasses();
}

void CTableFiles::NoteClasses()
{
    m_ClassesRead = g_UiClassID;
    Note(Collect(true, false));
}

void CTableFiles::WantHeaders()
{
    if (!tpGrammer::s_damaged.empty())
        return;   // names would be missing in them
    std::erase_if(m_Saved, [](const auto& saved) { return saved.first.ends_with(".h") && !TwFileExists(saved.first.c_str()); });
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

void CTableFiles::TakeOverClasses(const std::vector<TwUiClassIDManager*>& history)
{
    TwUiClassIDManager now;
    if (!now.Load() || !g_UiClassID.Merge(m_ClassesRead, now))
        return;   // SaveFiles asks
    for (TwUiClassIDManager* pClasses : history)
        pClasses->Merge(m_ClassesRead, now);
    m_ClassesRead = now;
    for (const auto& [path, text] : Collect(true, false))
        NoteFile(path.c_str());
}

void CTableFiles::OnSaved()
{
    m_Saved = m_Written;
    m_ClassesRead = m_ClassesWritten;
}

bool CTableFiles::Write(bool bWithClasses)
{
    m_ClassesWritten = bWithClasses ? g_UiClassID : m_ClassesRead;
    m_Written = m_Saved;
    for (const auto& [path, text] : Collect(bWithClasses, true)) {
        std::string& saved = m_Written[path];
        if (saved == text)
            continue;
        if (!tpGrammer::SaveText(path.c_str(), text))
            return false;
        saved = text;
    }
    return true;
}
