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

void UseGlslang() { static const Process process; }

CompilerMessage FindFirstError(std::string_view log)
{
    while (!log.empty()) {
        const std::string_view line = log.substr(0, log.find('\n'));
        log.remove_prefix(std::min(log.size(), line.size() + 1));
        // "ERROR: file:line: text"; the file may have a colon of its own
        constexpr std::string_view MARK = "ERROR: ";
        if (line.starts_with(MARK)) {
            const std::string_view message = line.substr(MARK.size());
            for (size_t colon = message.find(':'); colon != message.npos; colon = message.find(':', colon + 1)) {
                const size_t end = message.find_first_not_of("0123456789", colon + 1);
                if (end != colon + 1 && end != message.npos && message[end] == ':')
                    return {std::string(message.substr(0, colon)), std::string(message.substr(std::min(end + 2, message.size()))),
                            atoi(std::string(message.substr(colon + 1, end)).c_str())};
            }
        }
        // "file(line): error at column 5, HLSL parsing failed."
        const size_t close = line.find("): error at column ");
        if (close != line.npos) {
            const size_t open = line.rfind('(', close);
            if (open != line.npos)
                return {std::string(line.substr(0, open)), "syntax error", atoi(std::string(line.substr(open + 1)).c_str())};
        }
    }
    return {"", "the compiler refuses it", 0};
}
