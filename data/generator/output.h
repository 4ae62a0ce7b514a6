#pragma once
#include <filesystem>
#include <functional>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "wintypes.h"

class CTwDataStream;

/// The start folder that programs run in. Files are written only when they differ, and those that a person or a tool has
/// changed are kept, with those that belong to them. Any thread may write, and the run may be stopped at any time.
class Output
{
public:
    Output(std::filesystem::path folder, std::filesystem::path source);

    /// The name is relative to the start folder: "data/Material/blank.dds".
    void Put(const std::string& name, const std::vector<BYTE>& bytes);
    void PutText(const std::string& name, const std::string& text) { Put(name, std::vector<BYTE>(text.begin(), text.end())); }
    /// A file of the sources as it is. It holds over one that is made afterwards, as a map does that the map tool saved.
    void PutSource(const std::string& name, const std::string& text);
    /// The bytes that the function writes; it gives false for a failure.
    void Put(const std::string& name, const std::function<bool(CTwDataStream*)>& write);
    /// What the function saves under the path that it gets, as programs write paths; it gives false for a failure.
    void PutSaved(const std::string& name, const std::function<bool(const char* szPath)>& save);

    /// Removes what an earlier run wrote and this one did not, and remembers what was written.
    void Finish();

private:
    using Hash = unsigned long long;
    static Hash GetHash(const std::vector<BYTE>& bytes);
    bool IsChanged(const std::string& name) const;                   // by a person
    bool IsShared(const std::string& name) const;                    // the sources have it, or had it in a commit
    std::string FindChangedPartner(const std::string& name) const;   // a changed file that belongs to it; empty: none
    void Replace(const std::string& name, const std::vector<BYTE>& bytes);
    void Write(const std::filesystem::path& path, std::string_view bytes) const;   // all of it or nothing

    std::filesystem::path m_Folder, m_Source;
    std::set<std::pair<std::string, Hash>> m_Earlier;   // that builds and sources had; a stopped run leaves two of a name
    std::map<std::string, Hash> m_Made;
    std::set<std::string> m_Sources;
    std::map<std::string, std::set<std::string>> m_Sets;   // earlier files that belong together
    std::map<std::string, std::vector<BYTE>> m_Waiting;    // for one that belongs to them, and that a person has changed
    std::mutex m_Mutex;
};
