/*
 * Starts glslang once for the process and finds the first error in its logs, which come in two
 * forms.
 */
#include "glslang.h"

#include <algorithm>
#include <cstdlib>

namespace {

struct Process
{
    Process() { glslang::InitializeProcess(); }
    ~Process() { glslang::FinalizeProcess(); }
};

}

// The first call builds the static object, and concurrent callers wait for it; the library is shut
// down at program exit.
void UseGlslang() { static const Process process; }

CompilerMessage FindFirstError(std::string_view log)
{
    while (!log.empty()) {
        const std::string_view line = log.substr(0, log.find('\n'));
        log.remove_prefix(std::min(log.size(), line.size() + 1));
        // "ERROR: file:line: text"; the file may have a colon of its own
        constexpr std::string_view mark = "ERROR: ";
        if (line.starts_with(mark)) {
            const std::string_view message = line.substr(mark.size());
            for (size_t nColon = message.find(':'); nColon != message.npos; nColon = message.find(':', nColon + 1)) {
                const size_t nEnd = message.find_first_not_of("0123456789", nColon + 1);
                if (nEnd != nColon + 1 && nEnd != message.npos && message[nEnd] == ':')
                    return {std::string(message.substr(0, nColon)), std::string(message.substr(std::min(nEnd + 2, message.size()))),
                            atoi(std::string(message.substr(nColon + 1, nEnd)).c_str())};
            }
        }
        // "file(line): error at column 5, HLSL parsing failed."
        const size_t nClose = line.find("): error at column ");
        if (nClose != line.npos) {
            // Searching backwards from the closing bracket passes over brackets in the file name.
            const size_t nOpen = line.rfind('(', nClose);
            if (nOpen != line.npos)
                return {std::string(line.substr(0, nOpen)), "syntax error", atoi(std::string(line.substr(nOpen + 1)).c_str())};
        }
    }
    return {"", "the compiler refuses it", 0};
}
