#pragma once

#include "outside/maths/Vector2.h"

#include <vector>

// Cutting convex pieces of a plane along segments.

using KV_PlanarRing = std::vector<M_Vector2d>; // counter-clockwise

struct KV_PlanarCut {
    M_Vector2d from, to;
    M_Vector2d normal; // unit, across the line that it lies on
};

// What lies nearer than this is one place.
inline constexpr double KV_SamePlace = 1e-7;

KV_PlanarRing KV_counterClockwise(KV_PlanarRing ring);
// Whether a stretch of a cut lies at least this deep inside of a ring; below zero, outside.
bool KV_reaches(const KV_PlanarRing& ring, const KV_PlanarCut& cut, double depth);
// Divides a ring until no cut runs through a piece. Cuts go on along their lines to the edge of their piece.
void KV_divide(KV_PlanarRing ring, std::vector<KV_PlanarCut> cuts, std::vector<KV_PlanarRing>& pieces);

M_Vector2d KV_middleOf(const KV_PlanarRing& ring);
bool KV_isSliver(const KV_PlanarRing& ring, double width);
