/*
 * Turns model scripts into the engine's files: a mesh for each model that is not a pattern, with
 * skins and, for a model that breaks, a text of boxes. The Model constructor takes statements
 * until it meets a word it does not know; each shape goes through its reader to AddShape, which
 * fills the latest material's meshes at three levels of detail. Order counts: a skeleton precedes
 * what hangs from it, a material its shapes, and a model the copies made of it. Write builds the
 * files and leaves the model's box in a shared map, where GetModelBox finds it.
 */
#include "model.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "land.h"
#include "maker.h"
#include "paint.h"
#include "physicstext.h"
#include "script.h"
#include "skeleton.h"

namespace {

// Degrees about x, y and z become pitch, yaw and roll; D3DX applies the roll first, then the
// pitch, then the yaw.
D3DXMATRIX GetTurn(const D3DXVECTOR3& degrees)
{
    const float fToRadians = 3.14159265f / 180;
    D3DXMATRIX turn;
    return *D3DXMatrixRotationYawPitchRoll(&turn, degrees.y * fToRadians, degrees.x * fToRadians, degrees.z * fToRadians);
}

// Write fills this map and GetModelBox reads it. As a static inside a function it is made on first
// use, whatever the order in which static objects of other files are set up.
std::map<std::string, ModelBox>& GetBoxes()
{
    static std::map<std::string, ModelBox> boxes;
    return boxes;
}

// The greatest extent along one axis, not the diagonal: (3, -4, 0) gives 4.
float GetLongest(const D3DXVECTOR3& v) { return std::max({std::fabs(v.x), std::fabs(v.y), std::fabs(v.z)}); }

/// A ball in place of a tree's leaves: it casts their shadow.
void AddCrown(Mesh& mesh, const D3DXVECTOR3& centre, const D3DXVECTOR3& radii, Look look)
{
    // Replaces the count that AddShape has already reduced for the coarse level.
    look.nSides = 7;
    std::vector<Ring> rings;
    // Heights and widths are shares of the radii and lie on a unit circle (0.6² + 0.8² = 1). With
    // a vertical radius of 100 the rings sit at -100, -60, 0, 60 and 100; the outer two have no
    // width, so the ball closes in points.
    for (const auto& [fHeight, fWidth] : {std::pair(-1.0f, 0.0f), {-0.6f, 0.8f}, {0.0f, 1.0f}, {0.6f, 0.8f}, {1.0f, 0.0f}})
        rings.push_back({centre + D3DXVECTOR3(0, radii.y * fHeight, 0), radii.x * fWidth, radii.z * fWidth, {}, 0});
    mesh.AddRings(rings, look);
}

/// What each effect needs besides the first texture, and the values that it lets be edited.
struct EffectRow
{
    const char* szFile;
    // Added behind the texture that the script names.
    std::vector<std::string> Textures;
    std::vector<TwSkinFileParam> Params;
};
// ReadMaterial looks rows up by the exact file name, case included, and copies the values, so an
// edit in one material leaves the others alone.
const EffectRow EFFECTS[] = {
    {"default.fx", {}, {{"MaterialAmbient", 33, {1, 1, 1, 1}}, {"MaterialDiffuse", 34, {1, 1, 1, 1}}}},
    {"Diffuse.fx", {}, {{"MaterialAmbient", 33, {1, 1, 1, 1}}, {"MaterialDiffuse", 34, {1, 1, 1, 1}}}},
    {"Specular.fx",
     {"MetalShine.dds", "MetalSky.dds"},
     {{"MaterialAmbient", 33, {1, 1, 1, 1}},
      {"MaterialDiffuse", 34, {1, 1, 1, 1}},
      {"MaterialSpecular", 35, {1, 1, 1, 1}},
      {"SpecularPower", 36, {20}},
      {"ReflectPower", 38, {0.2f}}}},
    {"Foliage.fx", {}, {{"MaterialAmbient", 33, {1, 1, 1, 1}}, {"MaterialDiffuse", 34, {1, 1, 1, 1}}, {"NoisePower", 47, {6}}}},
    {"Water.fx",
     {"WaterSky.dds"},
     {{"MaterialAmbient", 33, {1, 1, 1, 1}},
      {"MaterialDiffuse", 34, {1, 1, 1, 1}},
      {"NoisePower", 47, {0.03f}},
      {"WaterSpeed", 48, {0.05f}}}},
    {"Sky.fx", {}, {}},
    {"FxMesh.fx",
     {},
     {{"MaterialAmbient", 33, {1, 1, 1, 1}},
      {"uvanimation_position", 39, {0, 0, 0, 1}},
      {"uvanimation_rotation", 40, {0, 0, 0, 1}},
      {"uvanimation_scale", 41, {1, 1, 1, 1}}}},
};

}

