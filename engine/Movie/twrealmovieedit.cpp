// What the movie's author does beside the commands: packages, lights, picking, and placing on the ground.
#include <algorithm>
#include <cstring>
#include "twbox.h"
#include "twkernel.h"
#include "twobjectmessages.h"
#include "twrealmovie.h"

namespace {

// The limit is exclusive and is compared with a distance cut to whole pixels, so 29.9 pixels still
// picks and 30 does not.
constexpr int PICK_DISTANCE = 30;   // pixels

// The result points into the list itself, so nobody may keep it while items are added or erased.
// The comparison is case-sensitive, the first match wins, and null means that no item has the
// name. A const list gives a const pointer through the decltype.
template <class List>
auto FindNamed(List& list, const char* szName) -> decltype(&list.front())
{
    const auto found = std::find_if(list.begin(), list.end(), [&](const auto& item) { return strcmp(item.Name, szName) == 0; });
    return found == list.end() ? nullptr : &*found;
}

/// Appends an item under the counter's next free name.
template <class List>
int CreateNamed(List& list, int& nCounter, const char* szPattern, char* szOut, int nSize)
{
    char szName[32];
    // Tries at most five names and moves the counter with each try. With the counter at 3 and
    // "PLight03" taken, the item becomes "PLight04" and the counter ends at 5.
    for (int nTaken = 0;; ++nTaken) {
        snprintf(szName, sizeof(szName), szPattern, nCounter++);
        // Five taken names end the search: nothing is appended and szOut stays untouched.
        if (nTaken == 5)
            return 0;
        if (!FindNamed(list, szName))
            break;
    }
    // Apart from its name the new item keeps its default values.
    list.emplace_back().Name = szName;
    CopyText(szOut, nSize, szName);
    return 1;
}

// Removes every item of that name, not just the first, and tells whether there was one. Pointers
// to such items must be dropped before.
template <class List>
bool DeleteNamed(List& list, const char* szName)
{
    return std::erase_if(list, [&](const auto& item) { return strcmp(item.Name, szName) == 0; }) > 0;
}

// pTracks chooses which tracks of each object are walked, so one body serves acts, lips, faces and
// bones. A negative start time marks a track without a place in time. Names are appended behind
// what the vector already holds, and only the number of new ones is returned.
template <class T>
int CollectUntimed(const CRMRecords<CRMObject>& objects, CRMRecords<T> CRMObject::*pTracks, std::vector<std::string>& names)
{
    const size_t nBefore = names.size();
    for (const auto& [name, pObject] : objects)
        for (const auto& [trackName, pTrack] : *pObject.*pTracks) {
            bool bListed = pTrack->fStartTime < 0;
            // Decided at compile time, so that the other track types need no HasFiles. A lip
            // without files is not listed.
            if constexpr (std::is_same_v<T, CRMLip>)
                bListed = bListed && pTrack->HasFiles();
            if (bListed)
                names.push_back(pTrack->GetDisplayName());
        }
    return int(names.size() - nBefore);
}

// A handle of -1 means that there is nothing to send the message to, so callers need not check it.
void ShowBox(int nObject, bool bOn)
{
    if (nObject != -1)
        Kernel().SendObjectMessage(nObject, OBJMSG_SHOW_BOX, bOn);
}

/// Hides the box around what was picked before; null: nothing was.
template <class T>
void HideBox(const T* pPicked)
{
    if (pPicked)
        ShowBox(pPicked->GetHandle(), false);
}

// Holds the matrix by reference, so it must not outlive the call that makes it.
struct ScreenPoint
{
    int nWidth, nHeight, x, y;
    const D3DXMATRIX& matrix;

    bool IsNear(const D3DXVECTOR3& position) const
    {
        D3DXVECTOR3 place;
        // TransformCoord also divides by w, which leaves x and y between -1 and 1 for what is on
        // the screen.
        D3DXVec3TransformCoord(&place, &position, &matrix);
        // Turns them into pixels. On a picture of 800 by 600, x = 0 gives 400 and y = 0.5 gives
        // 150, because y grows upwards here but downwards on the screen.
        const float dx = std::trunc((place.x + 1) * nWidth / 2) - x, dy = std::trunc((1 - place.y) * nHeight / 2) - y;
        // The depth must lie strictly between 0 and 1, or a place outside the view's depth range
        // could be picked through its projected x and y.
        return place.z > 0 && place.z < 1 && std::trunc(std::sqrt(dx * dx + dy * dy)) < PICK_DISTANCE;
    }
};

// An entry has either an object or a camera key. Without an object the key is used unchecked, so
// it must be set.
CTwCross& GetFrame(const RM_SELECTION& entry) { return entry.pObject ? entry.pObject->Frame : entry.pKey->Frame; }

// fHeight counts from the ground at the new x and z, not from zero.
void PutOnGround(CTwCross& frame, float x, float z, float fHeight, const RMGroundHeight& ground)
{
    frame.SetPosition(x, ground(x, z) + fHeight, z);
}

}

