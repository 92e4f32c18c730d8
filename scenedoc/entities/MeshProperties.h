/*
 * Groups the switches and names that mesh entities share, with their versioned storage. The fields
 * are public and can be set freely, except the box hull flag, whose getter also weighs the owner.
 */
#pragma once

#include <string>

class KV_LevelEntity;
class R_MemoryFile;

// Physics, drawing and sound of a mesh entity.
class KV_MeshProperties {
public:
    static constexpr int KAVRO_LVL_MESHPROPERTIES_VERSION = 6;

    // Compares every field, the private one included, so a new field takes part without further
    // work.
    bool operator==(const KV_MeshProperties&) const = default;

    void load(R_MemoryFile& file, int ownerVersion);
    void save(R_MemoryFile& file) const;

    // With an owner, false wherever a box hull makes no sense for it.
    bool getBoundingBoxHull(const KV_LevelEntity* owner) const;
    void setBoundingBoxHull(bool hull) { m_boundingBoxHull = hull; }
    // Copies the general switch into the two special ones and leaves it unchanged itself.
    void initStaticMeshCollisionFlags() { bulletCollisions = characterCollisions = collisions; }
    void setDefaultPhysicalMaterial();
    void setAndCheckPhysicalMaterial();

    // These defaults also serve as the values of fields that an old record lacks.
    bool useLightmaps = false, pointlightsAffect = false, continuousUpdate = false;
    bool collisions = true, bulletCollisions = true, characterCollisions = true, blockExplosions = true;
    bool castNoShadows = false, doNotRender = false, noDecals = false, generateConvexHull = false;
    bool rayTracing = false, elevator = false;
    std::string soundEnvironment, physicalMaterial;

private:
    bool m_boundingBoxHull = false;
};
