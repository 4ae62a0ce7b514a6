/*
 * Gives the tool access to the movie that the kernel holds, and translates between the tool's
 * entities, timeline signals and engine records. The lookups ask for the movie anew at each call
 * and return null, zero or nothing when there is none. ResetMovie and LoadMovie exchange the movie
 * and then let Prepare set its physics hooks.
 */
#include "TWRTMEngineBridge.h"
#include "QmPhysicsLoader.h"
#include "twkernel.h"

CTwRealMovie* CTWRTMEngineBridge::GetMovie()
{
    const CTwKernel* pKernel = CTwKernel::GetInstance();
    return pKernel ? pKernel->GetRealMovie() : nullptr;
}

intptr_t CTWRTMEngineBridge::SendMovieCommand(int nCommand, RM_COMMAND_PARAM& param, intptr_t nValue)
{
    CTwRealMovie* pMovie = GetMovie();
    // The engine takes plain integers, so param travels as its address and has to live until the
    // call returns.
    return pMovie ? pMovie->ExecuteCommand(nCommand, reinterpret_cast<intptr_t>(&param), nValue) : 0;
}

CRMRecord* CTWRTMEngineBridge::FindRecord(int nKind, const std::string& fullName)
{
    CTwRealMovie* pMovie = GetMovie();
    return pMovie ? reinterpret_cast<CRMRecord*>(
                        pMovie->ExecuteCommand(RM_CMD_FIND_BY_KIND, nKind, reinterpret_cast<intptr_t>(fullName.c_str())))
                  : nullptr;
}

CRMRecord* CTWRTMEngineBridge::GetRecord(const MovieEntity& entity)
{
    const EntityCommands* pCommands = FindCommands(entity.nKind);
    const CTwRealMovie* pMovie = GetMovie();
    // A kind without nSignal has no place on the timeline.
    if (!pMovie || !pCommands || !pCommands->nSignal)
        return nullptr;
    if (!entity.IsTrack())
        return FindRecord(pCommands->nSignal, entity.strName);
    // Names of tracks are looked up within their owner, so the object has to be found first.
    const CRMObject* pObject = pMovie->FindObject(entity.strOwner.c_str());
    const char* szName = entity.strName.c_str();
    if (!pObject)
        return nullptr;
    switch (entity.nKind) {
    case ENTITY_ACT:
        return pObject->FindAct(szName);
    case ENTITY_LIP:
        return pObject->FindLip(szName);
    case ENTITY_FACE:
        return pObject->FindFace(szName);
    default:
        return pObject->FindBone(szName);
    }
}

std::string CTWRTMEngineBridge::GetRecordName(const TIMELINE_SIGNAL& signal)
{
    return signal.nKind == RM_KIND_BONE || !signal.pTarget ? std::string() : GetFullName(GetEntity(signal));
}

MovieEntity CTWRTMEngineBridge::GetEntity(const TIMELINE_SIGNAL& signal)
{
    if (!signal.pTarget)
        return {};
    MovieEntity entity = {GetSignalEntity(signal.nKind), signal.pTarget->Name.c_str()};
    // A track's name alone does not identify it; GetRecord needs the owner too.
    if (entity.IsTrack())
        entity.strOwner = static_cast<const CRMTrack*>(signal.pTarget)->pObject->Name;
    return entity;
}

void CTWRTMEngineBridge::Prepare()
{
    // The hooks belong to the movie, not to the kernel, so each new movie needs them again. There
    // must be a movie by now.
    CTwRealMovie* pMovie = GetMovie();
    pMovie->m_pfnLoadPhysics = QmPhysicsLoader::GetPhysicsData;
    pMovie->m_pfnClearPhysics = [](PHYSICS_DATA_CONTAINER* pData) { QmPhysicsLoader::ReleasePhysicsData(pData); };
}

void CTWRTMEngineBridge::ResetMovie()
{
    Kernel().NewMovie();
    Prepare();
}

void CTWRTMEngineBridge::LoadMovie(CTwDataStream& stream)
{
    CTwKernel& kernel = Kernel();
    kernel.ReleaseMovie();
    kernel.LoadMovie(&stream);
    Prepare();
    // Comes after Prepare, so that the physics hooks are in place when the data is allocated.
    GetMovie()->AllocateData();
}

void CTWRTMEngineBridge::Release()
{
    if (CTwRealMovie* pMovie = GetMovie())
        pMovie->Reset();
    QmPhysicsLoader::ClearAllCaches();
}
