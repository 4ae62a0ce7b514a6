// The numbered commands through which a movie is edited.
#include <algorithm>
#include "twfolder.h"
#include "twmessagetable.h"
#include "twrealmovie.h"
#include "twrealmoviecommands.h"

namespace {

/// The second value of a command: a number, a text, or where a number is read from or written to.
struct Argument
{
    intptr_t nValue;

    int Int() const { return int(nValue); }
    const char* Text() const { return nValue ? reinterpret_cast<const char*>(nValue) : ""; }
    float Float() const { return nValue ? *reinterpret_cast<const float*>(nValue) : 0; }
    template <class T>
    void Put(T value) const
    {
        if (nValue)
            *reinterpret_cast<T*>(nValue) = value;
    }
    void PutName(const CRMName& name) const
    {
        if (nValue)
            CopyText(reinterpret_cast<char*>(nValue), 64, name);
    }
};

template <class T>
CRMRecords<T>& GetTracks(CRMObject& object)
{
    if constexpr (std::is_same_v<T, CRMAct>)
        return object.Acts;
    else if constexpr (std::is_same_v<T, CRMLip>)
        return object.Lips;
    else if constexpr (std::is_same_v<T, CRMFace>)
        return object.Faces;
    else
        return object.Bones;
}

/// A track needs both names.
template <class T>
T* Find(const CTwRealMovie& movie, const char* szName, const char* szTrack)
{
    if constexpr (std::is_base_of_v<CRMTrack, T>) {
        CRMObject* const pObject = movie.FindObject(szName);
        return pObject ? GetTracks<T>(*pObject).Find(szTrack) : nullptr;
    } else if constexpr (std::is_same_v<T, CRMObject>) {
        return movie.FindObject(szName);
    } else if constexpr (std::is_same_v<T, CRMWave>) {
        return movie.FindWave(szName);
    } else if constexpr (std::is_same_v<T, CRMCamera>) {
        return movie.FindCamera(szName);
    } else {
        return movie.FindEffect(szName);
    }
}
template <class T>
T* Find(const CTwRealMovie& movie, const RM_COMMAND_PARAM& param)
{
    return Find<T>(movie, param.szName, param.szName2);
}

void* FindByKind(CTwRealMovie& movie, int nKind, const char* szName)
{
    const std::string name = szName;
    const size_t nCut = name.find("::");
    const std::string track = name.substr(0, nCut), object = nCut == std::string::npos ? "" : name.substr(nCut + 2);
    switch (nKind) {
    case RM_KIND_ACT:
        return Find<CRMAct>(movie, object.c_str(), track.c_str());
    case RM_KIND_LIP:
        return Find<CRMLip>(movie, object.c_str(), track.c_str());
    case RM_KIND_FACE:
        return Find<CRMFace>(movie, object.c_str(), track.c_str());
    case RM_KIND_BONE:
        return Find<CRMBone>(movie, object.c_str(), track.c_str());
    case RM_KIND_WAVE:
        return movie.FindWave(szName);
    case RM_KIND_CAMERA:
        return movie.FindCamera(szName);
    case RM_KIND_EFFECT:
        return movie.FindEffect(szName);
    case RM_KIND_PACKAGE:
        return movie.FindPackage(szName);
    }
    return nullptr;
}

template <class T, class Insert>
int NewTrack(const CTwRealMovie& movie, const RM_COMMAND_PARAM& param, Argument name, const char* szPattern, Insert insert)
{
    CRMObject* const pObject = movie.FindObject(param.szName);
    if (!pObject)
        return 0;
    const CRMRecords<T>& tracks = GetTracks<T>(*pObject);
    const T* pTrack = insert(*pObject, tracks.MakeName(szPattern, tracks.GetCount()));
    if (!pTrack)
        return 0;
    name.PutName(pTrack->Name);
    return 1;
}

int PutNewName(const CRMRecord* pRecord, Argument name)
{
    if (pRecord)
        name.PutName(pRecord->Name);
    return pRecord != nullptr;
}

template <class T>
int List(const CRMRecords<T>& records, Argument list)
{
    for (const auto& [name, pRecord] : records)
        reinterpret_cast<std::vector<void*>*>(list.nValue)->push_back(pRecord.get());
    return records.GetCount();
}

// What can be read beside the record itself, its start time and its start frame
template <class T>
using Reader = TwMessageTable<const T&, const RM_COMMAND_PARAM&, const Argument&>;

const Reader<CRMObject> READ_OBJECT = {
    {RMT_SKIN, [](const CRMObject& object, auto&, const Argument& out) { out.Put(object.SkinName.c_str()); }},
    {RMT_ANI_FILE, [](const CRMObject& object, auto&, const Argument& out) { out.Put(object.AniName.c_str()); }},
    {RMT_ANI_COUNT, [](const CRMObject& object, auto&, const Argument& out) { out.Put(object.GetAniCount()); }},
};
const Reader<CRMAct> READ_ACT = {{RMT_ANIMATION, [](const CRMAct& act, auto&, const Argument& out) { out.Put(act.nAnimation); }}};
const Reader<CRMLip> READ_LIP = {
    {RMT_LIP_FILE, [](const CRMLip& lip, auto&, const Argument& out) { out.Put(lip.LipFile.c_str()); }},
    {RMT_WAVNAME, [](const CRMLip& lip, auto&, const Argument& out) { out.Put(lip.WaveName.c_str()); }},
};
const Reader<CRMFace> READ_FACE = {
    {RMT_ANIMATION, [](const CRMFace& face, auto&, const Argument& out) { out.Put(face.nAnimation); }},
    {RMT_FACE_NAME, [](const CRMFace& face, auto&, const Argument& out) { out.Put(&face); }},
};
const Reader<CRMBone> READ_BONE = {
    {RMT_BONE_NAME, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.Name.c_str()); }},
    {RMT_BONE_VALUE, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.nValue); }},
    {RMT_BONE_FLOATS, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.fValues[0]); }},
    {RMT_BONE_FLOATS + 1, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.fValues[1]); }},
    {RMT_BONE_FLOATS + 2, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.fValues[2]); }},
    {RMT_BONE_FLOAT, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.fValue); }},
};
const Reader<CRMWave> READ_WAVE = {};
const Reader<CRMCamera> READ_CAMERA = {
    {RMT_CAMERA_FRAME, [](const CRMCamera& camera, auto&, const Argument& out) { out.Put(&camera.Frame); }},
    {RMT_CAMERA_KEY, [](const CRMCamera& camera, auto& param, const Argument& out) { out.Put(camera.GetKey(param.nValue)); }},
    {RMT_CAMERA_KEY_COUNT, [](const CRMCamera& camera, auto&, const Argument& out) { out.Put(camera.GetKeyCount()); }},
};
const Reader<CRMEffect> READ_EFFECT = {
    {RMT_EFFECT_VALUE, [](const CRMEffect& effect, auto&, const Argument& out) { out.Put(effect.nValue); }},
    {RMT_EFFECT_PARAMS, [](const CRMEffect& effect, auto&, const Argument& out) { out.Put(effect.nParams[0]); }},
    {RMT_EFFECT_PARAMS + 1, [](const CRMEffect& effect, auto&, const Argument& out) { out.Put(effect.nParams[1]); }},
    {RMT_EFFECT_PARAMS + 2, [](const CRMEffect& effect, auto&, const Argument& out) { out.Put(effect.nParams[2]); }},
};

