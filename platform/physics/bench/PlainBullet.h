/*
 * Supplies the scenes that the benchmarks share and the plain Bullet side of them. The mesh and
 * the line level are built once, on first use, and then only read, so both sides get identical
 * input. BulletMesh lends the arrays of a Mesh to Bullet, and BulletWorld bundles the parts that a
 * Bullet world needs with the bodies in it. The crate scene comes from placeOf and kick, which
 * depend on nothing but the index and the step count.
 */
#pragma once

#include "platform/physics/tests/Fixtures.h"

#include <benchmark/benchmark.h>
#include <btBulletDynamicsCommon.h>

#include <random>

// What benchmarks measure, and plain Bullet doing it.
namespace physicsbench {

using namespace physicstest;

// Hills: a grid of squares, each of two triangles.
inline Mesh makeHills(int triangles, float size, const hkVector4& corner = {}) {
    // The smallest side whose squares hold enough triangles: 32767 need 16383.5 squares, so side
    // is 128 and there are 129 * 129 = 16641 vertices. That count must stay within 65536, as
    // indices have 16 bits.
    const int side = static_cast<int>(std::ceil(std::sqrt(triangles / 2.0)));
    Mesh mesh;
    for (int z = 0; z <= side; ++z)
        for (int x = 0; x <= side; ++x) {
            const float px = size * static_cast<float>(x) / static_cast<float>(side);
            const float pz = size * static_cast<float>(z) / static_cast<float>(side);
            // The waves depend on the place within the mesh and not on corner, so meshes of one
            // size have the same hills wherever they lie. Heights stay within 2 of corner.y.
            mesh.vertices.insert(
                mesh.vertices.end(),
                {corner.x + px, corner.y + std::sin(px) + std::cos(pz * 0.7f), corner.z + pz});
        }
    for (int i = 0; i < triangles; ++i) {
        // A row has one vertex more than squares, hence side + 1. With side 128, triangle 260 is
        // in square 130, the third of the second row, and first is 1 * 129 + 2 = 131. Its corners
        // are 131, 260 and 261; triangle 261 fills the other half with 131, 261 and 132. An odd
        // number of triangles leaves the last square half filled.
        const int square = i / 2, first = square / side * (side + 1) + square % side;
        const int corners[2][3] = {{first, first + side + 1, first + side + 2},
                                   {first, first + side + 2, first + 1}};
        for (int vertex : corners[i % 2]) mesh.indices.push_back(static_cast<std::uint16_t>(vertex));
    }
    return mesh;
}

// Bullet keeps pointers into the vectors of the Mesh and copies nothing, so the Mesh must stay
// alive and unchanged while this is used.
struct BulletMesh {
    explicit BulletMesh(const Mesh& mesh) {
        btIndexedMesh indexed;
        indexed.m_numTriangles = mesh.get().triangleCount;
        indexed.m_triangleIndexBase = reinterpret_cast<const unsigned char*>(mesh.indices.data());
        // Three 16-bit indices for a triangle, matching PHY_SHORT below; the vertex stride of 12
        // is three floats.
        indexed.m_triangleIndexStride = 6;
        indexed.m_numVertices = mesh.get().vertexCount;
        indexed.m_vertexBase = reinterpret_cast<const unsigned char*>(mesh.vertices.data());
        indexed.m_vertexStride = 12;
        triangles.addIndexedMesh(indexed, PHY_SHORT);
    }
    btTriangleIndexVertexArray triangles;
};

struct BulletWorld {
    BulletWorld() { world.setGravity({0, -9.81f, 0}); }
    ~BulletWorld() {
        // Bodies are the last member and so are destroyed first, while the world still exists. It
        // must let go of them before that.
        for (auto& body : bodies) world.removeRigidBody(body.get());
    }
    btRigidBody& add(btCollisionShape& shape, const btVector3& place, btScalar mass) {
        btVector3 inertia(0, 0, 0);
        // A mass of 0 makes a static body in Bullet, which needs no inertia; a triangle mesh could
        // not give one anyway.
        if (mass > 0) shape.calculateLocalInertia(mass, inertia);
        btRigidBody::btRigidBodyConstructionInfo info(mass, nullptr, &shape, inertia);
        info.m_startWorldTransform.setIdentity();
        info.m_startWorldTransform.setOrigin(place);
        bodies.push_back(std::make_unique<btRigidBody>(info));
        world.addRigidBody(bodies.back().get());
        return *bodies.back();
    }
    btDefaultCollisionConfiguration configuration;
    btCollisionDispatcher dispatcher{&configuration};
    btDbvtBroadphase broadphase;
    btSequentialImpulseConstraintSolver solver;
    // Must come after the four parts it points to, so that it is made after them and destroyed
    // before them.
    btDiscreteDynamicsWorld world{&dispatcher, &broadphase, &solver, &configuration};
    std::vector<std::unique_ptr<btRigidBody>> bodies;
};

inline const Mesh& largestMesh() {
    static const Mesh mesh = makeHills(32767, 100);
    return mesh;
}

inline void buildTree_Bullet(benchmark::State& state) {
    BulletMesh mesh(largestMesh());
    for (auto _ : state) {
        // The constructor builds the tree, so this line is what gets timed; the mesh is wrapped
        // once outside the loop.
        btBvhTriangleMeshShape shape(&mesh.triangles, true);
        benchmark::DoNotOptimize(shape.getOptimizedBvh());
    }
}
// A level of four rooms with 25,000 triangles each, and lines of all lengths through it.
struct LineLevel {
    LineLevel() {
        for (int i = 0; i < 4; ++i)
            rooms.push_back(
                makeHills(25000, 100, {static_cast<float>(i % 2 * 100), 0, static_cast<float>(i / 2 * 100)}));
        std::mt19937 random(7);
        std::uniform_real_distribution<float> across(0, 200), up(-3, 6);
        // Two entries make one line: its start at an even index, its end right after. Heights from
        // -3 to 6 reach beyond the hills on both sides, so lines may start above or below ground.
        for (int i = 0; i < 10000; ++i) {
            lines.emplace_back(across(random), up(random), across(random));
            lines.emplace_back(across(random), up(random), across(random));
        }
    }
    std::vector<Mesh> rooms;
    std::vector<hkVector4> lines;
};
inline const LineLevel& lineLevel() {
    static const LineLevel level;
    return level;
}

inline void lineTests_Bullet(benchmark::State& state) {
    BulletWorld level;
    std::vector<std::unique_ptr<BulletMesh>> meshes;
    std::vector<std::unique_ptr<btBvhTriangleMeshShape>> shapes;
    for (const Mesh& room : lineLevel().rooms) {
        meshes.push_back(std::make_unique<BulletMesh>(room));
        shapes.push_back(std::make_unique<btBvhTriangleMeshShape>(&meshes.back()->triangles, true));
        // Placed at the origin, because the vertices already contain the corner of their room.
        level.add(*shapes.back(), {0, 0, 0}, 0);
    }
    int hits = 0;
    for (auto _ : state) {
        hits = 0;
        for (std::size_t i = 0; i < lineLevel().lines.size(); i += 2) {
            const hkVector4 &from = lineLevel().lines[i], &to = lineLevel().lines[i + 1];
            const btVector3 start(from.x, from.y, from.z), end(to.x, to.y, to.z);
            btCollisionWorld::ClosestRayResultCallback callback(start, end);
            level.world.rayTest(start, end, callback);
            hits += callback.hasHit();
        }
    }
    state.counters["hits"] = hits;
}
// 1,000 crates that rest and 200 that are kept moving.
constexpr int Resting = 1000, Moving = 200;
// Forty to a row, 3 apart, with the centre half a crate above the floor. Crate 1000, the first
// moving one, is at x = 0 * 3 - 60 = -60 and z = 25 * 3 - 60 = 15.
inline hkVector4 placeOf(int i) {
    const float x = static_cast<float>(i % 40) * 3 - 60, z = static_cast<float>(i / 40) * 3 - 60;
    return {x, 0.5f, z};
}
// Every second, to and fro, so that they jump, tumble and slide all the time and stay where they are.
inline hkVector4 kick(int i, int time) {
    // The callers have already counted the step, so time is 1, 61, 121 and so on, and the sign
    // goes -1, 1, -1. Crate 1000 first gets (1, 3, 1), a second later (-1, 3, -1).
    const float sign = time / 60 % 2 ? 1.0f : -1.0f;
    return {sign * static_cast<float>(i % 5 - 2) * 0.5f, 3, sign * static_cast<float>(i / 5 % 5 - 2) * 0.5f};
}

inline void step_Bullet(benchmark::State& state) {
    Mesh floor;
    floor.addFloor(200, 50);
    BulletMesh mesh(floor);
    btBvhTriangleMeshShape ground(&mesh.triangles, true);
    btConvexHullShape crate;
    for (const hkVector4& corner : boxCorners({-0.5f, -0.5f, -0.5f}, {0.5f, 0.5f, 0.5f}))
        crate.addPoint({corner.x, corner.y, corner.z});
    BulletWorld level;
    level.add(ground, {0, 0, 0}, 0);
    for (int i = 0; i < Resting + Moving; ++i) {
        const hkVector4 place = placeOf(i);
        level.add(crate, {place.x, place.y, place.z}, 10);
    }
    int time = 0;
    const auto step = [&] {
        if (time++ % 60 == 0)
            for (int i = Resting; i < Resting + Moving; ++i) {
                const hkVector4 push = kick(i, time);
                // The index is one higher because the ground is body 0. Setting a velocity does
                // not wake a sleeping body in Bullet, hence activate.
                level.bodies[i + 1]->activate();
                level.bodies[i + 1]->setLinearVelocity({push.x, push.y, push.z});
            }
        // With 0 as the most substeps, Bullet makes one step of exactly the given length instead
        // of dividing time into its own fixed steps.
        level.world.stepSimulation(1 / 60.0f, 0);
    };
    for (int i = 0; i < 300; ++i) step();
    for (auto _ : state) step();
    int active = 0;
    for (auto& body : level.bodies) active += body->isActive();
    state.counters["active"] = active;
}
} // namespace physicsbench
