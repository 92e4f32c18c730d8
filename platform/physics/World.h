#pragma once

#include "platform/physics/LayerFilter.h"
#include "platform/physics/Phantom.h"
#include "platform/physics/RagdollConstraint.h"
#include "platform/physics/RigidBody.h"

struct hkWorldInfo {
    hkVector4 gravity{0, -9.81f, 0};
    float collisionTolerance = 0.1f; // how far apart things are noticed
    // A body that falls out of it is stopped, and a warning reported.
    hkAabb broadphaseBox{{-1000, -1000, -1000}, {1000, 1000, 1000}};
};

// Asked for each box that a ray crosses. Returns up to which fraction of the way it wants to hear of more.
class hkPrimitiveCastCallback {
public:
    virtual ~hkPrimitiveCastCallback() = default;
    virtual float addPrimitive(hkCollidable& collidable) = 0;
};

class hkContactOverflowListener {
public:
    virtual ~hkContactOverflowListener() = default;
    // After a step in which two bodies touched in more points than a pair should.
    virtual void contactOverflow(hkCollidable& a, hkCollidable& b, int pointCount) = 0;
};

// What the last steps took, in seconds.
struct hkStepTimes {
    int steps = 0;
    double collide = 0, solve = 0, total = 0;
};

// Bodies, phantoms and constraints that are in a world belong to whoever made them. Those that are still
// there when it is freed are taken out first. The same calls give the same movements in every run.
class hkWorld {
public:
    explicit hkWorld(const hkWorldInfo& info);
    ~hkWorld();
    hkWorld(const hkWorld&) = delete;
    hkWorld& operator=(const hkWorld&) = delete;

    void step(float seconds); // as one step, however long

    const hkVector4& getGravity() const { return m_info.gravity; }
    float getCollisionTolerance() const { return m_info.collisionTolerance; }

    // Before anything is added.
    void setCollisionFilter(const hkLayerFilter& filter) { m_filter = filter; }
    const hkLayerFilter& getCollisionFilter() const { return m_filter; }
    bool isCollisionEnabled(const hkCollidable& a, const hkCollidable& b) const {
        return m_filter.isCollisionEnabled(a.getCollisionFilterInfo(), b.getCollisionFilterInfo());
    }

    void add(hkRigidBody& body);
    void add(hkPhantom& phantom);
    void add(hkRagdollConstraint& constraint); // its bodies must be there
    void remove(hkRigidBody& body);            // with its constraints; wakes what touched it
    void remove(hkPhantom& phantom);
    void remove(hkRagdollConstraint& constraint);

    // Replaces what was in the array by everything whose box overlaps the given one.
    void queryAabb(const hkAabb& box, hkArray<hkCollidable*>& found) const;
    void castRay(const hkVector4& from, const hkVector4& to, hkPrimitiveCastCallback& callback) const;

    void setContactOverflowListener(hkContactOverflowListener* listener, int maximumPointCount);

    const hkStepTimes& getStepTimes() const; // since they were reset
    void resetStepTimes();

    // While it lives, what is placed, changed or taken out wakes nothing near it. For saved games, which know
    // of each body whether it slept. The world may be null.
    class Restoring {
    public:
        explicit Restoring(hkWorld* world);
        ~Restoring();
        Restoring(const Restoring&) = delete;
        Restoring& operator=(const Restoring&) = delete;

    private:
        hkWorld* m_world;
    };

private:
    friend class hkCollidable;
    friend class hkPhantom;
    friend class hkRigidBody;
    struct Simulation;

    hkWorldInfo m_info;
    hkLayerFilter m_filter;
    std::unique_ptr<Simulation> m_simulation;
};
