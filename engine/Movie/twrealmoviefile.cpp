// The movie file: a table of sections, each with one kind of record. Where a section adds to records that another one named,
// it has them in the same order.
#include <algorithm>
#include <bit>
#include <cstring>
#include "twdiagnostics.h"
#include "twkernel.h"
#include "twrealmovie.h"

// Ties a bit of the file's mask to the pair of methods that write and read that section. The
// loader also gets the version of the file.
struct CTwRealMovie::Section
{
    int nBit;
    void (CTwRealMovie::*pfnSave)(CTwDataStream*);
    bool (CTwRealMovie::*pfnLoad)(CTwDataStream*, int);

    static const Section ALL[15];
};

// The order counts twice: offsets in the file follow it, and so do the calls. Sections that only
// add data, such as 0x0020 to 0x0080 for objects or 0x1000 for waves, must come after the one that
// creates the records. A new section goes to the end with the next higher bit, and SECTION_MASK
// and the array size grow with it.
const CTwRealMovie::Section CTwRealMovie::Section::ALL[] = {
    {0x0001, &CTwRealMovie::SaveInfo, &CTwRealMovie::LoadInfo},
    {0x0002, &CTwRealMovie::SaveObjects, &CTwRealMovie::LoadObjects},
    {0x0004, &CTwRealMovie::SaveWaves, &CTwRealMovie::LoadWaves},
    {0x0008, &CTwRealMovie::SaveCameras, &CTwRealMovie::LoadCameras},
    {0x0010, &CTwRealMovie::SaveEffects, &CTwRealMovie::LoadEffects},
    {0x0020, &CTwRealMovie::SaveObjectsEx, &CTwRealMovie::LoadObjectsEx},
    {0x0040, &CTwRealMovie::SaveObjectsEx2, &CTwRealMovie::LoadObjectsEx2},
    {0x0080, &CTwRealMovie::SaveObjectsEx3, &CTwRealMovie::LoadObjectsEx3},
    {0x0100, &CTwRealMovie::SaveEffectsEx, &CTwRealMovie::LoadEffectsEx},
    {0x0200, &CTwRealMovie::SaveAreas, &CTwRealMovie::LoadAreas},
    {0x0400, &CTwRealMovie::SaveLights, &CTwRealMovie::LoadLights},
    {0x0800, &CTwRealMovie::SavePointLights, &CTwRealMovie::LoadPointLights},
    {0x1000, &CTwRealMovie::SaveWavesEx, &CTwRealMovie::LoadWavesEx},
    {0x2000, &CTwRealMovie::SavePackages, &CTwRealMovie::LoadPackages},
    {0x4000, &CTwRealMovie::SaveCamerasEx, &CTwRealMovie::LoadCamerasEx},
};

