#pragma once

#include "outside/maths/Vector3.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

// Numbered points in a hash of cubic cells: finds those near a point or along a segment without a look at the
// others. Cells of about the size of what is asked for cost least.
class KV_PointGrid {
public:
    using Vector = M_Vector3d;

    KV_PointGrid(double cellSize, std::size_t expectedPoints)
        : m_cellSize(cellSize > 0 && std::isfinite(cellSize) ? cellSize : 1),
          m_buckets(std::bit_ceil(expectedPoints + 1), None) {
        m_points.reserve(expectedPoints);
    }

    void add(const Vector& position, int number) {
        const Cell cell = cellOf(position);
        int& bucket = m_buckets[bucketOf(cell)];
        m_points.push_back({position, cell, number, bucket});
        bucket = static_cast<int>(m_points.size()) - 1;
    }

    // Calls function(number, position) for every point that may lie within `reach` of the segment, and for
    // some that lie farther off. A point for which it returns true is taken out.
    template <class Function> void visitAlong(Vector from, Vector to, double reach, Function&& function) {
        Vector direction = to - from;
        if (!std::isfinite(direction.lengthSquared())) return;
        int main = 0; // the axis along which the segment runs farthest: it is walked in slabs of cells
        for (int axis = 1; axis < 3; ++axis)
            if (std::abs(direction[axis]) > std::abs(direction[main])) main = axis;
        if (direction[main] < 0) {
            std::swap(from, to);
            direction = -direction;
        }
        const auto partAt = [&](double coordinate) {
            return std::clamp((coordinate - from[main]) / direction[main], 0.0, 1.0);
        };
        const int lastSlab = cellOf(to[main] + reach);
        for (int slab = cellOf(from[main] - reach); slab <= lastSlab; ++slab) {
            Vector a = from, b = to; // the stretch of the segment that comes within reach of this slab
            if (direction[main] > 0) {
                a = from + direction * partAt(slab * m_cellSize - reach);
                b = from + direction * partAt((slab + 1) * m_cellSize + reach);
            }
            Cell low, high;
            for (int axis = 0; axis < 3; ++axis) {
                low[axis] = axis == main ? slab : cellOf(std::min(a[axis], b[axis]) - reach);
                high[axis] = axis == main ? slab : cellOf(std::max(a[axis], b[axis]) + reach);
            }
            Cell cell;
            for (cell[0] = low[0]; cell[0] <= high[0]; ++cell[0])
                for (cell[1] = low[1]; cell[1] <= high[1]; ++cell[1])
                    for (cell[2] = low[2]; cell[2] <= high[2]; ++cell[2]) visitCell(cell, function);
        }
    }

    // The same for exactly the points nearer to one than a distance.
    template <class Function> void visitNear(const Vector& point, double distance, Function&& function) {
        visitAlong(point, point, distance, [&](int number, const Vector& position) {
            return (position - point).length() < distance && function(number, position);
        });
    }

private:
    static constexpr int None = -1;

    struct Cell {
        std::int32_t at[3];
        std::int32_t& operator[](int axis) { return at[axis]; }
        bool operator==(const Cell&) const = default;
    };
    struct Point {
        Vector position;
        Cell cell;
        int number;
        int next; // in the same bucket
    };

    // Coordinates from damaged files may be anything: they end in the outermost cells.
    int cellOf(double coordinate) const {
        return static_cast<int>(std::fmin(std::fmax(std::floor(coordinate / m_cellSize), -1e9), 1e9));
    }
    Cell cellOf(const Vector& position) const {
        return {{cellOf(position.x), cellOf(position.y), cellOf(position.z)}};
    }
    std::size_t bucketOf(const Cell& cell) const {
        std::uint64_t hash = 0;
        for (std::int32_t at : cell.at) hash = (hash ^ static_cast<std::uint32_t>(at)) * 0x9E3779B97F4A7C15u;
        return (hash ^ hash >> 32) & (m_buckets.size() - 1);
    }

    template <class Function> void visitCell(const Cell& cell, Function& function) {
        for (int* at = &m_buckets[bucketOf(cell)]; *at != None;) {
            Point& point = m_points[*at];
            if (point.cell == cell && function(point.number, std::as_const(point.position)))
                *at = point.next;
            else
                at = &point.next;
        }
    }

    double m_cellSize;
    std::vector<int> m_buckets; // the first point of each
    std::vector<Point> m_points;
};
