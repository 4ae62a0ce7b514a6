#include "MapLines.h"
#include "MapPick.h"
#include "filesave.h"
#include "toolkit.h"
#include "twkernel.h"
#include <algorithm>
#include <cmath>
#include <cstring>

constexpr float HALF_MARKER = 50;

void AddMarker(std::vector<TwOverlayVertex>& vertices, const TWMapPoint& point, DWORD nColor)
{
    for (const auto& [x, z] : {std::pair{-1, -1}, {-1, 1}, {1, -1}, {1, -1}, {-1, 1}, {1, 1}})
        vertices.push_back({point.x + float(x) * HALF_MARKER, point.y, point.z + float(z) * HALF_MARKER, nColor});
}

int PickMarker(const std::vector<TWMapPoint>& points, const CTwCamera& camera, POINT mouse, SIZE view)
{
    constexpr double fReach = 20;
    for (size_t i = 0; i < points.size(); ++i) {
        POINT at;
        if (ProjectToView(camera, {points[i].x + HALF_MARKER, points[i].y, points[i].z + HALF_MARKER}, view, at) &&
            std::hypot(at.x - mouse.x, at.y - mouse.y) < fReach)
            return int(i);
    }
    return -1;
}

static void AddLine(std::vector<TwOverlayVertex>& vertices, const std::vector<TWMapPoint>& points, DWORD nColor)
{
    for (size_t i = 1; i < points.size(); ++i)
        for (const size_t n : {i - 1, i})
            vertices.push_back({points[n].x, points[n].y, points[n].z, nColor});
}

// Paths

static TWMapPoint MakePathPoint(const D3DXVECTOR3& v) { return {v.x, v.y, v.z, CTwLineList::POINT_COLOR}; }

void CTwLineList::BeginLine(const D3DXVECTOR3& point)
{
    TWMapPath& line = m_Lines.emplace_back();
    std::fill(std::begin(line.nValue), std::end(line.nValue), -1);
    line.vecPoint.assign(2, MakePathPoint(point));
}

void CTwLineList::AddPoint(int nLine, const D3DXVECTOR3& point) { m_Lines[size_t(nLine)].vecPoint.push_back(MakePathPoint(point)); }

void CTwLineList::SetLastPoint(int nLine, const D3DXVECTOR3& vPoint) { m_Lines[size_t(nLine)].vecPoint.back() = MakePathPoint(vPoint); }

void CTwLineList::MovePoint(TwLinePoint point, const D3DXVECTOR3& vPoint)
{
    m_Lines[size_t(point.nLine)].vecPoint[size_t(point.nPoint)] = MakePathPoint(vPoint);
}

bool CTwLineList::FinishLine()
{
    constexpr float fNearest = 200;
    TWMapPath& line = m_Lines.back();
    std::vector<TWMapPoint>& points = line.vecPoint;
    const TWMapPoint &last = points.back(), &before = points[points.size() - 2];
    if (std::hypot(last.x - before.x, last.z - before.z) < fNearest)
        points.pop_back();
    if (points.size() < 2) {
        m_Lines.pop_back();
        return false;
    }
    while (line.szName[0] == 0) {
        char szName[sizeof line.szName];
        const int nID = m_nNextID++;
        snprintf(szName, sizeof szName, "Path%d", nID);
        if (FindByID(nID) != -1 || FindByName(szName) || m_IsNameKept(szName))
            continue;
        line.nID = nID;
        strcpy(line.szName, szName);
    }
    return true;
}

bool CTwLineList::RemovePoint(TwLinePoint point)
{
    std::vector<TWMapPoint>& points = m_Lines[size_t(point.nLine)].vecPoint;
    points.erase(points.begin() + point.nPoint);
    if (points.size() > 1) {
        m_Selected = {point.nLine, -1};   // its next point may follow
        return false;
    }
    RemoveLine(point.nLine);
    return true;
}

void CTwLineList::RemoveLine(int nLine)
{
    m_Lines.erase(m_Lines.begin() + nLine);
    m_Selected = {};
}

TwLinePoint CTwLineList::PickPoint(const CTwCamera& camera, POINT mouse, SIZE view) const
{
    for (size_t i = 0; i < m_Lines.size(); ++i)
        if (const int nPoint = PickMarker(m_Lines[i].vecPoint, camera, mouse, view); nPoint != -1)
            return {int(i), nPoint};
    return {};
}

void CTwLineList::SelectLine(int nLine)
{
    m_Selected = {};
    if (nLine != -1)
        m_Selected = {nLine, int(m_Lines[size_t(nLine)].vecPoint.size()) - 1};
}

int CTwLineList::FindByID(int nID) const
{
    for (size_t i = 0; i < m_Lines.size(); ++i)
        if (m_Lines[i].nID == nID)
            return int(i);
    return -1;
}

TWMapPath* CTwLineList::FindByName(const char* szName)
{
    for (TWMapPath& line : m_Lines)
        if (strcmp(line.szName, szName) == 0)
            return &line;
    return nullptr;
}

