// How the pictures of a set come into textures.

#include "bedrock/System.h"
#include "outside/enginecore/driver/Driver.h"
#include "particles/sparklib/ParticleMaterialManager.h"
#include "particles/sparklib/TexturePacking.h"

#include <algorithm>
#include <optional>

// Rounds up to a multiple of 8 and to at least 8: 13 becomes 20 / 8 * 8 = 16, 16 stays 16 and 0
// becomes 8.
static int roundUp(int size) { return std::max((size + 7) / 8 * 8, 8); }

// An alpha picture that is larger than its colours must not reach into the next place.
static void copyAlpha(G_Image& texture, const G_Image& image, const PS_PackedPicture& place) {
    if (image.getWidth() <= place.width && image.getHeight() <= place.height)
        return texture.copy(image, place.x, place.y);
    // Cuts the picture to the size of its place: with a place of 16x16, only the upper left 16x16
    // pixels of a 32x32 alpha picture are used.
    G_Image part(place.width, place.height);
    part.copy(image, 0, 0);
    texture.copy(part, place.x, place.y);
}

// Packs the pictures of each blend mode into as few images as the packing returns, copies them
// there and tells every entry its texture and its part of it.
void PS_ParticleMaterialManager::makeTextures(const Entries& entries, const char* fileName) {
    const P_DriverCaps& caps = P_Driver::m_initializedDriver->getDriverCaps();
    const PS_TextureSize limits{caps.maximumTextureWidth, caps.maximumTextureHeight};
    // Modes never share a texture, because makeTexture() takes the materials from the template of
    // a single mode.
    for (const PS_BlendMode mode : {PS_BlendMode::Additive, PS_BlendMode::Alpha, PS_BlendMode::AlphaTest,
                                    PS_BlendMode::Multiplicative}) {
        std::vector<PS_PackedPicture> pictures;
        for (const std::shared_ptr<PS_MaterialEntry>& entry : entries) {
            const G_Image& image = *entry->color->image;
            if (entry->blendMode == mode)
                pictures.push_back({roundUp(image.getWidth()), roundUp(image.getHeight()), entry.get()});
        }

        // Fills in the place and the texture number of each picture and returns one size for each
        // texture.
        const std::vector<PS_TextureSize> sizes = PS_packPictures(pictures, limits, caps.squareTexturesOnly);
        // Runs on through all textures without starting over, so the pictures must be ordered by
        // texture number; one out of order would end the loops early.
        auto picture = pictures.begin();
        for (int i = 0; i < int(sizes.size()); ++i) {
            const auto [width, height] = sizes[i];
            G_Image color(width, height);
            std::optional<G_Image> alpha;
            if (PS_hasAlphaPictures(mode)) alpha.emplace(width, height);
            const auto first = picture;
            for (; picture != pictures.end() && picture->texture == i; ++picture) {
                PS_MaterialEntry& entry = *picture->entry;
                const G_Image& image = *entry.color->image;
                // Half a pixel inside: at the very edge, the device would mix in the picture beside it.
                entry.u = (float(picture->x) + 0.5f) / float(width);
                entry.v = (float(picture->y) + 0.5f) / float(height);
                // Reaches from the middle of the first pixel to the middle of the last. A picture
                // 16 wide at x 0 in a texture 64 wide gets u = 0.5 / 64 and width = 15 / 64, so it
                // ends at 15.5 / 64. The picture's own size counts here, not the rounded one.
                entry.width = float(image.getWidth() - 1) / float(width);
                entry.height = float(image.getHeight() - 1) / float(height);
                color.copy(image, picture->x, picture->y);
                if (alpha && entry.alpha) copyAlpha(*alpha, *entry.alpha->image, *picture);
            }
            const auto texture = makeTexture(mode, color, alpha ? &*alpha : nullptr, fileName);
            // The texture is made only when all its pictures are copied, so the entries get it in
            // a second pass. They own it together.
            for (auto placed = first; placed != picture; ++placed) placed->entry->texture = texture;
        }
    }
}

std::shared_ptr<PS_CombinedTexture> PS_ParticleMaterialManager::makeTexture(PS_BlendMode blendMode,
                                                                            G_Image& color,
                                                                            const G_Image* alpha,
                                                                            const char* fileName) {
    color.setAlpha(alpha != nullptr);
    if (sm_saveCombinedImages) {
        const int number = ++m_savedTextures;
        // The colours and their alpha picture share one number; 3 gives PSCombination03.tga and
        // PSCombination03Alpha.tga. The path is put directly before the name, so it has to bring
        // its own separator.
        color.save(R_STR("%sPSCombination%02d.tga", sm_savePath.c_str(), number));
        if (alpha) alpha->save(R_STR("%sPSCombination%02dAlpha.tga", sm_savePath.c_str(), number));
    }

    const auto texture = std::make_shared<PS_CombinedTexture>();
    texture->map.construct(&color, alpha);
    texture->map.setName(
        R_STR("Spark: %s %s %ix%i", fileName, alpha ? "alpha" : "rgb", color.getWidth(), color.getHeight()));
    texture->map.validate();
    texture->map.convertToDDS();

    // Two copies of the mode's template, which differ only in lighting. Both are given the address
    // of the map in this same object, so the object has to stay in place.
    texture->unlit = texture->lit = m_templates[int(blendMode)];
    texture->unlit.setTexture(0, &texture->map);
    texture->lit.setTexture(0, &texture->map);
    texture->lit.enableLighting(true);
    texture->lit.setVertexNormalSource(P_Material::SOURCE_VERTEX);
    texture->lit.setLightingColorSource(5); // ambient and diffuse light take the particle's colour
    return texture;
}
