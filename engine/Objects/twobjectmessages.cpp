// What scene objects answer to messages.
#include <algorithm>
#include <bit>

#include "twdiagnostics.h"
#include "twimplmaterial.h"
#include "twkernel.h"
#include "twmesh.h"
#include "twmessagetable.h"
#include "twobject.h"

namespace {

using P = TwMessageParams;

void PostCommand(const CTwObject& object, int nCommand, int n1 = 0, float f3 = 0)
{
    Kernel().GetPreCommandList().push_back({nCommand, {object.GetKernelPoolIndex(), n1, 0, std::bit_cast<int>(f3)}});
}

void BuildShadowVolumes(CTwMesh& mesh)
{
    const int nLOD = std::min(mesh.GetLODCount() - 1, 4);
    for (int i = 0; i < mesh.GetSubMeshCount(); ++i)
        if (CTwStream* pStream = mesh.GetSubMesh(i)->GetStream(nLOD))
            pStream->BuildShadowVolume();
}

const char* GetMaterialFile(const CTwImplMaterial& material)
{
    const CTwMaterial* pEffect = material.GetMaterial();
    return pEffect ? pEffect->GetFileName() : nullptr;
}

const TwMessageTable<CTwMesh&, P> MESH_MESSAGES = {
    {OBJMSG_GET_SUBMESH_COUNT, [](CTwMesh& mesh, P) { return mesh.GetSubMeshCount(); }},
    {OBJMSG_GET_LOD_COUNT, [](CTwMesh& mesh, P) { return mesh.GetLODCount(); }},
    {OBJMSG_LOD_DOWN, [](CTwMesh& mesh, P) { mesh.DecreaseLOD(); }},
    {OBJMSG_LOD_UP, [](CTwMesh& mesh, P) { mesh.IncreaseLOD(); }},
    {OBJMSG_GET_BOOKING_DUMMY_COUNT, [](CTwMesh& mesh, P) { return mesh.GetBookingCount(); }},
    {OBJMSG_GET_BOOKING_DUMMY, [](CTwMesh& mesh, P p) { return mesh.GetBookingPosition(p.Int(p.p1)); }},
    {OBJMSG_GET_COLLISION_DUMMY_COUNT, [](CTwMesh& mesh, P) { return mesh.GetCollisionCount(); }},
    {OBJMSG_GET_COLLISION_DUMMY, [](CTwMesh& mesh, P p) { return mesh.GetCollisionPosition(p.Int(p.p1)); }},
    {OBJMSG_GET_LINK_DUMMY_COUNT, [](CTwMesh& mesh, P) { return mesh.GetLinkDummyCount(); }},
    {OBJMSG_GET_LINK_DUMMY, [](CTwMesh& mesh, P p) { return mesh.GetLinkDummyMatrix(p.Int(p.p1)); }},
    {OBJMSG_GET_PRIMITIVE_TOTAL, [](CTwMesh& mesh, P) { return mesh.GetPrimitiveCount(); }},
    {OBJMSG_GET_MESH_BOX, [](CTwMesh& mesh, P) { return mesh.GetBox(); }},
    {OBJMSG_COMPUTE_MESH_BOX, [](CTwMesh& mesh, P) { mesh.ComputeBoundingBox(); }},
    {OBJMSG_SAVE_MESH, [](CTwMesh& mesh, P p) { return mesh.Save(p.Ptr<const char>(p.p1)); }},
};

/// The first parameter names the sub-mesh; the functions see the other two.
const TwMessageTable<CTwSubMesh&, CTwImplMaterial&, P> SUB_MESH_MESSAGES = {
    {OBJMSG_SET_SUBMESH_ALPHA_MODE,
     [](CTwSubMesh&, CTwImplMaterial& m, P p) { (p.p3 ? m.m_bAlphaReference : m.m_bPointSprite) = p.p2 != 0; }},
    {OBJMSG_GET_UV_ANIMATION, [](CTwSubMesh&, CTwImplMaterial& m, P) { return m.m_nUVState; }},
    {OBJMSG_SET_UV_ANIMATION_TIME, [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.m_fUVPhase = *p.Ptr<const float>(p.p2); }},
    {OBJMSG_SET_SUBMESH_SHOW, [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.m_bVisible = p.p2 != 0; }},
    {OBJMSG_GET_SUBMESH_NAME, [](CTwSubMesh& s, CTwImplMaterial&, P) { return s.GetNodeName(); }},
    {OBJMSG_GET_SUBMESH_BONE_COUNT, [](CTwSubMesh& s, CTwImplMaterial&, P) { return s.GetBoneCount(0); }},
    {OBJMSG_GET_SUBMESH_BONE_NAME, [](CTwSubMesh& s, CTwImplMaterial&, P p) { return s.GetBoneName(p.Int(p.p2), 0); }},
    {OBJMSG_GET_SUBMESH_TECHNIQUE, [](CTwSubMesh& s, CTwImplMaterial&, P) { return s.GetStreamTechnique(0); }},
    {OBJMSG_GET_SUBMESH_PRIMITIVE_COUNT, [](CTwSubMesh& s, CTwImplMaterial&, P) { return s.GetPrimitiveCount(0); }},
    {OBJMSG_GET_SUBMESH_PRIMITIVE_TYPE, [](CTwSubMesh& s, CTwImplMaterial&, P) { return s.GetStream(0)->GetPrimitiveType(); }},
    {OBJMSG_GET_SUBMESH_MATERIAL, [](CTwSubMesh&, CTwImplMaterial& m, P) { return m.GetMaterialIndex(); }},
    {OBJMSG_GET_SUBMESH_MATERIAL_FILE, [](CTwSubMesh&, CTwImplMaterial& m, P) { return GetMaterialFile(m); }},
    {OBJMSG_GET_CUSTOM_PARAMETERS,
     [](CTwSubMesh&, CTwImplMaterial& m, P p) {
         return m.GetMaterial() ? m.GetMaterial()->GetCustomParameterList(*p.Ptr<std::vector<CUSTOM_PARAMETER_INFO>>(p.p2)) : 0;
     }},
    {OBJMSG_SET_SAMPLER_TEXTURE,
     [](CTwSubMesh&, CTwImplMaterial& m, P p) {
         if (p.p2 >= 0 && p.p2 < m.GetSamplerCount())
             m.SetSamplerTexture(p.Int(p.p2), p.Int(p.p3));
     }},
    {OBJMSG_GET_SAMPLER_COUNT, [](CTwSubMesh&, CTwImplMaterial& m, P) { return m.GetSamplerCount(); }},
    {OBJMSG_GET_SAMPLER_TEXTURE, [](CTwSubMesh&, CTwImplMaterial& m, P p) { return m.GetSamplerTexture(p.Int(p.p2)); }},
    {OBJMSG_GET_SAMPLER_TEXTURE_NAME,
     [](CTwSubMesh&, CTwImplMaterial& m, P p) { return Kernel().GetTextureName(m.GetSamplerTexture(p.Int(p.p2))); }},
    {OBJMSG_GET_SAMPLER_NAME,
     [](CTwSubMesh&, CTwImplMaterial& m, P p) {
         const CTwMaterial* pEffect = m.GetMaterial();
         return pEffect ? pEffect->GetSamplerName(pEffect->GetSamplerTexture(p.Int(p.p2))) : nullptr;
     }},
    {OBJMSG_GET_SAMPLER_KIND,
     [](CTwSubMesh&, CTwImplMaterial& m, P p) { return m.GetMaterial() ? m.GetMaterial()->GetSamplerType(p.Int(p.p2)) : 0; }},
    {OBJMSG_FIND_EDITABLE_PARAMETER, [](CTwSubMesh&, CTwImplMaterial& m, P p) { return m.FindOrAddEditableParameter(p.Int(p.p2)); }},
    {OBJMSG_SET_EDITABLE_PARAMETER,
     [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.SetEditableParameter(p.Int(p.p2), p.Ptr<const void>(p.p3)); }},
    {OBJMSG_GET_EDITABLE_PARAMETER, [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.GetEditableParameter(p.Int(p.p2), p.Ptr<void>(p.p3)); }},
    {OBJMSG_SET_SUBMESH_ALPHA_BLEND, [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.m_bAlphaBlend = p.p2 != 0; }},
    {OBJMSG_SET_SUBMESH_ALPHA, [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.m_fAlpha = *p.Ptr<const float>(p.p2); }},
    {OBJMSG_GET_SUBMESH_ALPHA_BLEND, [](CTwSubMesh&, CTwImplMaterial& m, P) { return m.m_bAlphaBlend; }},
    {OBJMSG_GET_SUBMESH_ALPHA, [](CTwSubMesh&, CTwImplMaterial& m, P p) { *p.Ptr<float>(p.p2) = m.m_fAlpha; }},
    {OBJMSG_SET_SUBMESH_TWO_SIDED, [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.m_bTwoSided = p.p2 != 0; }},
    {OBJMSG_GET_SUBMESH_TWO_SIDED, [](CTwSubMesh&, CTwImplMaterial& m, P) { return m.m_bTwoSided; }},
    {OBJMSG_SET_SUBMESH_TWO_PASS_ALPHA, [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.m_bTwoPassAlpha = p.p2 != 0; }},
    {OBJMSG_GET_SUBMESH_TWO_PASS_ALPHA, [](CTwSubMesh&, CTwImplMaterial& m, P) { return m.m_bTwoPassAlpha; }},
    {OBJMSG_SET_SUBMESH_BLEND_OP, [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.m_nBlendOp = p.Int(p.p2); }},
    {OBJMSG_SET_SUBMESH_SRC_BLEND, [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.m_nSrcBlend = p.Int(p.p2); }},
    {OBJMSG_SET_SUBMESH_DEST_BLEND, [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.m_nDestBlend = p.Int(p.p2); }},
    {OBJMSG_SET_SUBMESH_DEPTH_TEST, [](CTwSubMesh&, CTwImplMaterial& m, P p) { m.m_bDepthTest = p.p2 != 0; }},
};

}

