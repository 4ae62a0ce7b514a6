/*
 * Measures what a repeated frame costs: memory allocations, OpenGL state calls and the changes
 * counted by the device. Replaced operators new and delete count allocations, and StateCounter
 * objects put themselves in front of chosen OpenGL functions while they live.
 */
#include <epoxy/gl.h>
#include <gtest/gtest.h>
#include <cstdlib>
#include <new>
#include "../bench/drawscene.h"

namespace {

thread_local size_t g_nAllocations = 0;   // a driver may compile shaders in threads of its own
int g_nStateCalls = 0;

/// Counts the calls of an OpenGL function that sets a state.
template <auto pFunction>
struct StateCounter;

// Matches the address of a function pointer variable, which is how epoxy exposes OpenGL functions.
// The argument types are deduced from it.
template <class... Args, void (**pFunction)(Args...)>
struct StateCounter<pFunction>
{
    // Static, because a lambda that is to become a plain function pointer cannot capture anything.
    static inline void (*original)(Args...) = nullptr;
    StateCounter()
    {
        original = *pFunction;
        *pFunction = [](Args... args) {
            ++g_nStateCalls;
            original(args...);
        };
    }
    ~StateCounter() { *pFunction = original; }
};

}

void* operator new(size_t nSize)
{
    ++g_nAllocations;
    // malloc may return null for zero bytes, which operator new must not do.
    return malloc(nSize ? nSize : 1);
}
void* operator new(size_t nSize, const std::nothrow_t&) noexcept { return operator new(nSize); }   // a sanitizer's own would not match
void operator delete(void* pMemory) noexcept { free(pMemory); }
void operator delete(void* pMemory, size_t) noexcept { free(pMemory); }

TEST(DrawCost, AKnownFrameOnlySendsWhatDiffers)
{
    DrawScene scene(50, 64, 64);
    ASSERT_TRUE(scene.IsReady());
    // Two frames fill the caches first; the third is measured.
    scene.DrawFrame();
    scene.DrawFrame();
    const D3DCounters before = D3DGetCounters();
    const StateCounter<&epoxy_glEnable> enable;
    const StateCounter<&epoxy_glDisable> disable;
    const StateCounter<&epoxy_glBindSampler> sampler;
    const StateCounter<&epoxy_glDepthMask> depthMask;
    const StateCounter<&epoxy_glColorMask> colorMask;
    const StateCounter<&epoxy_glDepthFunc> depthFunc;
    const StateCounter<&epoxy_glViewport> viewport;
    // Read after the counters are in place, so that setting them up does not count.
    const size_t nAllocations = g_nAllocations;
    scene.DrawFrame();
    EXPECT_EQ(g_nAllocations - nAllocations, 0u);
    EXPECT_EQ(g_nStateCalls, 0);
    const D3DCounters after = D3DGetCounters();
    EXPECT_EQ(after.draws - before.draws, 50u);
    EXPECT_LE(after.programChanges - before.programChanges, 1u);
    EXPECT_LE(after.vertexArrayChanges - before.vertexArrayChanges, 1u);
    EXPECT_EQ(after.links, before.links);
    EXPECT_EQ(after.errors, 0u);
}
