#include "context.h"
#include "winsystem.h"
#include <X11/Xlib.h>
#include <algorithm>
#include <cstdlib>
#include <malloc.h>
#include <string>
#include <thread>
#include <utility>
#include <vector>

namespace d3d9 {

D3DCounters g_Counters;

namespace {

struct Context
{
    EGLDisplay display = EGL_NO_DISPLAY;
    EGLContext context = EGL_NO_CONTEXT;
    EGLSurface surface = EGL_NO_SURFACE;
    std::thread::id thread;
    bool software = false;
    bool alive = false;
};
Context g_Context;
D3DWindowHost* g_pHost = nullptr;

void Report(const std::string& text) { OutputDebugStringA((text + "\n").c_str()); }

void GLAPIENTRY OnDebugMessage(GLenum, GLenum nType, GLuint, GLenum, GLsizei, const GLchar* szText, const void*)
{
    if (nType != GL_DEBUG_TYPE_ERROR && nType != GL_DEBUG_TYPE_UNDEFINED_BEHAVIOR)
        return;
    ++g_Counters.errors;
    Report(std::string("OpenGL: ") + szText);
}

EGLDisplay OpenDisplay()
{
    if (!epoxy_has_egl_extension(EGL_NO_DISPLAY, "EGL_EXT_platform_base"))
        return EGL_NO_DISPLAY;
    void* pNative = g_pHost ? g_pHost->NativeDisplay() : nullptr;
    const EGLenum nPlatform = pNative ? EGL_PLATFORM_X11_KHR : EGL_PLATFORM_SURFACELESS_MESA;
    EGLDisplay pDisplay = eglGetPlatformDisplayEXT(nPlatform, pNative ? pNative : EGL_DEFAULT_DISPLAY, nullptr);
    return eglInitialize(pDisplay, nullptr, nullptr) ? pDisplay : EGL_NO_DISPLAY;
}

/// What never changes afterwards: rows from top to bottom, depth 0 to 1, clockwise front faces.
void SetFixedStates()
{
    glClipControl(GL_UPPER_LEFT, GL_ZERO_TO_ONE);
    glFrontFace(GL_CW);
    glPointParameteri(GL_POINT_SPRITE_COORD_ORIGIN, GL_LOWER_LEFT);
    glEnable(GL_PRIMITIVE_RESTART_FIXED_INDEX);
    glEnable(GL_PROGRAM_POINT_SIZE);
    glEnable(GL_TEXTURE_CUBE_MAP_SEAMLESS);
    glDisable(GL_DITHER);
    glDisable(GL_MULTISAMPLE);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    for (GLuint nInput = 0; nInput < 16; ++nInput)
        glVertexAttrib4f(nInput, 0, 0, 0, 0);
}

/// Some drivers have all that is used of OpenGL 4.5 as extensions, but call themselves 4.3.
bool HasFeatures()
{
    static const char* const extensions[] = {
        "GL_ARB_direct_state_access", "GL_ARB_clip_control", "GL_ARB_get_texture_sub_image",       "GL_ARB_buffer_storage",
        "GL_ARB_clear_texture",       "GL_ARB_multi_bind",   "GL_ARB_texture_mirror_clamp_to_edge"};
    return epoxy_gl_version() >= 45 || std::all_of(std::begin(extensions), std::end(extensions), epoxy_has_gl_extension);
}

/// The software renderer takes and frees many megabytes in every frame. Returning them to the system each time costs half of it.
void KeepFreedMemory()
{
    constexpr int nMegabyte = 1 << 20;
    mallopt(M_MMAP_THRESHOLD, 32 * nMegabyte);
    mallopt(M_TRIM_THRESHOLD, 512 * nMegabyte);
    mallopt(M_TOP_PAD, 16 * nMegabyte);
}

/// The software renderer takes these from the environment: mip maps that blend in half of their range, and a shorter way to find
/// the level. A picture costs a tenth less and looks the same.
void SetRendererShortcuts() { setenv("GALLIVM_PERF", "brilinear,rho_approx", 0); }

}

bool OpenContext()
{
    if (g_Context.alive)
        return true;
    SetRendererShortcuts();
    Context& c = g_Context;
    c.display = OpenDisplay();
    if (c.display == EGL_NO_DISPLAY || !eglBindAPI(EGL_OPENGL_API)) {
        Report("No OpenGL display");
        return false;
    }
    const bool bDebug = IsUnattended();
    // Indices of a damaged file may lead past a buffer's end. Not every driver offers to check them.
    for (const auto [nMinor, nRobust] : {std::pair<EGLint, EGLint>{5, EGL_TRUE}, {5, EGL_FALSE}, {3, EGL_TRUE}, {3, EGL_FALSE}}) {
        const EGLint attributes[] = {EGL_CONTEXT_MAJOR_VERSION,
                                     4,
                                     EGL_CONTEXT_MINOR_VERSION,
                                     nMinor,
                                     EGL_CONTEXT_OPENGL_PROFILE_MASK,
                                     EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT,
                                     EGL_CONTEXT_OPENGL_DEBUG,
                                     bDebug,
                                     nRobust ? EGL_CONTEXT_OPENGL_ROBUST_ACCESS : EGL_NONE,
                                     EGL_TRUE,
                                     EGL_NONE};
        if (c.context == EGL_NO_CONTEXT)
            c.context = eglCreateContext(c.display, EGL_NO_CONFIG_KHR, EGL_NO_CONTEXT, attributes);
    }
    if (c.context == EGL_NO_CONTEXT || !eglMakeCurrent(c.display, EGL_NO_SURFACE, EGL_NO_SURFACE, c.context) || !HasFeatures()) {
        Report("Neither OpenGL 4.5 nor 4.3 with the extensions needed is available");
        return false;
    }
    c.thread = std::this_thread::get_id();
    c.alive = true;
    std::atexit([] { g_Context.alive = false; });
    const std::string renderer = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
    c.software = renderer.find("llvmpipe") != std::string::npos || renderer.find("softpipe") != std::string::npos;
    if (c.software)
        KeepFreedMemory();
    if (bDebug) {
        glEnable(GL_DEBUG_OUTPUT);
        glEnable(GL_DEBUG_OUTPUT_SYNCHRONOUS);
        glDebugMessageCallback(OnDebugMessage, nullptr);
    }
    SetFixedStates();
    return true;
}

bool HasContext() { return g_Context.alive; }

bool IsSoftwareRenderer() { return g_Context.software; }

void CheckThread()
{
#ifndef NDEBUG
    static bool bReported = false;
    if (bReported || std::this_thread::get_id() == g_Context.thread)
        return;
    bReported = true;
    Report("Graphics call from a thread that does not own the windows");
#endif
}

uint32_t NextSerial()
{
    static uint32_t nLast = 0;
    return ++nLast;
}

D3DWindowHost* GetWindowHost() { return g_pHost; }

EGLSurface CreateWindowSurface(unsigned long xWindow)
{
    Display* pDisplay = static_cast<Display*>(g_pHost->NativeDisplay());
    XWindowAttributes window;
    if (!pDisplay || !XGetWindowAttributes(pDisplay, xWindow, &window))
        return EGL_NO_SURFACE;
    const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_WINDOW_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT, EGL_SAMPLES, 0, EGL_NONE};
    EGLint nCount = 0;
    eglChooseConfig(g_Context.display, wanted, nullptr, 0, &nCount);
    std::vector<EGLConfig> configs(nCount);
    eglChooseConfig(g_Context.display, wanted, configs.data(), nCount, &nCount);
    for (EGLConfig pConfig : configs) {
        EGLint nVisual = 0, nSamples = 0;
        eglGetConfigAttrib(g_Context.display, pConfig, EGL_NATIVE_VISUAL_ID, &nVisual);
        eglGetConfigAttrib(g_Context.display, pConfig, EGL_SAMPLES, &nSamples);
        if (VisualID(nVisual) == XVisualIDFromVisual(window.visual) && nSamples == 0)
            return eglCreatePlatformWindowSurfaceEXT(g_Context.display, pConfig, &xWindow, nullptr);
    }
    return EGL_NO_SURFACE;
}

