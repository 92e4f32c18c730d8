/*
 * Stores the vertices and triangles of an imported mesh and answers geometric questions about a
 * triangle. A triangle holds vertex numbers and looks up the positions in m_pParent, so the parent
 * must be set, and its vertices loaded, before a triangle is loaded or measured. Loading and
 * assignment both hand the material to setMaterial, which tells the parent.
 */
#include "scenedoc/geometry/TMVertex.h"

#include "outside/mathgfx/Stream.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <algorithm>
#include <limits>

void KV_TMVertex::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_TMVERTEX_VERSION);
    data >> m_position >> m_normal >> m_color.r >> m_color.g >> m_color.b >> m_texture;
    m_color.a = 255;
}

void KV_TMVertex::save(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_TMVERTEX_VERSION);
    file << m_position << m_normal << m_color.r << m_color.g << m_color.b << m_texture;
    file.closeChunk();
}

KV_TMTriangle& KV_TMTriangle::operator=(const KV_TMTriangle& other) {
    std::copy(std::begin(other.m_vertices), std::end(other.m_vertices), m_vertices);
    std::copy(std::begin(other.m_texture), std::end(other.m_texture), m_texture);
    m_value = other.m_value;
    m_pParent = other.m_pParent;
    // Comes after m_pParent is copied, so that the new parent hears of the change and not the
    // former one.
    setMaterial(other.getMaterial());
    return *this;
}

void KV_TMTriangle::setMaterial(KV_Material* material) {
    m_material.set(material);
    if (m_pParent) m_pParent->invalidateMapping();
}

// The cross product of two sides, in the mesh's own space: (0,0,0), (2,0,0) and (0,3,0) give
// (0,0,6), whose length is twice the area. Corners on one line give a zero vector.
void KV_TMTriangle::getNormal(M_Vector3d& normal) const {
    const std::vector<KV_TMVertex>& vertices = m_pParent->getVertices();
    const M_Vector3d& corner = vertices[m_vertices[0]].m_position;
    normal = (vertices[m_vertices[1]].m_position - corner) ^ (vertices[m_vertices[2]].m_position - corner);
}

void KV_TMTriangle::getCenter(M_Vector3d& world) const {
    M_Vector3d sum;
    for (int vertex : m_vertices) sum += m_pParent->getVertices()[vertex].m_position;
    world = m_pParent->worldTransform(sum / 3);
}

std::pair<int, int> KV_TMTriangle::getClosestEdge(const M_Vector3d& worldPoint) const {
    std::pair<int, int> closest{-1, -1};
    double least = std::numeric_limits<double>::max();
    for (int corner = 0; corner < 3; ++corner) {
        const int next = (corner + 1) % 3;
        const auto a = m_pParent->worldTransform(m_pParent->getVertices()[m_vertices[corner]].m_position);
        const auto side =
            m_pParent->worldTransform(m_pParent->getVertices()[m_vertices[next]].m_position) - a;
        // The foot point as a fraction of the side. For a side from (0,0,0) to (4,0,0), the point
        // (1,2,0) gives 4 / 16 = 0.25, and (6,2,0) gives 1.5, which is past the end.
        const double foot = (worldPoint - a).dot(side) / side.lengthSquared();
        // Negated so that a side without length, where foot is 0 / 0 and thus not a number, is
        // skipped too.
        if (!(foot >= 0 && foot <= 1)) continue;
        const double distance = (worldPoint - a - side * foot).length();
        if (distance >= least) continue;
        least = distance;
        closest = {corner, next};
    }
    return closest;
}

void KV_TMTriangle::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_TMTRIANGLE_VERSION);
    const int vertices = static_cast<int>(m_pParent->getVertices().size());
    for (int& vertex : m_vertices) {
        data >> vertex;
        // The other methods index with these numbers unchecked, so the range is settled here: with
        // 8 vertices, 0 to 7 pass.
        if (vertex < 0 || vertex >= vertices) data.throwDataError();
    }
    int unused;
    // Version 1 records have six more numbers here, which must be read over to reach the texture
    // coordinates.
    if (data.getVersion() <= 1)
        for (int i = 0; i < 6; ++i) data >> unused;
    for (M_Vector2Template<float>& corner : m_texture) data >> corner.x >> corner.y;

    CString category, name;
    data >> category >> name;
    KV_Material* material = nullptr;
    if (const KV_Document* document = m_pParent->getDocument()) {
        material = document->getMaterials()->find(category, name);
        if (!material) material = document->getMaterials()->getDefaultMaterial();
    }
    setMaterial(material);
    data >> m_value;
}

void KV_TMTriangle::save(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_TMTRIANGLE_VERSION);
    for (int vertex : m_vertices) file << vertex;
    for (const M_Vector2Template<float>& corner : m_texture) file << corner.x << corner.y;
    const KV_MaterialsCategory* category = m_material ? m_material->getParent() : nullptr;
    file << (category ? category->name() : CString()) << (m_material ? m_material->name() : CString());
    file << m_value;
    file.closeChunk();
}
