#include "TableFiles.h"
#include "TextTableSet.h"
#include "TwUiFontAttrManager.h"
#include "TwUiUVManager.h"
#include "filesave.h"
#include "tpGrammer.h"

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
    for (const auto& [strPath, strText] : texts) {
        m_Saved[strPath] = strText;
        NoteFile(strPath.c_str(), !tpGrammer::s_damaged.contains(strPath));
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

std::string CTableFiles::GetFirstChanged() const
{
    for (const auto& [strPath, strText] : Collect(false, true)) {
        const auto saved = m_Saved.find(strPath);
        if (saved == m_Saved.end() || saved->second != strText)
            return strPath;
    }
    return "";
}

/// Another copy of the tool may have named windows of its layouts since the table was read here.
void CTableFiles::TakeOverClasses()
{
    TwUiClassIDManager now;
    if (!now.Load() || !g_UiClassID.Merge(m_ClassesRead, now))
        return;   // SaveFiles asks
    m_ClassesRead = now;
    for (const auto& [strPath, strText] : Collect(true, false))
        NoteFile(strPath.c_str());
}

void CTableFiles::OnSaved()
{
    m_Saved = m_Written;
    m_ClassesRead = m_ClassesWritten;
}

bool CTableFiles::Write(bool bWithClasses)
{
    if (bWithClasses)
        TakeOverClasses();
    m_ClassesWritten = bWithClasses ? g_UiClassID : m_ClassesRead;
    m_Written = m_Saved;
    for (const auto& [strPath, strText] : Collect(bWithClasses, true)) {
        std::string& strSaved = m_Written[strPath];
        if (strSaved == strText)
            continue;
        if (!tpGrammer::SaveText(strPath.c_str(), strText))
            return false;
        strSaved = strText;
    }
    return true;
}
