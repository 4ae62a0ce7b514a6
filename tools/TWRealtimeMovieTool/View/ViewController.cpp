/*
 * Turns mouse and key input in the 3D view into camera moves and edits of the movie, with one
 * controller for each edit mode, made by MakeController. The base class moves the work camera or
 * the light; the derived classes pick what lies under a press and run a drag loop that shows the
 * change as the mouse moves. A drag counts only when it passed its threshold and ended with the
 * button's release; otherwise the old state stays or is put back. Selection, group, areas and
 * selection box live in the document, so the controllers carry almost no state between events.
 */
#include "ViewController.h"
#include "DragLoop.h"
#include "GroundCamera.h"
#include "MainFrm.h"
#include "MapPick.h"
#include "TWRealtimeMovieToolDoc.h"
#include "TWRealtimeMovieToolView.h"
#include "intbox3frustum.h"
#include "twcamera.h"
#include "twobject.h"
#include <cfloat>
#include <cstdlib>

constexpr int THRESHOLD = 10, AREA_THRESHOLD = 8;   // pixels before a press becomes a drag
constexpr float LOWEST_VIEW = 30;                   // over the ground

// Static and looked up at each call, so static helpers and lambdas without captures can reach the
// document too.
CTWRealtimeMovieToolDoc& CViewController::Doc() { return *CTWRealtimeMovieToolDoc::Get(); }

// What the controllers share

bool CViewController::RemoveSelected(int nKind)
{
    // A copy, so the entity stays the same through the question and the removal, whatever becomes
    // of the document's selection meanwhile.
    const MovieEntity selection = Doc().GetSelection();
    // The order matters: the user is asked only when the kind fits and nothing is playing. A
    // refusal returns false, just like a wrong kind.
    return selection.nKind == nKind && !Doc().IsPlaying() && Doc().AskToRemove(selection) && Doc().RemoveEntity(selection);
}

bool CViewController::OnMouseMove(UINT nFlags, POINT delta)
{
    CMovieScene& scene = Doc().m_Scene;
    CGroundCamera moves(LOWEST_VIEW);
    moves.m_fSpeed = scene.GetCameraSpeed();
    moves.m_nBothButtons = CViewCamera::BOTH_ROLL;
    const MovieEntity& selection = Doc().GetSelection();
    CRMLight* const pLight = selection.nKind == ENTITY_LIGHT ? Doc().m_Bridge.GetMovie()->FindLight(selection.strName.c_str()) : nullptr;
    // A reference, so a drag writes straight into the movie's light if one is selected and found,
    // and into the scene's working light otherwise.
    CTwCross& light = pLight ? pLight->Frame : scene.m_Light;   // a playing movie may show another one
    const CViewCamera::Changed changed = moves.OnMouseMove(scene.m_View.Frame, light, nFlags, delta);
    if (changed == CViewCamera::LIGHT) {
        scene.m_Light = light;
        // Only a light of the movie is document data; turning the working light leaves the
        // document unmodified.
        if (pLight) {
            Doc().SetModifiedFlag();
            CMainFrame::Get()->m_Property.Refresh();
        }
    } else if (changed == CViewCamera::CAMERA) {
        // The frame has turned already, so the angles only follow, one step per pixel. Both
        // buttons are tested first and count as roll even with Ctrl held. With right button and
        // Ctrl, a delta of (5, -3) counts yaw -5 and pitch -3. Other camera moves leave the angles
        // alone.
        if (nFlags & MK_RBUTTON && nFlags & MK_LBUTTON)
            scene.m_View.CountTurn(0, 0, delta.x);
        else if (nFlags & MK_RBUTTON && nFlags & MK_CONTROL)
            scene.m_View.CountTurn(-delta.x, delta.y, 0);
        scene.ShowStatus();
    }
    return changed != CViewCamera::NOTHING;
}

bool CViewController::OnMouseWheel(UINT nFlags, int nDelta)
{
    CGroundCamera moves(LOWEST_VIEW);
    moves.m_fSpeed = Doc().m_Scene.GetCameraSpeed();
    moves.m_fShiftWheel = 0.2f;
    moves.OnMouseWheel(Doc().m_Scene.m_View.Frame, nFlags, nDelta);
    Doc().m_Scene.ShowStatus();
    return true;
}

