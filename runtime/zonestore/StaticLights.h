/*
 * Declares the spot lights and point lights that a level stores, each able to make an engine light
 * of its own kind. The stored fields are what loadBase and saveBase carry; the virtual getters are
 * what the create methods ask. An override thus changes the light that is made, but not what is
 * saved.
 */
#pragma once

#include "outside/mathgfx/Color.h"
#include "runtime/zonestore/LevelObject.h"

class P_PointLight;
class P_SpotLight;

// A spot light. The engine's lights that it makes stand in the space of its room; those of a derived class
// may reach further than what is stored.
class X_LevelDBStaticLight : public X_LevelDBLevelObject {
public:
    // The rotation takes 36 bytes, the colour 16 and the six single floats 24, which makes 76. A
    // field added to loadBase and saveBase changes this sum.
    static constexpr unsigned SmallestSize = X_LevelDBLevelObject::SmallestSize + 76;

    using X_LevelDBLevelObject::X_LevelDBLevelObject;
    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;

    P_SpotLight* createP_SpotLight() const; // which goes back to freeP_SpotLight
    static void freeP_SpotLight(P_SpotLight* light);
    // This and the next two may give more than was set: after setFalloffRange(10) a derived class
    // can answer 15, while the file still gets 10.
    virtual float getSpotlightCreationHotspotAngle() const { return m_hotspotAngle; }
    virtual float getSpotlightCreationFalloffAngle() const { return m_falloffAngle; }
    virtual float getSpotlightCreationFalloffRange() const { return m_falloffRange; }

    const M_Matrix3& getRotationInsideRoom() const { return m_rotationInsideRoom; }
    void setRotationInsideRoom(const M_Matrix3& rotation) { m_rotationInsideRoom = rotation; }
    const G_FColor& getColor() const { return m_color; }
    void setColor(const G_FColor& color) { m_color = color; }
    float getArea() const { return m_area; }
    void setArea(float area) { m_area = area; }
    float getIntensity() const { return m_intensity; }
    void setIntensity(float intensity) { m_intensity = intensity; }
    void setHotspotAngle(float angle) { m_hotspotAngle = angle; }
    void setFalloffAngle(float angle) { m_falloffAngle = angle; }
    void setFalloffRange(float range) { m_falloffRange = range; }
    void setColorMultiplier(float multiplier) { m_colorMultiplier = multiplier; }

private:
    M_Matrix3 m_rotationInsideRoom;
    G_FColor m_color;
    // Area and intensity are only kept and stored; createP_SpotLight uses neither, nor the
    // rotation above, as it takes the matrix of the object.
    float m_area = 0, m_intensity = 0, m_hotspotAngle = 0, m_falloffAngle = 0, m_falloffRange = 0;
    // One leaves the colour as it is.
    float m_colorMultiplier = 1;
};

class X_LevelDBStaticPointLight : public X_LevelDBLevelObject {
public:
    // The colour takes 16 bytes and the two floats 8.
    static constexpr unsigned SmallestSize = X_LevelDBLevelObject::SmallestSize + 24;

    using X_LevelDBLevelObject::X_LevelDBLevelObject;
    void loadBase(R_MemoryFile& file) override;
    void saveBase(R_MemoryFile& file) const override;

    P_PointLight* createP_PointLight() const; // which goes back to freeP_PointLight
    static void freeP_PointLight(P_PointLight* light);
    virtual float getPointlightCreationFalloffRange() const { return m_falloffRange; }

    const G_FColor& getColor() const { return m_color; }
    void setColor(const G_FColor& color) { m_color = color; }
    float getFalloffRange() const { return m_falloffRange; }
    void setFalloffRange(float range) { m_falloffRange = range; }
    float getColorMultiplier() const { return m_colorMultiplier; }
    void setColorMultiplier(float multiplier) { m_colorMultiplier = multiplier; }

private:
    G_FColor m_color;
    float m_falloffRange = 0, m_colorMultiplier = 1;
};