namespace {

// Four bytes with the closing zero, which is written and compared too.
constexpr char FILE_MARK[4] = "RMF";
// LoadSections chooses the frame rate and the conversion of names by this number, so raising it
// means looking at both.
constexpr int FILE_VERSION = 102;
constexpr int OLD_FILE_VERSION = 100;
constexpr int SECTION_VERSION = 1;
// The fifteen lowest bits, one for each entry of Section::ALL.
constexpr int SECTION_MASK = 0x7FFF;
// LoadInfo reads its fields step by step according to this number; a new field needs a higher one.
constexpr int INFO_VERSION = 7;
constexpr int FRAME_SIZE = 48;

/// insert makes the record of a name; load reads what follows the name; for a taken name it gets null and discards it.
template <class Insert, class Load>
bool LoadNamed(CTwDataStream* pStream, Insert insert, Load load)
{
    int nCount;
    if (!RMReadCount(pStream, nCount))
        return false;
    for (int i = 0; i < nCount; ++i) {
        CRMName name;
        if (!RMReadText(pStream, name))
            return false;
        // An empty name has no data behind it here, so neither function is called.
        if (!name.IsEmpty() && !load(insert(name.c_str())))
            return false;
    }
    return true;
}

/// Reads what a later section adds to each record that an earlier one has loaded. If their number differs, the section is skipped.
template <class T>
bool LoadMore(CTwDataStream* pStream, const CRMRecords<T>& records, bool (T::*pfnLoad)(CTwDataStream*), const char* szFailure = nullptr)
{
    int nCount;
    if (!pStream->ReadValue(nCount))
        return false;
    // The data carries no names: the first block goes to the first record and so on, which would
    // mix up records if the numbers differed. Leaving early does no harm to later sections, since
    // each is reached by its own offset.
    if (nCount != records.GetCount()) {
        // Speaks up only if the caller gave a text; otherwise the section is skipped silently.
        TwAssert(!szFailure, szFailure);
        return true;
    }
    for (const auto& [name, pRecord] : records)
        if (!(pRecord.get()->*pfnLoad)(pStream))
            return false;
    return true;
}

// Empties the list first, so it ends up with the items of this section alone. An item is appended
// before it is read, so after a failure the last one may be incomplete and the caller must discard
// the list.
template <class List, class Load>
bool LoadList(CTwDataStream* pStream, List& list, Load load)
{
    int nCount;
    list.clear();
    if (!RMReadCount(pStream, nCount))
        return false;
    for (int i = 0; i < nCount; ++i)
        if (!load(list.emplace_back()))
            return false;
    return true;
}

/// Writes a section: the number of records, then each by its own Save.
template <class List>
void SaveRecords(CTwDataStream* pStream, const List& list)
{
    RMWriteValues(pStream, SECTION_VERSION, int(list.size()));
    for (const auto& record : list)
        record.Save(pStream);
}
template <class List>
bool LoadRecords(CTwDataStream* pStream, List& list)
{
    int nVersion;
    // A version below 1 means that no list follows, and the present one is left alone.
    return pStream->ReadValue(nVersion) && (nVersion < 1 || LoadList(pStream, list, [&](auto& record) { return record.Load(pStream); }));
}

const char* const WRONG_COUNT = "CTwRealMovie::LoadObjectsEx 오브젝트 수가 동일하지 않습니다.";

/// The length counts the closing zero; an empty text has none.
void WriteLongText(CTwDataStream* pStream, const std::string& text)
{
    const int nLength = text.empty() ? 0 : int(text.size()) + 1;
    pStream->WriteValue(nLength);
    if (nLength > 0)
        pStream->Write(text.c_str(), nLength, 0);
}

bool ReadLongText(CTwDataStream* pStream, std::string& text)
{
    int nLength;
    // Checked against the rest of the stream before the resize, so a damaged length cannot ask for
    // a huge amount of memory.
    if (!pStream->ReadValue(nLength) || nLength < 0 || DWORD(nLength) > pStream->GetLeft())
        return false;
    text.resize(nLength);
    if (nLength > 0 && !pStream->Read(text.data(), nLength, 0))
        return false;
    // Cuts at the first zero: the four bytes of "map" with its end become three characters.
    text.resize(strlen(text.c_str()));
    return true;
}

// nBytes must be a multiple of 4 and no larger than the array, which LoadAreas checks beforehand.
// Words beyond it keep their values.
template <size_t SIZE>
bool ReadWords(CTwDataStream* pStream, DWORD (&nWords)[SIZE], int nBytes)
{
    for (int i = 0; i < nBytes / 4; ++i)
        if (!pStream->ReadValue(nWords[i]))
            return false;
    return true;
}

}

void CTwRealMovie::Save(CTwDataStream* pStream)
{
    pStream->Write(FILE_MARK, sizeof(FILE_MARK), 0);
    // The last number is the count of offsets in the table, here 15.
    RMWriteValues(pStream, FILE_VERSION, SECTION_MASK, std::popcount(DWORD(SECTION_MASK)));
    const DWORD nTable = pStream->Tell();
    // Zeros hold the place, because the offsets are known only after the sections are written. In
    // a stream that begins here, the table takes bytes 16 to 75 and the first section starts at
    // 76.
    for (size_t i = 0; i < std::size(Section::ALL); ++i)
        pStream->WriteValue(0);
    std::vector<int> offsets;
    for (const Section& section : Section::ALL) {
        // Positions count from the start of the stream, as LoadSections seeks from there.
        offsets.push_back(int(pStream->Tell()));
        (this->*section.pfnSave)(pStream);
    }
    // Goes back to fill in the table. The stream is left behind the table, not at its end.
    pStream->Seek(int(nTable), 0);
    for (const int nOffset : offsets)
        pStream->WriteValue(nOffset);
}

/// A file without some of the sections must not keep what was there before.
void CTwRealMovie::ClearAll()
{
    Clear();
    m_Lights.clear();
    m_PointLights.clear();
    m_Packages.clear();
}

// Returns 1 or 0. The movie is emptied before reading and again after a failure, so a damaged file
// leaves no half-loaded movie.
int CTwRealMovie::Load(CTwDataStream* pStream)
{
    const double fStart = TwGetTime();
    ClearAll();
    const bool bDone = LoadSections(pStream);
    // LoadSections may have set the rate to 60 for an older file; it has to be put back on success
    // and failure alike.
    g_fRMFrameRate = RM_FRAME_RATE;
    if (!bDone) {
        TwDebugPrint("The movie file is damaged\n");
        ClearAll();
    }
    TwTrace("-- Realmovie Load time (%f ms)\n", TwGetTime() - fStart);
    return bDone;
}

