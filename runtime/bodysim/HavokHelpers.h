#pragma once

#include "bedrock/Exception.h"
#include "outside/maths/Vector3.h"
#include "platform/physics/Shape.h"

#include <memory>

class X_HavokGeometry;

class X_HavokHelpers_InvalidObject_Exception : public R_Exception {
public:
    explicit X_HavokHelpers_InvalidObject_Exception(const char* name) {
        setError("Object \"%s\" is too small for convex hull creation", name);
    }
};

namespace X_HavokHelpers {

// The planes of the points' hull: unit normals that point out, offsets in w. Throws the exception above, with
// the object's name, when the points are flat.
void computeConvexHullPlanes(hkArray<hkVector4>& planes, const void* points, int count, int stride,
                             const char* name);
// The hull of a geometry's vertices, which all convex bodies are made of. The shape's user data is the
// geometry.
std::shared_ptr<hkShape> createConvexShape(X_HavokGeometry* geometry, const char* name);

void computePointVelocity(M_Vector3& velocity, const M_Vector3& centre, const M_Vector3& point,
                          const M_Vector3& linearVelocity, const M_Vector3& angularVelocity);

// Whether the segment pierces the triangle, and at which fraction of its way; `fraction` may be null.
bool intersectSegmentTriangle(const M_Vector3& start, const M_Vector3& end, const M_Vector3& a,
                              const M_Vector3& b, const M_Vector3& c, float* fraction);

void normalizeSafe(hkVector4& vector); // what is too short for a direction becomes zero

} // namespace X_HavokHelpers
