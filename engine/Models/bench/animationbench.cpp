// Time of one bone in 1000 models of 30 bones that each blend two animations.
#include <chrono>
#include <cstdio>
#include <random>

#include "../tests/modelhelpers.h"

int main()
{
    constexpr int MODELS = 1000, BONES = 30, ROUNDS = 200;
    const std::vector<int> lengths = {40, 60, 30, 80, 50, 44, 36, 70};
    const std::unique_ptr<CTwAni> ani = MakeChain(BONES, lengths);
    // The fixed seed gives the same animations and frames on each run, so that results can be
    // compared.
    std::mt19937 random(1);
    struct Model
    {
        int nAni[2];
        float fFrame[2];
    };
    std::vector<Model> models(MODELS);
    for (Model& model : models)
        for (int i = 0; i < 2; i++) {
            model.nAni[i] = int(random() % lengths.size());
            // Stays below the last frame: for length 40 the largest value is 0.999 * 39, about
            // 38.96.
            model.fFrame[i] = float(random() % 1000) / 1000 * float(lengths[model.nAni[i]] - 1);
        }
    std::vector<D3DXMATRIX> palettes(MODELS * BONES);

    double best = 1e9, sum = 0;
    for (int round = 0; round < ROUNDS; round++) {
        const auto start = std::chrono::steady_clock::now();
        for (int i = 0; i < MODELS; i++) {
            ani->SetCurrentAni(models[i].nAni[0], models[i].fFrame[0]);
            // The blend has to be added anew for each model and round, because UpdateBones uses it
            // up.
            ani->AddBlendAni(models[i].nAni[1], models[i].fFrame[1], 0.3f, 0);
            ani->UpdateBones(&palettes[i * BONES]);
        }
        const std::chrono::duration<double, std::nano> time = std::chrono::steady_clock::now() - start;
        // The fastest round is the one least disturbed by other work on the machine.
        best = std::min(best, time.count() / (MODELS * BONES));
        // Printing a sum of results keeps the compiler from dropping the calculation.
        sum += palettes[round % palettes.size()].m[0][0];
    }
    std::printf("animation_per_bone %.1f ns (check %.3f)\n", best, sum);
}