// This form has no table: five parts follow each other in a fixed order. What the other sections
// hold, such as lights, packages and the further data of objects, is not written.
void CTwRealMovie::SaveOld(CTwDataStream* pStream)
{
    pStream->WriteValue(OLD_FILE_VERSION);
    SaveInfo(pStream);
    SaveObjects(pStream);
    SaveWaves(pStream);
    SaveCameras(pStream);
    SaveEffects(pStream);
}

int CTwRealMovie::LoadOld(CTwDataStream* pStream)
{
    int nVersion;
    ClearAll();
    // The same order as in SaveOld. There are no offsets to jump to, so a part that read too
    // little or too much would spoil the next one; the first failure stops the chain.
    const bool bDone = pStream->ReadValue(nVersion) && LoadInfo(pStream, OLD_FILE_VERSION) && LoadObjects(pStream, OLD_FILE_VERSION) &&
                       LoadWaves(pStream, OLD_FILE_VERSION) && LoadCameras(pStream, OLD_FILE_VERSION) &&
                       LoadEffects(pStream, OLD_FILE_VERSION);
    if (bDone)
        SetMainCameraDefaults();
    else
        ClearAll();
    return bDone;
}

bool CTwRealMovie::LoadSections(CTwDataStream* pStream)
{
    char szMark[sizeof(FILE_MARK)];
    int nVersion, nMask, nCount;
    // 16 bytes are the mark and three numbers. The count must equal the bits set in the mask,
    // which also keeps it within the 32 places of nOffsets.
    if (pStream->GetLeft() < 16 || !pStream->Read(szMark, sizeof(szMark), 0) || memcmp(szMark, FILE_MARK, sizeof(szMark)) != 0 ||
        !RMReadValues(pStream, nVersion, nMask, nCount) || nCount != std::popcount(DWORD(nMask)))
        return false;
    // Set before any section is read, so that frames and seconds are converted at the file's own
    // rate.
    g_fRMFrameRate = nVersion == 101 || nVersion == 102 ? RM_FRAME_RATE : 60;
    int nOffsets[32];
    for (int i = 0; i < nCount; ++i)
        if (!pStream->ReadValue(nOffsets[i]))
            return false;

    // Sections of later versions have higher bits, so their offsets come last.
    const int* pOffset = nOffsets;
    for (const Section& section : Section::ALL) {
        if (!(nMask & section.nBit))
            continue;
        // Moves on only for sections that the file has. With a mask of 0x0013 the three offsets
        // belong to the info, the objects and the effects.
        const int nOffset = *pOffset++;
        // The sign is tested before the cast, and an offset at the very end fails as well, since
        // nothing could be read there.
        if (nOffset < 0 || DWORD(nOffset) >= pStream->GetSize())
            return false;
        pStream->Seek(nOffset, 0);
        if (!(this->*section.pfnLoad)(pStream, nVersion))
            return false;
    }

    // Linking waits until all sections are in, because an event can name something from a later
    // one, such as a package.
    LinkEffects();
    SetMainCameraDefaults();
    if (nVersion < 102)
        ConvertOldNames();
    // Comes after ConvertOldNames, so that older files are linked by their converted names.
    LinkPackages();
    LinkSounds();
    return true;
}

void CTwRealMovie::SaveInfo(CTwDataStream* pStream)
{
    pStream->WriteValue(INFO_VERSION);
    const DWORD nEndField = pStream->Tell();
    // Place for the position where the section ends, filled in below. It lets a reader jump over
    // fields that it does not know.
    pStream->WriteValue(0);
    WriteLongText(pStream, m_Info.MapFile);
    WriteLongText(pStream, m_Info.MapPath);
    RMWriteValues(pStream, m_Info.nSettings[0], m_Info.nSettings[1], m_Info.nPointLightCounter, m_Info.nPackageCounter);
    RMWriteText(pStream, m_Info.TextTable);
    RMWriteText(pStream, m_Info.WaveBank);
    const DWORD nEnd = pStream->Tell();
    pStream->Seek(int(nEndField), 0);
    pStream->WriteValue(int(nEnd));
    // Back to the end, or the next section would overwrite this one.
    pStream->Seek(int(nEnd), 0);
}

