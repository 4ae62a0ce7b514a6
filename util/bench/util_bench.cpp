#include "Parser.h"
#include "wintime.h"

#include <algorithm>
#include <cstdio>
#include <sstream>

namespace {

/// A script of about that many bytes, written like the game's own.
std::string MakeScript(size_t bytes)
{
    std::string text;
    for (int i = 0; text.size() < bytes; ++i) {
        const std::string n = std::to_string(i);
        text += "Unit_" + n + "\n{\n\tName = \"Soldier " + n + "\";\t// the name in the menus\n\tSpeed = " + n +
                ".25;\n\tColor = ( 0xFF, " + n + ", -12 );\n\tVisible = true;\n}\n";
    }
    return text;
}

}

/// Megabytes of text that the tokenizer reads in a second; the best of five rounds, which must agree.
int main()
{
    const std::string text = MakeScript(1 << 20);
    double best = 0;
    int count = -1;
    for (int round = 0; round < 5; ++round) {
        CParser parser;
        parser.Initialize(true);
        CTokenList list;
        std::istringstream stream(text);
        LONGLONG start, end, frequency;
        QueryPerformanceFrequency(&frequency);
        QueryPerformanceCounter(&start);
        const bool done = parser.ParseStream(stream, list);
        QueryPerformanceCounter(&end);
        if (!done || (count != -1 && count != list.GetCount())) {
            fprintf(stderr, "the rounds differ\n");
            return 1;
        }
        count = list.GetCount();
        best = std::max(best, double(text.size()) / 1e6 * double(frequency) / double(end - start));
    }
    printf("parse_speed %.1f MB/s (%d tokens)\n", best, count);
}
