/*
 * Reads and writes the record of one polygon, finds its material and lightmap in the level, and
 * builds a text that tells materials apart by their looks. The record holds just a range of
 * vertices, so setPool() must come first and the pool must be filled before loadBase().
 */
#include "runtime/zonestore/MeshPolygon.h"

#include "outside/commonstore/SharedDB.h"
#include "runtime/zonestore/Level.h"
#include "runtime/zonestore/MaterialContainer.h"
#include "runtime/zonestore/ObjectContainers.h"

void X_LevelDBMeshPolygon::loadBase(R_MemoryFile& file) {
    unsigned type;
    file >> m_firstVertex >> m_vertexCount >> m_normal >> type >> m_materialIndex >> m_lightmapIndex >>
        m_maxEdgeLength >> m_maxAngle >> m_smoothingGroup;
    m_type = Type(type);
    const std::size_t pooled = m_pool ? m_pool->size() : 0;
    // Signs are tested first, because the cast would turn -1 into a huge number. With 100 pooled
    // vertices, first 96 and count 4 pass, while count 5 throws. Without a pool just the empty
    // range at 0 passes.
    if (m_firstVertex < 0 || m_vertexCount < 0 ||
        std::size_t(m_firstVertex) + std::size_t(m_vertexCount) > pooled)
        file.throwDataError();

    m_material = getLevel()->getMaterialContainer().findMaterial(m_materialIndex);
    m_lightmap = getLevel()->getLightmapContainer().find(m_lightmapIndex);
}

void X_LevelDBMeshPolygon::saveBase(R_MemoryFile& file) const {
    file << m_firstVertex << m_vertexCount << m_normal << unsigned(m_type) << m_materialIndex
         << m_lightmapIndex << m_maxEdgeLength << m_maxAngle << m_smoothingGroup;
}

std::string X_LevelDBMeshPolygon::getMaterialID() const {
    if (!m_material) return {};
    // Beside its pictures a material looks as its surface does.
    int surface = -1;
    const X_SharedDBSurfaceMaterial* const properties = m_material->getSurfaceMaterialProperties();
    const auto* const surfaces = m_material->getMaterialContainer()->getSurfaceMaterialContainer();
    // Without properties or a surface container the number stays -1.
    if (properties && surfaces) surfaces->findIndexByName(properties->getName().c_str(), surface);
    std::string id(m_material->getTextureName());
    id.append("::").append(m_material->getAlphaTextureName());
    // Textures "wall" and "" with surface 3 and an alpha test give "wall::::3::0::1".
    for (const int part : {surface, int(m_material->isAdultContent()), int(m_material->doesAlphaTest())})
        id += "::" + std::to_string(part);
    return id;
}
