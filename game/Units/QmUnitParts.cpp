#include "QmUnitParts.h"

#include "QmAniObject.h"
#include "QmPhysicsLoader.h"
#include "QmUtility.h"
#include "twkernel.h"
#include "twobjectmessages.h"

#include <string>

CQmUnitParts::~CQmUnitParts()
{
    ForEachObject([](int nObject) { Kernel().DeleteObject(nObject); });
    for (const PHYSICS_DATA_CONTAINER* pData : m_vecPhysicsData)
        QmPhysicsLoader::ReleasePhysicsData(pData);
}

void CQmUnitParts::AddCloth(const ASData::PartList& list, int nWearer, const D3DXMATRIX& place)
{
    const CQmSeenBodies seen;
    for (const std::string& name : list.partNames) {
        std::string description = name;
        StripExtension(description.data());
        PHYSICS_DATA_CONTAINER* pData = QmPhysicsLoader::GetPhysicsData((std::string(description.c_str()) + ".txt").c_str());
        m_vecPhysicsData.push_back(pData);
        const int nSkin = Kernel().ShareSkin(name.c_str());
        const int nCloth = Kernel().CreateClothObjectFromSkin(nSkin, pData, &place);
        Kernel().ReleaseSkin(nSkin);
        if (nCloth < 0)
            continue;
        Kernel().SendObjectMessage(nCloth, OBJMSG_CLOTH_ATTACH, nWearer);
        m_vecLinkedParts.push_back({nCloth, -1});
    }
}

void CQmUnitParts::AddRigid(const ASData::PartList& list, int nChoice, int nWearer)
{
    const int nSkin = Kernel().ShareSkin(list.partNames[nChoice].c_str());
    const int nObject = Kernel().CreateStaticObjectFromSkin(nSkin);
    Kernel().ReleaseSkin(nSkin);
    const int nBone = int(Kernel().SendObjectMessage(nWearer, ANIMSG_FIND_BONE, intptr_t(list.boneName.c_str())));
    if (nObject < 0 || nWearer < 0 || nBone < 0) {
        Kernel().DeleteObject(nObject);
        return;
    }
    Kernel().SendObjectMessage(nWearer, OBJMSG_LINK_OBJECT, nBone, nObject);
    if (list.nSelection == PART_WORN)
        m_vecLinkedParts.push_back({nObject, nBone});
    else
        m_vecBookingParts.push_back({nObject, nBone, list.nGroup == PARTS_SHOWN, &list});
    m_nBookingIndex = 0;
}

void CQmUnitParts::ShowAll()
{
    for (const LinkedPart& part : m_vecLinkedParts)
        Kernel().ShowObject(part.nObject, true);
    for (const BookingPart& part : m_vecBookingParts)
        Kernel().ShowObject(part.nObject, part.bShown);
}

void CQmUnitParts::Rehang(int nOldWearer, int nWearer)
{
    const auto hang = [=](int nObject, int nBone) {
        Kernel().SendObjectMessage(nOldWearer, OBJMSG_UNLINK_OBJECT, nObject);
        if (nBone >= 0)
            Kernel().SendObjectMessage(nWearer, OBJMSG_LINK_OBJECT, nBone, nObject);
        else
            Kernel().SendObjectMessage(nObject, OBJMSG_CLOTH_ATTACH, nWearer);
    };
    for (const LinkedPart& part : m_vecLinkedParts)
        hang(part.nObject, part.nBone);
    for (const BookingPart& part : m_vecBookingParts)
        hang(part.nObject, part.nBone);
}

void CQmUnitParts::Show(int nPart, bool bShow)
{
    if (!GetList(nPart))
        return;
    BookingPart& part = m_vecBookingParts[nPart];
    part.bShown = bShow;
    Kernel().ShowObject(part.nObject, bShow);
    if (bShow)
        m_nBookingIndex = nPart;
}

const ASData::PartList* CQmUnitParts::GetList(int nPart) const
{
    return nPart >= 0 && nPart < int(m_vecBookingParts.size()) ? m_vecBookingParts[nPart].pList : nullptr;
}

int CQmUnitParts::GetWeapon() const { return GetList(m_nBookingIndex) ? m_vecBookingParts[m_nBookingIndex].nObject : -1; }
