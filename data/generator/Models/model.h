#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <vector>

#include "mesh.h"
#include "output.h"
#include "twskinfile.h"

class Script;
class Skeleton;

/// A model with its materials, as the text sources describe it.
class Model
{
public:
    /// Reads what follows the word "model".
    Model(Script& script, const std::filesystem::path& source, const std::map<std::string, Model>& earlier);

    const std::string& GetName() const { return m_Name; }
    /// The mesh, and a skin for each dress, into that folder.
    void Write(Output& output, const std::string& folder) const;

private:
    enum Detail
    {
        FINE,
        PLAIN,    // for figures that come by the dozen
        COARSE,   // for shadows
        DETAILS
    };

    struct Part
    {
        TwSkinFileSubMesh Material;
        Mesh Details[DETAILS];
    };
    struct Node
    {
        std::string Name;
        D3DXVECTOR3 vPlace;
    };
    /// Another skin of the same mesh, with one texture in place of another.
    struct Dress
    {
        std::string Name, OldTexture, NewTexture;
    };
    struct Shape
    {
        Look Surface;
        Binding Bones;
        bool bOneBone = true;   // all of it follows Bones
        bool bMirror = false;
        bool bInside = false;         // seen from inside
        int nCount = 1;               // in a row
        D3DXVECTOR3 vStep{0, 0, 0};   // from one to the next
        float fVary = 0;              // how much they differ in size
        D3DXVECTOR3 vTurn{0, 0, 0};   // degrees about the shape's own middle
        D3DXVECTOR3 vMiddle{0, 0, 0};
        float fSize = 0;   // its largest extent
        Detail nDetail = FINE;
    };

    void ReadMaterial(Script& script);
    bool ReadShape(Script& script, const std::filesystem::path& source, const std::map<std::string, Model>& earlier);
    void ReadBox(Script& script, Shape shape);
    void ReadTube(Script& script, Shape shape);
    void ReadLathe(Script& script, Shape shape);
    void ReadLimb(Script& script, Shape shape);
    void ReadSheet(Script& script, Shape shape);
    void ReadCards(Script& script, Shape shape, bool bGrass);
    void ReadCopy(Script& script, Shape shape, const std::map<std::string, Model>& earlier);
    void SetDepths(Script& script, const std::filesystem::path& source);
    Binding ReadBones(Script& script) const;
    void ReadLook(Script& script, Shape& shape) const;
    template <class Build>
    void AddShape(Script& script, Shape shape, Build build);
    void AddRow(Mesh& target, const Mesh& mesh, const Shape& shape) const;
    TwMeshFile GetMesh() const;
    std::string GetPieces() const;

    std::string m_Name;
    const Skeleton* m_pSkeleton = nullptr;
    int m_nBone = -1;   // what the whole model hangs on
    Binding m_Bones;    // of shapes that name none
    std::vector<Part> m_Parts;
    std::vector<Node> m_Nodes;
    std::vector<Dress> m_Dresses;
    std::vector<D3DXVECTOR3> m_Extent;   // the box's corners, when it is not the mesh's own
    Detail m_nFinest = FINE;             // of what is seen
    bool m_bSkin = true;
    bool m_bPattern = false;   // only for copies
    bool m_bBreaks = false;    // every bone is a piece that falls by itself
};

/// The box around a model that was written in this run.
struct ModelBox
{
    D3DXVECTOR3 vMin, vMax;
};
const ModelBox& GetModelBox(const std::string& name);
