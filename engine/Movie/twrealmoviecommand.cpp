// The numbered commands through which a movie is edited.
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twmessagetable.h"
#include "twrealmovie.h"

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

const Reader<CRMObject> g_ReadObject = {
    {1, [](const CRMObject& object, auto&, const Argument& out) { out.Put(object.SkinName.c_str()); }},
    {2, [](const CRMObject& object, auto&, const Argument& out) { out.Put(object.AniName.c_str()); }},
    {3, [](const CRMObject& object, auto&, const Argument& out) { out.Put(object.GetAniCount()); }},
};
const Reader<CRMAct> g_ReadAct = {{15, [](const CRMAct& act, auto&, const Argument& out) { out.Put(act.nAnimation); }}};
const Reader<CRMLip> g_ReadLip = {
    {27, [](const CRMLip& lip, auto&, const Argument& out) { out.Put(lip.LipFile.c_str()); }},
    {28, [](const CRMLip& lip, auto&, const Argument& out) { out.Put(lip.WaveName.c_str()); }},
};
const Reader<CRMFace> g_ReadFace = {
    {15, [](const CRMFace& face, auto&, const Argument& out) { out.Put(face.nAnimation); }},
    {29, [](const CRMFace& face, auto&, const Argument& out) { out.Put(&face); }},
};
const Reader<CRMBone> g_ReadBone = {
    {32, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.Name.c_str()); }},
    {33, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.nValue); }},
    {42, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.fValues[0]); }},
    {43, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.fValues[1]); }},
    {44, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.fValues[2]); }},
    {45, [](const CRMBone& bone, auto&, const Argument& out) { out.Put(bone.fValue); }},
};
const Reader<CRMWave> g_ReadWave = {};
const Reader<CRMCamera> g_ReadCamera = {
    {23, [](const CRMCamera& camera, auto&, const Argument& out) { out.Put(&camera.Frame); }},
    {24, [](const CRMCamera& camera, auto& param, const Argument& out) { out.Put(camera.GetKey(param.nValue)); }},
    {25, [](const CRMCamera& camera, auto&, const Argument& out) { out.Put(camera.GetKeyCount()); }},
};
const Reader<CRMEffect> g_ReadEffect = {
    {67, [](const CRMEffect& effect, auto&, const Argument& out) { out.Put(effect.nValue); }},
    {69, [](const CRMEffect& effect, auto&, const Argument& out) { out.Put(effect.nParams[0]); }},
    {70, [](const CRMEffect& effect, auto&, const Argument& out) { out.Put(effect.nParams[1]); }},
    {71, [](const CRMEffect& effect, auto&, const Argument& out) { out.Put(effect.nParams[2]); }},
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
        case 0:
            out.Put(pRecord);
            return 1;
        case 16:
            out.Put(pRecord->fStartTime);
            return 1;
        case 17:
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

    static const Writer<CRMObject> WriteObject;
    static const Writer<CRMAct> WriteAct;
    static const Writer<CRMLip> WriteLip;
    static const Writer<CRMFace> WriteFace;
    static const Writer<CRMBone> WriteBone;
    static const Writer<CRMWave> WriteWave;
    static const Writer<CRMCamera> WriteCamera;
    static const Writer<CRMEffect> WriteEffect;
    static const TwMessageTable<CTwRealMovie&, RM_COMMAND_PARAM&, const Argument&> All;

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

    static int SetLinked(CRMName (&names)[CRMObject::LINK_COUNT], intptr_t nSlot, const char* szName)
    {
        if (nSlot < 0 || nSlot >= CRMObject::LINK_COUNT)
            return 0;
        names[nSlot] = szName;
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

const Movie::Commands::Writer<CRMObject> Movie::Commands::WriteObject = {
    {0, [](Movie& movie, CRMObject& object, Param&, Value& v) { return movie.RenameObject(CRMName(object.Name), v.Text()); }},
    {1, [](Movie&, CRMObject& object, Param&, Value& v) { object.SkinName = v.Text(); }},
    {2, [](Movie&, CRMObject& object, Param&, Value& v) { object.AniName = v.Text(); }},
    {4, [](Movie&, CRMObject& object, Param&, Value& v) { object.Frame.m_Position.x = v.Float(); }},
    {5, [](Movie&, CRMObject& object, Param&, Value& v) { object.Frame.m_Position.y = v.Float(); }},
    {6, [](Movie&, CRMObject& object, Param&, Value& v) { object.Frame.m_Position.z = v.Float(); }},
    {7, [](Movie&, CRMObject& object, Param&, Value& v) { object.SetYaw(v.Int()); }},
    {8,
     [](Movie&, CRMObject& object, Param&, Value&) {
         const CTwFolder folder("Data");
         object.Recreate();
     }},
    {9, [](Movie&, CRMObject& object, Param& param, Value& v) { return SetLinked(object.LinkedObjects, param.nResult, v.Text()); }},
    {10, [](Movie& movie, CRMObject& object, Param& param, Value&) { return Link(movie, object, param.nResult); }},
    {11, [](Movie& movie, CRMObject& object, Param& param, Value&) { return Link(movie, object, param.nResult); }},
    {12, [](Movie&, CRMObject& object, Param& param, Value& v) { return SetLinked(object.LinkBones, param.nResult, v.Text()); }},
    {13, [](Movie& movie, CRMObject& object, Param& param, Value& v) { return Unlink(movie, object, param.nResult, v.Int()); }},
};

const Movie::Commands::Writer<CRMAct> Movie::Commands::WriteAct = {
    {14, [](Movie&, CRMAct& act, Param&, Value& v) { return act.pObject->RenameAct(CRMName(act.Name), v.Text()); }},
    {15,
     [](Movie&, CRMAct& act, Param& param, Value& v) {
         act.nAnimation = v.Int();
         param.nValue = act.pObject->GetAniFrameCount(act.nAnimation);
     }},
    {16, [](Movie&, CRMAct& act, Param&, Value& v) { act.SetStart(v.Float(), -1); }},
    {17, [](Movie&, CRMAct& act, Param&, Value& v) { act.SetStartFrame(v.Int()); }},
    {20, [](Movie&, CRMAct& act, Param&, Value& v) { act.nLoopCount = v.Int(); }},
    {21, [](Movie&, CRMAct& act, Param&, Value& v) { act.nBeginFrame = v.Int(); }},
    {22, [](Movie&, CRMAct& act, Param&, Value& v) { act.nEndFrame = v.Int(); }},
};

const Movie::Commands::Writer<CRMLip> Movie::Commands::WriteLip = {
    {16, [](Movie&, CRMLip& lip, Param&, Value& v) { lip.SetStartFrame(v.Int()); }},
    {18, [](Movie&, CRMLip& lip, Param&, Value& v) { lip.nTextId = v.Int(); }},
    {26, [](Movie&, CRMLip& lip, Param&, Value& v) { return lip.pObject->RenameLip(CRMName(lip.Name), v.Text()); }},
    {27,
     [](Movie&, CRMLip& lip, Param&, Value& v) {
         const CTwFolder folder("Data");
         lip.LipFile = v.Text();
         lip.LoadKeys();
     }},
    {28, [](Movie&, CRMLip& lip, Param&, Value& v) { lip.WaveName = v.Text(); }},
};

const Movie::Commands::Writer<CRMFace> Movie::Commands::WriteFace = {
    {15,
     [](Movie&, CRMFace& face, Param&, Value& v) {
         face.nAnimation = v.Int();
         face.UpdateBlendStep();
     }},
    {16, [](Movie&, CRMFace& face, Param&, Value& v) { face.SetStart(v.Float(), -1); }},
    {29, [](Movie&, CRMFace& face, Param&, Value& v) { return face.pObject->RenameFace(CRMName(face.Name), v.Text()); }},
    {30,
     [](Movie&, CRMFace& face, Param&, Value& v) {
         face.fDuration = v.Float();
         face.nDurationFrames = RMTimeToFrame(face.fDuration);
     }},
    {31, [](Movie&, CRMFace& face, Param&, Value& v) { face.SetBlendFrames(v.Float()); }},
};

const Movie::Commands::Writer<CRMBone> Movie::Commands::WriteBone = {
    {16, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.SetStart(v.Float(), -1); }},
    {32, [](Movie&, CRMBone& bone, Param&, Value& v) { return bone.pObject->RenameBone(CRMName(bone.Name), v.Text()); }},
    {33, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.nValue = v.Int(); }},
    {34, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.BoneNames[0] = v.Text(); }},
    {35, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.BoneNames[1] = v.Text(); }},
    {36, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.BoneNames[2] = v.Text(); }},
    {37, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.BoneNames[3] = v.Text(); }},
    {38, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.nUsed[0] = v.Int(); }},
    {39, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.nUsed[1] = v.Int(); }},
    {40, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.nUsed[2] = v.Int(); }},
    {41, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.nUsed[3] = v.Int(); }},
    {42, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.fValues[0] = v.Float(); }},
    {43, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.fValues[1] = v.Float(); }},
    {44, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.fValues[2] = v.Float(); }},
    {45, [](Movie&, CRMBone& bone, Param&, Value& v) { bone.fValue = v.Float(); }},
};

