#pragma once

class TwUiWindow;

/// Draws windows and knows the texts behind their text ids.
class TwUiView
{
public:
    virtual ~TwUiView() = default;

    virtual void RenderWindow(TwUiWindow*) {}                                  // without its children
    static constexpr int MAX_TEXT = 1024;                                      // with its end; text tables hold no longer ones
    virtual bool GetText(int /* nID */, char* /* szOut */) { return false; }   // MAX_TEXT bytes
};