template <class T>
intptr_t Read(const CTwRealMovie& movie, RM_COMMAND_PARAM& param, Argument out, const Reader<T>& reader)
{
    const T* pRecord = Find<T>(movie, param);
    if (!pRecord)
        return 0;
    if constexpr (std::is_base_of_v<CRMRecord, T>) {
        param.nResult = reinterpret_cast<intptr_t>(pRecord);
        switch (param.nProperty) {
        case RMT_RECORD:
            out.Put(pRecord);
            return 1;
        case RMT_STARTTIME:
            out.Put(pRecord->fStartTime);
            return 1;
        case RMT_STARTFRAME:
            out.Put(pRecord->nStartFrame);
            return 1;
        }
    }
    const auto answer = reader.Find(param.nProperty);
    return answer ? answer(*pRecord, param, out) : 0;
}

}

/// What can be written. The tables stand here because they reach into the movie.
struct CTwRealMovie::Commands
{
    template <class T>
    using Writer = TwMessageTable<CTwRealMovie&, T&, RM_COMMAND_PARAM&, const Argument&>;

    static const Writer<CRMObject> WRITE_OBJECT;
    static const Writer<CRMAct> WRITE_ACT;
    static const Writer<CRMLip> WRITE_LIP;
    static const Writer<CRMFace> WRITE_FACE;
    static const Writer<CRMBone> WRITE_BONE;
    static const Writer<CRMWave> WRITE_WAVE;
    static const Writer<CRMCamera> WRITE_CAMERA;
    static const Writer<CRMEffect> WRITE_EFFECT;
    static const TwMessageTable<CTwRealMovie&, RM_COMMAND_PARAM&, const Argument&> ALL;

