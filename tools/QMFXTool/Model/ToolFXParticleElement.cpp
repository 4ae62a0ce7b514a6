/*
 * Connects an element with a particle group and a particle object in the kernel. m_nLoadIndex
 * stands for the group and m_nParticleIndex for the object that is made from it, so the object
 * goes before the group is released. List entries load their own file and play it at the origin
 * for the preview, while elements take the path of their source entry and follow their tables.
 * CreateInstance makes the object hidden, and Process decides on each frame whether it is seen and
 * where.
 */
#include "ToolFXParticleElement.h"
#include "FXToolManager.h"
#include "StreamRecords.h"
#include "filesave.h"
#include "twfileio.h"
#include "twfilestream.h"
#include "twkernel.h"
#include "twparticle.h"
#include <cstring>
#include <utility>

CToolFXParticleElement::~CToolFXParticleElement() { CToolFXParticleElement::ReleaseFile(); }

// Group

static void ReleaseGroup(int nGroup)
{
    // The kernel is asked first whether it still has the group, as the index alone does not tell.
    if (nGroup != -1 && Kernel().GetParticleGroup(nGroup))
        Kernel().ReleaseParticleGroup(nGroup);
}

void CToolFXParticleElement::ReleaseFile()
{
    DeleteInstance();
    // The index is set to -1 before the release, so a second call finds nothing to release.
    ReleaseGroup(std::exchange(m_nLoadIndex, -1));
}

CTwParticleGroup* CToolFXParticleElement::GetGroup() const
{
    return m_nLoadIndex == -1 ? nullptr : Kernel().GetParticleGroup(m_nLoadIndex);
}

CString CToolFXParticleElement::GetGroupPath() const
{
    const CTwParticleGroup* pGroup = GetGroup();
    return pGroup ? pGroup->GetPath() : m_strFilePath;
}

// Replaces the group by that of strPath. If the load fails, the old group is let go all the same
// and m_nLoadIndex ends as -1.
bool CToolFXParticleElement::LoadGroupFile(CString& strPath)
{
    bool bRead = false;   // or it was loaded already
    const int nGroup = Manager().LoadFile(strPath, [&](const char* szPath) {
        // Asked before the load, because afterwards the group would be found in either case. A
        // group that was there already was not read from disk now, so its file is not noted again.
        bRead = Kernel().FindParticleGroup(szPath) == -1;
        return Kernel().LoadParticleGroup(-1, szPath);
    });
    if (nGroup != -1 && bRead)
        NoteFile(strPath.c_str());
    ReleaseGroup(std::exchange(m_nLoadIndex, nGroup));   // after the load, which may have found the same one
    return nGroup != -1;
}

bool CToolFXParticleElement::LoadGroup(bool bCreateNew)
{
    if (bCreateNew && !TwSaveStream(m_strFilePath.c_str(), [](CTwDataStream& stream) { TwParticleFile::SaveHeader(&stream, 0); }))
        return false;
    return LoadGroupFile(m_strFilePath);
}

void CToolFXParticleElement::TakeCopy(const CString& strFolder)
{
    CTwParticleGroup* pGroup = GetGroup();
    if (!pGroup || strFolder.empty())
        return;
    // The name is appended as it is, so strFolder has to end with its separator.
    const CString strCopy = strFolder + pGroup->GetFileName();
    if (_stricmp(strCopy.c_str(), pGroup->GetPath()) == 0)
        return;
    const CTwFileData file(pGroup->GetPath()), copy(strCopy.c_str());
    // The sizes are compared first, which keeps memcmp within both buffers. Any difference, or a
    // file that can't be read, leaves the group with its present path.
    if (!file || !copy || file.GetSize() != copy.GetSize() || memcmp(file.GetData(), copy.GetData(), copy.GetSize()) != 0)
        return;
    NoteFile(strCopy.c_str());
    pGroup->SetFileName(strCopy.c_str());
    m_strFilePath = strCopy;
}

// Particles

void CToolFXParticleElement::CreateParticles()
{
    const bool bEntry = !IsElement();
    // An entry is made without loop and iteration, whatever its flags say, and is not kept alive
    // below. Its object can therefore end, and Process makes a new one.
    m_nParticleIndex = Kernel().CreateParticleObject(m_nLoadIndex, !bEntry && m_nLoop, !bEntry && m_nIterate, &m_World, 1, nullptr, bEntry);
    if (m_nParticleIndex == -1)
        return;
    Kernel().SetParticleKeepAlive(m_nParticleIndex, !bEntry);
    // Hidden until Process has given it a frame and a matrix; otherwise it could be seen in the
    // wrong place.
    Kernel().ShowParticle(m_nParticleIndex, false);
}

