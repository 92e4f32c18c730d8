/*
 * Converts vectors, transforms and meshes between the hk types and Bullet's, and declares the
 * function that reports errors.
 */
#pragma once

#include "platform/physics/TreeShape.h"
#include "platform/physics/Types.h"

#include <btBulletDynamicsCommon.h>

#include <source_location>

// For the sources of this folder alone.

inline btVector3 toBullet(const hkVector4& v) { return {v.x, v.y, v.z}; }
inline hkVector4 fromBullet(const btVector3& v) { return {v.x(), v.y(), v.z()}; }

inline btTransform toBullet(const hkTransform& t) {
    // The hk rotation is kept by columns but btMatrix3x3 takes rows, so the first row gathers the
    // x of all three columns.
    const hkVector4* c = t.rotation.columns;
    return btTransform(btMatrix3x3(c[0].x, c[1].x, c[2].x, c[0].y, c[1].y, c[2].y, c[0].z, c[1].z, c[2].z),
                       toBullet(t.translation));
}
inline hkTransform fromBullet(const btTransform& t) {
    const btMatrix3x3& m = t.getBasis();
    return {{{fromBullet(m.getColumn(0)), fromBullet(m.getColumn(1)), fromBullet(m.getColumn(2))}},
            fromBullet(t.getOrigin())};
}

// Only pointers are handed over: the mesh's arrays must outlive whatever uses the result. The
// index type is not set here, so whoever adds the mesh must name the 16-bit one.
inline btIndexedMesh toBullet(const hkMesh& mesh) {
    btIndexedMesh indexed;
    indexed.m_numTriangles = mesh.triangleCount;
    indexed.m_triangleIndexBase = reinterpret_cast<const unsigned char*>(mesh.indices);
    indexed.m_triangleIndexStride = 3 * sizeof(std::uint16_t);
    indexed.m_numVertices = mesh.vertexCount;
    indexed.m_vertexBase = reinterpret_cast<const unsigned char*>(mesh.vertices);
    indexed.m_vertexStride = 3 * sizeof(float);
    return indexed;
}

// Reports an error to the installed handler. Always false, for `if (!... && !refuse(...))`.
bool refuse(const char* message, const char* detail,
            std::source_location where = std::source_location::current());
