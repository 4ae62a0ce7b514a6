/*
 * A table says how each field of an emitter is edited: which row shows it, in what unit and
 * between which bounds. GetParticleParameters hands out only the rows. ReadParticleParameter and
 * WriteParticleParameter find the field behind a row by its group and item number, so these
 * numbers must follow the table's order. Read turns the kept number into the edited one and widens
 * the bounds to hold it; Write turns it back.
 */
#include "ParticleParams.h"
#include <algorithm>
#include <climits>
#include <cmath>

namespace {

using Data = PARTICLE_EMITTER_DATA;

/// A parameter as it is shown, and where the emitter keeps it. What is edited is the kept number times the scale.
struct Parameter
{
    FXItemRow item;
    // Read and Write choose their branch by which of these pointers are set. pUpper needs pFloat
    // beside it. With none set, as in the link rows, both functions leave data and item as they
    // are.
    int Data::*pInt = nullptr;
    float Data::*pFloat = nullptr;
    float Data::*pUpper = nullptr;   // the other end of a range
    D3DXVECTOR3 Data::*pVector = nullptr;
    // Works on pFloat alone: whole numbers and vectors ignore it. Read does not apply it to
    // ranges, so a row with pUpper has to keep 1.
    float fScale = 1;
    int nMin = 0, nMax = 1;
    // The check box shows the opposite of the field: bAttached 0 gives a checked "Apply Iterator".
    bool bInverted = false;
};

struct Group
{
    const char* szName;
    std::vector<Parameter> parameters;
};

// The emitter counts 64 to a turn: a kept 16 is shown as 16 * 5.625 = 90 degrees, and the slider's
// 3600 is kept as 640.
constexpr float DEGREES = 360 / 64.0f, PERCENT = 100;

// Must stay in the order of PARTICLE_GROUP, whose values are the indices here.
const Group GROUPS[] = {
    {"Create, Life",
     {{.item = {"Point Count", FXITEM_SLIDER, "Designates count of the point."}, .pInt = &Data::nParticleCount, .nMin = 1, .nMax = 500},
      {.item = {"Life Time", FXITEM_SLIDER, "Designates life time."}, .pInt = &Data::nLife, .nMin = 1, .nMax = 300},
      {.item = {"Creation Time ", FXITEM_SLIDER, "Designates interval of the creation."},
       .pInt = &Data::nEmissionFrames,
       .nMin = 1,
       .nMax = 300},
      {.item = {"Apply Iterator", FXITEM_CHECK, "Apply Iterator"}, .pInt = &Data::bAttached, .bInverted = true}}},
    {"Rotation",
     {{.item = {"Start Rotate", FXITEM_SLIDER, "Designates initial rotation value."},
       .pFloat = &Data::fSpinStart,
       .fScale = DEGREES,
       .nMax = 3600},
      {.item = {"End Rotate", FXITEM_SLIDER, "Designates the last rotation value."},
       .pFloat = &Data::fSpinEnd,
       .fScale = DEGREES,
       .nMax = 3600},
      {.item = {"Use Random Speed", FXITEM_CHECK, "using random rotation value."}, .pInt = &Data::bRandomSpin}}},
    {"Speed",
     {{.item = {"Direction", FXITEM_VECTOR, "Designates shooting direction."}, .pVector = &Data::vDirection},
      {.item = {"Direction Angle", FXITEM_SLIDER, "Designates shooting angle."}, .pFloat = &Data::fSpread, .nMax = 90},
      {.item = {"Speed", FXITEM_RANGE, "Designates speed."},
       .pFloat = &Data::fSpeedMin,
       .pUpper = &Data::fSpeedMax,
       .nMin = -2500,
       .nMax = 2500}}},
    {"Gravity",
     {{.item = {"Gravity", FXITEM_VECTOR, "Designates gravity direction."}, .pVector = &Data::vGravity},
      {.item = {"Gravity Power", FXITEM_SLIDER, "Designates gravity power."}, .pFloat = &Data::fGravity, .nMax = 100}}},
    {"Resistance",
     {{.item = {"Resistance Position", FXITEM_SLIDER, "Designates start position of the resistance (a percentage)"},
       .pFloat = &Data::fResistTime,
       .fScale = PERCENT,
       .nMax = 100},
      {.item = {"Resistance Rate", FXITEM_SLIDER, "Designates rate of the resistance."},
       .pFloat = &Data::fResistLength,
       .fScale = PERCENT,
       .nMax = 100}}},
    {"Color", {{.item = GetLinkRow(FXPROPERTY_COLORS)}}},
    {"Alpha", {{.item = GetLinkRow(FXPROPERTY_GRAPH)}}},
    {"Scale", {{.item = GetLinkRow(FXPROPERTY_GRAPH)}}},
    {"Blend",
     {{.item = {"Blend Operation", FXITEM_CHOICE, BLEND_OPERATIONS}, .pInt = &Data::nBlendOp, .nMax = 4},
      {.item = {"Source Blend", FXITEM_CHOICE, BLEND_FACTORS}, .pInt = &Data::nSrcBlend, .nMax = 10},
      {.item = {"Dest Blend", FXITEM_CHOICE, BLEND_FACTORS}, .pInt = &Data::nDestBlend, .nMax = 10},
      {.item = {"Use BackBuffer Offset Map", FXITEM_CHECK, "Using Backbuffer Offset Blend"}, .pInt = &Data::bScreen}}},
    {"Tex Ani",
     {{.item = {"Volume Texture Repeat Count", FXITEM_SLIDER, "Designates texture animation repeat count"},
       .pInt = &Data::nTextureRepeat,
       .nMin = 1,
       .nMax = 20}}},
};
// Catches a group too many or too few, but not two that changed places.
static_assert(std::size(GROUPS) == PARTICLE_GROUP_COUNT);

/// A file may go beyond the usual limits. Then the slider reaches on, tenfold, so that such a value can be changed a little.
void SetRange(CFXPropertyItem& item, int nMin, int nMax, int nLowest, int nHighest)
{
    // With bounds 1 to 500, a kept 700 gives 1 to 5000, and a kept -3 gives -3 to 500. nMax has to
    // be above zero, or multiplying would never reach nHighest. INT_MAX takes the place of a
    // product that would overflow.
    constexpr int nStep = 10;
    item.m_nMin = std::min(nMin, nLowest);
    item.m_nMax = nMax;
    while (item.m_nMax < nHighest)
        item.m_nMax = item.m_nMax > INT_MAX / nStep ? INT_MAX : item.m_nMax * nStep;
}

}

