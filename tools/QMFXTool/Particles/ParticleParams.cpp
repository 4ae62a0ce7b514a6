#include "ParticleParams.h"
#include <algorithm>
#include <climits>
#include <cmath>

namespace {

using Data = PARTICLE_EMITTER_DATA;

/// Where a number is kept. What is edited is the kept value times the scale.
struct Field
{
    int nGroup, nItem;
    int Data::*pInt;
    float Data::*pFloat;
    float fScale;
    int nMin, nMax;
};
constexpr float DEGREES = 360 / 64.0f, PERCENT = 100;
const Field FIELDS[] = {
    {PARTICLE_LIFE, 0, &Data::nParticleCount, nullptr, 1, 1, 500},
    {PARTICLE_LIFE, 1, &Data::nLife, nullptr, 1, 1, 300},
    {PARTICLE_LIFE, 2, &Data::nEmissionFrames, nullptr, 1, 1, 300},
    {PARTICLE_ROTATION, 0, nullptr, &Data::fSpinStart, DEGREES, 0, 3600},
    {PARTICLE_ROTATION, 1, nullptr, &Data::fSpinEnd, DEGREES, 0, 3600},
    {PARTICLE_ROTATION, 2, &Data::bRandomSpin, nullptr, 1, 0, 1},
    {PARTICLE_SPEED, 1, nullptr, &Data::fSpread, 1, 0, 90},
    {PARTICLE_GRAVITY, 1, nullptr, &Data::fGravity, 1, 0, 100},
    {PARTICLE_RESISTANCE, 0, nullptr, &Data::fResistTime, PERCENT, 0, 100},
    {PARTICLE_RESISTANCE, 1, nullptr, &Data::fResistLength, PERCENT, 0, 100},
    {PARTICLE_BLEND, 0, &Data::nBlendOp, nullptr, 1, 0, 4},
    {PARTICLE_BLEND, 1, &Data::nSrcBlend, nullptr, 1, 0, 10},
    {PARTICLE_BLEND, 2, &Data::nDestBlend, nullptr, 1, 0, 10},
    {PARTICLE_BLEND, 3, &Data::bScreen, nullptr, 1, 0, 1},
    {PARTICLE_TEXTURE_ANIMATION, 0, &Data::nTextureRepeat, nullptr, 1, 1, 20},
};

constexpr int SPEED_ITEM = 2;      // in the speed group; a range
constexpr int ITERATOR_ITEM = 3;   // in the life group; stored inverted

D3DXVECTOR3 Data::*GetVector(int nGroup, int nItem)
{
    return nItem != 0 ? nullptr : nGroup == PARTICLE_SPEED ? &Data::vDirection : nGroup == PARTICLE_GRAVITY ? &Data::vGravity : nullptr;
}

const Field* FindField(int nGroup, int nItem)
{
    const auto pFound =
        std::find_if(std::begin(FIELDS), std::end(FIELDS), [=](const Field& f) { return f.nGroup == nGroup && f.nItem == nItem; });
    return pFound == std::end(FIELDS) ? nullptr : pFound;
}

/// A file may go beyond the usual limits. Then the slider reaches on, tenfold, so that such a value can be changed a little.
void SetRange(CFXPropertyItem& item, int nMin, int nMax, int nLowest, int nHighest)
{
    constexpr int nStep = 10;
    item.m_nMin = std::min(nMin, nLowest);
    item.m_nMax = nMax;
    while (item.m_nMax < nHighest)
        item.m_nMax = item.m_nMax > INT_MAX / nStep ? INT_MAX : item.m_nMax * nStep;
}

}

