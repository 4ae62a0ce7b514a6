#include "framebuffers.h"
#include "context.h"

namespace d3d9 {

namespace {

struct Attachment
{
    const TextureData* data = nullptr;
    UINT face = 0, level = 0;

    explicit Attachment(const Surface* surface)
    {
        if (surface) {
            data = &surface->GetData();
            face = surface->GetFace();
            level = surface->GetLevel();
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

void Attach(GLuint framebuffer, GLenum point, const Attachment& attachment)
{
    if (!attachment.data)
        return;
    if (attachment.data->GetType() == D3DRTYPE_TEXTURE)
        glNamedFramebufferTexture(framebuffer, point, attachment.data->GetName(), attachment.level);
    else
        glNamedFramebufferTextureLayer(framebuffer, point, attachment.data->GetName(), attachment.level, attachment.face);
}

/// In pixels.
RECT GetRect(const Surface& surface, const RECT* rect)
{
    if (!rect)
        return {0, 0, LONG(surface.GetPixelWidth()), LONG(surface.GetPixelHeight())};
    const auto toPixels = [&](LONG n) { return LONG(std::lround(float(n) * surface.GetData().GetScale())); };
    return {toPixels(rect->left), toPixels(rect->top), toPixels(rect->right), toPixels(rect->bottom)};
}

}

Framebuffer GetFramebuffer(const Surface* pColor, const Surface* pDepth)
{
    const Attachment color(pColor), depth(pDepth);
    for (const Entry& entry : GetList())
        if (entry.color == color && entry.depth == depth)
            return entry.framebuffer;
    GLuint name = 0;
    glCreateFramebuffers(1, &name);
    Attach(name, GL_COLOR_ATTACHMENT0, color);
    Attach(name, GL_DEPTH_STENCIL_ATTACHMENT, depth);
    if (!color.data)
        glNamedFramebufferDrawBuffer(name, GL_NONE);
    GetList().push_back({color, depth, {name, NextSerial()}});
    return GetList().back().framebuffer;
}

void ForgetFramebuffers(const TextureData& data)
{
    std::erase_if(GetList(), [&](const Entry& entry) {
        if (entry.color.data != &data && entry.depth.data != &data)
            return false;
        glDeleteFramebuffers(1, &entry.framebuffer.name);
        g_nGeneration++;
        return true;
    });
}

uint32_t GetFramebufferGeneration() { return g_nGeneration; }

void CopySurface(const Surface& source, const RECT* pSourceRect, Surface& dest, const RECT* pDestRect, bool bLinear)
{
    const bool depth = dest.GetData().IsDepth();
    source.GetData().Unpack();   // OpenGL draws neither from blocks nor onto them
    dest.GetData().Unpack();
    bLinear |= source.GetData().GetScale() != dest.GetData().GetScale();
    const Framebuffer from = depth ? GetFramebuffer(nullptr, &source) : GetFramebuffer(&source, nullptr);
    const Framebuffer to = depth ? GetFramebuffer(nullptr, &dest) : GetFramebuffer(&dest, nullptr);
    const RECT s = GetRect(source, pSourceRect), d = GetRect(dest, pDestRect);
    const bool scaled = d.right - d.left != s.right - s.left || d.bottom - d.top != s.bottom - s.top;
    glBlitNamedFramebuffer(from.name, to.name, s.left, s.top, s.right, s.bottom, d.left, d.top, d.right, d.bottom,
                           depth ? GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT : GL_COLOR_BUFFER_BIT,
                           bLinear && scaled && !depth ? GL_LINEAR : GL_NEAREST);
    dest.OnCopiedTo();
}

}
