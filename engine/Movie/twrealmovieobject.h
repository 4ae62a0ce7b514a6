#pragma once
#include <optional>
#include "d3dx9math.h"
#include "twrealmovietrack.h"

class CTwAniObject;
class CTwRealMovie;
struct PHYSICS_DATA_CONTAINER;

/// A piece of cloth or the like that hangs on an actor and moves by itself.
struct CRMObjectPart
{
    int nSkin = -1;
    int nObject = -1;
    CRMName SkinName;
    CRMName Folder;   // of the skin and of the physics description beside it
    int nInUse = 0;
};

/// An actor of the movie: what it looks like, where it stands, and what it does when.
class CRMObject
{
public:
    static constexpr int LINK_COUNT = 10;
    static constexpr int PART_COUNT = 8;
    static constexpr int PLAYER_WEAPON = 3;   // an object type

    explicit CRMObject(CTwRealMovie& movie) : m_Movie(movie) {}
    ~CRMObject();
    CRMObject(const CRMObject&) = delete;
    CRMObject& operator=(const CRMObject&) = delete;

    CRMName Name;
    CRMName SkinName;
    CRMName AniName;   // empty: the actor does not move
    CRMName SkinFolder;
    CRMName AniFolder;
    CTwCross Frame;
    int nYaw = 0;   // 0 to 1023
    int nReserved[3] = {};
    int nObjectType = 0;
    CRMName LinkedObjects[LINK_COUNT];   // hang on the bones of the same index
    CRMName LinkBones[LINK_COUNT];
    CRMObjectPart Parts[PART_COUNT];
    CRMRecords<CRMAct> Acts;
    CRMRecords<CRMLip> Lips;
    CRMRecords<CRMFace> Faces;
    CRMRecords<CRMBone> Bones;

    // Tracks. Inserting returns null, renaming and deleting false, when the name is taken or unknown.
    CRMAct* InsertAct(const char* szName) { return Insert(Acts, szName, "Act"); }
    CRMLip* InsertLip(const char* szName) { return Insert(Lips, szName, "Lip"); }
    CRMFace* InsertFace(const char* szName) { return Insert(Faces, szName, "Face"); }
    CRMBone* InsertBone(const char* szName) { return Insert(Bones, szName, "Bone"); }
    CRMAct* FindAct(const char* szName) const { return Acts.Find(szName); }
    CRMLip* FindLip(const char* szName) const { return Lips.Find(szName); }
    CRMFace* FindFace(const char* szName) const { return Faces.Find(szName); }
    CRMBone* FindBone(const char* szName) const { return Bones.Find(szName); }
    bool RenameAct(const char* szOld, const char* szNew) { return Acts.Rename(szOld, szNew); }
    bool RenameLip(const char* szOld, const char* szNew) { return Lips.Rename(szOld, szNew); }
    bool RenameFace(const char* szOld, const char* szNew) { return Faces.Rename(szOld, szNew); }
    bool RenameBone(const char* szOld, const char* szNew) { return Bones.Rename(szOld, szNew); }
    bool DeleteAct(const char* szName) { return Delete(Acts, szName); }
    bool DeleteLip(const char* szName) { return Delete(Lips, szName); }
    bool DeleteFace(const char* szName) { return Delete(Faces, szName); }
    bool DeleteBone(const char* szName) { return Delete(Bones, szName); }

    // What the actor looks like. File names are relative to the kernel's current directory, which must be "Data".
    /// Recreates the engine object. 0, -1 without skin, -2 when the animation cannot be loaded.
    int CreateNewObject();
    /// 0: the part has no skin, or cannot be attached, which the user is told.
    int LoadPart(int nPart);
    int LoadParts();
    struct Look   // what the user has chosen of it
    {
        bool bTranslucent;
        int nPartsInUse[PART_COUNT];
    };
    Look GetLook() const;
    int Recreate() { return Recreate(GetLook()); }
    int Recreate(const Look& look);
    bool HasAllFiles() const;
    int DeleteParts(int nPart);
    void RemoveEngineObject();
    /// Deletes the engine object and gives back the skins and the animations that it used.
    void RemoveSkinNObj();
    void SetSkinIndex(int nSkin);
    int GetSkinIndex() const { return m_nSkin; }
    int GetHandle() const { return m_nObject; }   // -1: none
    int LoadLipData();                            // returns how many lips have keys now