// Returns true only for a drag that passed the threshold and ended with the release of the left
// button. On false, onMove may still have run, so callers that change data while dragging must put
// it back.
bool CViewController::Drag(POINT start, int nThreshold, const std::function<void(POINT point)>& onMove)
{
    bool bMoved = false, bReleased = false;
    RunDragLoop(&m_View, [&](const MSG& msg) {
        // The right button gives the drag up: bReleased is still false here, so the result is
        // false and the caller restores.
        if (msg.wParam & MK_RBUTTON)
            return false;
        const POINT point = msgmap::PointOf(msg.lParam);
        // Either axis is enough, and the threshold itself is still a click: with 10, a move of 10
        // pixels does nothing and 11 starts the drag. Once set, the flag stays, so going back to
        // the start is a move too.
        bMoved = bMoved || std::abs(point.x - start.x) > nThreshold || std::abs(point.y - start.y) > nThreshold;
        if (bMoved) {
            onMove(point);
            Doc().Redraw();
        }
        // Set after onMove, so the point of the release is applied as the last position.
        bReleased = msg.message == WM_LBUTTONUP;
        return true;
    });
    Doc().Redraw();
    return bMoved && bReleased;
}

bool CViewController::DragOnGround(POINT start, int nThreshold, const std::function<void(const D3DXVECTOR3& vPoint)>& onMove, POINT offset)
{
    // Points without ground under them are skipped and the last good position stands. Drag can
    // therefore return true although onMove was not called once.
    return Drag(start, nThreshold, [&](POINT point) {
        D3DXVECTOR3 vPoint;
        if (Doc().m_Scene.PickTerrain({point.x + offset.x, point.y + offset.y}, vPoint))
            onMove(vPoint);
    });
}

namespace {

bool Ask(const char* szQuestion)
{
    // Held in a local so that it lasts until the question is answered and ends on return.
    const CMoviePlayer::Pause pause(CTWRealtimeMovieToolDoc::Get()->m_Player);
    return AfxMessageBox(szQuestion, MB_YESNO | MB_ICONQUESTION) == IDYES;
}

SIZE GetView(CTWRealtimeMovieToolDoc& doc) { return doc.m_Scene.GetViewSize(); }

/// The camera one of whose keys is seen at the point, not only its foot on the ground; null: none.
CRMCamera* FindCameraKey(CTWRealtimeMovieToolDoc& doc, POINT point, int& nKey)
{
    constexpr float fReach = 50;
    TwPickRay ray = doc.m_Scene.GetRay(point);
    // With unit length, the dot product below is a distance in world units and can be compared
    // with fReach.
    D3DXVec3Normalize(&ray.vDirection, &ray.vDirection);
    CRMCamera* pNearest = nullptr;
    float fNearest = FLT_MAX;
    for (const auto& [name, pCamera] : doc.m_Bridge.GetMovie()->GetCameras())
        for (int i = 0; i < pCamera->GetKeyCount(); ++i) {
            const D3DXVECTOR3 place = pCamera->GetKey(i)->Frame.GetPosition(), way = place - ray.vOrigin;
            const float fAlong = D3DXVec3Dot(&way, &ray.vDirection);
            const D3DXVECTOR3 aside = way - ray.vDirection * fAlong;
            // The key must lie ahead of the eye and within 50 units of the ray; of several, the
            // nearest along the ray wins, not the one closest to it. A key 300 along and 40 aside
            // beats one 400 along and 0 aside. The key the view itself looks through is left out.
            if (fAlong > 0 && fAlong < fNearest && D3DXVec3Length(&aside) < fReach && !doc.m_Scene.IsLookedThrough(place)) {
                pNearest = pCamera.get();
                nKey = i;
                fNearest = fAlong;
            }
        }
    return pNearest;
}

/// The nearest object whose model lies under the point, not only its place on the ground; null: none.
const CRMObject* FindBody(CTWRealtimeMovieToolDoc& doc, POINT point)
{
    const TwPickRay ray = doc.m_Scene.GetRay(point);
    const CRMObject* pNearest = nullptr;
    float fNearest = FLT_MAX;
    for (const auto& [name, pObject] : doc.m_Bridge.GetMovie()->GetObjects()) {
        CTwObject* pModel = Kernel().GetObject(pObject->GetHandle());
        TwOBB box;
        // The tests run in this order because the box is filled only by GetBox, which needs a
        // model.
        if (!pModel || !pObject->StandsByItself() || !pModel->GetBox(&box) || !TestRayOBB(ray.vOrigin, ray.vDirection, box))
            continue;
        // Depth is taken to the centre of the box, not to where the ray enters it, so a large box
        // may lose to a small one whose centre is nearer.
        const D3DXVECTOR3 way = box.vCenter - ray.vOrigin;
        if (D3DXVec3Length(&way) < fNearest) {
            fNearest = D3DXVec3Length(&way);
            pNearest = pObject.get();
        }
    }
    return pNearest;
}

/// Puts the selected thing on the ground under the mouse, or makes one there.
bool PlaceByKey(CTWRealtimeMovieToolDoc& doc, UINT nKey, POINT mouse, int nKind, const char* szQuestion)
{
    D3DXVECTOR3 point;
    // Tested before the question, so the user is not asked about a place that has no ground.
    if (!doc.m_Scene.PickTerrain(mouse, point))
        return false;
    // 'X' moves whatever is selected and ignores nKind; other keys create.
    if (nKey == 'X')
        return doc.MoveSelected(point);
    if (Ask(szQuestion)) {
        // The new entity must be selected first, since MoveSelected works on the selection. A
        // refused question still returns true: the key was used.
        doc.SelectEntity(doc.CreateEntity(nKind));
        doc.MoveSelected(point);
    }
    return true;
}

constexpr const char* ASK_OBJECT = "선택한 위치에 새로운 오브젝트를 생성합니다.";
constexpr const char* ASK_EFFECT = "선택한 위치에 새로운 Effect를 생성합니다.";

/// Moves keys of cameras; its keys make cameras, objects and effects at the present view.
class CCameraController : public CViewController
{
public:
    using CViewController::CViewController;

