#pragma once

#include "platform/physics/Shape.h"

#include <memory>
#include <string>
#include <vector>

class P_VirtualObject;
class X_HavokGeometry;
class X_RigidBodyCharacterBones;
class X_RuntimeCharacterBase;

// A bone of a character's model.
struct X_CharacterBoneEntry {
    X_HavokGeometry* geometry = nullptr; // belongs to the X_CharacterBones
    std::shared_ptr<hkShape> shape;      // made when a body first needs it
    std::string name;                    // of the model's object; the geometry's user data
};

// The bones of a model as collision geometry, by which bullets find the characters that use it. They find
// legs by nothing else: the capsule of an X_PhysicalCharacter begins half a metre up. The hull of a bone is a
// closed, convex mesh, which the model's scene has on the joint, and which the game does not draw.
//
//     X_CharacterBones bones; // one for all that look alike
//     bones.createBones(hulls);
//     X_RigidBodyCharacterBones* const target = bones.allocateRigidBodyBones({0, 1, 2}, &enemy);
//     target->addToWorld(place);
//
// In each frame, when the animation has moved the model:
//
//     for (int i = 0; i < 3; ++i)
//         target->setLocalBoneTransformation(
//             i, hulls[i]->getObjectToWorldMatrix() * M_Matrix4x3(place).invert());
//     target->setDisplayToWorldTransform(place);
//
// Lines of X_LineSegmentTest hit it with the mask X_CollisionLayers::CharacterBones.
class X_CharacterBones {
public:
    X_CharacterBones() = default;
    ~X_CharacterBones(); // after all its bodies
    X_CharacterBones(const X_CharacterBones&) = delete;
    X_CharacterBones& operator=(const X_CharacterBones&) = delete;

    // Replaces the bones. Returns a warning for each mesh that is no good hull; one that has more vertices or
    // triangles than a geometry holds is refused, and named by the exception.
    std::vector<std::string> createBones(const std::vector<P_VirtualObject*>& boneObjects);

    // A body of some of the bones, by their places in the list above; without any it is a small sphere.
    X_RigidBodyCharacterBones* allocateRigidBodyBones(const std::vector<int>& bones,
                                                      X_RuntimeCharacterBase* runtimeCharacter);
    void freeRigidBodyBones(X_RigidBodyCharacterBones* body);

private:
    void freeBoneGeometry();

    std::vector<X_CharacterBoneEntry> m_bones;
    int m_rigidBodyCount = 0;
};
