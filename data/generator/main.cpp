// makedata SOURCE RUN: writes the starter data into the start folder.
#include <cstdio>
#include <exception>
#include <filesystem>

#include "maker.h"

int main(int argc, char** argv)
{
    if (argc != 3) {
        std::fprintf(stderr, "makedata: the source folder and the start folder are needed\n");
        return 2;
    }
    try {
        // Some makers use what others have written, as programs do: from the start folder.
        const std::filesystem::path source = std::filesystem::absolute(argv[1]);
        std::filesystem::create_directories(std::filesystem::path(argv[2]) / "data/input");   // for recordings
        std::filesystem::current_path(argv[2]);
        Output output(std::filesystem::current_path(), source);
        Maker::MakeAll(source, output);
        output.Finish();
    } catch (const std::exception& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
    return 0;
}
