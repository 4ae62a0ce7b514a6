#include "twfxmeshdata.h"

#include "twdatastream.h"

bool TwFXMeshData::Load(CTwDataStream* pStream, float fVersion)
{
    const auto read = [&](int& nValue) { return pStream->Read(&nValue, 4, 4) == 4; };
    if (!read(nReserved))
        return false;
    if (fVersion >= 1.5f && !(read(nFacingMode) && read(nFacingAxis) && read(nBlendOp) && read(nSrcBlend) && read(nDestBlend)))
        return false;
    if (fVersion >= 1.6f && !read(nDepth))
        return false;
    if (fVersion >= 1.5f)
        for (CTwFXTable& table : AxisScale)
            if (!table.Load(pStream))
                return false;

    const int nCustomCount = fVersion >= 1.8f ? 4 : fVersion >= 1.7f ? 3 : 0;
    for (int i = 0; i < nCustomCount; ++i) {
        TwFXCustomParameter& custom = Custom[i];
        if (!read(custom.nTarget))
            return false;
        if (custom.nTarget != -1 && !(read(custom.nKind) && custom.Table.Load(pStream)))
            return false;
    }
    return true;
}
