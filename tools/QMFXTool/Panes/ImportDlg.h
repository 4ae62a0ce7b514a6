#pragma once
#include "toolkit.h"
#include "twbonekeytrack.h"

class CTwFXTable;

/// How an animation is fitted to the element.
enum IMPORT_FIT
{
    FIT_SCALE,   // its keys are moved, so that it lasts as long as the element
    FIT_CUT      // later keys are left out
};

/// Fills the table with the keys of one bone of an animation file that the user picks. false: it stays as it was.
bool ImportAnimationKeys(CTwFXTable& table, bool bRotation, int nElementLength, CWnd* pParent);

// Sets the table to a bone's keys; an animation without keys changes nothing. false: there were none.
bool ConvertKeys(CTwFXTable& table, const TwKeyList<TwPositionKey>& keys, int nFit, int nElementLength, int nAnimationLength);
bool ConvertKeys(CTwFXTable& table, const TwKeyList<TwRotationKey>& keys, int nFit, int nElementLength, int nAnimationLength);
