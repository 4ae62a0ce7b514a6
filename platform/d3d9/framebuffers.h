#pragma once

#include <epoxy/gl.h>
#include "texturedata.h"

namespace d3d9 {

struct Framebuffer
{
    GLuint name;
    uint32_t serial;
};

/// The framebuffer with these two surfaces, either of which may be null. It is kept until one of their textures goes.
Framebuffer GetFramebuffer(const Surface* pColor, const Surface* pDepth);
void ForgetFramebuffers(const TextureData& data);
/// Grows whenever framebuffers went.
uint32_t GetFramebufferGeneration();

/// Copies a part of one surface into a part of another, scaled when the sizes differ. Null: the whole surface.
void CopySurface(const Surface& source, const RECT* pSourceRect, Surface& dest, const RECT* pDestRect, bool bLinear);

}
