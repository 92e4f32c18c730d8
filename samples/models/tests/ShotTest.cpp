/*
 * Checks that line tests against the hulls made from a figure's meshes agree with where its
 * animation puts those meshes. The hulls are made once and join the world as one target, which
 * gets the matrices of the meshes for each frame before anything is shot at it. A hit tells its
 * limb by the name that the struck geometry carries as user data.
 */
#include "bedrock/File.h"
#include "models/qm2/VertexAnimation.h"
#include "outside/enginecore/scene/VirtualObject.h"
#include "runtime/bodysim/CharacterBones.h"
#include "runtime/bodysim/CollisionLayers.h"
#include "runtime/bodysim/LineSegment.h"
#include "runtime/bodysim/LineSegmentTest.h"
#include "runtime/bodysim/RigidBodyCharacterBones.h"
#include "runtime/bodysim/tests/Fixtures.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

#include <numeric>

// Wherever a walk has brought a limb, a shot at its middle hits it, and one beside it nothing.
TEST(FigureShots, HitEachLimbWhereItIs) {
    R_File::setArchiveHandling(0);
    const R_FileDirectoryChange current(testkit::source("samples/models"));
    QM2::QM_VertexAnimation figure("figure.qm", "bones", "skin");
    const bodysimtest::World world;
    std::vector<P_VirtualObject*> bones;
    for (unsigned i = 0; i < figure.getSkeleton()->getTotalMeshes(); ++i)
        bones.push_back(figure.getSkeleton()->getMesh(i));
    // Hull numbers are places in bones, so one number finds both a mesh and its hull.
    std::vector<int> all(bones.size());
    std::iota(all.begin(), all.end(), 0);
    X_CharacterBones hulls;
    EXPECT_THAT(hulls.createBones(bones), testing::IsEmpty());
    X_RigidBodyCharacterBones* const target = hulls.allocateRigidBodyBones(all, nullptr);
    target->addToWorld({});

    for (const float frame : {0.0f, 8.0f, 16.0f, 24.0f}) {
        figure.animateObjectFrame(1, frame, nullptr);
        for (const int bone : all)
            target->setLocalBoneTransformation(bone, bones[bone]->getObjectToWorldMatrix());
        target->setDisplayToWorldTransform({});
        for (P_VirtualObject* const bone : bones) {
            // The box is in the mesh's own space, so its middle has to go through the mesh's
            // matrix to reach the world.
            const M_Vector3 middle = (bone->getBoundingBoxMin() + bone->getBoundingBoxMax()) * 0.5f *
                                     bone->getObjectToWorldMatrix();
            const auto shoot = [](const M_Vector3& from, const M_Vector3& to) {
                X_LineSegmentTestResult hit;
                X_LineSegmentTest::getInstance()->findClosestPointOfCollision(
                    &hit, X_LineSegment(from, to), X_CollisionLayers::CharacterBones, 0, nullptr, nullptr);
                return hit.hasCollided() ? static_cast<const char*>(hit.getCollidingGeometry()->getUserData())
                                         : "";
            };
            // The shot ends inside the limb and starts just 0.2 away, which leaves little room for
            // another limb to be struck first.
            EXPECT_STREQ(shoot(middle - M_Vector3(0, 0, 0.2f), middle), bone->getName()) << frame;
            EXPECT_STREQ(shoot(middle + M_Vector3(1, 0, -3), middle + M_Vector3(1, 0, 3)), "") << frame;
        }
    }
    hulls.freeRigidBodyBones(target);
}
