/*
 * Shows a picture from a file as a sprite that can be faded. construct() loads the image into a
 * map, makes a material that fits its alpha channel and the wanted blending, and sizes the sprite
 * to the image. Sprites with the usual settings copy their material from prototypes that all
 * sprites share. setAlpha() also takes a sprite that has become invisible out of its container and
 * puts it back later.
 */
#include "runtime/zoneaids/AdvSprite.h"

#include "bedrock/File.h"
#include "bedrock/System.h"

#include <algorithm>

using Definitions = P_MaterialDefinitions;

// A weak pointer, so the prototypes live only as long as some sprite holds them; the next sprite
// after that makes a new set.
std::weak_ptr<X_AdvSprite::Prototypes> X_AdvSprite::sm_prototypes;

X_AdvSprite::X_AdvSprite() : P_Sprite(nullptr, 0, 0, TOP_LEFT), m_prototypes(sm_prototypes.lock()) {
    if (!m_prototypes) sm_prototypes = m_prototypes = std::make_shared<Prototypes>();
}

// The other constructor has finished by the time construct() runs, so if that throws, the
// destructor still runs.
X_AdvSprite::X_AdvSprite(const char* fileName, bool blend, Definitions::FILTER_MODE filter,
                         Definitions::TEXTURE_ADDRESS_MODE address, bool shaded)
    : X_AdvSprite() {
    construct(fileName, blend, filter, address, shaded);
}

X_AdvSprite::~X_AdvSprite() { destruct(); }

static Definitions::BLENDING_MODE chooseBlending(bool alpha, bool blend) {
    if (alpha)
        return blend ? Definitions::BLENDING_TEXTURE_AND_VERTEX_ALPHA : Definitions::BLENDING_TEXTURE_ALPHA;
    return blend ? Definitions::BLENDING_VERTEX_ALPHA : Definitions::BLENDING_OPAQUE;
}

static X_Owned<P_Material> makeMaterial(Definitions::BLENDING_MODE blending, Definitions::FILTER_MODE filter,
                                        Definitions::TEXTURE_ADDRESS_MODE address, bool shaded) {
    auto material = X_own<P_Material>();
    material->init(1, 1);
    material->addTextureLayer(0, 0, blending, filter, address);
    if (blending == Definitions::BLENDING_TEXTURE_AND_VERTEX_ALPHA ||
        blending == Definitions::BLENDING_VERTEX_ALPHA)
        material->setAlphaSource(Definitions::SOURCE_VERTEX);
    if (shaded) {
        material->addShadingLayer(Definitions::SHADING_GOURAUD, true);
        material->setDiffuseSource(Definitions::SOURCE_VERTEX);
        material->enableLighting(false);
        material->enableSpecular(false);
    }
    material->enableFogging(false);
    material->complete();
    return material;
}

void X_AdvSprite::construct(const char* fileName, bool blend, Definitions::FILTER_MODE filter,
                            Definitions::TEXTURE_ADDRESS_MODE address, bool shaded) {
    // Lets go of an earlier picture, so a sprite can be constructed repeatedly.
    destruct();
    m_container = nullptr; // one that was set before must not receive the new picture
    try {
        const G_Image image(fileName);
        m_map = X_own<P_Map>(&image, nullptr);
        m_map->setName(
            R_STR(image.hasAlpha() ? "X_AS: %s w/alpha" : "X_AS: %s", File->getFullPathName(fileName)));
        m_map->setUsage(P_Map::USAGE_SPRITE);
        m_map->setMipmapCount(1);
        m_map->validate();

        const Definitions::BLENDING_MODE blending = chooseBlending(image.hasAlpha(), blend);
        // The blending is the only key to the prototypes, so only materials that agree in
        // everything else may be shared. Any other filter, address mode or shading gets a material
        // of its own.
        if (filter == Definitions::FILTER_BILINEAR && address == Definitions::ADDRESS_CLAMP && !shaded) {
            X_Owned<P_Material>& prototype = (*m_prototypes)[blending];
            if (!prototype) prototype = makeMaterial(blending, filter, address, false);
            // A copy, because the texture set below belongs to this sprite alone.
            m_material = X_own<P_Material>(*prototype);
        } else {
            m_material = makeMaterial(blending, filter, address, shaded);
        }
        m_material->setTexture(0, m_map.get());
        setMaterial(m_material.get());
        setScreenPosition(0, 0);
        setSize(float(image.getWidth()), float(image.getHeight()));
        setAlpha(1);
    } catch (R_Exception*) {
        destruct();
        // Passes on the same pointer, so it must not be deleted here.
        throw;
    }
}

void X_AdvSprite::destruct() {
    if (!isConstructed()) return;
    remove();
    // The primitive and the material hold plain pointers, so the order matters: first the
    // primitive lets go of the material, then the material is freed, and last the map that it
    // uses.
    getPrimitiveInstance(0)->setMaterial(nullptr);
    m_material.reset();
    m_map.reset();
    m_container = nullptr;
    m_alpha = 0;
}

// Values outside 0 to 1 are clamped, so 1.5 gives a vertex alpha of 255. Without a container only
// the colour changes. With one, 0 takes the sprite out of the scene, and a higher value adds it
// again unless it already has a parent.
void X_AdvSprite::setAlpha(float alpha) {
    m_alpha = std::clamp(alpha, 0.0f, 1.0f);
    setColor({255, 255, 255, m_alpha * 255});
    if (!m_container) return;
    if (m_alpha == 0)
        remove();
    else if (!getParent())
        addTo(m_container);
}
