#pragma once

#include "SmartPtr.h"
#include "TWMapTypes.h"
#include "TWPropAttrFile.h"
#include "TWSkinList.h"
#include "d3dx9math.h"
#include "twcross.h"
#include "wintypes.h"

#include <memory>
#include <vector>

class CQmPassage;
class CQmPropCollisionMesh;
struct TWMapProp;

/// A type of props: its line of the skin list, the ground cells it covers and its loaded files.
struct PROP_TYPE_DATA : TWSkinListLine
{
    TWPropAttrRecord Ground;
    // Slots of the kernel, -1: not loaded
    int nSkinIndex = -1, nAniIndex = -1, nCollisionMeshIndex = -1;
};

/// What the map tells of a prop that it names.
struct PROP_NAMED_DATA
{
    char szName[64];
    int nParam1, nParam2;   // the first is the crew's unit row of a wall, the side of a trap
};

/// Something that stands on the stage. By itself it is plain scenery.
class CQmProp
{
public:
    /// Shows the prop of a map's record.
    CQmProp(int nTypeIndex, const PROP_TYPE_DATA& type, const TWMapProp& record);
    virtual ~CQmProp();
    CQmProp(const CQmProp&) = delete;
    CQmProp& operator=(const CQmProp&) = delete;

    virtual void Process() {}   // once per update, unless it is plain scenery
    virtual void Render();
    virtual void AddForce(const D3DXVECTOR3&) {}   // a speed, in physics units
    virtual bool IsBroken() { return false; }
    virtual const CQmPropCollisionMesh* GetCollisionMesh() const { return nullptr; }   // null: nobody walks on it
    virtual void Break() {}

    const PROP_TYPE_DATA* GetTypeData() const;
    bool IsBreakable() const;
    bool IsDynamic() const;
    const CTwCross& GetFrame() const { return m_Frame; }   // where the map has it, with its size
    int GetBookingCount() const;                           // places for a crew
    const float* GetBooking(int i) const;                  // x, y, z
    const D3DXMATRIX* GetEngineMatrix() const;
    /// The height of the surface on which units walk; false: none there.
    bool GetHeightAt(float x, float z, float* pHeight) const;
    /// Closes a passage in which it stands, until it opens or breaks.
    void AddPassage(CQmPassage* pPassage);
    /// Seen through in the next frame; it fades away and comes back in a few frames.
    void FadeTo(float fAlpha) { m_fWantedAlpha = fAlpha; }
    void DebugRenderCollisionMesh() const;

    D3DXVECTOR3 m_vPos;
    D3DXVECTOR3 m_vFiledPos;   // where the prop manager finds it
    int m_nTypeIndex;
    int m_nObjectIndex;   // -1: it cannot be shown
    float m_fRadius = 0;
    std::unique_ptr<PROP_NAMED_DATA> m_pNamedData;   // null: the map doesn't name it
    CSmartPtr m_hCrew;                               // the troop that stands on it

protected:
    void OpenGround();                     // under what is gone
    void Show(const D3DXMATRIX* pPlace);   // null: where it stands

    CTwCross m_Frame;
    std::vector<CQmPassage*> m_Passages;

private:
    float m_fAlpha = 1, m_fWantedAlpha = 1;
};
