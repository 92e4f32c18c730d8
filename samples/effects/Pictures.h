#pragma once

#include "outside/mathgfx/Image.h"

constexpr int FlameFrames = 16, SmokePuffs = 4;

// The pictures of the sample effects. Flames and sparks are light that is added, and the frames of a flame
// run in a circle. The colours of a smoke puff come with a second picture, whose brightness is the alpha.
G_Image paintFlame(int frame);
G_Image paintSmoke(int puff);
G_Image paintSmokeAlpha(int puff);
G_Image paintSpark();
