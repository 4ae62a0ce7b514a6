#include "twfxmeshelement.h"

#include "twcamera.h"
#include "twcross.h"
#include "twdatastream.h"
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twmaterial.h"
#include "twobjectmessages.h"

#include <algorithm>

static CTwKernel& Kernel() { return *CTwKernel::GetInstance(); }

CTwFXMeshElement::CTwFXMeshElement(const CTwFXMeshElement* pTemplate)
    : CTwFXElement(FX_ELEMENT_MESH, pTemplate), m_pData(pTemplate ? pTemplate->m_pData : std::make_shared<TwFXMeshData>())
{
    if (pTemplate && m_nLoadIndex != -1)
        Kernel().GetSkin(m_nLoadIndex);
}

CTwFXMeshElement::~CTwFXMeshElement() { ReleaseSkin(); }

void CTwFXMeshElement::ReleaseSkin()
{
    if (m_nLoadIndex != -1)
        Kernel().ReleaseSkin(m_nLoadIndex);
    m_nLoadIndex = -1;
}

int CTwFXMeshElement::Load(CTwDataStream* pStream)
{
    if (!CTwFXElement::Load(pStream) || !m_pData->Load(pStream, g_fFXFileVersion))
        return 0;
    ReleaseSkin();
    m_nLoadIndex = Kernel().ShareSkin(m_Name.c_str());
    if (m_nLoadIndex == -1)
        TwDebugPrint("%s load fail in FX\n", m_Name.c_str());
    return m_nLoadIndex != -1;
}

int CTwFXMeshElement::CreateInstance()
{
    m_nObject = Kernel().CreateStaticObjectFromSkin(m_nLoadIndex);
    if (m_nObject == -1)
        return 0;
    m_nSubMeshCount = int(Kernel().SendObjectMessage(m_nObject, OBJMSG_GET_SUBMESH_COUNT));
    for (int i = 0; i < m_nSubMeshCount; ++i) {
        m_nAmbientIndex = int(Kernel().SendObjectMessage(m_nObject, OBJMSG_FIND_EDITABLE_PARAMETER, i, TW_PARAM_MATERIAL_AMBIENT));
        m_nDiffuseIndex = int(Kernel().SendObjectMessage(m_nObject, OBJMSG_FIND_EDITABLE_PARAMETER, i, TW_PARAM_MATERIAL_DIFFUSE));
        Kernel().SendObjectMessage(m_nObject, OBJMSG_SET_SUBMESH_ALPHA_BLEND, i, 1);
    }
    return 1;
}

void CTwFXMeshElement::DeleteInstance()
{
    if (m_nObject != -1)
        Kernel().DeleteObject(m_nObject);
    m_nObject = -1;
}

void CTwFXMeshElement::Process(DWORD nFrame, float)
{
    if (!m_bVisible || m_nObject == -1 || !IsActiveAt(nFrame))
        return;
    const D3DXVECTOR3 position = EvaluatePosition(nFrame);
    const float scale = EvaluateScale(nFrame), time = GetNormalizedTime(nFrame);
    D3DXVECTOR3 scaling(scale, scale, scale);
    for (int axis = 0; axis < 3; ++axis)
        if (const float* pFactor = m_pData->AxisScale[axis].Evaluate(time, TwFXLinearFloat))
            scaling[axis] *= *pFactor;
    if (!GetFacingMatrix(position, scaling)) {
        const D3DXQUATERNION rotation = EvaluateRotation(nFrame);
        D3DXMatrixTransformation(&m_World, nullptr, nullptr, &scaling, nullptr, &rotation, &position);
        if (m_pParent)
            m_World *= *m_pParent;
    }
    EvaluateColor(nFrame);
    SetMaterials();
    SetCustomParameters(nFrame);
    Kernel().UpdateObject(m_nObject, &m_World);
}