void CTwLineList::DropToTerrain(const TWHeightMap& map)
{
    for (TWMapPath& line : m_Lines)
        for (TWMapPoint& point : line.vecPoint)
            point.y = TerrainHeightAt(point.x, point.z, map);
}

void CTwLineList::ResetIDs()
{
    m_nNextID = 0;
    for (TWMapPath& line : m_Lines)
        line.nID = m_nNextID++;
}

void CTwLineList::Assign(const std::vector<TWMapPath>& lines)
{
    m_Lines = lines;
    m_Selected = {};
    m_nNextID = 0;
    for (const TWMapPath& line : m_Lines)
        m_nNextID = std::max(m_nNextID, line.nID + 1);
}

void CTwLineList::Draw(C3DDevice* pDevice, const CTwCamera& camera, SIZE view, bool bFull) const
{
    constexpr DWORD nMarker = 0x7FFFC0CB, nSelectedMarker = 0x7FFF00FF;
    std::vector<TwOverlayVertex> lines, markers;
    for (size_t i = 0; i < m_Lines.size(); ++i) {
        const std::vector<TWMapPoint>& points = m_Lines[i].vecPoint;
        AddLine(lines, points, POINT_COLOR);
        for (size_t n = 0; n < points.size(); ++n) {
            const bool bSelected = m_Selected == TwLinePoint{int(i), int(n)};
            AddMarker(markers, points[n], bSelected ? nSelectedMarker : nMarker);
            POINT at;
            if (bFull && m_Selected.nLine == int(i) &&
                ProjectToView(camera, {points[n].x - HALF_MARKER, points[n].y, points[n].z - HALF_MARKER}, view, at))
                Kernel().AddDebugText(at.x, at.y, std::to_string(n).c_str(), 0xFFFFFFFF);
        }
    }
    const CTwOverlayPass pass(pDevice, bFull ? 0 : OVERLAY_BLEND);
    pass.Draw(D3DPT_LINELIST, lines);
    pass.Draw(D3DPT_TRIANGLELIST, markers);
}

// Water

void CTwWaterList::AddPoint(const D3DXVECTOR3& vPoint)
{
    while (size_t(m_nCurrent) >= m_Strips.size())
        m_Strips.emplace_back();
    std::vector<TWMapPoint>& strip = m_Strips[size_t(m_nCurrent)];
    const TWMapPoint point = {vPoint.x, m_fHeight, vPoint.z, POINT_COLOR};
    if (strip.size() == 2 && strip[0].x == strip[1].x && strip[0].z == strip[1].z)   // after a first click without a drag
        strip.pop_back();
    if (strip.empty())
        strip.push_back(point);
    strip.push_back(point);
    m_Selected = {m_nCurrent, int(strip.size()) - 1};
}

void CTwWaterList::UpdateLastPoint(const D3DXVECTOR3& vPoint)
{
    m_Strips[size_t(m_nCurrent)].back() = {vPoint.x, m_fHeight, vPoint.z, POINT_COLOR};
}

void CTwWaterList::MovePoint(TwLinePoint point, const D3DXVECTOR3& vPoint)
{
    m_Strips[size_t(point.nLine)][size_t(point.nPoint)] = {vPoint.x, m_fHeight, vPoint.z, POINT_COLOR};
}

bool CTwWaterList::RemovePoint(TwLinePoint point)
{
    if (!point)
        return false;
    std::vector<TWMapPoint>& strip = m_Strips[size_t(point.nLine)];
    strip.erase(strip.begin() + point.nPoint);
    if (strip.size() < 2)
        strip.clear();   // the one behind it keeps its number
    while (!m_Strips.empty() && m_Strips.back().empty())
        m_Strips.pop_back();
    m_Selected = {};
    return true;
}

void CTwWaterList::Clear()
{
    m_Strips.clear();
    m_Selected = {};
    m_nCurrent = 0;
}

TwLinePoint CTwWaterList::PickPoint(const CTwCamera& camera, POINT mouse, SIZE view) const
{
    for (size_t i = 0; i < m_Strips.size(); ++i)
        if (const int nPoint = PickMarker(m_Strips[i], camera, mouse, view); nPoint != -1)
            return {int(i), nPoint};
    return {};
}

void CTwWaterList::SetHeightAndWidth(float fHeight, float fWidth)
{
    m_fHeight = fHeight;
    m_fWidth = fWidth;
    for (std::vector<TWMapPoint>& strip : m_Strips)
        for (TWMapPoint& point : strip)
            point.y = fHeight;
}

void CTwWaterList::Assign(std::vector<std::vector<TWMapPoint>> strips)
{
    constexpr float fReadWidth = 1000;   // files do not keep it
    Clear();
    std::erase_if(strips, [](const auto& strip) { return strip.empty(); });
    m_Strips = std::move(strips);
    if (!m_Strips.empty())
        SetHeightAndWidth(m_Strips.back()[0].y, fReadWidth);
}

