#pragma once

#include "bedrock/Exception.h"
#include "outside/maths/Vector3.h"
#include "platform/physics/Shape.h"

#include <memory>
#include <string>
#include <vector>

class P_VirtualObject;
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
// The same for a body of several ones.
std::shared_ptr<const hkShape> createConvexShapes(const std::vector<X_HavokGeometry*>& geometries,
                                                  const char* name);

// What a bone of a model collides with: the object's mesh. Appends what is wrong with it.
X_HavokGeometry* createBoneGeometry(std::vector<std::string>& warnings, const P_VirtualObject& object);
void freeBoneGeometry(X_HavokGeometry* geometry); // with its arrays

void computePointVelocity(M_Vector3& velocity, const M_Vector3& centre, const M_Vector3& point,
                          const M_Vector3& linearVelocity, const M_Vector3& angularVelocity);

// Whether the segment pierces the triangle, and at which fraction of its way; `fraction` may be null.
bool intersectSegmentTriangle(const M_Vector3& start, const M_Vector3& end, const M_Vector3& a,
                              const M_Vector3& b, const M_Vector3& c, float* fraction);

void normalizeSafe(hkVector4& vector); // what is too short for a direction becomes zero

} // namespace X_HavokHelpers