void SelectSurface(EGLSurface pSurface)
{
    if (g_Context.surface == pSurface)
        return;
    g_Context.surface = pSurface;
    eglMakeCurrent(g_Context.display, pSurface, pSurface, g_Context.context);
    if (pSurface != EGL_NO_SURFACE)
        eglSwapInterval(g_Context.display, 0);
}

void SwapSurface(EGLSurface pSurface) { eglSwapBuffers(g_Context.display, pSurface); }

int GetSurfaceWidth(EGLSurface pSurface)
{
    EGLint nWidth = 0;
    eglQuerySurface(g_Context.display, pSurface, EGL_WIDTH, &nWidth);
    return nWidth;
}

int GetSurfaceHeight(EGLSurface pSurface)
{
    EGLint nHeight = 0;
    eglQuerySurface(g_Context.display, pSurface, EGL_HEIGHT, &nHeight);
    return nHeight;
}

void DestroySurface(EGLSurface pSurface)
{
    if (pSurface == EGL_NO_SURFACE)
        return;
    if (g_Context.surface == pSurface)
        SelectSurface(EGL_NO_SURFACE);
    eglDestroySurface(g_Context.display, pSurface);
}

}

D3DWindowHost* D3DSetWindowHost(D3DWindowHost* pHost) { return std::exchange(d3d9::g_pHost, pHost); }
bool D3DIsAvailable() { return d3d9::OpenContext(); }
bool D3DIsSoftware() { return d3d9::IsSoftwareRenderer(); }

const D3DCounters& D3DGetCounters() { return d3d9::g_Counters; }
