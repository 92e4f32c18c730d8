/*
 * Copies entities into a memory file, reads them back and checks that what they need comes along:
 * materials, lightmaps, exits, messages and group counts. The fixture builds two joined rooms.
 * copy() also checks that the level stays as it was, and paste() reads materials, lightmaps and
 * entities from one file in that order before it commits them as a step that can be undone. The
 * tests compare the level with what it was before, mostly as whole states.
 */
#include "kavro/edits/EntityTransfer.h"

#include "kavro/edits/EntityCopy.h"
#include "kavro/edits/tests/Level.h"
#include "kavro/rendering/Grid.h"
#include "scenedoc/document/LoadScope.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"

#include <random>

namespace {

class EntityTransferTest : public LevelTest {
protected:
    EntityTransferTest() {
        useSampleDatabase();
        KV_Material* const brick = document.accessMaterials()->addCategory("Stone")->add();
        brick->editName() = "Brick";
        left = addBox(document.accessLevel(), "Left", {0, 0, 0}, {4, 2, 2});
        right = addBox(document.accessLevel(), "Right", {4, 0, 0}, {8, 2, 2});
        join(left, right);
        left->m_polygons[0].setMaterial(brick);
        KV_Lightmap* const lightmap = document.getDocument()->accessLightmapPool()->allocateNew(7);
        lightmap->create(2, 2);
        lightmap->setPassThrough(true);
        // The wall refers to the lightmap by the number under which the pool allocated it above,
        // and so depends on something outside of the entity.
        left->m_polygons[1].m_lightmapMapping.setValidLightmapID(7);
        document.accessLightmaps()->referenceLightmap(7);
        // A turn of one radian, so that a rotation has to survive the copy, too.
        right->setRotation(M_Matrix3d().makeRotation({0, 1, 0}, 1));
        auto* const speaker = add<KV_LevelEntityFSM>(left, "Speaker", {1, 1, 1});
        // The point is in world space even though the room has been turned, since add() converts
        // it for the parent.
        tell(speaker, add<KV_LevelEntityWaypoint>(right, "Goal", {5, 1, 1}));
        add<KV_LevelEntityEnemy>(left, "Guard", {2, 0, 1})->setGroup("GUARDS");
    }
    std::string copy() {
        const LevelState before = level();
        R_MemoryFile file(8192u);
        EXPECT_TRUE(copyEntitiesToMemoryFile(file, *document.getDocument(), *document.accessSelection()));
        EXPECT_EQ(differences(level(), before), "");
        // The string takes the bytes with their length, so zeros among them are kept and it
        // outlives the file.
        return {reinterpret_cast<const char*>(file.getAddress()), file.getSize()};
    }
    bool paste(const std::string& data, KV_InsertOptions options = {.readCentre = true}) {
        R_MemoryFile file(data.data(), static_cast<unsigned>(data.size()), false);
        const KV_LoadScope scope(KV_LoadScope::PartOfLevel);
        KV_EntityTransfer transfer;
        // Each early return comes before commit(). The test with damaged streams expects the level
        // to be untouched then.
        if (!loadMaterialsFromMemoryFile(file, transfer, false)) return false;
        loadLightmapsFromMemoryFile(file, transfer);
        const std::optional<KV_Selection> read = loadEntitiesFromMemoryFile(file, transfer, options);
        if (!read) return false;
        // The tests find the pasted entities through the selection afterwards.
        selectOnly(*read);
        transfer.commit(nullptr);
        return true;
    }
    void openEmptyLevel() {
        // This empties the undo stack as well, so the steps that the tests undo later are those of
        // their pastes.
        clearLevel();
        document.accessMaterials()->clear();
        *document.getDocument()->accessLightmapPool() = {};
        // The count of one that is expected after a paste must come from that paste.
        groups().erase("GUARDS");
    }
    std::map<R_StringI, int>& groups() { return document.getDocument()->accessAICharacterGroups(); }
    KV_LevelEntity* find(const char* path) {
        return const_cast<KV_LevelEntity*>(document.accessLevel()->mapNameToObject(path));
    }

