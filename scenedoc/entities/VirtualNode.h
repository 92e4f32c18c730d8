#pragma once

#include "scenedoc/entities/LevelEntity.h"

#include <cstdint>
#include <vector>

// The base of the kinds that only refer to polygons of their parent mesh. Files hold the polygons' positions
// in the mesh; the conversion back runs when the mesh is complete.
class KV_VirtualNode : public KV_LevelEntity {
public:
    static constexpr std::uint32_t NoPolygon = 0xFFFFFFFF;

    // Finds the polygons of nodes that were read below one mesh. Returns the nodes that refer to nothing any
    // more and must go; the user has been told.
    static std::vector<KV_VirtualNode*> resolve(const std::vector<KV_VirtualNode*>& nodes);
    bool generatePointersFromPolygonIndices() { return resolve({this}).empty(); }
    // The polygon dies: forget it.
    virtual void polygonRemoved(KV_Polygon* polygon) = 0;
    bool onCanAdd(int) const override { return false; }

protected:
    using KV_LevelEntity::KV_LevelEntity;

    virtual void takePolygons(const std::vector<KV_Polygon*>& polygons) = 0; // those of the parent mesh
    virtual bool checkPolygon() const = 0; // false, and reported, when it has none and must go
    // The position under which the parent mesh stores a polygon; NoPolygon when it does not.
    std::uint32_t storedPosition(const KV_Polygon* polygon) const;
    void reportMissing(const char* format, std::uint32_t position) const;

    // Between a polygon and the one portal or light that stands for it. Who had the polygon before lets it
    // go; a portal in the level gives way to another portal alone. The editor unlinks the polygon of a light
    // that it deletes: then the polygon can die first, without a word to the light.
    void link(KV_Reference<KV_Polygon>& own, KV_Polygon* polygon);
};