std::vector<TwOverlayVertex> CTwWaterList::GetRibbon(int nStrip) const
{
    constexpr DWORD nLeft = 0xFFFFFFFF, nRight = 0x804169E1;
    const std::vector<TWMapPoint>& points = m_Strips[size_t(nStrip)];
    const auto direction = [&](size_t i) {   // from the point behind to this one
        D3DXVECTOR3 v(points[i].x - points[i + 1].x, 0, points[i].z - points[i + 1].z);
        return *D3DXVec3Normalize(&v, &v);
    };
    std::vector<TwOverlayVertex> ribbon;
    for (size_t i = 0; i < points.size(); ++i) {
        D3DXVECTOR3 v(0, 0, 0);
        if (i + 1 < points.size())
            v += direction(i);
        if (i > 0)
            v += direction(i - 1);
        D3DXVec3Normalize(&v, &v);
        v *= m_fWidth / 2;
        ribbon.push_back({points[i].x - v.z, m_fHeight, points[i].z + v.x, nLeft});
        ribbon.push_back({points[i].x + v.z, m_fHeight, points[i].z - v.x, nRight});
    }
    return ribbon;
}

void CTwWaterList::Draw(C3DDevice* pDevice, bool bFull) const
{
    const CTwOverlayPass pass(pDevice, OVERLAY_DEPTH | OVERLAY_BLEND | OVERLAY_ON_WATER | (bFull ? 0 : OVERLAY_FADED));
    for (size_t i = 0; i < m_Strips.size(); ++i)
        pass.Draw(D3DPT_TRIANGLESTRIP, GetRibbon(int(i)));
}

void CTwWaterList::DrawMarkers(C3DDevice* pDevice) const
{
    constexpr DWORD nMarker = 0xFFFFFF00, nSelectedMarker = 0xFFFF00FF;
    std::vector<TwOverlayVertex> lines, markers;
    {
        const CTwOverlayPass wires(pDevice, OVERLAY_BLEND | OVERLAY_WIREFRAME);
        for (size_t i = 0; i < m_Strips.size(); ++i) {
            wires.Draw(D3DPT_TRIANGLESTRIP, GetRibbon(int(i)));
            AddLine(lines, m_Strips[i], POINT_COLOR);
            for (size_t n = 0; n < m_Strips[i].size(); ++n) {
                const bool bSelected = m_Selected == TwLinePoint{int(i), int(n)};
                AddMarker(markers, m_Strips[i][n], bSelected ? nSelectedMarker : nMarker);
            }
        }
    }
    const CTwOverlayPass pass(pDevice, 0);
    pass.Draw(D3DPT_LINELIST, lines);
    pass.Draw(D3DPT_TRIANGLELIST, markers);
}

/// A piece of a strip between two points, around its own middle; the modelling package has y and z the other way round.
static std::string WriteVrmlPiece(const TwOverlayVertex* pCorners, int nPiece)
{
    float x = 0, y = 0, z = 0;
    for (int i = 0; i < 4; ++i) {
        x += pCorners[i].x / 4;
        y += pCorners[i].y / 4;
        z += pCorners[i].z / 4;
    }
    char szName[16], szMove[128], szPoints[512] = "";
    snprintf(szName, sizeof szName, "Water%02d", nPiece);
    snprintf(szMove, sizeof szMove, "%f %f %f", x, z, y);
    int nLength = 0;
    for (const int i : {0, 2, 3, 1})   // around the piece
        nLength += snprintf(szPoints + nLength, sizeof szPoints - size_t(nLength), "%s%f %f %f", nLength ? ", " : "", pCorners[i].x - x,
                            pCorners[i].z - z, pCorners[i].y - y);
    const std::string name = szName;
    return "DEF " + name + " Transform {\n\ttranslation " + szMove + "\n\t\tchildren [\n\t\t\tShape {\n\t\t\t\tgeometry DEF " + name +
           "-FACES IndexedFaceSet {\n\t\t\t\t\tccw TRUE\n\t\t\t\t\tsolid TRUE\n\t\t\t\t\tcoord DEF " + name +
           "-COORD Coordinate { point [\n\t\t\t\t\t\t" + szPoints +
           "]\n\t\t\t\t\t}\n\t\t\t\t\tcoordIndex [\n\t\t\t\t\t\t2, 3, 0, -1, 1, 2, 0, -1]\n\t\t\t\t\t}\n\t\t\t\t}\n\t\t\t]\n\t\t}\n";
}

bool CTwWaterList::ExportVrml(const CString& strFolder) const
{
    for (size_t i = 0; i < m_Strips.size(); ++i) {
        const std::vector<TwOverlayVertex> ribbon = GetRibbon(int(i));
        std::string text = "#VRML V2.0 utf8 \n\n# Water 용 메쉬 데이터 입니다. \n";
        for (size_t n = 0; n + 3 < ribbon.size(); n += 2)
            text += WriteVrmlPiece(&ribbon[n], int(n / 2));
        char szName[32];
        snprintf(szName, sizeof szName, "Water_%02d.wrl", int(i));
        if (!SaveTextFile((strFolder + szName).c_str(), text))
            return false;
    }
    return true;
}
