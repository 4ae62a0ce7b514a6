#include "QmInterfaceDataDefine.h"

#include "Parser.h"
#include "QmGame.h"
#include "QmGameData.h"
#include "QmGameState.h"
#include "TokenList.h"
#include "twdiagnostics.h"
#include "twkernel.h"

#include <string>

namespace {

/// Reads a table record by record. What is missing reports itself and reads as 0.
class CQmUVReader
{
public:
    explicit CQmUVReader(const CTokenList& list) : m_Next(list.begin()), m_End(list.end()) {}

    bool IsAtEnd() const { return m_Next == m_End; }
    bool IsFailed() const { return m_bFailed; }

    CQmUVItem ReadItem()
    {
        CQmUVItem item;
        for (int* pNumber : {&item.ID, &item.nLeft, &item.nTop, &item.nRight, &item.nBottom})
            *pNumber = ReadNumber();
        if (!ReadPlace("1P", &item.Place[0]))
            return item;
        Check(!IsAtEnd() && m_Next->IsVariable(), "m_Type == VARIABLE");
        ReadPlace("2P", &item.Place[1]);
        return item;
    }

private:
    bool Check(bool bOk, const char* szText)
    {
        m_bFailed |= !TwAssert(bOk, szText);
        return bOk;
    }

    int ReadNumber() { return Check(!IsAtEnd() && m_Next->IsInteger(), "m_Type == INTEGER") ? (m_Next++)->GetInteger() : 0; }

    void SkipOperator()
    {
        if (Check(!IsAtEnd() && m_Next->IsOperator(), "itr->IsOperator() && \"형식이 틀림\""))
            ++m_Next;
    }

    /// "1P (10, 20)"; false: something else comes next.
    bool ReadPlace(const char* szName, POINT* pPlace)
    {
        if (IsAtEnd() || !m_Next->IsVariable() || std::string(m_Next->GetVariable()) != szName)
            return false;
        ++m_Next;
        SkipOperator();
        pPlace->x = ReadNumber();
        SkipOperator();
        pPlace->y = ReadNumber();
        SkipOperator();
        return true;
    }

    CTokenList::const_iterator m_Next, m_End;
    bool m_bFailed = false;
};

}

void CQmInterfaceSprite::DrawPart(int nBorder) const
{
    if (nWidth > 0 && nHeight > 0 && nTexID != -1)
        Kernel().DrawUIRect(2, x, y, nWidth, nHeight, 0, 1, 1, 1, 1, 0, nTexID, nLeft + nBorder, nTop + nBorder, nRight - nBorder,
                            nBottom - nBorder);
}

CQmUVTable::~CQmUVTable()
{
    if (m_nTexID != -1 && CTwKernel::HasInstance())
        Kernel().ReleaseTexture(m_nTexID);
}

bool CQmUVTable::Load(const char* szName)
{
    const std::string name = szName;
    CTwKernel& kernel = Kernel();
    m_nTexID = kernel.LoadTexture((name + ".dds").c_str(), 0);

    CParser parser;
    CTokenList list;
    parser.Initialize(true);
    if (!TwAssert(parser.ParseFile(kernel.GetCurrentDirectory(), (name + "UV.txt").c_str(), list) && parser.ProcessHeaders(list),
                  "0 && \"UV테이블 못 읽어옴\""))
        return false;
    parser.ProcessMacros(list);
    CQmUVReader reader(list);
    while (!reader.IsAtEnd()) {
        const CQmUVItem item = reader.ReadItem();
        if (reader.IsFailed()) {
            TwTellFile("The table %s is damaged.", kernel.GetFullName((name + "UV.txt").c_str()));
            return false;
        }
        m_UVList.push_back(item);
    }
    return m_nTexID != -1;
}

const CQmUVItem& CQmUVTable::GetItem(int iIndex) const
{
    static const CQmUVItem none;
    const bool bKnown = iIndex >= 0 && iIndex < GetCount();
    TwAssert(bKnown && m_UVList[iIndex].ID == iIndex, "m_UVList[iIndex]->ID == iIndex && \"인덱스 참조 오류\"");
    return bKnown ? m_UVList[iIndex] : none;
}

int CQmUVTable::GetTexID() const
{
    TwAssert(m_nTexID != -1, "m_nTexID != -1 && \"Can't request -1 tex id\"");
    return m_nTexID;
}

QM_UV_RECT CQmUVTable::GetUVRect(int iIndex) const
{
    const CQmUVItem& item = GetItem(iIndex);
    return {GetTexID(), item.nLeft, item.nTop, item.nRight, item.nBottom};
}

void CQmUVTable::SetSprite(int iIndex, CQmInterfaceSprite* pSprite, int nLayout) const
{
    if (!TwAssert(nLayout == 0 || nLayout == 1, "nPlayer == 0 || nPlayer == 1 && \"1 ~ 2플레이어만 가능\""))
        return;
    const CQmUVItem& item = GetItem(iIndex);
    const POINT& place = item.Place[nLayout];
    *pSprite = {item.ID,
                item.nLeft,
                item.nTop,
                item.nRight,
                item.nBottom,
                int(place.x),
                int(place.y),
                item.nRight - item.nLeft,
                item.nBottom - item.nTop,
                GetTexID()};
}

int CQmInterfaceObject::GetLayout() const { return g_QMGameData.nPlayerCount == 2 ? 1 : 0; }

void CQmInterfaceObject::SelectLayer() const { Kernel().SetUILayer(g_QMGameData.nPlayerCount == 2 ? m_nPlayer : -1); }

bool IsInterfaceTick(int nUpdates) { return !IsStageStill() && GetFrameCount() % nUpdates == 0; }