// The version of the file is ignored, as this section has its own.
bool CTwRealMovie::LoadInfo(CTwDataStream* pStream, int)
{
    int nVersion, nEnd;
    // The end is checked here, before anything relies on it for the jump at the bottom.
    if (!RMReadValues(pStream, nVersion, nEnd) || nEnd < 0 || DWORD(nEnd) > pStream->GetSize())
        return false;
    if (nVersion >= 1 && (!ReadLongText(pStream, m_Info.MapFile) || !ReadLongText(pStream, m_Info.MapPath)))
        return false;
    // For a version above the known one only the two map texts are read; the rest is skipped by
    // the jump to nEnd.
    if (nVersion > INFO_VERSION) {
        m_Info.TextTable = "";
        m_Info.WaveBank = "";
    } else if (nVersion >= 1) {
        // Each version adds to the one before: 5 the package counter, 6 the text table, 7 the wave
        // bank. Version 5 thus reads the counter and leaves both texts alone.
        const bool bDone = RMReadValues(pStream, m_Info.nSettings[0], m_Info.nSettings[1], m_Info.nPointLightCounter) &&
                           (nVersion < 5 || pStream->ReadValue(m_Info.nPackageCounter)) &&
                           (nVersion < 6 || RMReadText(pStream, m_Info.TextTable)) &&
                           (nVersion < 7 || RMReadText(pStream, m_Info.WaveBank));
        if (!bDone)
            return false;
    }
    pStream->Seek(nEnd, 0);   // skips what later versions add
    return true;
}

// Objects

void CTwRealMovie::SaveObjects(CTwDataStream* pStream) { RMSaveAll(pStream, m_Objects, &CRMObject::Save); }
void CTwRealMovie::SaveObjectsEx(CTwDataStream* pStream) { RMSaveAll(pStream, m_Objects, &CRMObject::SaveLinks); }
void CTwRealMovie::SaveObjectsEx2(CTwDataStream* pStream) { RMSaveAll(pStream, m_Objects, &CRMObject::SaveEx); }
void CTwRealMovie::SaveObjectsEx3(CTwDataStream* pStream) { RMSaveAll(pStream, m_Objects, &CRMObject::SaveBones); }

bool CTwRealMovie::LoadObjects(CTwDataStream* pStream, int)
{
    return LoadNamed(
        pStream, [&](const char* szName) { return InsertObjectNamed(szName); },
        [&](CRMObject* pObject) { return pObject ? pObject->Load(pStream) : CRMObject(*this).Load(pStream); });
}
// A different number of objects raises an assertion here and in LoadObjectsEx2, while
// LoadObjectsEx3 skips without a word.
bool CTwRealMovie::LoadObjectsEx(CTwDataStream* pStream, int) { return LoadMore(pStream, m_Objects, &CRMObject::LoadLinks, WRONG_COUNT); }
bool CTwRealMovie::LoadObjectsEx2(CTwDataStream* pStream, int) { return LoadMore(pStream, m_Objects, &CRMObject::LoadEx, WRONG_COUNT); }
bool CTwRealMovie::LoadObjectsEx3(CTwDataStream* pStream, int) { return LoadMore(pStream, m_Objects, &CRMObject::LoadBones); }

// Waves

void CTwRealMovie::SaveWaves(CTwDataStream* pStream) { RMSaveAll(pStream, m_Waves, &CRMWave::Save); }
void CTwRealMovie::SaveWavesEx(CTwDataStream* pStream) { RMSaveAll(pStream, m_Waves, &CRMWave::SaveData); }

bool CTwRealMovie::LoadWaves(CTwDataStream* pStream, int)
{
    return LoadNamed(
        pStream, [&](const char* szName) { return InsertWave(szName); },
        [&](CRMWave* pWave) { return pWave ? pWave->Load(pStream) : CRMWave().Load(pStream); });
}
bool CTwRealMovie::LoadWavesEx(CTwDataStream* pStream, int) { return LoadMore(pStream, m_Waves, &CRMWave::LoadData); }

// Cameras

void CTwRealMovie::SaveCameras(CTwDataStream* pStream) { RMSaveAll(pStream, m_Cameras, &CRMCamera::Save); }
// Has a version in front of the count, unlike the other sections that add to records, so
// LoadCamerasEx reads it before LoadMore.
void CTwRealMovie::SaveCamerasEx(CTwDataStream* pStream)
{
    pStream->WriteValue(SECTION_VERSION);
    RMSaveAll(pStream, m_Cameras, &CRMCamera::SaveData);
}

