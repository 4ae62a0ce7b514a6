/*
 * Keeps the units that the tool edits, each with its scripts as elements and the function calls in
 * these, and does the work on disk when a script is created, renamed or deleted. Ownership runs
 * down from the single CAIToolData through unique_ptr, so pointers to units, elements and calls
 * stay valid while the vectors grow or change order, and die with their object. Adding or removing
 * a call only marks the element through SetModified, which also updates the list of units, and
 * SaveModified writes it later. Creating, renaming and removing a script reach the disk at once.
 */
#include "AIToolData.h"
#include "MainFrm.h"
#include "filenames.h"
#include "filereport.h"
#include "filesave.h"
#include "resource.h"
#include "twfileio.h"
#include <algorithm>

std::unique_ptr<CAIToolData> CAIToolData::s_pInstance;

// Made on demand, so after DestroyInstance the next call gives a new object without units.
// Pointers taken from the old one are dead then.
CAIToolData* CAIToolData::GetInstance()
{
    if (!s_pInstance)
        s_pInstance.reset(new CAIToolData);
    return s_pInstance.get();
}

void CAIToolData::DestroyInstance() { s_pInstance.reset(); }

CAIUnitData* CAIToolData::FindUnit(const char* szName) const
{
    const auto unit = std::find_if(m_Units.begin(), m_Units.end(), [szName](const auto& p) { return p->m_strName == szName; });
    return unit == m_Units.end() ? nullptr : unit->get();
}

std::vector<std::string> FindUnitScripts() { return FindFileNames(std::string(UNIT_FOLDER) + "*.ai"); }

bool CAIToolData::AddUnit(const char* szName, const std::vector<std::string>& scripts)
{
    if (FindUnit(szName))
        return false;
    // The reference is to the unit itself and not to its place in the vector, so it would survive
    // a later growth of m_Units.
    CAIUnitData& added = *m_Units.emplace_back(std::make_unique<CAIUnitData>(szName));
    added.LoadElements(scripts);
    // A script of "Archer_Horse" is none of "Archer": nothing is edited in two places.
    const auto giveUp = [](CAIUnitData& unit, const CAIUnitData& other) {
        if (other.m_strName.size() <= unit.m_strName.size() || !other.m_strName.starts_with(unit.m_strName + '_'))
            return;
        // With "Archer" and "Archer_Horse", the script "Archer_Horse_Default.ai" matches the
        // prefix "Archer_" too and was loaded for both. The longer name keeps it, and "Archer"
        // drops every element whose path starts with the folder and "Archer_Horse_".
        std::erase_if(unit.m_Elements, [prefix = UNIT_FOLDER + other.m_strName + '_'](const auto& pElement) {
            return pElement->m_strPath.starts_with(prefix);
        });
    };
    for (const auto& pUnit : m_Units) {
        // Both directions are needed, because either unit may have been added first. For the added
        // unit itself the names are equally long, and giveUp returns at once.
        giveUp(*pUnit, added);
        giveUp(added, *pUnit);
    }
    return true;
}

void CAIToolData::SaveModified()
{
    for (const auto& pUnit : m_Units) {
        for (const auto& pElement : pUnit->m_Elements) {
            // The result is not looked at: one script that cannot be written doesn't keep the
            // others from being saved.
            if (pElement->IsModified())
                pElement->Save();
        }
    }
}

void CAIToolData::OfferMissingValues()
{
    CString strCalls;
    std::vector<CAIElementData*> elements;
    for (const auto& pUnit : m_Units) {
        for (const auto& pElement : pUnit->m_Elements) {
            for (const auto& pFunction : pElement->m_Functions) {
                if (!pFunction->LacksValues())
                    continue;
                strCalls += pElement->m_strPath + ": " + pFunction->m_strFileName + '\n';
                // The calls of one element come one after another, so comparing with the last
                // entry is enough to list each element once, while strCalls gets a line for every
                // call.
                if (elements.empty() || elements.back() != pElement.get())
                    elements.push_back(pElement.get());
            }
        }
    }
    const CString strText = "These scripts call functions that take more values now. The game cannot use them:\n\n" + strCalls +
                            "\nWrite 0 for each value that is missing?";
    if (elements.empty() || AfxMessageBox(strText.c_str(), MB_YESNO | MB_ICONQUESTION) != IDYES)
        return;
    // No value is set here. Numbers start at 0 in CAIParamData, and it is left to Save to write
    // them, whether or not the element is marked as modified.
    for (CAIElementData* pElement : elements)
        pElement->Save();
}

