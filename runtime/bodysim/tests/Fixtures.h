/*
 * Builds the scenes for the physics tests: lists of triangles become geometries, and geometries
 * become bodies in a simulation. The path leads from makeBox through makeGeometry to the add
 * methods of World, which return references to bodies that World goes on owning. The simulation is
 * one shared instance that World sets up and cleans up, so only one World should be alive at a
 * time.
 */
#pragma once

#include "bedrock/Memory.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/HavokGeometry.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/RigidBodyDynamicObject.h"
#include "runtime/bodysim/RigidBodyRoom.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <memory>
#include <vector>

namespace bodysimtest {

using L = X_CollisionLayers;

constexpr unsigned AnyRoom = L::RoomGeneric | L::RoomPlayer | L::RoomEnemy;
constexpr unsigned AnyObject = L::ObjectGeneric | L::ObjectPlayer | L::ObjectEnemy;

using Triangle = std::array<M_Vector3, 3>;

inline M_Matrix4x3 at(float x, float y, float z) { return {{}, {x, y, z}}; }

// The sides of a box, seen from outside.
inline std::vector<Triangle> makeBox(const M_Vector3& min, const M_Vector3& max) {
    // Bit 0 of the number picks x, bit 1 picks y and bit 2 picks z, so corner 6 is (min.x, max.y,
    // max.z).
    const auto corner = [&](int i) {
        return M_Vector3(i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z);
    };
    std::vector<Triangle> triangles;
    // Each row goes round one side so that (b - a) ^ (c - a) points out of the box. For 0, 4, 6, 2
    // that is z ^ (y + z), which is -x. Triangles 2n and 2n + 1 make up side n.
    for (const auto& [a, b, c, d] :
         {std::array{0, 4, 6, 2}, {1, 3, 7, 5}, {0, 1, 5, 4}, {2, 6, 7, 3}, {0, 2, 3, 1}, {4, 5, 7, 6}}) {
        triangles.push_back({corner(a), corner(b), corner(c)});
        triangles.push_back({corner(a), corner(c), corner(d)});
    }
    return triangles;
}

// With corners of its own for each triangle.
inline X_HavokGeometry* makeGeometry(const std::vector<Triangle>& triangles, unsigned mask,
                                     bool convex = false) {
    const int count = static_cast<int>(triangles.size());
    X_HavokGeometry* const geometry = X_HavokGeometry::allocateGeometry();
    geometry->setVertices(X_HavokGeometry::allocateVertices(3 * count), 3 * count);
    geometry->setTriangles(X_HavokGeometry::allocateTriangleIndices(count), count);
    geometry->setSurfaceMaterialIndices(R_newArray<unsigned char>(count));
    for (int i = 0; i < count; ++i) {
        for (int corner = 0; corner < 3; ++corner) geometry->setVertex(3 * i + corner, triangles[i][corner]);
        geometry->setTriangleIndices(i, 3 * i, 3 * i + 1, 3 * i + 2);
        // The material is the triangle's own number, so a test can tell from a hit which triangle
        // was struck. This is unique only up to 255, as triangle 256 gets 0 again.
        geometry->getSurfaceMaterialIndices()[i] = static_cast<unsigned char>(i);
    }
    geometry->setCollisionMask(mask);
    geometry->setIsConvex(convex);
    return geometry;
}

// A world, and what was put into it.
class World {
public:
    explicit World(float size = 200) {
        X_PhysicalSimulation::setup();
        simulation().createWorld(size);
    }
    ~World() {
        // Bodies have to go while the simulation they were added to still exists.
        for (X_RigidBody* body : m_bodies) X_RigidBody::freeRigidBodyAndGeometries(body);
        X_PhysicalSimulation::cleanup();
    }

    static X_PhysicalSimulation& simulation() { return *X_PhysicalSimulation::getInstance(); }

    X_RigidBodyRoom& addRoom(const std::vector<Triangle>& triangles, const M_Matrix4x3& place = {}) {
        return addRoom(makeGeometry(triangles, AnyRoom), place);
    }
    X_RigidBodyRoom& addRoom(X_HavokGeometry* geometry, const M_Matrix4x3& place = {}) {
        auto* const room = X_RigidBodyRoom::allocateRigidBodyRoom(geometry, place);
        // A room gets its place at allocation, whereas a crate gets it here, in addToWorld.
        room->addToWorld({});
        m_bodies.push_back(room);
        return *room;
    }
    X_RigidBodyRoom& addBox(const M_Vector3& min, const M_Vector3& max) { return addRoom(makeBox(min, max)); }
    // At height 0.
    X_RigidBodyRoom& addFloor() { return addBox({-50, -1, -50}, {50, 0, 50}); }

    X_RigidBodyDynamicObject& addCrate(const M_Matrix4x3& place, float size = 1, float mass = 50) {
        const float half = size / 2;
        // The mass is passed on as mass per volume: a crate of size 2 and mass 50 gives 50 / 8 =
        // 6.25.
        auto* const crate = X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(
            {makeGeometry(makeBox({-half, -half, -half}, {half, half, half}), AnyObject, true)},
            mass / (size * size * size), 0, 0.5f, false, false, 0, "crate");
        crate->addToWorld(place);
        m_bodies.push_back(crate);
        return *crate;
    }
    X_RigidBodyDynamicObject& addCopy(const X_RigidBodyDynamicObject& source, const M_Matrix4x3& place) {
        auto* const copy = X_RigidBodyDynamicObject::allocateRigidBodyDynamicObject(source);
        copy->addToWorld(place);
        m_bodies.push_back(copy);
        return *copy;
    }
    void free(X_RigidBody& body) {
        // Taken off the list first, or the destructor would free the body a second time.
        std::erase(m_bodies, &body);
        X_RigidBody::freeRigidBodyAndGeometries(&body);
    }

    // In equal steps, as games pass their frames.
    static void run(float seconds) {
        // Rounding up keeps a step within the limit: if that were 0.3, one second would take four
        // steps of 0.25. Zero seconds take no step at all.
        const float steps = std::ceil(seconds / X_PhysicalSimulation::getMaxStep());
        for (int i = 0; i < steps; ++i) simulation().stepSimulation(seconds / steps);
    }

private:
    std::vector<X_RigidBody*> m_bodies;
};

} // namespace bodysimtest