    KV_LevelEntityMesh *left, *right;
};

TEST_F(EntityTransferTest, CarriesAllThatEntitiesNeed) {
    LevelState there = level();
    document.accessSelection()->addSubTrees(true, right);
    document.accessSelection()->addSubTrees(true, left); // what is selected last comes first
    const std::string data = copy();
    openEmptyLevel();
    const LevelState empty = level();
    ASSERT_TRUE(paste(data));
    EXPECT_EQ(differences(level(), there), "");
    // Two rooms, their two portals, the speaker, the goal and the guard.
    EXPECT_EQ(document.accessSelection()->getCount(), 7);
    EXPECT_EQ(groups()["GUARDS"], 1);
    const auto& mesh = dynamic_cast<const KV_Mesh&>(*find("::Left"));
    EXPECT_STREQ(mesh.m_polygons[0].getMaterial()->name(), "Brick");
    const std::uint32_t id = mesh.m_polygons[1].m_lightmapMapping.getLightmapID();
    ASSERT_NE(document.accessLightmaps()->getLightmap(id), nullptr);
    EXPECT_TRUE(document.accessLightmaps()->getLightmap(id)->isPassThrough());

    // Again, beside the first: nothing is there twice but the entities.
    ASSERT_TRUE(paste(data));
    EXPECT_EQ(document.accessMaterials()->find("Stone")->numMaterials(), 1);
    // Materials are shared between the pastes, but the pool holds a lightmap for each of the two.
    EXPECT_EQ(document.getDocument()->accessLightmapPool()->getCount(), 2);
    // The player and two copies of each of the two rooms.
    EXPECT_EQ(document.accessLevel()->getChildren().size(), 5u);
    undo();
    EXPECT_EQ(differences(level(), there), "");
    undo();
    EXPECT_EQ(differences(level(), empty), "");
    // The entry itself must go; a count of zero left behind would fail here.
    EXPECT_FALSE(groups().count("GUARDS"));
    EXPECT_EQ(document.accessMaterials()->find("Stone"), nullptr);
    EXPECT_EQ(document.getDocument()->accessLightmapPool()->getCount(), 0);
}

TEST_F(EntityTransferTest, LeavesBehindWhatIsNotSelected) {
    auto* const crate = addBox(left, "Crate", {1, 0, 0}, {2, 1, 1});
    crate->makeDynamic(false);
    auto measured = std::make_unique<KV_VolumeLighting>();
    // The grid begins at the origin, so after the paste its minimum must equal the way that the
    // room has moved.
    measured->addGrid({0, 0, 0}, {4, 2, 2}, 1, 1, 1, {{}});
    left->replaceVolumeLighting(std::move(measured));
    const Vector from = left->getWorldPosition();
    // The portal is selected without the room it belongs to, and must not come along.
    select({left, crate, right->hasChildNamed("ToLeft")});
    const std::string data = copy();
    // A material of the same name that looks different stays what it is.
    KV_Material* const other = document.accessMaterials()->find("Stone", "Brick");
    other->setDoubleSided(true);
    const Vector target(10, 0, 3);
    document.getGrid()->origin = target;
    ASSERT_TRUE(paste(data, {.readCentre = true, .placeAtGridCursor = true}));
    const KV_LevelEntity* const copied = document.accessSelection()->getEntities().front();
    const auto& mesh = dynamic_cast<const KV_Mesh&>(*copied);
    // The changed material keeps its name, and the pasted one gets a prefix to tell them apart.
    EXPECT_STREQ(mesh.m_polygons[0].getMaterial()->name(), "[1]Brick");
    EXPECT_EQ(left->m_polygons[0].getMaterial(), other);
    EXPECT_FALSE(mesh.hasExits()); // the other side stayed behind
    EXPECT_EQ(copied->getWorldPosition(), document.getGrid()->getCursorPoint());
    const auto& lit = dynamic_cast<const KV_LevelEntityMesh&>(*copied);
    EXPECT_EQ(lit.getVolumeLighting()->getGrids()[0].min, M_Vector3(copied->getWorldPosition() - from));
    ASSERT_EQ(copied->getChildren().size(), 1u); // without the portal, and the speaker
    const auto& moving = dynamic_cast<const KV_Mesh&>(*copied->getChildren().front());
    // The crate keeps its distance from the room, one unit along x.
    EXPECT_EQ(moving.getWorldPosition() - copied->getWorldPosition(), Vector(1, 0, 0));

    select({right->hasChildNamed("ToLeft")}); // nothing by itself
    R_MemoryFile file(100u);
    EXPECT_FALSE(copyEntitiesToMemoryFile(file, *document.getDocument(), *document.accessSelection()));
}

TEST_F(EntityTransferTest, SeveralThingsKeepToTheGridWherePasted) {
    KV_LevelEntityMesh* const lid = addBox(left, "Lid", {2, 0, 0}, {3, 1, 1});
    lid->makeDynamic(false);
    // The boxes stand at 1 and 2 along x, the waypoint at 1.6. A plain average, (1 + 2 + 1.6) / 3
    // = 1.53, lies between grid points, and shifting everything by that would take the boxes off
    // the grid.
    select({addBox(left, "Crate", {1, 0, 0}, {2, 1, 1}), lid,
            add<KV_LevelEntityWaypoint>(left, "Between", {1.6, 0, 0})});
    const std::string data = copy();
    document.getGrid()->origin = {10, 0, 3};
    ASSERT_TRUE(paste(data, {.readCentre = true, .placeAtGridCursor = true}));
    for (const char* name : {"::Crate", "::Lid"})
        EXPECT_NEAR(std::remainder(find(name)->getWorldPosition().x, 1), 0, 1e-9) << name;
    const auto& moving = dynamic_cast<const KV_LevelEntityMesh&>(*find("::Lid"));
    // The lid is dynamic, so its default keyframe has to be moved along with its position.
    const KV_Keyframe* const start = moving.getKeyframes()->find(moving.getDefaultKeyframe());
    EXPECT_EQ(start->getMatrix().translation, moving.getPosition()) << "the game would take it back";
}

TEST_F(EntityTransferTest, DamagedStreamsChangeNothing) {
    document.accessSelection()->addSubTrees(true, left);
    document.accessSelection()->addSubTrees(true, right);
    const std::string data = copy();
    openEmptyLevel();
    // One category is there from the start, which is why the loop expects one and not none.
    document.accessMaterials()->addCategory("Default")->add();
    const LevelState empty = level();
    const testkit::Messages ignored;
    // The fixed seed gives the same damage on each run, so the number printed on failure leads
    // back to the same stream.
    std::mt19937 random(1);
    int refused = 0;
    for (int i = 0; i < 1500; ++i) {
        std::string damaged = data;
        // Every third stream is cut short. In the others one to four bytes are overwritten: one
        // for i = 4, four for i = 7. Such damage can go unnoticed, so a paste may also succeed.
        if (i % 3 == 0)
            damaged.resize(random() % data.size());
        else
            for (int bytes = 0; bytes <= i % 4; ++bytes) damaged[random() % data.size()] = char(random());
        // Stays false when paste() throws, so an exception counts as a refusal.
        bool pasted = false;
        try {
            pasted = paste(damaged);
        } catch (R_Exception*) {
        }
        if (pasted) {
            undo();
        } else {
            ++refused;
        }
        // Either way the level must be as before: after one undo when the paste went through, and
        // without any when it was refused.
        ASSERT_EQ(differences(level(), empty), "") << i;
        ASSERT_EQ(document.accessMaterials()->categories().count(), 1) << i;
        ASSERT_EQ(document.getDocument()->accessLightmapPool()->getCount(), 0) << i;
        ASSERT_FALSE(groups().count("GUARDS")) << i;
        ASSERT_TRUE(document.getUndoStack()->isEmpty()) << i;
    }
    // Exactly 500 of the 1500 streams are cut short, so a larger number means that some of the
    // overwritten ones were refused, too.
    EXPECT_GT(refused, 500);
}

} // namespace
