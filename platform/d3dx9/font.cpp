/*
 * Draws text as textured triangles, two for each visible character, with glyphs from an atlas.
 * DrawText picks the atlas for the current target scale, places the characters, turns texel places
 * into texture coordinates and draws between capturing and applying a state block, so the caller's
 * states survive. Line height and advances come from the plain size, so the layout does not depend
 * on the scale.
 */
#include "d3d9link.h"
#include "d3dx9.h"
#include "glyphatlas.h"
#include "wintext.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace {

// The order of the fields is what CORNER_FORMAT tells the device: transformed position, diffuse
// colour, one pair of texture coordinates. Both must change together.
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
    constexpr std::string_view escape = "\xC9\xA1";
    // The text must not be empty. A last single byte is taken alone, even if it would start a
    // two-byte character. If fewer than eight bytes follow an escape, substr gives what is left,
    // and the prefix is removed by that length.
    const size_t nBytes = text.size() == 1 ? 1 : text.starts_with(escape) ? 8 : size_t(CharBytes(text.data()));
    const std::string_view character = text.substr(0, nBytes);
    text.remove_prefix(character.size());
    return character;
}

// Sets every state the text relies on and puts none back; DrawText has captured them before.
void SetTextStates(IDirect3DDevice9* pDevice, IDirect3DTexture9* pTexture)
{
    constexpr std::pair<D3DRENDERSTATETYPE, DWORD> renderStates[] = {
        {D3DRS_ZENABLE, FALSE},         {D3DRS_ALPHATESTENABLE, FALSE},      {D3DRS_STENCILENABLE, FALSE},
        {D3DRS_CULLMODE, D3DCULL_NONE}, {D3DRS_FILLMODE, D3DFILL_SOLID},     {D3DRS_CLIPPLANEENABLE, 0},
        {D3DRS_ALPHABLENDENABLE, TRUE}, {D3DRS_SRCBLEND, D3DBLEND_SRCALPHA}, {D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA},
        {D3DRS_BLENDOP, D3DBLENDOP_ADD}};
    for (const auto& [state, nValue] : renderStates)
        pDevice->SetRenderState(state, nValue);
    // Colour from the corners, alpha from both.
    constexpr std::pair<D3DTEXTURESTAGESTATETYPE, DWORD> stageStates[] = {{D3DTSS_COLOROP, D3DTOP_SELECTARG1},
                                                                          {D3DTSS_COLORARG1, D3DTA_DIFFUSE},
                                                                          {D3DTSS_ALPHAOP, D3DTOP_MODULATE},
                                                                          {D3DTSS_ALPHAARG1, D3DTA_TEXTURE},
                                                                          {D3DTSS_ALPHAARG2, D3DTA_DIFFUSE}};
    for (const auto& [state, nValue] : stageStates)
        pDevice->SetTextureStageState(0, state, nValue);
    // The glyphs are drawn at one texel per target pixel, so no filtering is needed.
    for (const D3DSAMPLERSTATETYPE filter : {D3DSAMP_MINFILTER, D3DSAMP_MAGFILTER})
        pDevice->SetSamplerState(0, filter, D3DTEXF_POINT);
    pDevice->SetSamplerState(0, D3DSAMP_MIPFILTER, D3DTEXF_NONE);
    pDevice->SetTexture(0, pTexture);
    pDevice->SetVertexShader(nullptr);
    pDevice->SetPixelShader(nullptr);
    pDevice->SetFVF(CORNER_FORMAT);
}

class Font final : public ID3DXFont
{
public:
    Font(const char* szFace, int nHeight, UINT nWeight, bool bItalic)
        : m_strFace(szFace), m_nHeight(nHeight), m_nWeight(nWeight), m_bItalic(bItalic), m_Atlas(szFace, nHeight, nWeight, bItalic)
    {}
    ~Font() override
    {
        if (m_pBefore)
            m_pBefore->Release();
    }

    bool HasFace() const { return m_Atlas.HasFace(); }

