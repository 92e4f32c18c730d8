#pragma once

#include "outside/enginecore/scene/VirtualObject.h"
#include "runtime/bodysim/HavokGeometry.h"
#include "runtime/bodysim/RigidBody.h"
#include "runtime/zonert/LevelReading.h"

#include <memory>

class X_LevelMaterials;
class X_RigidBodyDynamicObject;
class X_SharedDBPhysicalMaterial;

// What rooms and dynamic meshes are made of: something to see and something to collide with.
class X_LevelMesh {
public:
    // Geometries that are read and have no body yet.
    using Geometries = std::vector<X_HavokGeometry::Owner>;
    static Geometries loadSetOfRigidBodyShapes(X_LevelReading& reading);
    // Of a body that takes the geometries over.
    template <class Make> static auto makeBody(Geometries& geometries, Make make) {
        std::vector<X_HavokGeometry*> plain;
        for (const auto& geometry : geometries) plain.push_back(geometry.get());
        auto* const body = make(plain);
        for (auto& geometry : geometries) (void)geometry.release();
        return body;
    }

    struct DynamicObject {
        const X_SharedDBPhysicalMaterial* physicalMaterial = nullptr;
        const char* name = "";
        const X_LevelMesh* shared = nullptr; // whose object it copies, if it has no primitives of its own
        const X_RigidBodyDynamicObject* sharedBody =
            nullptr; // whose shape it has, in place of one in the file
        bool ownPrimitives = true;
    };
    void constructRoom(X_LevelReading& reading, const M_Matrix4x3& roomToWorld);
    void constructDynamicObject(X_LevelReading& reading, const DynamicObject& object);

    P_VirtualObject* getObject() const { return m_object.get(); }
    const M_Vector3& getMidpoint() const { return m_midpoint; }
    int getRigidBodyCount() const { return int(m_bodies.size()); }
    X_RigidBody* getRigidBody(int index) const { return m_bodies[index].get(); }

    // Textures with several frames. The numbers are those of the first one; the frame is shown by all. It is
    // texture 0 of the level's materials: a game that shows others in their place hands it on to them.
    bool hasTextureAnimation() const { return !m_animatedMaterials.empty(); }
    int getTextureAnimationFrameCount() const;
    int getTextureAnimationFPS() const;
    int getTextureAnimationDefaultFrame() const;
    void setTextureAnimationFrame(unsigned char frame) const;

    // The layers of a stored geometry, which older files count in another way.
    static unsigned remapCollisionMask(unsigned stored, int version);

private:
    void readPrimitives(X_LevelReading& reading);
    static X_HavokGeometry::Owner loadHavokGeometry(X_LevelReading& reading);

    std::unique_ptr<P_VirtualObject> m_object;
    std::vector<X_RigidBody::Owner> m_bodies;
    M_Vector3 m_midpoint;
    std::vector<int> m_animatedMaterials;
    X_LevelMaterials* m_materials = nullptr;
};
