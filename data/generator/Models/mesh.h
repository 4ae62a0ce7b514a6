#pragma once
#include <string>
#include <vector>

#include "twmeshfile.h"

/// The bone that a vertex follows, or the two that it is blended over.
struct Binding
{
    std::string First, Second;   // empty: none
    float fFirst = 1;            // weight of the first
};

struct Vertex
{
    D3DXVECTOR3 vPlace;
    D3DXVECTOR3 vNormal;
    D3DXVECTOR2 vUV;
    Binding Bones;
};

/// One ring of a round surface.
struct Ring
{
    D3DXVECTOR3 vCentre;
    float fWidth;   // radius to the sides
    float fDepth;   // radius to front and back
    Binding Bones;
    float fSkirt = 0;   // how much the left half follows the left thigh and the right half the right one; the rest the pelvis
    float fJaw = 0;     // how many degrees to each side of the front follow the jaw, less and less
};

/// How a shape is made, whatever it is.
struct Look
{
    int nSides = 8;
    float UV[4] = {0, 0, 1, 1};   // left, top, right, bottom
    bool bFlat = false;           // edges show
    bool bOpen = false;           // no caps
    bool bLevel = false;          // rings lie flat, however their middles wander
    float fRough = 0;             // bumps, in units
    float fSag = 0;               // of a sheet's middle, in units
};

/// Triangles that are drawn with one material.
class Mesh
{
public:
    std::vector<Vertex> Vertices;
    std::vector<int> Triangles;

    /// A skin over the rings. Seen from the front, the texture's middle is in front and its top is where the surface is highest.
    void AddRings(std::vector<Ring> rings, const Look& look);
    void AddBox(const D3DXVECTOR3& centre, const D3DXVECTOR3& size, const Binding& bones, const Look& look);
    /// Corners: upper left, upper right, lower left, lower right.
    void AddSheet(int nColumns, int nRows, const D3DXVECTOR3 pCorners[4], const Binding& bones, const Look& look);
    /// Leaves: cards with a picture each, crosswise, spread in a ball or standing on its floor. The texture has CARD_PICTURES side
    /// by side, from those in the light to those in the shade.
    void AddCards(int nCount, const D3DXVECTOR3& centre, const D3DXVECTOR3& radii, float fSize, bool bUpright, const Look& look);
    static constexpr int CARD_PICTURES = 4;
    void Add(const Mesh& other);
    void Move(const D3DXMATRIX& matrix);
    void TurnInsideOut();
    /// The other side of the body: left and right change places.
    Mesh GetMirrored() const;

    /// Vertices in the form of the engine's files, with equal ones merged and triangles in the order of their place.
    TwStreamData GetStream() const;

private:
    void AddTube(const std::vector<Ring>& rings, const Look& look);   // from the lowest up
    void AddCap(const Ring& ring, const D3DXVECTOR3& up, bool bLower, const Look& look);
    void AddFace(int a, int b, int c);
    void SmoothNormals(size_t nFirstVertex, size_t nFirstTriangle, bool bFlat);
};