    template <class T>
    static intptr_t Write(CTwRealMovie& movie, RM_COMMAND_PARAM& param, const Argument& value, const Writer<T>& writer)
    {
        T* const pRecord = Find<T>(movie, param);
        const auto answer = writer.Find(param.nProperty);
        if (!pRecord || !answer)
            return 0;
        if constexpr (!std::is_same_v<T, CRMObject>)   // there it names the link slot
            param.nResult = reinterpret_cast<intptr_t>(pRecord);
        return answer(movie, *pRecord, param, value);
    }

    static int SetLinked(CRMName (&pNames)[CRMObject::LINK_COUNT], intptr_t nSlot, const char* szName)
    {
        if (nSlot < 0 || nSlot >= CRMObject::LINK_COUNT)
            return 0;
        pNames[nSlot] = szName;
        return 1;
    }
    static int Link(const CTwRealMovie& movie, CRMObject& object, intptr_t nSlot)
    {
        if (nSlot < 0 || nSlot >= CRMObject::LINK_COUNT)
            return 0;
        const CRMObject* pLinked = movie.FindObject(object.LinkedObjects[nSlot]);
        if (pLinked && !object.LinkBones[nSlot].IsEmpty())
            object.LinkObject(*pLinked, object.LinkBones[nSlot]);
        return 1;
    }
    static int Unlink(const CTwRealMovie& movie, CRMObject& object, intptr_t nSlot, int nForget)
    {
        if (nSlot < 0 || nSlot >= CRMObject::LINK_COUNT)
            return 0;
        if (const CRMObject* pLinked = movie.FindObject(object.LinkedObjects[nSlot]))
            object.UnlinkObject(pLinked->GetHandle());
        if (nForget == 1)
            object.LinkedObjects[nSlot] = "";
        if (nForget == 2)
            object.LinkBones[nSlot] = "";
        return 1;
    }
    static int LoadCamera(CTwRealMovie& movie, CRMCamera& camera)
    {
        const CTwFolder folder("Data");
        camera.LoadBoneCamera();
        camera.CreateCameraObject();
        if (movie.m_Cameras.GetCount() == 1)
            movie.m_pCurrentCamera = &camera;
        return 1;
    }
    template <class Change>
    static int ChangeKey(const CRMCamera& camera, const RM_COMMAND_PARAM& param, Change change)
    {
        CRMCameraKey* const pKey = camera.GetKey(param.nValue);
        if (pKey)
            change(*pKey);
        return pKey != nullptr;
    }
    static void SetTarget(CTwRealMovie& movie, CRMEffect& effect, const char* szTarget)
    {
        effect.Target = szTarget;
        effect.pCamera = effect.nType == RM_EVENT_USE_CAMERA ? movie.FindCamera(szTarget) : nullptr;
        effect.pWave = effect.nType == RM_EVENT_USE_SOUND ? movie.FindWave(szTarget) : nullptr;
        if (effect.pCamera)
            movie.SetCameraDuration(*effect.pCamera);
    }
    static int SetStart(CTwRealMovie& movie, const RM_COMMAND_PARAM& param);
    static int PutName(const RM_COMMAND_PARAM& param, const Argument& name);
    static int ListRecords(CTwRealMovie& movie, const RM_COMMAND_PARAM& param, const Argument& list);
};

using Movie = CTwRealMovie;
using Param = RM_COMMAND_PARAM;
using Value = const Argument;

