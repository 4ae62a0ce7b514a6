#pragma once

#include "twpooled.h"
#include "SmartPtr.h"
#include "twcross.h"

#include <cstdint>
#include <string>

// Each object keeps its world matrix twice: updates write one copy, frames read the other. The pass that ends an update swaps
// them, so frames show the last update, however many follow it.
extern int g_nLogicBuffer, g_nRenderBuffer;

/// Whatever the game moves and draws on its own: units, items, missiles, cameras.
class CQmBaseObject : public CTwPooled
{
public:
    explicit CQmBaseObject(const CTwCross* pFrame = nullptr);
    CQmBaseObject(const CQmBaseObject&) = delete;
    CQmBaseObject& operator=(const CQmBaseObject&) = delete;

    virtual ~CQmBaseObject();
    virtual void Process() {}
    virtual void PostProcess() {}
    virtual void UpdateMatrix();
    /// Shows at once where the object is, while no updates pass over all.
    void ShowWhileStill();
    virtual void Render();
    virtual intptr_t ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t p3);
    /// Turns to where the stick points as that player's camera sees it. pStick: x, y.
    virtual void MoveByDirection(const int* pStick, int nCamera);
    virtual void DebugRender() {}

    /// Shows a skin; as a sky box it takes the place of the old sky.
    bool CreateEngineObject(int nSkin, bool bSkyBox);

    // Passes over all objects that are enabled.
    static void ProcessAll();
    static void PostProcessAll();   // also deletes the marked ones
    static void RenderAll();
    static void DebugRenderAll();
    static void ReleaseAll();   // deletes every object, enabled or not
    static void ResetBuffers();

    static CSmartPtrList s_ObjectMng;

    int m_nObjectIndex = -1;   // of the engine's object; -1: none
    bool m_bEnable = true;
    bool m_bDelete = false;   // PostProcessAll deletes it
    CTwCross m_Cross;
    D3DXMATRIX m_matBase;   // applied before the frame: a unit's size
    CSmartPtr m_Handle;

protected:
    /// The stick's direction on the ground, turned by the camera; false at rest.
    static bool GetStickDirection(const int* pStick, int nCamera, D3DXVECTOR3* pDirection);

    D3DXMATRIX m_matWorld[2];
};

/// Null for an empty pair and for a deleted object.
inline CQmBaseObject* ToObject(const CSmartPtr& ptr) { return static_cast<CQmBaseObject*>(CQmBaseObject::s_ObjectMng.Find(ptr)); }

/// Creates an object of the game and returns its pair. It is deleted once m_bDelete is set, or at the end of the stage.
template <class T>
CSmartPtr CreateGameObject(const CTwCross* pFrame)
{
    T* pObject = new T(pFrame);
    pObject->m_Handle = CQmBaseObject::s_ObjectMng.Register(static_cast<CQmBaseObject*>(pObject));
    return pObject->m_Handle;
}

/// Of a skin that cannot be loaded, as seen from the current folder: its mesh, an effect or part of one, or the skin itself.
std::string FindBrokenFile(const std::string& skin);
