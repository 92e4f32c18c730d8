/*
 * Turns pictures into device textures through one factory that all objects share. An object built
 * from an image or from files asks the factory at once and has no source to try again from, so the
 * factory must be installed before it. One built from a KV_Texture waits until getTexture is
 * called.
 */
#include "scenedoc/materials/RenderTexture.h"

#include "scenedoc/materials/IconImage.h"
#include "scenedoc/materials/Texture.h"

#include <utility>

static KV_RenderTexture::Factory& installedFactory() {
    static KV_RenderTexture::Factory factory;
    return factory;
}

void KV_RenderTexture::setFactory(Factory factory) { installedFactory() = std::move(factory); }

KV_RenderTexture::KV_RenderTexture(const G_Image& image, bool mipmaps) { create(image, false, mipmaps, ""); }

KV_RenderTexture::KV_RenderTexture(const std::string& colorFile, const std::string& alphaFile) {
    G_Image image(G_Image(colorFile.c_str()), true);
    if (!alphaFile.empty()) {
        // Its brightness is how much of the colour shows.
        const G_Image alpha =
            createIconImage(G_Image(G_Image(alphaFile.c_str()), true), image.getWidth(), image.getHeight());
        // The alpha picture was brought to the colour picture's size, so one index serves both.
        for (int i = 0; i < image.getWidth() * image.getHeight(); ++i)
            image.getPixels()[i].a = alpha.getPixels()[i].g;
        image.setAlpha(true);
    }
    create(image, false, true, colorFile.c_str());
}

D::Texture* KV_RenderTexture::getTexture() {
    // A failed attempt leaves m_texture empty, so the next call tries again and may throw again.
    if (!m_texture && m_pSource && installedFactory())
        create(*m_pSource->getImage(), m_pSource->isCube(), true, m_pSource->name());
    return m_texture.get();
}

void KV_RenderTexture::create(const G_Image& image, bool cube, bool mipmaps, const char* name) {
    if (!installedFactory()) return;
    try {
        m_texture = installedFactory()(image, cube, mipmaps);
    } catch (R_Exception* error) {
        // Adds the picture's name to the factory's message.
        R_throw<Exception_CreateRenderTextureFailed>(error->getErrorMessage(), name);
    }
}