const Movie::Commands::Writer<CRMObject> Movie::Commands::WRITE_OBJECT = {
    {RMT_OBJECT_NAME, [](Movie& movie, CRMObject& object, Param&, Value& v) { return movie.RenameObject(CRMName(object.Name), v.Text()); }},
    {RMT_SKIN, [](Movie&, CRMObject& object, Param&, Value& v) { object.SkinName = v.Text(); }},
    {RMT_ANI_FILE, [](Movie&, CRMObject& object, Param&, Value& v) { object.AniName = v.Text(); }},
    {RMT_X, [](Movie&, CRMObject& object, Param&, Value& v) { object.Frame.m_Position.x = v.Float(); }},
    {RMT_Y, [](Movie&, CRMObject& object, Param&, Value& v) { object.Frame.m_Position.y = v.Float(); }},
    {RMT_Z, [](Movie&, CRMObject& object, Param&, Value& v) { object.Frame.m_Position.z = v.Float(); }},
    {RMT_YAW, [](Movie&, CRMObject& object, Param&, Value& v) { object.SetYaw(v.Int()); }},
    {RMT_RELOAD,
     [](Movie&, CRMObject& object, Param&, Value&) {
         const CTwFolder folder("Data");
         object.Recreate();
     }},
    {RMT_LINKED_OBJECT,
     [](Movie&, CRMObject& object, Param& param, Value& v) { return SetLinked(object.LinkedObjects, param.nResult, v.Text()); }},
    {RMT_LINK, [](Movie& movie, CRMObject& object, Param& param, Value&) { return Link(movie, object, param.nResult); }},
    {RMT_LINK_AGAIN, [](Movie& movie, CRMObject& object, Param& param, Value&) { return Link(movie, object, param.nResult); }},
    {RMT_LINK_BONE, [](Movie&, CRMObject& object, Param& param, Value& v) { return SetLinked(object.LinkBones, param.nResult, v.Text()); }},
    {RMT_UNLINK, [](Movie& movie, CRMObject& object, Param& param, Value& v) { return Unlink(movie, object, param.nResult, v.Int()); }},
};

const Movie::Commands::Writer<CRMAct> Movie::Commands::WRITE_ACT = {
    {RMT_ACT_NAME, [](Movie&, CRMAct& act, Param&, Value& v) { return act.pObject->RenameAct(CRMName(act.Name), v.Text()); }},
    {RMT_ANIMATION,
     [](Movie&, CRMAct& act, Param& param, Value& v) {
         act.nAnimation = v.Int();
         act.ClampEndFrame();
         param.nValue = act.pObject->GetAniFrameCount(act.nAnimation);
     }},
    {RMT_STARTTIME, [](Movie&, CRMAct& act, Param&, Value& v) { act.SetStart(v.Float(), -1); }},
    {RMT_STARTFRAME, [](Movie&, CRMAct& act, Param&, Value& v) { act.SetStartFrame(v.Int()); }},
    {RMT_ACT_LOOPS, [](Movie&, CRMAct& act, Param&, Value& v) { act.nLoopCount = v.Int(); }},
    {RMT_ACT_BEGIN, [](Movie&, CRMAct& act, Param&, Value& v) { act.nBeginFrame = std::max(v.Int(), 0); }},
    {RMT_ACT_END,
     [](Movie&, CRMAct& act, Param&, Value& v) {
         act.nEndFrame = v.Int();
         act.ClampEndFrame();
     }},
};

const Movie::Commands::Writer<CRMLip> Movie::Commands::WRITE_LIP = {
    {RMT_STARTTIME, [](Movie&, CRMLip& lip, Param&, Value& v) { lip.SetStartFrame(v.Int()); }},
    {RMT_TEXT_ID, [](Movie&, CRMLip& lip, Param&, Value& v) { lip.nTextId = v.Int(); }},
    {RMT_LIP_NAME, [](Movie&, CRMLip& lip, Param&, Value& v) { return lip.pObject->RenameLip(CRMName(lip.Name), v.Text()); }},
    {RMT_LIP_FILE,
     [](Movie&, CRMLip& lip, Param&, Value& v) {
         const CTwFolder folder("Data");
         lip.LipFile = v.Text();
         lip.LoadKeys();
     }},
    {RMT_WAVNAME, [](Movie&, CRMLip& lip, Param&, Value& v) { lip.WaveName = v.Text(); }},
};

const Movie::Commands::Writer<CRMFace> Movie::Commands::WRITE_FACE = {
    {RMT_ANIMATION,
     [](Movie&, CRMFace& face, Param&, Value& v) {
         face.nAnimation = v.Int();
         face.UpdateBlendStep();
     }},
    {RMT_STARTTIME, [](Movie&, CRMFace& face, Param&, Value& v) { face.SetStart(v.Float(), -1); }},
    {RMT_FACE_NAME, [](Movie&, CRMFace& face, Param&, Value& v) { return face.pObject->RenameFace(CRMName(face.Name), v.Text()); }},
    {RMT_FACE_DURATION,
     [](Movie&, CRMFace& face, Param&, Value& v) {
         face.fDuration = v.Float();
         face.nDurationFrames = RMTimeToFrame(face.fDuration);
     }},
    {RMT_FACE_BLEND, [](Movie&, CRMFace& face, Param&, Value& v) { face.SetBlendFrames(v.Float()); }},
};

