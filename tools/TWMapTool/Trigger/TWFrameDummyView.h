#pragma once
#include "toolkit.h"

/// The trigger page: the tree of triggers beside what is edited.
class CTWFrameDummyView : public CView
{
public:
    MESSAGE_MAP;

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    void OnSetFocus(CWnd*);
    void OnTriggerSort();
    void OnTestTrigger();

    CXTSplitterWnd m_Splitter;
};
