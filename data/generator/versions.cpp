#include "versions.h"

#include "winsystem.h"
#include "wintext.h"

namespace {

/// Runs a script in the source folder; true: all went well. Asks no server for what a partial clone lacks, and leaves the index to
/// the user's own commands.
bool Ask(const std::string& question, const std::filesystem::path& source, const std::vector<std::filesystem::path>& names = {})
{
    std::vector<std::string> arguments = {"-c", "export GIT_NO_LAZY_FETCH=1 GIT_OPTIONAL_LOCKS=0; cd \"$0\" || exit; " + question,
                                          FromUtf8(source.string())};
    for (const auto& name : names)
        arguments.push_back(FromUtf8(name.string()));
    int nExitCode = 1;
    return RunProgram("sh", arguments, nullptr, "/dev/null", &nExitCode) && nExitCode == 0;
}

}

bool IsVersioned(const std::filesystem::path& source) { return Ask("git ls-files --error-unmatch . >/dev/null", source); }

bool IsCommitted(const std::filesystem::path& source, const std::filesystem::path& name)
{
    return Ask("git ls-files --error-unmatch -- \"$1\" >/dev/null && git diff --quiet HEAD -- \"$1\"", source, {name});
}

bool HasChange(const std::filesystem::path& source, const std::filesystem::path& name, const std::filesystem::path& file, time_t lastBuild)
{
    // Unlike --find-object, the log reads no contents, which a partial clone may lack. Of a rebase only the reflog has what went into it.
    const std::string script = R"(
        hash=$(git hash-object "$2") || exit
        git log --full-history -m --format= --raw --no-abbrev HEAD --reflog -- "$1" | grep -q "$hash" && exit
        old=$(mktemp) && trap 'rm "$old"' EXIT && git show "HEAD@{$3}:./$1" > "$old" || exit
        git merge-file -p "$2" "$old" "$1" | cmp -s - "$1")";
    return Ask(script, source, {name, std::filesystem::absolute(file), std::to_string(lastBuild)});
}

void NameOverwritten(const std::filesystem::path& source, const std::filesystem::path& folder, time_t lastBuild)
{
    // The reflog has each state of the sources. What leads to the next one is a fetch unless it is a commit; a rebase counts as one step.
    constexpr char szScript[] = R"(
        git log -g --date=unix --format='%H %gd %gs' | awk -v built="$2" '
            /^[^:]*\((start|pick|continue|reword|edit|squash|fixup)\):/ { next }
            fetched { print fetched, $1 }
            { fetched = /^[^ ]* [^ ]* (commit|commit \(amend\)|cherry-pick|revert|am): / ? "" : $1 }
            substr($2, 7) + 0 <= built { exit }' |
        while read -r fetched before; do
            git -c core.quotePath=off diff --relative --name-only "$before" "$fetched" -- . | sed "s/^/$fetched /"
        done | awk '{ name = substr($0, length($1) + 2) } !seen[name]++' |
        while read -r fetched name; do
            ! cmp -s "$name" "$1/$name" || git diff --quiet "$fetched" -- "$name" ||
                echo "copied over what others had changed; put that in again, as it shows: git log -p data/$name"
        done)";
    Ask(szScript, source, {std::filesystem::absolute(folder), std::to_string(lastBuild)});
}
