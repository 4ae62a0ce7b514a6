// Clipboard, shared between running copies, and files dropped on windows.
#pragma once

#include "window.h"

using HGLOBAL = struct GlobalBlock*;
using HDROP = struct DroppedFiles*;

constexpr UINT CF_TEXT = 1;
constexpr UINT GMEM_MOVEABLE = 2;
constexpr UINT GMEM_ZEROINIT = 64;
constexpr UINT GMEM_DDESHARE = 0x2000;

/// The same number for the same name, above 0xC000. Works before the program has windows.
UINT RegisterClipboardFormatA(const char* szName);

bool OpenClipboard(WindowArg owner);
bool EmptyClipboard();
HANDLE SetClipboardData(UINT nFormat, HANDLE hBlock);   // takes the block
/// A copy that lives until CloseClipboard: check its GlobalSize before reading counts in it.
HANDLE GetClipboardData(UINT nFormat);
bool IsClipboardFormatAvailable(UINT nFormat);
bool CloseClipboard();

HGLOBAL GlobalAlloc(UINT nFlags, size_t nBytes);
void* GlobalLock(HANDLE hBlock);
bool GlobalUnlock(HANDLE hBlock);
size_t GlobalSize(HANDLE hBlock);
HGLOBAL GlobalFree(HANDLE hBlock);   // null

/// A drop on a child goes to its nearest accepting parent, as WM_DROPFILES.
void DragAcceptFiles(HWND hWnd, bool bAccept);
UINT DragQueryFileA(HDROP hDrop, UINT i, char* szPath, UINT nSize);   // i = -1: count of files
std::string GetDroppedFile(HDROP hDrop, UINT i);                      // however long its name is; empty: there is none
void DragFinish(HDROP hDrop);
