#pragma once
// From the text of an effect file to its program.
#include "effectprogram.h"

#include <memory>
#include <string_view>

/// Null when the text has an error, which is appended to `errors`. The same text, includes and macros resolved, gives the
/// same program again for as long as the process runs.
std::shared_ptr<const EffectProgram> CompileEffect(std::string_view text, const char* szFileName, const D3DXMACRO* pMacros,
                                                   ID3DXInclude* pInclude, std::string& errors);

/// The usage and number of a semantic such as "TEXCOORD0"; false for one that vertices cannot have.
bool FindVertexUsage(const std::string& semantic, D3DXSEMANTIC& usage);
