#pragma once
// One shader of an effect's HLSL text becomes GLSL for the device.
#include "effecttext.h"

/// The packed shader, from the shader cache when it was translated before. Throws EffectError; `calledAt` is the place of
/// errors that have none of their own.
std::vector<DWORD> TranslateShader(const SourceText& hlsl, bool bVertex, const std::string& entry, TextPlace calledAt);
