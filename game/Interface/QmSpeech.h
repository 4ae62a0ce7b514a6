#pragma once

#include "QmInterfaceDataDefine.h"

/// A speaker who comes in from the left, says something and leaves.
class CQmSpeech : public CQmInterfaceObject
{
public:
    void Bind(const CQmUVTable* pPortrait);
    void Start(int nPortrait, int nText, int nLength, int x, int y, int nWidth, int nHeight);
    bool IsActive() const { return m_bActive; }
    int GetPortraitWidth() const { return m_nPortrait == -1 ? 0 : m_pPortrait->GetItem(m_nPortrait).nRight; }

    void Update() override;
    void Render() override;

private:
    void DrawWords(int nLeft) const;

    const CQmUVTable* m_pPortrait = nullptr;
    int m_nDisplayTime = 0;   // counts down every sixth update; 0: the speaker leaves
    int m_nText = -1;         // of the table, in the language that is spoken when it is drawn
    int m_nX = 0, m_nY = 0, m_nWidth = 0, m_nHeight = 0;
    int m_nSlide = 0;       // left edge of the portrait
    int m_nPortrait = -1;   // -1: only the words are there
    bool m_bActive = false;
};
