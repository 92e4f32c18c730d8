#pragma once

#include "bedrock/Exception.h"
#include "scenedoc/entities/EntityIterator.h"
#include "scenedoc/entities/Visitors.h"

#include <cstdint>
#include <map>

class KV_Material;
class KV_Polygon;

// Turns the polygon numbers that exits hold after reading into polygons.
class KV_ExitDestinationPointerDeserializer : public KV_AcyclicLevelVisitor, public KV_PortalACVisitor {
public:
    static KV_ExitDestinationPointerDeserializer* instance();

    void reset() { m_polygons.clear(); }
    void addRelocatableExitPolygon(KV_Polygon* polygon); // by its own number
    void forget(const KV_Polygon* polygon);              // which dies before the rest has been read
    // An exit whose partner is missing is sealed with the material, and its portal stands for nothing any
    // more. Without a material that is an exception. One whose partner does not lead back is sealed as well,
    // and the user is told.
    void deserialize(KV_LevelEntity* root, KV_Material* sealingMaterial);
    void deserialize(KV_EntityIterator* entities, KV_Material* sealingMaterial);

    void visit(KV_LevelEntityPortal& portal) override;

private:
    KV_ExitDestinationPointerDeserializer() = default;

    bool connect(KV_Polygon& exit) const; // false when its partner is missing
    void seal(KV_Polygon& exit) const;    // and its portal is lost
    void sealOneWayExits() const;

    // By their numbers. In a damaged file two may have the same: exits lead to the first.
    std::multimap<std::uint32_t, KV_Polygon*> m_polygons;
    KV_Material* m_pSealingMaterial = nullptr;
};

class KV_ExitDestinationPointerDeserializationException : public R_Exception {
public:
    explicit KV_ExitDestinationPointerDeserializationException(int index) {
        setError("Exit destination pointer was serialized with an index %d.No such index was found during "
                 "deserialisation!!",
                 index);
    }
};
