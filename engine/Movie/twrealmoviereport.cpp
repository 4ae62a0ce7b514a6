// What the author should know about a movie before a program plays it.
#include "printtotext.h"
#include "twrealmovie.h"

namespace {

// Formats the sound line for both reports, with O for a wave that exists and X for one that
// doesn't. szEnd goes before the line break, so a remark stays on the same line.
std::string SoundLine(const CRMEffect& effect, bool bExists, const char* szEnd)
{
    return PrintToText("Use Sound : WaveName [%s]\t\tFrame [%d]\tExist[ %c ]\tObName[ %s ]%s\r\n", effect.Target.c_str(),
                       effect.nStartFrame, bExists ? 'O' : 'X', effect.ObjectName.c_str(), szEnd);
}

}

// Appends to report without clearing it, so the caller decides whether it starts empty. A null
// pTroops means that the troops of the map are unknown, and the troop section is then left out.
void CTwRealMovie::BuildValidationReport(std::vector<std::string>& report, const std::set<std::string>* pTroops)
{
    report.push_back("** Check Wave bank ** \r\n\r\n");
    report.push_back(PrintToText("WaveBank Name : [%s]\r\n", m_Info.WaveBank.c_str()));

    report.push_back("\r\n** Check weapon object of player ** \r\n\r\n");
    bool bWeapon = false;
    for (const auto& [name, pObject] : m_Objects)
        if (pObject->nObjectType == CRMObject::PLAYER_WEAPON) {
            report.push_back(PrintToText("P1 Weapon Object : [%s] SkinName : [%s] \\ [%s] \r\n", name.c_str(), pObject->SkinFolder.c_str(),
                                         pObject->SkinName.c_str()));
            bWeapon = true;
        }
    // Reached with bWeapon false only if no actor has the type PLAYER_WEAPON; otherwise each such
    // actor has its own line.
    if (!bWeapon)
        report.push_back("Warring : There is not Weapon object of player 1.\r\n");

    report.push_back("\r\n** Check Sound Signal. ** \r\n\r\n");
    for (const auto& [name, pWave] : m_Waves)
        report.push_back(
            PrintToText("Sound Resource Name : [%s]\tDefault Linked ObjName [%s]\r\n", pWave->WaveFile.c_str(), pWave->ObjectName.c_str()));
    report.push_back("\r\n\r\n");

    // One pass over the effects serves several sections. Sound lines go straight into the report,
    // because their section is the one being written, while the other kinds wait here until their
    // titles are added.
    std::vector<std::string> fades, ends, troops, effects;
    for (const auto& [name, pEffect] : m_Effects) {
        const char* const szTarget = pEffect->Target;
        const int nFrame = pEffect->nStartFrame;
        switch (pEffect->nType) {
        case RM_EVENT_USE_SOUND:
            report.push_back(SoundLine(*pEffect, FindWave(szTarget), ""));
            break;
        case RM_EVENT_FADE_IN:
        case RM_EVENT_FADE_OUT:
            fades.push_back(PrintToText("%s Type :\tFrame [%d] duration [%d]\r\n",
                                        pEffect->nType == RM_EVENT_FADE_IN ? "FadeIn" : "FadeOut", nFrame, pEffect->nDurationFrames));
            break;
        case RM_EVENT_SET_TROOP:
        case RM_EVENT_MOVE_TROOP: {
            const char* const szArea = pEffect->SecondName;
            const bool bTroop = pTroops && pTroops->count(szTarget);
            // An empty area name is valid and means the game position; a name that FindArea
            // doesn't know is reported as missing. This text is used only for a troop that exists,
            // otherwise the area is printed as written.
            const char* const szPlace = !*szArea ? "Game position" : FindArea(szArea) ? szArea : "Do not exist!";
            // Both formats take the same arguments in the same order, so a change to one must be
            // made to the other.
            troops.push_back(PrintToText(bTroop ? "Troop [%s] \tArea [%s] \tParam1 [%d]\tFrame [%d]\r\n"
                                                : "There is no troop [%s] in the map.\tArea [%s] \tParam1 [%d]\tFrame [%d]\r\n",
                                         szTarget, bTroop ? szPlace : szArea, pEffect->nParams[1], nFrame));
            break;
        }
        case RM_EVENT_END_OF_MOVIE:
            ends.push_back(PrintToText("EndOfMovie Type :\tFrame [%d]\r\n", nFrame));
            break;
        case RM_EVENT_FX:
            effects.push_back(PrintToText("FX Type : [%s] \tFrame [%d]\r\n", szTarget, nFrame));
            break;
        }
    }
    const auto append = [&](const char* szTitle, const std::vector<std::string>& lines) {
        report.push_back(szTitle);
        report.insert(report.end(), lines.begin(), lines.end());
    };
    append("\r\n\r\n** Check Fade In/Out signal. ** \r\n\r\n", fades);
    append("\r\n\r\n** Check End of Movie signal. ** \r\n\r\n", ends);
    if (pTroops)
        append("\r\n\r\n** Check Troop signal. ** \r\n\r\n", troops);
    append("\r\n\r\n** Check FX signal. ** \r\n\r\n", effects);
}

// Lists only the sounds that need attention: those without a wave, marked X, and those with a wave
// but a negative start frame, marked O. A sound with a wave that starts at frame 0 or later adds
// no line.
void CTwRealMovie::CheckSoundEffects(std::vector<std::string>& report) const
{
    for (const auto& [name, pEffect] : m_Effects) {
        if (pEffect->nType != RM_EVENT_USE_SOUND)
            continue;
        if (!FindWave(pEffect->Target))
            report.push_back(SoundLine(*pEffect, false, pEffect->Target.IsEmpty() ? " <-- Critical error!!. Does not have name." : ""));
        else if (pEffect->nStartFrame < 0)
            report.push_back(SoundLine(*pEffect, true, ""));
    }
}
