// Models without a material: their colour alone, lit from the camera.
#include "Model.fxh"

float4 ColourPixel(MODEL i) : COLOR
{
    float facing = abs(normalize(i.normal).z);
    return float4(MaterialAmbient.rgb * MaterialDiffuse.rgb * (0.35 + 0.65 * facing), MaterialAmbient.w);
}

MODEL_TECHNIQUES(ColourPixel)
