#pragma once

#include "platform/physics/Bullet.h"
#include "platform/physics/TreeShape.h"

class hkRigidBody;

// Triangles are tested one by one, each as if it stood alone. What comes near the edge between two of them
// seems to touch an edge, although the surface just goes on there.

struct SurfaceTriangle {
    SurfaceTriangle(const hkVector4& a, const hkVector4& b, const hkVector4& c) : corners{a, b, c} {}
    SurfaceTriangle(const hkMesh& mesh, int index);

    hkVector4 getNormal() const; // of unit length, or zero
    bool contains(const hkVector4& point) const;

    // Bullet errs about triangles of a hundred metres and more. Calls visit(const SurfaceTriangle&) with what
    // of a large one lies near a box, in one or several pieces, and with any other one as it is.
    template <class Visit> void visitNear(const hkAabb& box, Visit&& visit) const {
        if (!isLarge()) {
            visit(*this);
            return;
        }
        const hkArray<hkVector4> area = cutOut(box);
        for (std::size_t i = 2; i < area.size(); ++i) visit(SurfaceTriangle(area[0], area[i - 1], area[i]));
    }

    hkVector4 corners[3];

private:
    float getLongestSide() const;
    bool isLarge() const;
    hkArray<hkVector4> cutOut(const hkAabb& box) const; // the corners of an area that holds what lies near it
};

// Whether the surface rises from a point of one triangle towards where the contact's normal points, so that
// the contact is none: a neighbour is nearer. `near` are the triangles around the point.
bool surfaceRises(const hkMesh& mesh, const hkArray<int>& near, const hkVector4& point,
                  const hkVector4& normal);

// Puts right what Bullet tells about a contact with a surface: the normal at such an edge, and where a round
// body touches.
void straightenContact(btManifoldPoint& contact, const btPersistentManifold& manifold, const hkRigidBody& a,
                       const hkRigidBody& b);
