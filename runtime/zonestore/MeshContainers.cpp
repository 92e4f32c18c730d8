/*
 * Hands mesh polygons the pool in which their vertices lie, and copies polygons between
 * containers. The pool is held by pointer only, so it must outlive the polygons, and copies share
 * their vertices with the originals.
 */
#include "runtime/zonestore/MeshContainers.h"

void X_LevelDBMeshPolygonContainer::adopt(X_LevelDBMeshPolygon& polygon) {
    X_LevelDBLevelContainer::adopt(polygon);
    polygon.setPool(m_pool);
}

// Reaches the polygons that are here now; adopt() passes the same pool to those that come later.
void X_LevelDBMeshPolygonContainer::setPool(X_LevelDBMeshPolygon::VertexPool* pool) {
    m_pool = pool;
    for (X_LevelDBMeshPolygon* polygon = getFirst(); polygon; polygon = getNext()) polygon->setPool(pool);
}

void X_LevelDBMeshPolygonContainer::copyPolygons(const X_LevelDBMeshPolygonContainer& other) {
    m_pool = other.m_pool;
    m_initialRadiosities = other.m_initialRadiosities;
    construct(other.getCount());
    for (const X_LevelDBMeshPolygon* from = other.getFirst(); from; from = other.getNext()) {
        X_LevelDBMeshPolygon* const to = getDataForNextInsertion();
        *to = *from;
        // Keeps the polygon's index, because the radiosities are looked up by it: 2 and 5 stay 2
        // and 5.
        insert(other.getCurrentIndex(), to);
    }
    numberLike(other);
}

// The reference may lead into the map, so it must not be used after freeSourceData(). Asking for a
// polygon without an entry adds none.
const M_Vector3& X_LevelDBMeshPolygonContainer::getInitialRadiosity(int polygon) const {
    static const M_Vector3 none;
    const auto found = m_initialRadiosities.find(polygon);
    return found == m_initialRadiosities.end() ? none : found->second;
}
