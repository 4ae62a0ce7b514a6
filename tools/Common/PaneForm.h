#pragma once
#include "toolkit.h"

/// A form whose one control fills it. It is set up at its first initial update only.
class CPaneForm : public CFormView
{
public:
    MESSAGE_MAP;

    CPaneForm(UINT nTemplate, UINT nControl) : CFormView(nTemplate), m_nControl(nControl) {}
    void OnInitialUpdate() override;

protected:
    virtual void SetUp() = 0;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);

    UINT m_nControl;
    bool m_bSetUp = false;
};
