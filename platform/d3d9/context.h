#pragma once

#include <epoxy/egl.h>
#include <epoxy/gl.h>
#include "d3d9.h"
#include "d3d9window.h"

namespace d3d9 {

/// Makes the one OpenGL context of the process unless it exists; it is never destroyed.
bool OpenContext();

/// False before the first device and after `main`: OpenGL names are then just forgotten.
bool HasContext();

bool IsSoftwareRenderer();

/// Tells the developer once when a call comes from another thread than the context's.
void CheckThread();

/// A number that no other OpenGL object of the process had or will have: names are used again, these are not.
uint32_t NextSerial();

D3DWindowHost* GetWindowHost();

/// EGL_NO_SURFACE when the window cannot be drawn to.
EGLSurface CreateWindowSurface(unsigned long xWindow);
void SelectSurface(EGLSurface pSurface);
void SwapSurface(EGLSurface pSurface);
int GetSurfaceWidth(EGLSurface pSurface);   // in pixels
int GetSurfaceHeight(EGLSurface pSurface);
void DestroySurface(EGLSurface pSurface);

extern D3DCounters g_Counters;

}