const std::vector<FXPageRow>& GetParticleParameters()
{
    // Built at the first call and kept, so the reference stays good. GROUPS is itself filled at
    // start-up; a static initialiser in another file could call this too early.
    static const std::vector<FXPageRow> rows = [] {
        std::vector<FXPageRow> pages;
        for (const Group& group : GROUPS) {
            FXPageRow& page = pages.emplace_back(FXPageRow{group.szName, {}});
            for (const Parameter& parameter : group.parameters)
                page.items.push_back(parameter.item);
        }
        return pages;
    }();
    return rows;
}

void ReadParticleParameter(const PARTICLE_EMITTER_DATA& data, int nGroup, int nItem, CFXPropertyItem& item)
{
    // The cast cuts towards zero, so 28.9999 would become 28; with the rounding it is 29.0009 and
    // becomes 29. copysign does the same for negative values.
    constexpr float fRounding = 0.001f;   // a percentage comes back as it was typed
    const Parameter& parameter = GROUPS[nGroup].parameters[nItem];
    if (parameter.pVector) {
        for (int i = 0; i < 3; ++i)
            item.m_Vector[i] = (data.*parameter.pVector)[i];
    } else if (parameter.pUpper) {
        item.m_nValue = int(data.*parameter.pFloat);
        item.m_nSecond = int(data.*parameter.pUpper);
        // The slider has to hold both ends, whichever of them is the greater in the file.
        SetRange(item, parameter.nMin, parameter.nMax, std::min(item.m_nValue, item.m_nSecond), std::max(item.m_nValue, item.m_nSecond));
    } else if (parameter.pInt || parameter.pFloat) {
        const float fValue = parameter.pInt ? 0 : data.*parameter.pFloat * parameter.fScale;
        item.m_nValue = parameter.pInt ? data.*parameter.pInt : int(fValue + std::copysign(fRounding, fValue));
        item.m_bValue = (item.m_nValue != 0) != parameter.bInverted;
        SetRange(item, parameter.nMin, parameter.nMax, item.m_nValue, item.m_nValue);
    }
}

void WriteParticleParameter(PARTICLE_EMITTER_DATA& data, int nGroup, int nItem, const CFXPropertyItem& item)
{
    const Parameter& parameter = GROUPS[nGroup].parameters[nItem];
    // A check box gives 0 or 1, turned round where the row is inverted: checked and inverted is
    // kept as 0.
    const int nValue = item.m_nKind == FXITEM_CHECK ? item.m_bValue != parameter.bInverted : item.m_nValue;
    if (parameter.pVector)
        data.*parameter.pVector = D3DXVECTOR3(item.m_Vector);
    if (parameter.pInt)
        data.*parameter.pInt = nValue;
    // Undoes the scale of Read: 25 percent is kept as 0.25.
    if (parameter.pFloat)
        data.*parameter.pFloat = float(nValue) / parameter.fScale;
    if (parameter.pUpper)
        data.*parameter.pUpper = float(item.m_nSecond);
}

PARTICLE_EMITTER_DATA GetNewEmitterData()
{
    // The braces set to zero whatever is not named below.
    PARTICLE_EMITTER_DATA data{};
    data.nParticleCount = 1;
    data.nLife = data.nEmissionFrames = 200;
    data.fSpeedMin = data.fSpeedMax = 5;
    data.vDirection = {0, 1, 0};
    // Shown as 100 percent.
    data.fResistTime = 1;
    data.nTextureRepeat = 1;
    data.nReserved = -1;
    // Blend fields keep the place in the list of choices, counted from 0, and so one less than the
    // Direct3D code: D3DBLEND_SRCALPHA is 5 there and 4 here.
    data.nSrcBlend = 4;    // source alpha
    data.nDestBlend = 1;   // one
    return data;
}