// Replaces all elements of the unit, so pointers to the former ones and their unsaved changes are
// lost.
void CAIUnitData::LoadElements(const std::vector<std::string>& scripts)
{
    // The underscore belongs to the prefix: without it "Archer" would also take the scripts of a
    // unit named "Archers". Letter case is ignored in the comparison, as Windows does with file
    // names.
    const std::string prefix = m_strName + '_';
    m_Elements.clear();
    for (const std::string& name : scripts) {
        if (_strnicmp(name.c_str(), prefix.c_str(), prefix.size()) != 0)
            continue;
        m_Elements.push_back(std::make_unique<CAIElementData>(this));
        CAIElementData& element = *m_Elements.back();
        // An element that cannot be read stays in the list with its error. It can be seen in the
        // tree, but AddFunction refuses to change it.
        if (!element.Load(name.c_str()))
            ReportFile(UNIT_FOLDER + name, "The file cannot be read.", element.GetError());
    }
}

CAIElementData* CAIUnitData::FindElement(const char* szName) const
{
    const auto element = std::find_if(m_Elements.begin(), m_Elements.end(), [szName](const auto& p) { return p->m_strName == szName; });
    return element == m_Elements.end() ? nullptr : element->get();
}

static bool ReportSameName()
{
    AfxMessageBox("같은 이름의 폴더가 존재합니다.", MB_OK | MB_ICONWARNING);
    return false;
}

// The element joins the unit only after its file has been written. On every failure before that it
// is destroyed with pElement, and the unit stays as it was.
bool CAIUnitData::CreateElement(const char* szName, const char* szDescription)
{
    if (FindElement(szName))
        return ReportSameName();
    auto pElement = std::make_unique<CAIElementData>(this);
    if (!pElement->SetName(szName))
        return false;
    // Has to be set before WriteNew, or the new script could not contain it.
    pElement->m_strDescription = szDescription;
    if (!pElement->WriteNew())
        return ReportFile(pElement->m_strPath, "The file cannot be created.");
    m_Elements.push_back(std::move(pElement));
    return true;
}

bool CAIUnitData::RemoveElement(const char* szName)
{
    const CAIElementData* pElement = FindElement(szName);
    if (!pElement)
        return false;
    // A file that is already gone counts as deleted, so its element can still be removed. Only a
    // file that still exists makes this a failure.
    if (!DeleteFileA(pElement->m_strPath.c_str()) && _access(pElement->m_strPath.c_str(), 0) == 0)
        return ReportFile(pElement->m_strPath, "The file cannot be deleted.");
    std::erase_if(m_Elements, [pElement](const auto& p) { return p.get() == pElement; });
    // The removed element may have been the only modified one, so the mark in the list of units is
    // worked out again.
    ShowModified();
    return true;
}

void CAIUnitData::ShowModified() const
{
    CMainFrame::SendToPane(ID_PANE_CHAR_LIST, UM_MARK_MODIFIED, IsModified(), reinterpret_cast<LPARAM>(m_strName.c_str()));
}

// The unit's name, the underscore and the extension use up part of the bytes: for "Archer" 31 - (6
// + 4) leaves 21. SetName halves this for Korean letters, which take two bytes each, and tells the
// user 10.
int CAIElementData::GetNameLimit(const CAIUnitData& unit) { return MAX_SCRIPT_NAME - int(unit.m_strName.size() + strlen("_.ai")); }

// An empty m_strPath means a new element, for which only the path is settled and no file is
// touched; otherwise the file moves along. Path and name are assigned at the very end, so each
// return before that leaves the element unchanged.
bool CAIElementData::SetName(const char* szName)
{
    const std::string newPath = UNIT_FOLDER + m_pOwner->m_strName + '_' + szName + ".ai";
    if (strpbrk(szName, "\\/:*?\"<>|")) {
        AfxMessageBox("A name cannot contain any of these characters: \\ / : * ? \" < > |", MB_OK | MB_ICONWARNING);
        return false;
    }
    if (!*szName) {
        AfxMessageBox("A folder needs a name.", MB_OK | MB_ICONWARNING);
        return false;
    }
    const int nLimit = GetNameLimit(*m_pOwner);
    // The limit is checked only for a name that differs, so a script that already has too long a
    // name can keep it.
    if (m_strName != szName && int(strlen(szName)) > nLimit) {
        AfxMessageBox(("Maps cannot hold this name: for " + m_pOwner->m_strName + " it has at most " + std::to_string(nLimit) +
                       " letters, or " + std::to_string(nLimit / 2) + " Korean ones.")
                          .c_str(),
                      MB_OK | MB_ICONWARNING);
        return false;
    }
    if (m_strPath.empty()) {
        if (_access(newPath.c_str(), 0) == 0)   // of another unit, or in other letter case
            return ReportSameName();
    } else if (m_strName != szName) {
        // Must be asked while the old file still exists; NoteFile then carries the answer over to
        // the new path.
        const bool bSeen = !IsFileUnseen(m_strPath.c_str());
        // TRUE makes the copy fail if the new file exists, so no other script is overwritten. The
        // old file goes only after the copy has succeeded, and if it cannot be deleted, the copy
        // is taken back.
        if (!CopyFileA(m_strPath.c_str(), newPath.c_str(), TRUE))
            return ReportFile(newPath, "The file cannot be created.");
        if (!DeleteFileA(m_strPath.c_str())) {
            // The reason is fetched first, because the two calls that clean up can replace the
            // last error.
            const CString strReason = GetErrorText(GetLastError());
            SetFileAttributesA(newPath.c_str(), FILE_ATTRIBUTE_NORMAL);   // the copy is protected like the file
            DeleteFileA(newPath.c_str());
            return ReportFile(m_strPath, "The file cannot be renamed.", strReason);
        }
        NoteFile(newPath.c_str(), bSeen);
    }
    m_strPath = newPath;
    m_strName = szName;
    return true;
}

