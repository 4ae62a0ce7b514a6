#include "Mix.fxh"

SCREEN_TECHNIQUE(MixPixel)
