#pragma once

#include <string>

/// Lies between the parts of a hint, each of which may stand on a line of its own.
constexpr char HINT_GAP[] = "    ";

constexpr char WHITE_TEXT[] = "@(color=255,255,255,255)";

/// Texts name buttons by their pictures on a controller: "@btn_a". To a player without one it gives the key that he has for that button,
/// as it is labelled; parts of a hint that name a button without one are left out. szColor is the tag by which the text goes on after a
/// key.
std::string NameButtons(const char* szText, int nPlayer, const char* szColor = WHITE_TEXT);
