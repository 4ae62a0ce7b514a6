/*
 * Turns the keys of one bone in an animation file into the keys of an effect table.
 * ImportAnimationKeys asks for the file, loads it and shows the import dialog, whose animation,
 * bone and fit then go to ConvertKeys. Both overloads end in the template Convert, which maps
 * frames to the element's time and gets each value through GetValue: positions pass through,
 * rotations become angles that follow on from the key before. The table is first touched in
 * Convert, after its test for usable keys, so a cancelled or failed import leaves it as it was.
 */
#include "ImportDlg.h"
#include "PaneLink.h"
#include "resource.h"
#include "twani.h"
#include "twdiagnostics.h"
#include "twfxtable.h"
#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdlib>

namespace {

enum : int
{
    IDC_ANIMATION_LENGTH = 1002,
    IDC_KEY_COUNT = 1003,
    IDC_ELEMENT_LENGTH = 1004,
    IDC_ANIMATION = 1005,
    IDC_ANIMATION_COUNT = 1006,
    IDC_FIT_SCALE = 1015,
    IDC_FIT_CUT = 1016,
    IDC_FIT_LENGTHEN = 1017,
    IDC_BONE = 1040,
    IDC_ANIMATION_SPIN = 1041,
};

/// Lets the user choose animation, bone and fit.
class CImportDlg : public CDialog
{
public:
    MESSAGE_MAP;

    CImportDlg(const CTwAni& ani, bool bRotation, int nElementLength, CWnd* pParent)
        : CDialog(IDD_IMPORT, pParent), m_Ani(ani), m_bRotation(bRotation), m_nElementLength(nElementLength)
    {}

    bool OnInitDialog() override;

    const CTwBoneKeyTrack& GetTrack() const { return *m_Ani.GetBone(m_nBone)->GetTrack(m_nAnimation); }
    int m_nAnimation = 0;
    int m_nBone = 0;
    int m_nFit = FIT_SCALE;

private:
    void OnAnimation();
    void OnBone();
    // The button ids follow the order of IMPORT_FIT, so the difference is the fit: 1015 gives 0,
    // FIT_SCALE, and 1016 gives 1, FIT_CUT.
    void OnFit(UINT nID) { m_nFit = int(nID) - IDC_FIT_SCALE; }
    void ShowNumber(int nID, int nNumber) { SetDlgItemText(nID, std::to_string(nNumber).c_str()); }
    void ShowInfo();

