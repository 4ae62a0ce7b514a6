#include "Parser.h"
#include "wintime.h"

#include <algorithm>
#include <cstdio>
#include <malloc.h>
#include <sstream>

namespace {

/// A script of about that many bytes, written like the game's own.
std::string MakeScript(size_t nBytes)
{
    std::string text;
    for (int i = 0; text.size() < nBytes; ++i) {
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
    constexpr int nKept = 1 << 30;
    mallopt(M_TRIM_THRESHOLD, nKept);   // else each round would measure how fast the system hands out memory
    const std::string text = MakeScript(1 << 20);
    double fBest = 0;
    int nCount = -1;
    for (int nRound = 0; nRound < 5; ++nRound) {
        CParser parser;
        parser.Initialize(true);
        CTokenList list;
        std::istringstream stream(text);
        LONGLONG nStart, nEnd, nFrequency;
        QueryPerformanceFrequency(&nFrequency);
        QueryPerformanceCounter(&nStart);
        const bool bDone = parser.ParseStream(stream, list);
        QueryPerformanceCounter(&nEnd);
        if (!bDone || (nCount != -1 && nCount != list.GetCount())) {
            fprintf(stderr, "the rounds differ\n");
            return 1;
        }
        nCount = list.GetCount();
        fBest = std::max(fBest, double(text.size()) / 1e6 * double(nFrequency) / double(nEnd - nStart));
    }
    printf("parse_speed %.1f MB/s (%d tokens)\n", fBest, nCount);
}
