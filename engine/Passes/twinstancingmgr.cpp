#include "twinstancingmgr.h"
#include "3ddevice.h"
#include "twkernel.h"

CTwInstancingMgr::CTwInstancingMgr()
{
    D3DCAPS9 caps{};
    CTwKernel::GetInstance()->GetDevice()->GetD3DDevice()->GetDeviceCaps(&caps);
    m_bSupported = caps.VertexShaderVersion >= D3DVS_VERSION(3, 0);
}
