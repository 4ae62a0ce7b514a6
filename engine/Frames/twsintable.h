#pragma once

// Sine and cosine by steps of 1/1024 turn, for steps 0 to 1023.
extern const float* const g_pSinTable;
extern const float* const g_pCosTable;
