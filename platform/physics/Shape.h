#pragma once

#include "platform/physics/Hull.h"

#include <memory>

// How much there is of a body, and how it resists being turned.
struct hkMassProperties {
    float volume = 0, surfaceArea = 0;
    hkTransform principalFrame; // the centre of mass and the axes about which the body turns by itself
    hkVector4 inertia;          // about these axes, for a mass of 1
};

// The form of bodies and phantoms. Several may share one; it does not change once a body is made from it.
class hkShape {
public:
    enum class Type { Sphere, Capsule, ConvexVertices, Tree, Transform, List };

    // The nearest hit of a ray so far; a cast replaces it only by a nearer one.
    struct hkRayResults {
        hkVector4 normal;   // in the space of the shape that was asked
        float fraction = 1; // of the way from the ray's start to its end
        int child = -1;     // of a list
        int triangle = -1;  // of a tree
    };

    explicit hkShape(Type type) : m_type(type) {}
    virtual ~hkShape();
    hkShape(const hkShape&) = delete;
    hkShape& operator=(const hkShape&) = delete;

    Type getType() const { return m_type; }

    // Whose shape it is.
    void setUserData(void* data) { m_userData = data; }
    void* getUserData() const { return m_userData; }

    // The box around the shape at a place, wider by the tolerance on all sides.
    virtual hkAabb getAabb(const hkTransform& transform, float tolerance) const = 0;
    // The ray is given in the shape's space. One that starts inside a closed shape does not hit it.
    virtual bool castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const = 0;
    // A tree has no inside: nothing but zeros.
    virtual hkMassProperties getMassProperties() const { return {}; }

private:
    Type m_type;
    void* m_userData = nullptr;
};

class hkSphereShape final : public hkShape {
public:
    explicit hkSphereShape(float radius) : hkShape(Type::Sphere), m_radius(radius) {}

    float getRadius() const { return m_radius; }

    hkAabb getAabb(const hkTransform& transform, float tolerance) const override;
    bool castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const override;
    hkMassProperties getMassProperties() const override;

private:
    float m_radius;
};

// All points within a radius of the line between two points.
class hkCapsuleShape final : public hkShape {
public:
    hkCapsuleShape(const hkVector4& start, const hkVector4& end, float radius)
        : hkShape(Type::Capsule), m_points{start, end}, m_radius(radius) {}

    const hkVector4& getStart() const { return m_points[0]; }
    const hkVector4& getEnd() const { return m_points[1]; }
    float getRadius() const { return m_radius; }

    hkAabb getAabb(const hkTransform& transform, float tolerance) const override;
    bool castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const override;
    hkMassProperties getMassProperties() const override;

private:
    hkVector4 m_points[2];
    float m_radius;
};

// The convex hull of points.
class hkConvexVerticesShape final : public hkShape {
public:
    // The hull is that of the points (hkComputeHull).
    hkConvexVerticesShape(const hkArray<hkVector4>& points, const hkHull& hull);
    // For callers that have only its planes.
    hkConvexVerticesShape(const hkArray<hkVector4>& points, hkArray<hkVector4> planes)
        : hkConvexVerticesShape(points, hkComputeHull(points)) {
        m_planes = std::move(planes);
    }

    const hkArray<hkVector4>& getVertices() const { return m_vertices; } // the hull's corners alone
    const hkArray<hkVector4>& getPlanes() const { return m_planes; }     // unit normal, offset in w

    hkAabb getAabb(const hkTransform& transform, float tolerance) const override;
    bool castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const override;
    hkMassProperties getMassProperties() const override { return m_mass; }

private:
    hkArray<hkVector4> m_vertices, m_planes;
    hkMassProperties m_mass;
};

// A shape at another place. The place may change while phantoms use it; their boxes follow when they are
// moved.
class hkTransformShape final : public hkShape {
public:
    hkTransformShape(std::shared_ptr<const hkShape> child, const hkTransform& transform)
        : hkShape(Type::Transform), m_child(std::move(child)), m_transform(transform) {}

    const hkShape& getChild() const { return *m_child; }
    const hkTransform& getTransform() const { return m_transform; }
    void setTransform(const hkTransform& transform) { m_transform = transform; }

    hkAabb getAabb(const hkTransform& transform, float tolerance) const override;
    bool castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const override;
    hkMassProperties getMassProperties() const override;

private:
    std::shared_ptr<const hkShape> m_child;
    hkTransform m_transform;
};

class hkListShape final : public hkShape {
public:
    explicit hkListShape(hkArray<std::shared_ptr<const hkShape>> children)
        : hkShape(Type::List), m_children(std::move(children)) {}

    int getChildCount() const { return static_cast<int>(m_children.size()); }
    const hkShape& getChild(int index) const { return *m_children[index]; }

    hkAabb getAabb(const hkTransform& transform, float tolerance) const override;
    bool castRay(const hkVector4& from, const hkVector4& to, hkRayResults& results) const override;
    hkMassProperties getMassProperties() const override; // overlapping children count twice

private:
    hkArray<std::shared_ptr<const hkShape>> m_children;
};