// Returns 1 in every case, even when no file could be loaded; IsInstanceAlive tells whether there
// are particles. An entry is loaded afresh each time, an element only when it has to be.
int CToolFXParticleElement::CreateInstance()
{
    if (!IsElement()) {
        DeleteInstance();
        if (LoadGroupFile(m_strFilePath))
            CreateParticles();
        return 1;
    }
    // For an element m_strFilePath names the file its live object came from. Once the source entry
    // names another file, the object is made anew.
    if (!m_pSource || (IsInstanceAlive() && m_strFilePath == m_pSource->m_strFilePath))
        return 1;
    DeleteInstance();
    // A copy, because LoadGroupFile takes the path by reference and the source entry must keep its
    // own.
    CString strPath = m_pSource->m_strFilePath;
    if (!LoadGroupFile(strPath)) {
        ReportMissing(strPath);
        return 1;
    }
    CreateParticles();
    m_strFilePath = strPath;
    return 1;
}

void CToolFXParticleElement::DeleteInstance()
{
    if (IsInstanceAlive()) {
        Kernel().ShowParticle(m_nParticleIndex, false);   // it goes at the frame's end
        Kernel().DeleteParticleObject(m_nParticleIndex);
    }
    m_nParticleIndex = -1;
}

// Only the object is replaced and the loaded group stays. Without a group the element is left with
// no object.
void CToolFXParticleElement::RecreateInstance()
{
    DeleteInstance();
    if (GetGroup())
        CreateParticles();
}

bool CToolFXParticleElement::IsInstanceAlive() { return m_nParticleIndex != -1 && Kernel().IsParticleObjectAlive(m_nParticleIndex); }

void CToolFXParticleElement::Show()
{
    CToolFXElement::Show();
    if (IsInstanceAlive())
        Kernel().ShowParticle(m_nParticleIndex, true);
}

void CToolFXParticleElement::Hide()
{
    CToolFXElement::Hide();
    if (IsInstanceAlive())
        Kernel().ShowParticle(m_nParticleIndex, false);
}

void CToolFXParticleElement::SetActive(bool bActive)
{
    CToolFXElement::SetActive(bActive);
    // Activating does not show the particles at once; that is left to the next Process, which also
    // checks the frame.
    if (!bActive && IsInstanceAlive())
        Kernel().ShowParticle(m_nParticleIndex, false);
}

void CToolFXParticleElement::Process(DWORD nFrame, float fDistance)
{
    if (!IsElement()) {
        // The preview starts over when its object has ended, provided m_bRecreate is set.
        if (!IsInstanceAlive() && m_bRecreate)
            RecreateInstance();
        if (!m_bVisible || !IsInstanceAlive())
            return;
        constexpr float white[] = {1, 1, 1, 1};
        D3DXMatrixIdentity(&m_World);
        Kernel().ShowParticle(m_nParticleIndex, true);
        Kernel().UpdateParticle(m_nParticleIndex, &m_World, true, white);
        return;
    }
    if (!IsInstanceAlive())
        return;
    // With m_nStop the particles are seen only within the element's frames, without it from the
    // start frame on, so that they can live to their end. DWORD(-1) is the largest value and would
    // pass the comparison with any start frame, so it is excluded by itself.
    const bool bShow = IsActive() && m_bVisible && (m_nStop ? IsActiveAt(nFrame) : nFrame >= m_nStartFrame && nFrame != DWORD(-1));
    Kernel().ShowParticle(m_nParticleIndex, bShow);
    if (!bShow)
        return;

    // Particles that stay where they were born need the whole way up to this frame; the others follow from the frame alone.
    CTwParticleObject& particles = *Kernel().GetParticleObject(m_nParticleIndex);
    const int nLast = int(nFrame - m_nStartFrame);
    // With start 10, length 20 and m_nStop 0, frame 25 gives nLast 15 and a stop frame of -1,
    // while frame 35 gives nLast 25 and a stop frame of 20.
    particles.m_nStopFrame = !m_nStop && nLast >= GetLength() ? GetLength() : -1;
    // Start 10 and frame 25 mean 16 passes, 0 to 15, when iterating, and otherwise the single pass
    // 15. Later frames of an iterating element thus cost more.
    for (int i = m_nIterate ? 0 : nLast; i <= nLast; ++i) {
        // Has to come before UpdateParticle in each pass, which takes m_World and m_Color for that
        // very frame.
        CTwFXElement::Process(m_nStartFrame + DWORD(i), fDistance);
        Kernel().SetParticleFrame(m_nParticleIndex, i);
        Kernel().UpdateParticle(m_nParticleIndex, &m_World, true, m_Color);
        if (m_nIterate)
            particles.UpdateIterate();
    }
}

