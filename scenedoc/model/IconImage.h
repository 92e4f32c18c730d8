#pragma once

#include "outside/mathgfx/Image.h"

// The whole picture in another size, as a rule a smaller one.
G_Image createIconImage(const G_Image& source, int width, int height);

// Lays a picture over another one of its size, as far as its alpha covers it.
void drawOver(G_Image& target, const G_Image& source);
