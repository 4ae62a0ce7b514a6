#pragma once
#include "ToolApp.h"

/// The program in which cut-scenes are made.
class CTWRealtimeMovieToolApp : public CToolApp
{
public:
    CTWRealtimeMovieToolApp() : CToolApp("Quillmarrow") {}
    bool InitInstance() override;
};
