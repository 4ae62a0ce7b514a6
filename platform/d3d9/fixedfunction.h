#pragma once

#include "states.h"

namespace d3d9 {

/// The built-in shaders for draws without shaders: transforms, vertex colour and one texture.
class FixedFunction
{
public:
    FixedFunction();

    VertexShader& GetVertexShader() { return *m_pVertexShader; }
    PixelShader& GetPixelShader() { return *m_pPixelShader; }
    static void SetRegisters(Program& program, const DeviceState& state);

private:
    Ref<VertexShader> m_pVertexShader;
    Ref<PixelShader> m_pPixelShader;
};

}
