#pragma once

#include "outside/mathgfx/Image.h"
#include "outside/mathgfx/ImageException.h"

#include <span>

// The readers and writers behind G_Image. Files are not trusted: what a header claims is compared with what
// the file can hold before anything is allocated.
using G_Bytes = std::span<const std::uint8_t>;

G_Image G_decodeTga(G_Bytes file);
G_Image G_decodeBmp(G_Bytes file);
G_Image G_decodePcx(G_Bytes file);
G_Image G_decodeJpeg(G_Bytes file);

// 32 bits a pixel, not compressed.
G_Image::Buffer G_encodeTga(const G_Image& image);

inline unsigned G_little16(const std::uint8_t* at) { return at[0] | at[1] << 8; }
