/*
 * Turns the names that an effect file uses for device states into Direct3D 9 state numbers.
 * Constant tables pair each state with the words its value may be written as and with a flag for
 * values stored as float bits. The two functions at the end search the render and the sampler
 * table and hand out a pointer to the matching row, from which a caller takes the number, the
 * words and the flag. Nothing here changes at run time, so the functions can be called in any
 * order.
 */
#include "effectstates.h"
#include "wintext.h"

namespace {

// The empty entry at the end has a null name, which is how a reader of the list knows where to
// stop. Without it a search for an unknown word would run past the array.
constexpr StateWord COMPARISONS[] = {{"never", D3DCMP_NEVER},
                                     {"less", D3DCMP_LESS},
                                     {"equal", D3DCMP_EQUAL},
                                     {"lessequal", D3DCMP_LESSEQUAL},
                                     {"greater", D3DCMP_GREATER},
                                     {"notequal", D3DCMP_NOTEQUAL},
                                     {"greaterequal", D3DCMP_GREATEREQUAL},
                                     {"always", D3DCMP_ALWAYS},
                                     {}};
// "none" is 1 here but 0 among the fog modes and filters, so a word has a value only together with
// its state's own list.
constexpr StateWord CULL_MODES[] = {{"none", D3DCULL_NONE}, {"cw", D3DCULL_CW}, {"ccw", D3DCULL_CCW}, {}};
constexpr StateWord FILL_MODES[] = {{"point", D3DFILL_POINT}, {"wireframe", D3DFILL_WIREFRAME}, {"solid", D3DFILL_SOLID}, {}};
// "zero" is 1 as a blend factor but 2 as a stencil operation, another reason to keep these lists
// apart.
constexpr StateWord BLENDS[] = {{"zero", D3DBLEND_ZERO},
                                {"one", D3DBLEND_ONE},
                                {"srccolor", D3DBLEND_SRCCOLOR},
                                {"invsrccolor", D3DBLEND_INVSRCCOLOR},
                                {"srcalpha", D3DBLEND_SRCALPHA},
                                {"invsrcalpha", D3DBLEND_INVSRCALPHA},
                                {"destalpha", D3DBLEND_DESTALPHA},
                                {"invdestalpha", D3DBLEND_INVDESTALPHA},
                                {"destcolor", D3DBLEND_DESTCOLOR},
                                {"invdestcolor", D3DBLEND_INVDESTCOLOR},
                                {"srcalphasat", D3DBLEND_SRCALPHASAT},
                                {}};
constexpr StateWord BLEND_OPERATIONS[] = {
    {"add", D3DBLENDOP_ADD}, {"subtract", D3DBLENDOP_SUBTRACT}, {"revsubtract", D3DBLENDOP_REVSUBTRACT},
    {"min", D3DBLENDOP_MIN}, {"max", D3DBLENDOP_MAX},           {}};
// The "sat" forms stop at the ends of the stencil range; plain "incr" and "decr" wrap around.
constexpr StateWord STENCIL_OPERATIONS[] = {
    {"keep", D3DSTENCILOP_KEEP},       {"zero", D3DSTENCILOP_ZERO},       {"replace", D3DSTENCILOP_REPLACE},
    {"incrsat", D3DSTENCILOP_INCRSAT}, {"decrsat", D3DSTENCILOP_DECRSAT}, {"invert", D3DSTENCILOP_INVERT},
    {"incr", D3DSTENCILOP_INCR},       {"decr", D3DSTENCILOP_DECR},       {}};
// These values are single bits and can be joined with or: red, green and blue give 1 | 2 | 4 = 7.
// The enumerations in the other lists can't: cull modes "none" | "cw" would give 1 | 2 = 3, which
// is "ccw".
constexpr StateWord CHANNELS[] = {{"red", D3DCOLORWRITEENABLE_RED},
                                  {"green", D3DCOLORWRITEENABLE_GREEN},
                                  {"blue", D3DCOLORWRITEENABLE_BLUE},
                                  {"alpha", D3DCOLORWRITEENABLE_ALPHA},
                                  {}};
constexpr StateWord FOG_MODES[] = {{"none", D3DFOG_NONE}, {"exp", D3DFOG_EXP}, {"exp2", D3DFOG_EXP2}, {"linear", D3DFOG_LINEAR}, {}};
constexpr StateWord COLOUR_SOURCES[] = {{"material", D3DMCS_MATERIAL}, {"color1", D3DMCS_COLOR1}, {"color2", D3DMCS_COLOR2}, {}};
// A list with nothing but its end mark, for states whose values have no words. It keeps `words`
// from being null, so a reader can walk it without a check.
constexpr StateWord NONE[] = {{}};

// The last column is true where Direct3D reads the DWORD as a float's bits: a depth bias of 1 must
// be stored as 0x3F800000, as an integer 1 would be read as a number close to zero. Unlike the
// word lists, this table has no end mark, because its length is known to the search.
constexpr StateName RENDER_STATES[] = {
    {"zenable", D3DRS_ZENABLE, NONE, false},
    {"zwriteenable", D3DRS_ZWRITEENABLE, NONE, false},
    {"zfunc", D3DRS_ZFUNC, COMPARISONS, false},
    {"fillmode", D3DRS_FILLMODE, FILL_MODES, false},
    {"cullmode", D3DRS_CULLMODE, CULL_MODES, false},
    {"alphatestenable", D3DRS_ALPHATESTENABLE, NONE, false},
    {"alpharef", D3DRS_ALPHAREF, NONE, false},
    {"alphafunc", D3DRS_ALPHAFUNC, COMPARISONS, false},
    {"alphablendenable", D3DRS_ALPHABLENDENABLE, NONE, false},
    {"srcblend", D3DRS_SRCBLEND, BLENDS, false},
    {"destblend", D3DRS_DESTBLEND, BLENDS, false},
    {"blendop", D3DRS_BLENDOP, BLEND_OPERATIONS, false},
    {"colorwriteenable", D3DRS_COLORWRITEENABLE, CHANNELS, false},
    {"stencilenable", D3DRS_STENCILENABLE, NONE, false},
    {"stencilfunc", D3DRS_STENCILFUNC, COMPARISONS, false},
    {"stencilref", D3DRS_STENCILREF, NONE, false},
    {"stencilmask", D3DRS_STENCILMASK, NONE, false},
    {"stencilwritemask", D3DRS_STENCILWRITEMASK, NONE, false},
    {"stencilfail", D3DRS_STENCILFAIL, STENCIL_OPERATIONS, false},
    {"stencilzfail", D3DRS_STENCILZFAIL, STENCIL_OPERATIONS, false},
    {"stencilpass", D3DRS_STENCILPASS, STENCIL_OPERATIONS, false},
    {"twosidedstencilmode", D3DRS_TWOSIDEDSTENCILMODE, NONE, false},
    {"ccw_stencilfunc", D3DRS_CCW_STENCILFUNC, COMPARISONS, false},
    {"ccw_stencilfail", D3DRS_CCW_STENCILFAIL, STENCIL_OPERATIONS, false},
    {"ccw_stencilzfail", D3DRS_CCW_STENCILZFAIL, STENCIL_OPERATIONS, false},
    {"ccw_stencilpass", D3DRS_CCW_STENCILPASS, STENCIL_OPERATIONS, false},
    {"slopescaledepthbias", D3DRS_SLOPESCALEDEPTHBIAS, NONE, true},
    {"depthbias", D3DRS_DEPTHBIAS, NONE, true},
    {"clipplaneenable", D3DRS_CLIPPLANEENABLE, NONE, false},
    {"pointspriteenable", D3DRS_POINTSPRITEENABLE, NONE, false},
    {"pointsize", D3DRS_POINTSIZE, NONE, true},
    {"texturefactor", D3DRS_TEXTUREFACTOR, NONE, false},
    {"lighting", D3DRS_LIGHTING, NONE, false},
    {"ambient", D3DRS_AMBIENT, NONE, false},
    {"ambientmaterialsource", D3DRS_AMBIENTMATERIALSOURCE, COLOUR_SOURCES, false},
    {"fogenable", D3DRS_FOGENABLE, NONE, false},
    {"fogvertexmode", D3DRS_FOGVERTEXMODE, FOG_MODES, false},
};

constexpr StateWord ADDRESSES[] = {{"wrap", D3DTADDRESS_WRAP},     {"mirror", D3DTADDRESS_MIRROR},         {"clamp", D3DTADDRESS_CLAMP},
                                   {"border", D3DTADDRESS_BORDER}, {"mirroronce", D3DTADDRESS_MIRRORONCE}, {}};
constexpr StateWord FILTERS[] = {
    {"none", D3DTEXF_NONE}, {"point", D3DTEXF_POINT}, {"linear", D3DTEXF_LINEAR}, {"anisotropic", D3DTEXF_ANISOTROPIC}, {}};

// "texture" has no row, so looking it up here gives null; a sampler's texture is a parameter
// index, not a state.
constexpr StateName SAMPLER_STATES[] = {
    {"addressu", D3DSAMP_ADDRESSU, ADDRESSES, false},  {"addressv", D3DSAMP_ADDRESSV, ADDRESSES, false},
    {"addressw", D3DSAMP_ADDRESSW, ADDRESSES, false},  {"bordercolor", D3DSAMP_BORDERCOLOR, NONE, false},
    {"magfilter", D3DSAMP_MAGFILTER, FILTERS, false},  {"minfilter", D3DSAMP_MINFILTER, FILTERS, false},
    {"mipfilter", D3DSAMP_MIPFILTER, FILTERS, false},  {"mipmaplodbias", D3DSAMP_MIPMAPLODBIAS, NONE, true},
    {"maxmiplevel", D3DSAMP_MAXMIPLEVEL, NONE, false}, {"maxanisotropy", D3DSAMP_MAXANISOTROPY, NONE, false},
};

// The array is taken by reference so that its length is deduced; rows can be added without keeping
// a count.
template <size_t COUNT>
const StateName* Find(const StateName (&states)[COUNT], const Token& name)
{
    // `state` must be a reference, since its address is returned; a copy would be gone after the
    // loop. The first match wins if a name stands twice.
    for (const StateName& state : states)
        if (name.IsWord(state.name))
            return &state;
    return nullptr;
}

}

// The result points into a constant table: it stays valid for the whole run and must not be freed.
const StateName* FindRenderState(const Token& name) { return Find(RENDER_STATES, name); }
// Kept apart from the render states because their numbers overlap: 7 is D3DSAMP_MIPFILTER here and
// D3DRS_ZENABLE there. `type` is a plain int, so the caller must remember which function gave the
// row.
const StateName* FindSamplerState(const Token& name) { return Find(SAMPLER_STATES, name); }
