/*
 * Helpers to build shapes, body descriptions and small worlds for tests and benchmarks. Boxes are
 * made as hulls of their corners, and triangle floors are collected in a Mesh that compiles them
 * into a tree shape. The results of fixed and moving go to the constructor of a body, which the
 * caller owns and adds to a world; Level does both and keeps its bodies.
 */
#pragma once

#include "platform/physics/Hull.h"
#include "platform/physics/TreeShape.h"
#include "platform/physics/World.h"

#include <cmath>
#include <memory>
#include <vector>

namespace physicstest {

inline std::shared_ptr<hkShape> makeHull(const hkArray<hkVector4>& points) {
    return std::make_shared<hkConvexVerticesShape>(points, hkComputeConvexHull(points));
}

inline hkArray<hkVector4> boxCorners(const hkVector4& min, const hkVector4& max) {
    hkArray<hkVector4> corners;
    for (int i = 0; i < 8; ++i)
        corners.emplace_back(i & 1 ? max.x : min.x, i & 2 ? max.y : min.y, i & 4 ? max.z : min.z);
    return corners;
}

inline std::shared_ptr<hkShape> makeBox(float width, float height, float depth) {
    const hkVector4 half(width / 2, height / 2, depth / 2);
    return makeHull(boxCorners(-half, half));
}

inline hkTransform at(const hkVector4& place) { return {{}, {place.x, place.y, place.z}}; }
inline hkTransform at(float x, float y, float z) { return {{}, {x, y, z}}; }

// Triangles with their own arrays.
struct Mesh {
    std::vector<float> vertices;
    std::vector<std::uint16_t> indices;

    // Corners are never shared between triangles. Indices have 16 bits, so a mesh holds at most
    // 65536 corners, which is 21845 triangles.
    void add(const hkVector4& a, const hkVector4& b, const hkVector4& c) {
        for (const hkVector4& corner : {a, b, c}) {
            indices.push_back(static_cast<std::uint16_t>(vertices.size() / 3));
            vertices.insert(vertices.end(), {corner.x, corner.y, corner.z});
        }
    }
    // A level floor of squares.
    void addFloor(float size, int squares, float height = 0) {
        const float step = size / static_cast<float>(squares);
        for (int x = 0; x < squares; ++x)
            for (int z = 0; z < squares; ++z)
                addRectangle({-size / 2 + step * static_cast<float>(x), height,
                              -size / 2 + step * static_cast<float>(z)},
                             {0, 0, step}, {step, 0, 0});
    }
    // Of two triangles.
    void addRectangle(const hkVector4& corner, const hkVector4& side, const hkVector4& other) {
        // Both triangles turn the same way, from side towards other. A floor passes z and then x,
        // so its triangles face up.
        add(corner, corner + side, corner + side + other);
        add(corner, corner + side + other, corner + other);
    }

    // Points into the vectors, so adding triangles or freeing the Mesh makes an earlier result
    // invalid.
    hkMesh get() const {
        return {vertices.data(), static_cast<int>(vertices.size() / 3), indices.data(),
                static_cast<int>(indices.size() / 3)};
    }
    std::shared_ptr<hkTreeShape> makeShape() const {
        return std::make_shared<hkTreeShape>(get(), hkMoppCode::compile(get()));
    }
};

inline hkRigidBodyInfo fixed(std::shared_ptr<const hkShape> shape, const hkTransform& place = {}) {
    hkRigidBodyInfo info;
    info.shape = std::move(shape);
    info.transform = place;
    info.motion = hkMotion::Fixed;
    return info;
}

inline hkRigidBodyInfo moving(std::shared_ptr<const hkShape> shape, const hkTransform& place,
                              float mass = 10) {
    hkRigidBodyInfo info;
    info.shape = std::move(shape);
    info.transform = place;
    info.mass = mass;
    return info;
}

// A world with a floor of triangles.
struct Level {
    Level() {
        floorMesh.addFloor(40, 10);
        floor = std::make_unique<hkRigidBody>(fixed(floorMesh.makeShape()));
        world.add(*floor);
    }

    hkRigidBody& add(const hkRigidBodyInfo& info) {
        bodies.push_back(std::make_unique<hkRigidBody>(info));
        world.add(*bodies.back());
        // The reference stays good when more bodies are added, since the vector moves only the
        // pointers to them.
        return *bodies.back();
    }
    // In equal steps of at most 1/85 s, as games pass their frames.
    void run(float seconds) {
        // Rounding up keeps steps from getting longer: 0.1 s is 8.5 steps, so 9 of about 0.011 s
        // are made. Zero seconds make none.
        const float steps = std::ceil(seconds * 85);
        for (int i = 0; i < steps; ++i) world.step(seconds / steps);
    }

    // Declared first and so destroyed last, after the bodies whose shape was made from its arrays.
    Mesh floorMesh;
    hkWorld world{{}};
    std::unique_ptr<hkRigidBody> floor;
    std::vector<std::unique_ptr<hkRigidBody>> bodies;
};

} // namespace physicstest
