// Keyframes and the movements between them, in a mesh that is made to move.

#include "scenedoc/animation/MeshAnimation.h"
#include "scenedoc/document/tests/LevelFixture.h"
#include "scenedoc/entities/LevelEntityMesh.h"

#include <cmath>
#include <numbers>

using testing::ElementsAre;
using Matrix = M_Matrix4x3d;
using Vector = M_Vector3d;

namespace {

// Builds a level with one door mesh and checks how a KV_Animation moves it, renames and restores
// its parts, and survives saving and loading. Each test starts with makeDoor, which makes the door
// dynamic and leaves two keyframes and one animation of length 2 in the shared holder. The tests
// then change the holder and compare matrices, names or addresses. The helpers record and read
// turn a KV_Animation into bytes and back, and read also expects that nothing is left over.
struct Animations : LevelFixture {
    Animations() {
        document.createKavroLevelEntities();
        door = add<KV_LevelEntityMesh>(document.accessLevel(), KV_TYPE_MESH, "Door");
    }
    KV_MeshAnimation* addAnimation(const char* name) {
        auto made = holder.accessAnimations()->allocate();
        // The address is taken before the move empties made. It stays usable afterwards only
        // because insert keeps the same object.
        KV_MeshAnimation* animation = made.get();
        holder.accessAnimations()->insert(name, std::move(made));
        return animation;
    }
    // Closed at the origin; open 4 up and turned by a quarter.
    void makeDoor() {
        holder.makeDynamic(door);
        M_Matrix3d turned;
        turned.makeRotation({0, 1, 0}, std::numbers::pi_v<float> / 2);
        // makeDynamic has already recorded the door at the origin as "Keyframe_0". The new pose
        // has to be set before addKeyframe, which records where the mesh stands at that moment.
        door->setPosition({0, 4, 0});
        door->setRotation(turned);
        holder.addKeyframe(door, "open");
        KV_MeshAnimation* opening = addAnimation("Opening");
        opening->setLength(2);
        opening->setStartFrame("Keyframe_0");
        opening->setEndFrame("open");
        // The curves depend on the two keyframes, so they are rebuilt only after both names are
        // set.
        opening->updateAllGraphs();
    }
    static std::string record(const KV_Animation& animation) {
        return testkit::written([&](R_MemoryFile& file) { animation.saveAnimations(file); });
    }
    static void read(KV_Animation& into, const std::string& record) {
        testkit::Reading file(record);
        into.loadAnimations(file);
        EXPECT_EQ(file.getRemaining(), 0u);
    }

