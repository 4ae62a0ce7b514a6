#include "filesave.h"
#include "winhandle.h"
#include "winpath.h"
#include "winsystem.h"
#include "wintext.h"

#include <cerrno>
#include <cstdlib>
#include <fcntl.h>
#include <fstream>
#include <map>
#include <mutex>
#include <optional>
#include <sstream>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr const char* ROOT_NAMES[] = {"HKEY_LOCAL_MACHINE", "HKEY_CURRENT_USER"};

struct Value
{
    DWORD type;
    std::string data;   // of a text without its closing zero
};

struct NoCase
{
    bool operator()(const std::string& a, const std::string& b) const { return _stricmp(a.c_str(), b.c_str()) < 0; }
};

struct Key
{
    std::map<std::string, Value, NoCase> values;
    std::vector<std::string> damagedLines;   // kept as they are
};

// By "ROOT\path". Lines before the first good section lie under "", those of a damaged section under its first line.
using Registry = std::map<std::string, Key, NoCase>;

std::string Quote(const std::string& text)
{
    std::string quoted = "\"";
    for (const char c : text) {
        if (c == '\n' || c == '\r') {
            quoted += c == '\n' ? "\\n" : "\\r";
            continue;
        }
        if (c == '\\' || c == '"')
            quoted += '\\';
        quoted += c;
    }
    return quoted + '"';
}

/// Takes a quoted text off the start of the line.
std::optional<std::string> Unquote(std::string_view& line)
{
    if (!line.starts_with('"'))
        return {};
    std::string text;
    for (size_t i = 1; i < line.size(); ++i) {
        if (line[i] == '"') {
            line.remove_prefix(i + 1);
            return text;
        }
        const bool bEscaped = line[i] == '\\' && i + 1 < line.size();
        const char c = bEscaped ? line[++i] : line[i];
        text += bEscaped && c == 'n' ? '\n' : bEscaped && c == 'r' ? '\r' : c;
    }
    return {};
}

/// Numbers of that many hexadecimal digits with commas between.
std::optional<std::vector<DWORD>> ReadHex(std::string_view text, size_t nDigits)
{
    std::vector<DWORD> numbers;
    while (!text.empty()) {
        const std::string number(text.substr(0, nDigits));
        if (number.size() != nDigits || number.find_first_not_of("0123456789abcdefABCDEF") != std::string::npos)
            return {};
        numbers.push_back(DWORD(strtoul(number.c_str(), nullptr, 16)));
        text.remove_prefix(nDigits);
        if (text.empty())
            break;
        if (text[0] != ',' || text.size() == 1)
            return {};
        text.remove_prefix(1);
    }
    return numbers;
}

std::optional<Value> ReadValue(std::string_view text)
{
    if (text.starts_with("dword:")) {
        const auto number = ReadHex(text.substr(6), 8);
        if (!number || number->size() != 1)
            return {};
        return Value{REG_DWORD, std::string(reinterpret_cast<const char*>(number->data()), sizeof(DWORD))};
    }
    if (text.starts_with("hex:")) {
        const auto bytes = ReadHex(text.substr(4), 2);
        return bytes ? std::optional(Value{REG_BINARY, std::string(bytes->begin(), bytes->end())}) : std::nullopt;
    }
    const auto unquoted = Unquote(text);
    return unquoted && text.empty() ? std::optional(Value{REG_SZ, *unquoted}) : std::nullopt;
}

std::string WriteValue(const Value& value)
{
    char szNumber[16];
    if (value.type == REG_SZ)
        return Quote(value.data);
    if (value.type == REG_DWORD) {
        DWORD n;
        memcpy(&n, value.data.data(), sizeof n);
        snprintf(szNumber, sizeof szNumber, "%08x", n);
        return std::string("dword:") + szNumber;
    }
    std::string text = "hex:";
    for (const char nByte : value.data) {
        snprintf(szNumber, sizeof szNumber, text.ends_with(':') ? "%02x" : ",%02x", BYTE(nByte));
        text += szNumber;
    }
    return text;
}

/// Reads one line into the key that it belongs to. false: it is damaged.
bool ReadLine(const std::string& line, Registry& registry, Key*& pKey)
{
    if (line.starts_with('[')) {
        const bool bKnown = line.starts_with("[HKEY_LOCAL_MACHINE\\") || line.starts_with("[HKEY_CURRENT_USER\\");
        const bool bGood = bKnown && line.ends_with(']');
        pKey = &registry[bGood ? line.substr(1, line.size() - 2) : line];
        return bGood;
    }
    std::string_view rest = line;
    const auto name = Unquote(rest);
    if (!name || !rest.starts_with('='))
        return false;
    const auto value = ReadValue(rest.substr(1));
    if (value)
        pKey->values[*name] = *value;
    return value.has_value();
}

Registry ReadRegistry(const std::string& path, std::istream& stream)
{
    Registry registry;
    Key* pKey = &registry[""];
    bool bLost = false;   // in a section whose name is damaged
    int nNumber = 0;
    for (std::string utf8; std::getline(stream, utf8);) {
        ++nNumber;
        if (utf8.ends_with('\r'))
            utf8.pop_back();
        const std::string line = FromUtf8(utf8);
        if (line.empty())
            continue;
        const bool bSection = line.starts_with('[');
        const bool bGood = (!bLost || bSection) && ReadLine(line, registry, pKey);
        if (bSection)
            bLost = !bGood;
        if (bGood)
            continue;
        if (!bSection)
            pKey->damagedLines.push_back(line);
        OutputDebugStringA((ToDrivePath(path) + "(" + std::to_string(nNumber) + "): this line is damaged and left out.\n").c_str());
    }
    return registry;
}