// The name is read first, so the script must stand just behind the word "model". An unknown word
// ends the loop, and MakeModels then expects a folder or another model there.
Model::Model(Script& script, const std::filesystem::path& source, const std::map<std::string, Model>& earlier) : m_Name(script.GetText())
{
    while (!script.IsEnd()) {
        if (script.Accept("skeleton")) {
            // Only the address is kept, so the skeleton must outlive this model and its copies.
            m_pSkeleton = &Skeleton::Get(source, script.GetText());
        } else if (script.Accept("hangs")) {
            const std::string bone = script.GetText();
            // Without a skeleton read before it, this statement fails, because -1 stands for no
            // bone.
            m_nBone = m_pSkeleton ? m_pSkeleton->Find(bone) : -1;
            if (m_nBone == -1)
                script.Fail("no bone " + bone);
        } else if (script.Accept("material")) {
            ReadMaterial(script);
        } else if (script.Accept("node")) {
            const std::string name = script.GetText();
            m_Nodes.push_back({name, script.GetVector()});
        } else if (script.Accept("dress")) {
            const std::string name = script.GetText(), from = script.GetText();
            m_Dresses.push_back({name, from, script.GetText()});
        } else if (script.Accept("extent")) {
            // The assignment drops an earlier extent, so the list holds either nothing or exactly
            // two corners.
            m_Extent = {script.GetVector()};
            m_Extent.push_back(script.GetVector());
        } else if (script.Accept("noskin")) {
            m_bSkin = false;
        } else if (script.Accept("plain")) {
            // GetMesh then takes its first level from the PLAIN meshes; GetPieces still measures
            // the FINE ones.
            m_nFinest = PLAIN;
        } else if (script.Accept("breaks")) {
            m_bBreaks = true;
        } else if (script.Accept("pattern")) {
            // Write puts out nothing for a pattern, but MakeModels keeps it so that later models
            // can copy it.
            m_bPattern = true;
        } else if (script.Accept("follow")) {
            // Holds for the shapes that come after; those already read keep the bones they were
            // given.
            m_Bones = ReadBones(script);
        } else if (!ReadShape(script, source, earlier)) {
            break;
        }
    }
}

// Opens a new part, which takes all shapes up to the next material.
void Model::ReadMaterial(Script& script)
{
    TwSkinFileSubMesh& material = m_Parts.emplace_back().Material;
    material.EffectFile = script.GetText();
    const auto pRow =
        std::find_if(std::begin(EFFECTS), std::end(EFFECTS), [&](const EffectRow& r) { return material.EffectFile == r.szFile; });
    if (pRow == std::end(EFFECTS))
        script.Fail("no effect " + material.EffectFile);
    material.Params = pRow->Params;
    // The script's texture has to come first, because GetMesh writes Textures[0] into the mesh
    // file.
    if (script.IsText())
        material.Textures.push_back(script.GetText());
    material.Textures.insert(material.Textures.end(), pRow->Textures.begin(), pRow->Textures.end());
    for (;;) {
        if (script.Accept("twosided")) {
            material.bTwoSided = true;
        } else if (script.Accept("blend")) {
            material.bAlphaBlend = true;
        } else if (script.Accept("value")) {
            const std::string name = script.GetText();
            const auto param = std::find_if(material.Params.begin(), material.Params.end(), [&](const auto& p) { return p.Name == name; });
            if (param == material.Params.end())
                script.Fail("the effect has no value " + name);
            // The parameter's code decides how many numbers are read, so the script must give them
            // all, even to change one.
            for (int i = 0; i < TwSkinFile::GetValueCount(param->nCode); ++i)
                param->fValue[i] = script.GetNumber();
        } else {
            return;
        }
    }
}

