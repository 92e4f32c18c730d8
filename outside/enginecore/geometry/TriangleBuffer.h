/*
 * Stores the corner indices of triangles and marks the buffer as changed on every write access.
 * The sizing hooks are overrides of P_Buffer, so the array grows and shrinks through the base
 * class. Neither triangle numbers nor vertex numbers are checked here.
 */
#pragma once

#include "outside/enginecore/geometry/Buffer.h"

#include <array>
#include <vector>

// The triangles of a mesh: three vertex numbers each, 16 bits wide.
class P_TriangleBuffer : public P_Buffer {
public:
    using Triangle = std::array<std::uint16_t, 3>;

    void setVertexIndices(unsigned triangle, int a, int b, int c) {
        // The casts keep the low 16 bits, so 65536 would become 0.
        m_triangles[triangle] = {std::uint16_t(a), std::uint16_t(b), std::uint16_t(c)};
        setChanged(true);
    }
    void setVertexIndex(unsigned triangle, int corner, int vertex) {
        m_triangles[triangle][corner] = std::uint16_t(vertex);
        setChanged(true);
    }
    int getVertexIndex(unsigned triangle, int corner) const { return m_triangles[triangle][corner]; }

    const Triangle* getTriangles() const { return m_triangles.data(); }
    // The mark is set when the pointer is handed out, not when it is written through; resizing may
    // invalidate the pointer.
    Triangle* accessTriangles() { return setChanged(true), m_triangles.data(); }

protected:
    void alloc(unsigned count, const P_VertexFormat& format) override;
    void realloc(unsigned count, const P_VertexFormat& format, unsigned kept) override;
    void dealloc() override;
    void copy(const P_Buffer& other, unsigned count) override;

private:
    std::vector<Triangle> m_triangles;
};
static_assert(sizeof(P_TriangleBuffer::Triangle) == 6); // as files and devices hold them
