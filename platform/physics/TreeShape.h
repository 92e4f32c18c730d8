#pragma once

#include "platform/physics/Shape.h"

#include <cstdint>

// Triangles in somebody else's arrays. These must outlive everything made from them, and every index must
// name a vertex.
struct hkMesh {
    const float* vertices = nullptr; // three for each
    int vertexCount = 0;
    const std::uint16_t* indices = nullptr; // three for each triangle
    int triangleCount = 0;
};

// The tree of boxes through which the triangles of a mesh are found.
class hkMoppCode {
public:
    static std::shared_ptr<const hkMoppCode> compile(const hkMesh& mesh);
    // A tree in its stored form. Null unless the bytes are a sound tree over exactly these triangles.
    static std::shared_ptr<const hkMoppCode> load(const hkMesh& mesh, const hkVector4& info,
                                                  const void* bytes, int size);
    ~hkMoppCode();

    // The stored form, which is the same in every run.
    hkVector4 getInfo() const; // the lowest corner, and the longest side in w
    hkArray<std::uint8_t> save() const;

private:
    friend class hkTreeShape;
    struct Tree;

    explicit hkMoppCode(std::unique_ptr<Tree> tree);

    std::unique_ptr<Tree> m_tree;
};

// The surface of a mesh, for bodies that never move by themselves. Rays hit it from both sides.
class hkTreeShape final : public hkShape {
public:
    hkTreeShape(const hkMesh& mesh, std::shared_ptr<const hkMoppCode> code)
        : hkShape(Type::Tree), m_mesh(mesh), m_code(std::move(code)) {}

    const hkMesh& getMesh() const { return m_mesh; }
    const std::shared_ptr<const hkMoppCode>& getCode() const { return m_code; }

    // The triangles that a box anywhere in the shape's space may touch. Replaces what was in the array.
    void queryBox(const hkTransform& box, const hkVector4& halfExtents, hkArray<int>& triangles) const;
    void queryAabb(const hkAabb& box, hkArray<int>& triangles) const;

    hkAabb getAabb(const hkTransform& transform, float tolerance) const override;
    bool castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const override;

private:
    hkMesh m_mesh;
    std::shared_ptr<const hkMoppCode> m_code;
};