// One bone, or two with the weight of the first. The weight is looked for only after a second name
// and is otherwise 0.5: "a b 0.7" ties a vertex to a by 0.7 and leaves the rest to b.
Binding Model::ReadBones(Script& script) const
{
    Binding bones;
    bones.First = script.GetText();
    if (script.IsText())
        bones.Second = script.GetText();
    if (!bones.Second.empty())
        bones.fFirst = script.IsNumber() ? script.GetNumber() : 0.5f;
    // Names are checked only if a skeleton has been read. Without one any name passes, including
    // those with the # that AddRow replaces.
    for (const std::string& name : {bones.First, bones.Second})
        if (!name.empty() && m_pSkeleton && m_pSkeleton->Find(name) == -1)
            script.Fail("no bone " + name);
    return bones;
}

// Takes options in any order until a word that is none of them; when one is repeated, the last
// counts.
void Model::ReadLook(Script& script, Shape& shape) const
{
    Look& look = shape.Surface;
    for (;;) {
        if (script.Accept("sides"))
            look.nSides = script.GetInt();
        else if (script.Accept("uv"))
            for (float& fValue : look.UV)
                fValue = script.GetNumber();
        else if (script.Accept("flat"))
            look.bFlat = true;
        else if (script.Accept("open"))
            look.bOpen = true;
        else if (script.Accept("level"))
            look.bLevel = true;
        else if (script.Accept("rough"))
            look.fRough = script.GetNumber();
        else if (script.Accept("sag"))
            look.fSag = script.GetNumber();
        else if (script.Accept("mirror"))
            shape.bMirror = true;
        else if (script.Accept("turn"))
            shape.vTurn = script.GetVector();
        else if (script.Accept("inside"))
            shape.bInside = true;
        else if (script.Accept("vary"))
            shape.fVary = script.GetNumber();
        else if (script.Accept("row")) {
            // The number of copies, the original included, and the way from each to the next.
            shape.nCount = script.GetInt();
            shape.vStep = script.GetVector();
        } else if (script.Accept("bone")) {
            // Limbs and cards clear bOneBone, since their builders do not use the shape's common
            // bones.
            if (!shape.bOneBone)
                script.Fail("bone has no effect here; limbs name theirs on the rings");
            shape.Bones = ReadBones(script);
        } else
            return;
    }
}

/// The function adds the shape to a mesh; it is called for each detail that shows the shape.
template <class Build>
void Model::AddShape(Script& script, Shape shape, Build build)
{
    // The meshes filled below belong to the last part, so there has to be one.
    if (m_Parts.empty())
        script.Fail("a material is missing");
    ReadLook(script, shape);
    static constexpr float shares[DETAILS] = {1, 0.65f, 0.5f};   // of the sides
    // Kept aside because the loop overwrites the shape's own count; COARSE would otherwise be a
    // share of the PLAIN count.
    const int nSides = shape.Surface.nSides;
    const int nFewest = nSides == 4 && shape.fSize > 100 ? 4 : 3;   // a square roof would lie in the shadow of one with three
    for (const Detail detail : {FINE, PLAIN, COARSE}) {
        Mesh& target = m_Parts.back().Details[detail];
        // Details under 10 units are left out of the coarse mesh unless it is still empty, so a
        // part with nothing but small shapes keeps something there.
        if (detail == COARSE && shape.fSize < 10 && !target.Triangles.empty())
            continue;
        // Limbs, cards and copies choose their geometry by this.
        shape.nDetail = detail;
        // Adding 0.4 before the cut rounds up only from about 0.6: 12 sides become 8 and 6, and 8
        // become 5 and 4. Five would end at 2 and are held at 3, while a square over 100 units
        // keeps its 4.
        shape.Surface.nSides = detail == FINE ? nSides : std::max(int(float(nSides) * shares[detail] + 0.4f), nFewest);
        Mesh mesh;
        build(mesh, shape);
        if (GetLongest(shape.vTurn) > 0) {
            D3DXMATRIX back, forth;
            D3DXMatrixTranslation(&back, -shape.vMiddle.x, -shape.vMiddle.y, -shape.vMiddle.z);
            D3DXMatrixTranslation(&forth, shape.vMiddle.x, shape.vMiddle.y, shape.vMiddle.z);
            // D3DX matrices act from left to right: the middle goes to the origin, the mesh turns
            // there and goes back. This precedes the row, so all copies share the turn.
            mesh.Move(back * GetTurn(shape.vTurn) * forth);
        }
        if (shape.bInside)
            mesh.TurnInsideOut();
        AddRow(target, mesh, shape);
        // Only the mesh is mirrored, not the step: both rows run in the same direction.
        if (shape.bMirror)
            AddRow(target, mesh.GetMirrored(), shape);
    }
}

