#include "versions.h"

#include "winsystem.h"
#include "wintext.h"

namespace {

/// Asks no server for what a partial clone lacks, and leaves the index to the user's own commands.
bool Ask(const std::string& question, const std::filesystem::path& source, const std::filesystem::path& name,
         const std::filesystem::path& file = {})
{
    const std::string script = "export GIT_NO_LAZY_FETCH=1 GIT_OPTIONAL_LOCKS=0; cd \"$0\" && " + question;
    const auto toText = [](const std::filesystem::path& path) { return FromUtf8(path.string()); };
    int nExitCode = 1;
    return RunProgram("sh", {"-c", script, toText(source), toText(name), toText(file)}, nullptr, "/dev/null", &nExitCode) && nExitCode == 0;
}

}

bool IsOwnChange(const std::filesystem::path& source, const std::filesystem::path& name)
{
    return Ask("[ -n \"$(git status --porcelain -- \"$1\")\" ]", source, name);
}

bool WasCommitted(const std::filesystem::path& source, const std::filesystem::path& name, const std::filesystem::path& file)
{
    // Unlike --find-object, this reads no contents, which a partial clone may lack.
    return Ask("hash=$(git hash-object \"$2\") && git log --full-history -m --format= --raw --no-abbrev HEAD -- \"$1\" | grep -q \"$hash\"",
               source, name, std::filesystem::absolute(file));
}
