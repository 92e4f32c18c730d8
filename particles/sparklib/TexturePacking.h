#pragma once

#include <vector>

struct PS_MaterialEntry;

// A picture on its way into a texture.
struct PS_PackedPicture {
    int width, height;
    PS_MaterialEntry* entry = nullptr;
    int texture = -1, x = 0, y = 0; // where it came to lie
};

struct PS_TextureSize {
    int width, height;
};

// Lays pictures side by side into as few textures as these limits allow, and answers the sizes of the
// textures. The pictures end in the order in which they were placed, texture by texture. One that is larger
// than the limits gets a texture of its own size.
std::vector<PS_TextureSize> PS_packPictures(std::vector<PS_PackedPicture>& pictures, PS_TextureSize limits,
                                            bool squareOnly);
