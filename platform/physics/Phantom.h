#pragma once

#include "platform/physics/Collidable.h"

// Hears what comes and goes. It may move phantoms and bodies and take them out of the world, but not free
// them.
class hkPhantomListener {
public:
    virtual ~hkPhantomListener() = default;
    virtual void overlapAdded(hkCollidable& other) = 0;
    virtual void overlapRemoved(hkCollidable& other) = 0;
};

// Stands for something that does not take part in the dynamics, and knows at any time whose boxes overlap its
// own. Only what the world's filter lets collide with it counts; another phantom does, too.
class hkPhantom final : public hkCollidable {
public:
    // The listener is not owned; null for none.
    hkPhantom(std::shared_ptr<const hkShape> shape, const hkTransform& transform, unsigned filterInfo,
              hkPhantomListener* listener);
    ~hkPhantom() override; // leaves the world

    hkTransform getTransform() const override { return m_transform; }
    // The box follows: the shape's, wider by the world's tolerance.
    void setTransform(const hkTransform& transform);
    void setAabb(const hkAabb& box); // until it is moved again

    // In the order in which they came.
    const hkArray<hkCollidable*>& getOverlaps() const { return m_overlaps; }

private:
    friend class hkWorld;

    // Two collidables, at least one of them a phantom, whose boxes begin or cease to overlap.
    static void meet(hkCollidable& a, hkCollidable& b);
    static void part(hkCollidable& a, hkCollidable& b);
    static void tell(hkCollidable& whose, hkCollidable& other, bool overlaps);

    hkTransform m_transform;
    hkPhantomListener* m_listener;
    hkArray<hkCollidable*> m_overlaps;
};
