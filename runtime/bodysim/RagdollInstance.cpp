/*
 * Turns a character into a set of joined bodies and carries poses both ways between them and the
 * model. The first updateActive() puts the bodies where the model's bones are, joins them and
 * gives them the character's motion; each call then applies waiting impacts and writes the bodies'
 * poses to the model, blended in over a short time. updateInactive() takes the bodies out of the
 * world again. Matrices apply from left to right, so offset times body gives the model's bone.
 * construct() has to come before setQMBone() and addBoneRemap(), as it clears what they store.
 */
#include "runtime/bodysim/RagdollInstance.h"

#include "bedrock/Profile.h"
#include "outside/enginecore/scene/VirtualObject.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/CollisionListener.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokHelpers.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/bodysim/PhysicalSimulation.h"
#include "runtime/bodysim/RagdollGeometry.h"
#include "runtime/bodysim/RigidBodyRagdollBone.h"
#include "runtime/bodysim/SavedValues.h"

#include <algorithm>
#include <numbers>
#include <utility>

namespace {

constexpr unsigned ChunkId = 0, ChunkVersion = 3;

constexpr float CharacterMass = 90;
constexpr float BlendingTime = 0.2f; // seconds from the animation to the bodies

M_Matrix4x3 inverse(M_Matrix4x3 matrix) { return matrix.invert(); }

M_Matrix4x3 getTransform(const X_RigidBody& body) {
    M_Matrix4x3 transform;
    body.getDisplayToWorldTransform(transform);
    return transform;
}

int getDepth(const P_BaseObject* object) {
    int depth = 0;
    while ((object = dynamic_cast<const P_BaseObject*>(object->getParent()))) ++depth;
    return depth;
}

} // namespace

X_RagdollInstance::X_RagdollInstance() = default;
X_RagdollInstance::X_RagdollInstance(const X_RagdollGeometry* geometry,
                                     const X_SharedDBRagdoll* description) {
    construct(geometry, description);
}
X_RagdollInstance::~X_RagdollInstance() { destruct(); }

// Shape i and participating bone i belong together, so the geometry has to be built from the same
// description. A bone with a mass fraction of 0.1 weighs 9.
void X_RagdollInstance::construct(const X_RagdollGeometry* geometry, const X_SharedDBRagdoll* description) {
    const R_Profile profile("Bone Rigid Bodies");
    destruct();
    m_description = description;
    m_objects.resize(geometry->getShapeCount());
    for (int i = 0; i < geometry->getShapeCount(); ++i) {
        const X_SharedDBRagdoll::Bone& bone = description->getParticipatingBone(i);
        m_bones.emplace_back().body = std::make_unique<X_RigidBodyRagdollBone>(
            CharacterMass * bone.massFraction, bone.restitution, bone.friction, bone.inertiaScale,
            geometry->getShape(i), this);
    }
}

void X_RagdollInstance::destruct() {
    // Comes first, while the bodies and the listener they point to still exist.
    removeFromWorld();
    m_bones.clear();
    m_objects.clear();
    m_boneRemaps.clear();
    m_collisionListener.reset();
    m_blendingRatio = m_blendingSpeed = m_activeTime = 0;
    m_active = false;
    m_description = nullptr;
}

void X_RagdollInstance::setQMBone(int bone, P_VirtualObject* object) {
    if (bone >= static_cast<int>(m_objects.size())) m_objects.resize(bone + 1);
    m_objects[bone] = object;
}

X_RigidBody* X_RagdollInstance::getRigidBody(int bone) const { return m_bones[bone].body.get(); }

// --- in the world

bool X_RagdollInstance::addedToWorld() const {
    // Bodies enter and leave the world together, so the first one answers for the rest.
    return !m_bones.empty() && m_bones.front().body->isAddedToWorld();
}

M_Matrix4x3 X_RagdollInstance::getModelPlace(std::size_t bone) const {
    return m_objects[bone] ? m_objects[bone]->getObjectToWorldMatrix() : M_Matrix4x3();
}

