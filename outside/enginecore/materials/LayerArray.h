#pragma once

#include "outside/enginecore/materials/MaterialDefinitions.h"

#include <vector>

// The layers of a material, the lowest first. Each goes onto what those below it give together, and its word
// tells as well which light then goes onto all of them. The first one's blending lays the whole onto what
// lies behind the surface.
class P_LayerArray : public P_MaterialDefinitions {
public:
    int getLayerCount() const { return int(m_words.size()); }
    std::uint32_t operator[](int layer) const { return m_words[layer]; }
    std::uint32_t& operator[](int layer) { return m_words[layer]; }
    void add(std::uint32_t word) { m_words.push_back(word); }

    int getTexture(int layer) const { return m_words[layer] & 7; }
    int getCoordinateSet(int layer) const { return m_words[layer] >> 3 & 7; }
    bool isTexture(int layer) const { return (m_words[layer] & LAYER_KIND_MASK) == LAYER_TEXTURE; }
    BLENDING_MODE getBlending(int layer) const { return BLENDING_MODE(m_words[layer] & BLENDING_MASK); }
    FILTER_MODE getFilter(int layer) const { return FILTER_MODE(m_words[layer] & FILTER_MASK); }
    bool isClamped(int layer) const { return m_words[layer] & ADDRESS_CLAMP; }

    bool isTextureDoubled(int layer) const { return m_words[layer] & 0x10000000; }
    bool isLightDoubled(int layer) const { return m_words[layer] & 0x8000000; }

    // Whether the layer is worked out with the one above it before both go onto what lies below.
    bool isAssociative(int layer) const { return m_words[layer] & 0x40000000; }

private:
    std::vector<std::uint32_t> m_words;
};
