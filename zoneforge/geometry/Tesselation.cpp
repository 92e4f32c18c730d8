#include "zoneforge/geometry/RenderGeometry.h"

#include <array>
#include <cmath>

namespace zoneforge {
namespace {

// How a triangle is cut, by which of its edges are (a bit for each). Its points are the corners 0 to 2 and,
// from 3 on, those in the middle of its edges.
constexpr std::array<std::array<int, 3>, 4> patterns[8] = {
    {{{0, 1, 2}}},
    {{{0, 3, 2}, {3, 1, 2}}},
    {{{0, 1, 4}, {0, 4, 2}}},
    {{{0, 3, 2}, {3, 1, 4}, {3, 4, 2}}},
    {{{0, 1, 5}, {5, 1, 2}}},
    {{{0, 3, 5}, {3, 1, 5}, {5, 1, 2}}},
    {{{0, 1, 4}, {0, 4, 5}, {5, 4, 2}}},
    {{{0, 3, 5}, {3, 1, 4}, {5, 4, 2}, {3, 4, 5}}},
};
constexpr int countPieces(int mask) { return 1 + (mask & 1) + (mask >> 1 & 1) + (mask >> 2 & 1); }

constexpr int next(int corner) { return (corner + 1) % 3; }

// Edges keep their numbers in the pieces. Which piece has a half of an edge: the one that begins or ends with
// the edge's corner.
int findPiece(int mask, int edge, bool secondHalf) {
    for (int piece = 0; piece < countPieces(mask); ++piece) {
        const std::array<int, 3>& points = patterns[mask][std::size_t(piece)];
        const int first = points[std::size_t(edge)], second = points[std::size_t(next(edge))];
        const int middle = edge + 3;
        const bool onEdge = (first == edge || first == middle) && (second == next(edge) || second == middle);
        if (onEdge && (secondHalf ? second == next(edge) : first == edge)) return piece;
    }
    return 0;
}

TessVertex blend(const std::vector<TessVertex>& vertices,
                 std::initializer_list<std::pair<int, float>> shares) {
    TessVertex sum;
    for (const auto& [index, share] : shares) {
        const TessVertex& vertex = vertices[std::size_t(index)];
        sum.position += vertex.position * share;
        sum.normal += vertex.normal * share;
        sum.levelPosition += vertex.levelPosition * share;
        sum.texture += vertex.texture * share;
        sum.detail += vertex.detail * share;
        sum.lightmap += vertex.lightmap * share;
        sum.polygon = vertex.polygon;
    }
    sum.normal.normalizeSafe();
    return sum;
}

struct Cut {
    int points[3] = {-1, -1, -1}; // in the middle of each edge
    int firstPiece = 0;
    int mask() const { return (points[0] >= 0) | (points[1] >= 0) << 1 | (points[2] >= 0) << 2; }
};

} // namespace

void tesselate(RenderGeometry& geometry) {
    std::vector<TessVertex>& vertices = geometry.vertices;
    const std::vector<TessTriangle>& triangles = geometry.triangles;
    std::vector<Cut> cuts(triangles.size());

    for (std::size_t t = 0; t < triangles.size(); ++t) {
        const TessTriangle& triangle = triangles[t];
        for (int edge = 0; edge < 3; ++edge) {
            if (cuts[t].points[edge] >= 0) continue; // by its neighbour
            const int a = triangle.corners[edge], b = triangle.corners[next(edge)];
            const M_Vector3 way = vertices[std::size_t(b)].position - vertices[std::size_t(a)].position;
            if (way.length() <= triangle.maxEdgeLength) continue;

            const int point = int(vertices.size());
            cuts[t].points[edge] = point;
            const int neighbour = triangle.neighbours[edge];
            if (neighbour < 0) {
                vertices.push_back(blend(vertices, {{a, 0.5f}, {b, 0.5f}}));
                continue;
            }
            // Within a triangle the corners on both sides count a little, which smooths curved normals.
            const int otherEdge = triangle.neighbourEdges[edge];
            const int c = triangle.corners[next(next(edge))];
            const int e = triangles[std::size_t(neighbour)].corners[next(next(otherEdge))];
            vertices.push_back(blend(vertices, {{a, 0.375f}, {b, 0.375f}, {c, 0.125f}, {e, 0.125f}}));
            cuts[std::size_t(neighbour)].points[otherEdge] = point;
        }
    }

    int pieces = 0;
    for (Cut& cut : cuts) {
        cut.firstPiece = pieces;
        pieces += countPieces(cut.mask());
    }

    std::vector<TessTriangle> result;
    result.reserve(std::size_t(pieces));
    for (std::size_t t = 0; t < triangles.size(); ++t) {
        const TessTriangle& triangle = triangles[t];
        const Cut& cut = cuts[t];
        const int mask = cut.mask();
        for (int i = 0; i < countPieces(mask); ++i) {
            const std::array<int, 3>& points = patterns[mask][std::size_t(i)];
            TessTriangle piece = triangle;
            for (int edge = 0; edge < 3; ++edge) {
                const int first = points[std::size_t(edge)], second = points[std::size_t(next(edge))];
                piece.corners[edge] = first < 3 ? triangle.corners[first] : cut.points[first - 3];
                const bool startsEdge = first == edge, endsEdge = second == next(edge);
                const bool onEdge = (startsEdge || first == edge + 3) && (endsEdge || second == edge + 3);
                if (onEdge) {
                    const int neighbour = triangle.neighbours[edge];
                    if (neighbour < 0) continue;
                    // The shared edge runs the other way over there.
                    const Cut& other = cuts[std::size_t(neighbour)];
                    piece.neighbours[edge] =
                        other.firstPiece + findPiece(other.mask(), triangle.neighbourEdges[edge], startsEdge);
                    continue;
                }
                for (int j = 0; j < countPieces(mask); ++j)
                    for (int k = 0; k < 3; ++k) {
                        const std::array<int, 3>& beside = patterns[mask][std::size_t(j)];
                        if (beside[std::size_t(k)] != second || beside[std::size_t(next(k))] != first)
                            continue;
                        piece.neighbours[edge] = cut.firstPiece + j;
                        piece.neighbourEdges[edge] = k;
                    }
            }
            result.push_back(piece);
        }
    }
    geometry.triangles = std::move(result);
}

} // namespace zoneforge
