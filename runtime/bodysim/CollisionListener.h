#pragma once

#include "outside/maths/Matrix4x3.h"
#include "platform/physics/CollisionListener.h"

#include <vector>

class X_RigidBody;

// Remembers the hardest impact of the body that it listens to, until it is reset.
class X_CollisionListener final : public hkCollisionListener {
public:
    explicit X_CollisionListener(unsigned collisionMask); // only impacts on these layers are remembered
    ~X_CollisionListener() override;
    X_CollisionListener(const X_CollisionListener&) = delete;
    X_CollisionListener& operator=(const X_CollisionListener&) = delete;

    void reset(); // keeps the ignored bodies
    void addIgnoredBody(X_RigidBody* body);
    // Hands out what was hit and where, and begins anew. False when nothing was hit harder than the limit.
    bool evaluate(int& surfaceMaterial, M_Matrix4x3& contactFrame, float minimumImpact = 0);

    bool hasCollided() const { return m_hasCollided; }
    float getStrongestImpact() const { return m_strongestImpact; } // the speed; slower ones do not count
    int getSurfaceMaterialIndex() const { return m_surfaceMaterialIndex; } // of what was hit, or -1
    // On the surface that was hit; its second row points out of that.
    const M_Matrix4x3& getContactFrame() const { return m_contactFrame; }

    void contactPointAdded(hkContactPointAddedEvent& event) override;

private:
    static constexpr float WeakestImpact = 2; // that counts

    unsigned m_collisionMask;
    float m_strongestImpact = WeakestImpact;
    bool m_hasCollided = false;
    int m_surfaceMaterialIndex = -1;
    M_Matrix4x3 m_contactFrame;
    std::vector<X_RigidBody*> m_ignoredBodies; // an overlap list: those that are freed leave it
};
