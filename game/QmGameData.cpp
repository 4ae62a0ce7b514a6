#include "QmGameData.h"

#include "ASData.h"

#include <algorithm>

CQmGameData g_QMGameData;

const ASSignal* CQmGameData::GetParamList(int nValue)
{
    static ASSignal signal;
    const int params[] = {nValue, -1, 6, 1, 5, -10, -1, 0, 0, 0, 6, 0};
    signal.m_NumParam = int(std::size(params));
    std::copy(std::begin(params), std::end(params), signal.m_Param);
    return &signal;
}