const Movie::Commands::Writer<CRMWave> Movie::Commands::WriteWave = {
    {16, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.SetStart(v.Float(), -1); }},
    {18, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.nTextId = v.Int(); }},
    {19, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.nVoice = v.Int(); }},
    {28, [](Movie& movie, CRMWave& wave, Param&, Value& v) { return movie.RenameWave(CRMName(wave.Name), v.Text()); }},
    {48, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.WaveFile = v.Text(); }},
    {49, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.fVolume = v.Float(); }},
    {50, [](Movie&, CRMWave& wave, Param&, Value& v) { wave.nLoop = v.Int(); }},
    {51,
     [](Movie& movie, CRMWave& wave, Param&, Value& v) {
         wave.ObjectName = v.Text();
         wave.pObject = movie.FindObject(wave.ObjectName);
     }},
};

const Movie::Commands::Writer<CRMCamera> Movie::Commands::WriteCamera = {
    {4, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.SetX(v.Float()); }},
    {5, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.SetY(v.Float()); }},
    {6, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.SetZ(v.Float()); }},
    {8, [](Movie& movie, CRMCamera& camera, Param&, Value&) { return LoadCamera(movie, camera); }},
    {16,
     [](Movie& movie, CRMCamera& camera, Param&, Value& v) {
         camera.fStartTime = v.Float();
         movie.SortCameras();
     }},
    {47, [](Movie& movie, CRMCamera& camera, Param&, Value& v) { return movie.RenameCamera(CRMName(camera.Name), v.Text()); }},
    {52, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.BoneFile = v.Text(); }},
    {53, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.nRelative = v.Int(); }},
    {54, [](Movie&, CRMCamera& camera, Param&, Value& v) { camera.fFieldOfView = v.Float(); }},
    {55, [](Movie&, CRMCamera& camera, Param& param, Value& v) { camera.SetKeyX(param.nValue, v.Float()); }},
    {56, [](Movie&, CRMCamera& camera, Param& param, Value& v) { camera.SetKeyY(param.nValue, v.Float()); }},
    {57, [](Movie&, CRMCamera& camera, Param& param, Value& v) { camera.SetKeyZ(param.nValue, v.Float()); }},
    {58,
     [](Movie&, CRMCamera& camera, Param& param, Value& v) {
         return ChangeKey(camera, param, [&](CRMCameraKey& key) { key.fFieldOfView = v.Float(); });
     }},
    {59,
     [](Movie& movie, CRMCamera& camera, Param& param, Value& v) {
         const int nDone = ChangeKey(camera, param, [&](CRMCameraKey& key) { key.nDurationFrames = v.Int(); });
         camera.UpdateCumulativeFrames();
         movie.SetCameraDuration(camera);
         return nDone;
     }},
    {60,
     [](Movie&, CRMCamera& camera, Param& param, Value& v) {
         return ChangeKey(camera, param, [&](CRMCameraKey& key) { key.nSwayType = v.Int(); });
     }},
    {61,
     [](Movie&, CRMCamera& camera, Param& param, Value& v) {
         return ChangeKey(camera, param, [&](CRMCameraKey& key) { key.fRollType = v.Float(); });
     }},
    {62,
     [](Movie&, CRMCamera& camera, Param& param, Value& v) {
         return ChangeKey(camera, param, [&](CRMCameraKey& key) { key.nMoveType = v.Int(); });
     }},
};

