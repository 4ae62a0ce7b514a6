// Compiles an effect file to see whether it is right, and lists its techniques.
#include "d3d9link.h"
#include "effectcompiler.h"
#include "folderinclude.h"
#include "winsystem.h"

#include <cstdio>

namespace {

void List(const EffectTechnique& technique)
{
    printf("technique %s:", technique.name.c_str());
    for (const EffectPass& pass : technique.passes) {
        D3DShaderCode shader;
        // A vertex shader that cannot be unpacked adds no names, but its technique still gets a
        // line.
        if (D3DUnpackShader(pass.vertexShader.data(), shader))
            for (const D3DShaderVar& input : shader.in)
                printf(" %s", input.semantic.c_str());
    }
    printf("\n");
}

}

int main(int argc, char** argv)
{
    InitProgram(argc, argv);
    std::string path;
    // The last argument without a leading slash or dash wins. In "/T fx_2_0 a.fx" the path is
    // first "fx_2_0" and then "a.fx", so the file has to come after the values of options.
    for (const std::string& argument : GetArguments())
        if (!argument.empty() && argument[0] != '/' && argument[0] != '-')
            path = argument;
    if (path.empty()) {
        printf("usage: fxc.exe [options] file.fx\nOptions begin with \"/\" or \"-\" and are ignored.\n");
        return 1;
    }
    std::string text, errors;
    if (!ReadEffectFile(path.c_str(), text)) {
        fprintf(stderr, "%s(1): error: the file cannot be read\n", path.c_str());
        return 1;
    }
    FolderInclude include(path.c_str());
    const auto program = CompileEffect(text, path.c_str(), nullptr, &include, errors);
    if (!program) {
        // The errors go to stderr before anything is listed, so stdout stays empty when compiling
        // fails.
        fputs(errors.c_str(), stderr);
        return 1;
    }
    for (const EffectTechnique& technique : program->techniques)
        List(technique);
    printf("compilation succeeded\n");
    return 0;
}