    // Only a reference: the animation must outlive the dialog, and so must any track taken from
    // GetTrack.
    const CTwAni& m_Ani;
    bool m_bRotation;
    int m_nElementLength;
    CComboBox m_Bones;
    bool m_bReady = false;
};

const MsgMap& CImportDlg::Map()
{
    static const MsgMap map{CDialog::Map,
                            {Control<&CImportDlg::OnAnimation>(IDC_ANIMATION, EN_CHANGE),
                             Control<&CImportDlg::OnBone>(IDC_BONE, CBN_SELCHANGE), Control<&CImportDlg::OnFit>(IDC_FIT_SCALE, BN_CLICKED),
                             Control<&CImportDlg::OnFit>(IDC_FIT_CUT, BN_CLICKED)}};
    return map;
}

bool CImportDlg::OnInitDialog()
{
    CDialog::OnInitDialog();
    ::CheckDlgButton(m_hWnd, IDC_FIT_SCALE, BST_CHECKED);
    ::EnableWindow(::GetDlgItem(m_hWnd, IDC_FIT_LENGTHEN), false);   // is not offered
    ::SetSpinRange(::GetDlgItem(m_hWnd, IDC_ANIMATION_SPIN), 1, m_Ani.GetAniCount());
    m_Bones.SubclassDlgItem(IDC_BONE, this);
    // OnBone takes the list position as the bone's index, so the entries have to stay in this
    // order.
    for (int i = 0; i < m_Ani.GetBoneCount(); ++i)
        m_Bones.AddString(m_Ani.GetBoneName(i));
    m_Bones.SetCurSel(0);
    ShowNumber(IDC_ANIMATION, 1);
    ShowNumber(IDC_ANIMATION_COUNT, m_Ani.GetAniCount());
    ShowNumber(IDC_ELEMENT_LENGTH, m_nElementLength);
    m_bReady = true;
    ShowInfo();
    return true;
}

void CImportDlg::OnAnimation()
{
    // Text that OnInitDialog sets also raises EN_CHANGE; it is ignored until the dialog is filled.
    if (!m_bReady)
        return;
    const CString strTyped = GetDlgItemText(IDC_ANIMATION);
    // The field counts from 1, m_nAnimation from 0. With 5 animations a typed 9 becomes 5, index
    // 4. Empty text reads as 0 and becomes 1. The clamp needs at least one animation, which
    // ImportAnimationKeys checks beforehand.
    const int nTyped = atoi(strTyped.c_str()), nAnimation = std::clamp(nTyped, 1, m_Ani.GetAniCount());
    m_nAnimation = nAnimation - 1;
    ShowInfo();
    // An empty field is left alone so that a new number can be typed. Writing the number raises
    // EN_CHANGE once more, but then both values agree and it ends there.
    if (nAnimation != nTyped && !strTyped.empty())
        ShowNumber(IDC_ANIMATION, nAnimation);
}

void CImportDlg::OnBone()
{
    // GetCurSel gives -1 when nothing is selected; the first bone then stands in.
    m_nBone = std::max(0, m_Bones.GetCurSel());
    ShowInfo();
}

void CImportDlg::ShowInfo()
{
    const CTwBoneKeyTrack& track = GetTrack();
    ShowNumber(IDC_ANIMATION_LENGTH, m_Ani.GetFrameCount(m_nAnimation));
    ShowNumber(IDC_KEY_COUNT, m_bRotation ? track.GetRotationKeyCount() : track.GetPositionKeyCount());
}

/// The angles from which the engine makes the same rotation: about the y axis after the x axis after the z axis, in degrees.
D3DXVECTOR3 ToAngles(const D3DXQUATERNION& rotation, float fUprightZ)
{
    constexpr float fDegrees = 57.295776f;
    D3DXMATRIX m;
    D3DXMatrixRotationQuaternion(&m, &rotation);
    // The third row is (cos x sin y, -sin x, cos x cos y), so this length is |cos x|, and x comes
    // out between -90 and 90 degrees.
    const float fLevel = std::hypot(m._31, m._33);
    const float x = std::atan2(-m._32, fLevel) * fDegrees;
    // At x = 90 only y - z is fixed, at x = -90 only y + z. The caller picks z, here the z of the
    // key before, and y makes up the rest: with x = 90, a difference of 20 and z = 30, y is 50.
    if (fLevel <= 16 * FLT_EPSILON)   // both other angles turn alike
        return {std::atan2(-m._13, m._11) * fDegrees + (x > 0 ? fUprightZ : -fUprightZ), x, fUprightZ};
    return {std::atan2(m._31, m._33) * fDegrees, x, std::atan2(m._12, m._22) * fDegrees};
}

/// Each angle goes its own way from key to key: of those that make the same rotation, the ones nearest to the key before.
D3DXVECTOR3 GetNearest(const D3DXVECTOR3& angles, const D3DXVECTOR3& before)
{
    constexpr float fHalf = 180, fWhole = 360;
    D3DXVECTOR3 nearest;
    float fShortest = FLT_MAX;
    // The vector holds the turns about y, x and z in that order, so the member y is the turn about
    // the x axis. Adding half a turn to the outer two and mirroring the middle one gives the same
    // rotation.
    for (D3DXVECTOR3 same : {angles, D3DXVECTOR3(angles.x + fHalf, fHalf - angles.y, angles.z + fHalf)}) {
        float fWay = 0;
        for (int i = 0; i < 3; ++i) {
            // Adds whole turns until the angle is within half a turn of the one before: after 170,
            // an angle of -170 becomes 190. Results may therefore lie beyond 180.
            same[i] += fWhole * std::round((before[i] - same[i]) / fWhole);
            fWay += std::fabs(same[i] - before[i]);
        }
        if (fWay < fShortest)
            nearest = same;
        fShortest = std::min(fShortest, fWay);
    }
    return nearest;
}

D3DXVECTOR3 GetValue(const TwPositionKey& key, const D3DXVECTOR3&) { return key.vPosition; }

D3DXVECTOR3 GetValue(const TwRotationKey& key, const D3DXVECTOR3& before) { return GetNearest(ToAngles(key.qRotation, before.z), before); }

template <class Key>
bool Convert(CTwFXTable& table, int nType, const TwKeyList<Key>& keys, int nFit, int nElementLength, int nAnimationLength)
{
    // Comes before Clear, so that the table keeps its keys when there is nothing to put in.
    // Testing the first key alone counts on keys that are sorted by frame.
    if (keys.empty() || (nFit == FIT_CUT && keys[0].nFrame >= nElementLength))
        return false;
    table.Clear();
    D3DXVECTOR3 value(0, 0, 0);
    for (int i = 0; i < keys.size(); ++i) {
        const Key& key = keys[i];
        if (nFit == FIT_CUT && key.nFrame >= nElementLength)
            continue;
        // Maps the animation's length to the element's last frame. For 31 frames and an animation
        // of 60 the factor is 0.5: a key at 60 goes to 30, one at 15 to 7, as fractions are cut
        // off. The maximum avoids a division by zero.
        const float fFrames = float(nElementLength - 1) / float(std::max(1, nAnimationLength));
        const float fTime = nFit == FIT_CUT ? float(key.nFrame) : std::trunc(fFrames * float(key.nFrame));
        // The result is handed on to the next key, so that rotations unwind step by step; the
        // first key is compared with zero angles.
        value = GetValue(key, value);
        table.AddKey(std::make_unique<CTwFXTableValue>(nType, fTime, value.x, value.y, value.z));
    }
    table.Sort();
    return true;
}

}

