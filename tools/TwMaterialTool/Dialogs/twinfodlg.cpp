/*
 * Shows a fixed caption and a fixed text in a dialog template that both derived classes share.
 * These differ only in the constants they hand to the base constructor, which keeps the bare
 * pointers. OnInitDialog reads them later, so the texts must outlive the dialog, as string
 * literals do.
 */
#include "twinfodlg.h"

constexpr const char* SHORTCUTS = "Ctrl+Left : 프레임을 시작 지점으로 옮깁니다 (이전 애니메이션 선택)\r\n"
                                  "Ctrl+Right : 프레임을 마지막 지점으로 옮깁니다 (다음 애니메이션 선택)\r\n"
                                  "Left : 프레임을 감소 시킵니다\r\n"
                                  "Right : 프레임을 증가 시킵니다\r\n"
                                  "CTRL + 마우스휠, 마우스휠 조정 (스케일 변경 입니다)\r\n"
                                  "\r\n"
                                  "P : 플레이 토글 합니다\r\n"
                                  "L : 루프 토글 합니다\r\n"
                                  "\r\n"
                                  "Home : 카메라를 리셋 시킵니다\r\n"
                                  "\r\n"
                                  "메뉴에 있는 단축키는 직접 확인 바랍니다\r\n"
                                  "툴바에 사각형은 카메라 리셋입니다\r\n"
                                  "메뉴에서 추가로 카메라 보정 기능을 끄거나 킬수 있습니다\r\n"
                                  "LOD 만들때는 현재 떠있는 TM 과는 상관 없이 만들어 집니다\r\n";

constexpr const char* CHANGES = "<2026 12 31>\r\n"
                                "1. 스킨, 메쉬, 애니메이션을 열고 스킨을 저장합니다\r\n"
                                "2. FX 파일을 편집하고 컴파일합니다\r\n"
                                "3. 애니메이션과 LOD 메쉬를 합칩니다\r\n";

bool CTwInfoDlg::OnInitDialog()
{
    SetWindowText(m_szCaption);
    SetDlgItemText(IDC_INFO, m_szText);
    return CDialog::OnInitDialog();
}

// The base constructor is protected, so a further text needs a subclass like these two.
CTwShortcutInfoDlg::CTwShortcutInfoDlg() : CTwInfoDlg("TwMaterialTool 단축키 정보", SHORTCUTS) {}
CTwAboutDlg::CTwAboutDlg() : CTwInfoDlg("TwMaterialTool 정보", CHANGES) {}
