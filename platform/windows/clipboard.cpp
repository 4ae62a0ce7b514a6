/*
 * Serves the Win32 calls for the clipboard, memory blocks and dropped files from Qt. Between
 * OpenClipboard and CloseClipboard, blocks that are set gather in g_Offered, and only closing
 * turns them into one QMimeData for the system. Reading goes straight to the system's clipboard,
 * so a block set in the same session cannot be read back before the close. Handles are plain
 * pointers to heap objects: g_Offered owns what was set, g_Read what was read.
 */
#include "core.h"

#include <QClipboard>
#include <QMimeData>
#include <algorithm>
#include <map>

struct GlobalBlock
{
    std::vector<BYTE> bytes;
};
struct DroppedFiles
{
    std::vector<CString> paths;
};

namespace {
// A registered format's number is this plus its index in FormatNames, so names may be added but
// never removed or moved.
constexpr UINT FIRST_FORMAT = 0xC000;

std::vector<std::string>& FormatNames()
{
    static std::vector<std::string> names;
    return names;
}

bool g_bOpen = false;
std::map<UINT, std::unique_ptr<GlobalBlock>> g_Offered;   // set since EmptyClipboard
// Emptying without setting anything must still publish, or the old content would stay.
bool g_bEmptied = false;
std::vector<std::unique_ptr<GlobalBlock>> g_Read;   // handed out until CloseClipboard

QString MimeType(UINT nFormat)
{
    if (nFormat == CF_TEXT)
        return "text/plain";
    // Smaller numbers wrap: 2 - 0xC000 is 0xFFFF4002, far beyond the names, so one test covers
    // both ends.
    const size_t i = nFormat - FIRST_FORMAT;
    return i < FormatNames().size() ? QString("application/x-win-format;name=\"%1\"").arg(ToQt(FormatNames()[i])) : QString();
}

/// Gives the collected blocks to the system.
void Publish()
{
    QMimeData* pData = new QMimeData;   // the clipboard owns it
    for (const auto& [nFormat, pBlock] : g_Offered) {
        const QByteArray bytes(reinterpret_cast<const char*>(pBlock->bytes.data()), qsizetype(pBlock->bytes.size()));
        // Text ends at its first zero, so a 10-byte block with "abc" offers 3 letters; qstrnlen
        // stops at the block's end if there is no zero.
        if (nFormat == CF_TEXT)
            pData->setText(ToQt(std::string(bytes.constData(), qstrnlen(bytes.constData(), bytes.size()))));
        else if (!MimeType(nFormat).isEmpty())
            pData->setData(MimeType(nFormat), bytes);
    }
    QApplication::clipboard()->setMimeData(pData);
    g_Offered.clear();
    g_bEmptied = false;
}
}

UINT RegisterClipboardFormatA(const char* szName)
{
    std::vector<std::string>& names = FormatNames();
    // The MIME type carries the name, not the number, so copies of the program that register in
    // another order still understand each other.
    const auto it = std::find_if(names.begin(), names.end(), [&](const std::string& name) { return _stricmp(name.c_str(), szName) == 0; });
    if (it != names.end())
        return FIRST_FORMAT + UINT(it - names.begin());
    names.push_back(szName);
    return FIRST_FORMAT + UINT(names.size()) - 1;
}

bool OpenClipboard(WindowArg)
{
    if (g_bOpen)
        return false;
    g_bOpen = true;
    return true;
}

bool EmptyClipboard()
{
    g_Offered.clear();
    g_bEmptied = g_bOpen;
    return g_bOpen;
}

HANDLE SetClipboardData(UINT nFormat, HANDLE hBlock)
{
    if (!g_bOpen || !hBlock)
        return nullptr;
    // From here on the caller must not free the block; an earlier one of that format is deleted.
    // After a refusal above, it is still the caller's.
    g_Offered[nFormat].reset(static_cast<GlobalBlock*>(hBlock));
    return hBlock;
}

HANDLE GetClipboardData(UINT nFormat)
{
    const QMimeData* pData = g_bOpen ? QApplication::clipboard()->mimeData() : nullptr;
    if (!pData || !IsClipboardFormatAvailable(nFormat))
        return nullptr;
    auto pBlock = std::make_unique<GlobalBlock>();
    if (nFormat == CF_TEXT) {
        const std::string text = FromQt(pData->text());
        // The extra one takes in the closing zero: "abc" gives a block of 4 bytes.
        pBlock->bytes.assign(text.c_str(), text.c_str() + text.size() + 1);
    } else {
        const QByteArray bytes = pData->data(MimeType(nFormat));
        pBlock->bytes.assign(bytes.begin(), bytes.end());
    }
    g_Read.push_back(std::move(pBlock));
    return g_Read.back().get();
}

bool IsClipboardFormatAvailable(UINT nFormat)
{
    const QMimeData* pData = QApplication::clipboard()->mimeData();
    return pData && (nFormat == CF_TEXT ? pData->hasText() : pData->hasFormat(MimeType(nFormat)));
}

bool CloseClipboard()
{
    if (!g_bOpen)
        return false;
    if (g_bEmptied || !g_Offered.empty())
        Publish();
    g_Read.clear();
    g_bOpen = false;
    return true;
}

HGLOBAL GlobalAlloc(UINT, size_t nBytes)
{
    GlobalBlock* pBlock = new GlobalBlock;   // until GlobalFree, or the clipboard's
    // resize fills with zeros, so GMEM_ZEROINIT holds whatever the flags are.
    pBlock->bytes.resize(nBytes);
    return pBlock;
}

void* GlobalLock(HANDLE hBlock) { return hBlock ? static_cast<GlobalBlock*>(hBlock)->bytes.data() : nullptr; }
bool GlobalUnlock(HANDLE hBlock) { return hBlock; }
size_t GlobalSize(HANDLE hBlock) { return hBlock ? static_cast<GlobalBlock*>(hBlock)->bytes.size() : 0; }

HGLOBAL GlobalFree(HANDLE hBlock)
{
    delete static_cast<GlobalBlock*>(hBlock);
    return nullptr;
}

void DragAcceptFiles(HWND hWnd, bool bAccept)
{
    if (Window* pWindow = Find(hWnd))
        pWindow->bAcceptFiles = bAccept;
}

HDROP MakeDrop(std::vector<CString> paths) { return new DroppedFiles{std::move(paths)}; }

UINT DragQueryFileA(HDROP hDrop, UINT i, char* szPath, UINT nSize)
{
    if (!hDrop)
        return 0;
    if (i == UINT(-1))
        return UINT(hDrop->paths.size());
    if (i >= hDrop->paths.size())
        return 0;
    // Without a buffer the answer is the length without the closing zero, so a caller needs one
    // byte more.
    if (!szPath || !nSize)
        return UINT(hDrop->paths[i].size());
    CopyText(szPath, nSize, hDrop->paths[i].c_str());
    return UINT(strlen(szPath));
}

std::string GetDroppedFile(HDROP hDrop, UINT i) { return hDrop && i < hDrop->paths.size() ? hDrop->paths[i] : ""; }

void DragFinish(HDROP hDrop) { delete hDrop; }
