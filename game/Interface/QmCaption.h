#pragma once

#include "QmInterfaceDataDefine.h"

/// The bars above and below a scene, and a text in the lower one.
class CQmCaption : public CQmInterfaceObject
{
public:
    static constexpr int MAX_TEXT = 256;

    void Setup() override;
    void Update() override;
    void Render() override;

    void Show(const char* szText);
    bool IsDone() const { return m_fTime <= 0; }
    float GetLetterBoxState() const { return m_fBar; }   // 0 open to 1 closed

    bool m_bLetterBox = false;

private:
    int m_nWidth = 0, m_nHeight = 0;   // of the screen
    float m_fBar = 0;
    char m_szText[MAX_TEXT] = "";
    float m_fTime = 0;   // tenths count down every sixth update
};
