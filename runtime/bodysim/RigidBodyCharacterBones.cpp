/*
 * Builds one phantom out of the hulls of chosen bones, each wrapped in a transform of its own that
 * can be moved later. A ray hit on it is resolved to a material and geometry by the shared hull
 * code of the base class.
 */
#include "runtime/bodysim/RigidBodyCharacterBones.h"

#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/HavokHelpers.h"

X_RigidBodyCharacterBones::X_RigidBodyCharacterBones(std::vector<X_CharacterBoneEntry>& entries,
                                                     const std::vector<int>& bones,
                                                     X_RuntimeCharacterBase* runtimeCharacter)
    : m_runtimeCharacter(runtimeCharacter) {
    if (bones.empty()) {
        // The phantom still needs a shape, so a small sphere on no layer stands in, and m_bones
        // stays empty.
        setPhantom(std::make_shared<hkSphereShape>(0.05f), X_CollisionLayers::Nothing);
        return;
    }
    for (const int bone : bones) {
        X_CharacterBoneEntry& entry = entries[bone];
        // The hull is kept in the entry, so another body built from the same entries reuses it.
        if (!entry.shape)
            entry.shape = X_HavokHelpers::createConvexShape(entry.geometry, "<unknown shooting target>");
        m_bones.push_back(std::make_shared<hkTransformShape>(entry.shape, hkTransform()));
    }
    setPhantom(std::make_shared<hkListShape>(
                   hkArray<std::shared_ptr<const hkShape>>(m_bones.begin(), m_bones.end())),
               X_CollisionLayers::CharacterBones);
}

X_RigidBodyCharacterBones::~X_RigidBodyCharacterBones() { removeFromWorld(); }

void X_RigidBodyCharacterBones::extractCollisionDetails(int& surfaceMaterial,
                                                        const X_HavokGeometry*& geometry,
                                                        const X_LineSegment& segment,
                                                        const hkShape::hkRayResults& hit,
                                                        const hkCollidable*) const {
    extractHullDetails(surfaceMaterial, geometry, segment, hit);
}

void X_RigidBodyCharacterBones::setLocalBoneTransformation(int index, const M_Matrix4x3& transform) {
    hkTransform place;
    X_Convert::toHTransform(place, transform);
    // The index counts within the chosen bones, not the entries: with bones {4, 7}, index 1 moves
    // entry 7.
    m_bones[index]->setTransform(place);
}
