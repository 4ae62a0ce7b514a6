/*
 * Queues 2D elements during a frame and later draws them as quads, text and meshes. Adding files
 * an element under one of five lists by mode and current layer, and takes references on its
 * textures unless told not to. Rendering walks a list, gathers neighbouring quads of equal mode
 * and textures into a batch, and turns the batch into clip-space vertices for one draw call.
 * Render and RenderOverlay empty their lists afterwards, which gives the references back; the
 * exception list stays until it is cleared. The batch points into the lists, so a list must not
 * change until its batch is drawn.
 */
#include "twuibase.h"
#include "3ddevice.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmaterial.h"
#include "twmesh.h"
#include "twstream.h"
#include "twsubmesh.h"
#include <algorithm>
#include <cmath>

namespace {

// Layers start at -1, which is why m_Viewports is indexed with the layer plus one.
constexpr int WHOLE = -1, LEFT = 0, RIGHT = 1;

// The values go as numbers to CTwMaterialPass, so reordering them changes how quads are drawn.
enum Technique
{
    FLAT,
    TEXTURED,
    DUAL_TEXTURE
};

// Relies on the mesh modes being adjacent in TwUiElementMode; a mode put between them would count
// as a mesh too.
bool IsMesh(int nMode) { return nMode >= _Ui_Mode_Mesh && nMode <= _Ui_Mode_MeshVolume; }

bool IsFlat(int nMode) { return nMode == _Ui_Mode_Color || nMode == _Ui_Mode_Color2; }

/// Whether an element of this mode shows a part of the picture behind it, so that its texture spans the viewport.
bool IsScreen(int nMode) { return nMode == _Ui_Mode_Screen || nMode == _Ui_Mode_Overlay; }

// Packs as ARGB, with alpha taken from w. Without the clamp, a channel above 1 would spill into
// its neighbour's byte. Fractions are cut off: {1, 0.5, 0, 1} gives 0xFFFF7F00.
D3DCOLOR PackColor(const D3DXVECTOR4& color)
{
    const auto channel = [](float f) { return DWORD(std::clamp(f, 0.0f, 1.0f) * 255); };
    return channel(color.w) << 24 | channel(color.x) << 16 | channel(color.y) << 8 | channel(color.z);
}

TW_UI_ELEMENT MakeElement(int nMode, float z, int nTexture, const RECT& texels, int nTexture2, bool bNoRef)
{
    TW_UI_ELEMENT element;
    element.m_nMode = nMode;
    element.m_fZ = z;
    element.m_nTexId = nTexture;
    element.m_Texels = texels;
    element.m_nTexId2 = nTexture2;
    element.m_bNoReference = bNoRef;
    return element;
}

// Reads the states when constructed and writes them back when destroyed, so its scope must enclose
// both SetStates and the drawing. A state that SetStates newly changes has to be added to STATES
// as well, or it leaks to whatever is drawn next.
struct SavedStates
{
    static constexpr D3DRENDERSTATETYPE STATES[] = {D3DRS_ALPHABLENDENABLE, D3DRS_ALPHATESTENABLE, D3DRS_SRCBLEND,
                                                    D3DRS_DESTBLEND,        D3DRS_FILLMODE,        D3DRS_ZENABLE};
    C3DDevice* pDevice;
    DWORD nValues[std::size(STATES)];

    explicit SavedStates(C3DDevice* p) : pDevice(p)
    {
        for (size_t i = 0; i < std::size(STATES); ++i)
            pDevice->GetRenderState(STATES[i], &nValues[i]);
    }
    ~SavedStates()
    {
        for (size_t i = 0; i < std::size(STATES); ++i)
            pDevice->SetRenderState(STATES[i], nValues[i]);
    }
};

}

// The materials come first because CreateResources looks up their parameter handles.
CTwUiBase::CTwUiBase()
{
    m_nMaterial = CTwMaterial::LoadFromDataFolder("UIBase.fx", false);
    m_nMeshMaterial = CTwMaterial::LoadFromDataFolder("UIBase_Mesh.fx", false);
    CreateResources();
}

