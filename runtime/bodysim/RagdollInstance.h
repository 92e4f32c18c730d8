#pragma once

#include "outside/commonstore/Records.h"
#include "outside/maths/Matrix4x3.h"
#include "platform/physics/RagdollConstraint.h"

#include <memory>
#include <vector>

class P_VirtualObject;
class R_MemoryFile;
class X_CollisionListener;
class X_RagdollGeometry;
class X_RigidBody;
class X_RigidBodyRagdollBone;

// A character's body that falls by itself: a body for each bone, held together by joints. While it is
// inactive the animation moves the model; while it is active the bodies do.
//
//     const X_SharedDBRagdoll& figure = *database.getRagdollContainer()->find("Figure");
//     const X_RagdollGeometry geometry(nullptr, &figure); // one for all that look alike
//     X_RagdollInstance ragdoll(&geometry, &figure);
//     for (int i = 0; i < figure.getParticipatingBoneCount(); ++i) {
//         const std::string& bone = figure.getParticipatingBone(i).name;
//         ragdoll.setQMBone(i, model.getSkeleton()->getMeshByName(bone.c_str()));
//     }
//     ragdoll.applyImpact(point, direction, 60); // of the shot, in newton seconds
//
// From then on, in each frame, in place of an animation and before the simulation's steps:
//
//     ragdoll.updateActive(place, place, velocity, seconds, lying);
//
// The model stays at its place, and `lying` tells where the body has got to. Somebody who gets up does so
// there: updateInactive() gives the model back to its animations.
class X_RagdollInstance {
public:
    X_RagdollInstance();
    X_RagdollInstance(const X_RagdollGeometry* geometry, const X_SharedDBRagdoll* description);
    ~X_RagdollInstance();
    X_RagdollInstance(const X_RagdollInstance&) = delete;
    X_RagdollInstance& operator=(const X_RagdollInstance&) = delete;

    void construct(const X_RagdollGeometry* geometry, const X_SharedDBRagdoll* description);
    void destruct();
    bool isConstructed() const { return m_description; }

    // The model's objects, before anything below: first those of the description's bones, in its order. More
    // may follow that take no part; the remaps tell which of the first ones each of them follows.
    void setQMBone(int bone, P_VirtualObject* object);
    void addBoneRemap(int from, int to) { m_boneRemaps.push_back({from, to, {}}); }

    // Puts the bodies where the model's bones are, into the world, and joins them.
    void createJoints();
    void removeFromWorld();
    bool addedToWorld() const;
    bool isActive() const { return m_active; }

    void mapRagdollToQMBones();
    // Brings the bodies to the model's bones within `dt`, so that they carry on with its motion. `velocity`
    // is the character's own.
    void mapQMBonesToRagdoll(const M_Matrix4x3& displayToWorld, const M_Matrix4x3& previousDisplayToWorld,
                             const M_Vector3& velocity, float dt);
    // Once a frame, for the state that it is in. `ragdollToWorld` receives where the bodies have carried the
    // character.
    void updateActive(const M_Matrix4x3& displayToWorld, const M_Matrix4x3& previousDisplayToWorld,
                      const M_Vector3& velocity, float dt, M_Matrix4x3& ragdollToWorld);
    void updateInactive();

    // From the animation, 0, to the bodies, 1.
    float getBlendingRatio() const { return m_blendingRatio; }
    bool isBlending() const { return m_blendingRatio > 0 && m_blendingRatio < 1; }

    // Before it falls these two wait for updateActive(), for a frame at the most: a shot that somebody has
    // survived does not push him when he falls of something else.
    void applyImpact(const M_Vector3& point, const M_Vector3& direction, float strength);
    void pressureWave(float strength, const M_Vector3& centre); // weaker with the distance
    // The hardest impact since the last call, if it was harder than the limit.
    bool evaluateCollisionEvents(int& surfaceMaterial, M_Matrix4x3& contactFrame, float minimumImpact);

    int getRigidBodyCount() const { return static_cast<int>(m_bones.size()); }
    X_RigidBody* getRigidBody(int bone) const;
    X_RigidBodyRagdollBone* getRigidBodyRagdollBone(int bone) const { return m_bones[bone].body.get(); }

    void save(R_MemoryFile& file) const;
    void load(R_MemoryFile& file, const M_Matrix4x3& displayToWorld);

private:
    struct Bone {
        std::unique_ptr<X_RigidBodyRagdollBone> body;
        M_Matrix4x3 offset;           // from the model's bone to the body
        M_Vector3 impact, lastImpact; // that wait for the fall: of this frame, and of the one before

        M_Vector3 getWaitingImpact() const { return impact + lastImpact; }
    };
    struct BoneRemap {
        int from, to;
        M_Matrix4x3 offset; // from the one to the other
    };

    static hkRagdollLimits getH2RagdollFromH163Params(const X_SharedDBRagdoll::Joint& joint,
                                                      const M_Matrix4x3& childToParent);
    P_VirtualObject* getObject(int bone) const {
        return bone < static_cast<int>(m_objects.size()) ? m_objects[bone] : nullptr;
    }
    M_Matrix4x3 getModelPlace(std::size_t bone) const;
    void bringBodiesToModel();
    void joinBodies();
    void handleImpacts();
    std::vector<int> getWithChildren(int bone) const;
    void offsetIncludingChildren(int bone, const M_Vector3& offset);
    void disableCollisionsIncludingChidren(int bone);
    // Those that begin behind a wall, seen from there.
    void fixInvalidStartPositionBones(const M_Vector3& origin);

    const X_SharedDBRagdoll* m_description = nullptr;
    std::vector<Bone> m_bones; // in the order of the description
    std::vector<P_VirtualObject*> m_objects;
    std::vector<BoneRemap> m_boneRemaps;
    std::vector<std::unique_ptr<hkRagdollConstraint>> m_joints;
    std::unique_ptr<X_CollisionListener> m_collisionListener;
    float m_blendingRatio = 0, m_blendingSpeed = 0, m_activeTime = 0; // stored in this order
    bool m_active = false;
};
