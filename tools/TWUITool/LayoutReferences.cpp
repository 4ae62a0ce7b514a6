/*
 * Finds where layouts and maps use a font look, a text or a texture piece, and changes names and
 * numbers inside layout text. The searches work on plain text with regular expressions rather than
 * by loading the layouts. FindPlaces is the base: it gives the position of each value, from which
 * the sets of references and the renaming of fonts are made. ListUsers adds maps for texts, and
 * DescribeUsers turns the result into a warning for the deletion questions. Separate functions
 * read the windows of a layout, merge them into the class table and renumber a scene.
 */
#include "LayoutReferences.h"
#include "TWMapReport.h"
#include "TWTriggerManager.h"
#include "TwUiStore.h"
#include "TwUiSystem.h"
#include "TwUiTableFile.h"
#include "TwUiToolDoc.h"
#include "filenames.h"
#include "tpGrammer.h"
#include "twfileio.h"
#include "twkernel.h"
#include <algorithm>
#include <regex>

// A match takes stack for each of its letters, and anything may lie in the folder: all repetitions end.

/// The places of the layout's text where references of the kind stand.
static std::vector<std::pair<size_t, size_t>> FindPlaces(LayoutReference kind, const std::string& layout)
{
    constexpr auto flags = std::regex::icase | std::regex::optimize;
    // The kind is used as the index, so the order here must be that of the enum.
    static const std::regex lines[] = {// by kind; the values stand behind
                                       std::regex("FONTATTRID\\s{0,50}=", flags), std::regex("TEXTID\\s{0,50}[=(]", flags),
                                       std::regex("(UV_MODE|BLOCK_MODE|BAR\\d?_UV|SD_(LINE|BASE)_UV|UVID|BLOCKID)\\s{0,50}[:=]", flags)};
    // A value is a quoted string, whose group 1 leaves out the quotes, or a number with an
    // optional minus.
    static const std::regex value("\"([^\"]{0,255})\"|-?\\d{1,10}");
    std::vector<std::pair<size_t, size_t>> places;
    for (std::sregex_iterator line(layout.begin(), layout.end(), lines[kind]), end; line != end; ++line) {
        const auto first = (*line)[0].second;
        // Several values may follow one key, so the search goes on to the end of the line. For
        // texts a closing bracket ends it as well: TEXTID(12) gives 12, and numbers behind the
        // bracket do not count.
        const auto last = std::find_if(first, layout.end(), [kind](char c) { return c == '\n' || (c == ')' && kind == REFERENCE_TEXT); });
        for (std::sregex_iterator word(first, last, value); word != end; ++word) {
            // For a quoted value the place lies within the quotes, so FONTATTRID = "FA_New" gives
            // the 6 letters FA_New and a replacement keeps the quotes.
            const auto& match = (*word)[(*word)[1].matched ? 1 : 0];
            places.emplace_back(match.first - layout.begin(), match.length());
        }
    }
    return places;
}

std::set<std::string> FindReferences(LayoutReference kind, const std::string& layout)
{
    std::set<std::string> values;
    for (const auto& [nStart, nLength] : FindPlaces(kind, layout))
        values.insert(layout.substr(nStart, nLength));
    return values;
}

// Values are compared as text, so a layout that writes 07 does not match 7.
static bool RefersTo(LayoutReference kind, const std::string& layout, const std::set<std::string>& values)
{
    const std::set<std::string> found = FindReferences(kind, layout);
    return std::any_of(values.begin(), values.end(), [&](const std::string& value) { return found.contains(value); });
}

// A file that cannot be read gives the same empty text as an empty one.
std::string ReadLayout(const std::string& path)
{
    const CTwFileData file(path.c_str());
    return file ? std::string(static_cast<const char*>(file.GetData()), file.GetSize()) : "";
}

std::vector<std::pair<CString, std::string>> ReadLayouts()
{
    std::vector<std::pair<CString, std::string>> layouts;
    const std::string folder = TwUiGetMenuPath("");
    for (const std::string& name : FindFileNames(folder + "*.uit"))
        layouts.emplace_back(folder + name, ReadLayout(folder + name));
    return layouts;
}