bool ConvertKeys(CTwFXTable& table, const TwKeyList<TwPositionKey>& keys, int nFit, int nElementLength, int nAnimationLength)
{
    return Convert(table, FX_VALUE_POSITION, keys, nFit, nElementLength, nAnimationLength);
}

bool ConvertKeys(CTwFXTable& table, const TwKeyList<TwRotationKey>& keys, int nFit, int nElementLength, int nAnimationLength)
{
    return Convert(table, FX_VALUE_ROTATION, keys, nFit, nElementLength, nAnimationLength);
}

bool ImportAnimationKeys(CTwFXTable& table, bool bRotation, int nElementLength, CWnd* pParent)
{
    CFileDialog fileDialog(true, "ta", nullptr, OFN_FILEMUSTEXIST | OFN_HIDEREADONLY, "TA File (*.ta)|*.ta|All Files (*.*)|*.*||", pParent);
    fileDialog.m_strTitle = "Import Tarnwell Studios Animation File";
    if (fileDialog.DoModal() != IDOK)
        return false;
    const CString strPath = fileDialog.GetPathName();
    CTwAni ani;
    // The dialog starts with animation 0 and bone 0, so a file that lacks either is refused here.
    if (!ani.LoadFile(strPath.c_str(), false) || ani.GetAniCount() == 0 || ani.GetBoneCount() == 0) {
        ShowMessage(strPath + (TwFileExists(strPath.c_str()) ? "\nInvalid TA File Version!!!" : " File Not Found"));
        return false;
    }
    CImportDlg dialog(ani, bRotation, nElementLength, pParent);
    if (dialog.DoModal() != IDOK)
        return false;
    const CTwBoneKeyTrack& track = dialog.GetTrack();
    const int nAnimationLength = ani.GetFrameCount(dialog.m_nAnimation);
    return bRotation ? ConvertKeys(table, track.GetRotations(), dialog.m_nFit, nElementLength, nAnimationLength)
                     : ConvertKeys(table, track.GetPositions(), dialog.m_nFit, nElementLength, nAnimationLength);
}
