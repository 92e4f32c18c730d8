#pragma once

#include "outside/mathgfx/PlanarSpace3.h"
#include "outside/maths/Vector2.h"
#include "platform/clipper/Clipper.h"
#include "scenedoc/geometry/Triangulation.h"

#include <optional>
#include <vector>

class KV_Mesh;
class KV_Ngon;
class KV_Polygon;
class KV_2DPolygon;

// An edge between two points of a KV_2DPolygon. Its normal points to its right.
class KV_2DEdge {
public:
    KV_2DEdge(const KV_2DPolygon& owner, int a, int b);

    int index(int end) const { return end ? m_b : m_a; }
    double length() const { return m_length; }
    bool parallel(const KV_2DEdge& other, const KV_2DPolygon& owner) const;
    bool overlaps(const KV_2DEdge& other, const KV_2DPolygon& owner) const;
    // Edges that share an end point never intersect; overlapping ones do.
    bool intersects(const KV_2DEdge& other, const KV_2DPolygon& owner) const;
    // Whether a ray, or the segment as long as the vector, from the origin hits the edge.
    bool vectorIntersects(const M_Vector2d& origin, const M_Vector2d& vector, bool segment,
                          const KV_2DPolygon& owner) const;

    int m_a, m_b;
    M_Vector2d m_direction; // unit
    M_Vector2d m_normal;
    double m_length;
};

// One closed ring: an outline with its holes, or a hole.
struct LassoContainer {
    std::vector<KV_2DEdge> edges;
    bool hole = false;
    int parent = -1;        // of a hole: the ring that contains it
    std::vector<int> holes; // of an outline
};

// A polygon flattened into its own plane: to triangulate it, to tell how it runs, and to turn the results of
// the clipper back into polygons of a mesh. What is solid lies to the right of every edge, so outlines run
// clockwise and holes the other way.
class KV_2DPolygon {
public:
    // The tolerance is a distance: points and lines that are closer than that are one.
    KV_2DPolygon(KV_Polygon* polygon, double tolerance);

    bool valid() const { return m_valid; } // three corners at least, and no absurd coordinates
    bool isClockwise() const;
    // Three point indices a triangle, clockwise; none when the outline cannot be triangulated.
    const std::vector<int>& triangulate();
    // The same area in few convex pieces, each a ring of point indices.
    std::vector<std::vector<int>> findConvexPieces();
    bool checkSimplicity(bool closed) const;
    // Whether the outline being drawn may go on to this point.
    bool checkIncompleteSimplicity(const M_Vector3d& point) const;

    // The frame of the points, in units of distance.
    const M_PlanarSpace3d& getSpace() const { return m_space; }
    // Another space on the same plane, in whose coordinates createFrom is given its polygon.
    void setSpace(const M_PlanarSpace3d& space) { m_clipSpace = space; }
    // Makes the corners of a further polygon of the same mesh known. Where createFrom finds a corner in a
    // known place, the polygons that are put out into that mesh share the vertex. The polygon that this was
    // made from is known.
    void addKnownVertices(const KV_Polygon& polygon);
    // Takes a polygon over from the clipper in place of what this holds.
    void createFrom(const gpc_polygon* source);
    // Keeps what lies in front of a plane; corners within a distance of it count as on it.
    void cut(const M_Plane3d& plane, double tolerance);
    // Adds the outlines, each with its holes, to the mesh, with the properties of the polygon that this was
    // made from, which must live in the same space. `reverse` turns them to face the other way and
    // triangulates them.
    std::vector<KV_Polygon*> outputPolygons(KV_Mesh* mesh, bool reverse, bool keepPlane);

    const M_Vector2d& vertex(int i) const { return m_points.at(i); }
    double tolerance() const { return m_tolerance; }
    const std::vector<KV_2DEdge>& edges() const { return m_edges; }
    const std::vector<LassoContainer>& lassos() const { return m_lassos; }
    int sourceVertex(int point) const { return m_sourceVertices[point]; } // in the mesh's list, or -1

private:
    bool isConvex() const;
    void makeEdges();
    void setEdges(const std::vector<PlanarSegment>& segments);
    std::vector<PlanarSegment> segments() const;
    void splitEdges(std::vector<PlanarSegment>& segments) const;
    void createLassos(std::vector<PlanarSegment> segments, bool withoutRedundantVertices);

    KV_Polygon* m_polygon;
    double m_tolerance;
    bool m_valid = true;
    M_PlanarSpace3d m_space;
    std::optional<M_PlanarSpace3d> m_clipSpace;
    std::vector<M_Vector2d> m_points;
    std::vector<int> m_sourceVertices;
    std::vector<KV_2DEdge> m_edges;
    std::vector<LassoContainer> m_lassos;
    std::vector<int> m_triangles;
};

// The union of convex pieces, projected into a space. The caller releases it with gpc_free_polygon.
gpc_polygon ngonsToGpcPolygon(const std::vector<KV_Ngon>& ngons, const M_PlanarSpace3d& space);
