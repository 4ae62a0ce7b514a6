#pragma once
#include "MapOverlay.h"
#include "TWMapRecords.h"
#include "d3dx9math.h"
#include <functional>

class CTwCamera;

/// A point of one of several lines; -1: none. A line may be selected without a point.
struct TwLinePoint
{
    explicit operator bool() const { return nLine != -1; }
    bool operator==(const TwLinePoint&) const = default;

    int nLine = -1, nPoint = -1;
};

/// The square that shows a point of a line, as two triangles.
void AddMarker(std::vector<TwOverlayVertex>& vertices, const TWMapPoint& point, DWORD nColor);

/// The first point whose marker lies within 20 pixels of the mouse; -1: none.
int PickMarker(const std::vector<TWMapPoint>& points, const CTwCamera& camera, POINT mouse, SIZE view);

/// The named lines that troops follow.
class CTwLineList
{
public:
    static constexpr DWORD POINT_COLOR = 0x7FFF0000;

    /// A line of two points at the same place; the last one is moved until FinishLine.
    void BeginLine(const D3DXVECTOR3& point);
    void AddPoint(int nLine, const D3DXVECTOR3& point);
    void SetLastPoint(int nLine, const D3DXVECTOR3& vPoint);
    void MovePoint(TwLinePoint point, const D3DXVECTOR3& vPoint);
    /// Ends the line that was begun: drops a last point that lies near the one before, and names a new line. false: the line was
    /// dropped too.
    bool FinishLine();
    /// A line left with one point goes with it; then true.
    bool RemovePoint(TwLinePoint point);
    void RemoveLine(int nLine);

    TwLinePoint PickPoint(const CTwCamera& camera, POINT mouse, SIZE view) const;
    void Select(TwLinePoint point) { m_Selected = point; }
    void SelectLine(int nLine);   // its last point; -1: none
    TwLinePoint GetSelected() const { return m_Selected; }
    TWMapPath* GetSelectedLine() { return m_Selected ? &m_Lines[size_t(m_Selected.nLine)] : nullptr; }

    int FindByID(int nID) const;   // -1: none
    TWMapPath* FindByName(const char* szName);
    void DropToTerrain(const TWHeightMap& map);
    void ResetIDs();
    void Assign(const std::vector<TWMapPath>& lines);
    const std::vector<TWMapPath>& GetLines() const { return m_Lines; }

    /// Translucent, or in full with the numbers of the selected line's points.
    void Draw(C3DDevice* pDevice, const CTwCamera& camera, SIZE view, bool bFull) const;

    /// Names of deleted ones that something still refers to: new ones are not called so.
    std::function<bool(const char*)> m_IsNameKept = [](const char*) { return false; };

private:
    std::vector<TWMapPath> m_Lines;
    TwLinePoint m_Selected;
    int m_nNextID = 0;
};

/// The rivers: each strip of points is a ribbon of water at one height.
class CTwWaterList
{
public:
    static constexpr DWORD POINT_COLOR = 0xFF0000FF;

    /// Adds a point to the current strip, which is made when it is missing.
    void AddPoint(const D3DXVECTOR3& point);
    void UpdateLastPoint(const D3DXVECTOR3& vPoint);
    void MovePoint(TwLinePoint point, const D3DXVECTOR3& vPoint);
    bool RemovePoint(TwLinePoint point);   // a strip left with one point goes with it
    void Clear();

    TwLinePoint PickPoint(const CTwCamera& camera, POINT mouse, SIZE view) const;
    void SelectPoint(TwLinePoint point) { m_Selected = point; }
    TwLinePoint GetSelected() const { return m_Selected; }

    void SetHeightAndWidth(float fHeight, float fWidth);
    float GetHeight() const { return m_fHeight; }
    float GetWidth() const { return m_fWidth; }

    void Assign(std::vector<std::vector<TWMapPoint>> strips);
    const std::vector<std::vector<TWMapPoint>>& GetStrips() const { return m_Strips; }
    /// The vertices of the strip's ribbon: left and right edge at each point.
    std::vector<TwOverlayVertex> GetRibbon(int nStrip) const;

    void Draw(C3DDevice* pDevice, bool bFull) const;   // the water
    void DrawMarkers(C3DDevice* pDevice) const;        // what the river mode edits

    /// A VRML file for each strip in the folder, which ends with a backslash; false: GetLastError tells why.
    bool ExportVrml(const CString& strFolder) const;

    int m_nCurrent = 0;   // the strip that new points go to, 0 or 1

private:
    std::vector<std::vector<TWMapPoint>> m_Strips;
    TwLinePoint m_Selected;
    float m_fHeight = 50, m_fWidth = 5000;
};
