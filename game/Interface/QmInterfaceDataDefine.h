#pragma once

#include "wintypes.h"

#include <vector>

/// A picture of a UV table: its texels, and its places on a whole and on a split screen.
struct CQmUVItem
{
    int ID = -1;
    int nLeft = 0, nTop = 0, nRight = 0, nBottom = 0;
    POINT Place[2] = {};
};

/// A picture as it stands on the screen.
struct CQmInterfaceSprite
{
    void Draw() const { DrawPart(0); }
    /// Without the outermost texels, into which neighbouring pictures would bleed.
    void DrawPart(int nBorder) const;

    int ID = 0;
    int nLeft = 0, nTop = 0, nRight = 0, nBottom = 0;   // texels
    int x = 0, y = 0, nWidth = 0, nHeight = 0;
    int nTexID = -1;
};

/// Texels of a texture.
struct QM_UV_RECT
{
    int nTexID, nLeft, nTop, nRight, nBottom;
};

/// A texture and the text that cuts it into numbered pictures.
class CQmUVTable
{
public:
    CQmUVTable() = default;
    ~CQmUVTable();
    CQmUVTable(const CQmUVTable&) = delete;
    CQmUVTable& operator=(const CQmUVTable&) = delete;

    /// Reads NAME.dds and NAMEUV.txt of the kernel's current folder. After an error it uses what it could read.
    bool Load(const char* szName);

    const CQmUVItem& GetItem(int iIndex) const;   // an empty one for a number that does not exist
    int GetCount() const { return int(m_UVList.size()); }
    int GetTexID() const;
    QM_UV_RECT GetUVRect(int iIndex) const;
    void SetSprite(int iIndex, CQmInterfaceSprite* pSprite, int nLayout) const;   // nLayout 0: whole screen, 1: split

private:
    std::vector<CQmUVItem> m_UVList;
    int m_nTexID = -1;
};

/// Something that the interface manager drives: a gauge, the minimap, the menus ...
class CQmInterfaceObject
{
public:
    virtual ~CQmInterfaceObject() = default;

    virtual void Update() {}                                                          // once per update, also in a pause
    virtual void Render() {}                                                          // once a frame
    virtual void OnInput(int /* nPlayer */, int /* nButton */, int /* nValue */) {}   // before Update, for each player and button
    virtual void Setup() {}

    int m_nPlayer = -1;

protected:
    int GetLayout() const;      // of this stage's screen
    void SelectLayer() const;   // what is drawn next belongs to the player's part of the screen
};

/// True on every nth update of the stage; never in a pause.
bool IsInterfaceTick(int nUpdates);
