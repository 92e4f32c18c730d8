/*
 * Adds colour, intensity and falloff to a sphere entity. The three values live in one struct, so
 * they can be read, replaced and compared as a whole or set one at a time.
 */
#pragma once

#include "outside/mathgfx/Color.h"
#include "scenedoc/entities/UISphereEntity.h"

struct KV_DynPointlightProperties {
    G_FColor color{255, 255, 255, 255}; // 0 to 255
    float intensity = 1;
    float falloff = 10; // metres

    // Compares the floats exactly, so even a tiny difference in falloff makes two sets unequal.
    bool operator==(const KV_DynPointlightProperties&) const = default;
};

// A light that the game computes as it runs.
class KV_LevelEntityDynPointlight : public KV_UISphereEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_DYNPOINTLIGHT_VERSION = 1;

    KV_LevelEntityDynPointlight();
    KV_LevelEntityDynPointlight(const KV_LevelEntityDynPointlight& other);

    const KV_DynPointlightProperties& getDynLightProperties() const { return m_properties; }
    // Replaces all three values; to change one and keep the others, start from a copy of
    // getDynLightProperties().
    void setDynLightProperties(const KV_DynPointlightProperties& properties) { m_properties = properties; }
    float getIntensity() const { return m_properties.intensity; }
    void setIntensity(float intensity) { m_properties.intensity = intensity; }
    float getFalloff() const { return m_properties.falloff; }
    void setFalloff(float falloff) { m_properties.falloff = falloff; }
    void setColor(const G_Color& color) { m_properties.color = color; }

    KV_LevelEntity* clone() const override;
    // Repeated in each concrete class because *this must have that class's static type for the
    // visitor to be matched.
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    bool onCanAdd(int) const override { return false; }
    // The entity shows the colour of its light instead of a fixed one, so setColor() changes both.
    G_Color getColor() const override { return G_Color(m_properties.color); }

private:
    KV_DynPointlightProperties m_properties;
};
