#pragma once

#include "bedrock/MemoryFile.h"
#include "outside/mathgfx/Color.h"
#include "outside/mathgfx/PlanarSpace3.h"

// Colours, double vectors, matrices and planar spaces in the chunked stream. Unlike the float vectors, which
// have tags of their own, they are written as their numbers one after another.

inline R_MemoryFile& operator<<(R_MemoryFile& file, const G_FColor& c) {
    return file << c.r << c.g << c.b << c.a;
}
// Formats differ in the order of its bytes; it must not be written as the floats that it can become.
R_MemoryFile& operator<<(R_MemoryFile& file, const G_Color& c) = delete;
inline R_MemoryFile& operator>>(R_MemoryFile& file, G_FColor& c) { return file >> c.r >> c.g >> c.b >> c.a; }

inline R_MemoryFile& operator<<(R_MemoryFile& file, const M_Vector2d& v) { return file << v.x << v.y; }
inline R_MemoryFile& operator>>(R_MemoryFile& file, M_Vector2d& v) { return file >> v.x >> v.y; }

inline R_MemoryFile& operator<<(R_MemoryFile& file, const M_Vector3d& v) { return file << v.x << v.y << v.z; }
inline R_MemoryFile& operator>>(R_MemoryFile& file, M_Vector3d& v) { return file >> v.x >> v.y >> v.z; }

inline R_MemoryFile& operator<<(R_MemoryFile& file, const M_Matrix3d& m) {
    return file << m[0] << m[1] << m[2];
}
inline R_MemoryFile& operator>>(R_MemoryFile& file, M_Matrix3d& m) { return file >> m[0] >> m[1] >> m[2]; }

inline R_MemoryFile& operator<<(R_MemoryFile& file, const M_Matrix4x3d& m) {
    return file << m.rotation << m.translation;
}
inline R_MemoryFile& operator>>(R_MemoryFile& file, M_Matrix4x3d& m) {
    return file >> m.rotation >> m.translation;
}

inline R_MemoryFile& operator<<(R_MemoryFile& file, const M_PlanarSpace3d& space) {
    return file << space.normal << space.origin << space.basis << space.offset;
}
// Throws M_PlanarSpace3Exception_Singular, with everything read, when the stored axes span no space.
inline R_MemoryFile& operator>>(R_MemoryFile& file, M_PlanarSpace3d& space) {
    file >> space.normal >> space.origin >> space.basis >> space.offset;
    space.updateInverse();
    return file;
}
