#pragma once

#include "runtime/bodysim/CharacterBones.h"
#include "runtime/bodysim/RigidBodyPhantom.h"

class hkTransformShape;

// What bullets hit of a character: its bones, each where the animation has put it.
class X_RigidBodyCharacterBones final : public X_RigidBodyPhantom {
public:
    X_RigidBodyCharacterBones(std::vector<X_CharacterBoneEntry>& entries, const std::vector<int>& bones,
                              X_RuntimeCharacterBase* runtimeCharacter);
    ~X_RigidBodyCharacterBones() override;

    X_RigidBodyType::Type getType() const override { return X_RigidBodyType::CharacterBones; }
    bool isGeometric() const override { return !m_bones.empty(); }
    void extractCollisionDetails(int& surfaceMaterial, const X_HavokGeometry*& geometry,
                                 const X_LineSegment& segment, const hkShape::hkRayResults& hit,
                                 const hkCollidable* collidable) const override;

    // Of one of its bones, within the body. The body must be placed anew after the last one.
    void setLocalBoneTransformation(int index, const M_Matrix4x3& transform);
    X_RuntimeCharacterBase* getRuntimeCharacterBase() const { return m_runtimeCharacter; }

private:
    std::vector<std::shared_ptr<hkTransformShape>> m_bones;
    X_RuntimeCharacterBase* m_runtimeCharacter;
};
