#pragma once

#include "outside/mathgfx/Image.h"
#include "outside/mathgfx/ImageException.h"

#include <string>

// A picture as sets carry it: the bytes of a file, whose name tells the format. Throws G_ImageException,
// which names the picture.
inline G_Image PS_decodePicture(const std::string& name, const void* bytes, unsigned size) {
    const G_Image::Format format = G_Image::determineImageFormat(name.c_str());
    try {
        return {format, bytes, int(size)};
    } catch (const G_ImageException* error) {
        R_throw<G_ImageLoaderException>(("\"" + name + "\"").c_str(), error->getErrorMessage());
    }
}
