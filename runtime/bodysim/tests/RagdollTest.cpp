/*
 * Drops, carries, pushes, saves and loads a ragdoll made from the "Human" description, and
 * measures where its bodies end up. attach() ties an instance to the bones of a Model. A step of a
 * fall is updateActive(), which also fills carried, followed by World::run(); updateInactive()
 * ends the fall and takes the bodies out of the world. The expected places follow from the numbers
 * in Model and from the boxes that a test adds.
 */
#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "outside/commonstore/SharedDB.h"
#include "outside/enginecore/scene/VirtualObject.h"
#include "runtime/bodysim/Convert.h"
#include "runtime/bodysim/RagdollGeometry.h"
#include "runtime/bodysim/RagdollInstance.h"
#include "runtime/bodysim/RigidBodyRagdollBone.h"
#include "runtime/bodysim/tests/Fixtures.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

using namespace bodysimtest;

namespace {

// A model that stands upright, with a hand that takes no part.
struct Model {
    // Places are relative to the parent, so heights add up along the chain: bone 0 is 0.95 high,
    // bone 1 is 0.95 + 0.15 = 1.10 and bone 3 is 1.10 + 0.25 = 1.35.
    Model() {
        const M_Vector3 places[] = {{0, 0.95f, 0},      {0, 0.15f, 0},     {0, 0.35f, 0},
                                    {-0.18f, 0.25f, 0}, {0.18f, 0.25f, 0}, {-0.1f, -0.05f, 0},
                                    {0, -0.42f, 0},     {0.1f, -0.05f, 0}, {0, -0.42f, 0}};
        const int parents[] = {-1, 0, 1, 1, 1, 0, 5, 0, 7};
        for (int i = 0; i < 9; ++i) {
            bones[i].setPosition(places[i]);
            bones[i].addTo(parents[i] < 0 ? &root : &bones[parents[i]]);
        }
        // The hand is a child of the root and not of the arm, so its place is written out in full:
        // 0.55 to the side of bone 3 and just as high. The tree does not move it with the arm;
        // that is left to the remap in attach().
        hand.setPosition({-0.18f - 0.55f, 0.95f + 0.15f + 0.25f, 0});
        hand.addTo(&root);
    }
    P_VirtualObject root, bones[9], hand;
};

// The members depend on their order: human refers into database, and geometry is made from human.
// world comes first and so is destroyed last, after the geometry and after the ragdolls that the
// tests hold as locals.
class Ragdoll : public testing::Test {
protected:
    // Runs before the first fixture is built, so the setting already holds when the database opens
    // its files.
    static void SetUpTestSuite() { R_File::setArchiveHandling(0); }

    // Slots 0 to 8 take the bones that have bodies. Slot 9 takes the hand and is mapped to bone 3.
    // The ragdoll gets pointers, so the model has to live for as long as updates follow.
    void attach(X_RagdollInstance& ragdoll, Model& model) {
        for (int i = 0; i < 9; ++i) ragdoll.setQMBone(i, &model.bones[i]);
        ragdoll.setQMBone(9, &model.hand);
        ragdoll.addBoneRemap(9, 3);
    }
    // How far apart the ends are that a joint holds together.
    float getGap(const X_RagdollInstance& ragdoll, const Model& standing, int joint) const {
        const X_SharedDBRagdoll::Joint& description = human.getJoint(joint);
        M_Matrix4x3 parent, child;
        ragdoll.getRigidBody(description.parent)->getDisplayToWorldTransform(parent);
        ragdoll.getRigidBody(description.child)->getDisplayToWorldTransform(child);
        // The parent's end of the joint is the child's offset in the parent's space. It must come
        // from a model that no ragdoll moves. description.start is the same point in the child's
        // space, so once both are in the world a perfect joint gives 0.
        const M_Vector3 hangsOn = standing.bones[description.child].getObjectMatrix().translation;
        return (description.start * child - hangsOn * parent).length();
    }

