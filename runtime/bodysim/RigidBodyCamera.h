#pragma once

#include "runtime/bodysim/RigidBodyPhantom.h"

// A ball around the camera that stays out of walls.
class X_RigidBodyCamera final : public X_RigidBodyPhantom {
public:
    explicit X_RigidBodyCamera(float radius);
    ~X_RigidBodyCamera() override { removeFromWorld(); }

    X_RigidBodyType::Type getType() const override { return X_RigidBodyType::Camera; }
    bool isGeometric() const override { return false; }

    void setCollisionMask(bool collides);
};