// Needs an element that has its path: substr throws if m_strPath is shorter than the folder. The
// maps are read anew on each call, so the answer matches the files as they are now.
std::string CAIElementData::GetUsers() const
{
    static const std::string folder = ".\\Data\\Map\\";
    std::string users;
    if (m_strName == "Default" || m_strName == "horse" || m_strName == "Prop")
        users = "the game, for each " + m_pOwner->m_strName + '\n';
    // The zero at the end is part of the search, so the name must end there in the map:
    // "Archer_Guard.ai" is not found in "Archer_Guard.ai2".
    const std::string file = m_strPath.substr(strlen(UNIT_FOLDER)) + '\0';
    for (const std::string& name : FindFileNames(folder + "*.twmap")) {
        const CTwFileData map((folder + name).c_str());
        if (std::string_view(static_cast<const char*>(map.GetData()), map.GetSize()).find(file) != std::string_view::npos)
            users += folder + name + '\n';
    }
    return users;
}

bool CAIUnitData::IsModified() const
{
    return std::any_of(m_Elements.begin(), m_Elements.end(), [](const auto& pElement) { return pElement->IsModified(); });
}

void CAIElementData::SetModified(bool bModified)
{
    m_bModified = bModified;
    // The unit looks at all its elements again, so clearing one mark doesn't clear the unit's
    // while another element is still modified.
    m_pOwner->ShowModified();
}

CAIFunctionData* CAIElementData::FindFunction(const char* szFileName) const
{
    const auto function =
        std::find_if(m_Functions.begin(), m_Functions.end(), [szFileName](const auto& p) { return p->m_strFileName == szFileName; });
    return function == m_Functions.end() ? nullptr : function->get();
}

bool CAIElementData::AddFunction(const char* szFileName)
{
    const std::string file = szFileName;
    if (!m_strError.empty())
        return ReportFile(m_strPath, "The file cannot be read.", m_strError);
    if (FindFunction(szFileName))
        return false;
    // Cuts the extension off, 8 bytes: "BattleIdle.ai_func" has 18, which leaves the 10 of
    // "BattleIdle". The name must therefore carry its extension.
    if (!IsFunctionName(file.substr(0, file.size() - strlen(FUNCTION_EXTENSION)))) {
        AfxMessageBox((file + "\nA script can call a function whose name is one word, without blanks and signs. Rename the file.").c_str(),
                      MB_OK | MB_ICONWARNING);
        return false;
    }
    auto pFunction = std::make_unique<CAIFunctionData>(this);
    if (!pFunction->LoadFile(szFileName))
        return ReportFile(FUNCTION_FOLDER + file, "The file cannot be read.", pFunction->m_strError);
    // Relative to the folder of the scripts, since FUNCTION_FOLDER lies directly below
    // UNIT_FOLDER.
    pFunction->m_strInclude = "Function\\" + file;
    m_Functions.push_back(std::move(pFunction));
    SetModified(true);
    return true;
}

bool CAIElementData::RemoveFunction(const CAIFunctionData* pFunction)
{
    // Compares pointers and not names, so the right one goes if a script calls a function twice.
    // The object is destroyed here, and the caller's pointer must not be used again.
    if (!std::erase_if(m_Functions, [pFunction](const auto& p) { return p.get() == pFunction; }))
        return false;
    SetModified(true);
    return true;
}

// At either end nothing happens. Only the owning pointers are swapped, so pFunction stays valid;
// marking the element as modified is left to the caller.
void CAIElementData::MoveFunction(const CAIFunctionData* pFunction, int nDirection)
{
    for (int i = 0; i < int(m_Functions.size()); ++i) {
        const int nOther = i + nDirection;
        // Returning right after the swap matters: moving the first of three calls back puts it at
        // index 1, where the loop would meet it again and push it on to 2.
        if (m_Functions[i].get() == pFunction && nOther >= 0 && nOther < int(m_Functions.size()))
            return std::swap(m_Functions[i], m_Functions[nOther]);
    }
}