    bool OnLButtonDown(UINT, POINT point) override
    {
        D3DXVECTOR3 vPoint;
        int nKey = -1;
        CRMCamera* pCamera = nullptr;
        // The foot on the ground is tried first, then the key itself in the air.
        if (Doc().m_Scene.PickTerrain(point, vPoint))
            pCamera = Doc().m_Bridge.GetMovie()->PickCameraKey(vPoint, nKey);
        // Without ground vPoint is unset, but pCamera is then null and the second test does not
        // run.
        if (!pCamera || Doc().m_Scene.IsLookedThrough(vPoint))   // which now is the key's place
            pCamera = FindCameraKey(Doc(), point, nKey);
        if (!pCamera)
            return false;
        const D3DXVECTOR3 vBefore = pCamera->GetKey(nKey)->Frame.GetPosition();
        const float fGround = TerrainHeightAt(vBefore.x, vBefore.z, Doc().m_Map.m_File.m_Height);
        POINT foot = point;   // the key stays in the hand where it was taken
        // The offset from mouse to foot is added to each later mouse point. Pressed at (200, 100)
        // with the foot seen at (200, 180), it is (0, 80), so the unmoved mouse picks the foot and
        // the key does not jump.
        ProjectToView(*Doc().m_Scene.GetCamera(), {vBefore.x, fGround, vBefore.z}, GetView(Doc()), foot);
        Doc().SelectEntity({ENTITY_CAMERA_KEY, pCamera->Name.c_str(), "", nKey}, true);
        // Keeps the key's height over the ground: at 150 over ground of 100, it goes to 170 where
        // the ground is 120.
        const auto move = [&](const D3DXVECTOR3& v) { pCamera->SetKeyPosition(nKey, v.x, v.y + vBefore.y - fGround, v.z); };
        if (DragOnGround(point, THRESHOLD, move, {foot.x - point.x, foot.y - point.y})) {
            Doc().SetModifiedFlag();
            CMainFrame::Get()->m_Property.Refresh();
        } else {
            // The drag wrote into the key as it went, so a cancelled one is undone here; after a
            // plain click this changes nothing.
            pCamera->SetKeyPosition(nKey, vBefore.x, vBefore.y, vBefore.z);
        }
        return true;
    }

