/*
 * Gives the camera a sphere phantom and switches it between the camera's own layer and no layer at
 * all.
 */
#include "runtime/bodysim/RigidBodyCamera.h"

#include "runtime/bodysim/CollisionLayers.h"

X_RigidBodyCamera::X_RigidBodyCamera(float radius) {
    setPhantom(std::make_shared<hkSphereShape>(radius), X_CollisionLayers::Camera);
}

void X_RigidBodyCamera::setCollisionMask(bool collides) {
    m_phantom->setCollisionFilterInfo(collides ? X_CollisionLayers::Camera : X_CollisionLayers::Nothing);
}
