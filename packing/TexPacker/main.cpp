/*
 * Runs one TexturePacker on the arguments; its result is the exit code.
 */
#include "texturepacker.h"
#include "winsystem.h"

int main(int argc, char** argv)
{
    InitProgram(argc, argv);
    return TexturePacker().Run(GetArguments());
}
