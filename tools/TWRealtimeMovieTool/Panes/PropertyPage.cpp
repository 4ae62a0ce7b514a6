/*
 * Turns the selected entity into the rows of a property list. MakePropertyPage looks the record up
 * by name and passes it to the Build function for its kind, which appends rows to a PageBuilder in
 * the order they are to appear. Rows hold values as text, so nothing here writes back to the
 * movie; a row is tied to its property by its ID alone. Repeated properties use a base ID plus an
 * index, so those ID ranges must not overlap. An entity whose record is not found gives an empty
 * page.
 */
#include "PropertyPage.h"
#include "TWRealtimeMovieToolDoc.h"
#include "twaniobject.h"
#include "twcamera.h"
#include "twobjectmessages.h"
#include <algorithm>

namespace {

// The ID for categories that need none of their own. It need not be unique: the effect page uses
// it for five categories.
constexpr UINT CATEGORY_ID = 1000;

CString ToText(int nValue) { return std::to_string(nValue); }
CString ToText(float fValue)
{
    // Large enough for any float: the greatest has 39 digits before the point, and with sign,
    // point, six decimals and the terminator that makes 48 characters. For example, 0.5 becomes
    // "0.500000".
    char szText[64];
    snprintf(szText, sizeof szText, "%.6f", fValue);
    return szText;
}
CString ToText(const char* szValue) { return szValue; }
CString ToText(const CString& strValue) { return strValue; }

/// "Caption[0]" and so on.
CString Number(const char* szCaption, int i) { return CString(szCaption) + '[' + std::to_string(i) + ']'; }

// N is deduced from the array, so this takes real arrays only, not pointers.
template <size_t N>
std::vector<CString> ToList(const char* const (&pNames)[N])
{
    return {std::begin(pNames), std::end(pNames)};
}
// CountTo(3) gives "0", "1", "2"; a count of zero or less gives an empty list. The texts have the
// same form as ToText(int), so a current index matches its entry.
std::vector<CString> CountTo(int nCount)
{
    std::vector<CString> numbers;
    for (int i = 0; i < nCount; ++i)
        numbers.push_back(std::to_string(i));
    return numbers;
}

/// Collects the rows of a page.
class PageBuilder
{
public:
    void Category(const char* szCaption, UINT nID = CATEGORY_ID) { Add(ITEM_CATEGORY, nID, szCaption, ""); }
    template <class T>
    PropertyRow& Text(UINT nID, const CString& strCaption, const T& value)
    {
        PropertyRow& row = Add(ITEM_TEXT, nID, strCaption, ToText(value));
        // The usual limit for a name. Callers whose field has another size overwrite it through
        // the returned row.
        row.nLongest = LONGEST_RECORD_NAME;
        return row;
    }
    PropertyRow& Value(UINT nID, const CString& strCaption, int nValue) { return Add(ITEM_NUMBER, nID, strCaption, ToText(nValue)); }
    PropertyRow& Value(UINT nID, const CString& strCaption, float fValue) { return Add(ITEM_FLOAT, nID, strCaption, ToText(fValue)); }
    PropertyRow& Check(UINT nID, const CString& strCaption, bool bValue)
    {
        return Add(ITEM_BOOL, nID, strCaption, bValue ? "True" : "False");
    }
    // T must be exactly int or float, or convert to one of them without doubt. A double fits both
    // overloads of Value equally well and does not compile.
    template <class T>
    void Show(UINT nID, const CString& strCaption, T value)   // not to be edited
    {
        Value(nID, strCaption, value).bReadOnly = true;
    }
    /// The folder, below the data folder, is where the file lies or the author looks for one first.
    PropertyRow& File(UINT nID, const CString& strCaption, const char* szValue, const char* szExtension, const char* szFolder,
                      UINT nFlags = 0)
    {
        PropertyRow& row = Add(ITEM_FILE, nID, strCaption, szValue);
        row.nLongest = LONGEST_RECORD_NAME;
        row.szExtension = szExtension;
        row.nFlags = nFlags;
        // The description of a file row carries its folder. With MODELS it ends in "\Data\char\",
        // so the folder passed in brings its own closing backslash.
        row.strDescription = GetStartFolder() + "\\Data\\" + szFolder;
        return row;
    }
    // The value is stored even if it is not among the choices, so a name whose record is gone
    // still shows. bEdit adds an edit field to the combo button.
    PropertyRow& Choice(UINT nID, const CString& strCaption, const CString& strValue, std::vector<CString> choices, bool bEdit = false)
    {
        PropertyRow& row = Add(ITEM_COMBO, nID, strCaption, strValue);
        row.nLongest = LONGEST_RECORD_NAME;
        row.choices = std::move(choices);
        row.nFlags = bEdit ? ITEM_HAS_EDIT | ITEM_HAS_COMBO_BUTTON : ITEM_HAS_COMBO_BUTTON;
        return row;
    }
    // Takes three IDs in a row: nFirst for X, then Y and Z. None of them may be used for another
    // property.
    void Place(UINT nFirst, const CTwCross& frame, const char* szSuffix = "")
    {
        const D3DXVECTOR3 v = frame.GetPosition();
        Value(nFirst, CString("X") + szSuffix, v.x);
        Value(nFirst + 1, CString("Y") + szSuffix, v.y);
        Value(nFirst + 2, CString("Z") + szSuffix, v.z);
    }