// Lists

CRMArea* CTwRealMovie::FindArea(const char* szName) { return FindNamed(m_Areas, szName); }
CRMLight* CTwRealMovie::FindLight(const char* szName) { return FindNamed(m_Lights, szName); }
CRMPointLight* CTwRealMovie::FindPointLight(const char* szName) { return FindNamed(m_PointLights, szName); }
CRMPackage* CTwRealMovie::FindPackage(const char* szName) { return FindNamed(m_Packages, szName); }

int CTwRealMovie::CreatePointLight(char* szName, int nSize)
{
    // The counter belongs to m_Info, which is saved with the movie, so the numbering goes on after
    // loading. The pattern pads to two digits: 7 gives "PLight07".
    return CreateNamed(m_PointLights, m_Info.nPointLightCounter, "PLight%02d", szName, nSize);
}

int CTwRealMovie::CreatePackage(char* szName, int nSize)
{
    return CreateNamed(m_Packages, m_Info.nPackageCounter, "Package%02d", szName, nSize);
}

bool CTwRealMovie::DeletePointLight(const char* szName) { return DeleteNamed(m_PointLights, szName); }

bool CTwRealMovie::DeletePackage(const char* szName)
{
    // Has to come before the deletion, since ForgetRecord needs the package while it still exists.
    if (const CRMPackage* pPackage = FindPackage(szName))
        ForgetRecord(pPackage);
    return DeleteNamed(m_Packages, szName);
}

int CTwRealMovie::CollectUntimedActs(std::vector<std::string>& names) const { return CollectUntimed(m_Objects, &CRMObject::Acts, names); }
int CTwRealMovie::CollectUntimedLips(std::vector<std::string>& names) const { return CollectUntimed(m_Objects, &CRMObject::Lips, names); }
int CTwRealMovie::CollectUntimedFaces(std::vector<std::string>& names) const { return CollectUntimed(m_Objects, &CRMObject::Faces, names); }
int CTwRealMovie::CollectUntimedBones(std::vector<std::string>& names) const { return CollectUntimed(m_Objects, &CRMObject::Bones, names); }

int CTwRealMovie::CollectUntimedEffects(std::vector<std::string>& names) const
{
    const size_t nBefore = names.size();
    // Events belong to the movie itself, so their plain key is listed, where object tracks give a
    // display name.
    for (const auto& [name, pEffect] : m_Effects)
        if (pEffect->fStartTime < 0)
            names.push_back(name);
    return int(names.size() - nBefore);
}

// Packages

CRMRecord* CTwRealMovie::FindItem(const CRMPackageItem& item) const
{
    switch (item.nType) {
    case RM_ITEM_EFFECT:
        return FindEffect(item.Name);
    case RM_ITEM_WAVE:
        return FindWave(item.Name);
    case RM_ITEM_LIP:
        return FindLip(item.Name);
    }
    return nullptr;
}

// nItem must be from 0 to ITEM_COUNT - 1; it is not checked. An unused slot gives null without a
// search, and a found record takes over the package's start in seconds and in frames together.
CRMRecord* CTwRealMovie::ApplyPackageSlot(const CRMPackage& package, int nItem)
{
    CRMRecord* const pRecord = package.Items[nItem].nUsed ? FindItem(package.Items[nItem]) : nullptr;
    if (pRecord)
        pRecord->SetStart(package.fStartTime, package.nStartFrame);
    return pRecord;
}

// Does not look at nUsed, so the record of a slot that was just switched off can still be
// released. A start of -1 puts it back among the untimed records that the Collect methods list.
CRMRecord* CTwRealMovie::ResetPackageSlot(const CRMPackage& package, int nItem)
{
    CRMRecord* const pRecord = FindItem(package.Items[nItem]);
    if (pRecord)
        pRecord->SetStart(-1, -1);
    return pRecord;
}