    KV_Document document;
    KV_LevelEntityMesh* door;
    KV_Animation holder;
};

TEST_F(Animations, MoveFromKeyframeToKeyframe) {
    makeDoor();
    // The animation was inserted as "Opening", so this also shows that finding one ignores case.
    const KV_MeshAnimation& opening = *holder.getAnimations()->find("OPENING");
    // Times outside the animation are held at its ends: -1 gives the start.
    EXPECT_EQ(opening.getMatrixAt(-1), opening.getStartMatrix());
    EXPECT_EQ(opening.getMatrixAt(2), opening.getEndMatrix());
    // Halfway through a length of 2 the door has risen 4 / 2 = 2 and turned by 45 degrees, whose
    // cosine is the square root of 0.5, about 0.707. The tolerances leave room for the curve being
    // sampled.
    const M_Matrix4x3Template<float> half = opening.getMatrixAt(1);
    EXPECT_NEAR(half.translation.y, 2, 0.02);
    EXPECT_NEAR(half.rotation[0].x, std::sqrt(0.5), 0.01);
    // The game reads distances from the curve.
    EXPECT_EQ(opening.getPositionGraph()->evaluate(0, 1), 4);

    // The shift takes the keyframes to (1, 0, 0) and (1, 4, 0), then the function puts "open" at
    // (1, 8, 0) and returns the other unchanged. Halfway is therefore (1, 4, 0). The animation is
    // not updated by hand here, so both calls have to pass the new matrices on to it.
    holder.transformKeyframes({M_Matrix3d(), {1, 0, 0}});
    holder.moveKeyframes([](const std::string& name, const M_Matrix4x3d& old) {
        return name == "open" ? M_Matrix4x3d({}, {1, 8, 0}) : old;
    });
    EXPECT_NEAR(opening.getMatrixAt(1).translation.x, 1, 0.001);
    EXPECT_NEAR(opening.getMatrixAt(1).translation.y, 4, 0.04);

    // A keyframe that is not there changes nothing but the name.
    KV_MeshAnimation* changed = holder.accessAnimations()->find("opening");
    changed->setEndFrame("nowhere");
    EXPECT_EQ(changed->getEndMatrix().translation.y, 8);
    // Use is judged by the name alone, whether or not such a keyframe exists. Case counts here:
    // the animation still starts at "Keyframe_0", yet "keyframe_0" is not in use.
    EXPECT_TRUE(holder.getAnimations()->keyframeInUse("nowhere"));
    EXPECT_FALSE(holder.getAnimations()->keyframeInUse("keyframe_0"));
    changed->reset();
    EXPECT_EQ(changed->getLength(), 0);
    // Even after a reset the curve keeps two nodes, so it is not left empty.
    EXPECT_EQ(changed->getRotationGraph()->nodes.count(), 2);
}

TEST_F(Animations, MeshStandsWhereItsKeyframeSays) {
    makeDoor();
    // Adding "open" in makeDoor did not make it the current keyframe.
    EXPECT_EQ(holder.getCurrentKeyframe(), "Keyframe_0");
    EXPECT_EQ(holder.getKeyframes()->getNextUniqueName("Keyframe_"), "Keyframe_1");
    EXPECT_TRUE(holder.addKeyframe(door, "open")); // the old one stays
    holder.gotoKeyframe(door, "Keyframe_0");
    EXPECT_EQ(door->getWorldPosition(), Vector());
    // An unknown name is ignored: the current keyframe stays as it was.
    holder.gotoKeyframe(door, "nowhere");
    EXPECT_EQ(holder.getCurrentKeyframe(), "Keyframe_0");
    holder.gotoKeyframe(door, "open");
    EXPECT_EQ(door->getWorldPosition(), Vector(0, 4, 0));

    // The copy is taken while the keyframes still exist. It has to own its keyframes and
    // animations, because makeStatic takes away those of the holder.
    const KV_Animation copy(holder);
    holder.makeStatic(door);
    EXPECT_FALSE(holder.addKeyframe(door, "open"));
    // The door stood at (0, 4, 0) just before; becoming static brings it back to the origin.
    EXPECT_EQ(door->getWorldPosition(), Vector());
    EXPECT_EQ(holder.getKeyframes(), nullptr);
    EXPECT_EQ(holder.getAnimations(), nullptr);
    EXPECT_EQ(holder.getDefaultKeyframe(), "");
    const_cast<KV_Animation&>(copy).accessAnimations()->updateKeyframes(); // from keyframes of its own
    EXPECT_EQ(copy.getAnimations()->find("Opening")->getEndMatrix().translation.y, 4);
}

// Undoing a change of a mesh assigns its snapshot. Older undo steps hold keyframes and animations by address.
TEST_F(Animations, StayTheSameObjectsWhenASnapshotIsPutBack) {
    makeDoor();
    const KV_Animation snapshot(holder);
    KV_Keyframe* open = holder.accessKeyframes()->find("open");
    KV_MeshAnimation* opening = holder.accessAnimations()->find("Opening");
    // Three kinds of change have to be undone: a moved keyframe, a changed length and an added
    // keyframe.
    open->setMatrix({{}, {0, 9, 0}});
    opening->setLength(9);
    holder.addKeyframe(door, "later");
    holder = snapshot;
    // Equal contents would not be enough. The assignment has to write into the existing objects,
    // since replacing them would leave the held addresses dangling.
    EXPECT_EQ(holder.getKeyframes()->find("open"), open);
    EXPECT_EQ(holder.getAnimations()->find("Opening"), opening);
    EXPECT_EQ(open->getMatrix().translation.y, 4);
    EXPECT_EQ(opening->getLength(), snapshot.getAnimations()->find("Opening")->getLength());
    // "later" is gone, as the snapshot does not have it.
    EXPECT_EQ(holder.getKeyframes()->getCount(), 2);
}

TEST_F(Animations, RenamingNeverLosesOne) {
    makeDoor();
    KV_Keyframes& keyframes = *holder.accessKeyframes();
    const KV_Keyframe* open = keyframes.find("open");
    // The new name comes first, then the old one. A name that is taken and an old name that does
    // not exist are both refused, and nothing changes.
    EXPECT_FALSE(keyframes.reindex("Keyframe_0", "open"));
    EXPECT_FALSE(keyframes.reindex("new", "nowhere"));
    EXPECT_TRUE(keyframes.reindex("Open", "open"));
    EXPECT_EQ(keyframes.find("Open"), open);
    EXPECT_THAT(keyframes.getNames(), ElementsAre("Keyframe_0", "Open"));
    KV_MeshAnimations& animations = *holder.accessAnimations();
    const KV_MeshAnimation* opening = animations.find("Opening");
    // Animation names ignore case, so "OPENING" finds the animation that is being renamed. That
    // must not count as a name already taken.
    EXPECT_TRUE(animations.reindex("OPENING", "Opening"));
    EXPECT_EQ(animations.find("opening"), opening);
    // Compares the characters themselves, because a comparison that ignores case would pass
    // without any renaming.
    EXPECT_STREQ(animations.getNames()[0].c_str(), "OPENING");
}

TEST_F(Animations, LoseNothingInTheirRecord) {
    makeDoor();
    addAnimation("Closing")->getRotationGraph()->addNode(0.5f, 0.9f, 0, 0);
    holder.setLightingKeyframe("open");
    const std::string saved = record(holder);
    KV_Animation loaded;
    read(loaded, saved);
    EXPECT_EQ(loaded.getLightingKeyframe(), "open");
    EXPECT_NEAR(loaded.getAnimations()->find("opening")->getMatrixAt(1).translation.y, 2, 0.02);
    EXPECT_EQ(loaded.getAnimations()->find("closing")->getRotationGraph()->evaluate(0, 0.5f), 0.9f);
    const std::string again = record(loaded);
    // Reads into an object that is already filled. If loading added to the old contents instead of
    // replacing them, the next record would differ.
    read(loaded, again);
    EXPECT_EQ(record(loaded), again);

    // Cuts the record at every third length from 0 and always short of its full size. Each cut has
    // to end in an exception, never in a half-read animation that passes as complete.
    for (std::size_t length = 0; length < saved.size(); length += 3) {
        KV_Animation cut;
        EXPECT_THROW(read(cut, saved.substr(0, length)), R_Exception*) << length;
    }
    // A lighting keyframe that does not exist is saved as it is, and loading falls back to
    // "Keyframe_0".
    holder.setLightingKeyframe("nowhere");
    read(loaded, record(holder));
    EXPECT_EQ(loaded.getLightingKeyframe(), "Keyframe_0");

    read(loaded, record(KV_Animation())); // of a mesh that is dynamic and has no keyframes
    EXPECT_EQ(loaded.getKeyframes()->getCount(), 0);
}

TEST_F(Animations, AreReadFromFilesWithoutChunks) {
    makeDoor();
    const KV_MeshAnimation& opening = *holder.getAnimations()->find("Opening");
    // Writes the older layout by hand: keyframes and animations go into an inner block, whose size
    // has to stand before it in the outer file. The order of the fields is the format, so none may
    // be moved.
    R_MemoryFile inner(1024u);
    holder.getKeyframes()->save(inner);
    const T_Graph curve = opening.getPositionGraph()->sample();
    inner << 1 << R_StringI("Opening") << 0.5f << opening.getStartMatrix() << opening.getEndMatrix() << curve
          << curve << curve << opening.getStartMatrix() << opening.getEndMatrix() << curve << curve << 2.0
          << std::string("Keyframe_0") << std::string("open");
    opening.getPositionGraph()->saveToMemoryFile(inner);
    opening.getRotationGraph()->saveToMemoryFile(inner);
    R_MemoryFile file(1024u);
    file << inner.getSize();
    file.write(inner.getAddress(), inner.getSize());
    // The current keyframe comes first, then the one for lighting. They differ here so that
    // swapping them would be noticed.
    file << std::string("open") << std::string("Keyframe_0");

    KV_Animation loaded;
    read(loaded, testkit::bytesOf(file));
    EXPECT_EQ(loaded.getCurrentKeyframe(), "open");
    EXPECT_EQ(loaded.getLightingKeyframe(), "Keyframe_0");
    EXPECT_EQ(loaded.getAnimations()->find("opening")->getMatrixAt(1), opening.getMatrixAt(1));
}

} // namespace
