/*
 * Adds a fixed type, colour and starting radius of 0.5 to the sphere entity and stores no record
 * of its own.
 */
#pragma once

#include "scenedoc/entities/UISphereEntity.h"

// A place that state machines send enemies to.
class KV_LevelEntityWaypoint : public KV_UISphereEntity {
public:
    static constexpr int KAVRO_LVL_ENTITY_WAYPOINT_VERSION = 1;

    KV_LevelEntityWaypoint() : KV_UISphereEntity(KV_TYPE_WAYPOINT, KV_PICTURE_WAYPOINT, 0.5) {}
    KV_LevelEntityWaypoint(const KV_LevelEntityWaypoint& other) : KV_UISphereEntity(other) {
        createRenderer(&KV_EntityRendererFactory::createSphereRenderer);
    }

    KV_LevelEntity* clone() const override { return R_new<KV_LevelEntityWaypoint>(*this); }
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    // Loading reads nothing from the file, matching the empty save below; the radius is recovered
    // from the bounds, which must therefore be known by then.
    void loadEntitySpecificData(R_MemoryFile&) override { takeRadiusFromBounds(); }
    void saveEntitySpecificData(R_MemoryFile&) const override {}
    // Accepts no entity of whatever type beneath it.
    bool onCanAdd(int) const override { return false; }
    G_Color getColor() const override { return {255, 128, 0}; }
};