void CTwRealMovie::ApplyPackage(const CRMPackage& package)
{
    for (int i = 0; i < CRMPackage::ITEM_COUNT; ++i)
        ApplyPackageSlot(package, i);
}

// The whole movie

void CTwRealMovie::SetDataPath(const char* szBase, const char* szDocument)
{
    const std::string document = szDocument;
    const size_t nBase = strlen(szBase), nEnd = document.find_last_of("/\\");
    // A document outside the base, or directly in it, leaves m_DataPath as it was. The prefix must
    // match in case and in the kind of slash.
    if (nEnd != std::string::npos && nEnd > nBase && document.starts_with(szBase))
        m_DataPath = document.substr(nBase + 1, nEnd - nBase - 1).c_str();
}

void CTwRealMovie::ConvertTo40Fps()
{
    // Generic, because the four containers hold different record types. Packages stand in a plain
    // list without keys and get their own loop.
    const auto convert = [](auto& records) {
        for (const auto& [name, pRecord] : records)
            pRecord->ConvertTo40Fps();
    };
    convert(m_Objects);
    convert(m_Waves);
    convert(m_Cameras);
    convert(m_Effects);
    for (CRMPackage& package : m_Packages)
        package.ConvertTo40Fps();
}

// Picking

CRMObject* CTwRealMovie::PickObjectByRay(const D3DXVECTOR3& direction, const D3DXVECTOR3& origin)
{
    HideBox(m_pPickedObject);
    for (const auto& [name, pObject] : m_Objects) {
        if (pObject->GetHandle() == -1)
            continue;
        // The answer is the address of the box as a number; an object without one cannot be
        // picked.
        const auto* pBox = reinterpret_cast<const AABB*>(Kernel().SendObjectMessage(pObject->GetHandle(), OBJMSG_GET_MESH_BOX));
        if (!pBox)
            continue;
        const D3DXVECTOR3 size = pBox->vMax - pBox->vMin;
        // Squared radius of a sphere around the object's position, from half the diagonal of the
        // box's ground plan. A box of 60 by 80 gives (3600 + 6400) / 4 = 2500, so 50. Its height
        // does not count.
        const float fRadiusSq = (size.x * size.x + size.z * size.z) / 4;
        const D3DXVECTOR3 way = pObject->Frame.GetPosition() - origin;
        const float fAlong = D3DXVec3Dot(&way, &direction), fDistanceSq = D3DXVec3Dot(&way, &way);
        // A sphere behind the origin is missed, unless the origin lies inside it.
        const bool bBehind = fAlong < 0 && fDistanceSq > fRadiusSq;
        // By Pythagoras this is the squared distance of the centre from the ray. For a way of (50,
        // 0, 100) along z it is 12500 - 10000 = 2500, which just hits a radius of 50.
        if (!bBehind && fDistanceSq - fAlong * fAlong <= fRadiusSq)
            return m_pPickedObject = pObject.get();
    }
    return nullptr;
}

// Tests the projected position of each object and not its size, and leaves out those that do not
// stand by themselves. The first near enough wins, even if another is closer.
CRMObject* CTwRealMovie::PickObjectAtScreen(int nWidth, int nHeight, int x, int y, const D3DXMATRIX& matrix)
{
    HideBox(m_pPickedObject);
    const ScreenPoint point{nWidth, nHeight, x, y, matrix};
    for (const auto& [name, pObject] : m_Objects)
        if (pObject->StandsByItself() && point.IsNear(pObject->Frame.GetPosition()))
            return m_pPickedObject = pObject.get();
    return nullptr;
}

CRMEffect* CTwRealMovie::PickEffectAtScreen(int nWidth, int nHeight, int x, int y, const D3DXMATRIX& matrix)
{
    const ScreenPoint point{nWidth, nHeight, x, y, matrix};
    // Only these two types can be picked by their place; the rest are passed over.
    for (const auto& [name, pEffect] : m_Effects)
        if ((pEffect->nType == RM_EVENT_CMD_FX || pEffect->nType == RM_EVENT_FX) && point.IsNear(pEffect->Frame.GetPosition()))
            return m_pPickedEffect = pEffect.get();
    return nullptr;
}

