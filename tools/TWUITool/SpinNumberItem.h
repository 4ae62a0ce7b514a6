#pragma once
#include "toolkit.h"

/// A whole number between two limits, of which -1 is none. Two arrows beside it step it while it is selected.
class CSpinNumberItem : public CXTPPropertyGridItemNumber
{
public:
    CSpinNumberItem(const char* szCaption, int nMin, int nMax);
    ~CSpinNumberItem() override;
    void OnValueChanged(const char* szValue) override;
    void OnSelect() override;
    void OnDeselect() override;
    RECT GetValueRect() const override;

private:
    class Spin;
    std::unique_ptr<Spin> m_pSpin;
    int m_nMin, m_nMax;
};
