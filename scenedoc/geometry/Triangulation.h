#pragma once

#include "outside/maths/Vector2.h"

#include <vector>

// Above 0 when a, b, c run counter-clockwise, below 0 when they run clockwise, 0 only when they lie on one
// line. The sign is always right, however close the three come to a line.
double orientation(const M_Vector2d& a, const M_Vector2d& b, const M_Vector2d& c);

// A directed side of a region, by the numbers of its points.
struct PlanarSegment {
    int from, to;
};

// Covers the region that lies to the right of the segments with triangles: three point numbers each,
// clockwise. The segments form closed rings. There are no triangles when these run the wrong way round, or
// when segments meet elsewhere than at points that both name.
std::vector<int> triangulateRegion(const std::vector<M_Vector2d>& points,
                                   const std::vector<PlanarSegment>& segments);

// Joins triangles to convex pieces, each a ring of point numbers.
std::vector<std::vector<int>> mergeConvex(const std::vector<M_Vector2d>& points,
                                          const std::vector<int>& triangles);
