/*
 * Turns the text entered for one item of the property page into a change of the movie.
 * ApplyProperty is the way in: it checks path and length first, then hands settings, package
 * items, areas, model files and object parts to methods of their own. What remains is looked up in
 * a table that says which movie property is meant and how its text becomes a value, and goes to
 * the movie as a command. OnFieldApplied then reloads or links what depends on the new value.
 * Refused input leaves the movie as it was, shows the reason and refreshes the page.
 */
#include "EngineReport.h"
#include "MainFrm.h"
#include "PropertyPage.h"
#include "TWRealtimeMovieToolDoc.h"
#include "twani.h"
#include "twfolder.h"
#include <algorithm>
#include <cstdlib>

// Decides what the movie command gets as its value: a text goes as a pointer to its letters, a
// whole number as itself, a real number as the address of a float. A rename sends no command from
// here but goes to RenameEntity.
enum FIELD_TYPE
{
    FIELD_RENAME,
    FIELD_TEXT,
    FIELD_WHOLE,
    FIELD_REAL,
    FIELD_SLOT,   // one text for each link slot
};

/// The movie's field behind some property items.
struct CTWRealtimeMovieToolDoc::FieldRow
{
    UINT nFirst;
    // The items from nFirst to nFirst + nCount - 1 belong to the row. With nFirst 500 and nCount 3
    // these are 500, 501 and 502.
    int nCount;      // items with ids one after the other
    int nProperty;   // of the first; slots have the same
    FIELD_TYPE nType;
};

