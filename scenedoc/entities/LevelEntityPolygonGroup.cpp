/*
 * Keeps a set of polygons together with smoothing and lighting settings, and stores the members as
 * positions in the parent mesh. Membership is recorded on both sides, in the group's set and in
 * the polygon's, and the methods here change the two together. Loading has two stages:
 * loadEntitySpecificData only notes the positions, and takePolygons turns them into members once
 * the mesh's polygons are available.
 */
#include "scenedoc/entities/LevelEntityPolygonGroup.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/geometry/Mesh.h"

#include <algorithm>

KV_LevelEntityPolygonGroup::KV_LevelEntityPolygonGroup()
    : KV_VirtualNode(KV_TYPE_POLYGON_GROUP, KV_PICTURE_POLYGON_GROUP) {}

KV_LevelEntityPolygonGroup::KV_LevelEntityPolygonGroup(const KV_LevelEntityPolygonGroup& other)
    : KV_VirtualNode(other), m_properties(other.m_properties) {}

// Takes over the settings alone. This group keeps its own members, as their back links name this
// object.
KV_LevelEntityPolygonGroup& KV_LevelEntityPolygonGroup::operator=(const KV_LevelEntityPolygonGroup& other) {
    KV_VirtualNode::operator=(other);
    m_properties = other.m_properties;
    return *this;
}

// The polygons do not belong to the group and may outlive it, so their links back to it must go.
KV_LevelEntityPolygonGroup::~KV_LevelEntityPolygonGroup() { removeAll(); }

KV_LevelEntity* KV_LevelEntityPolygonGroup::clone() const { return R_new<KV_LevelEntityPolygonGroup>(*this); }

void KV_LevelEntityPolygonGroup::addPolygon(KV_Polygon* polygon) {
    if (!polygon) return;
    m_polygons.insert(polygon);
    polygon->m_groups.insert(this);
}

void KV_LevelEntityPolygonGroup::removePolygon(KV_Polygon* polygon) {
    // The back link is touched only if the polygon was a member, so null and strangers do nothing.
    if (m_polygons.erase(polygon)) polygon->m_groups.erase(this);
}

void KV_LevelEntityPolygonGroup::removeAll() {
    // Does not go through removePolygon, which would erase from the set while it is being walked.
    for (KV_Polygon* polygon : m_polygons) polygon->m_groups.erase(this);
    m_polygons.clear();
}

std::vector<KV_Polygon*> KV_LevelEntityPolygonGroup::getSorted() const {
    std::vector<KV_Polygon*> sorted;
    // Walks the mesh and not the set, whose order is that of addresses. Under a parent that is no
    // mesh the result is empty.
    if (auto* mesh = dynamic_cast<KV_Mesh*>(getParent()))
        for (KV_Polygon& polygon : mesh->m_polygons)
            if (isMember(&polygon)) sorted.push_back(&polygon);
    return sorted;
}

void KV_LevelEntityPolygonGroup::saveEntitySpecificData(R_MemoryFile& file) const {
    std::vector<std::uint32_t> positions;
    for (const KV_Polygon* polygon : m_polygons) {
        const std::uint32_t position = storedPosition(polygon);
        if (position != NoPolygon) positions.push_back(position); // else it has gone to another mesh
    }
    // The set yields its members by address, which differs from run to run. Sorted, members at 7,
    // 2 and 5 are written as the count 3 and then 2, 5, 7.
    std::sort(positions.begin(), positions.end());

    file.createChunk(0, KAVRO_LVL_ENTITY_POLYGROUP_VERSION);
    file << static_cast<unsigned>(positions.size());
    for (std::uint32_t position : positions) file << position;
    file << m_properties.smooth << m_properties.smoothGeometry << m_properties.maxAngle
         << m_properties.maxEdgeLength << m_properties.freezeLightmaps << m_properties.rayTracing;
    file.closeChunk();
}

void KV_LevelEntityPolygonGroup::loadEntitySpecificData(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_POLYGROUP_VERSION);
    m_polygonIndices.resize(data.readCount<unsigned>());
    for (std::uint32_t& index : m_polygonIndices) data >> index;
    data >> m_properties.smooth >> m_properties.smoothGeometry >> m_properties.maxAngle >>
        m_properties.maxEdgeLength >> m_properties.freezeLightmaps;
    // Records of version 1 end before this flag, which then keeps the value it had.
    if (data.getVersion() > 1) data >> m_properties.rayTracing;
}

void KV_LevelEntityPolygonGroup::takePolygons(const std::vector<KV_Polygon*>& polygons) {
    for (std::uint32_t index : m_polygonIndices) {
        // A position of 12 in a mesh of 10 polygons is reported and skipped, while the others
        // still join. The list is emptied at the end, so a second call adds nothing.
        if (index < polygons.size())
            addPolygon(polygons[index]);
        else
            reportMissing("Polygroup polyidx %d not found in parent mesh '%s'.", index);
    }
    m_polygonIndices.clear();
}