// Uses the kernel for every release, so the kernel must outlive this object.
CTwUiBase::~CTwUiBase()
{
    Kernel().ReleaseMaterial(m_nMaterial);
    Kernel().ReleaseMaterial(m_nMeshMaterial);
    ReleaseResources();
}

void CTwUiBase::CreateResources()
{
    // The order of both name tables must match the QUAD_ and MESH_ enums, which index the handles
    // found here.
    static const char* const quadNames[QUAD_PARAMETERS] = {"LayerTexture", "DummyTexture", "time", "fPos_X", "fPos_Y", "fClick_time"};
    static const char* const meshNames[MESH_PARAMETERS] = {"LayerTexture", "VolumnTexture", "fPos_X",       "fPos_Y",    "fMeshOffset0",
                                                           "fMeshOffset1", "fMeshOffset2",  "fMeshOffset3", "fMeshColor"};
    CTwKernel& kernel = Kernel();
    // Without a material the handles become null, so a repeated call leaves no old handle behind.
    const auto lookUp = [&](int nMaterial, const char* const* ppNames, D3DXHANDLE* pHandles, int nCount) {
        const CTwMaterial* pMaterial = nMaterial == -1 ? nullptr : kernel.GetMaterial(nMaterial);
        for (int i = 0; i < nCount; ++i)
            pHandles[i] = pMaterial ? pMaterial->GetParameterByName(ppNames[i]) : nullptr;
    };
    lookUp(m_nMaterial, quadNames, m_hQuad, QUAD_PARAMETERS);
    lookUp(m_nMeshMaterial, meshNames, m_hMesh, MESH_PARAMETERS);

    // Must match Vertex: three floats of position at byte 0, two of texture coordinates at 12 and
    // the packed colour at 20.
    static const D3DVERTEXELEMENT9 quad[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                             {0, 12, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                             {0, 20, D3DDECLTYPE_D3DCOLOR, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_COLOR, 0},
                                             D3DDECL_END()};
    // Positions and texture coordinates come from separate streams, which RenderMeshElement binds
    // as 0 and 1.
    static const D3DVERTEXELEMENT9 mesh[] = {{0, 0, D3DDECLTYPE_FLOAT3, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_POSITION, 0},
                                             {1, 0, D3DDECLTYPE_FLOAT2, D3DDECLMETHOD_DEFAULT, D3DDECLUSAGE_TEXCOORD, 0},
                                             D3DDECL_END()};
    m_nQuadDeclaration = kernel.CreateVertexDeclaration(quad);
    m_nMeshDeclaration = kernel.CreateVertexDeclaration(mesh);

    m_Batch.reserve(MAX_BATCH);
    m_Vertices.resize(4 * MAX_BATCH);
    // Two triangles per quad, the same for every batch, so they are built once. The second quad
    // gets 4, 6, 5, 5, 6, 7. The highest index is 4 * 2000 - 1 = 7999, which fits a WORD. Clearing
    // first matters because Reset runs this again.
    m_Indices.clear();
    for (int q = 0; q < 4 * MAX_BATCH; q += 4)
        for (const int nCorner : {0, 2, 1, 1, 2, 3})
            m_Indices.push_back(WORD(q + nCorner));

    // The halves leave a gap of one hundredth of the width between them: at 1000 pixels the left
    // ends near 495 and the right starts near 505. Running this on Reset also replaces viewports
    // that callers have set.
    SetViewport(WHOLE, 0, 0, 1, 1);
    SetViewport(LEFT, 0, 0, 0.495f, 1);
    SetViewport(RIGHT, 0.505f, 0, 0.495f, 1);
}

// Also drops every queued element, so what was added before a Reset is not drawn after it.
void CTwUiBase::ReleaseResources()
{
    Kernel().ReleaseVertexDeclaration(m_nQuadDeclaration);
    Kernel().ReleaseVertexDeclaration(m_nMeshDeclaration);
    m_nQuadDeclaration = m_nMeshDeclaration = -1;
    ClearElements();
    ClearOverlayElements();
    ClearExceptionElements();
}

// The materials are kept; only their handles, the declarations, the index table and the viewports
// are made again.
void CTwUiBase::Reset()
{
    ReleaseResources();
    CreateResources();
}

// The fractions are turned into whole pixels of the current back buffer at once, so a later change
// of its size does not carry over by itself.
void CTwUiBase::SetViewport(int nLayer, float fX, float fY, float fWidth, float fHeight)
{
    if (!TwAssert(nLayer >= WHOLE && nLayer <= RIGHT, "0"))
        return;
    const C3DDevice* pDevice = Kernel().GetDevice();
    const int nWidth = pDevice->GetBackBufferWidth(), nHeight = pDevice->GetBackBufferHeight();
    m_Viewports[nLayer + 1] = {DWORD(nWidth * fX), DWORD(nHeight * fY), DWORD(nWidth * fWidth), DWORD(nHeight * fHeight), 0, 1};
}

const D3DVIEWPORT9* CTwUiBase::GetViewport(int nLayer) const
{
    return TwAssert(nLayer >= WHOLE && nLayer <= RIGHT, "0") ? &m_Viewports[nLayer + 1] : nullptr;
}

// Overlay and exception modes choose their list regardless of the current layer. With other modes,
// a layer outside -1 to 1 drops the element, still returning true; references are taken only after
// that check, so a dropped element owes none. The group is stamped here and overwrites one set by
// the caller.
bool CTwUiBase::AddElement(TW_UI_ELEMENT element)
{
    ElementList* pList = nullptr;
    if (element.m_nMode == _Ui_Mode_Overlay)
        pList = &m_Overlay;
    else if (element.m_nMode == _Ui_Mode_Exception)
        pList = &m_Exception;
    else if (m_nLayer >= WHOLE && m_nLayer <= RIGHT)
        pList = m_nLayer == WHOLE ? &m_Whole : m_nLayer == LEFT ? &m_Left : &m_Right;
    if (!pList)
        return true;
    if (!element.m_bNoReference) {
        Kernel().AddTextureRef(element.m_nTexId);
        Kernel().AddTextureRef(element.m_nTexId2);
    }
    element.m_nGroup = m_nGroup;
    pList->push_back(std::move(element));
    return true;
}

// Uses only the first corner and colour. The text is copied into a std::string, so szText must not
// be null.
bool CTwUiBase::AddElementType0(int x, int y, float r, float g, float b, float a, const char* szText)
{
    TW_UI_ELEMENT element;
    element.m_nMode = _Ui_Mode_Text;
    element.m_Corners[0] = {x, y};
    element.m_Colors[0] = {r, g, b, a};
    element.m_Text = szText;
    return AddElement(std::move(element));
}

// The second colour slot carries f0 to f3, which RenderMeshElement hands to the effect as the mesh
// offsets.
bool CTwUiBase::AddColorElement(int nMode, int nMesh, int x, int y, float r, float g, float b, float a, int nTexture, float f0, float f1,
                                float f2, float f3)
{
    TwAssert(IsMesh(nMode), "0");
    TW_UI_ELEMENT element;
    element.m_nMode = nMode;
    element.m_nMesh = nMesh;
    element.m_Corners[0] = {x, y};
    element.m_Colors[0] = {r, g, b, a};
    element.m_Colors[1] = {f0, f1, f2, f3};
    element.m_nTexId = nTexture;
    return AddElement(std::move(element));
}

// Leaves m_bFreeCorners false, so BuildVertices derives all four corners from these two, applies
// the rotation and uses the first colour throughout.
bool CTwUiBase::AddElementDefaultColors(int nMode, int nLeft, int nTop, int nRight, int nBottom, float z, float r, float g, float b,
                                        float a, float fRotation, int nTexture, int nTexLeft, int nTexTop, int nTexRight, int nTexBottom,
                                        int nTexture2, bool bNoRef)
{
    TW_UI_ELEMENT element = MakeElement(nMode, z, nTexture, {nTexLeft, nTexTop, nTexRight, nTexBottom}, nTexture2, bNoRef);
    element.m_Corners[0] = {nLeft, nTop};
    element.m_Corners[1] = {nRight, nBottom};
    element.m_Colors[0] = {r, g, b, a};
    element.m_fRotation = fRotation;
    return AddElement(std::move(element));
}

// Gives one colour to four free corners, which must come in the order top-left, top-right,
// bottom-left, bottom-right.
bool CTwUiBase::AddElementWithColors(int nMode, int x0, int y0, int x1, int y1, int x2, int y2, int x3, int y3, float z, float r, float g,
                                     float b, float a, int nTexture, int nTexLeft, int nTexTop, int nTexRight, int nTexBottom,
                                     int nTexture2, bool bNoRef)
{
    const TwUiCorner corners[] = {{x0, y0, r, g, b, a}, {x1, y1, r, g, b, a}, {x2, y2, r, g, b, a}, {x3, y3, r, g, b, a}};
    return AddElementFull(nMode, corners, z, nTexture, nTexLeft, nTexTop, nTexRight, nTexBottom, nTexture2, bNoRef);
}

// Free corners are drawn exactly as given, and the rotation stays unused.
bool CTwUiBase::AddElementFull(int nMode, const TwUiCorner pCorners[4], float z, int nTexture, int nTexLeft, int nTexTop, int nTexRight,
                               int nTexBottom, int nTexture2, bool bNoRef)
{
    TW_UI_ELEMENT element = MakeElement(nMode, z, nTexture, {nTexLeft, nTexTop, nTexRight, nTexBottom}, nTexture2, bNoRef);
    element.m_bFreeCorners = true;
    for (int i = 0; i < 4; ++i) {
        element.m_Corners[i] = {pCorners[i].x, pCorners[i].y};
        element.m_Colors[i] = {pCorners[i].r, pCorners[i].g, pCorners[i].b, pCorners[i].a};
    }
    return AddElement(std::move(element));
}

// Mirrors AddElement: the same flag decides whether both textures are released, so it must not
// change while an element is queued.
void CTwUiBase::ClearList(ElementList& list)
{
    for (const TW_UI_ELEMENT& element : list)
        if (!element.m_bNoReference) {
            Kernel().ReleaseTexture(element.m_nTexId);
            Kernel().ReleaseTexture(element.m_nTexId2);
        }
    list.clear();
}

// The overlay and exception lists have their own calls, because they are drawn at other times.
void CTwUiBase::ClearElements()
{
    ClearList(m_Left);
    ClearList(m_Right);
    ClearList(m_Whole);
}

void CTwUiBase::ClearOverlayElements() { ClearList(m_Overlay); }

void CTwUiBase::ClearExceptionElements() { ClearList(m_Exception); }

// The whole-screen list is drawn last and so lies over both halves. The inner block restores the
// render states before the lists are emptied.
void CTwUiBase::Render(C3DDevice* pDevice)
{
    {
        const SavedStates saved(pDevice);
        SetStates(pDevice);
        RenderList(pDevice, LEFT, m_Left);
        RenderList(pDevice, RIGHT, m_Right);
        RenderList(pDevice, WHOLE, m_Whole);
    }
    ClearElements();
}

void CTwUiBase::RenderOverlay(C3DDevice* pDevice)
{
    {
        const SavedStates saved(pDevice);
        SetStates(pDevice);
        RenderList(pDevice, WHOLE, m_Overlay);
    }
    ClearOverlayElements();
}

void CTwUiBase::SetStates(C3DDevice* pDevice)
{
    // Colours blend by source alpha. With the depth test off, the order of drawing alone decides
    // what lies on top.
    pDevice->SetRenderState(D3DRS_ALPHABLENDENABLE, TRUE);
    pDevice->SetRenderState(D3DRS_ALPHATESTENABLE, FALSE);
    pDevice->SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
    pDevice->SetRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
    pDevice->SetRenderState(D3DRS_FILLMODE, D3DFILL_SOLID);
    pDevice->SetRenderState(D3DRS_ZENABLE, D3DZB_FALSE);
}

/// Adds a quad to the batch, which is drawn first when the quad does not match it.
void CTwUiBase::AddToBatch(C3DDevice* pDevice, const TW_UI_ELEMENT& element)
{
    // Only neighbours are merged, since sorting could change what covers what: textures A, B, A
    // make three batches. Flushing at MAX_BATCH also keeps within the vertex and index arrays.
    if (!m_Batch.empty()) {
        const TW_UI_ELEMENT& first = *m_Batch.front();
        if (m_Batch.size() == MAX_BATCH || first.m_nMode != element.m_nMode || first.m_nTexId != element.m_nTexId ||
            first.m_nTexId2 != element.m_nTexId2)
            DrawBatch(pDevice);
    }
    m_Batch.push_back(&element);
}

void CTwUiBase::RenderList(C3DDevice* pDevice, int nLayer, const ElementList& list)
{
    if (list.empty())
        return;
    const D3DVIEWPORT9* pViewport = GetViewport(nLayer);
    if (!TwAssert(pViewport, "pViewport != NULL"))
        return;
    // Set before any drawing, because GetReferenceSize reads the viewport back from the device.
    pDevice->SetViewport(*pViewport);
    for (const TW_UI_ELEMENT& element : list) {
        if (element.m_nMode != _Ui_Mode_Text && !IsMesh(element.m_nMode)) {
            AddToBatch(pDevice, element);
            continue;
        }
        // Text and meshes bypass the batch, so quads added before them must be drawn first to keep
        // their order.
        DrawBatch(pDevice);
        if (IsMesh(element.m_nMode))
            RenderMeshElement(pDevice, element);
        else
            Kernel().DrawUIText(int(pViewport->X) + element.m_Corners[0].x, int(pViewport->Y) + element.m_Corners[0].y,
                                element.m_Text.c_str(), PackColor(element.m_Colors[0]));
    }
    // Leaves the batch empty, so no pointer outlives the list and no quad is drawn under the next
    // layer's viewport.
    DrawBatch(pDevice);
}

// Sets neither viewport nor render states, so those of the caller apply. The list is not emptied,
// so the same group can be drawn again.
void CTwUiBase::RenderExceptionElements(C3DDevice* pDevice, int nGroup)
{
    for (const TW_UI_ELEMENT& element : m_Exception)
        if (element.m_nGroup == nGroup)
            AddToBatch(pDevice, element);
    DrawBatch(pDevice);
}

/// Textures of the batch's first element, which all of it share; false when one is missing.
bool CTwUiBase::SetBatchTextures(CTwMaterial& material)
{
    const TW_UI_ELEMENT& first = *m_Batch.front();
    // Flat modes use no texture, so their ids are not checked.
    if (IsFlat(first.m_nMode))
        return true;
    const CTwKernel& kernel = Kernel();
    const bool bDual = first.m_nMode == _Ui_Mode_DualTexture;
    // The second texture is required only in dual mode. On false, DrawBatch discards this batch
    // and later ones still draw.
    if (!TwAssert(kernel.GetTexture(first.m_nTexId) && (!bDual || kernel.GetTexture(first.m_nTexId2)), "pElement->m_nTexId != -1"))
        return false;
    material.SetTextureByIndex(m_hQuad[QUAD_LAYER], first.m_nTexId);
    if (bDual)
        material.SetTextureByIndex(m_hQuad[QUAD_DUMMY], first.m_nTexId2);
    return true;
}

// Empties the batch even when the material or a texture is missing; otherwise the skipped quads
// would mix with the next ones.
void CTwUiBase::DrawBatch(C3DDevice* pDevice)
{
    if (m_Batch.empty())
        return;
    CTwKernel& kernel = Kernel();
    CTwMaterial* pMaterial = m_nMaterial == -1 ? nullptr : kernel.GetMaterial(m_nMaterial);
    if (pMaterial && SetBatchTextures(*pMaterial)) {
        const int nMode = m_Batch.front()->m_nMode, nQuads = int(m_Batch.size());
        // The click time holds the last tick seen here that was a multiple of 200: tick 400 is
        // stored, and 401 leaves it at 400.
        const DWORD nTick = kernel.GetBufferTick(), nClickInterval = 200;
        if (nTick % nClickInterval == 0)
            m_fClickTime = float(nTick);
        pMaterial->SetFloat(m_hQuad[QUAD_TIME], float(nTick));
        pMaterial->SetFloat(m_hQuad[QUAD_X], 0.5f);
        pMaterial->SetFloat(m_hQuad[QUAD_Y], 0.5f);
        pMaterial->SetFloat(m_hQuad[QUAD_CLICK_TIME], m_fClickTime);
        BuildVertices(pDevice);
        // The pass object lives to the end of this block, so the draw call falls within its
        // lifetime.
        const CTwMaterialPass pass(*pMaterial, IsFlat(nMode) ? FLAT : nMode == _Ui_Mode_DualTexture ? DUAL_TEXTURE : TEXTURED);
        pMaterial->CommitChanges();
        kernel.SetVertexDeclaration(m_nQuadDeclaration);
        // The data is read from ordinary memory during the call, so the next batch can reuse
        // m_Vertices.
        pDevice->DrawIndexedPrimitiveUP(D3DPT_TRIANGLELIST, 0, 4 * nQuads, 2 * nQuads, m_Indices.data(), D3DFMT_INDEX16, m_Vertices.data(),
                                        sizeof(Vertex));
    }
    m_Batch.clear();
}

/// The size in pixels that the corners of textured quads and meshes refer to.
SIZE CTwUiBase::GetReferenceSize(C3DDevice* pDevice) const
{
    // Scales the presentation size by the viewport's share of the back buffer. With a presentation
    // width of 800 and a viewport 960 wide in a back buffer of 1920, the result is 400.
    D3DVIEWPORT9 viewport;
    pDevice->GetViewportRecord(viewport);
    const D3DPRESENT_PARAMETERS& parameters = pDevice->GetPresentParameters();
    return {LONG(float(parameters.BackBufferWidth) * viewport.Width / pDevice->GetBackBufferWidth()),
            LONG(float(parameters.BackBufferHeight) * viewport.Height / pDevice->GetBackBufferHeight())};
}

void CTwUiBase::BuildVertices(C3DDevice* pDevice)
{
    // Mode and textures are the same across the batch, so the first element settles the sizes for
    // all.
    const TW_UI_ELEMENT& first = *m_Batch.front();
    const bool bFlat = IsFlat(first.m_nMode), bScreen = IsScreen(first.m_nMode);
    const D3DPRESENT_PARAMETERS& parameters = pDevice->GetPresentParameters();
    SIZE size = {LONG(parameters.BackBufferWidth), LONG(parameters.BackBufferHeight)};
    int nTexWidth = 1, nTexHeight = 1;
    // Screen modes take texture coordinates from the corners themselves: in a viewport 800 wide, a
    // corner at x 200 gets u = 0.25.
    if (bScreen) {
        D3DVIEWPORT9 viewport;
        pDevice->GetViewportRecord(viewport);
        nTexWidth = viewport.Width;
        nTexHeight = viewport.Height;
    } else if (!bFlat) {
        Kernel().GetTextureSize(first.m_nTexId, &nTexWidth, &nTexHeight);
        size = GetReferenceSize(pDevice);
    }
    // A texture size of zero gives coordinates of 0 instead of a division by zero.
    const float fToU = nTexWidth && nTexHeight ? 1.0f / nTexWidth : 0, fToV = nTexWidth && nTexHeight ? 1.0f / nTexHeight : 0;

    // Pixels become clip coordinates from -1 to 1, with y negated because it grows downwards on
    // screen: x 600 of 800 gives 0.5, and y 150 of 600 gives 0.5.
    Vertex* pVertex = m_Vertices.data();
    for (const TW_UI_ELEMENT* pElement : m_Batch) {
        const POINT* pCorners = pElement->m_Corners;
        const RECT texels = bFlat     ? RECT{0, 0, 1, 1}
                            : bScreen ? RECT{pCorners[0].x, pCorners[0].y, pCorners[1].x, pCorners[1].y}
                                      : pElement->m_Texels;
        const float fSin = std::sin(pElement->m_fRotation), fCos = std::cos(pElement->m_fRotation);
        // Half sizes, for turning about the centre. The rectangle (100, 100) to (200, 140) has its
        // centre at (150, 120); a quarter turn moves its top-right corner to (170, 170), clockwise
        // on screen.
        const float fHalfWidth = (pCorners[1].x - pCorners[0].x) / 2.0f, fHalfHeight = (pCorners[1].y - pCorners[0].y) / 2.0f;
        // This order fits the index pattern 0, 2, 1, 1, 2, 3. In a corner number, bit 0 means
        // right and bit 1 means bottom.
        for (const int nCorner : {2, 3, 0, 1}) {   // bottom-left, bottom-right, top-left, top-right
            const bool bRight = nCorner & 1, bBottom = nCorner & 2;
            float x = float(pCorners[nCorner].x), y = float(pCorners[nCorner].y);
            // A rectangle has no real corners 2 and 3, so the values read above are replaced here.
            if (!pElement->m_bFreeCorners) {
                const float dx = bRight ? fHalfWidth : -fHalfWidth, dy = bBottom ? fHalfHeight : -fHalfHeight;
                x = pCorners[0].x + fHalfWidth + fCos * dx - fSin * dy;
                y = pCorners[0].y + fHalfHeight + fSin * dx + fCos * dy;
            }
            *pVertex++ = {(x / size.cx - 0.5f) * 2,
                          -(y / size.cy - 0.5f) * 2,
                          pElement->m_fZ,
                          (bRight ? texels.right : texels.left) * fToU,
                          (bBottom ? texels.bottom : texels.top) * fToV,
                          PackColor(pElement->m_Colors[pElement->m_bFreeCorners ? nCorner : 0])};
        }
    }
}

// Draws each submesh separately, placed by the element's first corner; an element without a mesh
// or material is skipped.
void CTwUiBase::RenderMeshElement(C3DDevice* pDevice, const TW_UI_ELEMENT& element)
{
    CTwKernel& kernel = Kernel();
    const CTwMesh* pMesh = kernel.GetMesh(element.m_nMesh);
    CTwMaterial* pMaterial = m_nMeshMaterial == -1 ? nullptr : kernel.GetMaterial(m_nMeshMaterial);
    if (!pMesh || !pMaterial)
        return;
    const SIZE size = GetReferenceSize(pDevice);
    pMaterial->SetTextureByIndex(m_hMesh[element.m_nMode == _Ui_Mode_MeshVolume ? MESH_VOLUME : MESH_LAYER], element.m_nTexId);
    // Reads the vector's four floats as an array, and needs MESH_OFFSET0 to MESH_OFFSET3 to stay
    // consecutive.
    for (int i = 0; i < 4; ++i)
        pMaterial->SetFloat(m_hMesh[MESH_OFFSET0 + i], (&element.m_Colors[1].x)[i]);
    pMaterial->SetVector(m_hMesh[MESH_COLOR], &element.m_Colors[0]);
    pMaterial->SetFloat(m_hMesh[MESH_X], (float(element.m_Corners[0].x) / size.cx - 0.5f) * 2);
    pMaterial->SetFloat(m_hMesh[MESH_Y], -(float(element.m_Corners[0].y) / size.cy - 0.5f) * 2);
    for (int i = 0; i < pMesh->GetSubMeshCount(); ++i) {
        const CTwStream* pStream = pMesh->GetSubMesh(i)->GetStream(0);
        IDirect3DVertexBuffer9 *pPositions = nullptr, *pTexCoords = nullptr;
        IDirect3DIndexBuffer9* pIndices = nullptr;
        // A submesh lacking either buffer is skipped while the others still draw. Both calls fill
        // pIndices, so the one from the second is used.
        if (!pStream || !pStream->GetVertexBuffer(D3DDECLUSAGE_POSITION, &pPositions, &pIndices) ||
            !pStream->GetVertexBuffer(D3DDECLUSAGE_TEXCOORD, &pTexCoords, &pIndices))
            continue;
        // The mode's distance from _Ui_Mode_Mesh is the technique number: 0, 1 or 2.
        const CTwMaterialPass pass(*pMaterial, element.m_nMode - _Ui_Mode_Mesh);
        pDevice->SetIndices(pIndices);
        // The strides of 12 and 8 bytes match the two streams of the mesh declaration.
        pDevice->SetStreamSourceStride(0, pPositions, 3 * sizeof(float));
        pDevice->SetStreamSourceStride(1, pTexCoords, 2 * sizeof(float));
        kernel.SetVertexDeclaration(m_nMeshDeclaration);
        pMaterial->CommitChanges();
        pDevice->DrawIndexedPrimitive(D3DPRIMITIVETYPE(pStream->GetPrimitiveType()), pStream->GetVertexCount(),
                                      pStream->GetPrimitiveCount(), 0, 0);
    }
}