    bool OnKeyDown(UINT nKey, POINT mouse) override
    {
        CTWRealtimeMovieToolDoc& doc = Doc();
        const MovieEntity selection = doc.GetSelection();
        // A new key and a look through the camera need just a camera, so either kind will do; 'U'
        // replaces a certain key and insists on one.
        const bool bCamera = selection.nKind == ENTITY_CAMERA || selection.nKind == ENTITY_CAMERA_KEY;
        switch (nKey) {
        case 'C':
        case 'X':
            return PlaceByKey(doc, nKey, mouse, ENTITY_OBJECT, ASK_OBJECT);
        case 'D':
            return PlaceByKey(doc, nKey, mouse, ENTITY_EFFECT, ASK_EFFECT);
        case 'L':
            if (Ask("현재의 Light 값으로 새로운 Light를 생성합니다."))
                doc.CreateEntity(ENTITY_LIGHT);
            return true;
        case 'N':
            if (Ask("현재의 뷰로 새로운 카메라를 생성합니다."))
                doc.CreateCameraHere();
            return true;
        case 'M':
            if (bCamera && Ask("현재의 뷰로 카메라 패스를 생성합니다."))
                doc.AddCameraKey(selection);
            return true;
        case 'U':
            if (selection.nKind == ENTITY_CAMERA_KEY && Ask("선택한 카메라 패스를 현재의 뷰로 갱신합니다."))
                doc.UpdateCameraKey(selection);
            return true;
        case 'V':
            if (bCamera && Ask("작업용 카메라 위치를 선택한 카메라의 위치값으로 적용 시킵니다."))
                doc.ShowCamera(selection);
            return true;
        case VK_DELETE:
            // Removes a single key; with a whole camera selected it does nothing and returns
            // false.
            return RemoveSelected(ENTITY_CAMERA_KEY);
        default:
            return false;
        }
    }
};

/// Moves, lifts, turns and removes objects.
class CObjectController : public CViewController
{
public:
    explicit CObjectController(CGameViewWnd& view, int nKind = ENTITY_OBJECT) : CViewController(view), m_nKind(nKind) {}

    bool OnLButtonDown(UINT nFlags, POINT point) override
    {
        if (!Pick(point))
            return false;
        // Pick has just set the selection, so if it is no object it must be an effect. An override
        // of Pick that returns true has to keep to this.
        const CRMObject* pObject = Doc().GetSelectedObject();
        const D3DXVECTOR3 start = pObject ? pObject->Frame.GetPosition() : Doc().GetSelectedEffect()->Frame.GetPosition();
        D3DXVECTOR3 place = start;
        // Records the position while showing it, so that the last one shown is the one committed.
        const auto show = [&](const D3DXVECTOR3& v) { Doc().ShowSelectedAt(place = v); };
        POINT foot = point;   // an actor who is taken by the head stays in the hand there
        if (pObject)
            ProjectToView(*Doc().m_Scene.GetCamera(), start, GetView(Doc()), foot);
        // Screen y grows downwards, so up is positive: pressed at 300 with the mouse now at 260,
        // the object stands 40 units higher. x and z stay.
        const auto lift = [&](POINT mouse) { show({start.x, start.y + float(point.y - mouse.y), start.z}); };
        // Only objects can be lifted; with an effect, Ctrl makes no difference.
        const bool bMoved = pObject && nFlags & MK_CONTROL ? Drag(point, THRESHOLD, lift)
                                                           : DragOnGround(point, THRESHOLD, show, {foot.x - point.x, foot.y - point.y});
        // ShowSelectedAt serves as the preview; the move itself is made once, at the end.
        if (bMoved)
            Doc().MoveSelected(place);
        else
            Doc().ShowSelectedAt(start);
        return true;
    }

    bool OnMouseWheel(UINT nFlags, int nDelta) override
    {
        const int nSteps = nFlags & MK_SHIFT ? 1 : 4;
        // When nothing could be turned, the wheel falls through to the camera. Shift gives single
        // steps instead of four.
        if (nFlags & MK_CONTROL && Doc().TurnSelected(nDelta > 0 ? -nSteps : nSteps))
            return true;
        return CViewController::OnMouseWheel(nFlags, nDelta);
    }

    bool OnKeyDown(UINT nKey, POINT mouse) override
    {
        if (nKey == VK_DELETE)
            return RemoveSelected(m_nKind);
        if (nKey != 'C' && nKey != 'X')
            return false;
        return PlaceByKey(Doc(), nKey, mouse, ENTITY_OBJECT, ASK_OBJECT);
    }

protected:
    /// Selects what lies under the point; false: nothing.
    virtual bool Pick(POINT point)
    {
        const SIZE view = GetView(Doc());
        const CRMObject* pObject = Doc().m_Bridge.GetMovie()->PickObjectAtScreen(view.cx, view.cy, point.x, point.y, GetMatrix());
        if (!pObject)
            pObject = FindBody(Doc(), point);
        if (!pObject)
            return false;
        Doc().SelectEntity({ENTITY_OBJECT, pObject->Name.c_str()}, true);
        return true;
    }
    // Needs a device, since the camera is null without one.
    static const D3DXMATRIX& GetMatrix() { return *Doc().m_Scene.GetCamera()->GetViewProjectionMatrix(); }

private:
    // What Delete removes. 'C' still makes an object, for effects too.
    int m_nKind;
};

/// Moves and removes effects.
class CEffectPosController : public CObjectController
{
public:
    explicit CEffectPosController(CGameViewWnd& view) : CObjectController(view, ENTITY_EFFECT) {}

protected:
    bool Pick(POINT point) override
    {
        const SIZE view = GetView(Doc());
        const CRMEffect* pEffect = Doc().m_Bridge.GetMovie()->PickEffectAtScreen(view.cx, view.cy, point.x, point.y, GetMatrix());
        // A miss leaves the selection as it was.
        if (pEffect)
            Doc().SelectEntity({ENTITY_EFFECT, pEffect->Name.c_str()});
        return pEffect != nullptr;
    }
};

/// Draws, moves and resizes troop areas.
class CAreaController : public CViewController
{
public:
    using CViewController::CViewController;