// Gives the row whose range holds the id, or null for an id that no row covers. The table is
// static, so the pointer stays good after the call.
const CTWRealtimeMovieToolDoc::FieldRow* CTWRealtimeMovieToolDoc::FindField(UINT nID)
{
    // A row with several items needs ids that follow each other, and except for slots the movie's
    // properties must run in the same order. The first row that fits wins, so ranges must not
    // overlap. Rename rows have 0 as their property because ApplyProperty leaves before it would
    // be used.
    static constexpr FieldRow fields[] = {
        {PROPERTY_OBJECT_NAME, 1, 0, FIELD_RENAME},
        {PROPERTY_OBJECT_PLACE, 3, RMT_X, FIELD_REAL},
        {PROPERTY_OBJECT_YAW, 1, RMT_YAW, FIELD_WHOLE},
        {PROPERTY_LINKED_OBJECT, 10, RMT_LINKED_OBJECT, FIELD_SLOT},
        {PROPERTY_LINK_BONE, 10, RMT_LINK_BONE, FIELD_SLOT},
        {PROPERTY_ACT_NAME, 1, 0, FIELD_RENAME},
        {PROPERTY_ACT_ANIMATION, 1, RMT_ANIMATION, FIELD_WHOLE},
        {PROPERTY_ACT_REPEAT, 1, RMT_ACT_LOOPS, FIELD_WHOLE},
        {PROPERTY_ACT_BEGIN, 2, RMT_ACT_BEGIN, FIELD_WHOLE},
        {PROPERTY_LIP_NAME, 1, 0, FIELD_RENAME},
        {PROPERTY_LIP_FILE, 1, RMT_LIP_FILE, FIELD_TEXT},
        {PROPERTY_LIP_WAVE, 1, RMT_WAVNAME, FIELD_TEXT},
        {PROPERTY_LIP_TEXT, 1, RMT_TEXT_ID, FIELD_WHOLE},
        {PROPERTY_FACE_NAME, 1, 0, FIELD_RENAME},
        {PROPERTY_FACE_ANIMATION, 1, RMT_ANIMATION, FIELD_WHOLE},
        {PROPERTY_FACE_USE_TIME, 2, RMT_FACE_DURATION, FIELD_REAL},
        {PROPERTY_BONE_NAME, 1, 0, FIELD_RENAME},
        {PROPERTY_BONE, 4, RMT_BONES, FIELD_TEXT},
        {PROPERTY_BONE_USE, 4, RMT_BONES_USED, FIELD_WHOLE},
        {PROPERTY_WAVE_NAME, 1, 0, FIELD_RENAME},
        {PROPERTY_WAVE_FILE, 1, RMT_WAVE_FILE, FIELD_TEXT},
        {PROPERTY_WAVE_VOLUME, 1, RMT_WAVE_VOLUME, FIELD_REAL},
        {PROPERTY_WAVE_LOOP, 1, RMT_WAVE_LOOP, FIELD_WHOLE},
        {PROPERTY_WAVE_OBJECT, 1, RMT_WAVE_OBJECT, FIELD_TEXT},
        {PROPERTY_WAVE_TEXT, 2, RMT_TEXT_ID, FIELD_WHOLE},
        {PROPERTY_CAMERA_NAME, 1, 0, FIELD_RENAME},
        {PROPERTY_CAMERA_FILE, 1, RMT_CAMERA_FILE, FIELD_TEXT},
        {PROPERTY_CAMERA_PLACE, 3, RMT_X, FIELD_REAL},
        {PROPERTY_CAMERA_FOV, 1, RMT_CAMERA_FOV, FIELD_REAL},
        {PROPERTY_KEY_PLACE, 3, RMT_KEY_X, FIELD_REAL},
        {PROPERTY_KEY_FOV, 1, RMT_KEY_FOV, FIELD_REAL},
        {PROPERTY_KEY_DURATION, 1, RMT_KEY_DURATION, FIELD_WHOLE},
        {PROPERTY_KEY_SWAY, 1, RMT_KEY_SWAY, FIELD_WHOLE},
        {PROPERTY_KEY_ROLL_TYPE, 1, RMT_KEY_ROLL, FIELD_REAL},
        {PROPERTY_KEY_MOVE, 1, RMT_KEY_MOVE, FIELD_WHOLE},
        {PROPERTY_EFFECT_NAME, 1, 0, FIELD_RENAME},
        {PROPERTY_EFFECT_TYPE, 1, RMT_EFFECT_TYPE, FIELD_WHOLE},
        {PROPERTY_EFFECT_TARGET, 1, RMT_EFFECT_TARGET, FIELD_TEXT},
        {PROPERTY_EFFECT_USE_TIME, 1, RMT_EFFECT_DURATION, FIELD_WHOLE},
        {PROPERTY_EFFECT_PARAMS, 3, RMT_EFFECT_PARAMS, FIELD_WHOLE},
        {PROPERTY_EFFECT_OBJECT, 1, RMT_EFFECT_OBJECT, FIELD_TEXT},
        {PROPERTY_EFFECT_STRING, 1, RMT_EFFECT_SECOND_NAME, FIELD_TEXT},
        {PROPERTY_EFFECT_PLACE, 3, RMT_X, FIELD_REAL},
        {PROPERTY_EFFECT_ANGLES, 3, RMT_EFFECT_YAW, FIELD_WHOLE},
        {PROPERTY_EFFECT_FLOATS, 4, RMT_EFFECT_FLOATS, FIELD_REAL},
        {PROPERTY_AREA_NAME, 1, 0, FIELD_RENAME},
        {PROPERTY_LIGHT_NAME, 1, 0, FIELD_RENAME},
        {PROPERTY_PACKAGE_NAME, 1, 0, FIELD_RENAME},
    };
    const auto pFound = std::find_if(std::begin(fields), std::end(fields),
                                     [=](const FieldRow& row) { return nID >= row.nFirst && nID < row.nFirst + UINT(row.nCount); });
    return pFound == std::end(fields) ? nullptr : pFound;
}

/// Choices count by their place, all others as they are written.
static int ToWhole(UINT nID, const CString& strValue)
{
    // The page shows a name here, while the movie stores the place of that name in the list.
    if (nID == PROPERTY_EFFECT_TYPE)
        return FindName(RM_EVENT_NAMES, strValue);
    if (nID == PROPERTY_WAVE_LOOP)
        return strValue == "True";
    // A text that does not begin with a number becomes 0.
    const int nValue = atoi(strValue.c_str());
    // The yaw is brought into one turn of 1024 steps: 1030 becomes 6. The sign stays, so -1030
    // becomes -6.
    return nID == PROPERTY_OBJECT_YAW ? nValue % 1024 : nValue;
}

/// Tells why what was entered does not count, and shows the old value again.
static bool Refuse(const CString& strReason)
{
    // The result is the same each time, so a caller can return it directly as its own failure.
    AfxMessageBox(strReason.c_str(), MB_ICONWARNING);
    CMainFrame::Get()->m_Property.Refresh();
    return false;
}

