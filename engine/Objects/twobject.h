#pragma once
#include <cstdint>
#include <memory>
#include <vector>
#include "d3dx9math.h"
#include "twbox.h"
#include "twobjectmessages.h"
#include "twpooled.h"

class C3DDevice;
class CTwImplMaterial;
class CTwMaterial;
class CTwMesh;
struct KERNEL_COMMAND;

/// Called after an object's opaque parts.
using TwObjectRenderCallback = void (*)(void* pData, C3DDevice* pDevice, const D3DXMATRIX* pMatrix);

/// Anything in the scene: placed by a matrix, drawn from a mesh with one material record per sub-mesh, and able to carry other
/// objects. Plain objects show static models.
class CTwObject : public CTwPooled
{
public:
    enum
    {
        TW_STATIC_OBJECT,
        TW_ANIMATION_OBJECT,
        TW_SKYBOX_OBJECT,
        TW_CAMERA_OBJECT,
        TW_LIGHT_OBJECT,
        TW_FX_OBJECT,
        TW_CLOTH_OBJECT
    };

    CTwObject();
    virtual ~CTwObject();
    CTwObject(const CTwObject&) = delete;
    CTwObject& operator=(const CTwObject&) = delete;

    virtual void RebuildVertexDeclarations();

    // Links are changed by kernel commands, at the next ProcessPreCommands.
    virtual void LinkObject(int nLinkIndex, int nObjectID);
    /// The child's matrix, or null when it is not linked. A ragdoll takes the velocity with it; null: none.
    virtual const D3DXMATRIX* UnlinkObject(int nObjectID, const D3DXVECTOR3* pVelocity);
    virtual void SetShow(bool bShow) { m_bShow = bShow; }
    virtual void ProcessLinkCommand(const KERNEL_COMMAND* pCmd);
    virtual void ProcessUnlinkCommand(const KERNEL_COMMAND* pCmd);

    virtual void OnCulled() {}
    /// Places what the object carries. The kernel calls it once a frame, before physics, for objects on its process list.
    virtual void ApplyLinkMatrices();
    virtual void UnlinkRagdoll(const D3DXVECTOR3* /*pVelocity*/) {}
    virtual void OnRendered() {}
    virtual void OnRenderedLate() {}
    virtual void ClearBoneOverrides() {}
    /// Called before deletion, while the object is still in the pool.
    virtual void Release() {}

    virtual void SetObjectMatrix(const D3DXMATRIX* pMatrix) { m_Matrix = *pMatrix; }
    virtual const D3DXMATRIX* GetObjectMatrix() { return &m_Matrix; }
    virtual void SetBoneMatrix(const D3DXMATRIX* /*pMatrix*/, int /*nSaveIndex*/) {}
    /// The matrix of a bone in this frame; null: the object has no bones.
    virtual const D3DXMATRIX* GetBoneMatrix(int /*nIndex*/) { return nullptr; }
    virtual void ClearRenderBoneMatrices() {}
    virtual void ClearLogicBoneMatrices() {}
    virtual bool HasBoneMatrices() { return true; }

    /// Takes the mesh, which stays its owner's, and returns its sub-mesh count.
    virtual int InitMaterials(CTwMesh* pMesh);
    virtual bool GetBox(TwOBB* pBox);
    virtual bool GetFootprintBox(TwOBB* pBox);
    virtual float GetBoundingRadius();

    /// Prepares what the object carries for a camera that sees the object; false: the object is not to be drawn.
    virtual bool UpdateLinks(float fDistance);
    virtual void UpdateNoCamera() { UpdateLinks(0); }

    virtual void PreRender(C3DDevice* /*pDevice*/) { UpdateDistanceFade(); }
    virtual void Render(C3DDevice* pDevice);
    virtual void PreRenderAlpha(C3DDevice* /*pDevice*/) { UpdateDistanceFade(); }
    virtual void RenderSubMeshes(C3DDevice* pDevice);   // the alpha pass
    /// Whether the alpha pass draws any of it or of what it carries. Render comes before.
    bool HasAlphaParts();
    /// Whether it is drawn before all other translucent objects.
    virtual bool LiesUnderAll() const { return false; }
    virtual void PreRenderShadowMap(C3DDevice* /*pDevice*/) {}
    virtual void RenderShadowMap(C3DDevice* pDevice);
    virtual void PreRenderShadowVolume(C3DDevice* /*pDevice*/) {}
    virtual void RenderShadowVolume(C3DDevice* pDevice);
    virtual void PostRender(C3DDevice* /*pDevice*/) {}

