/*
 * Ties a vertex buffer and a triangle buffer into one mesh under a fixed vertex format. allocate
 * sizes both and sets the used counts, which the loops over vertices and triangles go by. Loading
 * allocates first, then fills the arrays straight from the stream and checks the indices last.
 * Duplicating copies both buffers into a mesh already made with the same format.
 */
#include "outside/enginecore/geometry/TriangleMesh.h"

#include "bedrock/MemoryFile.h"
#include "outside/enginecore/driver/CPUDriver.h"

#include <algorithm>

P_TriangleMeshBase::P_TriangleMeshBase(P_CPUDriver* driver, const P_VertexFormat& format)
    : P_Primitive(driver), m_format(format), m_vertices(driver->createVertexBuffer()),
      m_triangles(driver->createTriangleBuffer()) {}

void P_TriangleMeshBase::allocate(unsigned triangles, unsigned vertices, bool keepContents) {
    // 0x10000 vertices are still allowed, as the highest index is then 65535.
    if (vertices > 0x10000) R_throw<R_MemoryException_Allocation>();
    if (keepContents) {
        m_vertices->resize(vertices, m_format);
        m_triangles->resize(triangles, m_format);
    } else {
        m_vertices->construct(vertices, m_format);
        m_triangles->construct(triangles, m_format);
    }
    m_vertices->setUsedCount(vertices);
    m_triangles->setUsedCount(triangles);
}

void P_TriangleMeshBase::lock() {
    m_vertices->lock();
    m_triangles->lock();
}

void P_TriangleMeshBase::unlock() {
    m_triangles->unlock();
    m_vertices->unlock();
}

void P_TriangleMeshBase::calculateVertexNormals() {
    // Without normals in the format their array is empty and must not be written.
    if (!m_format.hasNormal()) return;
    const M_Vector3* const positions = m_vertices->getPositions();
    M_Vector3* const normals = m_vertices->accessNormals();
    std::fill_n(normals, getVertexCount(), M_Vector3());
    for (unsigned i = 0; i < getTriangleCount(); ++i) {
        const auto& [a, b, c] = m_triangles->getTriangles()[i];
        // As long as twice the triangle's area.
        const M_Vector3 normal = (positions[b] - positions[a]) ^ (positions[c] - positions[a]);
        // The sum is taken before any scaling, so area acts as the weight: a right triangle with
        // legs of 2 adds a vector of length 4, one with legs of 1 adds length 1.
        for (const int corner : {a, b, c}) normals[corner] += normal;
    }
    // A vertex that no triangle uses arrives here with a sum of zero.
    for (unsigned i = 0; i < getVertexCount(); ++i) normals[i].normalizeSafe();
}

void P_TriangleMeshBase::loadFromMemoryFile(R_MemoryFile& file, bool hasLightmap, bool hasDetail,
                                            bool useDetail) {
    unsigned short triangles, vertices;
    file >> triangles >> vertices;
    // With a lightmap but no detail this is 10 floats, 40 bytes; 100 such vertices and 50
    // triangles need 4300 bytes. The check comes before allocate, so a stream that is too short
    // leaves the mesh as it was.
    const unsigned vertexSize = (3 + 3 + 2 + 2 * hasLightmap + 2 * hasDetail) * sizeof(float);
    if (file.getRemaining() < vertices * vertexSize + triangles * sizeof(P_TriangleBuffer::Triangle))
        file.throwDataError();
    allocate(triangles, vertices, false);

    // Unwanted arrays are skipped by their full size, so that the next array is read from its
    // proper place.
    const auto read = [&](void* array, bool wanted, unsigned elementSize) {
        if (wanted)
            file.read(array, vertices * elementSize);
        else
            file.seek(int(vertices * elementSize), R_MemoryFile::SeekRelative);
    };
    // The stream holds pairs of floats, so a set of any other dimension cannot take them and is
    // skipped.
    const auto readCoordinates = [&](int set, bool wanted) {
        read(m_vertices->accessTextureCoordinates(set),
             wanted && m_format.getTextureCoordinateDimension(set) == 2, sizeof(M_Vector2));
    };
    read(m_vertices->accessPositions(), m_format.hasPosition(), sizeof(M_Vector3));
    read(m_vertices->accessNormals(), m_format.hasNormal(), sizeof(M_Vector3));
    readCoordinates(0, true);
    if (hasLightmap) readCoordinates(1, true);
    if (hasDetail) readCoordinates(2, useDetail);

    P_TriangleBuffer::Triangle* const corners = m_triangles->accessTriangles();
    file.read(corners, triangles * sizeof(*corners));
    // Indices must be below the vertex count: with 4 vertices, a corner of 4 fails. By then the
    // old contents are already replaced.
    for (unsigned i = 0; i < triangles; ++i)
        if (std::max({corners[i][0], corners[i][1], corners[i][2]}) >= vertices) {
            allocate(0, 0, false); // nobody draws what is left of it
            file.throwDataError();
        }
}

// m_format is not copied; the target must have been constructed with the other's format, as
// createDuplicate does.
void P_TriangleMeshBase::duplicate(const P_TriangleMeshBase& other) {
    m_vertices->copyFrom(*other.m_vertices);
    m_triangles->copyFrom(*other.m_triangles);
}

std::unique_ptr<P_Primitive> P_TriangleMesh::createDuplicate(P_CPUDriver* driver) const {
    std::unique_ptr<P_TriangleMesh> copy = driver->createTriangleMesh(getVertexFormat());
    copy->duplicate(*this);
    return copy;
}