/// A movie names its files by where they lie in the data folder, and its map by its name alone.
bool CTWRealtimeMovieToolDoc::CheckFolder(const CString& strPath, UINT nID)
{
    constexpr size_t nLongest = LONGEST_RECORD_NAME;
    const bool bMap = nID == PROPERTY_MAP_FILE;
    // The closing backslash belongs to the prefix, so a neighbouring folder whose name merely
    // begins with Data does not pass.
    const CString strData = GetStartFolder() + (bMap ? "\\Data\\Map\\" : "\\Data\\");
    // Letter case does not count. For a map, the last backslash must be the one that ends the
    // prefix: with a prefix of 20 letters it stands at 19 and passes, while one at 25 means a
    // folder further down and fails.
    const bool bInside =
        _strnicmp(strPath.c_str(), strData.c_str(), strData.size()) == 0 && (!bMap || strPath.rfind('\\') < strData.size());
    // Folder and file name are measured one by one, each against the full length. A map is not
    // measured here.
    const bool bFits = bMap || (GetRelativeFolder(strPath).size() <= nLongest && strlen(TwGetFileName(strPath.c_str())) <= nLongest);
    // An empty path means that the name was typed and not picked, so there is no place to check.
    if (strPath.empty() || (bInside && bFits))
        return true;
    const CString strHelp = bInside ? "Its name, and that of its folder, may have " + std::to_string(nLongest) + " letters each."
                                    : "Copy it into its folder first:\n" + strData;
    return Refuse(strPath + "\nThe movie would not find this file again. " + strHelp);
}

/// The movie would cut what is longer, and no longer find what it names.
bool CTWRealtimeMovieToolDoc::CheckLength(const CString& strName, int nLongest)
{
    // A limit of 0 means that the item has none.
    if (!nLongest || int(strName.size()) <= nLongest)
        return true;
    // The length counts bytes, and a Korean letter takes two of them: a limit of 30 leaves room
    // for 15.
    return Refuse("'" + strName + "'\nA movie holds names of " + std::to_string(nLongest) + " letters, or " + std::to_string(nLongest / 2) +
                  " Korean ones.");
}

/// Whether an object is the carrier itself, hangs on it, or on what hangs on it.
static bool IsCarriedBy(const CRMObject& carrier, const CRMObject& object)
{
    // The list grows while the loop runs over it, which is why the loop counts by index: push_back
    // may move the elements. An object is added once at most, so the search ends even if the links
    // form a ring.
    std::vector<const CRMObject*> carried = {&carrier};
    for (size_t i = 0; i < carried.size(); ++i)
        for (const CRMName& name : carried[i]->LinkedObjects)
            if (const CRMObject* pLinked = CTWRTMEngineBridge::GetMovie()->FindObject(name);
                pLinked && std::find(carried.begin(), carried.end(), pLinked) == carried.end())
                carried.push_back(pLinked);
    // The carrier is in the list from the start, so an object asked about itself also gives true.
    return std::find(carried.begin(), carried.end(), &object) != carried.end();
}

/// One hand holds a thing.
static void TakeFromCarriers(const CRMObject& thing)
{
    // Goes through all objects and all their slots, also those of the object that is about to get
    // the thing. The link is undone in the scene and its name removed from the slot, so both tell
    // the same.
    for (const auto& [name, pObject] : CTWRTMEngineBridge::GetMovie()->GetObjects())
        for (CRMName& linked : pObject->LinkedObjects)
            if (strcmp(linked, thing.Name) == 0) {
                pObject->UnlinkObject(thing.GetHandle());
                linked = "";
            }
}

/// With another file the camera would leave its path and stand still.
static bool IsCameraFile(const CRMCamera& camera, const CString& strFile, const CString& strPath)
{
    // The file is tried on a camera that is thrown away afterwards, so a bad file cannot touch the
    // path of the real one.
    CRMCamera tried;
    tried.BoneFile = strFile.c_str();
    // A typed name is looked for in the folder that the camera already has.
    tried.BoneFolder = strPath.empty() ? camera.BoneFolder.c_str() : GetRelativeFolder(strPath).c_str();
    const CTwFolder data("Data");
    tried.LoadBoneCamera();
    return tried.HasBoneCamera();
}

