#pragma once

#include "outside/mathgfx/Image.h"

// The whole picture in another size, as a rule a smaller one.
G_Image createIconImage(const G_Image& source, int width, int height);

// A square of two colours in squares of 8 pixels.
G_Image createChequeredImage(int size, const G_Color& first, const G_Color& second);

// Lays a picture over another one of its size, as far as its alpha covers it.
void drawOver(G_Image& target, const G_Image& source);