// The point goes in as the place to search and comes back as the exact position of the key.
// Without a hit, point and nKey stay unchanged.
CRMCamera* CTwRealMovie::PickCameraKey(D3DXVECTOR3& point, int& nKey)
{
    constexpr float fReach = 50;
    HideBox(m_pPickedCamera);
    for (const auto& [name, pCamera] : m_Cameras)
        for (int i = 0; i < pCamera->GetKeyCount(); ++i) {
            const D3DXVECTOR3 position = pCamera->GetKey(i)->Frame.GetPosition();
            // Measured on the ground plane only, so the height of a camera does not matter. An
            // offset of 30 and 40 is exactly 50 and therefore out of reach.
            if (std::hypot(position.x - point.x, position.z - point.z) >= fReach)
                continue;
            point = position;
            nKey = i;
            return m_pPickedCamera = pCamera.get();
        }
    return nullptr;
}

// Groups on the ground

int CTwRealMovie::SelectInRect(float fMinX, float fMaxX, float fMinZ, float fMaxZ, std::vector<RM_SELECTION>& selection,
                               const RMGroundHeight& ground)
{
    const size_t nBefore = selection.size();
    const auto isInside = [=](const D3DXVECTOR4& p) { return p.x >= fMinX && p.x <= fMaxX && p.z >= fMinZ && p.z <= fMaxZ; };
    // Height above the ground, kept so that later moves can follow the terrain: y = 130 over
    // ground 100 is stored as 30, and over ground 80 it becomes y = 110.
    const auto heightOf = [&](const D3DXVECTOR4& p) { return p.y - ground(p.x, p.z); };
    for (const auto& [name, pObject] : m_Objects)
        if (isInside(pObject->Frame.m_Position)) {
            selection.push_back({pObject.get(), nullptr, heightOf(pObject->Frame.m_Position)});
            ShowBox(pObject->GetHandle(), true);
        }
    for (const auto& [name, pCamera] : m_Cameras) {
        // One key inside is enough to take all keys of the camera, so that its whole path moves
        // together.
        bool bInside = false;
        for (int i = 0; i < pCamera->GetKeyCount(); ++i)
            bInside = bInside || isInside(pCamera->GetKey(i)->Frame.m_Position);
        for (int i = 0; bInside && i < pCamera->GetKeyCount(); ++i)
            selection.push_back({nullptr, pCamera->GetKey(i), heightOf(pCamera->GetKey(i)->Frame.m_Position)});
    }
    return int(selection.size() - nBefore);
}

// Uses the height stored at selection time, not the present one, so repeated moves over hills do
// not add up errors.
int CTwRealMovie::MoveSelection(std::vector<RM_SELECTION>& selection, float dx, float dz, const RMGroundHeight& ground)
{
    for (const RM_SELECTION& entry : selection) {
        CTwCross& frame = GetFrame(entry);
        PutOnGround(frame, frame.m_Position.x + dx, frame.m_Position.z + dz, entry.fHeight, ground);
    }
    return int(selection.size());
}

int CTwRealMovie::KeepSelectionOnTerrain(std::vector<RM_SELECTION>& selection, const RMGroundHeight& ground)
{
    // With no shift, x and z stay and only y is worked out again from the ground.
    return MoveSelection(selection, 0, 0, ground);
}

// Puts objects right on the ground, whatever height they were selected with. Camera keys stay
// where they are and are not counted.
int CTwRealMovie::DropObjectsOnTerrain(std::vector<RM_SELECTION>& selection, const RMGroundHeight& ground)
{
    int nObjects = 0;
    for (const RM_SELECTION& entry : selection)
        if (entry.pObject) {
            const D3DXVECTOR3 position = entry.pObject->Frame.GetPosition();
            PutOnGround(entry.pObject->Frame, position.x, position.z, 0, ground);
            ++nObjects;
        }
    return nObjects;
}

// Hides the boxes only; the entries stay in the vector until the caller clears it.
int CTwRealMovie::ClearSelectionMarks(std::vector<RM_SELECTION>& selection)
{
    int nObjects = 0;
    for (const RM_SELECTION& entry : selection)
        if (entry.pObject) {
            ShowBox(entry.pObject->GetHandle(), false);
            ++nObjects;
        }
    return nObjects;
}

// Works on all objects of the movie, independent of any selection list.
void CTwRealMovie::SetObjectsSelected(bool bOn)
{
    for (const auto& [name, pObject] : m_Objects)
        ShowBox(pObject->GetHandle(), bOn);
}

void CTwRealMovie::SetObjectsBoxCull(bool bOn)
{
    for (const auto& [name, pObject] : m_Objects)
        if (pObject->GetHandle() != -1)
            Kernel().SendObjectMessage(pObject->GetHandle(), OBJMSG_SET_BOX_CULL, bOn);
}
