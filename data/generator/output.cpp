#include "output.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <optional>
#include <regex>
#include <stdexcept>
#include <sys/stat.h>

#include "twdatastream.h"
#include "versions.h"
#include "winpath.h"

namespace {

constexpr const char* LIST_NAME = ".made";   // a hash and a name per line; a stopped run leaves two of a name
constexpr const char* UNFINISHED_NAME = ".unfinished";
constexpr const char* SOURCE_CHANGED = "; its source has changed, too: bring both together in data/ and delete yours";
constexpr const char* SOURCE_GONE = "kept, since it was changed; its source is gone: copy yours to data/ or delete it";

std::optional<std::vector<BYTE>> ReadBytes(const std::filesystem::path& path)
{
    std::ifstream file(path, std::ios::binary);
    if (!file)
        return std::nullopt;
    return std::vector<BYTE>(std::istreambuf_iterator<char>(file), {});
}

/// The same for files that belong together: those of one name, such as a map and its triggers, and the tables of all languages.
std::string GetSetName(const std::string& name)
{
    static const std::regex language("[/_](ENG|KOR|JPN)(?=[/_]|$)");
    return std::regex_replace(name.substr(0, name.rfind('.')), language, "");
}

/// Grows with what is written.
class GrowingStream : public CTwDataStream
{
public:
    std::vector<BYTE> Bytes;

    DWORD Seek(int nOffset, int nOrigin) override
    {
        return m_nPlace = DWORD((nOrigin == 0 ? 0 : nOrigin == 1 ? m_nPlace : Bytes.size()) + nOffset);
    }
    DWORD Read(void*, DWORD, int, bool) override { return 0; }
    DWORD Write(const void* pData, DWORD nBytes, int nElementSize) override
    {
        if (Bytes.size() < m_nPlace + nBytes)
            Bytes.resize(m_nPlace + nBytes);
        std::copy_n(static_cast<const BYTE*>(pData), nBytes, Bytes.data() + m_nPlace);
        TwSwapBytes(nElementSize, Bytes.data() + m_nPlace, nBytes);
        m_nPlace += nBytes;
        return 1;
    }
    bool IsEOF() override { return m_nPlace == Bytes.size(); }
    DWORD Tell() override { return m_nPlace; }
    DWORD GetSize() override { return DWORD(Bytes.size()); }
    bool IsValid() override { return true; }

private:
    DWORD m_nPlace = 0;
};

}

Output::Output(std::filesystem::path folder, std::filesystem::path source) : m_Folder(std::move(folder)), m_Source(std::move(source))
{
    std::ifstream list(m_Folder / LIST_NAME);
    std::string name;
    for (Hash nHash; list >> nHash && std::getline(list >> std::ws, name);) {
        m_Earlier[name].insert(nHash);
        m_Sets[GetSetName(name)].insert(name);
    }
    struct stat state;
    if (stat((m_Folder / LIST_NAME).c_str(), &state) != 0)
        return;
    m_LastBuild = state.st_mtime;
    NameOverwritten(m_Source, m_Folder / "data", m_LastBuild);
}

Output::Hash Output::GetHash(const std::vector<BYTE>& bytes)
{
    Hash nHash = 14695981039346656037u;
    for (const BYTE nByte : bytes)
        nHash = (nHash ^ nByte) * 1099511628211u;
    return nHash;
}

bool Output::IsEarlier(const std::string& name, Hash nHash) const
{
    const auto versions = m_Earlier.find(name);
    return versions != m_Earlier.end() && versions->second.count(nHash);
}

bool Output::IsChanged(const std::string& name) const
{
    const auto bytes = ReadBytes(m_Folder / name);
    const auto made = m_Made.find(name);
    return bytes && (!IsEarlier(name, GetHash(*bytes)) || IsEarlier(name, ONLY_HERE)) &&
           (made == m_Made.end() || made->second != GetHash(*bytes));
}

bool Output::IsShared(const std::string& name) const
{
    const std::filesystem::path file = m_Folder / name, source = std::filesystem::path(name).lexically_relative("data");
    return ReadBytes(m_Source / source) == ReadBytes(file) || HasChange(m_Source, source, file, m_LastBuild);
}

std::string Output::FindChangedPartner(const std::string& name) const
{
    const auto set = m_Sets.find(GetSetName(name));
    if (set == m_Sets.end())
        return "";
    const auto changed =
        std::find_if(set->second.begin(), set->second.end(), [this](const std::string& other) { return IsChanged(other); });
    return changed == set->second.end() ? "" : *changed;
}

