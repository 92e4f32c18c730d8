/*
 * Owns the collision geometry of a model's bones and counts the bodies made from it. createBones
 * replaces the whole list and may run only while no body exists, so bodies have to be returned
 * through freeRigidBodyBones, which keeps the count right.
 */
#include "runtime/bodysim/CharacterBones.h"

#include "bedrock/Assert.h"
#include "bedrock/Memory.h"
#include "bedrock/Profile.h"
#include "outside/enginecore/scene/VirtualObject.h"
#include "runtime/bodysim/HavokGeometry.h"
#include "runtime/bodysim/HavokHelpers.h"
#include "runtime/bodysim/RigidBodyCharacterBones.h"

X_CharacterBones::~X_CharacterBones() { freeBoneGeometry(); }

void X_CharacterBones::freeBoneGeometry() {
    for (const X_CharacterBoneEntry& bone : m_bones) X_HavokHelpers::freeBoneGeometry(bone.geometry);
    m_bones.clear();
}

std::vector<std::string> X_CharacterBones::createBones(const std::vector<P_VirtualObject*>& boneObjects) {
    const R_Profile profile("Bone Geometry");
    R_ASSERT(m_rigidBodyCount == 0, "Bodies still use the bones");
    freeBoneGeometry();
    std::vector<std::string> warnings;
    // Needed for more than speed: each geometry keeps a pointer to the text of its entry's name,
    // and a short name lies within the entry itself. If the vector grew, entries would move and
    // leave those pointers dangling.
    m_bones.reserve(boneObjects.size());
    try {
        for (const P_VirtualObject* object : boneObjects) {
            X_HavokGeometry* const geometry = X_HavokHelpers::createBoneGeometry(warnings, *object);
            m_bones.push_back({geometry, nullptr, object->getName()});
            geometry->setUserData(m_bones.back().name.c_str());
        }
    } catch (...) {
        // If the third object fails, the first two geometries are freed here. The old bones are
        // gone already, so the list ends up empty.
        freeBoneGeometry();
        throw;
    }
    return warnings;
}

X_RigidBodyCharacterBones*
X_CharacterBones::allocateRigidBodyBones(const std::vector<int>& bones,
                                         X_RuntimeCharacterBase* runtimeCharacter) {
    const R_Profile profile("Bone Rigid Bodies");
    auto* const body = R_new<X_RigidBodyCharacterBones>(m_bones, bones, runtimeCharacter);
    // Counted only once the body exists, so a constructor that throws leaves the count as it was.
    ++m_rigidBodyCount;
    return body;
}

void X_CharacterBones::freeRigidBodyBones(X_RigidBodyCharacterBones* body) {
    if (!body) return;
    R_delete(body);
    --m_rigidBodyCount;
}
