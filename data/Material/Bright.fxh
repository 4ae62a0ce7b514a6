// One picture in, with a threshold of brightness.
#include "Screen.fxh"

float HighlightThreshold = 0.9;

texture SceneMap;
SCREEN_SAMPLER(SceneSampler, SceneMap)

// How far the brightest channel lies above the threshold, 0 to 1.
float Highlight(float3 colour)
{
    float brightest = max(colour.r, max(colour.g, colour.b));
    return saturate((brightest - HighlightThreshold) / max(1 - HighlightThreshold, 0.001));
}