void X_RagdollInstance::createJoints() {
    removeFromWorld();
    for (std::size_t i = 0; i < m_bones.size(); ++i) {
        Bone& bone = m_bones[i];
        const M_Matrix4x3 model = getModelPlace(i);
        bone.body->enableCollisions(true);
        bone.body->addToWorld(model);
        bone.body->forceActivate(); // it may have slept since the last fall
        // Taken from where the body now reports itself to be, so that offset times its transform
        // gives back the model's bone.
        bone.offset = model * inverse(getTransform(*bone.body));
    }
    // The joints take their pivots from the bodies' present places, so they are made before limbs
    // are pulled out of walls; a shifted limb would otherwise be joined at the wrong point.
    joinBodies();
    if (!m_bones.empty())
        fixInvalidStartPositionBones(
            X_Convert::toMVector3(m_bones.front().body->getCenterOfMassInWorldSpace()));
}

void X_RagdollInstance::joinBodies() {
    for (int i = 0; i < m_description->getJointCount(); ++i) {
        const X_SharedDBRagdoll::Joint& joint = m_description->getJoint(i);
        X_RigidBodyRagdollBone &parent = *m_bones[joint.parent].body, &child = *m_bones[joint.child].body;
        m_joints.push_back(std::make_unique<hkRagdollConstraint>(
            parent.getEntity(), child.getEntity(),
            getH2RagdollFromH163Params(joint, getTransform(child) * inverse(getTransform(parent)))));
        X_PhysicalSimulation::requireWorld().add(*m_joints.back());
    }
    // A new one for each fall: what a limb was stuck in then is solid again.
    m_collisionListener = std::make_unique<X_CollisionListener>(X_CollisionLayers::RoomGeneric |
                                                                X_CollisionLayers::ObjectGeneric);
    for (Bone& bone : m_bones) bone.body->getEntity().setCollisionListener(m_collisionListener.get());
    // Keeps the pose that the follower has relative to its leader at this moment; with either
    // object missing the offset stays as it is.
    for (BoneRemap& remap : m_boneRemaps)
        if (const P_VirtualObject* from = getObject(remap.from), *to = getObject(remap.to); from && to)
            remap.offset = from->getObjectToWorldMatrix() * inverse(to->getObjectToWorldMatrix());
}

void X_RagdollInstance::removeFromWorld() {
    m_joints.clear();
    for (Bone& bone : m_bones) {
        bone.body->getEntity().setCollisionListener(nullptr);
        bone.body->removeFromWorld();
        bone.body->haltMovement(); // the next fall is another one
    }
}

// Both frames get the same axes and one pivot, joint.start, given once in the child's space and
// once in the parent's. With a bone from (0, 0, 0) to (0, 0.4, 0) and a bend axis of (1, 0.2, 0),
// axis 0 is (0, 1, 0), axis 1 loses its share along the bone and becomes (1, 0, 0), and axis 2 is
// (0, 0, -1).
hkRagdollLimits X_RagdollInstance::getH2RagdollFromH163Params(const X_SharedDBRagdoll::Joint& joint,
                                                              const M_Matrix4x3& childToParent) {
    M_Matrix3 axes;
    axes[0] = (joint.end - joint.start).normalizeSafe();
    if (axes[0] == M_Vector3::zero()) axes[0] = M_Vector3::unitX();
    axes[1] = joint.bendAxis - joint.bendAxis.projectedOn(axes[0]);
    // The bend axis runs along the bone, or nearly, and tells nothing. The bone is crossed with Y
    // instead, unless it is close to Y itself, where the product would nearly vanish; then X
    // serves.
    if (axes[1].lengthSquared() < 1e-6f)
        axes[1] = axes[0] ^ (std::abs(axes[0].y) < 0.9f ? M_Vector3::unitY() : M_Vector3::unitX());
    axes[1].normalize();
    axes[2] = axes[0] ^ axes[1];

    // The bones' axes are parallel while the character stands upright, and there all angles are 0.
    hkRagdollLimits limits;
    X_Convert::toHTransform(limits.childFrame, {axes, joint.start});
    X_Convert::toHTransform(limits.parentFrame, {axes, joint.start * childToParent});
    constexpr float Degree = std::numbers::pi_v<float> / 180;
    limits.minimumBend = joint.minimumBend * Degree;
    limits.maximumBend = joint.maximumBend * Degree;
    limits.coneAngle = joint.swayAngle * Degree;
    limits.twistAngle = joint.twistAngle * Degree;
    return limits;
}

