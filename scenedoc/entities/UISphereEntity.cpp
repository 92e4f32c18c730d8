/*
 * Gives entities a spherical extent whose one radius serves picking, bounds and storage, together
 * with the name of a database record. Loading sends the name through setSharedDBName so that it
 * takes the database's form, but reads the radius straight into its field. Placing works down the
 * tree: the children receive the world place that this entity has just taken.
 */
#include "scenedoc/entities/UISphereEntity.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/document/SharedDB.h"

KV_UISphereEntity::KV_UISphereEntity(KV_EntityTypeId typeId, KV_EntityPicture picture, double radius)
    : KV_LevelEntity(typeId, picture), m_radius(radius) {}

KV_UISphereEntity::KV_UISphereEntity(const KV_UISphereEntity& other)
    : KV_LevelEntity(other), m_radius(other.m_radius), m_sharedDBName(other.m_sharedDBName) {}

KV_UISphereEntity& KV_UISphereEntity::operator=(const KV_UISphereEntity& other) {
    KV_LevelEntity::operator=(other);
    m_radius = other.m_radius;
    m_sharedDBName = other.m_sharedDBName;
    return *this;
}

void KV_UISphereEntity::setRadius(double radius) {
    m_radius = radius;
    invalidateObject(true);
}

void KV_UISphereEntity::setSharedDBName(const std::string& name, bool check) {
    // An empty name, an unchecked one or a missing database all leave the pointer null, and the
    // name is then stored as given.
    const KV_SharedDB* database = check && !name.empty() ? KV_SharedDB::instance() : nullptr;
    m_sharedDBName = database ? database->getCheckedSharedDBName(getEntityId(), name) : name;
}

void KV_UISphereEntity::saveEntitySpecificData(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_LVL_ENTITY_UISPHERE_VERSION);
    file << m_sharedDBName << m_radius;
    file.closeChunk();
}

void KV_UISphereEntity::loadEntitySpecificData(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_LVL_ENTITY_UISPHERE_VERSION);
    std::string name;
    data >> name >> m_radius;
    setSharedDBName(name, true);
}

// Hidden markers keep their place too.
void KV_UISphereEntity::handleHierarchy(const M_Vector3d& parentPosition, const M_Matrix3d& parentRotation,
                                        bool force) {
    placeIn(parentPosition, parentRotation);
    for (KV_LevelEntity* child : getChildren())
        child->handleHierarchy(m_worldPosition, m_worldRotation, force);
}

// From inside, as the camera often is in a large trigger, the ray hits where it leaves: what stands in the
// sphere can still be picked.
bool KV_UISphereEntity::intersectRay(M_Vector3d& hit, double& distance, const M_Vector3d& origin,
                                     const M_Vector3d& direction, bool, bool inObjectSpace, PolygonFilter) {
    double entry, exit;
    // Moving the origin is enough to reach the sphere's own space, since turning does not change a
    // sphere.
    if (!isVisible() ||
        !intersectSphere(inObjectSpace ? origin : origin - m_worldPosition, direction, m_radius, entry, exit))
        return false;
    const double nearest = entry > 0 ? entry : exit;
    // distance comes in as the limit and stays untouched on a miss: a sphere met at 8 loses to a
    // limit of 7.
    if (nearest >= distance) return false;
    distance = nearest;
    hit = origin + direction * nearest;
    return true;
}

void KV_UISphereEntity::calculateBoundingBox() {
    m_boundingRadius = m_radius;
    m_bboxMax = {m_radius, m_radius, m_radius};
    m_bboxMin = -m_bboxMax;
}
