#pragma once
// The declarations of an effect file.
#include "effectprogram.h"
#include "effecttext.h"

#include <optional>

/// The kinds of sampler that shaders know; one-dimensional textures are read as flat ones.
enum class SamplerKind
{
    Flat,
    Cube,
    Volume
};

struct FunctionArgument
{
    std::string text, name;   // the declaration without "uniform"
    bool uniform = false;
};

struct FunctionDeclaration
{
    std::string result, name, semantic;   // the semantic with its colon, or empty
    std::vector<FunctionArgument> arguments;
};

struct ShaderCall
{
    std::string function, arguments;   // bound to the function's uniform arguments in order
    TextPlace place;
};

struct PassDeclaration
{
    std::string name;
    std::vector<EffectRenderState> states;
    std::optional<ShaderCall> vertexShader, pixelShader;
};

struct TechniqueDeclaration
{
    std::string name;
    std::vector<PassDeclaration> passes;
};

struct ParameterDeclaration : EffectParameter
{
    int reg = -1;            // register(cN)
    bool rowMajor = false;   // asked for; effects store all matrices so
    TextPlace declaredAt;
};

struct SamplerDeclaration : EffectSampler
{
    SamplerKind kind = SamplerKind::Flat;
};

struct EffectFile
{
    std::vector<ParameterDeclaration> parameters;
    std::vector<SamplerDeclaration> samplers;
    std::vector<TechniqueDeclaration> techniques;
    std::vector<FunctionDeclaration> functions;
    SourceText code;   // functions, structs and static variables as they stand
};

/// Throws EffectError.
EffectFile ParseEffect(const EffectSource& source);