    bool OnLButtonDown(UINT, POINT point) override
    {
        D3DXVECTOR3 last;
        const CTroopArea* pArea = Doc().m_Scene.PickTerrain(point, last) ? Doc().m_Areas.Pick(last.x, last.z) : nullptr;
        if (!pArea)
            return false;
        Doc().SelectArea(pArea);   // an event of its troop may have marked it
        // The handle is settled at the press and kept for the whole drag. The rectangle is a copy,
        // so the area itself is untouched until the drag has succeeded.
        const RECT_HANDLE handle = pArea->HitHandle(last.x, last.z);
        TwGroundRect rect = {pArea->x0, pArea->z0, pArea->x1, pArea->z1};
        ::SetCursor(GetHandleCursor(handle));
        const bool bMoved = DragOnGround(point, AREA_THRESHOLD, [&](const D3DXVECTOR3& v) {
            // Each call adds only the way since the last one: from x 100 to 130 and then 150 it
            // moves by 30 and 20, 50 in all. Without moving last along, the first 30 would be
            // added twice.
            MoveRectHandle(rect, handle, v.x - last.x, v.z - last.z);
            last = v;
            ShowBox(rect);
        });
        ::SetCursor(IDC_ARROW);
        Doc().m_SelectionBox.Clear();
        if (bMoved)
            Doc().SetSelectedAreaRect(rect.x0, rect.z0, rect.x1, rect.z1);
        return true;
    }

    void OnLButtonDownFree(POINT point) override
    {
        D3DXVECTOR3 start;
        // Comes before the ground test, so a click beside the terrain deselects as well.
        Doc().SelectArea(nullptr);
        if (!Doc().m_Scene.PickTerrain(point, start))
            return;
        D3DXVECTOR3 end = start;
        // With a threshold of 0 a single pixel draws an area, while a click without movement makes
        // none.
        const bool bDrawn = DragOnGround(point, 0, [&](const D3DXVECTOR3& v) {
            end = v;
            ShowBox({start.x, start.z, end.x, end.z});
        });
        Doc().m_SelectionBox.Clear();
        if (bDrawn)
            Doc().CreateArea(start.x, start.z, end.x, end.z);
    }

    bool OnKeyDown(UINT nKey, POINT) override { return nKey == VK_DELETE && RemoveSelected(ENTITY_AREA); }

private:
    static void ShowBox(const TwGroundRect& rect)
    {
        Doc().m_SelectionBox.SetWorld(rect.x0, rect.z0, rect.x1, rect.z1, Doc().m_Map.m_File.m_Height);
    }
};

/// Selects several objects and camera paths, and moves them together.
class CSelectController : public CViewController
{
public:
    using CViewController::CViewController;

    bool OnLButtonDown(UINT, POINT point) override
    {
        D3DXVECTOR3 last;
        if (!Doc().m_Scene.PickTerrain(point, last) || !IsOnGroup(point))
            return false;
        std::vector<D3DXVECTOR3> before;
        for (RM_SELECTION& selected : Doc().m_Group) {
            // The reference is good only within this pass, as the next emplace_back may move the
            // vector's storage.
            const D3DXVECTOR3& place = before.emplace_back(GetFrame(selected).GetPosition());
            // Taken anew before the move, which gets the ground as well: y 120 over ground of 100
            // gives 20.
            selected.fHeight = place.y - GetGround()(place.x, place.z);   // may be another since it was selected
        }
        bool bDragged = false;
        const bool bMoved = DragOnGround(point, AREA_THRESHOLD, [&](const D3DXVECTOR3& v) {
            Movie().MoveSelection(Doc().m_Group, v.x - last.x, v.z - last.z, GetGround());
            Movie().RefreshCameraKeys();
            last = v;
            bDragged = true;
        });
        // A finished drag is recorded and a plain click just lets the group go. What remains is a
        // drag given up halfway, which is undone below and keeps the group.
        if (bMoved || !bDragged) {
            if (bMoved)
                OnMoved();
            Doc().ReleaseGroup();
            return true;
        }
        // The places match the group by index, so the group must not change during the drag.
        for (size_t i = 0; i < before.size(); ++i)
            GetFrame(Doc().m_Group[i]).SetPosition(before[i].x, before[i].y, before[i].z);
        Movie().RefreshCameraKeys();
        return true;
    }