// Gives true if the value was applied. The special cases come first and mostly return on their
// own; what gets past them is handled by the table. The order counts, since some of these cases
// only check, or change nID, before the table is asked.
bool CTWRealtimeMovieToolDoc::ApplyProperty(const MovieEntity& entity, UINT nID, const CString& strValue, const CString& strPath)
{
    // The page is built again just to learn how long this item's text may be. Headings are skipped
    // so that their ids cannot be taken for an item's. An item that is not found gets 0, thus no
    // limit.
    const std::vector<PropertyRow> rows = MakePropertyPage(*this, entity);
    const auto row = std::find_if(rows.begin(), rows.end(), [=](const PropertyRow& r) { return r.nKind != ITEM_CATEGORY && r.nID == nID; });
    const int nLongest = row == rows.end() ? 0 : row->nLongest;
    if (!CheckFolder(strPath, nID) || !CheckLength(strValue, nLongest))
        return false;
    if (entity.nKind == ENTITY_SETTINGS)
        return ApplySetting(nID, strValue, strPath);
    // The name of a package has an id outside this range and goes on to the table, where it is a
    // rename.
    if (entity.nKind == ENTITY_PACKAGE && nID >= PROPERTY_ITEM_USE)
        return ApplyPackageItem(entity, nID, strValue);
    if (entity.nKind == ENTITY_AREA && nID != PROPERTY_AREA_NAME)
        return ApplyAreaValue(entity, nID, strValue);
    if (nID == PROPERTY_ACT_START)
        return SetTrackStart(entity, atoi(strValue.c_str()));
    // Turned down without a message; 0 still passes.
    if (nID == PROPERTY_KEY_DURATION && atoi(strValue.c_str()) < 0)
        return false;
    // Null for all other kinds of entity, which skips the whole block.
    if (CRMObject* pObject = entity.nKind == ENTITY_OBJECT ? m_Bridge.GetMovie()->FindObject(entity.strName.c_str()) : nullptr) {
        if (nID == PROPERTY_OBJECT_TYPE || (nID >= PROPERTY_PART && nID < PROPERTY_PART_USE + CRMObject::PART_COUNT))
            return ApplyObjectPart(*pObject, nID, strValue, strPath);
        // The ids of the carried objects end where those of the bones begin, so a bone's name is
        // not looked up as an object.
        const CRMObject* pLinked =
            nID >= PROPERTY_LINKED_OBJECT && nID < PROPERTY_LINK_BONE ? m_Bridge.GetMovie()->FindObject(strValue.c_str()) : nullptr;
        // Keeps the links free of rings. If A carries B and B carries C, then C cannot take A,
        // because C is found among what A carries. This stands before TakeFromCarriers, so a
        // refused link leaves the old carrier as it is.
        if (pLinked && IsCarriedBy(*pLinked, *pObject))
            return Refuse(entity.strName + " cannot carry " + strValue + '.');
        if (pLinked)
            TakeFromCarriers(*pLinked);
        if (nID == PROPERTY_SKIN || nID == PROPERTY_ANIMATION)
            return ApplyModelFile(*pObject, nID, strValue, strPath);
    }
    // Asked before the command, since that would replace the file name. An empty text passes
    // without a trial.
    const CRMCamera* pFilming = nID == PROPERTY_CAMERA_FILE ? m_Bridge.GetMovie()->FindCamera(entity.strName.c_str()) : nullptr;
    if (pFilming && !strValue.empty() && !IsCameraFile(*pFilming, strValue, strPath))
        return Refuse(strValue + "\nThe file is missing or damaged. The camera keeps what it has.");
    CRMEffect* pEffect = entity.nKind == ENTITY_EFFECT ? m_Bridge.GetMovie()->FindEffect(entity.strName.c_str()) : nullptr;
    if (pEffect && nID == PROPERTY_EFFECT_TARGET) {
        if (pEffect->nType == RM_EVENT_SOUND_VOLUME) {
            // The list has one entry ahead of the numbered categories: place 0 becomes -1, place 1
            // becomes 0.
            pEffect->nSoundCategory = FindName(SOUND_CATEGORIES, strValue) - 1;
            OnMovieChanged();
            return true;
        }
        // From here on the id is that of another item, so the table lookup below finds the row of
        // the second name.
        if (pEffect->nType == RM_EVENT_CMD_FX)   // keeps its group there
            nID = PROPERTY_EFFECT_STRING;
    }
    // The angles of a key have no row in the table and are written straight into the key. The
    // range check relies on yaw, roll and pitch having ids within these bounds.
    if (entity.nKind == ENTITY_CAMERA_KEY && nID >= PROPERTY_KEY_YAW && nID <= PROPERTY_KEY_PITCH) {
        CRMCamera* pCamera = m_Bridge.GetMovie()->FindCamera(entity.strName.c_str());
        CRMCameraKey* pKey = pCamera ? pCamera->GetKey(entity.nKey) : nullptr;
        if (!pKey)
            return false;
        (nID == PROPERTY_KEY_YAW ? pKey->nYaw : nID == PROPERTY_KEY_ROLL ? pKey->nRoll : pKey->nPitch) = atoi(strValue.c_str());
        // The key works out its frame from the new angles before the camera takes the key over;
        // the other way round the camera would get the old frame.
        pKey->RebuildFrame();
        pCamera->RefreshKey(entity.nKey);
        OnFilmChanged(entity.nKind);
        return true;
    }

    const FieldRow* pField = FindField(nID);
    const EntityCommands* pCommands = FindCommands(entity.nKind);
    if (!pField)
        return false;
    // Needs no commands, so it comes before the check for them.
    if (pField->nType == FIELD_RENAME)
        return RenameEntity(entity, strValue);
    if (!pCommands)
        return false;
    // The item's place in its row. The third item of a place gives 2 and thus RMT_X + 2. A slot
    // keeps its one property and is told apart by nResult instead.
    const int nIndex = int(nID - pField->nFirst);
    RM_COMMAND_PARAM param = MakeParam(entity, pField->nType == FIELD_SLOT ? pField->nProperty : pField->nProperty + nIndex);
    param.nResult = nIndex;
    // Must come before the command: for a lip it asks whether there is a key file yet, which the
    // command may change.
    SetFolder(entity, nID, strPath);
    // Its address is sent as the value, so it has to live until the command has returned.
    const float fValue = strtof(strValue.c_str(), nullptr);
    const intptr_t nValue = pField->nType == FIELD_WHOLE  ? ToWhole(nID, strValue)
                            : pField->nType == FIELD_REAL ? reinterpret_cast<intptr_t>(&fValue)
                                                          : reinterpret_cast<intptr_t>(strValue.c_str());
    if (pField->nType == FIELD_SLOT) {   // before the movie forgets what hung where
        // A copy, so that param still names the property to set. OnFieldApplied links the slot
        // again afterwards.
        RM_COMMAND_PARAM unlink = param;
        unlink.nProperty = RMT_UNLINK;
        m_Bridge.SendMovieCommand(pCommands->nSet, unlink, 0);
    }
    if (!m_Bridge.SendMovieCommand(pCommands->nSet, param, nValue)) {
        if (nID == PROPERTY_EFFECT_TARGET)
            AfxMessageBox("Failed to apply Effect File.", MB_ICONWARNING);
        return false;
    }
    OnFieldApplied(entity, nID, strValue, param);
    OnFilmChanged(entity.nKind);
    return true;
}

