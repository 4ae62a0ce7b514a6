#pragma once
#include "winsystem.h"
#include <string>

// Settings of the tool, under HKEY_LOCAL_MACHINE
constexpr const char* SETTINGS_KEY = "Software\\Tarnwell\\TwEngine\\TwMaterialTool\\";
constexpr const char* PATH_KEY = "Software\\Tarnwell\\TwEngine\\TwMaterialTool\\Path\\";
constexpr const char* VALUE_UNIT_SCALE = "UnitScale";   // times 100
constexpr const char* VALUE_FPS = "FPS";
constexpr const char* VALUE_FX_FOLDER = "Fx";

// These answer 0, or why there is no such value.
LONG RegReadDWORD(HKEY hRoot, const char* szKey, const char* szName, DWORD* pValue);
LONG RegWriteDWORD(HKEY hRoot, const char* szKey, const char* szName, DWORD nValue);
LONG RegReadString(HKEY hRoot, const char* szKey, const char* szName, char* szText, DWORD nSize);
LONG RegWriteString(HKEY hRoot, const char* szKey, const char* szName, const char* szText);