const Movie::Commands::Writer<CRMEffect> Movie::Commands::WriteEffect = {
    {4, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetX(v.Float()); }},
    {5, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetY(v.Float()); }},
    {6, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetZ(v.Float()); }},
    {46, [](Movie& movie, CRMEffect& effect, Param&, Value& v) { return movie.RenameEffect(CRMName(effect.Name), v.Text()); }},
    {63,
     [](Movie&, CRMEffect& effect, Param& param, Value& v) {
         param.nValue = effect.nType;
         effect.nType = v.Int();
     }},
    {64, [](Movie& movie, CRMEffect& effect, Param&, Value& v) { SetTarget(movie, effect, v.Text()); }},
    {65, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.ObjectName = v.Text(); }},
    {66,
     [](Movie&, CRMEffect& effect, Param& param, Value& v) {
         effect.nDurationFrames = v.Int();
         effect.fDuration = float(effect.nDurationFrames) / RM_FRAME_RATE;
         if (effect.nType == RM_EVENT_USE_CAMERA)
             param.nValue = RM_EVENT_USE_CAMERA;
     }},
    {67, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.nValue = v.Int(); }},
    {68, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SecondName = v.Text(); }},
    {69, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.nParams[0] = v.Int(); }},
    {70, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.nParams[1] = v.Int(); }},
    {71, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.nParams[2] = v.Int(); }},
    {72, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetYaw(v.Int()); }},
    {73, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetRoll(v.Int()); }},
    {74, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.SetPitch(v.Int()); }},
    {75, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.fParams[0] = v.Float(); }},
    {76, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.fParams[1] = v.Float(); }},
    {77, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.fParams[2] = v.Float(); }},
    {78, [](Movie&, CRMEffect& effect, Param&, Value& v) { effect.fParams[3] = v.Float(); }},
    {79,
     [](Movie& movie, CRMEffect& effect, Param&, Value& v) {
         const CRMObject* pObject = v.Int() == 1 ? movie.FindObject(effect.ObjectName) : nullptr;
         effect.nObjectHandle = pObject ? pObject->GetHandle() : -1;
     }},
};

