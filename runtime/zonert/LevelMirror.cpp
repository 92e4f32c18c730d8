/*
 * Fills a mirror from its record and finds the picture of its triangles. The level's materials
 * must have been read before, since the triangles' indices are checked against their count.
 */
#include "runtime/zonert/LevelMirror.h"

#include "runtime/zonert/LevelMaterials.h"

void X_LevelMirror::read(X_LevelReading& reading) {
    R_MemoryFile& file = reading.file;
    m_materials = reading.materials;
    M_Vector3 normal;
    file >> normal >> m_plane.origin >> m_radius >> m_boxMin >> m_boxMax >> m_fresnel;
    m_plane.setNormalRaw(normal);
    m_triangles.resize(std::size_t(reading.readCount(68)));
    for (Triangle& triangle : m_triangles) {
        triangle.material = reading.readIndex(m_materials->getMaterialCount(), false);
        for (M_Vector3& corner : triangle.corners) file >> corner;
        for (M_Vector2& coordinate : triangle.textureCoordinates) file >> coordinate;
    }
    m_room = reading.readRoom();
}

P_Map* X_LevelMirror::getMap(int material) const {
    // An index past the last material gives null too, so callers have to test the result in either
    // case.
    if (material >= m_materials->getMaterialCount()) return nullptr;
    const P_Material* const shown = m_materials->getMaterial(material);
    return shown->getTextureCount() ? shown->getTexture(0) : nullptr;
}
