#include "QmFXSimplePlay.h"

#include "Parser.h"
#include "QmFXManager.h"
#include "QmGameObject.h"
#include "QmInterfaceManager.h"
#include "TokenList.h"
#include "twdiagnostics.h"
#include "twfolder.h"
#include "twfxloadobject.h"
#include "twfxobject.h"
#include "twkernel.h"

#include <string>

CQmFXSimplePlay::~CQmFXSimplePlay()
{
    for (const Playing& playing : m_Playing)
        Kernel().DeleteObject(playing.nObject);
    for (const int nSlot : m_nVecFxList)
        if (nSlot != -1)
            Kernel().DestroyFXTemplate(nSlot);
}

intptr_t CQmFXSimplePlay::ProcessMessage(int nMsg, intptr_t p1, intptr_t p2, intptr_t)
{
    switch (nMsg) {
    case FXMSG_INIT:
        LoadList(reinterpret_cast<const char*>(p1));
        break;
    case FXMSG_PLAY:
        Play(int(p1), *reinterpret_cast<const CTwCross*>(p2));
        break;
    case FXMSG_PLAY_ATTACHED:
        Attach(*reinterpret_cast<const FX_ATTACH_INFO*>(p1));
        break;
    }
    return 0;
}

void CQmFXSimplePlay::LoadList(const char* szFile)
{
    CParser parser;
    CTokenList list;
    parser.Initialize(true);
    parser.EnableBlockComments(true);
    const std::string folder = Kernel().GetCurrentDirectory();
    if (!TwAssert(parser.ParseFile(folder.c_str(), szFile, list) && parser.ProcessHeaders(list), "Fx Table Read Error"))
        return;
    parser.ProcessMacros(list);
    const CTwFolder effects("FX");
    std::string missing;
    for (auto token = list.begin(); token != list.end();) {
        const CToken& number = *token++;
        if (!TwAssert(number.IsInteger(), "itr->IsInteger()") || !TwAssert(token != list.end() && token->IsString(), "itr->IsString()")) {
            TwTellFile("The effect list %s is damaged.", (folder + szFile).c_str());
            return;
        }
        const int nSlot = number.GetInteger();
        const std::string file = (token++)->GetString(), entry = "\n" + std::to_string(nSlot) + " " + file;
        if (nSlot != int(m_nVecFxList.size())) {   // triggers name an effect by its number, the game by its position
            missing += entry + ": the next number is " + std::to_string(m_nVecFxList.size());
            continue;
        }
        m_nVecFxList.push_back(Kernel().LoadFXTemplate(nSlot, (Kernel().GetCurrentDirectory() + file).c_str()));
        if (m_nVecFxList.back() == -1 && TwHasToldFiles(file))   // else a file that it needs has been told
            missing += entry + " cannot be loaded";
    }
    m_bWhole = missing.empty() && !m_nVecFxList.empty();
    if (!missing.empty())
        CQmInterfaceManager::GetInstance()->ShowNotice("Effects of FxList.txt are missing:" + missing);
}

void CQmFXSimplePlay::Play(int nEntry, const CTwCross& frame)
{
    if (nEntry < 0 || nEntry >= int(m_nVecFxList.size())) {
        if (m_bWhole && m_Missing.insert(nEntry).second)
            CQmInterfaceManager::GetInstance()->ShowNotice("FxList.txt has no effect " + std::to_string(nEntry) + ".");
        return;
    }
    const int nObject = m_nVecFxList[nEntry] == -1 ? -1 : Kernel().CreateFXObject(m_nVecFxList[nEntry]);
    if (nObject == -1)
        return;
    Kernel().SetFXObjectState(nObject, FX_PLAY, 0);
    m_Playing.push_back({frame, nObject, CTwKernel::GetFXFrame(), Kernel().GetFXTemplate(m_nVecFxList[nEntry])->GetTotalFrames()});
}

void CQmFXSimplePlay::Attach(const FX_ATTACH_INFO& info)
{
    const CQmGameObject* pUnit = ToUnit(info.hUnit);
    if (!TwAssert(pUnit, "hParent"))
        return;
    const int nParticle = Kernel().CreateParticleObject(info.nParticleGroup, info.bLoop, info.bOption, &pUnit->m_Cross.GetMatrix(),
                                                        info.fScale, nullptr, true);
    if (nParticle != -1)
        m_Attached.push_back({nParticle, info.hUnit, info.pOffset ? *info.pOffset : D3DXVECTOR3(0, 0, 0)});
}

bool CQmFXSimplePlay::Follow(const Attached& attached)
{
    if (!Kernel().IsParticleObjectAlive(attached.nParticle))
        return false;
    const CQmGameObject* pUnit = ToUnit(attached.hUnit);
    if (!pUnit) {
        Kernel().SetParticleStopFrame(attached.nParticle, -1);   // one that loops would never end
        return false;
    }
    D3DXMATRIX matrix = pUnit->m_Cross.GetMatrix();
    matrix._41 += attached.vOffset.x;
    matrix._42 += attached.vOffset.y;
    matrix._43 += attached.vOffset.z;
    Kernel().UpdateParticle(attached.nParticle, &matrix, false, nullptr);
    return true;
}

void CQmFXSimplePlay::Process()
{
    std::erase_if(m_Playing, [](const Playing& playing) {
        const bool bEnded = CTwKernel::GetFXFrame() - playing.nStart >= playing.nFrames;
        if (bEnded)
            Kernel().DeleteObject(playing.nObject);
        return bEnded;
    });
    std::erase_if(m_Attached, [](const Attached& attached) { return !Follow(attached); });
}

void CQmFXSimplePlay::Render()
{
    for (const Playing& playing : m_Playing)
        Kernel().UpdateObject(playing.nObject, &playing.frame.GetMatrix());
}