    // The rectangle gives only the upper left corner, or 0, 0 if it is null; text is neither
    // wrapped nor cut at it. The sprite and the format flags are not used. The result is the
    // height of all lines, even if nothing could be drawn.
    int DrawText(ID3DXSprite*, const char* szText, int nCount, RECT* pRect, DWORD, D3DCOLOR nColour) override
    {
        IDirect3DDevice9* pDevice = D3DCurrentDevice();
        if (!pDevice || !szText)
            return 0;
        // Must come first, as placing the characters uses the scale and the atlas chosen here.
        ChooseDrawn();
        // A negative count means text up to the closing zero; otherwise the text ends at the count
        // or at an earlier zero.
        const int nHeight = PlaceCharacters(std::string_view(szText, nCount < 0 ? strlen(szText) : strnlen(szText, size_t(nCount))),
                                            pRect ? pRect->left : 0, pRect ? pRect->top : 0, nColour);
        if (m_Corners.empty())
            return nHeight;
        IDirect3DTexture9* pTexture = GetDrawn().GetTexture(pDevice);
        const float fWidth = float(GetDrawn().GetWidth()), fTextureHeight = float(GetDrawn().GetHeight());
        // Until here u and v are texels; texel 64 of a texture 256 wide becomes 0.25.
        for (Corner& corner : m_Corners) {
            corner.u /= fWidth;
            corner.v /= fTextureHeight;
        }
        // The block is created once and kept. Capture below refreshes it at each call, so that
        // Apply brings back the states of this call and not those of the first.
        if (!m_pBefore)
            pDevice->CreateStateBlock(D3DSBT_ALL, &m_pBefore);
        if (!pTexture || !m_pBefore)
            return nHeight;
        m_pBefore->Capture();
        SetTextStates(pDevice, pTexture);
        pDevice->DrawPrimitiveUP(D3DPT_TRIANGLELIST, UINT(m_Corners.size() / 3), m_Corners.data(), sizeof(Corner));
        m_pBefore->Apply();
        return nHeight;
    }

private:
    /// On a scaled target the characters are drawn in its full resolution, but stand where those of the plain size would.
    void ChooseDrawn()
    {
        const float fScale = D3DTargetScale();
        if (fScale == m_fScale)
            return;
        m_fScale = fScale;
        // At scale 1 there is no second atlas and GetDrawn falls back to m_Atlas. At scale 1.5 a
        // height of 16 gives one of 24 pixels.
        m_pSharp.reset();
        if (fScale != 1)
            m_pSharp = std::make_unique<GlyphAtlas>(m_strFace.c_str(), int(std::lround(float(m_nHeight) * fScale)), m_nWeight, m_bItalic);
    }

    GlyphAtlas& GetDrawn() { return m_pSharp ? *m_pSharp : m_Atlas; }

    /// Fills the corners, texture places in texels, and gives the height of all lines.
    int PlaceCharacters(std::string_view text, int nLeft, int nTop, D3DCOLOR nColour)
    {
        m_Corners.clear();
        int x = nLeft, nLine = nTop;
        while (!text.empty()) {
            const std::string_view character = TakeCharacter(text);
            if (character[0] == '\n') {
                x = nLeft;
                nLine += m_nHeight;
                continue;
            }
            const Glyph& glyph = GetDrawn().Find(character);
            // A glyph without pixels, such as a space, adds no corners but still moves x on.
            if (glyph.width && glyph.height)
                AddCharacter(glyph, ToPixels(x) + glyph.left, ToPixels(nLine) + GetDrawn().GetAscent() - glyph.top, nColour);
            // The advance comes from the plain atlas even if the sharp one is drawn; otherwise
            // rounding at the larger size would shift the text.
            x += m_Atlas.Find(character).advance;
        }
        // With a height of 16, two lines give 16 + 16 = 32, and empty text counts as one line.
        return nLine + m_nHeight - nTop;
    }

    int ToPixels(int nPlace) const { return int(std::lround(float(nPlace) * m_fScale)); }

    /// Adds the corners of one character, which are pixels of the target.
    void AddCharacter(const Glyph& glyph, int x, int y, D3DCOLOR nColour)
    {
        const auto corner = [&](int nRight, int nDown) {
            // Pixel 0 begins at -0.5.
            m_Corners.push_back({float(x + nRight) / m_fScale - 0.5f, float(y + nDown) / m_fScale - 0.5f, 0, 1, nColour,
                                 float(glyph.x + nRight), float(glyph.y + nDown)});
        };
        // Two triangles that share the diagonal from the upper right to the lower left corner.
        corner(0, 0);
        corner(glyph.width, 0);
        corner(0, glyph.height);
        corner(0, glyph.height);
        corner(glyph.width, 0);
        corner(glyph.width, glyph.height);
    }

    // Face, weight and slant are kept because ChooseDrawn needs them to build another atlas
    // whenever the scale changes.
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

HRESULT D3DXCreateFont(IDirect3DDevice9* pDevice, int nHeight, UINT, UINT nWeight, UINT, BOOL bItalic, DWORD, DWORD, DWORD, DWORD,
                       const char* szFace, ID3DXFont** ppFont)
{
    if (!pDevice || !szFace || !ppFont)
        return D3DERR_INVALIDCALL;
    *ppFont = nullptr;
    constexpr int nDefaultHeight = 16, nLargest = 512;
    // The sign of the height is ignored: -20 gives 20 pixels, 0 gives 16, and anything above 512
    // gives 512.
    const int nPixels = std::min(nHeight == 0 ? nDefaultHeight : std::abs(nHeight), nLargest);
    Font* pCreated = new Font(ToUtf8(szFace).c_str(), nPixels, nWeight, bItalic != FALSE);
    // The constructor cannot report a missing face, so it is asked for afterwards and the font is
    // released again.
    if (!pCreated->HasFace()) {
        pCreated->Release();
        return D3DERR_NOTFOUND;
    }
    *ppFont = pCreated;
    return D3D_OK;
}
