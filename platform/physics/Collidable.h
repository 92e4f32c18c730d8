#pragma once

#include "platform/physics/Shape.h"

#include <memory>

struct btBroadphaseProxy;
class hkPhantom;
class hkWorld;

// What queries find in a world: a rigid body or a phantom.
class hkCollidable {
public:
    virtual ~hkCollidable();
    hkCollidable(const hkCollidable&) = delete;
    hkCollidable& operator=(const hkCollidable&) = delete;

    const hkShape* getShape() const { return m_shape.get(); } // may be null: queries then pass over it
    const std::shared_ptr<const hkShape>& shareShape() const { return m_shape; }
    virtual hkTransform getTransform() const = 0;
    hkAabb getAabb() const; // by which the world finds it

    // The layers that it belongs to; the world's filter knows which of them collide.
    unsigned getCollisionFilterInfo() const { return m_filterInfo; }
    void setCollisionFilterInfo(unsigned layers);

    // The object that it stands for.
    void setUserData(void* data) { m_userData = data; }
    void* getUserData() const { return m_userData; }

    bool isPhantom() const { return m_isPhantom; }
    hkWorld* getWorld() const { return m_world; } // null while it is in none

protected:
    hkCollidable(std::shared_ptr<const hkShape> shape, unsigned filterInfo, bool isPhantom);

private:
    friend class hkWorld;
    friend class hkPhantom;

    std::shared_ptr<const hkShape> m_shape;
    unsigned m_filterInfo;
    bool m_isPhantom;
    void* m_userData = nullptr;
    hkWorld* m_world = nullptr;
    btBroadphaseProxy* m_proxy = nullptr; // in the world's broadphase
    hkArray<hkPhantom*> m_overlappedBy;   // the phantoms that list it
};
