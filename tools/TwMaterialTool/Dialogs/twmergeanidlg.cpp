/*
 * Supplies CTwMergeDlg with the texts, the merge function and the bridge's list for animations. In
 * comparison mode, opening the dialog does the whole job: it asks for files, merges them into the
 * scratch file and starts looped playback.
 */
#include "twmergeanidlg.h"
#include "twani.h"
#include "twmtbridge.h"

static constexpr MergeKind ANIMATIONS = {
    IDD_MERGE_ANI,
    ".ta",
    "Tarnwell Ani Files (*.ta)|*.ta;*.ta|",
    "Tarnwell Ani Files (*.ta)|*.ta||",
    "_youcandeleteit_materialtoolgarbagefile.ta",
    "에니메이션 합치기에 문제가 생겼습니다. 에니메이션이 도합 256개를 넘었던가 0개, 혹은 각 에니메이션의 본 갯수가 맞지 않은 경우입니다.",
    [](const char** szFiles, int nCount, const char* szOut) { return CTwAni::MergeFiles(szFiles, nCount, szOut); },
};

CTwMergeAniDlg::CTwMergeAniDlg(bool bCompare, CWnd* pParent)
    : CTwMergeDlg(ANIMATIONS, CTwMTBridge::GetInstance()->GetAniMergeList(), pParent), m_bCompare(bCompare)
{}

bool CTwMergeAniDlg::OnInitDialog()
{
    CTwMergeDlg::OnInitDialog();
    SetWindowText(m_bCompare ? "모델 애니메이션 합치기 (비교 용도)" : "모델 애니메이션 합치기");
    if (!m_bCompare)
        return true;
    CTwMTBridge& bridge = *CTwMTBridge::GetInstance();
    // A copy, since OnClear empties the bridge's own list. If the user picks no file, the count
    // stays 0 and the copy is put back.
    const CTwMergeList before = bridge.GetAniMergeList();
    OnClear();
    OnAdd();
    if (bridge.GetAniMergeList().GetCount() == 0) {
        bridge.GetAniMergeList() = before;
        OnCancel();
        return true;
    }
    // Also closes the dialog, as OnMerge ends with CDialog::OnOK.
    OnMerge();
    if (!bridge.IsPlaying())
        bridge.TogglePlay();
    if (!bridge.IsLooping())
        bridge.ToggleLoop();
    return true;
}