const TwMessageTable<Movie&, Param&, Value&> Movie::Commands::All = {
    {1,
     [](Movie& movie, Param& param, Value& v) {
         const CRMObject* pObject = movie.InsertObject(param.szName);
         param.nResult = reinterpret_cast<intptr_t>(pObject);
         v.PutName(pObject->Name);
     }},
    {2,
     [](Movie& movie, Param& param, Value& v) {
         return NewTrack<CRMAct>(movie, param, v, "NewAct%03d", [](CRMObject& object, auto name) { return object.InsertAct(name); });
     }},
    {3,
     [](Movie& movie, Param& param, Value& v) {
         return NewTrack<CRMLip>(movie, param, v, "NewLip%03d", [](CRMObject& object, auto name) { return object.InsertLip(name); });
     }},
    {4,
     [](Movie& movie, Param& param, Value& v) {
         return NewTrack<CRMFace>(movie, param, v, "NewFace%03d", [](CRMObject& object, auto name) { return object.InsertFace(name); });
     }},
    {5,
     [](Movie& movie, Param& param, Value& v) {
         return NewTrack<CRMBone>(movie, param, v, "NewBone%03d", [](CRMObject& object, auto name) { return object.InsertBone(name); });
     }},
    {6, [](Movie& movie, Param& param, Value& v) { return PutNewName(movie.InsertWave(param.szName), v); }},
    {7, [](Movie& movie, Param& param, Value& v) { return PutNewName(movie.InsertCamera(param.szName), v); }},
    {8, [](Movie& movie, Param& param, Value& v) { return PutNewName(movie.InsertEffect(param.szName), v); }},
    {9, [](Movie&, Param&, Value&) {}},

    {10, [](Movie& movie, Param& param, Value&) { movie.DeleteObject(param.szName); }},
    {11,
     [](Movie& movie, Param& param, Value&) {
         CRMObject* const pObject = movie.FindObject(param.szName);
         return pObject && pObject->DeleteAct(param.szName2);
     }},
    {12,
     [](Movie& movie, Param& param, Value&) {
         CRMObject* const pObject = movie.FindObject(param.szName);
         return pObject && pObject->DeleteLip(param.szName2);
     }},
    {13,
     [](Movie& movie, Param& param, Value&) {
         CRMObject* const pObject = movie.FindObject(param.szName);
         return pObject && pObject->DeleteFace(param.szName2);
     }},
    {14,
     [](Movie& movie, Param& param, Value&) {
         CRMObject* const pObject = movie.FindObject(param.szName);
         return pObject && pObject->DeleteBone(param.szName2);
     }},
    {15, [](Movie& movie, Param& param, Value&) { return movie.DeleteWave(param.szName); }},
    {16, [](Movie& movie, Param& param, Value&) { return movie.DeleteCamera(param.szName); }},
    {17,
     [](Movie& movie, Param& param, Value& v) {
         CRMCamera* const pCamera = movie.FindCamera(param.szName);
         return pCamera ? pCamera->DeleteKey(v.Int()) : -1;
     }},
    {18, [](Movie& movie, Param& param, Value&) { return movie.DeleteEffect(param.szName); }},

    {19, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, g_ReadObject); }},
    {20, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, g_ReadAct); }},
    {21, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, g_ReadLip); }},
    {22, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, g_ReadFace); }},
    {23, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, g_ReadBone); }},
    {24, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, g_ReadWave); }},
    {25, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, g_ReadCamera); }},
    {26, [](Movie& movie, Param& param, Value& v) { return Read(movie, param, v, g_ReadEffect); }},

    {27, [](Movie& movie, Param& param, Value&) { return Find<CRMObject>(movie, param); }},
    {28, [](Movie& movie, Param& param, Value&) { return Find<CRMAct>(movie, param); }},
    {29, [](Movie& movie, Param& param, Value&) { return Find<CRMLip>(movie, param); }},
    {30, [](Movie& movie, Param& param, Value&) { return Find<CRMFace>(movie, param); }},
    {31, [](Movie& movie, Param& param, Value&) { return Find<CRMBone>(movie, param); }},
    {32, [](Movie& movie, Param& param, Value&) { return Find<CRMWave>(movie, param); }},
    {33, [](Movie& movie, Param& param, Value&) { return Find<CRMCamera>(movie, param); }},
    {34, [](Movie& movie, Param& param, Value&) { return Find<CRMEffect>(movie, param); }},

    {35, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WriteObject); }},
    {36, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WriteAct); }},
    {37, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WriteLip); }},
    {38, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WriteFace); }},
    {39, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WriteBone); }},
    {40, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WriteWave); }},
    {41, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WriteCamera); }},
    {42, [](Movie& movie, Param& param, Value& v) { return Write(movie, param, v, WriteEffect); }},

    {54, [](Movie& movie, Param& param, Value&) { return SetStart(movie, param); }},
    {55, [](Movie&, Param& param, Value& v) { return PutName(param, v); }},
    {57, [](Movie& movie, Param& param, Value& v) { return ListRecords(movie, param, v); }},
    {58,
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
    enum
    {
        OBJECTS = 107,
        ACTS,
        LIPS,
        FACES,
        BONES,
        WAVES,
        CAMERAS,
        EFFECTS,
        SET_MAP,
        NOTHING
    };
    switch (param.nProperty) {
    case SET_MAP:
        if (param.szName)
            movie.m_Info.MapFile = param.szName;
        if (param.szName2)
            movie.m_Info.MapPath = param.szName2;
        return 1;
    case NOTHING:
        return 1;
    }
    if (!list.nValue)
        return 0;
    switch (param.nProperty) {
    case OBJECTS:
        return List(movie.m_Objects, list);
    case WAVES:
        return List(movie.m_Waves, list);
    case CAMERAS:
        return List(movie.m_Cameras, list);
    case EFFECTS:
        return List(movie.m_Effects, list);
    }
    const CRMObject* pObject = param.nProperty >= ACTS && param.nProperty <= BONES ? movie.FindObject(param.szName) : nullptr;
    if (!pObject)
        return 0;
    switch (param.nProperty) {
    case ACTS:
        return List(pObject->Acts, list);
    case LIPS:
        return List(pObject->Lips, list);
    case FACES:
        return List(pObject->Faces, list);
    }
    return List(pObject->Bones, list);
}

intptr_t CTwRealMovie::ExecuteCommand(int nCommand, intptr_t p1, intptr_t p2)
{
    constexpr int FIND_BY_KIND = 53, BUILD_EVENTS = 56;
    const Argument value{p2};
    if (nCommand == FIND_BY_KIND)
        return reinterpret_cast<intptr_t>(FindByKind(*this, int(p1), value.Text()));
    if (nCommand == BUILD_EVENTS) {
        ClearFrameEvents();
        BuildFrameEvents(reinterpret_cast<std::vector<RM_SOUND_EVENT>*>(p1));
        SyncData();
        return 0;
    }
    const auto answer = p1 ? Commands::All.Find(nCommand) : nullptr;
    return answer ? answer(*this, *reinterpret_cast<RM_COMMAND_PARAM*>(p1), value) : 0;
}
