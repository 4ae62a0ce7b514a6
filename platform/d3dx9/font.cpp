#include "d3d9link.h"
#include "d3dx9.h"
#include "glyphatlas.h"
#include "wintext.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

struct Corner
{
    float x, y, z, rhw;
    D3DCOLOR colour;
    float u, v;
};
constexpr DWORD CORNER_FORMAT = D3DFVF_XYZRHW | D3DFVF_DIFFUSE | D3DFVF_TEX1;

/// Cuts off the first character: one byte, two, or the eight that stand for one outside of the code page.
std::string_view TakeCharacter(std::string_view& text)
{
    constexpr std::string_view ESCAPE = "\xC9\xA1";
    const size_t bytes = text.size() == 1 ? 1 : text.starts_with(ESCAPE) ? 8 : size_t(CharBytes(text.data()));
    const std::string_view character = text.substr(0, bytes);
    text.remove_prefix(character.size());
    return character;
}

void SetTextStates(IDirect3DDevice9* device, IDirect3DTexture9* texture)
{
    constexpr std::pair<D3DRENDERSTATETYPE, DWORD> RENDER_STATES[] = {
        {D3DRS_ZENABLE, FALSE},         {D3DRS_ALPHATESTENABLE, FALSE},      {D3DRS_STENCILENABLE, FALSE},
        {D3DRS_CULLMODE, D3DCULL_NONE}, {D3DRS_FILLMODE, D3DFILL_SOLID},     {D3DRS_CLIPPLANEENABLE, 0},
        {D3DRS_ALPHABLENDENABLE, TRUE}, {D3DRS_SRCBLEND, D3DBLEND_SRCALPHA}, {D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA},
        {D3DRS_BLENDOP, D3DBLENDOP_ADD}};
    for (const auto& [state, value] : RENDER_STATES)
        device->SetRenderState(state, value);
    // Colour from the corners, alpha from both.
    constexpr std::pair<D3DTEXTURESTAGESTATETYPE, DWORD> STAGE_STATES[] = {{D3DTSS_COLOROP, D3DTOP_SELECTARG1},
                                                                           {D3DTSS_COLORARG1, D3DTA_DIFFUSE},
                                                                           {D3DTSS_ALPHAOP, D3DTOP_MODULATE},
                                                                           {D3DTSS_ALPHAARG1, D3DTA_TEXTURE},
                                                                           {D3DTSS_ALPHAARG2, D3DTA_DIFFUSE}};
    for (const auto& [state, value] : STAGE_STATES)
        device->SetTextureStageState(0, state, value);
    for (const D3DSAMPLERSTATETYPE filter : {D3DSAMP_MINFILTER, D3DSAMP_MAGFILTER})
        device->SetSamplerState(0, filter, D3DTEXF_POINT);
    device->SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_NONE);
    device->SetTexture(0, texture);
    device->SetVertexShader(nullptr);
    device->SetPixelShader(nullptr);
    device->SetFVF(CORNER_FORMAT);
}

class Font final : public ID3DXFont
{
public:
    Font(const char* face, int height, UINT weight, bool italic)
        : m_strFace(face), m_nHeight(height), m_nWeight(weight), m_bItalic(italic), m_Atlas(face, height, weight, italic)
    {}
    ~Font() override
    {
        if (m_pBefore)
            m_pBefore->Release();
    }

    bool HasFace() const { return m_Atlas.HasFace(); }

