#pragma once

#include "outside/enginecore/scene/ObjectContainer.h"
#include "outside/enginecore/scene/UserData.h"
#include "outside/maths/Matrix4x3.h"

#include <cstdint>

class P_Camera;

// An object of a scene, placed in the space of the object that it was added to.
//
// Each frame the scene calls executeAlways of every object, enabled or not, so that it can move itself and
// others; then it draws the enabled ones that the camera may see. An object may do anything in executeAlways
// but delete itself.
class P_BaseObject : public P_ObjectContainer, public P_UserData {
public:
    enum ObjectType {
        TYPE_OBJECT = 0,
        TYPE_VIRTUAL_OBJECT = 1,
        TYPE_PARTICLE_SYSTEM = 2,
        TYPE_OBJECT_ANIMATION_LODS = 3,
        TYPE_VERTEX_ANIMATION_LODS = 4,
        TYPE_CAMERA = 5,
        TYPE_LIGHT = 6,
        TYPE_LOD = 7
    };

    enum Flag : std::uint16_t {
        DISABLED = 0x01,
        SPHERE_TEST = 0x02, // culled by its bounding sphere
        BOX_TEST = 0x04,    // and by its box
        BOUNDS_GIVEN = 0x08,
        BRANCH_HIDDEN = 0x10, // the scene passes over it and everything below it
        MATRICES_VALID = 0x20,
        VISIBLE = 0x40,             // cleared, neither it nor anything below it is drawn
        LEFT_OUT = 0x80,            // of this frame, as executeAlways answered
        BOUNDS_CALCULATED = 0x1000, // by the core, when they are asked for
        BOUNDS_VALID = 0x2000,
        USER_CLIP_PLANES = 0x4000 // of a camera: they are in use
    };

    P_BaseObject() = default;
    // Copies are alike in everything but their place in a scene: they are in none.
    P_BaseObject(const P_BaseObject& other);
    P_BaseObject& operator=(const P_BaseObject&) = delete;
    ~P_BaseObject() override;

    // --- in the scene
    P_Scene* getScene() override;
    virtual void addTo(P_ObjectContainer* container); // leaves the one that it was in
    virtual void remove();                            // nothing happens when it is in none
    P_ObjectContainer* getParent() const { return m_parent; }
    P_BaseObject* getNextObject() const { return m_nextObject; } // of the same container

    virtual ObjectType getType() const { return TYPE_OBJECT; }
    virtual const char* getObjectType() const { return "P_BaseObject"; } // the name of its class
    // Does not reach what is below it.
    virtual void enable(bool enable) { setFlag(DISABLED, !enable); }
    bool isEnabled() const { return !hasFlag(DISABLED); }
    void dump(bool withChildren) const override;

    // --- place. It is set in the parent's space and read in the world's.
    virtual void setPosition(float x, float y, float z) { setPosition(M_Vector3(x, y, z)); }
    virtual void setPosition(const M_Vector3& position);
    virtual const M_Vector3& getPosition() const { return getObjectToWorldMatrix().translation; }
    virtual M_Vector3& accessPosition() { return accessObjectMatrix().translation; } // in the parent's space

    const M_Matrix4x3& getObjectMatrix() const { return m_objectMatrix; }
    void setObjectMatrix(const M_Matrix4x3& matrix) { accessObjectMatrix() = matrix; }
    // For writing at once: a reference that was kept needs invalidateMatrices after each change.
    M_Matrix4x3& accessObjectMatrix() {
        invalidateMatrices();
        return m_objectMatrix;
    }

    const M_Matrix4x3& getObjectToWorldMatrix() const {
        if (!hasFlag(MATRICES_VALID)) calculateObjectToWorldMatrix();
        return m_objectToWorld;
    }
    const M_Matrix4x3& getWorldToObjectMatrix() const {
        if (!hasFlag(MATRICES_VALID)) calculateObjectToWorldMatrix();
        return m_worldToObject;
    }
    void calculateObjectToWorldMatrix() const;
    void invalidateMatrices(); // also those of everything below it

    // --- bounds, in its own space, around its origin. What is below it is not in them.
    virtual float getBoundingRadius();
    virtual const M_Vector3& getBoundingBoxMin();
    virtual const M_Vector3& getBoundingBoxMax();
    // Takes the bounds as they are; a flag tells whether they were given by hand.
    void setBoundingRadius(float radius) { m_boundingRadius = radius; }
    void setBoundingBox(const M_Vector3& minimum, const M_Vector3& maximum) {
        m_boundingBoxMin = minimum;
        m_boundingBoxMax = maximum;
    }
    virtual void calculateBoundingVolumes();
    float getBoundingRadiusInWorld(); // around its position
    virtual bool isInsideViewVolume(P_Camera* camera);
    // The camera's planes that cut it, a bit for each, as the last test found them.
    unsigned getClipMask() const { return m_clipMask; }

    // --- light. Objects are lit by the lights whose group, 0 to 31, is a bit of their mask.
    virtual void setCollisionGroup(int group) { m_collisionGroup = group; }
    virtual void setCollisionMask(unsigned mask) { m_collisionMask = mask; }
    int getCollisionGroup() const { return m_collisionGroup; }
    unsigned getCollisionMask() const { return m_collisionMask; }

    bool hasFlag(Flag flag) const { return m_flags & flag; }
    void setFlag(Flag flag, bool on) { m_flags = std::uint16_t(on ? m_flags | flag : m_flags & ~flag); }
    // All but those that tell of its place, for copies.
    void copyFlags(const P_BaseObject& other);

protected:
    friend P_Scene;

    void duplicate(const P_BaseObject& other);
    void dumpChildren() const;
    // Puts it there whatever it belongs to.
    void setObjectToWorldMatrix(const M_Matrix4x3& matrix);

    // Called each frame; answers whether the object itself is drawn.
    virtual bool executeAlways() { return true; }
    // Called when it is in the view volume; answers the same.
    virtual bool executeVisible() { return true; }
    // Whether the bounds that were calculated are still those of what it shows.
    virtual bool hasValidBounds() const { return hasFlag(BOUNDS_VALID); }
    // Called when it comes into a scene, with the container that it is in or by itself.
    virtual void linkToScene() {}
    // Called after it was drawn, for aids that a program shows over it.
    virtual void visualization() {}
    virtual void vertexNormalVisualization() {}
    // Enters it in the scene's lists of this frame: drawn objects and lights do.
    virtual void submit(P_Scene* /*scene*/) {}

private:
    void comeIntoScene();
    void updateBounds() {
        if (hasFlag(BOUNDS_CALCULATED) && !hasValidBounds()) calculateBoundingVolumes();
    }

    P_ObjectContainer* m_parent = nullptr;
    P_BaseObject* m_parentObject = nullptr; // the same, unless it is a scene
    P_BaseObject *m_previousObject = nullptr, *m_nextObject = nullptr;

    M_Matrix4x3 m_objectMatrix;
    mutable M_Matrix4x3 m_objectToWorld, m_worldToObject;
    M_Vector3 m_boundingBoxMin, m_boundingBoxMax;
    float m_boundingRadius = 0;
    unsigned m_collisionMask = ~0u;
    int m_collisionGroup = 0;
    unsigned m_clipMask = 0;
    unsigned m_frameIndex = 0; // in the scene's list
    mutable std::uint16_t m_flags = VISIBLE;
};
