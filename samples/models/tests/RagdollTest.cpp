// The game database knows how the figure falls.

#include "bedrock/File.h"
#include "models/qm2/VertexAnimation.h"
#include "outside/commonstore/SharedDB.h"
#include "runtime/bodysim/RagdollGeometry.h"
#include "runtime/bodysim/RagdollInstance.h"
#include "runtime/bodysim/tests/Fixtures.h"
#include "testkit/Source.h"

#include <gtest/gtest.h>

// The animation poses the figure once; after that the ragdoll and the physics steps move it, over
// a floor that has to catch it.
TEST(FigureRagdoll, FallsFromAStepAndStaysInOnePiece) {
    R_File::setArchiveHandling(0);
    const R_FileDirectoryChange current(testkit::source("samples/models"));
    QM2::QM_VertexAnimation figure("figure.qm", "bones", "skin");
    const X_SharedDB database(testkit::source("samples/shareddb"), true);
    const X_SharedDBRagdoll& description = *database.getRagdollContainer()->find("Figure");
    bodysimtest::World world;
    world.addFloor();
    const X_RagdollGeometry geometry(nullptr, &description);
    X_RagdollInstance ragdoll(&geometry, &description);
    std::vector<P_VirtualObject*> bones;
    std::vector<M_Vector3> places; // on what they hang on
    for (int i = 0; i < description.getParticipatingBoneCount(); ++i) {
        const std::string& name = description.getParticipatingBone(i).name;
        bones.push_back(figure.getSkeleton()->getMeshByName(name.c_str()));
        ASSERT_NE(bones.back(), nullptr) << name;
        // Kept before the animation poses anything, so that the end is compared with the figure as
        // it was loaded.
        places.push_back(bones.back()->getObjectMatrix().translation);
        ragdoll.setQMBone(i, bones.back());
    }
    // The checks at the end go through these bones alone, so a mesh without a ragdoll bone would
    // slip past them.
    EXPECT_EQ(bones.size(), figure.getSkeleton()->getTotalMeshes());

    figure.animateObjectFrame(1, 10, nullptr);
    M_Matrix4x3 carried;
    // 300 steps of a sixtieth make five seconds of simulated time.
    for (int i = 0; i < 300; ++i) {
        ragdoll.updateActive({}, {}, {0, 0, -1}, 1 / 60.0f, carried);
        X_PhysicalSimulation::stepSimulation(1 / 60.0f);
    }
    for (std::size_t i = 0; i < bones.size(); ++i) {
        const float height = bones[i]->getObjectToWorldMatrix().translation.y;
        EXPECT_TRUE(height > 0 && height < 0.4f) << bones[i]->getName() << " at " << height;
        // The first bone has just its height checked, since the fall carries it along. The others
        // may turn on what they hang on, but a changed offset would mean that a joint has come
        // apart.
        if (i) {
            EXPECT_LT((bones[i]->getObjectMatrix().translation - places[i]).length(), 0.03f)
                << bones[i]->getName();
        }
    }
}
