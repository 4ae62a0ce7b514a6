#pragma once
#include "wnd.h"
#include <map>

enum : UINT
{
    DROPEFFECT_NONE = 0,
    DROPEFFECT_COPY = 1,
    DROPEFFECT_MOVE = 2
};

/// Data in several formats, offered to the clipboard or to a drag.
class COleDataSource
{
public:
    COleDataSource() = default;
    COleDataSource(const COleDataSource&) = delete;
    COleDataSource& operator=(const COleDataSource&) = delete;
    ~COleDataSource();

    /// Takes the block over.
    void CacheGlobalData(UINT nFormat, HGLOBAL hBlock);
    void SetClipboard();
    /// Runs until the button comes up; the effect of the target it was dropped on. Escape and the right button cancel.
    UINT DoDragDrop(UINT nEffects = DROPEFFECT_COPY | DROPEFFECT_MOVE);

private:
    friend class COleDataObject;
    std::map<UINT, HGLOBAL> m_Blocks;
};

/// What a target can read: the clipboard, or the data of the drag above it.
class COleDataObject
{
public:
    COleDataObject() = default;
    explicit COleDataObject(const COleDataSource* pSource) : m_pSource(pSource) {}

    /// Shows the clipboard from now on.
    bool AttachClipboard() { return m_pSource = nullptr, true; }
    bool IsDataAvailable(UINT nFormat) const;
    /// A copy, which the caller frees; null: there is none.
    HGLOBAL GetGlobalData(UINT nFormat) const;

private:
    const COleDataSource* m_pSource = nullptr;
};

/// Receives drags above the window that it is registered for, and above the window's children without a target of their own.
class COleDropTarget
{
public:
    COleDropTarget() = default;
    COleDropTarget(const COleDropTarget&) = delete;
    COleDropTarget& operator=(const COleDropTarget&) = delete;
    virtual ~COleDropTarget();

    bool Register(CWnd* pWnd);
    void Revoke();

    /// The answer is the effect that a drop here would have. Points are client coordinates of the window.
    virtual UINT OnDragEnter(CWnd* pWnd, COleDataObject* pData, UINT nKeyFlags, POINT point);
    virtual UINT OnDragOver(CWnd* pWnd, COleDataObject* pData, UINT nKeyFlags, POINT point);
    virtual void OnDragLeave(CWnd*) {}
    virtual bool OnDrop(CWnd* pWnd, COleDataObject* pData, UINT nEffect, POINT point);

private:
    HWND m_hWnd = nullptr;
};
