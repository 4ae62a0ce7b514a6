/*
 * Initialises the program, then runs it; the result is the exit code.
 */
#include "window.h"

int main(int argc, char** argv)
{
    InitProgram(argc, argv);
    return RunProgramWindows(argc, argv);
}