    // Where it stands
    /// Has the engine object drawn in this frame, unless an event hides it.
    void SubmitFrame();
    void Hide(bool bHidden) { m_bHidden = bHidden; }
    /// Shows it at a place where it was dropped; null: at its own again, which stays as it is.
    void Drop(const D3DXMATRIX* pPlace);
    bool IsDropped() const { return m_bDropped; }
    bool StandsByItself() const;   // false: another object carries it, or has dropped it
    void RotateYaw(int nSteps);
    void SetYaw(int nSteps);
    bool IsInRect(float fMinX, float fMaxX, float fMinZ, float fMaxZ) const;
    D3DXVECTOR3 GetRootPosition() const;
    void LinkObject(const CRMObject& other, const char* szBone);
    void UnlinkObject(int nHandle);

    // How it is drawn
    void ToggleTranslucent();
    void SetAlphaBlend(float fAlpha, int nOperation, int nSource, int nDest);   // an event's; Direct3D codes
    void ResetAlphaBlend();
    void ClearBoneOffsets();   // those of "Use Bone" events

    // What it does at a frame of the movie. The updates return the number of records that apply.
    CTwAniObject* GetAniObject() const;   // null: it does not move
    int GetAniCount() const;
    int GetAniFrameCount(int nAnimation) const;   // -1 for an unknown animation
    float GetAniSeconds(int nAnimation) const;
    int UpdateActs(int nFrame);   // when none applies, the one that ended last still shows
    int UpdateFaces(int nFrame);
    int UpdateLips(int nFrame);
    /// Shows the act that the last update has found for the present frame.
    void ApplyCurrentAct();

    void ConvertTo40Fps();
    void AddDataFolderPrefix();

    // The movie file's records; Load starts after the name.
    void Save(CTwDataStream* pStream) const;
    bool Load(CTwDataStream* pStream);
    void SaveLinks(CTwDataStream* pStream) const;
    bool LoadLinks(CTwDataStream* pStream);
    void SaveEx(CTwDataStream* pStream) const;
    bool LoadEx(CTwDataStream* pStream);
    void SaveBones(CTwDataStream* pStream) const;
    bool LoadBones(CTwDataStream* pStream);

private:
    struct ActState
    {
        int nAnimation = 0;
        float fFrame = 0;
    };

    template <class T>
    T* Insert(CRMRecords<T>& records, const char* szName, const char* szKind);
    template <class T>
    bool Delete(CRMRecords<T>& records, const char* szName);
    struct Blending
    {
        bool bOn;
        float fAlpha;
        int nOperation, nSource, nDest;

        bool operator==(const Blending&) const = default;
    };

    void ShowBlending(bool bTranslucent, const std::optional<Blending>& event);
    void ApplyBlending(int nObject);   // of the actor or of a part
    PHYSICS_DATA_CONTAINER* LoadPhysicsData(const char* szPath);
    bool LoadExBlock(CTwDataStream* pStream, int nBlock);
    bool LoadLipFolders(CTwDataStream* pStream);

    CTwRealMovie& m_Movie;
    int m_bFoldersPrefixed = 0;
    int m_nSkin = -1;
    int m_nAni = -1;
    int m_nObject = -1;
    std::vector<PHYSICS_DATA_CONTAINER*> m_PhysicsData;   // the program's, returned to it
    ActState m_CurrentAct;
    std::map<std::pair<int, int>, Blending> m_SkinBlending;   // by engine object and sub-mesh; empty: as it is drawn
    std::optional<Blending> m_EventBlending;
    bool m_bTranslucent = false;
    bool m_bHidden = false;
    bool m_bDropped = false;
    D3DXMATRIX m_DropPlace;
};