const std::vector<FXPageRow>& GetParticleParameters()
{
    static const std::vector<FXPageRow> rows = {
        {"Create, Life",
         {{"Point Count", FXITEM_SLIDER, "Designates count of the point."},
          {"Life Time", FXITEM_SLIDER, "Designates life time."},
          {"Creation Time ", FXITEM_SLIDER, "Designates interval of the creation."},
          {"Apply Iterator", FXITEM_CHECK, "Apply Iterator"}}},
        {"Rotation",
         {{"Start Rotate", FXITEM_SLIDER, "Designates initial rotation value."},
          {"End Rotate", FXITEM_SLIDER, "Designates the last rotation value."},
          {"Use Random Speed", FXITEM_CHECK, "using random rotation value."}}},
        {"Speed",
         {{"Direction", FXITEM_VECTOR, "Designates shooting direction."},
          {"Direction Angle", FXITEM_SLIDER, "Designates shooting angle."},
          {"Speed", FXITEM_RANGE, "Designates speed."}}},
        {"Gravity",
         {{"Gravity", FXITEM_VECTOR, "Designates gravity direction."}, {"Gravity Power", FXITEM_SLIDER, "Designates gravity power."}}},
        {"Resistance",
         {{"Resistance Position", FXITEM_SLIDER, "Designates start position of the resistance (a percentage)"},
          {"Resistance Rate", FXITEM_SLIDER, "Designates rate of the resistance."}}},
        {"Color",
         {{"Control Color Table", FXITEM_LINK, "You can further control at 'Table Color'. Click on a specific view to give focus."}}},
        {"Alpha",
         {{"Control Table Graph", FXITEM_LINK, "You can further control at 'Table Graph'. Click on a specific view to give focus."}}},
        {"Scale",
         {{"Control Table Graph", FXITEM_LINK, "You can further control at 'Table Graph'. Click on a specific view to give focus."}}},
        {"Blend",
         {{"Blend Operation", FXITEM_CHOICE, BLEND_OPERATIONS},
          {"Source Blend", FXITEM_CHOICE, BLEND_FACTORS},
          {"Dest Blend", FXITEM_CHOICE, BLEND_FACTORS},
          {"Use BackBuffer Offset Map", FXITEM_CHECK, "Using Backbuffer Offset Blend"}}},
        {"Tex Ani", {{"Volume Texture Repeat Count", FXITEM_SLIDER, "Designates texture animation repeat count"}}},
    };
    return rows;
}

void ReadParticleParameter(const PARTICLE_EMITTER_DATA& data, int nGroup, int nItem, CFXPropertyItem& item)
{
    constexpr float fRounding = 0.001f;   // a percentage comes back as it was typed
    if (const auto pVector = GetVector(nGroup, nItem)) {
        for (int i = 0; i < 3; ++i)
            item.m_Vector[i] = (data.*pVector)[i];
    } else if (const Field* pField = FindField(nGroup, nItem)) {
        const float fValue = pField->pInt ? 0 : data.*pField->pFloat * pField->fScale;
        item.m_nValue = pField->pInt ? data.*pField->pInt : int(fValue + std::copysign(fRounding, fValue));
        item.m_bValue = item.m_nValue != 0;
        SetRange(item, pField->nMin, pField->nMax, item.m_nValue, item.m_nValue);
    } else if (nGroup == PARTICLE_SPEED && nItem == SPEED_ITEM) {
        item.m_nValue = int(data.fSpeedMin);
        item.m_nSecond = int(data.fSpeedMax);
        SetRange(item, -2500, 2500, std::min(item.m_nValue, item.m_nSecond), std::max(item.m_nValue, item.m_nSecond));
    } else if (nGroup == PARTICLE_LIFE && nItem == ITERATOR_ITEM) {
        item.m_bValue = data.bAttached == 0;
    }
}

void WriteParticleParameter(PARTICLE_EMITTER_DATA& data, int nGroup, int nItem, const CFXPropertyItem& item)
{
    if (const auto pVector = GetVector(nGroup, nItem)) {
        data.*pVector = D3DXVECTOR3(item.m_Vector);
    } else if (const Field* pField = FindField(nGroup, nItem)) {
        const int nValue = item.m_nKind == FXITEM_CHECK ? item.m_bValue : item.m_nValue;
        if (pField->pInt)
            data.*pField->pInt = nValue;
        else
            data.*pField->pFloat = float(nValue) / pField->fScale;
    } else if (nGroup == PARTICLE_SPEED && nItem == SPEED_ITEM) {
        data.fSpeedMin = float(item.m_nValue);
        data.fSpeedMax = float(item.m_nSecond);
    } else if (nGroup == PARTICLE_LIFE && nItem == ITERATOR_ITEM) {
        data.bAttached = !item.m_bValue;
    }
}

PARTICLE_EMITTER_DATA GetNewEmitterData()
{
    PARTICLE_EMITTER_DATA data{};
    data.nParticleCount = 1;
    data.nLife = data.nEmissionFrames = 200;
    data.fSpeedMin = data.fSpeedMax = 5;
    data.vDirection = {0, 1, 0};
    data.fResistTime = 1;
    data.nTextureRepeat = 1;
    data.nReserved = -1;
    data.nSrcBlend = 4;    // source alpha
    data.nDestBlend = 1;   // one
    return data;
}
