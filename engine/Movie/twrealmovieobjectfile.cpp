// The records of an actor in the movie file.
#include "twdiagnostics.h"
#include "twrealmovieobject.h"
#include "winsystem.h"
#include <algorithm>

namespace {

// The plain values in file order, listed once for both directions. auto& binds to a const object
// in Save and to a writable one in Load, so moving an entry here changes the file format.
auto Values(auto& object, auto& bFoldersPrefixed)
{
    return std::tie(object.nYaw, object.nReserved[0], object.nReserved[1], object.nReserved[2], object.nObjectType, bFoldersPrefixed);
}

// Reads a count and then, for each track, its name and its data. The name has to come first
// because insert needs it to create the track, which then loads itself. A failed read ends the
// loop with false; tracks inserted before it are not taken out again here.
template <class T, class Insert>
bool LoadTracks(CTwDataStream* pStream, CRMObject* pObject, const char* szFailure, Insert insert)
{
    int nCount;
    if (!RMReadCount(pStream, nCount))
        return false;
    for (int i = 0; i < nCount; ++i) {
        CRMName name;
        if (!RMReadText(pStream, name))
            return false;
        T unnamed;   // reads the data of a track whose name is taken
        unnamed.pObject = pObject;
        // A null result is tolerated: the data is still read, or the next name would be taken from
        // the middle of this track.
        T* const pTrack = insert(name);
        TwAssert(pTrack != nullptr, szFailure);
        if (!(pTrack ? pTrack : &unnamed)->Load(pStream))
            return false;
    }
    return true;
}

}

// Name goes out first, but Load starts at SkinName, so whoever calls Load must already have read
// the name from the stream.
void CRMObject::Save(CTwDataStream* pStream) const
{
    for (const CRMName* pText : {&Name, &SkinName, &AniName})
        RMWriteText(pStream, *pText);
    RMWriteFrame(pStream, Frame);
    RMWriteBlock(pStream, Values(*this, m_bFoldersPrefixed));
    RMSaveAll(pStream, Acts, &CRMAct::Save);
    RMSaveAll(pStream, Lips, &CRMLip::Save);
    RMSaveAll(pStream, Faces, &CRMFace::Save);
}

bool CRMObject::Load(CTwDataStream* pStream)
{
    return RMReadText(pStream, SkinName) && RMReadText(pStream, AniName) && RMReadFrame(pStream, Frame) &&
           RMReadBlock(pStream, Values(*this, m_bFoldersPrefixed)) &&
           LoadTracks<CRMAct>(pStream, this, "Failed to insert an act", [this](const char* szName) { return InsertAct(szName); }) &&
           LoadTracks<CRMLip>(pStream, this, "Failed to insert an lip", [this](const char* szName) { return InsertLip(szName); }) &&
           LoadTracks<CRMFace>(pStream, this, "Failed to insert an face", [this](const char* szName) { return InsertFace(szName); });
}

void CRMObject::SaveLinks(CTwDataStream* pStream) const
{
    for (const CRMName& name : LinkedObjects)
        RMWriteText(pStream, name);
}

bool CRMObject::LoadLinks(CTwDataStream* pStream)
{
    for (CRMName& name : LinkedObjects)
        if (!RMReadText(pStream, name))
            return false;
    return true;
}

void CRMObject::SaveEx(CTwDataStream* pStream) const
{
    // LoadExBlock knows these by index: 0 is the link bones, 1 the folders and parts, 2 the lip
    // folders.
    pStream->WriteValue(3);   // blocks
    for (const CRMName& bone : LinkBones)
        RMWriteText(pStream, bone);

    RMWriteText(pStream, SkinFolder);
    RMWriteText(pStream, AniFolder);
    for (const CRMObjectPart& part : Parts) {
        pStream->WriteValue(part.nInUse);
        RMWriteText(pStream, part.Folder);
        RMWriteText(pStream, part.SkinName);
    }

    pStream->WriteValue(Lips.GetCount());
    for (const auto& [name, pLip] : Lips)
        pLip->SaveEx(pStream);
}

bool CRMObject::LoadEx(CTwDataStream* pStream)
{
    int nBlocks;
    if (!pStream->ReadValue(nBlocks))
        return false;
    // A file that announces 2 blocks gets indexes 0 and 1 read, and the lip folders keep what they
    // had.
    for (int i = 0; i < std::min(nBlocks, 3); ++i)
        if (!LoadExBlock(pStream, i))
            return false;
    return true;
}

bool CRMObject::LoadExBlock(CTwDataStream* pStream, int nBlock)
{
    if (nBlock == 2)
        return LoadLipFolders(pStream);
    if (nBlock == 0) {
        for (CRMName& bone : LinkBones)
            if (!RMReadText(pStream, bone))
                return false;
        return true;
    }
    if (!RMReadText(pStream, SkinFolder) || !RMReadText(pStream, AniFolder))
        return false;
    for (CRMObjectPart& part : Parts)
        if (!pStream->ReadValue(part.nInUse) || !RMReadText(pStream, part.Folder) || !RMReadText(pStream, part.SkinName))
            return false;
    return true;
}

bool CRMObject::LoadLipFolders(CTwDataStream* pStream)
{
    int nCount;
    if (!RMReadCount(pStream, nCount))
        return false;
    // Lip folders carry no names and are matched by position alone, so with a different count none
    // can be assigned. The records are still read into a throwaway lip to bring the stream to its
    // end, and loading goes on.
    if (nCount != Lips.GetCount()) {
        MessageBoxA(nullptr, "Lip 데이터 개수가 맞지 않습니다.", "Load Error", MB_OK);
        CRMLip skipped;
        for (int i = 0; i < nCount; ++i)
            if (!skipped.LoadEx(pStream))
                return false;
        return true;
    }
    for (const auto& [name, pLip] : Lips)
        if (!pLip->LoadEx(pStream))
            return false;
    return true;
}

void CRMObject::SaveBones(CTwDataStream* pStream) const { RMSaveAll(pStream, Bones, &CRMBone::Save); }

bool CRMObject::LoadBones(CTwDataStream* pStream)
{
    return LoadTracks<CRMBone>(pStream, this, "Failed to insert an bone", [this](const char* szName) { return InsertBone(szName); });
}
