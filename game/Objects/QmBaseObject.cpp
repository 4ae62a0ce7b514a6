/*
 * Runs the passes that drive the game's objects, all through one list of registered objects. An
 * update calls ProcessAll and then PostProcessAll, which deletes what is marked, writes the new
 * world matrices and swaps the two buffers. RenderAll then hands the other copy to the engine, so
 * drawing doesn't read what the next update writes. The rest turns stick input into a direction on
 * the ground and finds which file of a skin fails to load.
 */
#include "QmBaseObject.h"

#include "QmInput.h"
#include "QmWorld.h"
#include "3ddevice.h"
#include "twfilestream.h"
#include "twkernel.h"
#include "twskinfile.h"

#include <utility>

int g_nLogicBuffer = 0, g_nRenderBuffer = 0;

CSmartPtrList CQmBaseObject::s_ObjectMng(10);

namespace {

template <class Visit>
void ForEachEnabled(Visit visit)
{
    CQmBaseObject::s_ObjectMng.ForEach<CQmBaseObject>([&](CQmBaseObject& object) {
        if (object.m_bEnable)
            visit(&object);
    });
}

}

CQmBaseObject::CQmBaseObject(const CTwCross* pFrame)
{
    if (pFrame)
        m_Cross = *pFrame;
    D3DXMatrixIdentity(&m_matBase);
    // Both copies get the frame, so that whichever one is drawn first holds a usable matrix. The
    // base matrix is still the identity here and can be left out.
    m_matWorld[0] = m_matWorld[1] = m_Cross.GetMatrix();
}

CQmBaseObject::~CQmBaseObject()
{
    Kernel().DeleteObject(m_nObjectIndex);
    s_ObjectMng.Unregister(m_Handle.nHandle);
}

void CQmBaseObject::UpdateMatrix() { m_matWorld[g_nLogicBuffer] = m_matBase * m_Cross.GetMatrix(); }

// Writes the copy that frames read, where UpdateMatrix writes the other one, which is seen only
// after the next swap.
void CQmBaseObject::ShowWhileStill() { m_matWorld[g_nRenderBuffer] = m_matBase * m_Cross.GetMatrix(); }

void CQmBaseObject::Render()
{
    if (m_nObjectIndex != -1)
        Kernel().UpdateObject(m_nObjectIndex, &m_matWorld[g_nRenderBuffer]);
}

intptr_t CQmBaseObject::ProcessMessage(int nMsg, intptr_t p1, intptr_t, intptr_t)
{
    constexpr float fStep = 10;
    if (nMsg != INPUT_STICK_LEFT)
        return 0;
    MoveByDirection(reinterpret_cast<const int*>(p1), 0);
    m_Cross.m_Position += m_Cross.m_ZVector * fStep;
    return 1;
}

bool CQmBaseObject::GetStickDirection(const int* pStick, int nCamera, D3DXVECTOR3* pDirection)
{
    D3DXVECTOR3 stick(float(pStick[0]), 0, float(pStick[1]));
    if (D3DXVec3LengthSq(&stick) == 0)
        return false;
    D3DXVec3Normalize(&stick, &stick);
    const CTwCross* pView = CQmWorld::GetInstance()->GetPlayerView(nCamera);
    if (!pView) {
        *pDirection = {0, 0, 1};
        return true;
    }
    D3DXVECTOR3 front(pView->m_ZVector.x, 0, pView->m_ZVector.z);
    D3DXVec3Normalize(&front, &front);
    // The front turned by a quarter on the ground: a front of (0, 0, 1) gives a right of (1, 0,
    // 0).
    const D3DXVECTOR3 right(front.z, 0, -front.x);
    *pDirection = right * stick.x + front * stick.z;
    return true;
}

void CQmBaseObject::MoveByDirection(const int* pStick, int nCamera)
{
    D3DXVECTOR3 front;
    if (!GetStickDirection(pStick, nCamera, &front))
        return;
    m_Cross.m_ZVector = {front.x, front.y, front.z, 0};
    // The other two axes still belong to the old direction and must be brought into line with the
    // new one.
    m_Cross.Orthonormalize();
}

bool CQmBaseObject::CreateEngineObject(int nSkin, bool bSkyBox)
{
    CTwKernel& kernel = Kernel();
    m_nObjectIndex = bSkyBox ? kernel.CreateSkyBoxObjectFromSkin(nSkin) : kernel.CreateStaticObjectFromSkin(nSkin);
    return m_nObjectIndex >= 0;
}

void CQmBaseObject::ProcessAll()
{
    ForEachEnabled([](CQmBaseObject* pObject) { pObject->Process(); });
}

void CQmBaseObject::PostProcessAll()
{
    ForEachEnabled([](CQmBaseObject* pObject) {
        if (pObject->m_bDelete) {
            // A marked object is gone after this, so it must not reach the calls below.
            delete pObject;
            return;
        }
        pObject->PostProcess();
        pObject->UpdateMatrix();
    });
    // From 0 and 0, as ResetBuffers leaves them, the first swap gives render 0 and logic 1, the
    // second render 1 and logic 0.
    g_nRenderBuffer = std::exchange(g_nLogicBuffer, 1 - g_nLogicBuffer);
}

void CQmBaseObject::RenderAll()
{
    ForEachEnabled([](CQmBaseObject* pObject) { pObject->Render(); });
}

void CQmBaseObject::DebugRenderAll()
{
    ForEachEnabled([](CQmBaseObject* pObject) { pObject->DebugRender(); });
}

void CQmBaseObject::ReleaseAll()
{
    s_ObjectMng.ForEach<CQmBaseObject>([](CQmBaseObject& object) { delete &object; });
}

void CQmBaseObject::ResetBuffers() { g_nLogicBuffer = g_nRenderBuffer = 0; }

std::string FindBrokenFile(const std::string& skin)
{
    CTwFileStream stream(Kernel().GetFullName(skin.c_str()));
    TwSkinFile file;
    if (!stream.IsValid() || !file.Read(&stream))
        return skin;
    // The mesh lies in the skin's folder. Without a backslash, rfind gives npos, which plus 1 is
    // 0, and the folder is empty.
    const std::string mesh = skin.substr(0, skin.rfind('\\') + 1) + file.MeshFile;
    const int nMesh = Kernel().LoadMesh(-1, mesh.c_str());
    Kernel().DeleteMesh(nMesh);
    if (nMesh == -1)
        return mesh;
    const std::string materials = Kernel().GetDataPath();
    for (const TwSkinFileSubMesh& subMesh : file.SubMeshes) {
        const std::string effect = materials + subMesh.EffectFile;
        const int nMaterial = Kernel().LoadMaterial(effect.c_str(), false);
        Kernel().ReleaseMaterial(nMaterial);
        if (nMaterial == -1)
            return "Material\\" + Kernel().GetDevice()->GetBrokenEffectFile(effect.c_str()).substr(materials.size());
    }
    return skin;
}
