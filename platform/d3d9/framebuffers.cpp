#include "framebuffers.h"
#include "context.h"

namespace d3d9 {

namespace {

struct Attachment
{
    const TextureData* data = nullptr;
    UINT face = 0, level = 0;

    explicit Attachment(const Surface* pSurface)
    {
        if (pSurface) {
            data = &pSurface->GetData();
            face = pSurface->GetFace();
            level = pSurface->GetLevel();
        }
    }
    bool operator==(const Attachment&) const = default;
};

struct Entry
{
    Attachment color, depth;
    Framebuffer framebuffer;
};

uint32_t g_nGeneration = 0;

std::vector<Entry>& GetList()
{
    static std::vector<Entry>& list = *new std::vector<Entry>;
    return list;
}

void Attach(GLuint nFramebuffer, GLenum nPoint, const Attachment& attachment)
{
    if (!attachment.data)
        return;
    if (attachment.data->GetType() == D3DRTYPE_TEXTURE)
        glNamedFramebufferTexture(nFramebuffer, nPoint, attachment.data->GetName(), attachment.level);
    else
        glNamedFramebufferTextureLayer(nFramebuffer, nPoint, attachment.data->GetName(), attachment.level, attachment.face);
}

/// The rectangle in the surface's own pixels; null: the whole surface.
RECT GetRect(const Surface& surface, const RECT* pRect)
{
    if (!pRect)
        return {0, 0, LONG(surface.GetPixelWidth()), LONG(surface.GetPixelHeight())};
    const auto toPixels = [&](LONG n) { return LONG(std::lround(float(n) * surface.GetData().GetScale())); };
    return {toPixels(pRect->left), toPixels(pRect->top), toPixels(pRect->right), toPixels(pRect->bottom)};
}

}

Framebuffer GetFramebuffer(const Surface* pColor, const Surface* pDepth)
{
    const Attachment color(pColor), depth(pDepth);
    for (const Entry& entry : GetList())
        if (entry.color == color && entry.depth == depth)
            return entry.framebuffer;
    GLuint nName = 0;
    glCreateFramebuffers(1, &nName);
    Attach(nName, GL_COLOR_ATTACHMENT0, color);
    Attach(nName, GL_DEPTH_STENCIL_ATTACHMENT, depth);
    if (!color.data)
        glNamedFramebufferDrawBuffer(nName, GL_NONE);
    GetList().push_back({color, depth, {nName, NextSerial()}});
    return GetList().back().framebuffer;
}

void ForgetFramebuffers(const TextureData& data)
{
    std::erase_if(GetList(), [&](const Entry& entry) {
        if (entry.color.data != &data && entry.depth.data != &data)
            return false;
        glDeleteFramebuffers(1, &entry.framebuffer.name);
        ++g_nGeneration;
        return true;
    });
}

uint32_t GetFramebufferGeneration() { return g_nGeneration; }

void CopySurface(const Surface& source, const RECT* pSourceRect, Surface& dest, const RECT* pDestRect, bool bLinear)
{
    const bool bDepth = dest.GetData().IsDepth();
    source.GetData().Unpack();   // OpenGL draws neither from blocks nor onto them
    dest.GetData().Unpack();
    bLinear |= source.GetData().GetScale() != dest.GetData().GetScale();
    const Framebuffer from = bDepth ? GetFramebuffer(nullptr, &source) : GetFramebuffer(&source, nullptr);
    const Framebuffer to = bDepth ? GetFramebuffer(nullptr, &dest) : GetFramebuffer(&dest, nullptr);
    const RECT s = GetRect(source, pSourceRect), d = GetRect(dest, pDestRect);
    const bool bScaled = d.right - d.left != s.right - s.left || d.bottom - d.top != s.bottom - s.top;
    glBlitNamedFramebuffer(from.name, to.name, s.left, s.top, s.right, s.bottom, d.left, d.top, d.right, d.bottom,
                           bDepth ? GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT : GL_COLOR_BUFFER_BIT,
                           bLinear && bScaled && !bDepth ? GL_LINEAR : GL_NEAREST);
    dest.OnCopiedTo();
}

}
