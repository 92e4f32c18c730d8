#pragma once

#include "outside/mathgfx/Image.h"

// The pictures of the sample levels: 64 by 64 pixels that tile.
G_Image paintBricks();
G_Image paintTiles();
G_Image paintPlaster();
G_Image paintPlanks();
G_Image paintLamp();
