#pragma once

#include "platform/physics/Bullet.h"
#include "platform/physics/RigidBody.h"

// A body's shape as Bullet wants it: placed about the centre of mass, with the axes about which it turns by
// itself.
struct hkRigidBody::Form {
    explicit Form(const hkShape* shape); // null for a body that touches nothing

    btCollisionShape& getShape() { return m_compound ? *m_compound : *m_parts.front(); }

    hkTransform centre;       // within the body
    hkVector4 inertia;        // for a mass of 1
    bool hasSurfaces = false; // triangles, which only a fixed body may have
    float innerRadius = 0;    // of a ball inside
    hkVector4 heart;          // a place inside it, near the centre of mass: that of a table lies in the air

private:
    void add(const hkShape& shape, const hkTransform& place);
    void add(std::unique_ptr<btCollisionShape> part, const hkTransform& place);

    std::vector<std::unique_ptr<btCollisionShape>> m_parts;
    std::vector<btTransform> m_places;
    std::unique_ptr<btCompoundShape> m_compound;
};