const Movie::Commands::Writer<CRMBone> Movie::Commands::WRITE_BONE = {
    {RMT_STARTTIME, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.SetStart(v.Float(), -1); }},
    {RMT_BONE_NAME, [](Movie&, CRMBone& bone, Param&, Value& v) { return bone.pObject->RenameBone(CRMName(bone.Name), v.Text()); }},
    {RMT_BONE_VALUE, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.nValue = v.Int(); }},
    {RMT_BONES, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.BoneNames[0] = v.Text(); }},
    {RMT_BONES + 1, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.BoneNames[1] = v.Text(); }},
    {RMT_BONES + 2, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.BoneNames[2] = v.Text(); }},
    {RMT_BONES + 3, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.BoneNames[3] = v.Text(); }},
    {RMT_BONES_USED, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.nUsed[0] = v.Int(); }},
    {RMT_BONES_USED + 1, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.nUsed[1] = v.Int(); }},
    {RMT_BONES_USED + 2, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.nUsed[2] = v.Int(); }},
    {RMT_BONES_USED + 3, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.nUsed[3] = v.Int(); }},
    {RMT_BONE_FLOATS, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.fValues[0] = v.Float(); }},
    {RMT_BONE_FLOATS + 1, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.fValues[1] = v.Float(); }},
    {RMT_BONE_FLOATS + 2, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.fValues[2] = v.Float(); }},
    {RMT_BONE_FLOAT, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.fValue = v.Float(); }},
};

const Movie::Commands::Writer<CRMWave> Movie::Commands::WRITE_WAVE = {
    {RMT_STARTTIME, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.SetStart(v.Float(), -1); }},
    {RMT_TEXT_ID, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.nTextId = v.Int(); }},
    {RMT_VOICE, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.nVoice = v.Int(); }},
    {RMT_WAVNAME, [](Movie& movie, CRMWave& wave, Param&, Value& v) { return movie.RenameWave(CRMName(wave.Name), v.Text()); }},
    {RMT_WAVE_FILE, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.WaveFile = v.Text(); }},
    {RMT_WAVE_VOLUME, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.fVolume = v.Float(); }},
    {RMT_WAVE_LOOP, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.nLoop = v.Int(); }},
    {RMT_WAVE_OBJECT,
     [](Movie& movie, CRMWave& wave, Param&, Value& v) {
         wave.ObjectName = v.Text();
         wave.pObject = movie.FindObject(wave.ObjectName);
     }},
};

const Movie::Commands::Writer<CRMCamera> Movie::Commands::WRITE_CAMERA = {
    {RMT_X, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.SetX(v.Float()); }},
    {RMT_Y, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.SetY(v.Float()); }},
    {RMT_Z, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.SetZ(v.Float()); }},
    {RMT_RELOAD, [](Movie& movie, CRMCamera& camera, Param&, Value&) { return LoadCamera(movie, camera); }},
    {RMT_STARTTIME,
     [](Movie& movie, CRMCamera& camera, Param&, Value& v) {
         camera.fStartTime = v.Float();
         movie.SortCameras();
     }},
    {RMT_CAMERA_NAME, [](Movie& movie, CRMCamera& camera, Param&, Value& v) { return movie.RenameCamera(CRMName(camera.Name), v.Text()); }},
    {RMT_CAMERA_FILE, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.BoneFile = v.Text(); }},
    {RMT_CAMERA_RELATIVE, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.nRelative = v.Int(); }},
    {RMT_CAMERA_FOV, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.fFieldOfView = v.Float(); }},
    {RMT_KEY_X, [](Movie&, CRMCamera& camera, Param& param, Value& v) { camera.SetKeyX(param.nValue, v.Float()); }},
    {RMT_KEY_Y, [](Movie&, CRMCamera& camera, Param& param, Value& v) { camera.SetKeyY(param.nValue, v.Float()); }},
    {RMT_KEY_Z, [](Movie&, CRMCamera& camera, Param& param, Value& v) { camera.SetKeyZ(param.nValue, v.Float()); }},
    {RMT_KEY_FOV,
     [](Movie&, CRMCamera& camera, Param& param, Value& v) {
         return ChangeKey(camera, param, [&](CRMCameraKey& key) { key.fFieldOfView = v.Float(); });
     }},
    {RMT_KEY_DURATION,
     [](Movie& movie, CRMCamera& camera, Param& param, Value& v) {
         const int nDone = ChangeKey(camera, param, [&](CRMCameraKey& key) { key.nDurationFrames = v.Int(); });
         camera.UpdateCumulativeFrames();
         movie.SetCameraDuration(camera);
         return nDone;
     }},
    {RMT_KEY_SWAY,
     [](Movie&, CRMCamera& camera, Param& param, Value& v) {
         return ChangeKey(camera, param, [&](CRMCameraKey& key) { key.nSwayType = v.Int(); });
     }},
    {RMT_KEY_ROLL,
     [](Movie&, CRMCamera& camera, Param& param, Value& v) {
         return ChangeKey(camera, param, [&](CRMCameraKey& key) { key.fRollType = v.Float(); });
     }},
    {RMT_KEY_MOVE,
     [](Movie&, CRMCamera& camera, Param& param, Value& v) {
         return ChangeKey(camera, param, [&](CRMCameraKey& key) { key.nMoveType = v.Int(); });
     }},
};

