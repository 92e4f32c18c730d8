#pragma once

#include "outside/enginecore/materials/Map.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/Sprite.h"
#include "runtime/zoneaids/Owned.h"

#include <map>

// A sprite that shows an image file, in its own size. Its position is that of its top left corner.
class X_AdvSprite : public P_Sprite {
public:
    X_AdvSprite();
    // With `blend` it fades as its alpha falls; without, it only goes when that is 0. A shaded one takes its
    // colour as light.
    X_AdvSprite(const char* fileName, bool blend, P_MaterialDefinitions::FILTER_MODE filter,
                P_MaterialDefinitions::TEXTURE_ADDRESS_MODE address, bool shaded);
    ~X_AdvSprite() override;

    // Throws what goes wrong with the file, and is empty then.
    void construct(const char* fileName, bool blend, P_MaterialDefinitions::FILTER_MODE filter,
                   P_MaterialDefinitions::TEXTURE_ADDRESS_MODE address, bool shaded);
    void destruct();
    bool isConstructed() const { return m_map != nullptr; }

    // Where the sprite lies while it can be seen: setAlpha adds and removes it.
    void setContainer(P_ObjectContainer* container) { m_container = container; }
    P_ObjectContainer* getContainer() const { return m_container; }
    void setAlpha(float alpha); // 0 to 1
    float getAlpha() const { return m_alpha; }

    P_Map* getMap() const { return m_map.get(); }
    int getMapWidth() const { return m_map ? m_map->getWidth() : 0; }
    int getMapHeight() const { return m_map ? m_map->getHeight() : 0; }

private:
    // The finished material of each blending mode, which sprites copy. It lives while there are sprites.
    using Prototypes = std::map<P_MaterialDefinitions::BLENDING_MODE, X_Owned<P_Material>>;
    static std::weak_ptr<Prototypes> sm_prototypes;

    std::shared_ptr<Prototypes> m_prototypes;
    P_ObjectContainer* m_container = nullptr;
    X_Owned<P_Map> m_map;
    X_Owned<P_Material> m_material;
    float m_alpha = 0;
};