// Walks the joints breadth first, in a list that grows while it is read. With joints 0-1, 1-2 and
// 0-3, bone 0 gives 0, 1, 3, 2. A bone already listed is not added again, so the walk ends even if
// joints form a ring, and callers move each bone once.
std::vector<int> X_RagdollInstance::getWithChildren(int bone) const {
    std::vector<int> bones{bone};
    for (std::size_t i = 0; i < bones.size(); ++i)
        for (int j = 0; j < m_description->getJointCount(); ++j) {
            const X_SharedDBRagdoll::Joint& joint = m_description->getJoint(j);
            if (joint.parent == bones[i] && std::find(bones.begin(), bones.end(), joint.child) == bones.end())
                bones.push_back(joint.child);
        }
    return bones;
}

void X_RagdollInstance::offsetIncludingChildren(int bone, const M_Vector3& offset) {
    for (const int moved : getWithChildren(bone)) {
        M_Matrix4x3 transform = getTransform(*m_bones[moved].body);
        transform.translation += offset;
        m_bones[moved].body->setDisplayToWorldTransform(transform);
    }
}

void X_RagdollInstance::disableCollisionsIncludingChidren(int bone) {
    for (const int moved : getWithChildren(bone)) m_bones[moved].body->disableCollisions();
}

void X_RagdollInstance::fixInvalidStartPositionBones(const M_Vector3& origin) {
    constexpr unsigned Walls = X_CollisionLayers::RoomGeneric;
    for (std::size_t i = 0; i < m_bones.size(); ++i) {
        const X_RigidBodyRagdollBone& body = *m_bones[i].body;
        const X_LineSegment line(origin, X_Convert::toMVector3(body.getCenterOfMassInWorldSpace()));
        X_LineSegmentTestResult wall;
        X_LineSegmentTest::getInstance()->findClosestPointOfCollision(&wall, line, Walls, 0, nullptr,
                                                                      nullptr);
        if (!wall.hasCollided()) continue;
        const float room = wall.getCollisionDistance() - 0.1f;
        offsetIncludingChildren(static_cast<int>(i),
                                line.getDirection() * (std::max(room, 0.0f) - line.getLength()));
        // Between the origin and a wall just beside it the rest of the body would be thrown away.
        if (room < 0) disableCollisionsIncludingChidren(static_cast<int>(i));
    }
}

// --- with the model

void X_RagdollInstance::mapRagdollToQMBones() {
    struct Pose {
        P_VirtualObject* object;
        M_Matrix4x3 toWorld;
        int depth;
    };
    std::vector<Pose> poses;
    const auto add = [&](P_VirtualObject* object, const M_Matrix4x3& toWorld) {
        if (object) poses.push_back({object, toWorld, getDepth(object)});
    };
    for (std::size_t i = 0; i < m_bones.size(); ++i)
        add(m_objects[i], m_bones[i].offset * getTransform(*m_bones[i].body));
    // A follower is placed by its own offset, then its leader's offset, then the leader's body.
    // Remaps to an index without a body are passed over.
    for (const BoneRemap& remap : m_boneRemaps)
        if (remap.to < getRigidBodyCount())
            add(getObject(remap.from),
                remap.offset * m_bones[remap.to].offset * getTransform(*m_bones[remap.to].body));

    // All are placed in the world, so what a bone hangs on has to be there first.
    std::stable_sort(poses.begin(), poses.end(),
                     [](const Pose& a, const Pose& b) { return a.depth < b.depth; });
    for (const Pose& pose : poses) {
        // Read after the parents were placed, so while blending the animation's pose already hangs
        // on moved parents.
        const M_Matrix4x3& present = pose.object->getObjectToWorldMatrix();
        // At a ratio of 0.25 three quarters come from the present matrix and a quarter from the
        // body; outside of blending the body's pose counts alone.
        const M_Matrix4x3 wanted =
            isBlending() ? present * (1 - m_blendingRatio) + pose.toWorld * m_blendingRatio : pose.toWorld;
        // The object's matrix is relative to its parent. inverse(present) * getObjectMatrix()
        // comes to the inverse of the parent's world matrix, so the result is the wanted place as
        // seen from the parent.
        pose.object->setObjectMatrix(wanted * inverse(present) * pose.object->getObjectMatrix());
    }
}

