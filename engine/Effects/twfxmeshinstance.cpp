#include "twfxmeshinstance.h"

#include "twcamera.h"
#include "twcross.h"
#include "twkernel.h"
#include "twmaterial.h"
#include "twobjectmessages.h"

#include <algorithm>

namespace {

/// Turns the mesh toward the first camera. False: it does not face it, or there is no camera.
bool GetFacingMatrix(const TwFXMeshData& data, const CTwFXMeshInstance::Moment& moment, D3DXVECTOR3 scale, D3DXMATRIX& out)
{
    const int nMode = data.nFacingMode, nAxis = data.nFacingAxis;
    const int nCamera = nMode != 0 && nAxis != 0 ? Kernel().GetCameraIndex(0) : -1;
    CTwCamera* pCamera = nCamera == -1 ? nullptr : Kernel().GetCamera(nCamera);
    if (!pCamera)
        return false;

    D3DXMATRIX parent;
    D3DXMatrixIdentity(&parent);
    if (moment.pParent)
        parent = *moment.pParent;
    D3DXVECTOR3 place, toCamera, axis(nAxis == 1, nAxis == 2, nAxis == 3);
    D3DXVec3TransformCoord(&place, &moment.vPosition, &parent);
    D3DXVec3TransformNormal(&axis, &axis, &parent);
    toCamera = D3DXVECTOR3(pCamera->GetObjectMatrix()->m[3]) - place;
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

    constexpr int nQuarterTurn = 256;
    switch (nMode) {
    case 1:
        frame.RotateYaw(-nQuarterTurn);
        break;
    case 2:
        frame.RotateYaw(nQuarterTurn);
        break;
    case 3:
        frame.RotatePitch(-nQuarterTurn);
        break;
    case 4:
        frame.RotatePitch(nQuarterTurn);
        break;
    case 6:
        frame.RotateYaw(2 * nQuarterTurn);
        break;
    default:
        break;
    }

    for (int i = 0; i < 3; ++i) {
        const D3DXVECTOR3 row(parent.m[i]);
        scale[i] *= D3DXVec3Length(&row);
    }
    D3DXMatrixScaling(&out, scale.x, scale.y, scale.z);
    out *= frame.GetMatrix();
    return true;
}

}

bool CTwFXMeshInstance::Create(int nSkin)
{
    m_nObject = Kernel().CreateStaticObjectFromSkin(nSkin);
    if (m_nObject == -1)
        return false;
    m_nSubMeshCount = int(Kernel().SendObjectMessage(m_nObject, OBJMSG_GET_SUBMESH_COUNT));
    for (int i = 0; i < m_nSubMeshCount; ++i) {
        m_nAmbientIndex = int(Kernel().SendObjectMessage(m_nObject, OBJMSG_FIND_EDITABLE_PARAMETER, i, TW_PARAM_MATERIAL_AMBIENT));
        m_nDiffuseIndex = int(Kernel().SendObjectMessage(m_nObject, OBJMSG_FIND_EDITABLE_PARAMETER, i, TW_PARAM_MATERIAL_DIFFUSE));
        Kernel().SendObjectMessage(m_nObject, OBJMSG_SET_SUBMESH_ALPHA_BLEND, i, 1);
    }
    return true;
}

void CTwFXMeshInstance::Delete()
{
    if (m_nObject != -1)
        Kernel().DeleteObject(m_nObject);
    m_nObject = -1;
    m_nSubMeshCount = 0;
}

D3DXMATRIX CTwFXMeshInstance::Update(const TwFXMeshData& data, const Moment& moment)
{
    D3DXVECTOR3 scaling(moment.fScale, moment.fScale, moment.fScale);
    for (int nAxis = 0; nAxis < 3; ++nAxis)
        if (const float* pFactor = data.AxisScale[nAxis].Evaluate(moment.fTime, TwFXLinearFloat))
            scaling[nAxis] *= *pFactor;
    D3DXMATRIX world;
    if (!GetFacingMatrix(data, moment, scaling, world)) {
        D3DXMatrixTransformation(&world, nullptr, nullptr, &scaling, nullptr, &moment.qRotation, &moment.vPosition);
        if (moment.pParent)
            world *= *moment.pParent;
    }
    SetMaterials(data, moment.pColor);
    SetCustomParameters(data, moment);
    Kernel().UpdateObject(m_nObject, &world);
    return world;
}

void CTwFXMeshInstance::SetMaterials(const TwFXMeshData& data, const float* pRGBA)
{
    const intptr_t pColor = reinterpret_cast<intptr_t>(pRGBA), pAlpha = reinterpret_cast<intptr_t>(&pRGBA[3]);
    // Without depth, the ground would cover what is drawn before it.
    const bool bOpaque = pRGBA[3] >= 1, bBlend = !bOpaque || !data.nDepth;
    for (int i = 0; i < m_nSubMeshCount; ++i) {
        const auto send = [&](int nMessage, intptr_t p2, intptr_t p3 = 0) { Kernel().SendObjectMessage(m_nObject, nMessage, i, p2, p3); };
        if (m_nAmbientIndex != -1)
            send(OBJMSG_SET_EDITABLE_PARAMETER, m_nAmbientIndex, pColor);
        if (m_nDiffuseIndex != -1)
            send(OBJMSG_SET_EDITABLE_PARAMETER, m_nDiffuseIndex, pColor);
        send(OBJMSG_SET_SUBMESH_DEPTH_TEST, data.nDepth);
        send(OBJMSG_SET_SUBMESH_ALPHA_BLEND, bBlend);
        if (!bBlend)
            continue;
        send(OBJMSG_SET_SUBMESH_ALPHA, pAlpha);
        send(OBJMSG_SET_SUBMESH_BLEND_OP, bOpaque ? D3DBLENDOP_ADD : data.nBlendOp);
        send(OBJMSG_SET_SUBMESH_SRC_BLEND, bOpaque ? D3DBLEND_SRCALPHA : data.nSrcBlend);
        send(OBJMSG_SET_SUBMESH_DEST_BLEND, bOpaque ? D3DBLEND_INVSRCALPHA : data.nDestBlend);
    }
}

void CTwFXMeshInstance::SetCustomParameters(const TwFXMeshData& data, const Moment& moment)
{
    const float fTime = moment.fTime, fFrame = moment.fFrame;
    for (const TwFXCustomParameter& custom : data.Custom) {
        const int nSubMesh = custom.nTarget >> 16, nParameter = short(custom.nTarget & 0xFFFF);
        if (custom.nTarget == -1 || nSubMesh < 0 || nSubMesh >= m_nSubMeshCount || nParameter < 0)
            continue;
        const struct
        {
            float fTime;
            TwFXInterpolation pInterpolation;
            int nFloats;
        } kinds[] = {{fTime, TwFXLinearFloat, 1}, {fTime, TwFXLinearVector, 3}, {fFrame, nullptr, 1}, {fFrame, TwFXLinearFloat, 1}};
        float value[4] = {0, 0, 0, 1};
        if (custom.nKind >= 0 && custom.nKind < int(std::size(kinds))) {
            const auto& kind = kinds[custom.nKind];
            if (const float* pValue = custom.Table.Evaluate(kind.fTime, kind.pInterpolation))
                std::copy_n(pValue, kind.nFloats, value);
        }
        Kernel().SendObjectMessage(m_nObject, OBJMSG_SET_EDITABLE_PARAMETER, nSubMesh, nParameter, reinterpret_cast<intptr_t>(value));
    }
}
