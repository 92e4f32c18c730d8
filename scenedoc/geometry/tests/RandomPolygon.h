#pragma once

#include "scenedoc/geometry/tests/MeshFixture.h"

#include <cmath>
#include <numbers>
#include <random>

// Polygons of any outline in any plane.
class RandomPolygon {
public:
    explicit RandomPolygon(unsigned seed) : m_random(seed) {}

    double real(double low, double high) { return std::uniform_real_distribution<>(low, high)(m_random); }
    int integer(int low, int high) { return std::uniform_int_distribution<>(low, high)(m_random); }
    Vector direction() {
        Vector v;
        do v = {real(-1, 1), real(-1, 1), real(-1, 1)};
        while (v.length() < 0.1 || v.length() > 1);
        return v.normalize();
    }

    // A ring with notches around the middle, with a hole of the same kind when asked. Every fourth lies on an
    // axis.
    KV_Polygon* add(KV_Mesh& mesh, bool hole) {
        KV_Polygon* polygon = mesh.addPolygon();
        const Vector axis[] = {{1, 0, 0}, {0, -1, 0}, {0, 0, 1}};
        polygon->m_normal = integer(0, 3) ? direction() : axis[integer(0, 2)];
        polygon->m_worldNormal = polygon->m_referenceNormal = polygon->m_normal;
        polygon->m_pointOnPlane = direction() * real(0, 20);
        const double size = real(0.5, 10);
        addRing(*polygon, integer(3, 24), size, false);
        if (hole) addRing(*polygon, integer(3, 9), size * 0.2, true);
        polygon->m_numVertices = static_cast<int>(polygon->m_edges.size());
        polygon->m_iUserValue = hole;
        polygon->editUVSpace(0).basis[0] *= 4; // texture units must not matter
        return polygon;
    }

private:
    void addRing(KV_Polygon& polygon, int corners, double size, bool hole) {
        const auto frame = polygon.getFrame();
        std::vector<Vector> ring;
        for (int i = 0; i < corners; ++i) {
            // Clockwise, and not so far apart that a side could leave the middle aside.
            const double angle = -2 * std::numbers::pi * (i + real(0, corners > 4 ? 0.5 : 0.1)) / corners;
            const double radius = size * (corners < 8 ? 1 : real(0.5, 1));
            ring.push_back(frame.unproject({radius * std::cos(angle), radius * std::sin(angle)}));
        }
        if (hole) std::reverse(ring.begin(), ring.end());
        for (int i = 0; i < corners; ++i) polygon.addEdge(ring[i], ring[(i + 1) % corners]);
    }

    std::mt19937 m_random;
};

// The area that the ring encloses, from its corners alone.
inline double ringArea(const KV_Polygon& polygon) {
    Vector sum;
    for (const KV_Edge& edge : polygon.m_edges)
        sum += (edge.getLocal(0) - polygon.m_pointOnPlane) ^ (edge.getLocal(1) - polygon.m_pointOnPlane);
    return sum.dot(polygon.m_normal) / 2;
}
