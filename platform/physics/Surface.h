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
    // Whether it goes on from one of its points to where a direction leans, so that it comes nearer there.
    bool rises(const hkVector4& point, const hkVector4& up) const;
    bool reachesInto(const hkAabb& box) const; // as far as the box around it tells

    // Bullet errs about triangles of a hundred metres and more. Calls visit(const SurfaceTriangle&) with the
    // parts of a large one that reach into a box, and with any other one as it is. The parts are the same for
    // every box: edges that went along with who is pressed onto a floor would throw him about.
    template <class Visit> void visitNear(const hkAabb& box, Visit&& visit) const {
        const int from = findLongSide(), to = (from + 1) % 3;
        if (from < 0) {
            visit(*this);
            return;
        }
        const hkVector4 middle = (corners[from] + corners[to]) * 0.5f;
        for (const int end : {from, to}) {
            SurfaceTriangle half = *this;
            half.corners[end] = middle;
            if (half.reachesInto(box)) half.visitNear(box, visit);
        }
    }

    hkVector4 corners[3];

private:
    int findLongSide() const; // the corner where it begins; -1 when all are short
};

// The triangle that rises from a point of another one towards where the contact's normal points, so that the
// contact there is none: this one is nearer. -1 when none does. `near` are the triangles around the point.
int findRising(const hkMesh& mesh, const hkArray<int>& near, const hkVector4& point, const hkVector4& normal);
inline bool surfaceRises(const hkMesh& mesh, const hkArray<int>& near, const hkVector4& point,
                         const hkVector4& normal) {
    return findRising(mesh, near, point, normal) >= 0;
}

// Gives a contact of a body with such an edge the normal of the triangle that is nearer.
void straightenContact(btManifoldPoint& contact, const btPersistentManifold& manifold, const hkRigidBody& a,
                       const hkRigidBody& b);