/// In names of bones, # stands for the number in the row.
void Model::AddRow(Mesh& target, const Mesh& mesh, const Shape& shape) const
{
    for (int i = 0; i < shape.nCount; ++i) {
        Mesh one = mesh;
        // A Random value of 0.75 with fVary 0.2 gives 1 + 0.2 * 0.5 = 1.1. The arguments name the
        // copy, the axis and the shape, but not the level of detail, so that the levels of a copy
        // ask for the same variation.
        const auto vary = [&](int nAxis) { return 1 + shape.fVary * (2 * Random(i, nAxis, int(shape.vMiddle.x + shape.fSize)) - 1); };
        D3DXMATRIX size, turn, move;
        D3DXMatrixScaling(&size, vary(0), vary(1), vary(2));
        // An angle in radians: a factor of 1.1 turns the copy by 0.2.
        D3DXMatrixRotationY(&turn, (vary(3) - 1) * 2);
        // Half the longest extent below the middle, which is the foot of a shape taller than it is
        // wide. Scaling about this point changes its height without lifting it off the ground.
        const D3DXVECTOR3 base(shape.vMiddle.x, shape.vMiddle.y - shape.fSize / 2, shape.vMiddle.z), place = base + shape.vStep * float(i);
        D3DXMatrixTranslation(&move, -base.x, -base.y, -base.z);
        // Without variation the two moves cancel out except for vStep * i, so copy 0 stays where
        // it was built.
        if (shape.fVary > 0)
            one.Move(move * size * turn);
        else
            one.Move(move);
        D3DXMatrixTranslation(&move, place.x, place.y, place.z);
        one.Move(move);
        for (Vertex& vertex : one.Vertices) {
            // Numbers start at 0: "plank#" becomes "plank0", "plank1" and so on, and GetPieces
            // then finds a bone for each copy.
            const size_t nNumber = vertex.Bones.First.find('#');
            if (nNumber != std::string::npos)
                vertex.Bones.First.replace(nNumber, 1, std::to_string(i));
        }
        target.Add(one);
    }
}

/// The u coordinate of water is its depth in metres, measured where the water lies on that map.
void Model::SetDepths(Script& script, const std::filesystem::path& source)
{
    Script map(source / script.GetText());
    std::string name;
    const Land land = Land::ReadMap(map, name);
    const D3DXVECTOR3 place = script.GetVector();
    // Changes every vertex of the current part at all levels, not just the sheet's, so water needs
    // a material of its own.
    for (Mesh& mesh : m_Parts.back().Details)
        for (Vertex& vertex : mesh.Vertices) {
            const D3DXVECTOR3 at = place + vertex.vPlace;
            // A hundred units are a metre: water at 250 over ground at 100 gets 1.5. Where the
            // land is higher than the water, the value is negative.
            vertex.vUV.x = (at.y - land.GetHeight(at.x, at.z)) / 100;
        }
}

