#pragma once

#include "winfile.h"
#include "wintypes.h"

// Compressed files hold their uncompressed size and one zlib stream, in sectors of 2048 bytes.

/// The read buffer must exist while compressed files are loaded.
void AllocReadBuffer();
void FreeReadBuffer();

/// Hands out the uncompressed bytes; free them with TwFreeFileData. pSize may be null.
HRESULT LoadFileDecompress(const char* szPath, void** ppData, DWORD* pSize);

/// Loads a compressed archive and mounts it; null: failed. See TwUnmountPackedFile.
void* TwMountPackedFile(const char* szPath, bool bDirectAccess);

/// Reads one sector at the record's offset.
HRESULT LoadSectorImmediate(HANDLE hFile, void* pSector, OVERLAPPED* pOverlapped);
