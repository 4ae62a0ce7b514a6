/*
 * Holds one texture reference for each picture shown and gives it back when the picture changes or
 * the control goes. LoadImage gets the texture from a file and resets the display settings, while
 * SetImageInfo shares a texture that is already loaded and takes the settings from the caller.
 * CreateFromClass starts from a class item and loads a file in image mode 3 only.
 */
#include "TwUiImageCtrl.h"

#include "TwUiLoader.h"
#include "TwUiPicture.h"
#include "TwUiSystem.h"
#include "twkernel.h"
#include "wintext.h"

#include <utility>

namespace {

constexpr int IMAGE_MODE_FILE = 3;

void ReleaseSlot(int nTexture)
{
    // A control may outlive the kernel at shutdown, and then there is nothing left to give the
    // texture back to.
    if (nTexture != -1 && CTwKernel::HasInstance())
        Kernel().ReleaseTexture(nTexture);
}

}

TwUiImageCtrl::TwUiImageCtrl(int hClass, int x, int y, TwUiWindow* pParent)
{
    Create(TwUiTYPE_IMAGECTRL, hClass, x, y, 100, 100, TwUiSTYLE_VISIBLE | TwUiSTYLE_MOVABLE | TwUiSTYLE_DISABLED, pParent);
}

TwUiImageCtrl::~TwUiImageCtrl() { ReleaseSlot(m_nTexture); }

bool TwUiImageCtrl::CreateFromClass(int hClass, int x, int y, TwUiWindow* pParent)
{
    const TwUiClassItem& item = *TwUiSystem::GetInstance()->pLoader->GetClass(hClass);
    m_bLocal = item.bLocal != 0;
    // LoadImage records the path itself when it succeeds, so the name is copied here for the other
    // modes and for a failed load. The fields below must be set afterwards, since LoadImage resets
    // them.
    if (!item.FileName.empty() && (item.nImageMode != IMAGE_MODE_FILE || LoadImage(item.FileName.c_str(), m_bLocal) == -1))
        CopyText(m_szFileName, sizeof m_szFileName, MakeDataPath(item.FileName.c_str(), m_bLocal).c_str());
    m_bRealSize = item.bRealSize != 0;
    m_bReverse = item.bReverse != 0;
    m_rcUV = {item.rcUV[0], item.rcUV[1], item.rcUV[2], item.rcUV[3]};
    m_nRotate = item.nRotate;
    return Create(item.nType, hClass, x, y, item.nWidth, item.nHeight, item.dwAttribute, pParent);
}

intptr_t TwUiImageCtrl::ProcessMessage(const TwUiMessage* pMessage)
{
    if (pMessage->nMsg == TwUiMSG_LBUTTONDOWN)
        TwUiSystem::s_pPressedWnd = this;
    return TwUiWindow::ProcessMessage(pMessage);
}

int TwUiImageCtrl::LoadImage(const char* szPath, bool bLocal)
{
    if (!szPath)
        return -1;
    std::string path = MakeDataPath(szPath, bLocal);
    int nTexture = TwUiLoadPicture(path.c_str());
    if (nTexture == -1 && bLocal) {   // rather another language's than none
        path = MakeDataPath(szPath, false);
        nTexture = TwUiLoadPicture(path.c_str());
    }
    if (nTexture == -1)
        return -1;
    // The old texture is released only once the new one is loaded, so a failed load leaves the old
    // picture in place.
    ReleaseSlot(std::exchange(m_nTexture, nTexture));
    const TwTextureInfo size = Kernel().GetTextureInfo(nTexture);
    m_bLocal = bLocal;
    CopyText(m_szFileName, sizeof m_szFileName, path.c_str());
    // Starts with the whole texture: one of 64 by 32 gives {0, 0, 64, 32}.
    m_rcUV = {0, 0, size.nWidth, size.nHeight};
    m_bRealSize = m_bReverse = false;
    m_nRotate = 0;
    return nTexture;
}

bool TwUiImageCtrl::SetImageInfo(const TwUiImageInfo& info)
{
    // The new reference is taken before the old one is released. If both are the same texture with
    // a count of 1, it goes to 2 and back to 1 rather than through 0.
    if (info.nTexture != -1)
        Kernel().AddTextureRef(info.nTexture);
    ReleaseSlot(std::exchange(m_nTexture, info.nTexture));
    m_bLocal = info.bLocal;
    m_rcUV = {info.left, info.top, info.right, info.bottom};
    m_bRealSize = info.bRealSize;
    m_bReverse = info.bReverse;
    m_nRotate = info.nRotate;
    CopyText(m_szFileName, sizeof m_szFileName, info.szFileName);
    return true;
}