void Model::ReadBox(Script& script, Shape shape)
{
    // Declarators are evaluated from left to right, so the centre is read before the size; as
    // arguments of one call the two could be read in either order.
    const D3DXVECTOR3 centre = script.GetVector(), size = script.GetVector();
    shape.vMiddle = centre;
    shape.fSize = GetLongest(size);
    AddShape(script, shape, [=](Mesh& mesh, const Shape& s) { mesh.AddBox(centre, size, s.Bones, s.Surface); });
}

void Model::ReadTube(Script& script, Shape shape)
{
    const D3DXVECTOR3 from = script.GetVector(), to = script.GetVector();
    const float fFirst = script.GetNumber(), fLast = script.GetNumber();
    shape.vMiddle = (from + to) * 0.5f;
    // A short, wide tube counts by its first radius: length 5 and radius 20 give 20.
    shape.fSize = std::max(GetLongest(to - from), fFirst);
    AddShape(script, shape, [=](Mesh& mesh, const Shape& s) {
        // With two bones each end follows one of them entirely, and the weight from the script
        // plays no part.
        Binding end = s.Bones;
        if (!end.Second.empty())
            end = {s.Bones.Second, "", 1};
        mesh.AddRings({{from, fFirst, fFirst, {s.Bones.First, "", 1}, 0}, {to, fLast, fLast, end, 0}}, s.Surface);
    });
}

/// A body turned on a lathe: radius and height of each ring.
void Model::ReadLathe(Script& script, Shape shape)
{
    const D3DXVECTOR3 place = script.GetVector();
    std::vector<std::pair<float, float>> profile;   // radius, height
    while (script.IsNumber()) {
        const float fRadius = script.GetNumber();
        profile.emplace_back(fRadius, script.GetNumber());
        // The larger of the widest diameter and the height above or below the first ring: radius
        // 30 and heights from 0 to 40 give 60.
        shape.fSize = std::max({shape.fSize, 2 * fRadius, std::fabs(profile.back().second - profile.front().second)});
    }
    shape.vMiddle = place + D3DXVECTOR3(0, (profile.front().second + profile.back().second) / 2, 0);
    // The loop above ended because no number came next. A number here can therefore only be the
    // depth after "stretch 1", and without "stretch" both factors stay 1.
    const float fWidth = script.Accept("stretch") ? script.GetNumber() : 1,
                fDepth = fWidth != 1 || script.IsNumber() ? script.GetNumber() : 1;
    AddShape(script, shape, [=](Mesh& mesh, const Shape& s) {
        std::vector<Ring> rings;
        for (const auto& [fRadius, fHeight] : profile)
            rings.push_back({place + D3DXVECTOR3(0, fHeight, 0), fRadius * fWidth, fRadius * fDepth, s.Bones, 0});
        mesh.AddRings(rings, s.Surface);
    });
}

void Model::ReadLimb(Script& script, Shape shape)
{
    std::vector<Ring> rings;
    while (script.Accept("ring")) {
        const D3DXVECTOR3 centre = script.GetVector();
        const float fWidth = script.GetNumber();
        Ring& ring = rings.emplace_back(Ring{centre, fWidth, script.GetNumber(), {}, 0});
        if (script.Accept("skirt"))
            ring.fSkirt = script.GetNumber();
        if (script.Accept("jaw"))
            ring.fJaw = script.GetNumber();
        // A ring without bones of its own takes those of the ring before it, and the first takes
        // those from "follow". The new ring is already in the list, so the one before it is at
        // size() - 2.
        ring.Bones = script.Accept("bone") ? ReadBones(script) : rings.size() > 1 ? rings[rings.size() - 2].Bones : m_Bones;
        // Adds up the centres; the division after the loop makes their average.
        shape.vMiddle += centre;
        shape.fSize = std::max(GetLongest(centre - rings[0].vCentre), shape.fSize);
    }
    if (rings.size() < 2)
        script.Fail("a limb needs two rings");
    shape.vMiddle /= float(rings.size());
    shape.bOneBone = false;
    std::vector<Ring> outline;   // is enough for a shadow
    // Every second ring and always the last, so the outline keeps the limb's full length: of six
    // rings 0, 2, 4 and 5 remain.
    for (size_t i = 0; i < rings.size(); ++i)
        if (i % 2 == 0 || i + 1 == rings.size())
            outline.push_back(rings[i]);
    AddShape(script, shape, [=](Mesh& mesh, const Shape& s) { mesh.AddRings(s.nDetail == COARSE ? outline : rings, s.Surface); });
}

