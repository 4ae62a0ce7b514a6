#include "shaderpacker.h"
#include "folderinclude.h"
#include "wintext.h"

#include <cstring>

namespace {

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
    const auto has = [&](const char* part) { return name.find(part) != std::string::npos; };
    return has(".fx") && !has(".fxh") && !has("_pc") && !has("_PC");
}

}

HRESULT ShaderPacker::Run(const std::vector<std::string>& arguments)
{
    PackOrder order;
    if (const HRESULT result = ReadPackOrder(arguments, DESCRIPTION, "  fxpack [options] srcDirectory... destDirectory\n", order))
        return result;
    if (const HRESULT result = PackFolder(order.source, order.destination))
        return result;
    return WriteArchive(order.destination);
}

HRESULT ShaderPacker::PackFolder(const std::string& source, const std::string& destination)
{
    std::vector<PackEntry> entries;
    if (const HRESULT result = ListPackFolder(source, entries))
        return result;
    for (const PackEntry& entry : entries) {
        HRESULT result = S_OK;
        if (entry.isFolder)
            result = PackFolder(source + "\\" + entry.name, destination + "\\" + entry.name);
        else if (IsConsoleEffect(entry.name))
            result = PackEffect(source, destination, entry.name);
        if (result)
            return result;
    }
    return S_OK;
}

HRESULT ShaderPacker::PackEffect(const std::string& source, const std::string& destination, const std::string& name)
{
    const std::string path = source + "\\" + name;
    PackPrint("Processing effect file : %s\n", path.c_str());
    if (source != destination)
        if (const HRESULT result = CreatePackFolder(destination))
            return result;
    std::vector<BYTE> text;
    if (const HRESULT result = ReadPackSource(path, text))
        return result;

    FolderInclude include(path.c_str());
    ID3DXBuffer *code = nullptr, *errors = nullptr;
    const HRESULT compiled = D3DXCompileEffect(text.data(), UINT(text.size()), path.c_str(), &include, &code, &errors);
    if (FAILED(compiled) || !code)
        PackError("\n*** Error compiling effect %s\n%s", path.c_str(), errors ? static_cast<const char*>(errors->GetBufferPointer()) : "");
    if (errors)
        errors->Release();
    if (!code)
        return COMPILE_FAILED;
    if (SUCCEEDED(compiled)) {
        const BYTE* bytes = static_cast<const BYTE*>(code->GetBufferPointer());
        m_Entries.push_back({name, DWORD(m_Data.size()), code->GetBufferSize()});
        m_Data.insert(m_Data.end(), bytes, bytes + code->GetBufferSize());
    }
    code->Release();
    return SUCCEEDED(compiled) ? S_OK : COMPILE_FAILED;
}

HRESULT ShaderPacker::WriteArchive(const std::string& destination) const
{
    std::vector<BYTE> block;
    AppendBigEndian(block, DWORD(m_Entries.size()));
    for (const Entry& entry : m_Entries) {
        char name[NAME_SIZE] = {};
        CopyText(name, sizeof(name), entry.name.c_str());
        block.insert(block.end(), name, name + sizeof(name));
        AppendBigEndian(block, entry.offset);
        AppendBigEndian(block, entry.size);
    }
    block.insert(block.end(), m_Data.begin(), m_Data.end());

    const std::string path = destination + "\\VxShaders.ccz";
    std::vector<BYTE> head, compressed;
    if (const HRESULT result = CompressPackData(block, path, compressed))
        return result;
    if (const HRESULT result = CreatePackFolder(destination))
        return result;
    AppendBigEndian(head, DWORD(block.size()));
    const size_t sectors = (head.size() + compressed.size() + SECTOR_SIZE - 1) / SECTOR_SIZE;
    return WritePackedFile(path, head, compressed, sectors * SECTOR_SIZE > SMALL_ARCHIVE);
}
