#pragma once

#include "scenedoc/entities/VirtualNode.h"

#include <cstdint>

// Stands for an exit polygon of its parent mesh and gives the exit its name.
class KV_LevelEntityPortal : public KV_VirtualNode {
public:
    static constexpr int KAVRO_LVL_ENTITY_PORTAL_VERSION = 3;

    KV_LevelEntityPortal();
    // Both leave each its own polygon.
    KV_LevelEntityPortal(const KV_LevelEntityPortal& other);
    KV_LevelEntityPortal& operator=(const KV_LevelEntityPortal& other);
    ~KV_LevelEntityPortal() override;

    KV_Polygon* getPortalPolygon() const { return m_pPolygon; }
    void setPortalPolygon(KV_Polygon* polygon); // links both ways; null unlinks
    bool isIgnoredInBNC() const { return m_bIgnoredInBNC; }
    void setIgnoreInBNC(bool ignore) { m_bIgnoredInBNC = ignore; }
    bool isAlwaysClosed() const { return m_bAlwaysClosed; }
    void setAlwaysClosed(bool closed) { m_bAlwaysClosed = closed; }

    KV_LevelEntity* clone() const override;
    void acceptACVisitor(KV_AcyclicLevelVisitor& visitor) override { KV_accept(visitor, *this); }
    void loadEntitySpecificData(R_MemoryFile& file) override;
    void saveEntitySpecificData(R_MemoryFile& file) const override;
    void polygonRemoved(KV_Polygon* polygon) override;

private:
    void takePolygons(const std::vector<KV_Polygon*>& polygons) override;
    bool checkPolygon() const override;

    KV_Reference<KV_Polygon> m_pPolygon;
    std::uint32_t m_polygonIndex = NoPolygon; // as read
    bool m_bIgnoredInBNC = false, m_bAlwaysClosed = false;
};
