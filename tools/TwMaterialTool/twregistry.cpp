/*
 * Wraps RegRead and RegWrite for numbers and strings, supplying the byte counts and the closing
 * zero.
 */
#include "twregistry.h"
#include <cstring>

LONG RegReadDWORD(HKEY hRoot, const char* szKey, const char* szName, DWORD* pValue)
{
    DWORD nBytes = sizeof(*pValue);
    return RegRead(hRoot, szKey, szName, pValue, &nBytes);
}

LONG RegWriteDWORD(HKEY hRoot, const char* szKey, const char* szName, DWORD nValue)
{
    return RegWrite(hRoot, szKey, szName, REG_DWORD, &nValue, sizeof(nValue));
}

LONG RegReadString(HKEY hRoot, const char* szKey, const char* szName, char* szText, DWORD nSize)
{
    // Keeps one byte back for the closing zero, so nSize must be at least 1.
    DWORD nBytes = nSize - 1;
    const LONG nResult = RegRead(hRoot, szKey, szName, szText, &nBytes);
    // A failed read leaves an empty string.
    szText[nResult == 0 ? nBytes : 0] = 0;
    return nResult;
}

LONG RegWriteString(HKEY hRoot, const char* szKey, const char* szName, const char* szText)
{
    return RegWrite(hRoot, szKey, szName, REG_SZ, szText, DWORD(strlen(szText) + 1));
}
