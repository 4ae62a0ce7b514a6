// How long a step takes while ragdolls of 20 capsules, all started at once, fall onto hills.
#include "../tests/nxworld.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <numeric>

struct Run
{
    std::vector<double> ms;   // of each step
    double positions = 0;     // a sum over all places at the end
};

static Run Fall(int nCount)
{
    World world;
    world.AddHills();
    std::vector<Ragdoll> ragdolls;
    for (int i = 0; i < nCount; ++i)
        ragdolls.push_back(AddRagdoll(*world.scene, {4.0f + i % 14 * 3, 6.0f, 4.0f + i / 14 * 4}));

    Run run;
    for (int i = 0; i < 300; ++i) {
        const auto start = std::chrono::steady_clock::now();
        world.scene->Simulate(1 / 60.0f);
        run.ms.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
    }
    for (const Ragdoll& ragdoll : ragdolls)
        for (const NxActor* pBone : ragdoll.bones)
            run.positions += pBone->GetPosition().x + pBone->GetPosition().y * 3 + pBone->GetPosition().z * 7;
    return run;
}

int main()
{
    for (int nCount : {20, 60, 120}) {
        Run best = Fall(nCount);
        for (int i = 0; i < 4; ++i) {
            // All runs do the same work, so the shortest time of a step is its own; the rest is the machine's.
            const Run run = Fall(nCount);
            std::transform(run.ms.begin(), run.ms.end(), best.ms.begin(), best.ms.begin(),
                           [](double a, double b) { return std::min(a, b); });
            if (run.positions != best.positions) {
                std::printf("two runs of %d ragdolls differ\n", nCount);
                return 1;
            }
        }
        std::printf("ragdolls_%d_average %.2f ms\n", nCount, std::accumulate(best.ms.begin(), best.ms.end(), 0.0) / best.ms.size());
        std::printf("ragdolls_%d_worst %.2f ms\n", nCount, *std::max_element(best.ms.begin(), best.ms.end()));
    }
}