void X_RagdollInstance::mapQMBonesToRagdoll(const M_Matrix4x3& displayToWorld,
                                            const M_Matrix4x3& previousDisplayToWorld,
                                            const M_Vector3& velocity, float dt) {
    if (!(dt > 0)) return;
    // How the character turns.
    const M_Matrix3 turn = M_Matrix3(previousDisplayToWorld.rotation).transposed() * displayToWorld.rotation;
    // The difference of mirrored cells is twice the sine of the turn, which for small turns is
    // close to the angle: 0.1 radians about Z within 0.05 seconds give about 2 radians a second.
    // Equal matrices give 0.
    const M_Vector3 angular =
        M_Vector3(turn[1].z - turn[2].y, turn[2].x - turn[0].z, turn[0].y - turn[1].x) / (2 * dt);
    for (std::size_t i = 0; i < m_bones.size(); ++i) {
        X_RigidBodyRagdollBone& body = *m_bones[i].body;
        // The inverse offset turns the place of the model's bone into that of its body.
        if (m_objects[i])
            body.setVelocities(inverse(m_bones[i].offset) * m_objects[i]->getObjectToWorldMatrix(), dt);
        M_Vector3 own;
        X_HavokHelpers::computePointVelocity(own, displayToWorld.translation,
                                             X_Convert::toMVector3(body.getCenterOfMassInWorldSpace()),
                                             velocity, angular);
        hkVector4 added;
        X_Convert::toHVector4(added, own);
        body.setLinearVelocity(body.getLinearVelocity() + added);
        X_Convert::toHVector4(added, angular);
        body.setAngularVelocity(body.getAngularVelocity() + added);
        body.applySpeedLimits();
    }
}

// The order matters: bodies enter the world and get the model's motion, then waiting impacts push
// them, then speeds are limited, and last the model follows.
void X_RagdollInstance::updateActive(const M_Matrix4x3& displayToWorld,
                                     const M_Matrix4x3& previousDisplayToWorld, const M_Vector3& velocity,
                                     float dt, M_Matrix4x3& ragdollToWorld) {
    if (!addedToWorld()) {
        createJoints();
        mapQMBonesToRagdoll(displayToWorld, previousDisplayToWorld, velocity, dt);
    }
    // Kept apart from the block above: after load() the bodies may be in the world with m_active
    // set, and the stored blending goes on instead of starting over.
    if (!m_active) {
        m_active = true;
        m_activeTime = m_blendingRatio = 0;
        m_blendingSpeed = 1 / BlendingTime;
    }
    m_activeTime += dt;
    // With frames of 0.05 seconds the speed of 5 gives 0.25, 0.5, 0.75 and 1.
    m_blendingRatio = std::min(m_blendingRatio + m_blendingSpeed * dt, 1.0f);
    handleImpacts();
    for (Bone& bone : m_bones) bone.body->applySpeedLimits();
    mapRagdollToQMBones();
    ragdollToWorld = displayToWorld;
    if (!m_bones.empty()) ragdollToWorld.translation = m_bones.front().body->getDisplayToWorldTranslation();
}

void X_RagdollInstance::updateInactive() {
    if (addedToWorld()) removeFromWorld();
    // Games may find out in the next frame that a shot has killed. What hit it before that did not.
    for (Bone& bone : m_bones) bone.lastImpact = std::exchange(bone.impact, {});
    m_active = false;
    m_blendingRatio = m_blendingSpeed = m_activeTime = 0;
}

// --- what happens to it

// Before it falls they still lie where they were made, or where it fell the last time.
void X_RagdollInstance::bringBodiesToModel() {
    // Once in the world the simulation moves them, and the model must not pull them back.
    if (addedToWorld()) return;
    for (std::size_t i = 0; i < m_bones.size(); ++i)
        m_bones[i].body->setDisplayToWorldTransform(getModelPlace(i));
}

