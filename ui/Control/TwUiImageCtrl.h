#pragma once

#include "TwUiWindow.h"

struct TwUiImageInfo
{
    int nTexture = -1;
    bool bLocal = false;                            // the file is one for each language
    int left = 0, top = 0, right = 0, bottom = 0;   // texels
    bool bRealSize = false, bReverse = false;
    int nRotate = 0;
    char szFileName[256] = "";
};

/// Shows a picture: of a file in image mode 3, else as any window.
class TwUiImageCtrl : public TwUiWindow
{
public:
    TwUiImageCtrl() = default;
    TwUiImageCtrl(int hClass, int x, int y, TwUiWindow* pParent);
    ~TwUiImageCtrl() override;

    bool CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent);
    intptr_t ProcessMessage(const TwUiMessage* pMessage) override;

    int LoadImage(const char* szPath, bool bLocal);   // texture slot; -1: failed, nothing changed
    /// Takes a reference of its own on the texture.
    bool SetImageInfo(const TwUiImageInfo& info);

    int m_nTexture = -1;
    bool m_bLocal = false;
    RECT m_rcUV{};   // texels
    bool m_bRealSize = false, m_bReverse = false;
    int m_nRotate = 0;
    char m_szFileName[256] = "";   // seen from the data folder, or a bare name in "Interface"
};