/// Files lie in folders of their own; one that was typed stays where it was. A lip's sound lies beside its keys.
void CTWRealtimeMovieToolDoc::SetFolder(const MovieEntity& entity, UINT nID, const CString& strPath)
{
    if (strPath.empty())
        return;
    CTwRealMovie& movie = *m_Bridge.GetMovie();
    const CString strFolder = GetRelativeFolder(strPath);
    // A track is found through the object that owns it, anything else by its own name.
    CRMObject* pObject = movie.FindObject((entity.IsTrack() ? entity.strOwner : entity.strName).c_str());
    CRMLip* pLip = pObject && entity.nKind == ENTITY_LIP ? pObject->FindLip(entity.strName.c_str()) : nullptr;
    // A sound picked for a lip sets the folder only while there is no key file. Later the keys
    // decide, and the sound is looked for beside them.
    if (pLip && (nID == PROPERTY_LIP_FILE || pLip->LipFile.IsEmpty()))
        pLip->Folder = strFolder.c_str();
    else if (CRMWave* pWave = nID == PROPERTY_WAVE_FILE ? movie.FindWave(entity.strName.c_str()) : nullptr)
        pWave->Folder = strFolder.c_str();
    else if (CRMCamera* pCamera = nID == PROPERTY_CAMERA_FILE ? movie.FindCamera(entity.strName.c_str()) : nullptr)
        pCamera->BoneFolder = strFolder.c_str();
}