    std::vector<PropertyRow> m_Rows;

private:
    // The reference points into m_Rows, and the next row added may move the vector's storage.
    // Change the row at once and do not keep the reference across another call.
    PropertyRow& Add(int nKind, UINT nID, const CString& strCaption, const CString& strValue)
    {
        PropertyRow& row = m_Rows.emplace_back();
        row.nKind = nKind;
        row.nID = nID;
        row.strCaption = strCaption;
        row.strValue = strValue;
        return row;
    }
};

std::vector<CString> GetBoneNames(const CRMObject& object)
{
    std::vector<CString> names;
    CTwKernel& kernel = Kernel();
    // Without an animation object there are no bones to ask for, and the list stays empty.
    if (!object.GetAniObject())
        return names;
    const int nCount = int(kernel.SendObjectMessage(object.GetHandle(), ANIMSG_GET_BONE_COUNT));
    // The message result is an integer that holds a pointer to the name. Bones without a name are
    // skipped, so a position in the list need not be the bone's number: if bone 1 of 3 has none,
    // entry 1 is bone 2. Use the entries as names only.
    for (int i = 0; i < nCount; ++i)
        if (const auto* szName = reinterpret_cast<const char*>(kernel.SendObjectMessage(object.GetHandle(), ANIMSG_GET_BONE_NAME, i)))
            names.push_back(szName);
    return names;
}

const char* OrEmpty(const CRMName& name) { return name.IsEmpty() ? "Empty" : name.c_str(); }
// Calls can be nested to give a chain of fallbacks, the innermost being the last resort.
const char* Or(const CRMName& folder, const char* szUsual) { return folder.IsEmpty() ? szUsual : folder.c_str(); }

// Where files of each kind usually lie
constexpr const char *MODELS = "char\\", *MOVIES = "RealMovie\\", *SOUNDS = "Sound\\", *MAPS = "Map\\";

// Objects and their tracks

void BuildObject(PageBuilder& page, const CTWRealtimeMovieToolDoc& doc, const CRMObject& object)
{
    page.Category("Object");
    page.Text(PROPERTY_OBJECT_NAME, "Name", object.Name.c_str());
    // An object without a skin shows the word "Empty" as the row's value, not a blank.
    page.File(PROPERTY_SKIN, "Skin name", OrEmpty(object.SkinName), "skin", Or(object.SkinFolder, MODELS));
    // The animation's own folder comes first, then the skin's, then MODELS. If AniFolder is empty
    // and SkinFolder is "char\a\", the row starts in "char\a\".
    page.File(PROPERTY_ANIMATION, "TA name", OrEmpty(object.AniName), "ta", Or(object.AniFolder, Or(object.SkinFolder, MODELS)));
    // The clamp keeps an unknown type inside the table: -1 shows the first name, and a number past
    // the end shows the last.
    page.Choice(PROPERTY_OBJECT_TYPE, "Obj Type", OBJECT_TYPES[std::clamp<int>(object.nObjectType, 0, std::size(OBJECT_TYPES) - 1)],
                ToList(OBJECT_TYPES));
    page.Category("Position", 1006);
    page.Place(PROPERTY_OBJECT_PLACE, object.Frame);
    page.Value(PROPERTY_OBJECT_YAW, "Rot", object.nYaw);
    page.Category("Linked Objects", 1011);
    // Both lists are fetched once and copied into each row, since every fetch of the bones sends a
    // message per bone. The bones are those of this object, not of the linked ones.
    const std::vector<CString> objects = doc.GetNames(ENTITY_OBJECT), bones = GetBoneNames(object);
    for (int i = 0; i < CRMObject::LINK_COUNT; ++i) {
        page.Choice(PROPERTY_LINKED_OBJECT + i, Number("Linked Object", i), object.LinkedObjects[i].c_str(), objects, true);
        page.Choice(PROPERTY_LINK_BONE + i, Number("BoneName", i), object.LinkBones[i].c_str(), bones, true);
    }
    page.Category("Parts", 1032);
    for (int i = 0; i < CRMObject::PART_COUNT; ++i) {
        // A part without a folder of its own is looked for beside the object's skin.
        page.File(PROPERTY_PART + i, Number("Parts", i), object.Parts[i].SkinName, "skin",
                  Or(object.Parts[i].Folder, Or(object.SkinFolder, MODELS)), ITEM_HAS_EDIT | ITEM_HAS_BROWSE_BUTTON);
        page.Value(PROPERTY_PART_USE + i, Number("Parts Use", i), object.Parts[i].nInUse);
    }
}

// Starts the page of an object's track, whose pObject must not be null. The owner's name is
// read-only here. The row for the track's name has to stay the last one added, because BuildLip
// changes it through m_Rows.back().
void BeginTrack(PageBuilder& page, const char* szCaption, const CRMTrack& track, UINT nNameID)
{
    page.Category(szCaption);
    page.Text(PROPERTY_OBJECT_NAME, "Object Name", track.pObject->Name.c_str()).bReadOnly = true;
    page.Text(nNameID, CString(szCaption) + " Name", track.Name.c_str());
}

void BuildAct(PageBuilder& page, const CRMAct& act)
{
    BeginTrack(page, "Act", act, PROPERTY_ACT_NAME);
    page.Choice(PROPERTY_ACT_ANIMATION, "Ani Index", ToText(act.nAnimation), CountTo(act.pObject->GetAniCount()));
    page.Value(PROPERTY_ACT_START, "Ani Start Frame", act.nStartFrame);
    page.Value(PROPERTY_ACT_REPEAT, "Repeat", act.nLoopCount);
    // Comes from the object's animation, not from the act, so it is only shown. It follows the
    // choice of animation when the page is built again.
    page.Show(PROPERTY_ACT_DURATION, "Duration Time", act.pObject->GetAniFrameCount(act.nAnimation));
    page.Value(PROPERTY_ACT_BEGIN, "Start Frame", act.nBeginFrame);
    page.Value(PROPERTY_ACT_END, "End Frame", act.nEndFrame);
}

void BuildLip(PageBuilder& page, const CRMLip& lip)
{
    constexpr int nDivider = 2;
    BeginTrack(page, "Lip", lip, PROPERTY_LIP_NAME);
    // A package item stores "lip::object" in NAME_SIZE characters. Taking off the terminator, the
    // two colons and the longest object name leaves the room for the lip. Were NAME_SIZE 64 and
    // the longest name 31, it would be 64 - 1 - 2 - 31 = 30. This line must directly follow
    // BeginTrack, or it would limit another row.
    page.m_Rows.back().nLongest = CRMPackageItem::NAME_SIZE - 1 - nDivider - LONGEST_RECORD_NAME;   // packages name its object, too
    page.File(PROPERTY_LIP_FILE, "Ltf File", lip.LipFile, "ltf", Or(lip.Folder, MOVIES));
    page.File(PROPERTY_LIP_WAVE, "Wav File", lip.WaveName, "wav", Or(lip.Folder, MOVIES));
    page.Show(PROPERTY_LIP_START, "Event Time", lip.nStartFrame);
    page.Value(PROPERTY_LIP_TEXT, "Text ID", lip.nTextId);
}

void BuildFace(PageBuilder& page, const CRMFace& face)
{
    BeginTrack(page, "Face", face, PROPERTY_FACE_NAME);
    page.Choice(PROPERTY_FACE_ANIMATION, "Ani Index", ToText(face.nAnimation), CountTo(face.pObject->GetAniCount()));
    page.Show(PROPERTY_FACE_TIME, "Ani Time", face.fStartTime);
    page.Value(PROPERTY_FACE_USE_TIME, "Use Time", face.fDuration);
    page.Value(PROPERTY_FACE_BLEND, "Complement", face.fBlendFrames);
}

void BuildBone(PageBuilder& page, const CRMBone& bone)
{
    BeginTrack(page, "Bone", bone, PROPERTY_BONE_NAME);
    // Fetched once for the whole loop, as in BuildObject. These are the skeleton's bones, while
    // doc.GetNames(ENTITY_BONE) in ConfigureEffectParameter lists bone tracks.
    const std::vector<CString> bones = GetBoneNames(*bone.pObject);
    for (int i = 0; i < CRMBone::BONE_COUNT; ++i) {
        page.Choice(PROPERTY_BONE + i, Number("Bone", i), bone.BoneNames[i].c_str(), bones, true);
        page.Value(PROPERTY_BONE_USE + i, Number("User", i), bone.nUsed[i]);
    }
}

// Waves, cameras, events, packages

void BuildWave(PageBuilder& page, const CTWRealtimeMovieToolDoc& doc, const CRMWave& wave)
{
    page.Category("Wave");
    page.Text(PROPERTY_WAVE_NAME, "Wave Name", wave.Name.c_str());
    page.File(PROPERTY_WAVE_FILE, "File name", wave.WaveFile, "wav", Or(wave.Folder, SOUNDS), ITEM_HAS_EDIT | ITEM_HAS_BROWSE_BUTTON);
    page.Value(PROPERTY_WAVE_VOLUME, "Volumn", wave.fVolume);
    page.Show(PROPERTY_WAVE_TIME, "Time", wave.fStartTime);
    page.Show(PROPERTY_WAVE_LIFE, "LifeTime", 0.0f);
    page.Check(PROPERTY_WAVE_LOOP, "loop", wave.nLoop != 0);
    page.Choice(PROPERTY_WAVE_OBJECT, "Linked Object", wave.ObjectName.c_str(), doc.GetNames(ENTITY_OBJECT), true);
    page.Value(PROPERTY_WAVE_TEXT, "Text ID", wave.nTextId);
    page.Value(PROPERTY_WAVE_VOICE, "Use Voice Cue", wave.nVoice);
}

void BuildCamera(PageBuilder& page, CRMCamera& camera)
{
    page.Category("Camera", 14000);
    page.Text(PROPERTY_CAMERA_NAME, "Cam Name", camera.Name.c_str());
    page.File(PROPERTY_CAMERA_FILE, "File name", camera.BoneFile, "bc", Or(camera.BoneFolder, MOVIES),
              ITEM_HAS_EDIT | ITEM_HAS_BROWSE_BUTTON);
    page.Show(PROPERTY_CAMERA_TIME, "Time", camera.fStartTime);
    page.Category("Coordinates", 14005);
    page.Place(PROPERTY_CAMERA_PLACE, camera.Frame, " Pos");
    page.Category("Property", 14009);
    // Read-only just when the camera follows keys, as each key has a field of view of its own.
    // With a bone file, or with neither file nor keys, the value can be edited.
    page.Value(PROPERTY_CAMERA_FOV, "FOV", camera.fFieldOfView).bReadOnly = camera.BoneFile.IsEmpty() && camera.GetKeyCount() > 0;
    constexpr int nBehindEveryEnd = 0x7FFFFFFF;
    D3DXMATRIX matrix;
    // Asks for a frame behind every end and shows what the call returns; the matrix is needed as
    // an argument but its content is ignored. Without a bone file the call is skipped and the row
    // shows 0.
    page.Show(PROPERTY_CAMERA_LENGTH, "BC Pos cnt", camera.BoneFile.IsEmpty() ? 0 : camera.GetBoneCameraMatrix(&matrix, nBehindEveryEnd));
}

void BuildCameraKey(PageBuilder& page, const CRMCameraKey& key, int nKey)
{
    // Shared by the four categories of a key, so the ID does not tell them apart.
    constexpr UINT nCategory = 14012;
    page.Category("Path Info", nCategory);
    page.Text(PROPERTY_KEY_INDEX, "Path Index", "Path" + std::to_string(nKey)).bReadOnly = true;
    page.Place(PROPERTY_KEY_PLACE, key.Frame, " Pos");
    page.Category("Path Rot.", nCategory);
    page.Value(PROPERTY_KEY_YAW, "Yaw", key.nYaw);
    page.Value(PROPERTY_KEY_ROLL, "Roll", key.nRoll);
    page.Value(PROPERTY_KEY_PITCH, "Pitch", key.nPitch);
    page.Category("Path Attr.", nCategory);
    page.Value(PROPERTY_KEY_FOV, "Path FOV", key.fFieldOfView);
    page.Value(PROPERTY_KEY_DURATION, "Path Duration", key.nDurationFrames);
    page.Show(PROPERTY_KEY_CUMULATIVE, "Cumulative Frame", key.nCumulativeFrames);
    // Offers "0" to "3". The current value is shown as it is, even outside that range.
    page.Choice(PROPERTY_KEY_SWAY, "SWay type", ToText(key.nSwayType), CountTo(4));
    page.Value(PROPERTY_KEY_ROLL_TYPE, "Roll type", key.fRollType);
    // An unknown move type shows the first name, unlike the clamped tables, where a number that is
    // too large shows the last one.
    const bool bKnown = key.nMoveType >= 0 && key.nMoveType < int(std::size(MOVE_TYPES));
    page.Choice(PROPERTY_KEY_MOVE, "Move type", MOVE_TYPES[bKnown ? key.nMoveType : 0], ToList(MOVE_TYPES));
    page.Category("Path Target.", nCategory);
    page.Show(PROPERTY_KEY_TARGET, "Target X", key.vTarget.x);
    page.Show(PROPERTY_KEY_TARGET + 1, "Target Y", key.vTarget.y);
    page.Show(PROPERTY_KEY_TARGET + 2, "Target Z", key.vTarget.z);
}

/// What an event names depends on its type.
void ConfigureEffectParameter(PageBuilder& page, const CTWRealtimeMovieToolDoc& doc, const CRMEffect& effect)
{
    // Null if the event names no existing object. The two cases that use it, USE_BONE and
    // DROP_WEAPON, then offer an empty list.
    const CRMObject* pObject = doc.m_Bridge.GetMovie()->FindObject(effect.ObjectName);
    const CString strTarget = effect.Target.c_str();
    // Each case adds one row with the same ID, so the page has a single target row whatever the
    // type; only its caption, value and choices differ.
    const auto choose = [&](const char* szCaption, const CString& strValue, std::vector<CString> choices, bool bEdit = false) {
        page.Choice(PROPERTY_EFFECT_TARGET, szCaption, strValue, std::move(choices), bEdit);
    };
    switch (effect.nType) {
    case RM_EVENT_CMD_FX:
        // This type keeps its name in SecondName instead of Target, so the same text appears again
        // as "String Param" in BuildEffect.
        return choose("Particle Name", effect.SecondName.c_str(), doc.m_ParticleNames);
    case RM_EVENT_USE_CAMERA:
        return choose("Camera Name", strTarget, doc.GetNames(ENTITY_CAMERA));
    case RM_EVENT_FX:
        return choose("FX Name", strTarget, doc.m_FXNames);
    case RM_EVENT_USE_BONE:
        return choose("Bone Name", strTarget, pObject ? doc.GetNames(ENTITY_BONE, effect.ObjectName.c_str()) : std::vector<CString>());
    case RM_EVENT_SET_TROOP:
    case RM_EVENT_MOVE_TROOP:
        page.Text(PROPERTY_EFFECT_TARGET, "Troop Name", strTarget);
        return;
    case RM_EVENT_USE_LIGHT:
        return choose("Light Name", strTarget, doc.GetNames(ENTITY_LIGHT));
    case RM_EVENT_USE_SOUND:
        return choose("Wave Name", strTarget, doc.GetNames(ENTITY_WAVE), true);
    case RM_EVENT_SOUND_VOLUME:
        // Categories count from -1, so the index is one higher: -1 shows entry 0 and 0 shows entry
        // 1. Values outside the table go to its nearest end.
        return choose("SND Category", SOUND_CATEGORIES[std::clamp<int>(effect.nSoundCategory + 1, 0, std::size(SOUND_CATEGORIES) - 1)],
                      ToList(SOUND_CATEGORIES), true);
    case RM_EVENT_DROP_WEAPON: {
        std::vector<CString> linked;
        // The test of pObject in the condition makes the loop end at once when there is no object.
        // Empty links are left out, so the list has no blank entries.
        for (int i = 0; pObject && i < CRMObject::LINK_COUNT; ++i)
            if (!pObject->LinkedObjects[i].IsEmpty())
                linked.push_back(pObject->LinkedObjects[i].c_str());
        return choose("Linked Object", strTarget, linked, true);
    }
    // Types without a case of their own name a skin file. A new event type that names something
    // else needs a case above.
    default:
        page.File(PROPERTY_EFFECT_TARGET, "File name", effect.Target, "skin", MODELS, ITEM_HAS_EDIT | ITEM_HAS_BROWSE_BUTTON);
    }
}

void BuildEffect(PageBuilder& page, const CTWRealtimeMovieToolDoc& doc, const CRMEffect& effect)
{
    page.Category("Effect");
    page.Text(PROPERTY_EFFECT_NAME, "Effect Name", effect.Name.c_str());
    // The index comes from the document's lookup by effect name, while the target row and the lock
    // on "Use Time" go by effect.nType.
    page.Choice(PROPERTY_EFFECT_TYPE, "Type", RM_EVENT_NAMES[doc.GetEventType(effect.Name.c_str())], ToList(RM_EVENT_NAMES));
    page.Show(PROPERTY_EFFECT_START, "Frame(Time)", effect.nStartFrame);
    page.Category("Position");
    page.Place(PROPERTY_EFFECT_PLACE, effect.Frame);
    page.Category("Direction");
    page.Value(PROPERTY_EFFECT_ANGLES, "Yaw", effect.nYaw);
    page.Value(PROPERTY_EFFECT_ANGLES + 1, "Roll", effect.nRoll);
    page.Value(PROPERTY_EFFECT_ANGLES + 2, "Pitch", effect.nPitch);
    page.Category("Parameter");
    page.Choice(PROPERTY_EFFECT_OBJECT, "Objects", effect.ObjectName.c_str(), doc.GetNames(ENTITY_OBJECT), true);
    ConfigureEffectParameter(page, doc, effect);
    // For these three types the duration is shown but cannot be edited.
    page.Value(PROPERTY_EFFECT_USE_TIME, "Use Time", effect.nDurationFrames).bReadOnly =
        effect.nType == RM_EVENT_CMD_FX || effect.nType == RM_EVENT_USE_CAMERA || effect.nType == RM_EVENT_FX;
    page.Category("Extended Parameter");
    page.Text(PROPERTY_EFFECT_STRING, "String Param", effect.SecondName.c_str());
    // The array's own size sets the number of rows, so a longer array also needs more free IDs
    // after PROPERTY_EFFECT_PARAMS. The same holds for the floats below.
    for (int i = 0; i < int(std::size(effect.nParams)); ++i)
        page.Value(PROPERTY_EFFECT_PARAMS + i, "Param" + std::to_string(i), effect.nParams[i]);
    for (int i = 0; i < int(std::size(effect.fParams)); ++i)
        page.Value(PROPERTY_EFFECT_FLOATS + i, Number("float ", i), effect.fParams[i]);
}

void BuildPackage(PageBuilder& page, const CTWRealtimeMovieToolDoc& doc, const CRMPackage& package)
{
    page.Category("Point Light Set", 18000);
    page.Text(PROPERTY_PACKAGE_NAME, "Package Name", package.Name.c_str());
    page.Show(PROPERTY_PACKAGE_TIME, "Time", package.fStartTime);
    page.Category("Items", 20003);
    // The movie can be dereferenced here because MakePropertyPage has already returned if there is
    // none.
    const CTwRealMovie& movie = *doc.m_Bridge.GetMovie();
    std::vector<CString> effects, lips;   // those that no other record starts
    movie.CollectUntimedEffects(effects);
    movie.CollectUntimedLips(lips);
    // Indexed by item type: 0 has no names, 1 effects, 2 waves, 3 lips. The order has to agree
    // with RM_ITEM_NAMES.
    const std::vector<CString> choices[] = {{}, effects, doc.GetNames(ENTITY_WAVE), lips};
    for (int i = 0; i < CRMPackage::ITEM_COUNT; ++i) {
        const CRMPackageItem& item = package.Items[i];
        // One clamped index serves both tables, so a type of 7 is treated as 3 in the name of the
        // type and in the list of names alike.
        const int nType = std::clamp<int>(item.nType, 0, std::size(choices) - 1);
        page.Value(PROPERTY_ITEM_USE + i, Number("Item", i) + " Use", item.nUsed);
        page.Choice(PROPERTY_ITEM_TYPE + i, Number("Item", i) + " Type", RM_ITEM_NAMES[nType], ToList(RM_ITEM_NAMES));
        // An item of type none gets no edit field, as it has nothing to name. The limit is the
        // item's own buffer less the terminator, since a name may include its object.
        page.Choice(PROPERTY_ITEM_NAME + i, Number("Item", i) + " Name", item.Name.c_str(), choices[nType], nType != RM_ITEM_NONE)
            .nLongest = CRMPackageItem::NAME_SIZE - 1;
    }
}

// The map

void BuildSettings(PageBuilder& page, const CTWRealtimeMovieToolDoc& doc)
{
    CRMInfo& info = doc.m_Bridge.GetMovie()->GetInfo();
    page.Category("Map Set", 100);
    page.File(PROPERTY_MAP_FILE, "Map File", info.MapFile.c_str(), "twmap", MAPS).nLongest = 0;
    page.Category("Cam Set", 104);
    page.Show(PROPERTY_FOV, "Cam Fov", doc.m_Scene.GetFieldOfView());
    // Show returns nothing, so the row is reached as the last one added. Keep this right behind
    // the line for the field of view.
    page.m_Rows.back().strDescription = "Default FOV : " + std::to_string(doc.m_Scene.GetDefaultFieldOfView());
    page.Value(PROPERTY_CAMERA_YAW, "Cam Yaw", doc.m_Scene.m_View.nYaw);
    page.Value(PROPERTY_CAMERA_ROLL, "Cam Roll", doc.m_Scene.m_View.nRoll);
    page.Value(PROPERTY_CAMERA_PITCH, "Cam Pitch", doc.m_Scene.m_View.nPitch);
    page.Category("Editor Set", 104);
    page.Value(PROPERTY_UI_SCALE, "UI Scale", doc.m_Scene.m_fUIScale);
    page.Category("Map Info", 104);
    page.Show(PROPERTY_FOG_NEAR, "Fog Near", doc.m_Map.m_File.m_Env.fFogStart);
    page.Show(PROPERTY_FOG_FAR, "Fog Far", doc.m_Map.m_File.m_Env.fFogEnd);
    page.Category("Extension Info.", 112);
    page.Text(PROPERTY_TEXT_TABLE, "Text Table", info.TextTable.c_str());
    page.Text(PROPERTY_WAVE_BANK, "Wave Bank Name", info.WaveBank.c_str());
}

void BuildLight(PageBuilder& page, const CRMLight& light)
{
    page.Category("Light Set", 17000);
    // Replaces the usual limit by the size of the light's own name field, less one character for
    // the terminator.
    page.Text(PROPERTY_LIGHT_NAME, "Light Name", light.Name.c_str()).nLongest = CRMLight::NAME_SIZE - 1;
    page.Category("Information", 17000);
    // The direction is the Z axis of the light's frame, shown by its three components.
    page.Show(PROPERTY_LIGHT_DIRECTION, "Light X Dir", light.Frame.m_ZVector.x);
    page.Show(PROPERTY_LIGHT_DIRECTION + 1, "Light Y Dir", light.Frame.m_ZVector.y);
    page.Show(PROPERTY_LIGHT_DIRECTION + 2, "Light Z Dir", light.Frame.m_ZVector.z);
}

void BuildArea(PageBuilder& page, const CTroopArea& area)
{
    // One caption per value, in the order of nValues. Raising VALUES without adding a caption
    // would leave a null pointer here, which the loop below would turn into a CString.
    constexpr const char* captions[MovieArea::VALUES] = {"Type", "Direction", "Unit Count", "Action"};
    page.Category("Area Set", 16000);
    page.Text(PROPERTY_AREA_NAME, "Area Name", area.szName).nLongest = int(sizeof area.szName) - 1;
    page.Category("Information", 16000);
    for (int i = 0; i < MovieArea::VALUES; ++i)
        page.Value(PROPERTY_AREA_VALUES + i, captions[i], area.nValues[i]);
}

}

