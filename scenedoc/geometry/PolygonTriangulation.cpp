/*
 * Renews the pieces that a polygon is drawn with after its shape has changed. The outline is
 * flattened, turned clockwise if need be, and cut into triangles or, on request, larger convex
 * pieces. These replace m_triangles, and false means that none came out.
 */
#include "bedrock/System.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/geometry/Polygon.h"
#include "scenedoc/geometry/Polygon2D.h"

bool KV_Polygon::triangulize(bool convexify) {
    constexpr double Tolerance = 0.00001;
    if (m_vertices.empty() && m_edges.empty()) return true;
    if (!m_vertices.empty()) constructEdges();
    m_numVertices = static_cast<int>(m_edges.size());
    m_ngons.clear(); // pieces of a shape that the polygon may no longer have
    m_bTrianglesDirty = true;
    m_bUVRangesValid = false;

    KV_2DPolygon flat(this, Tolerance);
    if (!flat.isClockwise()) {
        if (static_cast<int>(m_index) != NON_EXIT_INDEX)
            AfxMessageBox(R_STR("Poly %d was non-clockwise!", static_cast<int>(m_index)));
        dump();
        flipVertexOrder();
        // The flat copy was made from the old order, so it is built again after the flip.
        flat = KV_2DPolygon(this, Tolerance);
    }

    // The pieces before these lend their memory.
    std::size_t count = 0;
    const auto addPiece = [&](const int* corners, std::size_t size) {
        if (count == m_triangles.size()) m_triangles.emplace_back();
        KV_Triangle& piece = m_triangles[count++];
        piece.setParent(this);
        piece.m_corners.assign(size, {});
        // The corners arrive as numbers within flat, while a piece stores the mesh's vertex
        // numbers.
        for (std::size_t i = 0; i < size; ++i) piece.m_corners[i].vertex = flat.sourceVertex(corners[i]);
    };
    if (convexify) {
        for (const std::vector<int>& piece : flat.findConvexPieces()) addPiece(piece.data(), piece.size());
    } else {
        const std::vector<int>& triangles = flat.triangulate();
        m_triangles.reserve(triangles.size() / 3);
        for (std::size_t i = 0; i < triangles.size(); i += 3) addPiece(&triangles[i], 3);
    }
    // With 5 pieces before and 2 now, the first two were overwritten and this drops the other
    // three.
    m_triangles.resize(count);
    if (count > 0) return true;
    dump();
    AfxMessageBox(R_STR("Triangulation error (poly %d); invalid geometry. Undo last change!",
                        static_cast<int>(m_index)));
    return false;
}