std::string WriteRegistry(const Registry& registry)
{
    std::string text;
    for (const auto& [name, key] : registry) {
        if (!name.empty())
            text += (text.empty() ? "" : "\n") + (name.starts_with('[') ? name : "[" + name + "]") + "\n";
        for (const auto& [valueName, value] : key.values)
            text += Quote(valueName) + "=" + WriteValue(value) + "\n";
        for (const std::string& line : key.damagedLines)
            text += line + "\n";
    }
    return ToUtf8(text);
}

/// The registry as it stands in the file, read anew when another program changed it.
class RegistryFile
{
public:
    /// Calls the function with the registry and stores it when the function answers true. Gives 0 or an error.
    template <class Function>
    static LONG Change(Function function)
    {
        const std::lock_guard lock(GetMutex());
        const std::string folder = GetUserFolder();
        const int nLockFile = open((folder + "/registry.lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666);
        if (nLockFile < 0)
            return errno;
        flock(nLockFile, LOCK_EX);
        LONG nError = Get().Load(folder + "/registry.txt");
        if (!nError && function(Get().m_Registry))
            nError = Get().Store();
        close(nLockFile);
        return nError;
    }

    template <class Function>
    static LONG Use(Function function)
    {
        const std::lock_guard lock(GetMutex());
        const LONG nError = Get().Load(GetUserFolder() + "/registry.txt");
        return nError ? nError : function(Get().m_Registry);
    }

private:
    static std::mutex& GetMutex()
    {
        static std::mutex mutex;
        return mutex;
    }

    static RegistryFile& Get()
    {
        static RegistryFile& file = *new RegistryFile;   // also used by objects that outlive main
        return file;
    }

    LONG Load(const std::string& path)
    {
        struct stat info;
        const bool bExists = stat(path.c_str(), &info) == 0;
        if (!bExists && errno != ENOENT)
            return errno;
        const std::string state = bExists ? path + std::to_string(info.st_ino) + "/" + std::to_string(info.st_size) + "/" +
                                                std::to_string(info.st_mtim.tv_sec) + "." + std::to_string(info.st_mtim.tv_nsec)
                                          : path;
        if (state == m_State)
            return 0;
        std::ifstream stream(path);
        if (bExists && !stream)
            return EACCES;
        m_Registry = ReadRegistry(path, stream);
        m_Path = path;
        m_State = state;
        return 0;
    }

    LONG Store()
    {
        const std::string drivePath = ToDrivePath(m_Path);
        const std::string text = WriteRegistry(m_Registry);
        m_State.clear();
        return SaveBinaryFile(drivePath.c_str(), text.data(), text.size()) ? 0 : LONG(GetLastError());
    }

    Registry m_Registry;
    std::string m_Path;
    std::string m_State;   // which file was read
};

std::string GetFullKey(HKEY root, const char* szKey)
{
    std::string name = std::string(ROOT_NAMES[root]) + "\\" + szKey;
    while (name.ends_with('\\'))
        name.pop_back();
    return name;
}

}

LONG RegRead(HKEY root, const char* szKey, const char* szName, void* pData, DWORD* pBytes)
{
    const std::string fullKey = GetFullKey(root, szKey);
    bool bMissingKey = false;
    const LONG nResult = RegistryFile::Use([&](const Registry& registry) -> LONG {
        const auto found = registry.find(fullKey);
        bMissingKey = found == registry.end();
        if (bMissingKey || !found->second.values.contains(szName))
            return ERROR_FILE_NOT_FOUND;
        const Value& value = found->second.values.at(szName);
        const DWORD nNeeded = DWORD(value.data.size() + (value.type == REG_SZ));
        const DWORD nRoom = *pBytes;
        *pBytes = nNeeded;
        if (pData && nRoom < nNeeded)
            return ERROR_MORE_DATA;
        if (pData)
            memcpy(pData, value.data.c_str(), nNeeded);
        return 0;
    });
    if (bMissingKey)
        RegistryFile::Change([&](Registry& registry) { return registry.try_emplace(fullKey).second; });
    return nResult;
}

LONG RegWrite(HKEY root, const char* szKey, const char* szName, DWORD nType, const void* pData, DWORD nBytes)
{
    if (nType == REG_DWORD && nBytes != sizeof(DWORD))
        return EINVAL;
    const char* szText = static_cast<const char*>(pData);
    const Value value = {nType, std::string(szText, nType == REG_SZ ? strnlen(szText, nBytes) : nBytes)};
    return RegistryFile::Change([&](Registry& registry) {
        registry[GetFullKey(root, szKey)].values[szName] = value;
        return true;
    });
}

LONG RegDelete(HKEY root, const char* szKey, const char* szName)
{
    const std::string fullKey = GetFullKey(root, szKey);
    bool bDeleted = false;
    const LONG nError = RegistryFile::Change([&](Registry& registry) {
        if (szName) {
            const auto found = registry.find(fullKey);
            bDeleted = found != registry.end() && found->second.values.erase(szName);
            return bDeleted;
        }
        bDeleted = std::erase_if(registry, [&](const auto& entry) {
            const std::string& other = entry.first;
            return _strnicmp(other.c_str(), fullKey.c_str(), fullKey.size()) == 0 &&
                   (other.size() == fullKey.size() || other[fullKey.size()] == '\\');
        });
        return bDeleted;
    });
    return nError ? nError : bDeleted ? 0 : LONG(ERROR_FILE_NOT_FOUND);
}
