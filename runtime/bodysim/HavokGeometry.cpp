/*
 * Keeps the triangles of a collision geometry and the search tree over them. The arrays come
 * first, set by the caller or filled from a mesh; then a tree is compiled or read over them.
 * Queries go through the tree when there is one and otherwise through all triangles. The tree is
 * made over these same arrays, so they must stay in place as long as it is used.
 */
#include "runtime/bodysim/HavokGeometry.h"

#include "outside/enginecore/geometry/TriangleMesh.h"
#include "platform/physics/Geometry.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokHelpers.h"
#include "runtime/bodysim/SavedValues.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <unordered_map>

X_HavokGeometry_TooLarge_Exception::X_HavokGeometry_TooLarge_Exception(const char* name, unsigned vertices,
                                                                       unsigned triangles) {
    setError("Object \"%s\" is too large for collisions: %u vertices and %u triangles (at most %d of each)",
             name, vertices, triangles, X_HavokGeometry::MaximumCount);
}

X_HavokGeometry* X_HavokGeometry::allocateGeometry() { return R_new<X_HavokGeometry>(); }
void X_HavokGeometry::freeGeometry(const X_HavokGeometry* geometry) { R_delete(geometry); }
// Unlike freeGeometry this reads the geometry, so it must not be null. Whoever shares the tree
// must have let go of it before.
void X_HavokGeometry::freeGeometryAndArrays(const X_HavokGeometry* geometry) {
    freeVertices(geometry->m_vertices);
    freeTriangleIndices(geometry->m_triangles);
    R_deleteArray(geometry->m_surfaceMaterialIndices);
    freeGeometry(geometry);
}
M_Vector3* X_HavokGeometry::allocateVertices(int count) { return R_newArray<M_Vector3>(count); }
void X_HavokGeometry::freeVertices(const M_Vector3* vertices) { R_deleteArray(vertices); }
X_HavokGeometry::TriangleIndices* X_HavokGeometry::allocateTriangleIndices(int count) {
    return R_newArray<TriangleIndices>(count);
}
void X_HavokGeometry::freeTriangleIndices(const TriangleIndices* triangles) { R_deleteArray(triangles); }

hkMesh X_HavokGeometry::getMesh() const {
    // Hands out pointers into the arrays and copies nothing.
    return {m_vertices ? &m_vertices->x : nullptr, m_vertexCount,
            m_triangles ? m_triangles->corners : nullptr, m_triangleCount};
}

void X_HavokGeometry::buildBVTree(std::shared_ptr<const hkMoppCode> code) {
    m_bvTree = std::make_shared<hkTreeShape>(getMesh(), std::move(code));
    // Leads from the shape back to this geometry, which therefore must not go before the tree's
    // users do.
    m_bvTree->setUserData(this);
}

void X_HavokGeometry::calculateMoppAndBuildBVTree() { buildBVTree(hkMoppCode::compile(getMesh())); }

// The framing around the tree: its four numbers and its length.
void X_HavokGeometry::writeMopp(R_MemoryFile& file) {
    const auto code = m_bvTree ? m_bvTree->getCode() : hkMoppCode::compile(getMesh());
    hkVector4 info = code->getInfo();
    const hkArray<std::uint8_t> bytes = code->save();
    const auto size = static_cast<std::int32_t>(bytes.size());
    // readMoppAndBuildBVTree expects this very order: 16 bytes of numbers, 4 of length, then the
    // tree.
    for (int i = 0; i < 4; ++i) file.write(&info[i], sizeof(float));
    file.write(&size, sizeof size);
    file.write(bytes.data(), static_cast<unsigned>(bytes.size()));
}

void X_HavokGeometry::readMoppAndBuildBVTree(R_MemoryFile& file) {
    // The arrays must be set before this call, since the tree is checked and built against them. A
    // count of 40000 has become -25536 in 16 bits and is refused; testing that first also keeps
    // the ranges below from ending before they begin.
    const bool isSound =
        m_vertexCount >= 0 && m_triangleCount >= 0 && // more than 16 bits hold
        std::all_of(m_triangles, m_triangles + m_triangleCount,
                    [&](const TriangleIndices& triangle) {
                        return *std::max_element(triangle.corners, triangle.corners + 3) < m_vertexCount;
                    }) &&
        std::all_of(m_vertices, m_vertices + m_vertexCount,
                    [](const M_Vector3& vertex) { return X_SavedValues::isSound(vertex); });
    if (!isSound) file.throwDataError();

    hkVector4 info;
    std::int32_t size = 0;
    for (int i = 0; i < 4; ++i) file.read(&info[i], sizeof(float));
    file.read(&size, sizeof size);
    // Tested before the buffer is made, so that a damaged length cannot demand a huge one.
    if (size < 0 || static_cast<unsigned>(size) > file.getRemaining()) file.throwDataError();
    std::vector<std::uint8_t> bytes(size);
    file.read(bytes.data(), static_cast<unsigned>(size));

    // By now the stream is past the tree's bytes, so what follows is read correctly even when the
    // tree is discarded.
    auto code = hkMoppCode::load(getMesh(), info, bytes.data(), size);
    buildBVTree(code ? std::move(code) : hkMoppCode::compile(getMesh()));
}

