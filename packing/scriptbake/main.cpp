/*
 * Bakes what the arguments choose, then waits for input before it ends.
 */
#include "scriptbaker.h"
#include "winsystem.h"

#include <cstdio>

int main(int argc, char** argv)
{
    InitProgram(argc, argv);
    ScriptBaker().Run(GetArguments());
    printf("press any key to continue");
    // The prompt has no line break and could otherwise stay in the buffer.
    fflush(stdout);
    getchar();
    return 0;
}
