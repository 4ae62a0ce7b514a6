#pragma once
#include "toolkit.h"

/// The program in which cut-scenes are made.
class CTWRealtimeMovieToolApp : public CWinApp
{
public:
    MESSAGE_MAP;
    bool InitInstance() override;

private:
    void OnAppAbout() { CDialog(100).DoModal(); }
};