void X_HavokGeometry::collectTriangles(std::vector<int>& triangles, const M_Matrix4x3& box,
                                       const M_Vector3& halfExtents) const {
    if (!m_bvTree) {
        triangles.resize(m_triangleCount);
        std::iota(triangles.begin(), triangles.end(), 0);
        return;
    }
    hkTransform place;
    X_Convert::toHTransform(place, box);
    hkVector4 half;
    X_Convert::toHVector4(half, halfExtents);
    m_bvTree->queryBox(place, half, triangles);
}

int X_HavokGeometry::findTriangle(const M_Vector3& start, const M_Vector3& end) const {
    if (m_bvTree) {
        hkVector4 from, to;
        X_Convert::toHVector4(from, start);
        X_Convert::toHVector4(to, end);
        hkShape::hkRayResults results;
        m_bvTree->castRay(from, to, results);
        return results.triangle;
    }
    int found = -1;
    // Only fractions below 1 count, so a triangle met just at the line's end is not found here. Of
    // equally near ones the first stays.
    float nearest = 1;
    for (int i = 0; i < m_triangleCount; ++i) {
        const std::uint16_t* corners = m_triangles[i].corners;
        float fraction;
        if (X_HavokHelpers::intersectSegmentTriangle(start, end, m_vertices[corners[0]],
                                                     m_vertices[corners[1]], m_vertices[corners[2]],
                                                     &fraction) &&
            fraction < nearest) {
            nearest = fraction;
            found = i;
        }
    }
    return found;
}

bool X_HavokGeometry::testIsApproximatelyConvex() const { return hkTestConvexity(getMesh(), 0.001f); }

unsigned X_HavokGeometry::testIsValidPolytope() const { return hkTestPolytope(getMesh(), SmallestArea); }

bool X_HavokGeometry::testContainsZeroAreaTriangles(std::vector<int>* triangles) const {
    std::vector<int> found = hkFindZeroAreaTriangles(getMesh(), SmallestArea);
    // Must be asked before the list is moved away.
    const bool contains = !found.empty();
    if (triangles) *triangles = std::move(found);
    return contains;
}

int X_HavokGeometry::removeDuplicateVertices() {
    struct Hash {
        std::size_t operator()(const M_Vector3& v) const {
            std::size_t hash = 0;
            // The multiplication makes the order of the coordinates matter, so (1, 2, 3) and (3,
            // 2, 1) differ.
            for (int i = 0; i < 3; ++i) hash = hash * 0x9E3779B97F4A7C15 + std::hash<float>()(v[i]);
            return hash ^ hash >> 32;
        }
    };
    std::unordered_map<M_Vector3, int, Hash> places(m_vertexCount);
    std::vector<std::uint16_t> newIndices(m_vertexCount);
    int kept = 0;
    for (int i = 0; i < m_vertexCount; ++i) {
        const auto [place, isNew] = places.try_emplace(m_vertices[i], kept);
        // Vertices are moved together in place; kept never exceeds i, so none is overwritten
        // before it is read. A, B, A, C become A, B, C with new indices 0, 1, 0, 2, and a triangle
        // (1, 2, 3) becomes (1, 0, 2).
        if (isNew) m_vertices[kept++] = m_vertices[i];
        newIndices[i] = static_cast<std::uint16_t>(place->second);
    }
    // Triangles keep their number and order, so the material indices still fit. A corner that
    // names no vertex is left as it is.
    for (int i = 0; i < m_triangleCount; ++i)
        for (std::uint16_t& corner : m_triangles[i].corners)
            if (corner < m_vertexCount) corner = newIndices[corner];
    // Lowered only now, because the loop above compares with the old count.
    m_vertexCount = static_cast<std::int16_t>(kept);
    return kept;
}

void X_HavokGeometry::constructFromConvexTriangleMesh(P_TriangleMesh* mesh, const M_Matrix4x3& transform,
                                                      const char* name) {
    const unsigned vertexCount = mesh->getVertexCount(), triangleCount = mesh->getTriangleCount();
    // Must come before the counts are narrowed to 16 bits, of which 32767 is the largest. Nothing
    // has been allocated yet when this throws.
    if (std::max(vertexCount, triangleCount) > MaximumCount)
        R_throw<X_HavokGeometry_TooLarge_Exception>(name, vertexCount, triangleCount);
    setVertices(allocateVertices(static_cast<int>(vertexCount)), static_cast<int>(vertexCount));
    setTriangles(allocateTriangleIndices(static_cast<int>(triangleCount)), static_cast<int>(triangleCount));
    // The buffers are read only between lock and unlock. The transform is worked into the
    // positions, so the geometry need not remember it.
    mesh->lock();
    for (unsigned i = 0; i < vertexCount; ++i)
        m_vertices[i] = mesh->getVertexBuffer().getPosition(i) * transform;
    const P_TriangleBuffer& triangles = mesh->getTriangleBuffer();
    for (unsigned i = 0; i < triangleCount; ++i)
        for (int corner = 0; corner < 3; ++corner)
            m_triangles[i].corners[corner] = static_cast<std::uint16_t>(triangles.getVertexIndex(i, corner));
    mesh->unlock();
    // Takes the caller's word; nothing here tests the shape.
    setIsConvex(true);
    // Comes last, as it also rewrites the corners of the triangles. Meshes for drawing often
    // repeat a position where normals or texture coordinates differ.
    removeDuplicateVertices();
}