    int DrawText(ID3DXSprite*, const char* text, int count, RECT* rect, DWORD, D3DCOLOR colour) override
    {
        IDirect3DDevice9* device = D3DCurrentDevice();
        if (!device || !text)
            return 0;
        ChooseDrawn();
        const int height = PlaceCharacters(std::string_view(text, count < 0 ? strlen(text) : strnlen(text, size_t(count))),
                                           rect ? rect->left : 0, rect ? rect->top : 0, colour);
        if (m_Corners.empty())
            return height;
        IDirect3DTexture9* texture = GetDrawn().GetTexture(device);
        const float width = float(GetDrawn().GetWidth()), textureHeight = float(GetDrawn().GetHeight());
        for (Corner& corner : m_Corners) {
            corner.u /= width;
            corner.v /= textureHeight;
        }
        if (!m_pBefore)
            device->CreateStateBlock(D3DSBT_ALL, &m_pBefore);
        if (!texture || !m_pBefore)
            return height;
        m_pBefore->Capture();
        SetTextStates(device, texture);
        device->DrawPrimitiveUP(D3DPT_TRIANGLELIST, UINT(m_Corners.size() / 3), m_Corners.data(), sizeof(Corner));
        m_pBefore->Apply();
        return height;
    }

private:
    /// Characters stand where those of the plain size would, but have all the pixels of the target.
    void ChooseDrawn()
    {
        const float scale = D3DTargetScale();
        if (scale == m_fScale)
            return;
        m_fScale = scale;
        m_pSharp.reset();
        if (scale != 1)
            m_pSharp = std::make_unique<GlyphAtlas>(m_strFace.c_str(), int(std::lround(float(m_nHeight) * scale)), m_nWeight, m_bItalic);
    }

    GlyphAtlas& GetDrawn() { return m_pSharp ? *m_pSharp : m_Atlas; }

    /// Fills the corners, texture places in texels, and gives the height of all lines.
    int PlaceCharacters(std::string_view text, int left, int top, D3DCOLOR colour)
    {
        m_Corners.clear();
        int x = left, line = top;
        while (!text.empty()) {
            const std::string_view character = TakeCharacter(text);
            if (character[0] == '\n') {
                x = left;
                line += m_nHeight;
                continue;
            }
            const Glyph& glyph = GetDrawn().Find(character);
            if (glyph.width && glyph.height)
                AddCharacter(glyph, ToPixels(x) + glyph.left, ToPixels(line) + GetDrawn().GetAscent() - glyph.top, colour);
            x += m_Atlas.Find(character).advance;
        }
        return line + m_nHeight - top;
    }

    int ToPixels(int place) const { return int(std::lround(float(place) * m_fScale)); }

    /// In pixels of the target.
    void AddCharacter(const Glyph& glyph, int x, int y, D3DCOLOR colour)
    {
        const auto corner = [&](int right, int down) {
            // Pixel 0 begins at -0.5.
            m_Corners.push_back({float(x + right) / m_fScale - 0.5f, float(y + down) / m_fScale - 0.5f, 0, 1, colour,
                                 float(glyph.x + right), float(glyph.y + down)});
        };
        corner(0, 0);
        corner(glyph.width, 0);
        corner(0, glyph.height);
        corner(0, glyph.height);
        corner(glyph.width, 0);
        corner(glyph.width, glyph.height);
    }

    std::string m_strFace;
    int m_nHeight;
    UINT m_nWeight;
    bool m_bItalic;
    GlyphAtlas m_Atlas;
    std::unique_ptr<GlyphAtlas> m_pSharp;   // for targets with more pixels
    float m_fScale = 1;
    std::vector<Corner> m_Corners;
    IDirect3DStateBlock9* m_pBefore = nullptr;
};

}

HRESULT D3DXCreateFont(IDirect3DDevice9* device, int height, UINT, UINT weight, UINT, BOOL italic, DWORD, DWORD, DWORD, DWORD,
                       const char* face, ID3DXFont** font)
{
    if (!device || !face || !font)
        return D3DERR_INVALIDCALL;
    *font = nullptr;
    constexpr int DEFAULT_HEIGHT = 16, LARGEST = 512;
    const int pixels = std::min(height == 0 ? DEFAULT_HEIGHT : std::abs(height), LARGEST);
    Font* created = new Font(ToUtf8(face).c_str(), pixels, weight, italic != FALSE);
    if (!created->HasFace()) {
        created->Release();
        return D3DERR_NOTFOUND;
    }
    *font = created;
    return D3D_OK;
}
