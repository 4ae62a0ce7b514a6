#pragma once

class TwUiWindow;

/// Draws windows and knows the texts behind their text ids.
class TwUiView
{
public:
    virtual ~TwUiView() = default;

    virtual void RenderWindow(TwUiWindow*) {}                                  // without its children
    virtual bool GetText(int /* nID */, char* /* szOut */) { return false; }   // 256 bytes
};
