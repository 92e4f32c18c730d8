/*
 * Declares a group of polygons with shared settings, and the settings themselves as a plain value
 * that can be copied and compared whole. The group refers to polygons without owning them, and
 * each member refers back to the group, so members must come and go through addPolygon,
 * removePolygon and removeAll. The setters for the settings change stored values only and do not
 * touch the polygons.
 */
#pragma once

#include "scenedoc/entities/VirtualNode.h"

#include <cstdint>
#include <set>
#include <vector>

struct KV_PolygroupProperties {
    bool smooth = false; // lighting
    bool smoothGeometry = false;
    float maxEdgeLength = 0;
    float maxAngle = 0;
    bool freezeLightmaps = false;
    // Stored since version 2 of the group's record; older ones leave it as it is.
    bool rayTracing = false;

    bool operator==(const KV_PolygroupProperties&) const = default;
};

// Polygons of the parent mesh that share lighting and smoothing. Members are kept, and stored, in the order
// of the mesh.
class KV_LevelEntityPolygonGroup : public KV_VirtualNode {
public:
    // Has to rise when a field is added to the record, since loading decides by it which fields to
    // read.
    static constexpr int KAVRO_LVL_ENTITY_POLYGROUP_VERSION = 2;

    KV_LevelEntityPolygonGroup();
    KV_LevelEntityPolygonGroup(const KV_LevelEntityPolygonGroup& other); // the properties, no members
    KV_LevelEntityPolygonGroup& operator=(const KV_LevelEntityPolygonGroup& other);
    ~KV_LevelEntityPolygonGroup() override;

    void addPolygon(KV_Polygon* polygon);
    void removePolygon(KV_Polygon* polygon);
    void removeAll();
    bool isMember(KV_Polygon* polygon) const { return m_polygons.count(polygon) != 0; }
    // Ordered by address, so a walk over it can differ between runs.
    const std::set<KV_Polygon*>& getSet() const { return m_polygons; }
    std::vector<KV_Polygon*> getSorted() const; // in the mesh's order: use this where the order matters

    const KV_PolygroupProperties& getPolygroupProperties() const { return m_properties; }
    void setPolygroupProperties(const KV_PolygroupProperties& properties) { m_properties = properties; }
    bool isSmooth() const { return m_properties.smooth; }
    void setSmooth(bool smooth) { m_properties.smooth = smooth; }
    bool isSmoothGeometry() const { return m_properties.smoothGeometry; }
    void setSmoothGeometry(bool smooth) { m_properties.smoothGeometry = smooth; }
    float getMaxAngle() const { return m_properties.maxAngle; }
    void setMaxAngle(float angle) { m_properties.maxAngle = angle; }
    float getMaxEdgeLength() const { return m_properties.maxEdgeLength; }
    void setMaxEdgeLength(float length) { m_properties.maxEdgeLength = length; }
    bool isFreezeLightmaps() const { return m_properties.freezeLightmaps; }
    void setFreezeLightmaps(bool freeze) { m_properties.freezeLightmaps = freeze; }

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    // Can be told of any polygon, as removing one that is not a member has no effect.
    void polygonRemoved(KV_Polygon* polygon) override { removePolygon(polygon); }

private:
    void takePolygons(const std::vector<KV_Polygon*>& polygons) override;
    // A group may be empty, so unlike nodes that stand for one polygon it passes without any.
    bool checkPolygon() const override { return true; }

    // Not owned. Each polygon in here has this group in its own set, and null is never let in.
    std::set<KV_Polygon*> m_polygons;
    // Positions in the parent mesh, not yet checked against its size; takePolygons does that and
    // then empties the list.
    std::vector<std::uint32_t> m_polygonIndices; // as read, until the polygons are known
    KV_PolygroupProperties m_properties;
};
