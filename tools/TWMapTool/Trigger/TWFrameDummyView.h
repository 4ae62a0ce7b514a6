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
    void OnShowWindow(bool bShow);
    void OnTriggerSort();
    void OnTestTrigger();

    CXTSplitterWnd m_Splitter;
    HWND m_hLeft = nullptr;   // had the focus when the map was shown in its place
};
