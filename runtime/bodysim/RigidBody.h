#pragma once

#include "outside/maths/Matrix4x3.h"
#include "outside/maths/Vector4.h"
#include "platform/physics/Collidable.h"

#include <memory>
#include <vector>

class R_MemoryFile;
class X_HavokGeometry;
class X_LineSegment;

struct X_RigidBodyType {
    enum Type {
        Room = 1,
        DynamicObject = 2,
        Character = 3,
        CharacterBones = 4,
        Portal = 5,
        Trigger = 6,
        LevelItem = 7,
        RagdollBone = 8,
        Camera = 9
    };
};

// Anything that has a place in the simulated world.
class X_RigidBody {
public:
    X_RigidBody() = default;
    virtual ~X_RigidBody(); // leaves all overlap lists
    X_RigidBody(const X_RigidBody&) = delete;
    X_RigidBody& operator=(const X_RigidBody&) = delete;

    // The body behind something that a query found; null when there is none.
    static X_RigidBody* get(const hkCollidable& collidable) {
        return static_cast<X_RigidBody*>(collidable.getUserData());
    }
    // Takes the body out of the world and frees it, with the geometries that no other body uses.
    static void freeRigidBodyAndGeometries(X_RigidBody* body);
    struct Free {
        void operator()(X_RigidBody* body) const { freeRigidBodyAndGeometries(body); }
    };
    using Owner = std::unique_ptr<X_RigidBody, Free>;

    virtual X_RigidBodyType::Type getType() const = 0;
    virtual bool isPhantom() const = 0;
    virtual bool isGeometric() const = 0; // made from geometries
    virtual bool isDynamic() const = 0;

    virtual hkCollidable* getCollidable() = 0;
    virtual const hkCollidable* getCollidable() const = 0;
    virtual unsigned getCollisionMask() const = 0; // the layers that it belongs to

    // What a ray has hit: the surface material and the geometry. Leaves both alone when the body does not
    // know. The segment is the ray in the world's space.
    virtual void extractCollisionDetails(int& surfaceMaterial, const X_HavokGeometry*& geometry,
                                         const X_LineSegment& segment, const hkShape::hkRayResults& hit,
                                         const hkCollidable* collidable) const;
    // Appends the bodies that it penetrates and that belong to one of the layers.
    virtual void queryOverlaps(unsigned mask, std::vector<X_RigidBody*>& bodies) = 0;

    // What slept when it left sleeps on. moveToTransformation() of a dynamic object, and addToSimulation() of
    // a level item, wake what may move.
    virtual void addToWorld(const M_Matrix4x3& displayToWorld) = 0;
    virtual void removeFromWorld() = 0;
    virtual bool isAddedToWorld() const = 0;

    virtual void setDisplayToWorldTransform(const M_Matrix4x3& transform) = 0;
    virtual void getDisplayToWorldTransform(M_Matrix4x3& transform) const = 0;
    virtual M_Vector3 getDisplayToWorldTranslation() const = 0;
    virtual void getTransform(hkTransform& transform) const = 0;
    virtual void setTransform(const hkTransform& transform) = 0;
    virtual void getAABB(M_Vector3& min, M_Vector3& max) const = 0;

    virtual void load(R_MemoryFile& file) = 0;
    virtual void save(R_MemoryFile& file) = 0;

    // Its shapes and the geometries behind them. Null for a shape that was not made from one.
    int getGeometryCount() const;
    X_HavokGeometry* getGeometry(int index) const;
    int getConcaveGeometryCount() const;
    void getGeometryLocalTransform(M_Matrix4x3& transform, int index) const;

    bool intersects(const X_RigidBody* other) const;
    // Negative when they penetrate; the largest float when they are further apart than the world's tolerance,
    // or the same. The normal points from the other body to this one.
    float getDistance(M_Vector3& normal, M_Vector3& point, const X_RigidBody* other) const;
    float getDistance(const X_RigidBody* other) const;
    bool isInside(const M_Vector3& point) const;
    // The world centre and the radius of a body that is a sphere; nothing for others.
    void getSphereList(std::vector<M_Vector4>& spheres) const;

    // Lists of bodies that somebody keeps. A body that is freed leaves them by itself, so whoever keeps a
    // list must clear it before it goes.
    static void addOverlap(std::vector<X_RigidBody*>& list, X_RigidBody* body); // once
    static void removeOverlap(std::vector<X_RigidBody*>& list, X_RigidBody* body);
    static void clearOverlaps(std::vector<X_RigidBody*>& list);

protected:
    void shareGeometries(const X_RigidBody& source); // for copies: each geometry counts its bodies

    // extractCollisionDetails of bodies made of convex hulls: the material is that of the triangle which the
    // segment pierces.
    void extractHullDetails(int& surfaceMaterial, const X_HavokGeometry*& geometry,
                            const X_LineSegment& segment, const hkShape::hkRayResults& hit) const;

private:
    std::vector<std::vector<X_RigidBody*>*> m_listedIn;
};