    World world;
    X_SharedDB database{testkit::source("samples/shareddb"), true};
    const X_SharedDBRagdoll& human = *database.getRagdollContainer()->find("Human");
    X_RagdollGeometry geometry{nullptr, &human};
    M_Matrix4x3 carried;
};

TEST_F(Ragdoll, FallsAndStaysJoined) {
    world.addFloor();
    Model model;
    const Model standing;
    X_RagdollInstance ragdoll(&geometry, &human);
    attach(ragdoll, model);
    EXPECT_FALSE(ragdoll.isActive());
    ragdoll.applyImpact({0, 1.3f, 0.2f}, {0, 0, -1}, 60); // what hits it before it falls
    for (int i = 0; i < 300; ++i) {
        ragdoll.updateActive({}, {}, {0, 0, 1}, 1 / 60.0f, carried);
        World::run(1 / 60.0f);
        // Step 5 ends 6 / 60 = 0.1 seconds into the fall and step 15 ends 16 / 60 = 0.27 seconds
        // into it, so the blending has to stop between the two.
        if (i == 5 || i == 15) {
            EXPECT_EQ(ragdoll.isBlending(), i == 5);
        }
        for (int joint = 0; joint < human.getJointCount(); ++joint)
            ASSERT_LT(getGap(ragdoll, standing, joint), 0.05f) << i << " " << joint;
    }
    EXPECT_TRUE(ragdoll.isActive());
    for (int i = 0; i < ragdoll.getRigidBodyCount(); ++i) {
        const auto* body = ragdoll.getRigidBodyRagdollBone(i);
        // Bone 0 began at 0.95 and bone 3 at 1.35, so 0.6 shows that they came down. The lower
        // limit shows that no body sank into the floor, whose top is at 0.
        EXPECT_LT(body->getDisplayToWorldTranslation().y, 0.6f);
        EXPECT_GT(X_Convert::toMVector3(body->getCenterOfMassInWorldSpace()).y, 0.03f);
        EXPECT_LT((model.bones[i].getPosition() - body->getDisplayToWorldTranslation()).length(), 0.05f);
    }
    EXPECT_LT((carried.translation - model.bones[0].getPosition()).length(), 0.05f);
    // The hand has followed the arm.
    EXPECT_NEAR((model.hand.getPosition() - model.bones[3].getPosition()).length(), 0.55f, 0.02f);
    int material;
    M_Matrix4x3 frame;
    // The first call reports the hit and uses it up, so the second must find nothing.
    EXPECT_TRUE(ragdoll.evaluateCollisionEvents(material, frame, 0));
    EXPECT_FALSE(ragdoll.evaluateCollisionEvents(material, frame, 0));

    ragdoll.updateInactive();
    EXPECT_FALSE(ragdoll.addedToWorld());
}

// Before it falls, and where its bodies have never been.
TEST_F(Ragdoll, FeelsWhatItFallsOf) {
    Model model;
    model.root.setPosition({20, 0, 30});
    X_RagdollInstance ragdoll(&geometry, &human);
    attach(ragdoll, model);
    const auto shoot = [&](int bone) {
        const X_SharedDBRagdoll::Bone& shape = human.getParticipatingBone(bone);
        const M_Vector3 middle = (shape.capsuleStart + shape.capsuleEnd) * 0.5f;
        ragdoll.applyImpact(middle * model.bones[bone].getObjectToWorldMatrix(), {0, 0, 1}, 60);
    };
    // The world takes no step here, so a speed above 0.1 can only be what updateActive() passed on
    // to the body. updateInactive() then makes the ragdoll ready for the next round.
    const auto fall = [&] {
        ragdoll.updateActive({}, {}, {}, 1 / 60.0f, carried);
        std::vector<int> moving;
        for (int i = 0; i < ragdoll.getRigidBodyCount(); ++i)
            if (ragdoll.getRigidBodyRagdollBone(i)->getLinearVelocity().length3() > 0.1f) moving.push_back(i);
        ragdoll.updateInactive();
        return moving;
    };
    for (int bone = 0; bone < ragdoll.getRigidBodyCount(); ++bone) {
        // This shot goes to another bone, 1 if bone is 0 and otherwise 0. It must leave no trace:
        // only the bone of the second shot may move.
        shoot(bone ? 0 : 1);
        ragdoll.updateInactive(); // it lived on
        shoot(bone);
        ragdoll.updateInactive(); // the game decides a frame later
        EXPECT_THAT(fall(), testing::ElementsAre(bone));
    }
    ragdoll.pressureWave(2000, {19, 0.5f, 30});
    EXPECT_EQ(fall().size(), 9u);
    // fall() has used up the wave, so the speed must be exactly 0. A division by the step of 0
    // would show as well, since NaN does not equal 0.
    ragdoll.updateActive({}, {}, {}, 0, carried); // of nothing, while time stands still
    EXPECT_EQ(ragdoll.getRigidBodyRagdollBone(0)->getLinearVelocity().length3(), 0);
}

// Its feet begin in a cart that moves, and so it falls through that. Later the cart stands, and carries it.
TEST_F(Ragdoll, FallsAgainAsIfItHadNeverFallen) {
    // The cart is 4 high with its centre at -1.8, so its top is at 0.2. In the second round the
    // centre is at -2 and the top at 0. There is no floor, so what the cart does not hold keeps
    // falling.
    X_RigidBodyDynamicObject& cart = world.addCrate(at(0, -1.8f, 0), 4);
    cart.setState(true, true);
    cart.setLinearVelocity({0.1f, 0, 0});
    X_RagdollInstance ragdoll(&geometry, &human);
    for (const bool again : {false, true}) {
        Model model;
        // The instance stays the same, but the model is new and upright in each round. Its bones
        // must be attached before the first update, as those of the last round are gone.
        attach(ragdoll, model);
        for (int i = 0; i < 120; ++i) {
            ragdoll.updateActive({}, {}, {}, 1 / 60.0f, carried);
            World::run(1 / 60.0f);
        }
        EXPECT_LT(carried.translation.y, 0.6f);
        // The first round has to end below the cart's top and the second above it.
        EXPECT_EQ(carried.translation.y > 0, again);
        ragdoll.updateInactive();
        for (int i = 0; i < ragdoll.getRigidBodyCount(); ++i)
            ragdoll.getRigidBodyRagdollBone(i)->forceDeactivate(); // as it is after it has come to rest
        cart.haltMovement();
        cart.setDisplayToWorldTransform(at(0, -2, 0));
    }
}

TEST_F(Ragdoll, ComesToRestAndSleepsOnAfterLoading) {
    world.addFloor();
    for (int direction = 0; direction < 6; ++direction) {
        Model model;
        X_RagdollInstance ragdoll(&geometry, &human);
        attach(ragdoll, model);
        // 1.0472 is a sixth of a full turn in radians, so the six falls go all the way round in
        // steps of 60 degrees.
        const float angle = static_cast<float>(direction) * 1.0472f;
        const auto isAwake = [&] {
            bool awake = false;
            for (int i = 0; i < ragdoll.getRigidBodyCount(); ++i)
                awake |= ragdoll.getRigidBodyRagdollBone(i)->isActive();
            return awake;
        };
        int steps = 0;
        // Ends once no body is awake, or after 20 * 85 = 1700 steps, which are twenty seconds.
        // steps reaches 1700 only in the second case, and then the check below fails.
        do {
            ragdoll.updateActive({}, {}, {std::sin(angle), 0, std::cos(angle)}, 1 / 85.0f, carried);
            World::run(1 / 85.0f);
        } while (isAwake() && ++steps < 20 * 85);
        EXPECT_LT(steps, 20 * 85) << direction;

        R_MemoryFile file(1000);
        ragdoll.save(file);
        file.toRead();
        ragdoll.load(file, {});
        World::run(1 / 85.0f);
        EXPECT_FALSE(isAwake());
    }
}

// In each step the lift reaches so far into the limbs that anything else that moves would let them through.
TEST_F(Ragdoll, StaysOnAnElevatorThatRises) {
    constexpr float size = 8, speed = 3, dt = 1 / 30.0f;
    float height = -1;
    X_RigidBodyDynamicObject& lift = world.addCrate(at(0, height - size / 2, 0), size);
    lift.setState(true, true);
    lift.setIsElevator(true);
    Model model;
    X_RagdollInstance ragdoll(&geometry, &human);
    attach(ragdoll, model);
    for (int i = 0; i < 120; ++i) {
        // The top rises by 3 / 30 = 0.1 in each step, from -1 to 11 after 120 steps. The lift is
        // told the pose to reach and the time for it before the world runs that step.
        height += speed * dt;
        lift.setVelocities(at(0, height - size / 2, 0), dt);
        ragdoll.updateActive({}, {}, {0, 0, 1}, dt, carried);
        World::run(dt);
    }
    // Nothing lies under the lift, so a body that got through it would be found below its top.
    for (int i = 0; i < ragdoll.getRigidBodyCount(); ++i)
        EXPECT_GT(ragdoll.getRigidBodyRagdollBone(i)->getCenterOfMassInWorldSpace().y, height) << i;
}

TEST_F(Ragdoll, PullsBackWhatBeginsBehindAWall) {
    world.addFloor();
    // The wall's face is at x = -0.4. The arm begins at -0.18 and the hand is at -0.73, so the arm
    // crosses that face from the start.
    world.addBox({-3, 0, -3}, {-0.4f, 3, 3}); // in which its left arm is
    Model model;
    X_RagdollInstance ragdoll(&geometry, &human);
    attach(ragdoll, model);
    for (int i = 0; i < 200; ++i) {
        ragdoll.updateActive({}, {}, {}, 1 / 60.0f, carried);
        World::run(1 / 60.0f);
    }
    for (int i = 0; i < ragdoll.getRigidBodyCount(); ++i) {
        const hkVector4 centre = ragdoll.getRigidBodyRagdollBone(i)->getCenterOfMassInWorldSpace();
        EXPECT_GT(centre.x, -0.4f) << i;
        // Catches a body that was flung away instead of being drawn back.
        EXPECT_LT(centre.length3(), 3) << i;
    }
}

TEST_F(Ragdoll, ComesBackFromSavedGames) {
    world.addFloor();
    Model model, other;
    X_RagdollInstance ragdoll(&geometry, &human), loaded(&geometry, &human);
    attach(ragdoll, model);
    attach(loaded, other);
    const auto run = [&](X_RagdollInstance& which, int steps) {
        for (int i = 0; i < steps; ++i) {
            which.updateActive({}, {}, {0, 0, 1}, 1 / 60.0f, carried);
            World::run(1 / 60.0f);
        }
    };
    run(ragdoll, 30);
    R_MemoryFile file(1000);
    ragdoll.save(file);
    // A bone that the description does not know.
    file.createChunk(0, 3);
    // A second record after the one that save() wrote: false, then one bone by the name of Tail
    // with a body and the values that belong to it.
    file << false << 1 << std::string("Tail");
    ragdoll.getRigidBody(0)->save(file);
    file << M_Matrix4x3() << M_Vector3() << 0.0f << 0.0f << 0.0f;
    file.closeChunk();
    file.toRead();
    loaded.load(file, {});
    EXPECT_TRUE(loaded.addedToWorld());
    EXPECT_TRUE(loaded.isActive());
    EXPECT_EQ(loaded.getBlendingRatio(), 1);
    for (int i = 0; i < ragdoll.getRigidBodyCount(); ++i)
        EXPECT_LT((loaded.getRigidBody(i)->getDisplayToWorldTranslation() -
                   ragdoll.getRigidBody(i)->getDisplayToWorldTranslation())
                      .length(),
                  1e-5f);
    run(loaded, 60);
    const Model standing;
    for (int joint = 0; joint < human.getJointCount(); ++joint)
        EXPECT_LT(getGap(loaded, standing, joint), 0.05f);
    // The file has not been rewound, so this reads the record written by hand. Tail matches no
    // bone, so body 0 stands where the given transform puts it, 7 high. Nothing may remain in the
    // file, so the data of the unknown bone has to be read past.
    loaded.load(file, at(0, 7, 0));
    EXPECT_FALSE(loaded.addedToWorld());
    EXPECT_EQ(loaded.getRigidBody(0)->getDisplayToWorldTranslation().y, 7);
    EXPECT_EQ(file.getRemaining(), 0u);
}

} // namespace
