/*
 * Ties a portal to one polygon of its parent mesh and stores that polygon by position, along with
 * two flags. Loading only notes the position; takePolygons later makes the link, and checkPolygon
 * reports a portal that got none. Every change of the link goes through setPortalPolygon, so that
 * both ends agree.
 */
#include "scenedoc/entities/LevelEntityPortal.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/geometry/Polygon.h"

KV_LevelEntityPortal::KV_LevelEntityPortal() : KV_VirtualNode(KV_TYPE_PORTAL, KV_PICTURE_PORTAL) {}

KV_LevelEntityPortal::KV_LevelEntityPortal(const KV_LevelEntityPortal& other)
    : KV_VirtualNode(other), m_bIgnoredInBNC(other.m_bIgnoredInBNC), m_bAlwaysClosed(other.m_bAlwaysClosed) {
    createRenderer(&KV_EntityRendererFactory::createPortalRenderer);
}

KV_LevelEntityPortal& KV_LevelEntityPortal::operator=(const KV_LevelEntityPortal& other) {
    KV_VirtualNode::operator=(other);
    // The polygon is left out on purpose: this portal stays linked to the one it has.
    m_bIgnoredInBNC = other.m_bIgnoredInBNC;
    m_bAlwaysClosed = other.m_bAlwaysClosed;
    return *this;
}

// Unlinks first, so that the polygon does not keep a reference to a portal that is gone.
KV_LevelEntityPortal::~KV_LevelEntityPortal() { setPortalPolygon(nullptr); }

KV_LevelEntity* KV_LevelEntityPortal::clone() const { return R_new<KV_LevelEntityPortal>(*this); }

void KV_LevelEntityPortal::setPortalPolygon(KV_Polygon* polygon) { link(m_pPolygon, polygon); }

void KV_LevelEntityPortal::polygonRemoved(KV_Polygon* polygon) {
    if (polygon == m_pPolygon) setPortalPolygon(nullptr);
}

void KV_LevelEntityPortal::saveEntitySpecificData(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LVL_ENTITY_PORTAL_VERSION);
    file << storedPosition(m_pPolygon) << m_bIgnoredInBNC << m_bAlwaysClosed;
    file.closeChunk();
}

void KV_LevelEntityPortal::loadEntitySpecificData(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_PORTAL_VERSION);
    data >> m_polygonIndex;
    // The flags came one by one. A record of version 2 holds the first and leaves m_bAlwaysClosed
    // at its default, false.
    if (data.getVersion() > 1) data >> m_bIgnoredInBNC;
    if (data.getVersion() > 2) data >> m_bAlwaysClosed;
}

void KV_LevelEntityPortal::takePolygons(const std::vector<KV_Polygon*>& polygons) {
    // A position outside the mesh makes no link, which checkPolygon then reports.
    if (m_polygonIndex < polygons.size()) setPortalPolygon(polygons[m_polygonIndex]);
}

bool KV_LevelEntityPortal::checkPolygon() const {
    if (!m_pPolygon) reportMissing("PortalNode polyidx %d not found in parent mesh '%s'.", m_polygonIndex);
    return m_pPolygon != nullptr;
}