    void OnLButtonDownFree(POINT point) override
    {
        D3DXVECTOR3 start;
        Doc().ReleaseGroup();
        if (!Doc().m_Scene.PickTerrain(point, start))
            return;
        CTwTerrainRectOutline& box = Doc().m_SelectionBox;
        const bool bDrawn =
            DragOnGround(point, 0, [&](const D3DXVECTOR3& v) { box.SetWorld(start.x, start.z, v.x, v.z, Doc().m_Map.m_File.m_Height); });
        // Copied before Clear, because the corners are still needed for the selection.
        const CTwTerrainRectOutline drawn = box;
        box.Clear();
        if (!bDrawn)
            return;
        // The box may be drawn in any direction, so the corners are sorted: from x 300 to 100
        // gives 100 to 300. Both x come first here, then both z.
        const int nCount =
            Movie().SelectInRect(std::min(drawn.m_fX0, drawn.m_fX1), std::max(drawn.m_fX0, drawn.m_fX1), std::min(drawn.m_fZ0, drawn.m_fZ1),
                                 std::max(drawn.m_fZ0, drawn.m_fZ1), Doc().m_Group, GetGround());
        // Before the message box, which holds up the code until it is closed.
        Doc().Redraw();
        if (nCount != 0)
            AfxMessageBox((std::to_string(nCount) + " 개의 오브젝트가 선택되었습니다.").c_str());
    }

    bool OnKeyDown(UINT nKey, POINT) override
    {
        if (nKey != VK_HOME)
            return false;
        // The document counts as modified only if something was really dropped; the key is used up
        // either way.
        if (Movie().DropObjectsOnTerrain(Doc().m_Group, GetGround()) > 0)
            OnMoved();
        return true;
    }

private:
    static CTwRealMovie& Movie() { return *Doc().m_Bridge.GetMovie(); }
    static RMGroundHeight GetGround()
    {
        return [](float x, float z) { return TerrainHeightAt(x, z, Doc().m_Map.m_File.m_Height); };
    }

    // An entry without an object must have a key.
    static CTwCross& GetFrame(const RM_SELECTION& selected) { return selected.pObject ? selected.pObject->Frame : selected.pKey->Frame; }

    static bool IsOnGroup(POINT point)
    {
        constexpr int nNear = 30;
        for (const RM_SELECTION& selected : Doc().m_Group) {
            POINT at;
            // The distance is measured on the screen: 29 pixels on both axes is a hit, 30 is not.
            // Entries that cannot be projected are passed over, and an empty group is not hit at
            // all.
            if (ProjectToView(*Doc().m_Scene.GetCamera(), GetFrame(selected).GetPosition(), GetView(Doc()), at) &&
                std::abs(at.x - point.x) < nNear && std::abs(at.y - point.y) < nNear)
                return true;
        }
        return false;
    }

    static void OnMoved()
    {
        // Frames were changed directly, so the camera keys are refreshed before the property
        // window reads the movie again.
        Movie().RefreshCameraKeys();
        Doc().SetModifiedFlag();
        CMainFrame::Get()->m_Property.Refresh();
    }
};

}

std::unique_ptr<CViewController> MakeController(VIEW_MODE mode, CGameViewWnd& view)
{
    switch (mode) {
    case MODE_OBJECT:
        return std::make_unique<CObjectController>(view);
    case MODE_AREA:
        return std::make_unique<CAreaController>(view);
    case MODE_EFFECT:
        return std::make_unique<CEffectPosController>(view);
    case MODE_SELECT:
        return std::make_unique<CSelectController>(view);
    // Any other mode gets the camera controller, so the result is not null.
    default:
        return std::make_unique<CCameraController>(view);
    }
}