struct CTwObject::Messages
{
    static const TwMessageTable<CTwObject&, P> TABLE;
};

const TwMessageTable<CTwObject&, P> CTwObject::Messages::TABLE = {
    {OBJMSG_REBUILD_VERTEX_DECLARATIONS, [](CTwObject& o, P) { o.RebuildVertexDeclarations(); }},
    {OBJMSG_SET_SHADOW_TYPE,
     [](CTwObject& o, P p) {
         o.m_nShadowType = p.Int(p.p1);
         if (o.m_nShadowType == 2 && o.m_pMesh)
             BuildShadowVolumes(*o.m_pMesh);
     }},
    {OBJMSG_SET_BOX_CULL, [](CTwObject& o, P p) { o.m_bBoxCull = p.p1 != 0; }},
    {OBJMSG_GET_SKIN_INDEX, [](CTwObject& o, P) { return o.m_nSkinIndex; }},
    {OBJMSG_GET_MATRIX_BUFFER, [](CTwObject& o, P) { return &o.m_Matrix; }},
    {OBJMSG_SET_ALPHA_BLEND, [](CTwObject& o, P p) { PostCommand(o, KERNEL_CMD_PROPAGATE_FLAG, p.p1 != 0); }},
    {OBJMSG_SET_ALPHA, [](CTwObject& o, P p) { PostCommand(o, KERNEL_CMD_SET_ALPHA, 0, *p.Ptr<const float>(p.p1)); }},
    {OBJMSG_MARK_ALPHA_RESET, [](CTwObject& o, P) { PostCommand(o, KERNEL_CMD_PROPAGATE_MARK); }},
    {OBJMSG_SHOW_BOX,
     [](CTwObject& o, P p) {
         o.m_bShowBox = p.p1 != 0;
         o.m_nBoxColor = p.p2 ? DWORD(p.p2) : 0xFFFFFFFF;
     }},
    {OBJMSG_SHOW_GRID, [](CTwObject& o, P p) { o.m_bShowGrid = p.p1 != 0; }},
    {OBJMSG_SET_SUBMESH_MATERIAL, [](CTwObject& o, P p) { return o.SetSubMeshMaterial(p.Int(p.p1), p.Int(p.p2)); }},
    {OBJMSG_GET_MESH, [](CTwObject& o, P) { return o.m_pMesh; }},
    {OBJMSG_SET_RENDER_CALLBACK,
     [](CTwObject& o, P p) {
         o.m_pfnRenderCallback = reinterpret_cast<TwObjectRenderCallback>(p.p1);
         o.m_pCallbackData = p.Ptr<void>(p.p2);
     }},
    {OBJMSG_LINK_OBJECT, [](CTwObject& o, P p) { o.LinkObject(p.Int(p.p1), p.Int(p.p2)); }},
    {OBJMSG_UNLINK_OBJECT, [](CTwObject& o, P p) { return o.UnlinkObject(p.Int(p.p1), p.Ptr<const D3DXVECTOR3>(p.p2)); }},
    {OBJMSG_SET_RESERVED_FLAG, [](CTwObject& o, P p) { o.m_bReserved = p.p1 != 0; }},
    {OBJMSG_SET_CLIPPING_TYPE, [](CTwObject& o, P p) { o.m_nClippingType = p.Int(p.p1); }},
    {OBJMSG_SET_LOD_FOLLOWS_MESH, [](CTwObject& o, P p) { o.m_bLODFollowsMesh = p.p1 != 0; }},
};

intptr_t CTwObject::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3)
{
    const P p{p1, p2, p3};
    if (const auto answer = Messages::TABLE.Find(nMsg))
        return answer(*this, p);
    if (const auto answer = m_pMesh ? MESH_MESSAGES.Find(nMsg) : nullptr)
        return answer(*m_pMesh, p);
    const auto answer = SUB_MESH_MESSAGES.Find(nMsg);
    if (!answer)
        return 0;
    CTwImplMaterial* pMaterial = GetSubMeshMaterial(int(p1));
    if (!TwAssert(pMaterial, "dwParam1>=0 && int(dwParam1)<m_pMesh->GetSubMeshCount() && \"인덱스 범위 벗어납니다\""))
        return 0;
    return answer(*m_pMesh->GetSubMesh(int(p1)), *pMaterial, p);
}