const Movie::Commands::Writer<CRMEffect> Movie::Commands::WRITE_EFFECT = {
    {RMT_X, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetX(v.Float()); }},
    {RMT_Y, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetY(v.Float()); }},
    {RMT_Z, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetZ(v.Float()); }},
    {RMT_EFFECT_NAME, [](Movie& movie, CRMEffect& effect, Param&, Value& v) { return movie.RenameEffect(CRMName(effect.Name), v.Text()); }},
    {RMT_EFFECT_TYPE,
     [](Movie&, CRMEffect& effect, Param& param, Value& v) {
         param.nValue = effect.nType;
         effect.nType = v.Int();
     }},
    {RMT_EFFECT_TARGET, [](Movie& movie, CRMEffect& effect, Param&, Value& v) { SetTarget(movie, effect, v.Text()); }},
    {RMT_EFFECT_OBJECT, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.ObjectName = v.Text(); }},
    {RMT_EFFECT_DURATION,
     [](Movie&, CRMEffect& effect, Param& param, Value& v) {
         effect.nDurationFrames = v.Int();
         effect.fDuration = float(effect.nDurationFrames) / RM_FRAME_RATE;
         if (effect.nType == RM_EVENT_USE_CAMERA)
             param.nValue = RM_EVENT_USE_CAMERA;
     }},
    {RMT_EFFECT_VALUE, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.nValue = v.Int(); }},
    {RMT_EFFECT_SECOND_NAME, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SecondName = v.Text(); }},
    {RMT_EFFECT_PARAMS, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.nParams[0] = v.Int(); }},
    {RMT_EFFECT_PARAMS + 1, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.nParams[1] = v.Int(); }},
    {RMT_EFFECT_PARAMS + 2, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.nParams[2] = v.Int(); }},
    {RMT_EFFECT_YAW, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetYaw(v.Int()); }},
    {RMT_EFFECT_ROLL, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetRoll(v.Int()); }},
    {RMT_EFFECT_PITCH, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetPitch(v.Int()); }},
    {RMT_EFFECT_FLOATS, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.fParams[0] = v.Float(); }},
    {RMT_EFFECT_FLOATS + 1, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.fParams[1] = v.Float(); }},
    {RMT_EFFECT_FLOATS + 2, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.fParams[2] = v.Float(); }},
    {RMT_EFFECT_FLOATS + 3, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.fParams[3] = v.Float(); }},
    {RMT_EFFECT_FIND_OBJECT,
     [](Movie& movie, CRMEffect& effect, Param&, Value& v) {
         const CRMObject* pObject = v.Int() == 1 ? movie.FindObject(effect.ObjectName) : nullptr;
         effect.nObjectHandle = pObject ? pObject->GetHandle() : -1;
     }},
};

