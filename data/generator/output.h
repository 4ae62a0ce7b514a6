#pragma once
#include <ctime>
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

/// The start folder that programs run in. What a person or a tool has changed there is kept, with the files that belong to it, until
/// the sources have it: nothing is replaced that nobody else has, and where two have changed a file, both are told of. Any thread may
/// write, and the run may be stopped at any time.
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
    /// The same for what is made of another file, whose changes it follows: it has none of its own.
    void PutFollower(const std::string& name, const std::string& other, const std::function<bool(const char* szPath)>& save);

    /// Removes what an earlier run wrote and this one did not, and remembers what was written.
    void Finish();

private:
    using Hash = unsigned long long;
    static constexpr Hash ONLY_HERE = 0;   // stands beside a version of the user's that nothing else may hold
    static Hash GetHash(const std::vector<BYTE>& bytes);
    bool IsEarlier(const std::string& name, Hash nHash) const;
    bool IsChanged(const std::string& name) const;                   // by a person
    bool IsShared(const std::string& name) const;                    // the sources have what was changed, or had it in a commit
    std::string FindChangedPartner(const std::string& name) const;   // a changed file that belongs to it; empty: none
    void Replace(const std::string& name, const std::vector<BYTE>& bytes);
    void Write(const std::filesystem::path& path, std::string_view bytes) const;   // all of it or nothing

    std::filesystem::path m_Folder, m_Source;
    time_t m_LastBuild = 0;
    std::map<std::string, std::set<Hash>> m_Earlier, m_Next;   // versions that builds and sources had; m_Next: where not what is made now
    std::map<std::string, Hash> m_Made;
    std::set<std::string> m_Sources;
    std::map<std::string, std::set<std::string>> m_Sets;   // earlier files that belong together
    std::map<std::string, std::vector<BYTE>> m_Waiting;    // for one that belongs to them, and that a person has changed
    std::mutex m_Mutex;
};