std::vector<PropertyRow> MakePropertyPage(const CTWRealtimeMovieToolDoc& doc, const MovieEntity& entity)
{
    PageBuilder page;
    CTwRealMovie* pMovie = doc.m_Bridge.GetMovie();
    // This test covers the whole page: BuildSettings, BuildPackage and ConfigureEffectParameter
    // use the movie without testing it again.
    if (!pMovie)
        return {};
    const char* szName = entity.strName.c_str();
    // Looked up for every kind but used for tracks alone; each of their cases tests it for null
    // before searching in it.
    const CRMObject* pOwner = pMovie->FindObject(entity.strOwner.c_str());
    // Calls the Build function only if the record was found, so those functions can take
    // references. The second lambda does the same for functions that also need the document,
    // mostly for lists of names.
    const auto build = [&](const auto* pRecord, auto function) {
        if (pRecord)
            function(page, *pRecord);
    };
    const auto buildWithDoc = [&](const auto* pRecord, auto function) {
        if (pRecord)
            function(page, doc, *pRecord);
    };
    switch (entity.nKind) {
    case ENTITY_OBJECT:
        buildWithDoc(pMovie->FindObject(szName), BuildObject);
        break;
    case ENTITY_ACT:
        build(pOwner ? pOwner->FindAct(szName) : nullptr, BuildAct);
        break;
    case ENTITY_LIP:
        build(pOwner ? pOwner->FindLip(szName) : nullptr, BuildLip);
        break;
    case ENTITY_FACE:
        build(pOwner ? pOwner->FindFace(szName) : nullptr, BuildFace);
        break;
    case ENTITY_BONE:
        build(pOwner ? pOwner->FindBone(szName) : nullptr, BuildBone);
        break;
    case ENTITY_WAVE:
        buildWithDoc(pMovie->FindWave(szName), BuildWave);
        break;
    case ENTITY_CAMERA:
    case ENTITY_CAMERA_KEY:
        // A key's page starts with the rows of its camera and adds those of the key. If the key
        // does not exist, the camera's rows remain.
        if (CRMCamera* pCamera = pMovie->FindCamera(szName)) {
            BuildCamera(page, *pCamera);
            if (const CRMCameraKey* pKey = entity.nKind == ENTITY_CAMERA_KEY ? pCamera->GetKey(entity.nKey) : nullptr)
                BuildCameraKey(page, *pKey, entity.nKey);
        }
        break;
    case ENTITY_EFFECT:
        buildWithDoc(pMovie->FindEffect(szName), BuildEffect);
        break;
    case ENTITY_PACKAGE:
        buildWithDoc(pMovie->FindPackage(szName), BuildPackage);
        break;
    case ENTITY_LIGHT:
        build(pMovie->FindLight(szName), BuildLight);
        break;
    // Built from the entity's name alone, without looking up a record, so this page is never
    // empty.
    case ENTITY_POINT_LIGHT:
        page.Category("Light Set", 17000);
        page.Text(PROPERTY_LIGHT_NAME, "Light Name", szName).nLongest = CRMPointLight::NAME_SIZE - 1;
        break;
    case ENTITY_AREA:
        build(doc.m_Areas.FindByName(szName), BuildArea);
        break;
    // Takes ENTITY_SETTINGS and any kind without a case above, so a new kind shows the settings
    // until it gets its own case.
    default:
        BuildSettings(page, doc);
    }
    return page.m_Rows;
}
