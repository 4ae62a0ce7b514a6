#pragma once
#include "twobject.h"

/// A model around the camera, behind everything else. There is one at a time.
class CTwSkyBoxObject : public CTwObject
{
public:
    CTwSkyBoxObject();
    ~CTwSkyBoxObject() override;

    void PreRender(C3DDevice* pDevice) override;
    void PostRender(C3DDevice* pDevice) override;

    /// The current sky box; -1: none.
    static int GetCurrentIndex() { return ms_nCurrentIndex; }
    static void SetCurrentIndex(int nObject) { ms_nCurrentIndex = nObject; }

private:
    float m_fSavedNear = 1;
    float m_fSavedFar = 6000;

    static int ms_nCurrentIndex;
};