std::vector<LayoutWindow> FindWindows(const std::string& layout)
{
    // The position in this list becomes the window's nType, so a new type must not shift the
    // others.
    static const std::string types[] = {"LAYER", "BUTTON", "LISTBOX", "LISTCTRL", "TEXT", "IMAGE", "SLIDER", "CHECKBUTTON"};
    // CLASSID has to be the first entry of the block. BUTTON("Ok") { CLASSID = 105 gives class
    // 105, type 1 and the name Ok.
    static const std::regex block("(\\w{1,20})\\s{0,50}\\(\\s{0,50}\"([^\"\n]{0,255})\"\\s{0,50}\\)\\s{0,50}\\{\\s{0,50}CLASSID\\s{0,50}="
                                  "\\s{0,50}(-?\\d{1,10})",
                                  std::regex::optimize);
    std::vector<LayoutWindow> windows;
    for (std::sregex_iterator match(layout.begin(), layout.end(), block), end; match != end; ++match) {
        // Other words before such a block are passed over.
        const auto type = std::find(std::begin(types), std::end(types), (*match)[1].str());
        if (type != std::end(types))
            windows.push_back({atoi((*match)[3].str().c_str()), int(type - types), (*match)[2]});
    }
    return windows;
}

void AddWindows(TwUiClassIDManager& table, const std::string& layout, bool bOwnNames)
{
    const std::vector<LayoutWindow> found = FindWindows(layout);
    TwUiClassIDManager windows, missing;
    for (const LayoutWindow& window : found)
        windows.AddClassInfo(window.nClass, window.nType, window.name.c_str());
    table.Prefer(windows);
    for (const LayoutWindow& window : found) {
        const char* szKnown = table.GetName(window.nClass);
        // With bOwnNames the layout's name wins: the known entry is removed, is then found missing
        // below and comes back under the new name. An unnamed window keeps the name that is known.
        if (szKnown && bOwnNames && !window.name.empty() && window.name != szKnown)
            table.Remove(window.nClass);
        if (!table.GetName(window.nClass))
            missing.AddClassInfo(window.nClass, window.nType, window.name.empty() ? "Window" : window.name.c_str());
    }
    // Added after the loop, so the checks above see the table without the new entries.
    table.AddMissing(missing);
}

// Shifts the class numbers of one scene to another and copies all other text unchanged.
std::string RenumberScene(const std::string& layout, int nOld, int nNew)
{
    static const std::regex number("CLASSID\\s{0,50}[=(]\\s{0,50}(-?\\d{1,10})", std::regex::icase | std::regex::optimize);
    std::string text;
    auto copied = layout.begin();
    for (std::sregex_iterator match(layout.begin(), layout.end(), number), end; match != end; ++match) {
        const int nClass = atoi((*match)[1].str().c_str());
        // copied stays where it was, so a number of another scene goes over with the next stretch
        // of text.
        if (!TwUiClassIDManager::IsInScene(nClass, nOld))
            continue;
        // Keeps the distance from the start of the scene: with nOld 1000 and nNew 3000, 1005
        // becomes 3005.
        text.append(copied, (*match)[1].first).append(std::to_string(nClass - nOld + nNew));
        copied = (*match)[1].second;
    }
    return text.append(copied, layout.end());
}

// Searches the layouts on disk and also the open one as it is in memory, whose unsaved changes may
// use a value too.
std::vector<CString> FindLayouts(LayoutReference kind, const std::set<std::string>& values)
{
    std::vector<CString> layouts;
    for (const auto& [strLayout, text] : ReadLayouts())
        if (RefersTo(kind, text, values))
            layouts.push_back(strLayout);

    const CString strOpen = CTwUiToolDoc::Get()->GetFile();
    const auto isOpen = [&](const CString& strLayout) { return _stricmp(strLayout.c_str(), strOpen.c_str()) == 0; };
    std::map<std::string, std::string> texts;
    // While this is set, Save leaves the layout's text in the map, where it is read below. It must
    // be cleared right after, because the map is local.
    tpGrammer::s_pCollected = &texts;
    TwUiSystem::GetInstance()->pStore->Save(strOpen.c_str());
    tpGrammer::s_pCollected = nullptr;
    // The open layout is searched only if its file was not listed already, so it does not appear
    // twice. Paths are compared without regard to case.
    if (std::none_of(layouts.begin(), layouts.end(), isOpen) && RefersTo(kind, texts[strOpen], values))
        layouts.push_back(strOpen);
    return layouts;
}

