/*
 * Turns the open movie into text reports, exports the terrain heights, carries lights and areas
 * from one movie to another through a file, and places timed records on the timeline again. The
 * report commands build one string and pass it to ShowReport, which writes it to the start folder.
 * Saving and loading lights share one file name and one order, lights first and areas after,
 * because both parts lie in the same stream. Loading and rebuilding replace what other windows
 * show, so they end by announcing the change.
 */
#include "MainFrm.h"
#include "TWRealtimeMovieToolDoc.h"
#include "TextReport.h"
#include "filereport.h"
#include "printtotext.h"
#include "savefiles.h"
#include "twfilestream.h"
#include "winsystem.h"

namespace {

constexpr int RULE_WIDTH = 80;
// The line break is part of the rule, so callers append it without adding their own.
const CString DOUBLE_RULE = CString(RULE_WIDTH, '=') + '\n';
const CString RULE = CString(RULE_WIDTH, '-') + '\n';

/// Writes the report and opens it, or tells the user why it cannot be written.
void ShowReport(const char* szFile, const CString& strText)
{
    const CString strPath = GetStartFolder() + '\\' + szFile;
    if (SaveTextReport(strPath.c_str(), strText))
        ShowTextReport(strPath.c_str());
    else
        ReportFile(strPath, "The file cannot be saved.");
}

CString DescribeObject(const CRMObject& object)
{
    // The rule stands before the names, after the lips and at the end. An object without faces
    // therefore ends in two rules in a row.
    CString strText = RULE;
    strText += PrintToText(" Name : [%s]\nSkin name : %-32s Path : %-32s\n", object.Name.c_str(), object.SkinName.c_str(),
                           object.SkinFolder.c_str());
    strText += PrintToText(" TA name  : %-32s Path : %-32s\n\n", object.AniName.c_str(), object.AniFolder.c_str());
    for (const auto& [name, pLip] : object.Lips) {
        strText += PrintToText("  Lip Name : [%s]\n", name.c_str());
        strText += PrintToText("     LTP Name : %-32s Path : %-32s\n", pLip->LipFile.c_str(), pLip->Folder.c_str());
        strText += PrintToText("     Wav Name : %-32s Time : [%6d]\n", pLip->WaveName.c_str(), pLip->nStartFrame);
    }
    strText += RULE;
    for (const auto& [name, pFace] : object.Faces)
        strText += PrintToText("  Face Name : [%-32s]  Time : [%6d]\n", name.c_str(), pFace->nStartFrame);
    return strText + RULE;
}

}

void CTWRealtimeMovieToolDoc::OnEffectReport()
{
    CString strText = "*\n* RealtimeMovie file report\n*\n\n+ Object List\n" + DOUBLE_RULE;
    for (const auto& [name, pObject] : m_Bridge.GetMovie()->GetObjects())
        strText += DescribeObject(*pObject);
    strText +=
        "\n\n+ Effect List\n" + DOUBLE_RULE + PrintToText("%-32s %-20s %6s  %s\n", "Name", "type", "Time", "LinkedName") + DOUBLE_RULE;
    // The type is looked up by the effect's name and serves as index into RM_EVENT_NAMES. The time
    // is printed as a frame number, not in seconds.
    for (const auto& [name, pEffect] : m_Bridge.GetMovie()->GetEffects())
        strText += PrintToText("%-32s %-20s %6d  \"%s\"\n", name.c_str(), RM_EVENT_NAMES[GetEventType(name)], pEffect->nStartFrame,
                               pEffect->Target.c_str());
    ShowReport("twrtmReport.txt", strText);
}

void CTWRealtimeMovieToolDoc::OnTroopReport()
{
    constexpr int nUsualSpacing = 5;
    CString strText = " Troop List\n" + DOUBLE_RULE;
    // A spacing of -1 is printed as the usual one: -1 gives "Density: 5", while 3 gives "Density:
    // 3".
    for (const TWMapTroop& troop : m_Map.m_File.m_vecTroop)
        strText += PrintToText("%-32s Row: %2d Col: %2d Density: %d\n", troop.szName, troop.nRows, troop.nColumns,
                               troop.nSpacing == -1 ? nUsualSpacing : troop.nSpacing);
    ShowReport("twrtmTroop.txt", strText);
}

void CTWRealtimeMovieToolDoc::ReportMissingWaves(const std::vector<CString>& paths) const
{
    CString strText = "*\n* Unregistered Wave file list\n*\n\n";
    for (const CString& strPath : paths)
        strText += strPath + '\n';
    ShowReport("ErrorReport.txt", strText);
}

void CTWRealtimeMovieToolDoc::OnExportTerrain()
{
    CFileDialog files(false, nullptr, "NONAME.twter", OFN_HIDEREADONLY | OFN_OVERWRITEPROMPT, nullptr, AfxGetMainWnd());
    if (files.DoModal() != IDOK)
        return;
    const TWHeightMap& land = m_Map.m_File.m_Height;
    HeightGridText grid;
    grid.Set(land.nCellsX, land.nCellsZ, land.vecHeight.data());
    // The lambda refers to the local grid and dialog, so it has to run before this method returns.
    if (SaveFiles(files.GetPathName(), [&] { return grid.Write(files.GetPathName().c_str()); }))
        AfxMessageBox("지형 정보를 외부 파일로 생성하였습니다.");
}

