#pragma once
#include "EditHistory.h"
#include "MapOverlay.h"
#include "TerrainPatchGrid.h"
#include "twcross.h"

class CTwCamera;
struct MapContent;

/// What shows a brush on the ground.
struct BrushCursor
{
    float fPlace = 0;   // side of one place that it works on; 0: none is shown
    DWORD nColor = 0;
    float fReach = 0;   // from its middle
};

/// The picture of the map: terrain, sky, props, light and camera in the engine, and what the editor draws over them.
class CTwMapScene
{
public:
    explicit CTwMapScene(MapContent& content) : m_Content(content) {}

    /// The first time the engine starts on the window, later it takes the new size.
    bool SetWindow(HWND hWnd, int nWidth, int nHeight);   // false: the device could not be made
    void CreateCameraAndLight();                          // before the props, which may take all the room that the engine has for objects
    /// Shows the content; the blend texture is found in that folder, with its backslash. false: it could not be read, and another
    /// one has taken its place.
    bool Build(const char* szFolder);
    void Release();   // before the data changes altogether
    bool IsBuilt() const { return m_nCamera != -1; }
    void Render();

    // After a change of the map's settings
    void ReloadLayerTexture(int nLayer);         // 0 to 4
    CString ReloadLightMap(CString strFolder);   // what is wrong with it, if anything; the map has none then
    void LoadSky();
    void LoadBillboards();
    void ApplyEnvironment();
    void ApplyFog();
    void ApplyFarPlane();
    void ApplyLightColors();
    void ApplyIntensities();

    // Cameras
    void ResetCamera();
    void FocusCamera(float x, float y, float z);
    void TopDownCamera();
    bool CaptureMiniMap(int nWidth, int nHeight, const char* szPath);   // false: the user was told
    const CTwCamera* GetCamera() const;                                 // null without a device
    TwPickRay GetRay(POINT point) const;
    SIZE GetViewSize() const { return m_ViewSize; }

    void SetUnitMarkerPosition(const D3DXVECTOR3& point);
    void SetCursor(const D3DXVECTOR3& point) { m_vCursor = point; }

    CTwCross m_Camera;
    float m_fSpeed = 0.2f;
    bool m_bFogRange = false;   // fog and far plane as the game has them

    // What is shown
    bool m_bWireframe = false, m_bAttributeView = false, m_bGrid = false;
    bool m_bNavMesh = false, m_bColMesh = false, m_bLightCone = false;
    bool m_bNormals = false;
    BrushCursor m_Brush;
    MAP_PART m_nEdited = PART_NONE;   // it is drawn in full
    void ApplyTerrainLook();          // after a change of the first two

private:
    bool LoadBlendTexture(const char* szFolder);
    void CreateUnitMarker();
    void PlaceObjects() const;
    void DrawOverlays() const;
    template <class Rects>
    void DrawRects(const Rects& rects, bool bFull) const;
    void DrawCursors() const;
    void DrawNormals() const;
    void DrawLightCone() const;

    void Redraw() const;

    MapContent& m_Content;
    HWND m_hWnd = nullptr;
    SIZE m_ViewSize = {0, 0};
    int m_nCamera = -1, m_nLight = -1, m_nSky = -1, m_nUnitMarker = -1;
    int m_nMarkerSkin = -1;   // its number; props have others
    CTwCross m_UnitMarker;
    D3DXVECTOR3 m_vCursor{0, 0, 0};
};
