#pragma once
#include "TwUiClassIDManager.h"
#include "toolkit.h"
#include <set>

/// What layouts take from the tables: font looks by name, texts and pieces of textures by number.
enum LayoutReference
{
    REFERENCE_FONT,
    REFERENCE_TEXT,
    REFERENCE_PIECE
};

/// The text of a layout, with the line ends that it has; empty: it cannot be read.
std::string ReadLayout(const std::string& path);

/// A window as a layout names it.
struct LayoutWindow
{
    int nClass;
    int nType;
    std::string name;
};
std::vector<LayoutWindow> FindWindows(const std::string& layout);
/// Those that the table lacks get the names that they have in the layout; bOwnNames: also those that it knows by the names of a copy.
void AddWindows(TwUiClassIDManager& table, const std::string& layout, bool bOwnNames = false);

/// The layout's text with another number of a scene, which the numbers of its controls hold.
std::string RenumberScene(const std::string& layout, int nOld, int nNew);

/// Path and text of the saved layouts.
std::vector<std::pair<CString, std::string>> ReadLayouts();

/// All of a kind that the text of a layout refers to.
std::set<std::string> FindReferences(LayoutReference kind, const std::string& layout);

/// The saved layouts that refer to one of these, and the open one as it is shown.
std::vector<CString> FindLayouts(LayoutReference kind, const std::set<std::string>& values);

/// For a box, which shortens what doesn't fit on the screen: each on a line of its own.
CString ListLines(const std::vector<CString>& lines);

/// Those layouts, and the maps whose triggers show such texts, as such lines.
CString ListUsers(LayoutReference kind, const std::set<std::string>& values);

/// For a question, behind what shall be done; empty: there are none.
CString DescribeUsers(LayoutReference kind, const std::set<std::string>& values);

/// For SaveFiles: the layouts get the new name of a font look. false: one could not be read or written.
bool RenameFontInLayouts(const std::vector<CString>& layouts, const std::string& old, const std::string& name);
