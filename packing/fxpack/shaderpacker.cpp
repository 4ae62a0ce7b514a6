/*
 * Compiles the effects below a folder and stores them in one compressed archive. PackFolder walks
 * the tree and PackEffect appends each compiled effect to m_Data, with an entry for its name,
 * offset and size; only after the whole walk does WriteArchive put the table and the code
 * together. One failing effect ends the run before that step, so an older archive is left as it
 * was.
 */
#include "shaderpacker.h"
#include "folderinclude.h"
#include "wintext.h"

#include <cstring>

namespace {

// Names take a fixed field, which makes every table entry 260 + 4 + 4 = 268 bytes.
constexpr size_t NAME_SIZE = 260;
constexpr size_t SMALL_ARCHIVE = 32768;   // up to here the data follow the size word at once
constexpr size_t SECTOR_SIZE = 2048;
constexpr HRESULT COMPILE_FAILED = HRESULT(0xBAADF00D);

const char* const DESCRIPTION = "XBox 360 effect compilation, packing and compression tool\n\n"
                                "Recurses the specified directory searching for .fx files and then\n"
                                "compiles them, packs them into a single file and compresses the file\n"
                                "using zlib\n\n";

/// Include files and the effects of the other platform are left out.
bool IsConsoleEffect(const std::string& name)
{
    // ".fx" is also found in ".fxh", hence the separate test. "water.fx" passes; "water.fxh" and
    // "water_pc.fx" do not.
    const auto has = [&](const char* szPart) { return name.find(szPart) != std::string::npos; };
    return has(".fx") && !has(".fxh") && !has("_pc") && !has("_PC");
}

}

HRESULT ShaderPacker::Run(const std::vector<std::string>& arguments)
{
    PackOrder order;
    if (const HRESULT nResult = ReadPackOrder(arguments, DESCRIPTION, "  fxpack [options] srcDirectory... destDirectory\n", order))
        return nResult;
    if (const HRESULT nResult = PackFolder(order.source, order.destination))
        return nResult;
    // Only a message: an archive with the count 0 is still written.
    if (m_Entries.empty())
        PackPrint("No effect files found in %s\n", order.source.c_str());
    return WriteArchive(order.destination);
}

HRESULT ShaderPacker::PackFolder(const std::string& source, const std::string& destination)
{
    std::vector<PackEntry> entries;
    if (const HRESULT nResult = ListPackFolder(source, entries))
        return nResult;
    for (const PackEntry& entry : entries) {
        HRESULT nResult = S_OK;
        if (entry.isFolder)
            nResult = PackFolder(source + "\\" + entry.name, destination + "\\" + entry.name);
        else if (IsConsoleEffect(entry.name))
            nResult = PackEffect(source, destination, entry.name);
        if (nResult)
            return nResult;
    }
    return S_OK;
}

HRESULT ShaderPacker::PackEffect(const std::string& source, const std::string& destination, const std::string& name)
{
    const std::string path = source + "\\" + name;
    PackPrint("Processing effect file : %s\n", path.c_str());
    if (source != destination)
        if (const HRESULT nResult = CreatePackFolder(destination))
            return nResult;
    std::vector<BYTE> text;
    if (const HRESULT nResult = ReadPackSource(path, text))
        return nResult;

    FolderInclude include(path.c_str());
    ID3DXBuffer *pCode = nullptr, *pErrors = nullptr;
    const HRESULT nCompiled = D3DXCompileEffect(text.data(), UINT(text.size()), path.c_str(), &include, &pCode, &pErrors);
    // Code may be absent without a failure code, which counts as an error too. When compiling
    // succeeds, text in pErrors is not printed.
    if (FAILED(nCompiled) || !pCode)
        PackError("\n*** Error compiling effect %s\n%s", path.c_str(),
                  pErrors ? static_cast<const char*>(pErrors->GetBufferPointer()) : "");
    if (pErrors)
        pErrors->Release();
    if (!pCode)
        return COMPILE_FAILED;
    if (SUCCEEDED(nCompiled)) {
        const BYTE* pBytes = static_cast<const BYTE*>(pCode->GetBufferPointer());
        // The offset is the size before appending, so the entry has to come first: after an effect
        // of 300 bytes at 0 the next one gets 300.
        m_Entries.push_back({name, DWORD(m_Data.size()), pCode->GetBufferSize()});
        m_Data.insert(m_Data.end(), pBytes, pBytes + pCode->GetBufferSize());
    }
    // Not earlier, since pBytes points into this buffer.
    pCode->Release();
    return SUCCEEDED(nCompiled) ? S_OK : COMPILE_FAILED;
}

HRESULT ShaderPacker::WriteArchive(const std::string& destination) const
{
    // Count, table, then code. Offsets count from the start of the code, so with two entries
    // offset 300 lies at 4 + 2 * 268 + 300 = 840.
    std::vector<BYTE> block;
    AppendBigEndian(block, DWORD(m_Entries.size()));
    for (const Entry& entry : m_Entries) {
        // Cleared, so the field is zero behind the name.
        char szName[NAME_SIZE] = {};
        CopyText(szName, sizeof(szName), entry.name.c_str());
        block.insert(block.end(), szName, szName + sizeof(szName));
        AppendBigEndian(block, entry.offset);
        AppendBigEndian(block, entry.size);
    }
    block.insert(block.end(), m_Data.begin(), m_Data.end());

    const std::string path = destination + "\\VxShaders.ccz";
    std::vector<BYTE> head, compressed;
    if (const HRESULT nResult = CompressPackData(block, path, compressed))
        return nResult;
    // PackEffect may not have made this folder, for instance when no effect was found.
    if (const HRESULT nResult = CreatePackFolder(destination))
        return nResult;
    AppendBigEndian(head, DWORD(block.size()));
    // Counts whole sectors including the size word: 32764 compressed bytes make 16 sectors,
    // exactly 32768, and stay behind it; one byte more makes 17, and the data move to the next
    // sector.
    const size_t nSectors = (head.size() + compressed.size() + SECTOR_SIZE - 1) / SECTOR_SIZE;
    return WritePackedFile(path, head, compressed, nSectors * SECTOR_SIZE > SMALL_ARCHIVE);
}
