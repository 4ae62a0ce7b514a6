#pragma once
#include "d3dx9math.h"
#include "wintypes.h"
#include <vector>

class C3DDevice;

/// A thing that the 3D view shows beside the effect, in lines and triangles.
class CSceneHelper
{
public:
    struct Vertex
    {
        D3DXVECTOR3 vPosition;
        D3DCOLOR nColor;
    };

    CSceneHelper() = default;
    virtual ~CSceneHelper();
    CSceneHelper(const CSceneHelper&) = delete;
    CSceneHelper& operator=(const CSceneHelper&) = delete;

    /// The engine draws it with the frame that is being made, at the matrix or where the world begins.
    void Place(const D3DXMATRIX* pMatrix = nullptr);
    /// Draws it at once, over what the frame shows already.
    void DrawOver();

protected:
    /// In world coordinates of the object. Depth test and blending are off.
    virtual void Draw(C3DDevice& device) = 0;
    static void DrawLines(C3DDevice& device, const std::vector<Vertex>& ends);
    static void DrawTriangles(C3DDevice& device, const std::vector<Vertex>& corners);

private:
    static void OnRender(void* pHelper, C3DDevice* pDevice, const D3DXMATRIX* pMatrix);

    int m_nObject = -1;   // the engine's; made when it is first placed
};