// Gives the hit to the bone whose centre of mass is nearest to the point. With strength 60 and a
// multiplier of 0.5 it gets 30 along the direction, at once if active; else the sum waits for
// handleImpacts() and the point counts no further.
void X_RagdollInstance::applyImpact(const M_Vector3& point, const M_Vector3& direction, float strength) {
    bringBodiesToModel();
    Bone* hit = nullptr;
    float nearest = std::numeric_limits<float>::max();
    for (Bone& bone : m_bones) {
        const M_Vector3 centre = X_Convert::toMVector3(bone.body->getCenterOfMassInWorldSpace());
        if (const float distance = (centre - point).length(); distance < nearest) {
            nearest = distance;
            hit = &bone;
        }
    }
    // Without bones there may be no description either.
    if (!hit) return;
    strength *= m_description->getBulletImpulseMultiplier();
    if (m_active)
        hit->body->bulletCollided(point, direction, strength);
    else
        hit->impact += direction * strength;
}

void X_RagdollInstance::handleImpacts() {
    for (Bone& bone : m_bones) {
        const M_Vector3 impact = bone.getWaitingImpact();
        if (impact == M_Vector3::zero()) continue;
        hkVector4 impulse;
        X_Convert::toHVector4(impulse, impact);
        bone.body->applyLinearImpulse(impulse);
        bone.impact = bone.lastImpact = {};
    }
}

void X_RagdollInstance::pressureWave(float strength, const M_Vector3& centre) {
    bringBodiesToModel();
    for (Bone& bone : m_bones) {
        // Together the bones feel what one body would.
        const float share = strength * bone.body->getMass() / CharacterMass;
        if (m_active)
            bone.body->pressureWave(share, centre);
        else
            bone.impact += bone.body->getPressure(share, centre);
    }
}

bool X_RagdollInstance::evaluateCollisionEvents(int& surfaceMaterial, M_Matrix4x3& contactFrame,
                                                float minimumImpact) {
    return m_collisionListener && m_collisionListener->evaluate(surfaceMaterial, contactFrame, minimumImpact);
}

// --- saved games

void X_RagdollInstance::save(R_MemoryFile& file) const {
    // Each bone is stored with its name, so that load() can match them in another order or number.
    file.createChunk(ChunkId, ChunkVersion);
    file << addedToWorld() << getRigidBodyCount();
    for (int i = 0; i < getRigidBodyCount(); ++i) {
        file << m_description->getParticipatingBone(i).name;
        m_bones[i].body->save(file);
        // The impacts of both frames are stored as one, and load() puts the sum into `impact`, so
        // it waits afresh.
        file << m_bones[i].offset << m_bones[i].getWaitingImpact();
    }
    file << m_blendingRatio << m_blendingSpeed << m_activeTime;
    file.closeChunk();
}

void X_RagdollInstance::load(R_MemoryFile& file, const M_Matrix4x3& displayToWorld) {
    R_MemoryFile::Chunk chunk = file.openChunk(ChunkId);
    R_MemoryFile& content = chunk.getMemoryFile();
    const hkWorld::Restoring restoring(X_PhysicalSimulation::getInstance()->getWorld());
    removeFromWorld();
    for (Bone& bone : m_bones) {
        bone.body->setDisplayToWorldTransform(displayToWorld);
        bone.offset = {};
        bone.impact = bone.lastImpact = {};
    }
    bool inWorld = false;
    int count = 0;
    content >> inWorld >> count;
    for (int i = 0; i < count; ++i) {
        std::string name;
        content >> name;
        // Takes the values of a bone that this description lacks, so that reading stays in step;
        // as it has no body, the body's chunk is skipped.
        Bone dropped, *bone = &dropped;
        for (int j = 0; j < getRigidBodyCount(); ++j)
            if (R_StringI(name.c_str()) == m_description->getParticipatingBone(j).name.c_str())
                bone = &m_bones[j];
        if (bone->body)
            bone->body->load(content);
        else
            content.skipChunk();
        if (chunk.getVersion() >= 2) X_SavedValues(content) >> bone->offset >> bone->impact;
    }
    if (chunk.getVersion() >= 3) X_SavedValues(content) >> m_blendingRatio >> m_blendingSpeed >> m_activeTime;
    m_active = inWorld;
    if (inWorld) {
        // createJoints() would not do here, as it takes the places from the model and overwrites
        // the offsets just read.
        for (Bone& bone : m_bones) bone.body->addToWorld(getTransform(*bone.body));
        joinBodies();
    }
    file.skipChunk();
}