void Output::Put(const std::string& name, const std::vector<BYTE>& bytes)
{
    const std::filesystem::path path = m_Folder / name;
    const Hash nHash = GetHash(bytes);
    const std::lock_guard lock(m_Mutex);
    if (m_Sources.count(name)) {
        if (!IsEarlier(name, nHash))
            std::printf("the text that makes %s is unused, since the sources hold the file itself\n", name.c_str());
        m_Next.try_emplace(name, std::set{m_Made[name]}).first->second.insert(nHash);   // says so when the text has changed
        return;
    }
    if (!m_Made.emplace(name, nHash).second)
        throw std::runtime_error(name + " is made twice");
    const auto old = ReadBytes(path);
    const bool bNews = !IsEarlier(name, nHash);
    if (old && GetHash(*old) == nHash) {
        if ((bNews || IsEarlier(name, ONLY_HERE)) && !IsVersioned(m_Source))
            m_Next[name] = {nHash, ONLY_HERE};
        return;
    }
    if (old && bNews && IsChanged(name) && IsShared(name)) {   // copied to the sources, which went on before a build saw it
        std::printf("replaced, since the sources had it and went on from there: %s\n", path.c_str());
        m_Earlier[name].insert(GetHash(*old));
        m_Earlier[name].erase(ONLY_HERE);
    }
    if (old && IsChanged(name)) {
        std::printf("kept, since it was changed%s: %s\n", bNews ? SOURCE_CHANGED : "", path.c_str());
        if (bNews)   // says so until both are the same
            m_Next[name] = m_Earlier.count(name) ? m_Earlier[name] : std::set<Hash>{ONLY_HERE};
    } else if (old && !FindChangedPartner(name).empty()) {
        m_Waiting[name] = bytes;
    } else {
        Replace(name, bytes);
    }
}

void Output::PutSource(const std::string& name, const std::string& text)
{
    PutText(name, text);
    m_Sources.insert(name);
}

void Output::Replace(const std::string& name, const std::vector<BYTE>& bytes)
{
    std::filesystem::create_directories((m_Folder / name).parent_path());
    std::ofstream(m_Folder / LIST_NAME, std::ios::app) << GetHash(bytes) << ' ' << name << '\n';
    Write(m_Folder / name, {reinterpret_cast<const char*>(bytes.data()), bytes.size()});
}

void Output::Write(const std::filesystem::path& path, std::string_view bytes) const
{
    const std::filesystem::path unfinished = m_Folder / UNFINISHED_NAME;
    std::ofstream file(unfinished, std::ios::binary);
    file.write(bytes.data(), std::streamsize(bytes.size()));
    file.close();
    if (!file)
        throw std::runtime_error("cannot write " + path.string());
    std::filesystem::rename(unfinished, path);
}

void Output::Put(const std::string& name, const std::function<bool(CTwDataStream*)>& write)
{
    GrowingStream stream;
    if (!write(&stream))
        throw std::runtime_error("cannot make " + name);
    Put(name, stream.Bytes);
}

void Output::PutSaved(const std::string& name, const std::function<bool(const char* szPath)>& save)
{
    const std::filesystem::path path = std::filesystem::absolute(m_Folder / ".saved");
    std::filesystem::remove(path);
    const auto bytes = save(ToDrivePath(path.string()).c_str()) ? ReadBytes(path) : std::nullopt;
    if (!bytes)
        throw std::runtime_error("cannot make " + name);
    std::filesystem::remove(path);
    Put(name, *bytes);
}

void Output::PutFollower(const std::string& name, const std::string& other, const std::function<bool(const char* szPath)>& save)
{
    if (const auto old = ReadBytes(m_Folder / name)) {
        const std::lock_guard lock(m_Mutex);
        m_Earlier[name] = {GetHash(*old)};
        if (IsChanged(other)) {
            m_Made[name] = GetHash(*old);
            return;
        }
    }
    PutSaved(name, save);
}

void Output::Finish()
{
    for (const auto& [name, bytes] : m_Waiting) {
        const std::string partner = FindChangedPartner(name);
        if (partner.empty()) {   // the sources have it now
            Replace(name, bytes);
            continue;
        }
        std::printf("kept, since %s was changed, which belongs to it%s: %s\n", partner.c_str(), SOURCE_CHANGED, (m_Folder / name).c_str());
        m_Made[name] = GetHash(*ReadBytes(m_Folder / name));
    }
    for (const auto& [name, versions] : m_Earlier) {
        if (m_Made.count(name))
            continue;
        const std::filesystem::path path = m_Folder / name;
        const bool bChanged = IsChanged(name), bKept = bChanged && !IsShared(name);
        if (bChanged)
            std::printf("%s: %s\n", bKept ? SOURCE_GONE : "removed, since the sources had it and lost it", path.c_str());
        if (bKept)
            m_Next[name] = versions;
        else
            std::filesystem::remove(path);
    }
    for (const auto& [name, nHash] : m_Made)
        m_Next.try_emplace(name, std::set{nHash});
    std::string list;
    for (const auto& [name, versions] : m_Next)
        for (const Hash nHash : versions)
            list += std::to_string(nHash) + ' ' + name + '\n';
    Write(m_Folder / LIST_NAME, list);
}
