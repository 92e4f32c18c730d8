#pragma once

#include "platform/physics/Bullet.h"
#include "platform/physics/TreeShape.h"

class hkRigidBody;

// Triangles are tested one by one, each as if it stood alone. What comes near the edge between two of them
// seems to touch an edge, although the surface just goes on there.

struct SurfaceTriangle {
    SurfaceTriangle(const hkMesh& mesh, int index);

    hkVector4 getNormal() const; // of unit length, or zero
    bool contains(const hkVector4& point) const;

    hkVector4 corners[3];
};

// Whether the surface rises from a point of one triangle towards where the contact's normal points, so that
// the contact is none: a neighbour is nearer. `near` are the triangles around the point.
bool surfaceRises(const hkMesh& mesh, const hkArray<int>& near, const hkVector4& point,
                  const hkVector4& normal);

// Gives a contact of a body with such an edge the normal of the triangle.
void straightenContact(btManifoldPoint& contact, const btPersistentManifold& manifold, const hkRigidBody& a,
                       const hkRigidBody& b);
