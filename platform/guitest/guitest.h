// Drives a program's windows like a user. The program has the main thread, the test a second one: it reads from top to
// bottom and goes on while the program is in a modal or drag loop. Each call returns when the program's queue is empty.
#pragma once

#include "gui.h"

#include <gtest/gtest.h>
#include <exception>
#include <optional>
#include <type_traits>

class GuiProgram
{
public:
    /// Runs WinMain in a copy of the start folder (null: an empty one).
    explicit GuiProgram(const char* szCommandLine = "", const char* szStartFolder = nullptr);
    /// Closes the main window and expects exit code 0.
    ~GuiProgram();
    GuiProgram(const GuiProgram&) = delete;
    GuiProgram& operator=(const GuiProgram&) = delete;

    // These wait up to 5 seconds for the window; 0 and a failure when it does not come.
    HWND Main();
    HWND Top(const char* szCaption);
    HWND Child(HWND hWnd, UINT nID);
    HWND Pane(UINT nID);

    // Client coordinates; nFlags are MK_ flags.
    void Click(HWND hWnd, int x, int y, UINT nFlags = MK_LBUTTON);
    void DoubleClick(HWND hWnd, int x, int y);
    void PressAgain(HWND hWnd, int x, int y);   // right after a click there
    void Drag(HWND hWnd, const std::vector<POINT>& points, UINT nFlags = MK_LBUTTON);
    void Press(HWND hWnd, int x, int y, UINT nFlags = MK_LBUTTON);
    void Move(HWND hWnd, int x, int y, UINT nFlags = 0);
    void Release(HWND hWnd, int x, int y, UINT nFlags = MK_LBUTTON);
    void Wheel(HWND hWnd, int x, int y, int nDelta);
    void Key(UINT nVirtualKey, UINT nFlags = 0);   // MK_SHIFT, MK_CONTROL, MK_ALT
    void Type(const char* szText);                 // characters of no key come through the input method
    void DropFiles(HWND hWnd, const std::vector<CString>& paths);

    void Command(UINT nID);   // fails when the command is disabled
    bool IsEnabled(UINT nID);
    bool IsChecked(UINT nID);
    CString Text(HWND hWnd);

    /// Runs a function on the program's thread and gives its result.
    template <class F>
    auto Run(F f)
    {
        using Result = std::invoke_result_t<F>;
        if constexpr (std::is_void_v<Result>) {
            RunOnProgram([&] { f(); });
        } else {
            std::optional<Result> result;
            RunOnProgram([&] { result.emplace(f()); });
            return result ? std::move(*result) : Result();
        }
    }

    // Queued for the next message box, file or colour dialog. Without an answer: default button, Cancel.
    void Answer(int nButton);
    void ChooseFile(const char* szPath);
    void ChooseColor(COLORREF nColor);
    std::vector<CString> Boxes();   // texts of message boxes since the last call

    COLORREF Pixel(HWND hWnd, int x, int y);   // 3D pictures included
    void Save(HWND hWnd, const char* szPng);   // Linux path

    /// Folder that the program started in, as drive path.
    CString GetFolder() const;
    /// Waits until the condition, asked on the program's thread, is true; false after a minute.
    bool WaitFor(const std::function<bool()>& condition);
    /// Waits until the program has ended by itself; false after a minute.
    bool WaitForEnd();

private:
    void RunOnProgram(const std::function<void()>& f);

    CString m_strFolder;
};

/// Makes every dialog of the program's resources: controls lie apart and inside, ids are unique, texts are whole.
void ExpectDialogsFit(GuiProgram& program);

constexpr UINT MK_ALT = 32;   // of Key