void CToolFXParticleElement::CopyFrom(const CToolFXElement& other)
{
    CToolFXElement::CopyFrom(other);
    // From an element of another kind only the common settings are taken.
    const auto* pParticle = dynamic_cast<const CToolFXParticleElement*>(&other);
    if (!pParticle)
        return;
    m_nIterate = pParticle->m_nIterate;
    m_nLoop = pParticle->m_nLoop;
    m_nStop = pParticle->m_nStop;
    RecreateInstance();   // the first two settings take effect when it is made
}

// Properties

const std::vector<FXPageRow>& CToolFXParticleElement::GetPageRows() const
{
    static const std::vector<FXPageRow> rows = {
        LifePage("set start frame of the element.", "set end frame of the element."),
        {"Alpha", {GetLinkRow(FXPROPERTY_GRAPH)}, FXPAGE_ALPHA},
        {"Color", {GetLinkRow(FXPROPERTY_COLORS)}, FXPAGE_COLOR},
        {"Scale", {GetLinkRow(FXPROPERTY_GRAPH)}, FXPAGE_SCALE},
        PositionPage(true),
        RotatePage("Rotating value of the selected key."),
        {"Operation",
         {{FXPROPERTY_ITERATE, "Iterator", FXITEM_CHECK, "The subordinate flag"},
          {FXPROPERTY_LOOP, "Loop", FXITEM_CHECK, "Loop Flag"},
          {FXPROPERTY_STOP, "Stop", FXITEM_CHECK, "바루 없어질건지 아닌지.."}}},
    };
    return rows;
}

/// null: another item.
int* CToolFXParticleElement::FindFlag(const CFXPropertyItem* pItem)
{
    // A null item counts as FXPROPERTY_OTHER and ends in null, so callers can pass the result of
    // GetItem unchecked.
    switch (pItem ? pItem->m_nProperty : FXPROPERTY_OTHER) {
    case FXPROPERTY_ITERATE:
        return &m_nIterate;
    case FXPROPERTY_LOOP:
        return &m_nLoop;
    case FXPROPERTY_STOP:
        return &m_nStop;
    default:
        return nullptr;
    }
}

void CToolFXParticleElement::PropertyChanged(int nPage, int nItem)
{
    const CFXPropertyItem* pItem = GetItem(nPage, nItem);
    if (int* pFlag = FindFlag(pItem)) {
        *pFlag = pItem->m_bValue;
        // Process reads m_nStop on each frame, so it works at once. The other two flags are
        // arguments of CreateParticleObject and need new objects.
        if (pFlag != &m_nStop)
            Manager().RecreateElements();
    }
    CToolFXElement::PropertyChanged(nPage, nItem);
}

void CToolFXParticleElement::UpdateProperty(int nPage, int nItem)
{
    CFXPropertyItem* pItem = GetItem(nPage, nItem);
    if (const int* pFlag = FindFlag(pItem))
        pItem->m_bValue = *pFlag == 1;
    CToolFXElement::UpdateProperty(nPage, nItem);
}

// Files

void CToolFXParticleElement::SaveProject(CTwDataStream& stream) const
{
    CToolFXElement::SaveProject(stream);
    if (!IsElement())
        return;
    WriteRaw(stream, m_nIterate);
    WriteRaw(stream, m_nLoop);
    WriteRaw(stream, m_nStop);
}

bool CToolFXParticleElement::LoadProject(CTwDataStream& stream, float fVersion)
{
    // Reads in the order of SaveProject and stops at the first failure. Entries have no flags in
    // the project.
    return CToolFXElement::LoadProject(stream, fVersion) &&
           (!IsElement() || (ReadRaw(stream, m_nIterate) && ReadRaw(stream, m_nLoop) && ReadRaw(stream, m_nStop)));
}

void CToolFXParticleElement::Export(CTwDataStream& stream) const
{
    CToolFXElement::Export(stream);
    // Unlike SaveProject this does not ask IsElement; the three flags always follow the common
    // part.
    for (const int nFlag : {m_nIterate, m_nLoop, m_nStop})
        stream.WriteValue(nFlag);
}