// Cameras depend on the version of the file, so it is handed on to them, also for a repeated name
// that is thrown away.
bool CTwRealMovie::LoadCameras(CTwDataStream* pStream, int nFileVersion)
{
    return LoadNamed(
        pStream, [&](const char* szName) { return InsertCamera(szName); },
        [&](CRMCamera* pCamera) { return pCamera ? pCamera->Load(pStream, nFileVersion) : CRMCamera().Load(pStream, nFileVersion); });
}
bool CTwRealMovie::LoadCamerasEx(CTwDataStream* pStream, int)
{
    int nVersion;
    return pStream->ReadValue(nVersion) && (nVersion < 1 || LoadMore(pStream, m_Cameras, &CRMCamera::LoadData));
}

// Events

void CTwRealMovie::SaveEffects(CTwDataStream* pStream) { RMSaveAll(pStream, m_Effects, &CRMEffect::Save); }
void CTwRealMovie::SaveEffectsEx(CTwDataStream* pStream) { RMSaveAll(pStream, m_Effects, &CRMEffect::SaveData); }

bool CTwRealMovie::LoadEffects(CTwDataStream* pStream, int)
{
    return LoadNamed(
        pStream, [&](const char* szName) { return InsertEffect(szName); },
        [&](CRMEffect* pEffect) { return pEffect ? pEffect->Load(pStream) : CRMEffect().Load(pStream); });
}
bool CTwRealMovie::LoadEffectsEx(CTwDataStream* pStream, int) { return LoadMore(pStream, m_Effects, &CRMEffect::LoadData); }

// Lists

void CTwRealMovie::SaveAreas(CTwDataStream* pStream)
{
    // Sizes in bytes, written once for all areas, so that a reader can tell how long each field
    // is.
    const int nSize = sizeof(CRMArea::nValues), nSize2 = sizeof(CRMArea::nValues2);
    RMWriteValues(pStream, SECTION_VERSION, nSize, nSize2, int(m_Areas.size()));
    for (const CRMArea& area : m_Areas) {
        for (const DWORD nValue : area.nValues)
            pStream->WriteValue(nValue);
        for (const DWORD nValue : area.nValues2)
            pStream->WriteValue(nValue);
        RMWriteText(pStream, area.Name);
    }
}

bool CTwRealMovie::LoadAreas(CTwDataStream* pStream, int)
{
    int nVersion, nSize, nSize2;
    if (!pStream->ReadValue(nVersion))
        return false;
    if (nVersion < 1)
        return true;
    // Shorter fields than today's are accepted and the missing words keep their defaults. Longer
    // ones, or a size such as 6 that is not made of whole words, fail.
    const auto fits = [](int nBytes, size_t nField) { return nBytes >= 0 && nBytes <= int(nField) && nBytes % 4 == 0; };
    // Both sizes must be checked before LoadList starts, because ReadWords trusts them.
    return RMReadValues(pStream, nSize, nSize2) && fits(nSize, sizeof(CRMArea::nValues)) && fits(nSize2, sizeof(CRMArea::nValues2)) &&
           LoadList(pStream, m_Areas, [&](CRMArea& area) {
               return ReadWords(pStream, area.nValues, nSize) && ReadWords(pStream, area.nValues2, nSize2) &&
                      RMReadText(pStream, area.Name);
           });
}

void CTwRealMovie::SaveLights(CTwDataStream* pStream)
{
    // The sizes of name and frame stand once before the count, so the lights themselves carry
    // none.
    RMWriteValues(pStream, SECTION_VERSION, CRMLight::NAME_SIZE, FRAME_SIZE, int(m_Lights.size()));
    for (const CRMLight& light : m_Lights)
        light.Save(pStream);
}

bool CTwRealMovie::LoadLights(CTwDataStream* pStream, int)
{
    int nVersion, nNameSize, nFrameSize;
    if (!pStream->ReadValue(nVersion))
        return false;
    if (nVersion < 1)
        return true;
    // The frame must have exactly the known size, while a shorter name is accepted; ReadRawName
    // checks its size for each light.
    return RMReadValues(pStream, nNameSize, nFrameSize) && nFrameSize == FRAME_SIZE &&
           LoadList(pStream, m_Lights, [&](CRMLight& light) { return light.Load(pStream, nNameSize); });
}

// Point lights and packages store their sizes in each record, so the section needs only a version
// and a count.
void CTwRealMovie::SavePointLights(CTwDataStream* pStream) { SaveRecords(pStream, m_PointLights); }
bool CTwRealMovie::LoadPointLights(CTwDataStream* pStream, int) { return LoadRecords(pStream, m_PointLights); }
void CTwRealMovie::SavePackages(CTwDataStream* pStream) { SaveRecords(pStream, m_Packages); }
bool CTwRealMovie::LoadPackages(CTwDataStream* pStream, int) { return LoadRecords(pStream, m_Packages); }
