#pragma once

#include "outside/mathgfx/Image.h"

#include <cstdint>
#include <vector>

// The pictures of the sample levels: 64 by 64 pixels that tile.
G_Image paintBricks();
G_Image paintTiles();
G_Image paintPlaster();
G_Image paintPlanks();
G_Image paintLamp();

// As a file of the kind that the game reads, with all smaller levels.
std::vector<std::uint8_t> saveAsDds(G_Image picture);