/// What has to follow the movie's new value.
void CTWRealtimeMovieToolDoc::OnFieldApplied(const MovieEntity& entity, UINT nID, const CString& strValue, RM_COMMAND_PARAM& param)
{
    CTwRealMovie& movie = *m_Bridge.GetMovie();
    // Not tested for null, as ApplyProperty has done that before it calls.
    const int nSet = FindCommands(entity.nKind)->nSet;
    // Sends a further command to the same entity. It overwrites the property in the caller's param
    // but keeps the slot number in nResult.
    const auto repeat = [&](int nProperty, intptr_t nValue = 0) {
        param.nProperty = nProperty;
        m_Bridge.SendMovieCommand(nSet, param, nValue);
    };
    if (nID == PROPERTY_CAMERA_FILE) {
        repeat(RMT_RELOAD);
    } else if (nID >= PROPERTY_LINKED_OBJECT && nID < PROPERTY_PART && entity.nKind == ENTITY_OBJECT) {
        repeat(RMT_LINK);
    } else if (nID == PROPERTY_WAVE_FILE || nID == PROPERTY_LIP_WAVE || nID == PROPERTY_LIP_FILE) {
        const CRMWave* pWave = movie.FindWave(entity.strName.c_str());
        const CRMLip* pLip = movie.FindLip(GetFullName(entity).c_str());
        // A lip comes first, otherwise the wave is used, so the entity must be one of the two. The
        // three ids above belong to these kinds.
        const CRMName &folder = pLip ? pLip->Folder : pWave->Folder, &file = pLip ? pLip->WaveName : pWave->WaveFile;
        // With no file left there is nothing to play, so the sound kept under this full name goes
        // too.
        if (file.IsEmpty())
            m_TrackSounds.Remove(GetFullName(entity));
        else
            LoadSound(GetFullName(entity), GetStartFolder() + "\\Data\\" + folder.c_str() + file.c_str());
    } else if (nID == PROPERTY_EFFECT_TYPE) {
        constexpr int nCameraLink = 4, nCameraFrames = 4;
        const int nType = ToWhole(nID, strValue);
        // Any other type sets the value back to 0, so nothing of a camera link stays behind. The
        // duration is touched only for the camera type.
        repeat(RMT_EFFECT_VALUE, nType == RM_EVENT_USE_CAMERA ? nCameraLink : 0);
        if (nType == RM_EVENT_USE_CAMERA)
            repeat(RMT_EFFECT_DURATION, nCameraFrames);
        CMainFrame::Get()->m_Effects.SetEffectImage(entity.strName, nType);
    }
    // Runs after a new file was loaded above, so a fresh sound also gets the volume and loop of
    // its wave.
    if (const CRMWave* pWave = entity.nKind == ENTITY_WAVE ? movie.FindWave(entity.strName.c_str()) : nullptr)
        if (CRTMSound* pSound = m_TrackSounds.Find(entity.strName))
            pSound->Adjust(pWave->fVolume, pWave->nLoop != 0);
}

// Takes the way through the name, which is turned back into the same number, so that the checks
// and all that follows a new type happen as if it had been picked on the page. nType must be a
// valid place in the list.
void CTWRealtimeMovieToolDoc::SetEventType(const CString& strEffect, int nType)
{
    ApplyProperty({ENTITY_EFFECT, strEffect}, PROPERTY_EFFECT_TYPE, RM_EVENT_NAMES[nType]);
}

// Settings of the movie and its map

bool CTWRealtimeMovieToolDoc::ApplySetting(UINT nID, const CString& strValue, const CString& strPath)
{
    // The view angles and the scale of the interface return early, without marking the movie as
    // changed. The other settings reach the end of the method.
    CRMInfo& info = m_Bridge.GetMovie()->GetInfo();
    WorkView& view = m_Scene.m_View;
    const int nValue = atoi(strValue.c_str());
    const auto turnView = [&](int nYaw, int nPitch, int nRoll) {   // no part of the movie
        view.SetAngles(nYaw, nPitch, nRoll);
        m_Scene.ShowStatus();
        Redraw();
        return true;
    };
    switch (nID) {
    case PROPERTY_MAP_FILE:
        // A typed name is taken from the map folder. If loading fails, the page is refreshed and
        // the movie keeps the name of its map.
        if (!LoadMap(strPath.empty() ? GetStartFolder() + "\\Data\\Map\\" + strValue : strPath)) {
            CMainFrame::Get()->m_Property.Refresh();
            return false;
        }
        // The areas take their heights from the new map, so it has to be loaded by now, and the
        // scene is built after that.
        m_Areas.Reheight(m_Map.m_File.m_Height);
        m_pKernel->FlushResources();   // else what nobody uses any more keeps the map's files away
        m_Scene.Build();
        info.MapFile = strValue;
        // Only a warning here: the new map stays.
        if (const CString strOthers = ReportOtherFiles(); !strOthers.empty())
            AfxMessageBox(strOthers.c_str(), MB_ICONWARNING);
        break;
    case PROPERTY_CAMERA_YAW:
        return turnView(nValue, view.nPitch, view.nRoll);
    case PROPERTY_CAMERA_PITCH:
        return turnView(view.nYaw, nValue, view.nRoll);
    case PROPERTY_CAMERA_ROLL:
        return turnView(view.nYaw, view.nPitch, nValue);
    case PROPERTY_UI_SCALE:
        m_Scene.m_fUIScale = strtof(strValue.c_str(), nullptr);
        Redraw();
        return true;
    case PROPERTY_TEXT_TABLE:
        info.TextTable = strValue.c_str();
        break;
    case PROPERTY_WAVE_BANK:
        info.WaveBank = strValue.c_str();
        break;
    default:
        return false;
    }
    OnMovieChanged();
    m_Scene.ShowStatus();
    return true;
}