    virtual intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3);

    // These reach the linked objects too.
    virtual void SetAlphaBlend(bool bOn);
    virtual void MarkAlphaReset();   // at the end of the frame
    virtual void SetAlpha(float fAlpha);

    virtual bool IsRagdollLinked() { return false; }
    virtual void SetRagdollLinkMatrix(bool /*bFollow*/, const D3DXMATRIX* /*pMatrix*/) {}

    int GetKernelPoolIndex() const { return m_nKernelPoolIndex; }
    void SetKernelPoolIndex(int nIndex) { m_nKernelPoolIndex = nIndex; }
    int GetObjectType() const { return m_nObjectType; }
    void SetObjectType(int nType) { m_nObjectType = nType; }
    bool IsShow() const { return m_bShow; }
    bool IsEnable() const { return m_bEnable; }
    void SetEnable(bool bEnable) { m_bEnable = bEnable; }
    bool IsBoundingBoxValid() const { return m_bBoxCull; }                // culled by its box
    bool IsAlwaysVisible() const { return m_pCallbackData != nullptr; }   // when it has no box
    CTwMesh* GetMesh() const { return m_pMesh; }
    int GetParent() const { return m_nParent; }   // -1: none
    void SetParent(int nObject) { m_nParent = nObject; }
    int GetShadowType() const { return m_nShadowType; }
    void SetShadowType(int nType) { m_nShadowType = nType; }
    /// From the camera that is drawn next; linked objects have the same.
    void SetCameraDistance(float fDistance);
    float GetCameraDistance() const { return m_fCameraDistance; }
    void SetBoxCenter(const D3DXVECTOR3& center) { m_vBoxCenter = center; }
    int GetSkinIndex() const { return m_nSkinIndex; }
    /// Holds a reference on the slot.
    void SetSkinIndex(int nSkin);
    /// Returns the sampler count; -1: no such material.
    int SetSubMeshMaterial(int nSubMesh, int nMaterial);
    CTwImplMaterial* GetSubMeshMaterial(int nSubMesh) const;
    /// After the effect in that slot was compiled anew.
    void RefreshMaterial(int nMaterial);
    /// After its mesh was read anew. Parts that the mesh had before keep their materials.
    void RefreshMesh();
    void SetBothMatrices(const D3DXMATRIX* pMatrix) { m_Matrix = *pMatrix; }
    void UpdateDistanceFade();
    void ResetAlpha();
    void PrefetchParts() const;   // materials and linked objects

    // The kernel's: the last frames in which the object was submitted and in which a camera or reflection saw it.
    DWORD m_nListedFrame = 0;
    DWORD m_nPlacedFrame = 0;

protected:
    struct Messages;
    struct Link
    {
        int nLinkIndex;   // link dummy; of an animated object a bone
        int nObject;
    };

    /// Null when the object is gone or has another parent by now.
    CTwObject* GetChild(int nObject) const;
    CTwObject* GetLinkedObject(int nObject) const;   // also one whose link waits for the next frame
    void DropLostLinks();                            // those without a child
    /// Visits the children with their link index.
    template <class Visit>
    void ForEachLink(Visit visit)
    {
        bool bLost = false;
        for (size_t i = 0; i < m_Links.size(); ++i)
            if (CTwObject* pChild = GetChild(m_Links[i].nObject))
                visit(*pChild, m_Links[i].nLinkIndex);
            else
                bLost = true;
        if (bLost)
            DropLostLinks();
    }
    void PostLink(CTwObject& child, int nLinkIndex);
    const D3DXMATRIX* PostUnlink(int nObject, const D3DXVECTOR3* pVelocity);
    bool HasModel() const { return m_pMesh && m_pMaterials; }
    bool IsFaded() const { return m_bAlphaBlend || m_fDistanceFade < 1; }
    /// Other objects with the same mesh may have their bones in another order.
    virtual void BindBones() {}
    /// Readies the mesh for this object, and returns the level of detail to draw.
    int PrepareMesh();
    void ReleaseVertexDeclarations(CTwImplMaterial& material);
    CTwMaterial* BeginDraw(C3DDevice* pDevice, int nSubMesh, int nLOD);
    void EndDraw(C3DDevice* pDevice, int nSubMesh, CTwMaterial* pEffect);
    void RenderDepth(C3DDevice* pDevice, int nLOD);
    void RenderBox(C3DDevice* pDevice);
    void RenderGrid(C3DDevice* pDevice);

    int m_nSkinIndex = -1;
    int m_nKernelPoolIndex = -1;
    int m_nObjectType = TW_STATIC_OBJECT;
    D3DXMATRIX m_Matrix{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
    CTwMesh* m_pMesh = nullptr;
    std::unique_ptr<CTwImplMaterial[]> m_pMaterials;   // one per sub-mesh
    int m_nMaterialCount = 0;
    bool m_bShow = false;
    bool m_bShowBox = false;
    bool m_bShowGrid = false;
    bool m_bEnable = true;
    bool m_bBoxCull = true;
    bool m_bReserved = false;
    bool m_bInstancing = true;
    bool m_bLODFollowsMesh = true;
    bool m_bAlphaBlend = false;
    bool m_bAlphaReset = false;
    float m_fAlpha = 1;
    float m_fDistanceFade = 1;   // alpha in the active camera's picture
    DWORD m_nBoxColor = 0xFFFFFFFF;
    D3DXVECTOR3 m_vBoxCenter{0, 0, 0};
    int m_nClippingType = -1;
    float m_fCameraDistance = 0;
    int m_nShadowType = 0;
    TwObjectRenderCallback m_pfnRenderCallback = nullptr;
    void* m_pCallbackData = nullptr;
    std::vector<Link> m_Links;
    int m_nParent = -1;
};

/// The object as one of the kinds below `CTwObject`; null when it is of another, or none.
template <class Kind>
Kind* ToKind(CTwObject* pObject)
{
    return pObject && Kind::IsKind(pObject->GetObjectType()) ? static_cast<Kind*>(pObject) : nullptr;
}