// A text counts as used when an integer parameter named TextID, in an action or a condition, has
// its number.
static bool HasText(const TWTriggerManager& triggers, const CTwTriggerBase& owner, const std::set<std::string>& texts)
{
    const auto hasText = [&](const auto& pItem) {
        return std::any_of(pItem->m_Params.begin(), pItem->m_Params.end(), [&](const TWTriggerDefaultData& param) {
            const bool bText = param.IsInteger() && strcmp(triggers.GetParamName(param.m_nDefIndex), "TextID") == 0;
            return bText && texts.contains(std::to_string(param.GetInt()));
        });
    };
    return std::any_of(owner.m_Actions.begin(), owner.m_Actions.end(), hasText) ||
           std::any_of(owner.m_Conditions.begin(), owner.m_Conditions.end(), hasText);
}

static std::vector<CString> FindMaps(const std::set<std::string>& texts)
{
    const std::string folder = Kernel().GetFullName("map\\");
    const std::vector<std::string> files = FindFileNames(folder + "*.twtrg");
    std::vector<CString> maps;
    if (files.empty())
        return maps;
    // The report is silenced only for this loop and put back after it; the early return above
    // stands before the exchange for that reason.
    const auto pfnReport = std::exchange(g_pfnMapReport, [](const char*) {});   // one that cannot be read uses nothing
    TWTriggerManager triggers(true);
    for (const std::string& file : files) {
        const auto hasText = [&](const auto& pOwner) { return HasText(triggers, *pOwner, texts); };
        // Both triggers and events are searched, and a map that fails to load is left out.
        if (triggers.LoadBinary((folder + file).c_str()) && (std::any_of(triggers.m_Triggers.begin(), triggers.m_Triggers.end(), hasText) ||
                                                             std::any_of(triggers.m_Events.begin(), triggers.m_Events.end(), hasText)))
            maps.push_back(folder + file);
    }
    g_pfnMapReport = pfnReport;
    return maps;
}

// Each line begins with a line break, and no lines give an empty string, by which DescribeUsers
// knows that there are no users.
CString ListLines(const std::vector<CString>& lines)
{
    CString strText;
    for (const CString& strLine : lines)
        strText += '\n' + strLine;
    return strText;
}

CString ListUsers(LayoutReference kind, const std::set<std::string>& values)
{
    std::vector<CString> users = FindLayouts(kind, values);
    // Maps are searched for texts alone; for fonts and pieces the layouts are the whole answer.
    if (kind == REFERENCE_TEXT)
        for (const CString& strMap : FindMaps(values))
            users.push_back(strMap);
    return ListLines(users);
}

CString DescribeUsers(LayoutReference kind, const std::set<std::string>& values)
{
    const CString strUsers = ListUsers(kind, values);
    return strUsers.empty() ? "" : "\n\nThese files use it and will lose it:\n" + strUsers;
}

// Stops at the first layout that cannot be read or written. False therefore means that those
// before it may be renamed already.
bool RenameFontInLayouts(const std::vector<CString>& layouts, const std::string& old, const std::string& name)
{
    for (const CString& strLayout : layouts) {
        std::string text = ReadLayout(strLayout);
        // ReadLayout gives empty text on failure, and writing that back would wipe the layout.
        if (text.empty())
            return false;
        std::vector<std::pair<size_t, size_t>> places = FindPlaces(REFERENCE_FONT, text);
        // Goes from back to front, since a name of another length moves all that follows. With
        // places 10 and 40, replacing at 40 first leaves 10 valid.
        for (auto place = places.rbegin(); place != places.rend(); ++place) {
            // A place covers a whole value, so renaming FA_Old leaves FA_Old2 alone.
            if (text.compare(place->first, place->second, old) == 0)
                text.replace(place->first, place->second, name);
        }
        if (!tpGrammer::SaveText(strLayout.c_str(), text))
            return false;
    }
    return true;
}
