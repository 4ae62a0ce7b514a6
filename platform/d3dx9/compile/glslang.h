#pragma once
// What both users of the compiler library share.
#include <glslang/Public/ResourceLimits.h>
#include <glslang/Public/ShaderLang.h>

#include <string>
#include <string_view>

/// Without the last one, tex2D would compile to wrong code silently.
constexpr EShMessages SHADER_MESSAGES = EShMessages(EShMsgSpvRules | EShMsgVulkanRules | EShMsgReadHlsl | EShMsgHlslDX9Compatible);

constexpr int SHADER_VERSION = 500;

/// Starts the library at its first use.
void UseGlslang();

struct CompilerMessage
{
    std::string file, text;
    int line = 0;
};
/// The first error of a log.
CompilerMessage FindFirstError(std::string_view log);
