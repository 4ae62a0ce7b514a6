#pragma once
#include "TWMapToolDoc.h"

class CTWMapEditView;

/// What mouse and keys do in the map view while one kind of thing is edited. The base moves the camera.
class CTwEditMode
{
public:
    CTwEditMode(CTWMapToolDoc& doc, CTWMapEditView& view) : m_Doc(doc), m_View(view) {}
    virtual ~CTwEditMode() = default;

    virtual bool OnLButtonDown(UINT nFlags, POINT point) = 0;                                         // false: OnLButtonTrack follows
    virtual bool Paints() const { return false; }                                                     // while the left button is down
    virtual void OnLButtonUp() {}                                                                     // after painting
    virtual bool OnMouseMove(UINT nFlags, POINT, POINT delta) { return MoveCamera(nFlags, delta); }   // true: the picture has changed
    virtual bool OnMouseWheel(UINT nFlags, int nDelta);
    virtual void OnLButtonTrack(POINT) {}
    virtual bool OnKeyDown(UINT, POINT) { return false; }   // true: dealt with; the point lies under the mouse

    virtual BrushCursor GetBrushCursor() const { return {}; }
    virtual CString GetStatus() const;   // for the status bar

    // Clipboard
    virtual bool CanCopy() const { return false; }
    virtual bool CanPaste() const { return false; }
    virtual void Copy() {}
    virtual void Cut() {}
    virtual void Paste(POINT) {}
    virtual void EraseLine() {}

protected:
    bool MoveCamera(UINT nFlags, POINT delta);
    bool SelectBrushByKey(UINT nKey);   // 1 to 6
    TwPickRay GetRay(POINT point) const { return m_Doc.m_Scene.GetRay(point); }
    bool MoveBrushCursor(const TwTerrainHit& hit);   // true: to another place
    /// Follows the mouse until the button comes up. false: the right button or a lost capture ended the drag.
    bool Drag(const std::function<void(UINT nFlags, POINT point)>& onMove);
    void CheckPointIfDirty(MAP_PART part);

    CTWMapToolDoc& m_Doc;
    CTWMapEditView& m_View;
    bool m_bDirty = false;   // edited since the last snapshot
};

/// The modes of the map view.
enum EDIT_MODE
{
    MODE_NONE,
    MODE_BLEND,
    MODE_HEIGHT,
    MODE_PAINT_MUL,
    MODE_PAINT_ADD,
    MODE_PROP,
    MODE_AREA,
    MODE_TROOP,
    MODE_ATTRIBUTE,
    MODE_RIVER,
    MODE_PATH,
    MODE_BILLBOARD,
    EDIT_MODES
};
// Their own source files have one or two modes each; MakeEditMode finds them all.
std::unique_ptr<CTwEditMode> MakePropMode(CTWMapToolDoc& doc, CTWMapEditView& view);
std::unique_ptr<CTwEditMode> MakeBillboardMode(CTWMapToolDoc& doc, CTWMapEditView& view);
std::unique_ptr<CTwEditMode> MakeAreaMode(CTWMapToolDoc& doc, CTWMapEditView& view);
std::unique_ptr<CTwEditMode> MakeTroopMode(CTWMapToolDoc& doc, CTWMapEditView& view);
std::unique_ptr<CTwEditMode> MakePathMode(CTWMapToolDoc& doc, CTWMapEditView& view);
std::unique_ptr<CTwEditMode> MakeRiverMode(CTWMapToolDoc& doc, CTWMapEditView& view);
std::unique_ptr<CTwEditMode> MakeEditMode(EDIT_MODE mode, CTWMapToolDoc& doc, CTWMapEditView& view);
