#pragma once

#include "outside/maths/Vector3.h"
#include "platform/physics/Collidable.h"

#include <vector>

class X_RigidBody;

// Lists the bodies near a point.
class X_RigidBodyCollector {
public:
    // Those whose boxes reach into the cube around the centre and that belong to one of the layers.
    void collect(std::vector<X_RigidBody*>& bodies, const M_Vector3& centre, float radius, unsigned mask,
                 const X_RigidBody* ignore);

private:
    hkArray<hkCollidable*> m_found;
};