bool CTWRealtimeMovieToolDoc::ApplyAreaValue(const MovieEntity& area, UINT nID, const CString& strValue)
{
    CTroopArea* pArea = m_Areas.FindByName(area.strName.c_str());
    // The id picks the place in the array, so it is checked against both ends before it is used.
    if (!pArea || nID < PROPERTY_AREA_VALUES || nID >= PROPERTY_AREA_VALUES + MovieArea::VALUES)
        return false;
    pArea->nValues[nID - PROPERTY_AREA_VALUES] = atoi(strValue.c_str());
    OnMovieChanged();
    return true;
}

bool CTWRealtimeMovieToolDoc::ApplyPackageItem(const MovieEntity& package, UINT nID, const CString& strValue)
{
    CTwRealMovie& movie = *m_Bridge.GetMovie();
    CRMPackage* pPackage = movie.FindPackage(package.strName.c_str());
    // The ids of use, type and name lie in blocks of equal size, and the remainder gives the item.
    // If the blocks began at 200, 210 and 220, then 213 would be item 3. This needs a first id
    // that is a multiple of the block size; a remainder beyond the last item is turned down.
    const int nItem = int(nID % (PROPERTY_ITEM_TYPE - PROPERTY_ITEM_USE));
    if (!pPackage || nItem >= CRMPackage::ITEM_COUNT)
        return false;
    CRMPackageItem& item = pPackage->Items[nItem];
    // Done while the item still has its old values, before any of them is replaced.
    if (item.nUsed)
        ClearItemTime(*pPackage, nItem);   // it gets it back if it still belongs here
    if (nID < PROPERTY_ITEM_TYPE) {
        item.nUsed = atoi(strValue.c_str()) != 0;
    } else if (nID < PROPERTY_ITEM_NAME) {
        const int nType = FindName(RM_ITEM_NAMES, strValue);
        // Choosing no type empties the whole item, its name and use included.
        if (nType == RM_ITEM_NONE)
            item = {};
        item.nType = nType;
    } else {
        item.Name = strValue.c_str();
        // An item without a name cannot be in use.
        if (strValue.empty())
            item.nUsed = 0;
    }
    PlaceItem(*pPackage, nItem);
    OnMovieChanged();
    return true;
}

/// Whether the file can be loaded as it is now, also while an older version is shown. It lies below the current folder.
static bool CanLoad(const CString& strFile, bool bSkin)
{
    if (!RMFileExists(strFile))
        return false;
    // The animation is read into a temporary object that is gone after this line.
    if (!bSkin)
        return CTwAni().LoadFile(Kernel().GetFullName(strFile.c_str()), false) != 0;
    // Loaded into a slot of its own and released at once; the slot number is kept only to tell
    // whether it worked.
    const int nSkin = Kernel().LoadOwnSkin(-1, strFile.c_str());
    Kernel().ReleaseSkin(nSkin);
    return nSkin != -1;
}

/// All show their files as they are on the disk now, since they share them with the one that was changed.
void CTWRealtimeMovieToolDoc::ReloadActors(const CRMObject& changed)
{
    CTwRealMovie& movie = *m_Bridge.GetMovie();
    movie.ReloadObjects(changed);
    // The reload reaches more than the changed object, so the faces of all objects work out their
    // blend steps again.
    for (const auto& [name, pObject] : movie.GetObjects())
        for (const auto& [strFace, pFace] : pObject->Faces)
            pFace->UpdateBlendStep();
    ApplyObjectView();
    if (const CString strOthers = ReportOtherFiles(); !strOthers.empty())
        AfxMessageBox(strOthers.c_str(), MB_ICONWARNING);
}

