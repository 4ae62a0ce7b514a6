#pragma once
#include "PropSkinInfo.h"
#include "twcross.h"
#include <memory>

class C3DDevice;
class CTwKernel;

/// Shows a prop on its grid of cells. It owns the engine; its pictures go to the window of CreateEngineDevice.
class CPropPreview
{
public:
    /// The skins lie in data\Prop of the start folder.
    explicit CPropPreview(std::string startFolder);
    ~CPropPreview();
    CPropPreview(const CPropPreview&) = delete;
    CPropPreview& operator=(const CPropPreview&) = delete;

    /// The first call starts the engine, later ones give it the window's new size.
    void CreateEngineDevice(HWND hWnd, int nWidth, int nHeight);
    void ResetCamera();
    /// Straight down.
    void SetCameraInsight();
    void ToggleAlpha();
    bool IsAlpha() const { return m_bAlpha; }

    /// null: none. The prop's grid gets the size of its model.
    void ShowProp(PropSkinInfo* pProp);
    PropSkinInfo* GetProp() const { return m_pProp; }
    /// Forgets everything that the engine has made.
    void DeleteObjects();
    void RenderScene();

    /// The cell under a point of the window; false: there is none.
    bool PickCell(int x, int y, int* pColumn, int* pRow) const;

    CTwCross m_Camera, m_Light;

private:
    void SetupCameraAndLight();
    void LoadPreview();
    void ReleasePreview();
    void ApplyAlpha();
    void DrawGround(C3DDevice& device) const;
    /// World places of the grid's -x and +z edges.
    D3DXVECTOR2 GetCorner() const;

    std::string m_strStartFolder;
    std::unique_ptr<CTwKernel> m_pKernel;
    int m_nWidth = 0, m_nHeight = 0;
    int m_nCamera = -1, m_nLight = -1;
    int m_nObject = -1, m_nSkin = -1;
    PropSkinInfo* m_pProp = nullptr;
    bool m_bAlpha = false;
};
