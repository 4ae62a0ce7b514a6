#pragma once
#include "PropertyPage.h"
#include "toolkit.h"

/// Shows and edits what is selected, item by item.
class CTWRTMPropertyWnd : public CWnd
{
public:
    MESSAGE_MAP;

    bool Create(CWnd* pParent, UINT nID);
    void ShowEntity(const MovieEntity& entity);
    void Refresh();   // after a change of its values
    const MovieEntity& GetEntity() const { return m_Entity; }
    CXTPPropertyGrid& GetGrid() { return m_Grid; }

private:
    int OnCreate(CREATESTRUCT* pCreate);
    void OnSize(UINT nType, int cx, int cy);
    LRESULT OnGridNotify(WPARAM nCode, LPARAM lItem);
    void Build();

    CXTPPropertyGrid m_Grid;
    MovieEntity m_Entity;
    std::vector<PropertyRow> m_Rows;
};