void Model::ReadSheet(Script& script, Shape shape)
{
    const int nColumns = script.GetInt(), nRows = script.GetInt();
    std::vector<D3DXVECTOR3> corners;
    for (int i = 0; i < 4; ++i)
        corners.push_back(script.GetVector());
    // Corners 0 and 3 are upper left and lower right, so the middle of their diagonal stands for
    // the whole sheet.
    shape.vMiddle = (corners[0] + corners[3]) * 0.5f;
    shape.fSize = GetLongest(corners[0] - corners[3]);
    AddShape(script, shape, [=](Mesh& mesh, const Shape& s) { mesh.AddSheet(nColumns, nRows, corners.data(), s.Bones, s.Surface); });
}

/// Leaves or blades as cards.
void Model::ReadCards(Script& script, Shape shape, bool bGrass)
{
    const int nCount = script.GetInt();
    const D3DXVECTOR3 centre = script.GetVector(), radii = script.GetVector();
    const float fSize = script.GetNumber();
    shape.vMiddle = centre;
    shape.fSize = GetLongest(radii);
    shape.bOneBone = false;
    // Capturing by reference will do, since AddShape calls the function only before it returns.
    AddShape(script, shape, [&](Mesh& mesh, const Shape& s) {
        if (s.nDetail != COARSE)
            mesh.AddCards(nCount, centre, radii, fSize, bGrass, s.Surface);
        else if (bGrass)   // as good as no shadow
            mesh.AddCards(1, centre, {0, 0, 0}, 1, bGrass, s.Surface);
        else
            AddCrown(mesh, centre, radii, s.Surface);
    });
}

void Model::ReadCopy(Script& script, Shape shape, const std::map<std::string, Model>& earlier)
{
    const std::string name = script.GetText();
    // Holds the models finished so far, from this file and those read before it.
    const auto other = earlier.find(name);
    if (other == earlier.end())
        script.Fail("no model " + name + " before this one");
    const D3DXVECTOR3 place = script.GetVector();
    const float fSize = script.Accept("size") ? script.GetNumber() : 1;
    const bool bPlain = script.Accept("plain");
    shape.vMiddle = place;
    // A fixed size, large enough that AddShape never drops a copy from the coarse mesh.
    shape.fSize = 100;
    AddShape(script, shape, [&](Mesh& mesh, const Shape& s) {
        D3DXMATRIX matrix, move;
        D3DXMatrixScaling(&matrix, fSize, fSize, fSize);
        D3DXMatrixTranslation(&move, place.x, place.y, place.z);
        // All parts of the other model land in the current material; its own materials and nodes
        // are not taken over. "plain" relies on the order of the levels: FINE becomes PLAIN, and
        // COARSE stays.
        for (const Part& part : other->second.m_Parts)
            mesh.Add(part.Details[bPlain ? std::max(s.nDetail, PLAIN) : s.nDetail]);
        // Scaled before it is moved, so the place is not scaled: at size 2 and place (10, 0, 0), a
        // vertex at (1, 0, 0) ends at (12, 0, 0).
        mesh.Move(matrix * move);
        // Without a bone from "follow" or "bone", the vertices keep those of the copied model.
        for (Vertex& vertex : mesh.Vertices)
            if (!s.Bones.First.empty())
                vertex.Bones = s.Bones;
    });
}