// Lights and areas, to carry them from one movie to another

static CString GetLightFile() { return GetStartFolder() + "\\LightTmp.txt"; }

void CTWRealtimeMovieToolDoc::OnSaveLights()
{
    // The document keeps its areas in m_Areas as well. The movie's records must be brought up to
    // date first, as SaveAreas writes those.
    SyncAreasToMovie();
    const bool bSaved = TwSaveStream(GetLightFile().c_str(), [this](CTwDataStream& stream) {
        m_Bridge.GetMovie()->SaveLights(&stream);
        m_Bridge.GetMovie()->SaveAreas(&stream);
    });
    if (!bSaved)
        ReportFile(GetLightFile(), "The file cannot be saved.");
}

void CTWRealtimeMovieToolDoc::OnLoadLights()
{
    const size_t nLights = GetNames(ENTITY_LIGHT).size(), nAreas = GetNames(ENTITY_AREA).size();
    const CString strText = "Lights: " + std::to_string(nLights) + "\nAreas: " + std::to_string(nAreas) +
                            "\nThose of the file take their place. It cannot be undone. Load them?";
    // The question is asked only if there is something to lose. With no lights and no areas the
    // file is loaded at once.
    if (nLights + nAreas > 0 && AfxMessageBox(strText.c_str(), MB_YESNO | MB_ICONWARNING) != IDYES)
        return;
    CTwFileStream stream(GetLightFile().c_str());
    CTwRealMovie& movie = *m_Bridge.GetMovie();
    // These are copies, not references. If the lights load but the areas fail, the movie's lights
    // may already be replaced, and both lists are put back together.
    const std::vector<CRMLight> lights = movie.GetLights();
    const std::vector<CRMArea> oldAreas = movie.GetAreas();
    // The tests run from left to right: an invalid stream is not read, and the areas are read from
    // where the lights ended.
    if (!stream.IsValid() || !movie.LoadLights(&stream) || !movie.LoadAreas(&stream)) {
        movie.GetLights() = lights;
        movie.GetAreas() = oldAreas;
        AfxMessageBox((GetLightFile() + "\nThe file is missing or damaged.").c_str(), MB_ICONWARNING);
        return;
    }
    // m_Areas is filled again from the records just loaded, along with the heights of the present
    // map.
    std::vector<MovieArea> areas;
    for (const CRMArea& record : movie.GetAreas())
        areas.push_back(ReadArea(record));
    m_Areas.Assign(areas, m_Map.m_File.m_Height);
    // The selection may name a light or area that has just been replaced, so it is dropped before
    // the tree is rebuilt.
    SelectEntity({});
    m_Scene.ResetLight();   // the old ones no longer shine
    CMainFrame::Get()->m_Tree.Rebuild();
    OnFilmChanged(ENTITY_LIGHT);
}

/// Places everything that has a time. What stands on the timeline already stays.
void CTWRealtimeMovieToolDoc::OnRemakeSignals()
{
    if (AfxMessageBox("Work Window 를 다시 구성합니다. 실행하시겠습니까?", MB_YESNO) != IDYES)
        return;
    CTwRealMovie& movie = *m_Bridge.GetMovie();
    // The links are made anew before the effects are looked at, because pPackage decides below
    // which of them get a signal.
    movie.ClearPackageLinks();
    movie.LinkPackages();
    // A negative start frame means no time, and the record is skipped. Otherwise the second is the
    // page and the rest the column: at 30 frames a second, frame 95 goes to page 3, column 5. The
    // signal keeps the record's address, so the record must not move in memory while it is on the
    // timeline.
    const auto add = [this](int nKind, CRMRecord& record) {
        if (record.nStartFrame >= 0)
            m_Pages.AddSignal(record.nStartFrame / FRAMES_PER_SECOND, record.nStartFrame % FRAMES_PER_SECOND, 0, {nKind, &record});
    };
    // The reference matters: a copy would leave the signal pointing at a loop variable that is
    // gone.
    for (CRMPackage& package : movie.GetPackages())
        add(RM_KIND_PACKAGE, package);
    // An effect that belongs to a package gets no signal of its own here; the package's signal
    // stands for it.
    for (const auto& [name, pEffect] : movie.GetEffects())
        if (!pEffect->pPackage)
            add(RM_KIND_EFFECT, *pEffect);
    for (const auto& [object, pObject] : movie.GetObjects()) {
        for (const auto& [name, pLip] : pObject->Lips)
            add(RM_KIND_LIP, *pLip);
        for (const auto& [name, pFace] : pObject->Faces)
            add(RM_KIND_FACE, *pFace);
    }
    for (const auto& [name, pWave] : movie.GetWaves())
        add(RM_KIND_WAVE, *pWave);
    OnMovieChanged();
}