/// Turns the mesh toward the first camera. False: it does not face it, or there is no camera.
bool CTwFXMeshElement::GetFacingMatrix(const D3DXVECTOR3& vPosition, D3DXVECTOR3 vScale)
{
    const int nMode = m_pData->nFacingMode, nAxis = m_pData->nFacingAxis;
    const int nCamera = nMode != 0 && nAxis != 0 ? Kernel().GetCameraIndex(0) : -1;
    CTwCamera* pCamera = nCamera == -1 ? nullptr : Kernel().GetCamera(nCamera);
    if (!pCamera)
        return false;

    D3DXMATRIX parent, camera;
    D3DXMatrixIdentity(&parent);
    if (m_pParent)
        parent = *m_pParent;
    D3DXMatrixInverse(&camera, nullptr, pCamera->GetViewMatrix());
    D3DXVECTOR3 place, toCamera, axis(nAxis == 1, nAxis == 2, nAxis == 3);
    D3DXVec3TransformCoord(&place, &vPosition, &parent);
    D3DXVec3TransformNormal(&axis, &axis, &parent);
    toCamera = D3DXVECTOR3(camera.m[3]) - place;
    D3DXVec3Normalize(&toCamera, &toCamera);

    D3DXVECTOR3 right, up, front;
    if (D3DXVec3Length(&axis) > 0) {
        D3DXVec3Normalize(&up, &axis);
        Vec3Cross(right, up, toCamera);
        D3DXVec3Normalize(&right, &right);
        Vec3Cross(front, right, up);
    } else {
        front = toCamera;
        Vec3Cross(right, {0, 1, 0}, front);
        D3DXVec3Normalize(&right, &right);
        Vec3Cross(up, front, right);
        D3DXVec3Normalize(&up, &up);
    }
    CTwCross frame;
    frame.m_XVector = D3DXVECTOR4(right, 0);
    frame.m_YVector = D3DXVECTOR4(up, 0);
    frame.m_ZVector = D3DXVECTOR4(front, 0);
    frame.SetPosition(place.x, place.y, place.z);

    constexpr int quarterTurn = 256;
    switch (nMode) {
    case 1:
        frame.RotateYaw(-quarterTurn);
        break;
    case 2:
        frame.RotateYaw(quarterTurn);
        break;
    case 3:
        frame.RotatePitch(-quarterTurn);
        break;
    case 4:
        frame.RotatePitch(quarterTurn);
        break;
    case 6:
        frame.RotateYaw(2 * quarterTurn);
        break;
    default:
        break;
    }

    for (int i = 0; i < 3; ++i) {
        const D3DXVECTOR3 row(parent.m[i]);
        vScale[i] *= D3DXVec3Length(&row);
    }
    D3DXMatrixScaling(&m_World, vScale.x, vScale.y, vScale.z);
    m_World *= frame.GetMatrix();
    return true;
}

void CTwFXMeshElement::SetMaterials()
{
    const intptr_t pColor = reinterpret_cast<intptr_t>(m_Color), pAlpha = reinterpret_cast<intptr_t>(&m_Color[3]);
    const bool bBlend = m_Color[3] < 1;
    for (int i = 0; i < m_nSubMeshCount; ++i) {
        const auto send = [&](int nMessage, intptr_t p2, intptr_t p3 = 0) { Kernel().SendObjectMessage(m_nObject, nMessage, i, p2, p3); };
        if (m_nAmbientIndex != -1)
            send(OBJMSG_SET_EDITABLE_PARAMETER, m_nAmbientIndex, pColor);
        if (m_nDiffuseIndex != -1)
            send(OBJMSG_SET_EDITABLE_PARAMETER, m_nDiffuseIndex, pColor);
        send(OBJMSG_SET_SUBMESH_DEPTH_TEST, m_pData->nDepth);
        send(OBJMSG_SET_SUBMESH_ALPHA_BLEND, bBlend);
        if (!bBlend)
            continue;
        send(OBJMSG_SET_SUBMESH_ALPHA, pAlpha);
        send(OBJMSG_SET_SUBMESH_BLEND_OP, m_pData->nBlendOp);
        send(OBJMSG_SET_SUBMESH_SRC_BLEND, m_pData->nSrcBlend);
        send(OBJMSG_SET_SUBMESH_DEST_BLEND, m_pData->nDestBlend);
    }
}

void CTwFXMeshElement::SetCustomParameters(DWORD nFrame)
{
    const float time = GetNormalizedTime(nFrame), frame = GetRelativeFrame(nFrame);
    for (const TwFXCustomParameter& custom : m_pData->Custom) {
        const int nSubMesh = custom.nTarget >> 16, nParameter = short(custom.nTarget & 0xFFFF);
        if (custom.nTarget == -1 || nSubMesh < 0 || nSubMesh >= m_nSubMeshCount || nParameter < 0)
            continue;
        const struct
        {
            float fTime;
            TwFXInterpolation pInterpolation;
            int nFloats;
        } kinds[] = {{time, TwFXLinearFloat, 1}, {time, TwFXLinearVector, 3}, {frame, nullptr, 1}, {frame, TwFXLinearFloat, 1}};
        float value[4] = {0, 0, 0, 1};
        if (custom.nKind >= 0 && custom.nKind < int(std::size(kinds))) {
            const auto& kind = kinds[custom.nKind];
            if (const float* pValue = custom.Table.Evaluate(kind.fTime, kind.pInterpolation))
                std::copy_n(pValue, kind.nFloats, value);
        }
        Kernel().SendObjectMessage(m_nObject, OBJMSG_SET_EDITABLE_PARAMETER, nSubMesh, nParameter, reinterpret_cast<intptr_t>(value));
    }
}