// Returns false if the next word starts no shape, which ends the model in the constructor.
bool Model::ReadShape(Script& script, const std::filesystem::path& source, const std::map<std::string, Model>& earlier)
{
    Shape shape;
    shape.Bones = m_Bones;
    if (script.Accept("box")) {
        ReadBox(script, shape);
    } else if (script.Accept("tube")) {
        ReadTube(script, shape);
    } else if (script.Accept("lathe")) {
        ReadLathe(script, shape);
    } else if (script.Accept("limb")) {
        ReadLimb(script, shape);
    } else if (script.Accept("sheet")) {
        ReadSheet(script, shape);
        // Has to wait until the sheet is in the meshes, because the depths are written into
        // finished vertices.
        if (script.Accept("over"))
            SetDepths(script, source);
    } else if (script.Accept("grass")) {
        ReadCards(script, shape, true);
    } else if (script.Accept("leaves")) {
        ReadCards(script, shape, false);
    } else if (script.Accept("copy")) {
        ReadCopy(script, shape, earlier);
    } else {
        return false;
    }
    return true;
}

TwMeshFile Model::GetMesh() const
{
    // Stays the identity unless the model hangs from a bone. Then the inverse of the bone's rest
    // matrix puts everything in the bone's own space, with its rest place at the origin.
    D3DXMATRIX toBone;
    D3DXMatrixIdentity(&toBone);
    if (m_nBone != -1) {
        const D3DXMATRIX rest = m_pSkeleton->GetRest(m_nBone);
        D3DXMatrixInverse(&toBone, nullptr, &rest);
    }
    TwMeshFile file;
    for (const Detail detail : {m_nFinest, COARSE}) {
        TwMeshLevel& out = file.Levels.emplace_back();
        // Reversed limits, so that the first vertex sets both.
        out.vBoxMin = {FLT_MAX, FLT_MAX, FLT_MAX};
        out.vBoxMax = {-FLT_MAX, -FLT_MAX, -FLT_MAX};
        for (size_t i = 0; i < m_Parts.size(); ++i) {
            Mesh mesh = m_Parts[i].Details[detail];
            mesh.Move(toBone);
            TwSubMeshData& subMesh = out.SubMeshes.emplace_back();
            subMesh.BoneName = "Scene Root";
            // The first part bears the model's name alone; the next ones add 1, 2 and so on.
            subMesh.NodeName = m_Name + (i ? std::to_string(i) : "");
            subMesh.bMaterial = true;
            if (!m_Parts[i].Material.Textures.empty()) {
                subMesh.Material.nWords[13] = 1;
                // Longer names are cut to leave the last byte free, as copy writes no ending zero.
                m_Parts[i].Material.Textures[0].copy(subMesh.Material.szMaps[0], sizeof *subMesh.Material.szMaps - 1);
            }
            subMesh.Stream = mesh.GetStream();
            if (subMesh.Stream.nLinkCount)
                subMesh.nFlags = TwSubMeshData::SKINNED;
            for (const Vertex& vertex : mesh.Vertices)
                for (int nAxis = 0; nAxis < 3; ++nAxis) {
                    // Rounded outwards to whole units, so -3.2 becomes -4 and 3.2 becomes 4. The
                    // vertices have already been moved by toBone.
                    out.vBoxMin[nAxis] = std::min(out.vBoxMin[nAxis], std::floor(vertex.vPlace[nAxis]));
                    out.vBoxMax[nAxis] = std::max(out.vBoxMax[nAxis], std::ceil(vertex.vPlace[nAxis]));
                }
        }
        // Replaces the measured box as it stands, without toBone, so a hanging model must give its
        // extent in the bone's space.
        if (!m_Extent.empty()) {
            out.vBoxMin = m_Extent[0];
            out.vBoxMax = m_Extent[1];
        }
        // A node becomes a submesh of one vertex without a material. Nodes follow the parts, so
        // the parts keep their indices.
        for (const Node& node : m_Nodes) {
            TwSubMeshData& subMesh = out.SubMeshes.emplace_back();
            subMesh.BoneName = "Scene Root";
            subMesh.NodeName = node.Name;
            D3DXVECTOR3 place;
            D3DXVec3TransformCoord(&place, &node.vPlace, &toBone);
            // The fourth row of a D3DX matrix holds the translation.
            std::copy_n(&place.x, 3, subMesh.NodeMatrix.m[3]);
            subMesh.Stream.nVertexCount = 1;
            std::copy_n(reinterpret_cast<const BYTE*>(&place), sizeof place,
                        subMesh.Stream.Add(D3DDECLTYPE_FLOAT3, D3DDECLUSAGE_POSITION, 0, 12).Data.data());
        }
    }
    return file;
}

