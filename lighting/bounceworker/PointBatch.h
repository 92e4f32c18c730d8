#pragma once

#include "gi/scene/Image.h"
#include "outside/maths/Vector3.h"

namespace GI {

// Points on surfaces that are lit together, so that the processor computes many at a time.
struct alignas(64) PointBatch {
    static constexpr int Size = 16;

    float x[Size], y[Size], z[Size];
    float normalX[Size], normalY[Size], normalZ[Size];
    int count = 0;

    void add(const M_Vector3& point, const M_Vector3& normal) {
        x[count] = point.x, y[count] = point.y, z[count] = point.z;
        normalX[count] = normal.x, normalY[count] = normal.y, normalZ[count] = normal.z;
        ++count;
    }
    // The places that are not used repeat the last point.
    void fill() {
        for (int i = count; i < Size; ++i) {
            x[i] = x[count - 1], y[i] = y[count - 1], z[i] = z[count - 1];
            normalX[i] = normalX[count - 1], normalY[i] = normalY[count - 1], normalZ[i] = normalZ[count - 1];
        }
    }
    M_Vector3 point(int i) const { return {x[i], y[i], z[i]}; }
    M_Vector3 normal(int i) const { return {normalX[i], normalY[i], normalZ[i]}; }
};

// A colour for each point of a batch.
struct alignas(64) ColourBatch {
    float r[PointBatch::Size], g[PointBatch::Size], b[PointBatch::Size];

    ColorF colour(int i) const { return {r[i], g[i], b[i]}; }
};

// Where a ray from each point of a batch ends, and how much it counts among the point's rays.
struct alignas(64) RayEnds {
    float x[PointBatch::Size], y[PointBatch::Size], z[PointBatch::Size];
    float weight[PointBatch::Size];

    M_Vector3 point(int i) const { return {x[i], y[i], z[i]}; }
};

} // namespace GI