const TwMessageTable<Movie&, Param&, Value&> Movie::Commands::ALL = {
    {RM_CMD_NEW_OBJECT,
     [](Movie& movie, Param& param, Value& v) {
         const CRMObject* pObject = movie.InsertObject(param.szName);
         param.nResult = reinterpret_cast<intptr_t>(pObject);
         v.PutName(pObject->Name);
     }},
    {RM_CMD_NEW_ACT,
     [](Movie& movie, Param& param, Value& v) {
         return NewTrack<CRMAct>(movie, param, v, "NewAct%03d", [](CRMObject& object, auto name) { return object.InsertAct(name); });
     }},
    {RM_CMD_NEW_LIP,
     [](Movie& movie, Param& param, Value& v) {
         return NewTrack<CRMLip>(movie, param, v, "NewLip%03d", [](CRMObject& object, auto name) { return object.InsertLip(name); });
     }},
    {RM_CMD_NEW_FACE,
     [](Movie& movie, Param& param, Value& v) {
         return NewTrack<CRMFace>(movie, param, v, "NewFace%03d", [](CRMObject& object, auto name) { return object.InsertFace(name); });
     }},
    {RM_CMD_NEW_BONE,
     [](Movie& movie, Param& param, Value& v) {
         return NewTrack<CRMBone>(movie, param, v, "NewBone%03d", [](CRMObject& object, auto name) { return object.InsertBone(name); });
     }},
    {RM_CMD_NEW_WAVE, [](Movie& movie, Param& param, Value& v) { return PutNewName(movie.InsertWave(param.szName), v); }},
    {RM_CMD_NEW_CAMERA, [](Movie& movie, Param& param, Value& v) { return PutNewName(movie.InsertCamera(param.szName), v); }},
    {RM_CMD_NEW_EFFECT, [](Movie& movie, Param& param, Value& v) { return PutNewName(movie.InsertEffect(param.szName), v); }},
    {RM_CMD_NOTHING, [](Movie&, Param&, Value&) {}},

    {RM_CMD_DELETE_OBJECT, [](Movie& movie, Param& param, Value&) { movie.DeleteObject(param.szName); }},
    {RM_CMD_DELETE_ACT,
     [](Movie& movie, Param& param, Value&) {
         CRMObject* const pObject = movie.FindObject(param.szName);
         return pObject && pObject->DeleteAct(param.szName2);
     }},
    {RM_CMD_DELETE_LIP,
     [](Movie& movie, Param& param, Value&) {
         CRMObject* const pObject = movie.FindObject(param.szName);
         return pObject && pObject->DeleteLip(param.szName2);
     }},
    {RM_CMD_DELETE_FACE,
     [](Movie& movie, Param& param, Value&) {
         CRMObject* const pObject = movie.FindObject(param.szName);
         return pObject && pObject->DeleteFace(param.szName2);
     }},
    {RM_CMD_DELETE_BONE,
     [](Movie& movie, Param& param, Value&) {
         CRMObject* const pObject = movie.FindObject(param.szName);
         return pObject && pObject->DeleteBone(param.szName2);
     }},
    {RM_CMD_DELETE_WAVE, [](Movie& movie, Param& param, Value&) { return movie.DeleteWave(param.szName); }},
    {RM_CMD_DELETE_CAMERA, [](Movie& movie, Param& param, Value&) { return movie.DeleteCamera(param.szName); }},
    {RM_CMD_DELETE_CAMERA_KEY,
     [](Movie& movie, Param& param, Value& v) {
         CRMCamera* const pCamera = movie.FindCamera(param.szName);
         return pCamera ? pCamera->DeleteKey(v.Int()) : -1;
     }},
    {RM_CMD_DELETE_EFFECT, [](Movie& movie, Param& param, Value&) { return movie.DeleteEffect(param.szName); }},

    {RM_CMD_GET_OBJECT, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, READ_OBJECT); }},
    {RM_CMD_GET_ACT, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, READ_ACT); }},
    {RM_CMD_GET_LIP, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, READ_LIP); }},
    {RM_CMD_GET_FACE, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, READ_FACE); }},
    {RM_CMD_GET_BONE, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, READ_BONE); }},
    {RM_CMD_GET_WAVE, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, READ_WAVE); }},
    {RM_CMD_GET_CAMERA, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, READ_CAMERA); }},
    {RM_CMD_GET_EFFECT, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, READ_EFFECT); }},

    {RM_CMD_FIND_OBJECT, [](Movie& movie, Param& param, Value&) { return Find<CRMObject>(movie, param); }},
    {RM_CMD_FIND_ACT, [](Movie& movie, Param& param, Value&) { return Find<CRMAct>(movie, param); }},
    {RM_CMD_FIND_LIP, [](Movie& movie, Param& param, Value&) { return Find<CRMLip>(movie, param); }},
    {RM_CMD_FIND_FACE, [](Movie& movie, Param& param, Value&) { return Find<CRMFace>(movie, param); }},
    {RM_CMD_FIND_BONE, [](Movie& movie, Param& param, Value&) { return Find<CRMBone>(movie, param); }},
    {RM_CMD_FIND_WAVE, [](Movie& movie, Param& param, Value&) { return Find<CRMWave>(movie, param); }},
    {RM_CMD_FIND_CAMERA, [](Movie& movie, Param& param, Value&) { return Find<CRMCamera>(movie, param); }},
    {RM_CMD_FIND_EFFECT, [](Movie& movie, Param& param, Value&) { return Find<CRMEffect>(movie, param); }},

    {RM_CMD_SET_OBJECT, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WRITE_OBJECT); }},
    {RM_CMD_SET_ACT, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WRITE_ACT); }},
    {RM_CMD_SET_LIP, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WRITE_LIP); }},
    {RM_CMD_SET_FACE, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WRITE_FACE); }},
    {RM_CMD_SET_BONE, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WRITE_BONE); }},
    {RM_CMD_SET_WAVE, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WRITE_WAVE); }},
    {RM_CMD_SET_CAMERA, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WRITE_CAMERA); }},
    {RM_CMD_SET_EFFECT, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WRITE_EFFECT); }},

    {RM_CMD_SET_START, [](Movie& movie, Param& param, Value&) { return SetStart(movie, param); }},
    {RM_CMD_GET_NAME, [](Movie&, Param& param, Value& v) { return PutName(param, v); }},
    {RM_CMD_LIST, [](Movie& movie, Param& param, Value& v) { return ListRecords(movie, param, v); }},
    {RM_CMD_KEEP_CAMERAS,
     [](Movie& movie, Param& param, Value&) {
         if (param.nProperty != 1)
             return 0;
         movie.m_bKeepCameras = param.pRecord != nullptr;
         return 1;
     }},
};

