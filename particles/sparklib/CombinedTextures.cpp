// How the pictures of a set come into textures.

#include "bedrock/System.h"
#include "outside/enginecore/driver/Driver.h"
#include "particles/sparklib/ParticleMaterialManager.h"
#include "particles/sparklib/TexturePacking.h"

#include <algorithm>

static int roundUp(int size) { return std::max((size + 7) / 8 * 8, 8); }

// What is larger than its place must not reach into the next one, as an alpha picture may be.
static void place(G_Image& texture, const G_Image& image, const PS_PackedPicture& place,
                  const G_Image& color) {
    G_Image part(color.getWidth(), color.getHeight());
    part.copy(image, 0, 0);
    texture.copy(part, place.x, place.y);
}

void PS_ParticleMaterialManager::makeTextures(const Entries& entries, const char* fileName) {
    const P_DriverCaps& caps = P_Driver::m_initializedDriver->getDriverCaps();
    const PS_TextureSize limits{caps.maximumTextureWidth, caps.maximumTextureHeight};
    for (const PS_BlendMode mode : {PS_BlendMode::Additive, PS_BlendMode::Alpha, PS_BlendMode::AlphaTest,
                                    PS_BlendMode::Multiplicative}) {
        std::vector<PS_PackedPicture> pictures;
        for (const std::shared_ptr<PS_MaterialEntry>& entry : entries) {
            const G_Image& image = *entry->color->image;
            if (entry->blendMode == mode)
                pictures.push_back({roundUp(image.getWidth()), roundUp(image.getHeight()), entry.get()});
        }

        const std::vector<PS_TextureSize> sizes = PS_packPictures(pictures, limits, caps.squareTexturesOnly);
        auto picture = pictures.begin();
        for (int i = 0; i < int(sizes.size()); ++i) {
            const auto [width, height] = sizes[i];
            G_Image color(width, height), alpha(width, height);
            const auto first = picture;
            for (; picture != pictures.end() && picture->texture == i; ++picture) {
                PS_MaterialEntry& entry = *picture->entry;
                const G_Image& image = *entry.color->image;
                entry.u = float(picture->x) / float(width);
                entry.v = float(picture->y) / float(height);
                entry.width = float(image.getWidth()) / float(width);
                entry.height = float(image.getHeight()) / float(height);
                place(color, image, *picture, image);
                if (entry.alpha) place(alpha, *entry.alpha->image, *picture, image);
            }
            const auto texture = makeTexture(mode, color, alpha, fileName);
            for (auto placed = first; placed != picture; ++placed) placed->entry->texture = texture;
        }
    }
}

std::shared_ptr<PS_CombinedTexture> PS_ParticleMaterialManager::makeTexture(PS_BlendMode blendMode,
                                                                            G_Image& color,
                                                                            const G_Image& alpha,
                                                                            const char* fileName) {
    const bool hasAlpha = PS_hasAlphaPictures(blendMode);
    color.setAlpha(hasAlpha);
    if (sm_saveCombinedImages) {
        const int number = ++m_savedTextures;
        color.save(R_STR("%sPSCombination%02d.tga", sm_savePath.c_str(), number));
        if (hasAlpha) alpha.save(R_STR("%sPSCombination%02dAlpha.tga", sm_savePath.c_str(), number));
    }

    const auto texture = std::make_shared<PS_CombinedTexture>();
    texture->map.construct(&color, hasAlpha ? &alpha : nullptr);
    texture->map.setName(R_STR("Spark: %s %s %ix%i", fileName, hasAlpha ? "alpha" : "rgb", color.getWidth(),
                               color.getHeight()));
    texture->map.validate();
    texture->map.convertToDDS();

    texture->unlit = texture->lit = m_templates[int(blendMode)];
    texture->unlit.setTexture(0, &texture->map);
    texture->lit.setTexture(0, &texture->map);
    texture->lit.enableLighting(true);
    texture->lit.setVertexNormalSource(P_Material::SOURCE_VERTEX);
    texture->lit.setLightingColorSource(5); // ambient and diffuse light take the particle's colour
    return texture;
}
