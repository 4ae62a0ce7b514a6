// Times 4000 models a frame through the layer, and the same OpenGL calls made again without it.
#include <epoxy/gl.h>
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <functional>
#include <new>
#include "drawscene.h"

namespace {

size_t g_nAllocations = 0;
constexpr int MODEL_COUNT = 4000;
constexpr int FRAMES = 30;

}

void* operator new(size_t nSize)
{
    ++g_nAllocations;
    return malloc(nSize ? nSize : 1);
}
void operator delete(void* pMemory) noexcept { free(pMemory); }
void operator delete(void* pMemory, size_t) noexcept { free(pMemory); }

namespace {

std::vector<std::function<void()>> g_Calls;

/// Stands in for an OpenGL function while a frame is recorded: makes the call and notes it.
template <auto pFunction>
struct Recorder;

template <class... Args, void (**pFunction)(Args...)>
struct Recorder<pFunction>
{
    static inline void (*original)(Args...) = nullptr;
    static void Call(Args... args)
    {
        original(args...);
        g_Calls.push_back([=] { original(args...); });
    }
    static void Start(void (*pfnCall)(Args...) = Call)
    {
        original = *pFunction;
        *pFunction = pfnCall;
    }
    static void Stop() { *pFunction = original; }
};

using Registers = Recorder<&epoxy_glProgramUniform4fv>;
using Streams = Recorder<&epoxy_glBindVertexBuffers>;

// These two are handed memory, which must still be there when the call is made again.
void RecordRegisters(GLuint nProgram, GLint nLocation, GLsizei nCount, const GLfloat* pValues)
{
    Registers::original(nProgram, nLocation, nCount, pValues);
    g_Calls.push_back(
        [=, copy = std::vector<GLfloat>(pValues, pValues + nCount * 4)] { Registers::original(nProgram, nLocation, nCount, copy.data()); });
}

void RecordStreams(GLuint nFirst, GLsizei nCount, const GLuint* pNames, const GLintptr* pOffsets, const GLsizei* pStrides)
{
    Streams::original(nFirst, nCount, pNames, pOffsets, pStrides);
    g_Calls.push_back(
        [=, n = std::vector<GLuint>(pNames, pNames + nCount), o = std::vector<GLintptr>(pOffsets, pOffsets + nCount),
         s = std::vector<GLsizei>(pStrides, pStrides + nCount)] { Streams::original(nFirst, nCount, n.data(), o.data(), s.data()); });
}

template <class... Recorders>
void RecordFrame(DrawScene& scene)
{
    Registers::Start(RecordRegisters);
    Streams::Start(RecordStreams);
    (Recorders::Start(), ...);
    scene.DrawFrame();
    (Recorders::Stop(), ...);
    Streams::Stop();
    Registers::Stop();
}

template <class Draw>
double MeasureFrame(Draw draw)
{
    const auto start = std::chrono::steady_clock::now();
    draw();
    glFinish();
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

}

int main()
{
    DrawScene scene(MODEL_COUNT, 1280, 720);
    if (!scene.IsReady()) {
        fprintf(stderr, "no device or no effect\n");
        return 1;
    }
    scene.DrawFrame();
    scene.DrawFrame();
    const D3DCounters before = D3DGetCounters();
    const size_t nAllocations = g_nAllocations;
    scene.DrawFrame();
    const size_t nAllocationsPerFrame = g_nAllocations - nAllocations;
    const D3DCounters after = D3DGetCounters();

    RecordFrame<Recorder<&epoxy_glClear>, Recorder<&epoxy_glBindTextureUnit>, Recorder<&epoxy_glBindSampler>,
                Recorder<&epoxy_glVertexArrayElementBuffer>, Recorder<&epoxy_glDrawElementsBaseVertex>>(scene);
    // The best frame of each, in turn: other work on the machine then slows both or neither.
    double fLayer = 1e9, fBare = 1e9;
    for (int nFrame = 0; nFrame < FRAMES; ++nFrame) {
        fLayer = std::min(fLayer, MeasureFrame([&] { scene.DrawFrame(); }));
        fBare = std::min(fBare, MeasureFrame([] {
                             for (const auto& call : g_Calls)
                                 call();
                         }));
    }

    printf("layer_frame %.2f ms (%d models)\nbare_frame %.2f ms\nlayer_over_bare %.2f times\nallocations_per_frame %zu blocks\n", fLayer,
           MODEL_COUNT, fBare, fLayer / fBare, nAllocationsPerFrame);
    const struct
    {
        const char* name;
        uint64_t count;
    } counters[] = {
        {"draws", after.draws - before.draws},
        {"program_changes", after.programChanges - before.programChanges},
        {"vertex_array_changes", after.vertexArrayChanges - before.vertexArrayChanges},
        {"texture_changes", after.textureChanges - before.textureChanges},
        {"framebuffer_changes", after.framebufferChanges - before.framebufferChanges},
        {"register_bytes", after.registerBytes - before.registerBytes},
        {"buffer_bytes", after.bufferBytes - before.bufferBytes},
        {"links", after.links - before.links},
        {"errors", after.errors},
    };
    for (const auto& counter : counters)
        printf("%s %llu a frame\n", counter.name, static_cast<unsigned long long>(counter.count));
}