int CTwRealMovie::Commands::SetStart(CTwRealMovie& movie, const RM_COMMAND_PARAM& param)
{
    if (!param.pRecord || param.nProperty < RM_KIND_ACT || param.nProperty > RM_KIND_PACKAGE || param.nProperty == RM_KIND_BONE)
        return 0;
    auto* const pRecord = static_cast<CRMRecord*>(param.pRecord);
    pRecord->fStartTime = param.fTime;
    if (param.nProperty == RM_KIND_CAMERA) {
        movie.SortCameras();
        return 1;
    }
    pRecord->nStartFrame = param.nValue;
    if (param.nProperty == RM_KIND_PACKAGE)
        movie.ApplyPackage(*static_cast<CRMPackage*>(param.pRecord));
    return 1;
}

int CTwRealMovie::Commands::PutName(const RM_COMMAND_PARAM& param, const Argument& name)
{
    if (!param.pRecord || param.nProperty < RM_KIND_ACT || param.nProperty > RM_KIND_PACKAGE || param.nProperty == RM_KIND_BONE)
        return 0;
    name.PutName(static_cast<const CRMRecord*>(param.pRecord)->Name);
    return 1;
}

int CTwRealMovie::Commands::ListRecords(CTwRealMovie& movie, const RM_COMMAND_PARAM& param, const Argument& list)
{
    switch (param.nProperty) {
    case RM_LIST_SET_MAP:
        if (param.szName)
            movie.m_Info.MapFile = param.szName;
        if (param.szName2)
            movie.m_Info.MapPath = param.szName2;
        return 1;
    case RM_LIST_NOTHING:
        return 1;
    }
    if (!list.nValue)
        return 0;
    switch (param.nProperty) {
    case RM_LIST_OBJECTS:
        return List(movie.m_Objects, list);
    case RM_LIST_WAVES:
        return List(movie.m_Waves, list);
    case RM_LIST_CAMERAS:
        return List(movie.m_Cameras, list);
    case RM_LIST_EFFECTS:
        return List(movie.m_Effects, list);
    }
    const CRMObject* pObject =
        param.nProperty >= RM_LIST_ACTS && param.nProperty <= RM_LIST_BONES ? movie.FindObject(param.szName) : nullptr;
    if (!pObject)
        return 0;
    switch (param.nProperty) {
    case RM_LIST_ACTS:
        return List(pObject->Acts, list);
    case RM_LIST_LIPS:
        return List(pObject->Lips, list);
    case RM_LIST_FACES:
        return List(pObject->Faces, list);
    }
    return List(pObject->Bones, list);
}

intptr_t CTwRealMovie::ExecuteCommand(int nCommand, intptr_t p1, intptr_t p2)
{
    const Argument value{p2};
    if (nCommand == RM_CMD_FIND_BY_KIND)
        return reinterpret_cast<intptr_t>(FindByKind(*this, int(p1), value.Text()));
    if (nCommand == RM_CMD_BUILD_EVENTS) {
        ClearFrameEvents();
        BuildFrameEvents(reinterpret_cast<std::vector<RM_SOUND_EVENT>*>(p1));
        SyncData();
        return 0;
    }
    const auto answer = p1 ? Commands::ALL.Find(nCommand) : nullptr;
    return answer ? answer(*this, *reinterpret_cast<RM_COMMAND_PARAM*>(p1), value) : 0;
}
