// How long a step takes while ragdolls of 20 capsules, all started at once, fall onto hills.
#include "../tests/nxworld.h"

#include <algorithm>
#include <chrono>
#include <cstdio>

/// Gives a sum over all end positions: two runs must agree.
static double Measure(int count)
{
    World world;
    world.AddHills();
    std::vector<Ragdoll> ragdolls;
    for (int i = 0; i < count; ++i)
        ragdolls.push_back(AddRagdoll(*world.scene, {4.0f + i % 14 * 3, 6.0f, 4.0f + i / 14 * 4}));

    double total = 0, worst = 0;
    constexpr int steps = 300;
    for (int i = 0; i < steps; ++i) {
        const auto start = std::chrono::steady_clock::now();
        world.scene->Simulate(1 / 60.0f);
        const double ms = std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
        total += ms;
        worst = std::max(worst, ms);
    }
    std::printf("ragdolls_%d_average %.2f ms\nragdolls_%d_worst %.2f ms\n", count, total / steps, count, worst);

    double sum = 0;
    for (const Ragdoll& ragdoll : ragdolls)
        for (const NxActor* bone : ragdoll.bones)
            sum += bone->GetPosition().x + bone->GetPosition().y * 3 + bone->GetPosition().z * 7;
    return sum;
}

int main()
{
    bool same = true;
    for (int count : {20, 60, 120}) {
        const double first = Measure(count);
        same = same && first == Measure(count);
    }
    std::printf("%s\n", same ? "two runs agree" : "TWO RUNS DIFFER");
    return same ? 0 : 1;
}
