#pragma once

#include <string>
#include <vector>
#include "d3d9.h"
#include "d3dx9.h"
#include "singleton.h"

class C3DDevice;
class CTwMaterial;
struct TwUiCorner;

enum TwUiElementMode
{
    _Ui_Mode_Text,
    _Ui_Mode_Color,
    _Ui_Mode_Texture,
    _Ui_Mode_Texture2,
    _Ui_Mode_Exception,
    _Ui_Mode_Screen,
    _Ui_Mode_Overlay,
    _Ui_Mode_Color2,
    _Ui_Mode_DualTexture,
    _Ui_Mode_Mesh,
    _Ui_Mode_Mesh2,
    _Ui_Mode_MeshVolume
};

/// One thing on the 2D layer. Corners: top-left, top-right, bottom-left, bottom-right.
struct TW_UI_ELEMENT
{
    int m_nMode = _Ui_Mode_Color;
    POINT m_Corners[4] = {{-1, -1}, {-1, -1}, {-1, -1}, {-1, -1}};   // a rectangle has only top-left and bottom-right, in 0 and 1
    D3DXVECTOR4 m_Colors[4] = {{1, 1, 1, 1}, {1, 1, 1, 1}, {1, 1, 1, 1}, {1, 1, 1, 1}};   // meshes: colour, then the four offsets
    float m_fZ = 0;
    int m_nTexId = -1;
    RECT m_Texels = {0, 0, 0, 0};
    float m_fRotation = 0;   // radians about the centre of a rectangle
    std::string m_Text;
    bool m_bFreeCorners = false;   // four corners with a colour each; else an upright rectangle, turned by the rotation
    int m_nTexId2 = -1;
    bool m_bNoReference = false;   // neither takes nor drops references on its textures
    int m_nMesh = -1;
    int m_nGroup = -1;
};

/// The 2D layer: keeps the elements that were added during the frame and draws runs of similar ones together.
class CTwUiBase : public CSingleton<CTwUiBase>
{
public:
    static const int MAX_BATCH = 2000;

    CTwUiBase();
    ~CTwUiBase() override;

    // Each returns true. Elements are drawn in the order in which they were added.
    bool AddElement(TW_UI_ELEMENT element);
    bool AddElementType0(int x, int y, float r, float g, float b, float a, const char* szText);
    /// A mesh: mode 9, 10 or 11.
    bool AddColorElement(int nMode, int nMesh, int x, int y, float r, float g, float b, float a, int nTexture, float f0, float f1, float f2,
                         float f3);
    bool AddElementDefaultColors(int nMode, int nLeft, int nTop, int nRight, int nBottom, float z, float r, float g, float b, float a,
                                 float fRotation, int nTexture, int nTexLeft, int nTexTop, int nTexRight, int nTexBottom, int nTexture2,
                                 bool bNoRef);
    bool AddElementWithColors(int nMode, int x0, int y0, int x1, int y1, int x2, int y2, int x3, int y3, float z, float r, float g, float b,
                              float a, int nTexture, int nTexLeft, int nTexTop, int nTexRight, int nTexBottom, int nTexture2, bool bNoRef);
    bool AddElementFull(int nMode, const TwUiCorner pCorners[4], float z, int nTexture, int nTexLeft, int nTexTop, int nTexRight,
                        int nTexBottom, int nTexture2, bool bNoRef);

    /// Where elements added from now on go: -1 whole screen, 0 left half, 1 right half.
    void SetLayer(int nLayer) { m_nLayer = nLayer; }
    void SetGroup(int nGroup) { m_nGroup = nGroup; }
    /// Sets the part of the screen that a layer covers, in fractions of the screen.
    void SetViewport(int nLayer, float fX, float fY, float fWidth, float fHeight);
    const D3DVIEWPORT9* GetViewport(int nLayer) const;

    void Render(C3DDevice* pDevice);
    void RenderOverlay(C3DDevice* pDevice);
    void RenderExceptionElements(C3DDevice* pDevice, int nGroup);
    void ClearElements();
    void ClearOverlayElements();
    void ClearExceptionElements();
    /// Makes what the device holds for the layer anew; call it after the device was recreated.
    void Reset();

private:
    using ElementList = std::vector<TW_UI_ELEMENT>;
    struct Vertex
    {
        float x, y, z, u, v;
        D3DCOLOR color;
    };
    enum
    {
        QUAD_LAYER,
        QUAD_DUMMY,
        QUAD_TIME,
        QUAD_X,
        QUAD_Y,
        QUAD_CLICK_TIME,
        QUAD_PARAMETERS
    };
    enum
    {
        MESH_LAYER,
        MESH_VOLUME,
        MESH_X,
        MESH_Y,
        MESH_OFFSET0,
        MESH_OFFSET1,
        MESH_OFFSET2,
        MESH_OFFSET3,
        MESH_COLOR,
        MESH_PARAMETERS
    };

    void CreateResources();
    void ReleaseResources();
    void ClearList(ElementList& list);
    static void SetStates(C3DDevice* pDevice);
    void RenderList(C3DDevice* pDevice, int nLayer, const ElementList& list);
    void AddToBatch(C3DDevice* pDevice, const TW_UI_ELEMENT& element);
    bool SetBatchTextures(CTwMaterial& material);
    SIZE GetReferenceSize(C3DDevice* pDevice) const;
    void DrawBatch(C3DDevice* pDevice);
    void BuildVertices(C3DDevice* pDevice);
    void RenderMeshElement(C3DDevice* pDevice, const TW_UI_ELEMENT& element);

    int m_nMaterial = -1;
    D3DXHANDLE m_hQuad[QUAD_PARAMETERS]{};
    int m_nMeshMaterial = -1;
    D3DXHANDLE m_hMesh[MESH_PARAMETERS]{};
    int m_nQuadDeclaration = -1;
    int m_nMeshDeclaration = -1;
    ElementList m_Whole, m_Left, m_Right, m_Overlay, m_Exception;
    std::vector<const TW_UI_ELEMENT*> m_Batch;
    std::vector<Vertex> m_Vertices;
    std::vector<WORD> m_Indices;
    int m_nLayer = -1;
    D3DVIEWPORT9 m_Viewports[3]{};   // whole, left, right
    int m_nGroup = -1;
    float m_fClickTime = 0;
};
