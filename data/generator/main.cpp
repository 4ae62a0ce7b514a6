// makedata SOURCE RUN: writes the starter data into the start folder.
#include <cstdio>
#include <exception>

#include "maker.h"

int main(int argc, char** argv)
{
    if (argc != 3) {
        std::fprintf(stderr, "makedata: the source folder and the start folder are needed\n");
        return 2;
    }
    try {
        Output output(argv[2]);
        Maker::MakeAll(argv[1], output);
        output.Finish();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
