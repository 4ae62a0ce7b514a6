#pragma once
#include "MapPick.h"
#include "MovieEntity.h"
#include "twcross.h"
#include <optional>

class CTWRealtimeMovieToolDoc;
class CTwCamera;

/// Where the work camera stands. The angles are the author's own count, in 1024 steps per turn, while they fit the frame.
struct WorkView
{
    CTwCross Frame;
    int nYaw = 0, nPitch = 0, nRoll = 0;

    void Turn(int nYawSteps, int nPitchSteps, int nRollSteps);
    void CountTurn(int nYawSteps, int nPitchSteps, int nRollSteps);   // only counts: the frame has turned already
    void SetAngles(int nNewYaw, int nNewPitch, int nNewRoll);
    void UpdateAngles();   // from the frame, after it was set directly
};

/// The picture of movie and map in the 3D view, and what the tool draws over it.
class CMovieScene
{
public:
    explicit CMovieScene(CTWRealtimeMovieToolDoc& doc) : m_Doc(doc) {}

    bool SetWindow(HWND hWnd, int nWidth, int nHeight);   // false: the device could not be made
    void Build();                                         // shows the document's map
    void Release();                                       // before it changes
    bool IsBuilt() const { return m_nCamera != -1; }
    void Draw(int nFrame);

    void ResetCamera();
    void ShowStatus();              // where the camera stands
    CTwCamera* GetCamera() const;   // null without a device
    float GetFieldOfView() const;
    void SetFieldOfView(float fRadians);   // -1: as it is
    /// false: no camera sees so much.
    static bool IsFieldOfView(float fRadians) { return fRadians > 0 && fRadians < D3DX_PI; }
    float GetDefaultFieldOfView() const { return m_fDefaultFOV; }
    float GetCameraSpeed() const;   // world units for a tenth of a pixel
    void ApplyView();               // fog, planes, light and physics, after a change of what is shown
    void ResetLight();              // to the map's
    /// The movie's light stands in for the author's own; null: no event has lit the scene.
    void ShowFilmLight(const CTwCross* pLight);

    TwPickRay GetRay(POINT point) const;
    /// The ground under the point; false: none.
    bool PickTerrain(POINT point, D3DXVECTOR3& vPoint) const;
    SIZE GetViewSize() const { return m_ViewSize; }
    bool IsLookedThrough(const D3DXVECTOR3& vCamera) const;   // a camera there is not seen

    WorkView m_View;
    CTwCross m_Light;   // as it shines now

    // What is shown
    float m_fUIScale = 1;   // of the selected object's axes
    bool m_bMapGrid = false, m_bProps = false, m_bBoxes = false, m_bFog = false, m_bPhysics = true;
    bool m_bCull = true;   // objects outside the picture are left out

private:
    void LoadTerrain();
    void PlaceObjects(int nFrame);
    void ShowBoxes() const;
    bool HidesFilmScreen() const;
    void HideNearCameras() const;
    void DrawOverlays() const;
    void DrawAreas() const;
    void DrawAxes() const;
    void DrawEffects() const;

    CTWRealtimeMovieToolDoc& m_Doc;
    std::optional<CTwCross> m_OwnLight;   // while the movie's shines
    SIZE m_ViewSize = {0, 0};
    int m_nCamera = -1, m_nLight = -1, m_nSky = -1, m_nBlend = -1;
    float m_fDefaultFOV = 0;
};
