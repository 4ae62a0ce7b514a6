#pragma once

#include "ASData.h"
#include "d3dx9math.h"

#include <vector>

struct PHYSICS_DATA_CONTAINER;

/// What a unit wears and carries, as objects of the engine that hang on its own. Its cloth and some parts are always there; its
/// animations show and hide the others, of which the last one shown is its weapon.
class CQmUnitParts
{
public:
    CQmUnitParts() = default;
    ~CQmUnitParts();
    CQmUnitParts(const CQmUnitParts&) = delete;
    CQmUnitParts& operator=(const CQmUnitParts&) = delete;

    // nWearer is the unit's own object. The list has to outlive the parts.
    void AddCloth(const ASData::PartList& list, int nWearer, const D3DXMATRIX& place);
    void AddRigid(const ASData::PartList& list, int nChoice, int nWearer);   // one of the list's names
    void ShowAll();                                                          // those that begin hidden stay so
    void Rehang(int nOldWearer, int nWearer);

    // Those that animations show and hide
    void Show(int nPart, bool bShow);
    const ASData::PartList* GetList(int nPart) const;   // null: there is no such part
    int GetWeapon() const;                              // the engine's object; -1: none

    template <class Visit>
    void ForEachObject(Visit visit) const
    {
        for (const LinkedPart& part : m_vecLinkedParts)
            visit(part.nObject);
        for (const BookingPart& part : m_vecBookingParts)
            visit(part.nObject);
    }

private:
    struct LinkedPart
    {
        int nObject;
        int nBone;   // -1: cloth
    };
    struct BookingPart
    {
        int nObject;
        int nBone;
        bool bShown;
        const ASData::PartList* pList;
    };

    std::vector<LinkedPart> m_vecLinkedParts;
    std::vector<BookingPart> m_vecBookingParts;
    int m_nBookingIndex = -1;                                // the weapon
    std::vector<PHYSICS_DATA_CONTAINER*> m_vecPhysicsData;   // of the cloth
};
