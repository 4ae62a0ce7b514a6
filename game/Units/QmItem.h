#pragma once

#include "QmBaseObject.h"

/// Something that gives hit points to the hero who walks over it.
class CQmHPItem : public CQmBaseObject
{
public:
    explicit CQmHPItem(const CTwCross* pFrame = nullptr) : CQmBaseObject(pFrame) {}

    static void LoadItemSkins();    // once, at the game's start
    void SetItemIndex(int nItem);   // 0 or 1

    void Process() override;
    void Render() override;

private:
    void LookForHero();

    int m_nItemIndex = -1;
    CSmartPtr m_hPicker;
    int m_nCount = 0;   // updates since it was picked up; begins below 0 after another one
};
