#include "twsintable.h"
#include <array>

namespace {

constexpr int STEPS = 1024;

/// The sine's series: the library's own function is not computed by every compiler.
constexpr double ComputeSine(double x)
{
    double fTerm = x, fSum = x;
    for (int n = 2; n < 40; n += 2) {
        fTerm *= -x * x / (n * (n + 1));
        fSum += fTerm;
    }
    return fSum;
}

// One quarter turn more than a whole one, so that the cosine reads the same table. Built by the compiler: static objects use it.
constexpr std::array<float, STEPS + STEPS / 4> MakeTable()
{
    std::array<float, STEPS + STEPS / 4> table{};
    for (int i = 0; i < int(table.size()); ++i)
        table[i] = float(ComputeSine(float(i * 3.1415927f * 2 / STEPS)));
    table[STEPS / 2] = 0;
    return table;
}

constinit const std::array<float, STEPS + STEPS / 4> TABLE = MakeTable();

}

constinit const float* const g_pSinTable = TABLE.data();
constinit const float* const g_pCosTable = TABLE.data() + STEPS / 4;
