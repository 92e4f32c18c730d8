/*
 * Declares a light bound to one polygon, with its settings gathered in a plain value. The settings
 * can be read and changed one at a time or replaced as a whole, without effect on the polygon
 * link. That link runs both ways and is set apart from the position read from a file, which is
 * only used to find the polygon after loading.
 */
#pragma once

#include "outside/mathgfx/Color.h"
#include "scenedoc/entities/VirtualNode.h"

#include <cstdint>

// The defaults describe a white light of intensity 100. Comparison covers every field, and the
// floats must match exactly.
struct KV_RLightProperties {
    G_Color color{255, 255, 255, 255};
    float intensity = 100;
    // Equal angles of 180 are also what loading puts in place of two zeros.
    float hotspotAngle = 180, falloffAngle = 180; // degrees

    bool operator==(const KV_RLightProperties&) const = default;
};

// Makes a polygon of its parent mesh emit light for the lighting calculation.
class KV_LevelEntityRadiosityLight : public KV_VirtualNode {
public:
    // Written with each record. Loading reads one fixed layout, so a changed layout needs a higher
    // number and a branch for the old one.
    static constexpr int KAVRO_LVL_ENTITY_RADIOSITYLIGHT_VERSION = 1;

    KV_LevelEntityRadiosityLight();
    // Both leave each its own polygon.
    KV_LevelEntityRadiosityLight(const KV_LevelEntityRadiosityLight& other);
    KV_LevelEntityRadiosityLight& operator=(const KV_LevelEntityRadiosityLight& other);
    ~KV_LevelEntityRadiosityLight() override;

    KV_Polygon* getRadiosityPolygon() const { return m_pPolygon; }
    void setRadiosityPolygon(KV_Polygon* polygon); // links both ways; null unlinks
    const KV_RLightProperties& getRLightProperties() const { return m_properties; }
    // Values are taken as given, without limits on intensity or angles.
    void setRLightProperties(const KV_RLightProperties& properties) { m_properties = properties; }
    // What new lights get. Its intensity is below 0 until somebody has chosen one.
    static KV_RLightProperties& getDefaultRLightProperties();
    // Refers into this light, so the reference must not outlive it and shows later changes.
    const G_Color& getColor() const { return m_properties.color; }
    void setColor(const G_Color& color) { m_properties.color = color; }
    float getIntensity() const { return m_properties.intensity; }
    void setIntensity(float intensity) { m_properties.intensity = intensity; }
    float getHotspotAngle() const { return m_properties.hotspotAngle; }
    void setHotspotAngle(float angle) { m_properties.hotspotAngle = angle; }
    float getFalloffAngle() const { return m_properties.falloffAngle; }
    void setFalloffAngle(float angle) { m_properties.falloffAngle = angle; }

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    void polygonRemoved(KV_Polygon* polygon) override;

private:
    void takePolygons(const std::vector<KV_Polygon*>& polygons) override;
    bool checkPolygon() const override;

    // Change it through setRadiosityPolygon only, or the polygon's end of the link will not match.
    KV_Reference<KV_Polygon> m_pPolygon;
    // Not updated when the link changes; saving asks for the current position instead.
    std::uint32_t m_polygonIndex = NoPolygon; // as read
    KV_RLightProperties m_properties;
};
