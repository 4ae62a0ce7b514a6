#pragma once

#include <string>

constexpr char WHITE_TEXT[] = "@(color=255,255,255,255)";

/// Texts name buttons by their pictures on a controller: "@btn_a". To a player without one it gives the key that he has for that button,
/// as it is labelled. szColor is the tag by which the text goes on after a key.
std::string NameButtons(const char* szText, int nPlayer, const char* szColor = WHITE_TEXT);
