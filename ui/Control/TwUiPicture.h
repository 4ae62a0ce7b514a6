#pragma once

#include <string>

/// A picture's name as files keep it: what follows "Data\", and for a language-specific picture the current language's name.
std::string MakeDataPath(const char* szPath, bool bLocal);

/// Puts the current language in place of another: "Interface\KOR\Title_KOR.dds" -> "Interface\ENG\Title_ENG.dds".
/// false: the path names none.
bool TwUiLocalizePath(char* szPath);

/// Loads a picture file. A name with a folder is seen from the data folder, a bare one lies in "Interface". Texture slot; -1: failed.
int TwUiLoadPicture(const char* szPath);
