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

// Whether an edge of a piece, given by its points, is an edge of the triangle or a half of it.
bool liesOnEdge(int first, int second, int edge) {
    const int middle = edge + 3;
    return (first == edge || first == middle) && (second == next(edge) || second == middle);
}

// Edges keep their numbers in the pieces. Which piece has a half of an edge: the one that begins or ends with
// the edge's corner.
int findPiece(int mask, int edge, bool secondHalf) {
    for (int piece = 0; piece < countPieces(mask); ++piece) {
        const std::array<int, 3>& points = patterns[mask][std::size_t(piece)];
        const int first = points[std::size_t(edge)], second = points[std::size_t(next(edge))];
        if (liesOnEdge(first, second, edge) && (secondHalf ? second == next(edge) : first == edge))
            return piece;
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

TessVertex findMiddle(const RenderGeometry& geometry, const TessTriangle& triangle, int edge) {
    const int a = triangle.corners[edge], b = triangle.corners[next(edge)];
    const int neighbour = triangle.neighbours[edge];
    if (neighbour < 0) return blend(geometry.vertices, {{a, 0.5f}, {b, 0.5f}});
    // Within a triangle the corners on both sides count a little, which smooths curved normals.
    const int c = triangle.corners[next(next(edge))];
    const int e =
        geometry.triangles[std::size_t(neighbour)].corners[next(next(triangle.neighbourEdges[edge]))];
    return blend(geometry.vertices, {{a, 0.375f}, {b, 0.375f}, {c, 0.125f}, {e, 0.125f}});
}

std::vector<Cut> cutLongEdges(RenderGeometry& geometry) {
    std::vector<TessVertex>& vertices = geometry.vertices;
    std::vector<Cut> cuts(geometry.triangles.size());
    for (std::size_t t = 0; t < cuts.size(); ++t) {
        const TessTriangle& triangle = geometry.triangles[t];
        for (int edge = 0; edge < 3; ++edge) {
            if (cuts[t].points[edge] >= 0) continue; // by its neighbour
            const M_Vector3 way = vertices[std::size_t(triangle.corners[next(edge)])].position -
                                  vertices[std::size_t(triangle.corners[edge])].position;
            if (way.length() <= triangle.maxEdgeLength) continue;

            const int point = int(vertices.size());
            vertices.push_back(findMiddle(geometry, triangle, edge));
            cuts[t].points[edge] = point;
            if (const int neighbour = triangle.neighbours[edge]; neighbour >= 0)
                cuts[std::size_t(neighbour)].points[triangle.neighbourEdges[edge]] = point;
        }
    }
    return cuts;
}

// Gives their count.
int numberPieces(std::vector<Cut>& cuts) {
    int pieces = 0;
    for (Cut& cut : cuts) {
        cut.firstPiece = pieces;
        pieces += countPieces(cut.mask());
    }
    return pieces;
}

// The piece of the same triangle whose edge runs the other way between two points of its pattern.
void linkWithin(const Cut& cut, int first, int second, int& neighbour, int& neighbourEdge) {
    for (int piece = 0; piece < countPieces(cut.mask()); ++piece) {
        const std::array<int, 3>& points = patterns[cut.mask()][std::size_t(piece)];
        for (int edge = 0; edge < 3; ++edge)
            if (points[std::size_t(edge)] == second && points[std::size_t(next(edge))] == first) {
                neighbour = cut.firstPiece + piece;
                neighbourEdge = edge;
            }
    }
}

TessTriangle makePiece(const TessTriangle& triangle, const Cut& cut, const std::vector<Cut>& cuts,
                       const std::array<int, 3>& points) {
    TessTriangle piece = triangle;
    for (int edge = 0; edge < 3; ++edge) {
        const int first = points[std::size_t(edge)], second = points[std::size_t(next(edge))];
        piece.corners[edge] = first < 3 ? triangle.corners[first] : cut.points[first - 3];
        if (!liesOnEdge(first, second, edge)) {
            linkWithin(cut, first, second, piece.neighbours[edge], piece.neighbourEdges[edge]);
        } else if (const int neighbour = triangle.neighbours[edge]; neighbour >= 0) {
            // The shared edge runs the other way over there.
            const Cut& other = cuts[std::size_t(neighbour)];
            piece.neighbours[edge] =
                other.firstPiece + findPiece(other.mask(), triangle.neighbourEdges[edge], first == edge);
        }
    }
    return piece;
}

} // namespace

void tesselate(RenderGeometry& geometry) {
    std::vector<Cut> cuts = cutLongEdges(geometry);
    std::vector<TessTriangle> pieces;
    pieces.reserve(std::size_t(numberPieces(cuts)));
    for (std::size_t t = 0; t < cuts.size(); ++t)
        for (int piece = 0; piece < countPieces(cuts[t].mask()); ++piece)
            pieces.push_back(makePiece(geometry.triangles[t], cuts[t], cuts,
                                       patterns[cuts[t].mask()][std::size_t(piece)]));
    geometry.triangles = std::move(pieces);
}

} // namespace zoneforge
