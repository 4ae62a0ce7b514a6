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
constexpr int modelCount = 4000;
constexpr int frames = 30;

}

void* operator new(size_t size)
{
    g_nAllocations++;
    return malloc(size ? size : 1);
}
void operator delete(void* memory) noexcept { free(memory); }
void operator delete(void* memory, size_t) noexcept { free(memory); }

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
    static void Start(void (*call)(Args...) = Call)
    {
        original = *pFunction;
        *pFunction = call;
    }
    static void Stop() { *pFunction = original; }
};

using Registers = Recorder<&epoxy_glProgramUniform4fv>;
using Streams = Recorder<&epoxy_glBindVertexBuffers>;

// These two are handed memory, which must still be there when the call is made again.
void RecordRegisters(GLuint program, GLint location, GLsizei count, const GLfloat* values)
{
    Registers::original(program, location, count, values);
    g_Calls.push_back(
        [=, copy = std::vector<GLfloat>(values, values + count * 4)] { Registers::original(program, location, count, copy.data()); });
}

void RecordStreams(GLuint first, GLsizei count, const GLuint* names, const GLintptr* offsets, const GLsizei* strides)
{
    Streams::original(first, count, names, offsets, strides);
    g_Calls.push_back(
        [=, n = std::vector<GLuint>(names, names + count), o = std::vector<GLintptr>(offsets, offsets + count),
         s = std::vector<GLsizei>(strides, strides + count)] { Streams::original(first, count, n.data(), o.data(), s.data()); });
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
    DrawScene scene(modelCount, 1280, 720);
    if (!scene.IsReady()) {
        fprintf(stderr, "no device or no effect\n");
        return 1;
    }
    scene.DrawFrame();
    scene.DrawFrame();
    const D3DCounters before = D3DGetCounters();
    const size_t allocations = g_nAllocations;
    scene.DrawFrame();
    const size_t allocationsPerFrame = g_nAllocations - allocations;
    const D3DCounters after = D3DGetCounters();

    RecordFrame<Recorder<&epoxy_glClear>, Recorder<&epoxy_glBindTextureUnit>, Recorder<&epoxy_glBindSampler>,
                Recorder<&epoxy_glVertexArrayElementBuffer>, Recorder<&epoxy_glDrawElementsBaseVertex>>(scene);
    // The best frame of each, in turn: other work on the machine then slows both or neither.
    double layer = 1e9, bare = 1e9;
    for (int frame = 0; frame < frames; frame++) {
        layer = std::min(layer, MeasureFrame([&] { scene.DrawFrame(); }));
        bare = std::min(bare, MeasureFrame([] {
                            for (const auto& call : g_Calls)
                                call();
                        }));
    }

    printf("layer_frame %.2f ms (%d models)\nbare_frame %.2f ms\nlayer_over_bare %.2f times\nallocations_per_frame %zu blocks\n", layer,
           modelCount, bare, layer / bare, allocationsPerFrame);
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
