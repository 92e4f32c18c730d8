#pragma once

#include "outside/maths/Vector3.h"

class R_MemoryFile;

// A mesh vertex. Only its local position is stored; the mesh derives the rest.
class KV_Vertex {
public:
    static constexpr int KAVRO_VERTEX_VERSION = 1;

    KV_Vertex() = default;
    explicit KV_Vertex(const M_Vector3d& position) : m_local(position), m_world(position) {}
    KV_Vertex& operator=(const M_Vector3d& position) {
        m_local = m_world = position;
        return *this;
    }

    bool operator==(const KV_Vertex& other) const { return m_local == other.m_local; }
    KV_Vertex& operator+=(const M_Vector3d& offset) {
        m_local += offset;
        return *this;
    }
    KV_Vertex& operator-=(const M_Vector3d& offset) {
        m_local -= offset;
        return *this;
    }

    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;

    M_Vector3d m_local; // in the mesh's space
    M_Vector3d m_world; // by KV_Mesh::transform
    int m_index = -1;   // its place in the mesh's list, kept by the mesh
};