/// What cannot be loaded leaves the actor as he is.
bool CTWRealtimeMovieToolDoc::ApplyModelFile(CRMObject& object, UINT nID, const CString& strValue, const CString& strPath)
{
    const bool bSkin = nID == PROPERTY_SKIN;
    // These are references into the object: what is written to them below changes the actor
    // himself.
    CRMName &name = bSkin ? object.SkinName : object.AniName, &folder = bSkin ? object.SkinFolder : object.AniFolder;
    // A typed name keeps the folder of the present file. Folder and name are joined as they are,
    // so the folder must end with its backslash.
    const CString strFolder = strPath.empty() ? folder.c_str() : GetRelativeFolder(strPath), strFile = strFolder + strValue;
    // Drops files that nobody uses any more before the trial load.
    m_pKernel->FlushResources();
    {
        const CTwFolder data("Data");
        // An empty animation is allowed, an empty skin is not: it gets slot -1 and is refused
        // below.
        const bool bNone = strValue.empty() && !bSkin;   // he stands still
        const bool bExists = !strValue.empty() && CanLoad(strFile, bSkin);
        // The slot is taken only as a trial and given back a few lines later. The actor gets the
        // file through ReloadActors.
        const int nSlot = !bExists ? -1 : bSkin ? m_pKernel->ShareSkin(strFile.c_str()) : m_pKernel->LoadAni(-1, strFile.c_str(), false);
        if (!bNone && nSlot < 0) {
            TwClearAssertText();   // the next lines tell it
            return Refuse(strFile + "\nThe file is missing or damaged. The object keeps what it has.");
        }
        if (nSlot >= 0)
            bSkin ? m_pKernel->ReleaseSkin(nSlot) : m_pKernel->ReleaseAni(nSlot);
        // Asked after the trial load and before the names are written, so a refusal leaves the
        // object unchanged.
        if (const CString strOthers = ReportOtherFiles(); !strOthers.empty())
            return Refuse(strOthers);
        name = strValue.c_str();
        folder = strFolder.c_str();
    }
    // Stands outside the braces, so the change of folder has ended before the actors are loaded
    // again.
    ReloadActors(object);
    OnMovieChanged();
    return true;
}

/// The type, and what hangs on an actor and moves by itself.
bool CTWRealtimeMovieToolDoc::ApplyObjectPart(CRMObject& object, UINT nID, const CString& strValue, const CString& strPath)
{
    if (nID == PROPERTY_OBJECT_TYPE) {
        object.nObjectType = FindName(OBJECT_TYPES, strValue);
    } else if (nID >= PROPERTY_PART_USE) {
        CRMObjectPart& part = object.Parts[nID - PROPERTY_PART_USE];
        // A part can be switched on only if it has been loaded; otherwise it stays off whatever
        // was entered.
        part.nInUse = part.nObject != -1 && atoi(strValue.c_str()) != 0;
    } else {
        const int nPart = int(nID - PROPERTY_PART);
        CRMObjectPart& part = object.Parts[nPart];
        // The old part goes before the flush, so that its file is no longer in use and can be
        // dropped.
        object.DeleteParts(nPart);
        m_pKernel->FlushResources();
        part.SkinName = strValue.c_str();
        // A typed name keeps the part's folder. A picked file brings its own, and an emptied name
        // gives the old one up.
        if (strValue.empty() || !strPath.empty())
            part.Folder = GetRelativeFolder(strPath).c_str();
        {
            const CTwFolder data("Data");
            part.nInUse = object.LoadPart(nPart) && part.nObject != -1;
        }
        // Unlike a skin or an animation, a part is judged after it was put on, so it has to be
        // taken off again here.
        if (const CString strOthers = ReportOtherFiles(); !strOthers.empty()) {
            object.DeleteParts(nPart);
            part.nInUse = 0;
            AfxMessageBox(strOthers.c_str(), MB_ICONWARNING);
        }
        if (part.nInUse)
            ReloadActors(object);
        // A part that could not be loaded loses its name as well, so the movie does not name a
        // file that is not shown.
        if (!part.nInUse)
            part.SkinName = "";
    }
    OnMovieChanged();
    return true;
}