/// The pieces as rigid bodies: a box round each bone's part of the mesh.
std::string Model::GetPieces() const
{
    std::map<std::string, std::pair<D3DXVECTOR3, D3DXVECTOR3>> boxes;
    for (const Part& part : m_Parts)
        for (const Vertex& vertex : part.Details[FINE].Vertices) {
            // The first vertex of a bone starts a box with both corners at itself; later ones find
            // that box and widen it. Only the first bone of a binding counts.
            auto& [low, high] = boxes.try_emplace(vertex.Bones.First, vertex.vPlace, vertex.vPlace).first->second;
            for (int nAxis = 0; nAxis < 3; ++nAxis) {
                low[nAxis] = std::min(low[nAxis], vertex.vPlace[nAxis]);
                high[nAxis] = std::max(high[nAxis], vertex.vPlace[nAxis]);
            }
        }
    PhysicsText text;
    text.BeginObject();
    // Each box is given by its centre and half its size: corners (2, 0, 0) and (10, 4, 2) give (6,
    // 2, 1) and (4, 2, 1).
    for (const auto& [bone, box] : boxes)
        text.AddBox(bone, "", (box.first + box.second) * 0.5f, (box.second - box.first) * 0.5f);
    return text.Get();
}

void Model::Write(Output& output, const std::string& folder) const
{
    if (m_bPattern)
        return;
    const TwMeshFile mesh = GetMesh();
    // Taken from the finer level; a pattern has returned above and so gets no box.
    GetBoxes()[m_Name] = {mesh.Levels[0].vBoxMin, mesh.Levels[0].vBoxMax};
    output.Put(folder + m_Name + ".tm", [&](CTwDataStream* pStream) { return mesh.Write(pStream); });
    if (m_bBreaks)
        output.PutText(folder + m_Name + ".txt", GetPieces());
    if (!m_bSkin)
        return;
    std::vector<Dress> dresses = m_Dresses;
    // A model without dresses still gets one skin, under its own name.
    if (dresses.empty())
        dresses.push_back({m_Name, "", ""});
    for (const Dress& dress : dresses) {
        TwSkinFile skin;
        skin.MeshFile = m_Name + ".tm";
        // Materials are written in the order in which GetMesh writes the parts, so both files
        // number them alike.
        for (const Part& part : m_Parts) {
            // A copy, so one dress does not change the textures that the next one looks for.
            skin.SubMeshes.push_back(part.Material);
            for (std::string& texture : skin.SubMeshes.back().Textures)
                if (texture == dress.OldTexture)
                    texture = dress.NewTexture;
        }
        output.Put(folder + dress.Name + (dress.Name.ends_with(".tm") ? "" : ".skin"),
                   [&](CTwDataStream* pStream) { return skin.Write(pStream); });
    }
}

namespace {

void MakeModels(const std::filesystem::path& source, Output& output)
{
    // Shared by all source files, so the order of ListSources decides which models a script can
    // copy.
    std::map<std::string, Model> models;
    for (const auto& path : ListSources(source / "models", ".model")) {
        Script script(path);
        // Each file starts here again; a folder statement holds until the next one in the same
        // file.
        std::string folder = "data/";
        while (!script.IsEnd()) {
            if (script.Accept("folder")) {
                const std::string name = script.GetText();
                folder = name.empty() ? "data/" : "data/" + name + "/";
                continue;
            }
            if (!script.Accept("model"))
                script.Fail("model is missing");
            const Model model(script, source, models);
            model.Write(output, folder);
            // emplace keeps the first model of a name: a later one with the same name is still
            // written, but copies go on using the first.
            models.emplace(model.GetName(), model);
        }
    }
}

const Maker MODELS("models", MakeModels);

}

// Throws std::out_of_range until the model has been written. The reference stays good as more
// models come, since a std::map does not move its elements.
const ModelBox& GetModelBox(const std::string& name) { return GetBoxes().at(name); }
