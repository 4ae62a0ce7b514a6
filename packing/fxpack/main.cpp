/*
 * Runs one ShaderPacker on the arguments; its result is the exit code.
 */
#include "shaderpacker.h"
#include "winsystem.h"

int main(int argc, char** argv)
{
    InitProgram(argc, argv);
    return ShaderPacker().Run(GetArguments());
}
