/*
 * Checks that undoing a creation restores the level whether a parent or its child was recorded
 * first, and that findParentRoom() goes by the side on which the camera is when an entity lies on
 * a plane between two rooms.
 */
#include "kavro/edits/EntityUndo.h"

#include "kavro/edits/tests/Level.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"

using EntityUndoTest = LevelTest;

// As when a file holds a table and its legs.
TEST_F(EntityUndoTest, TakesBackWhatStandsBelowEachOther) {
    const LevelState before = level();
    // The second pass starts from the level that the first has restored, and is compared with the
    // same state.
    for (const bool tableFirst : {true, false}) {
        auto* const table = add<KV_LevelEntityWaypoint>(document.accessLevel(), "Table");
        auto* const leg = add<KV_LevelEntityWaypoint>(table, "Leg");
        KV_CreateEntityUndo* const made = createCreateEntityUndo();
        for (KV_LevelEntity* entity : {tableFirst ? table : leg, tableFirst ? leg : table})
            made->addEntity(entity);
        document.getUndoStack()->push(made);
        undo();
        EXPECT_EQ(differences(level(), before), "");
    }
}

// What is put onto a plane that two rooms share, a floor or a ceiling.
TEST_F(EntityUndoTest, ANewThingComesIntoTheRoomFromWhichItIsPutThere) {
    const auto addRoomAt = [&](double y) {
        KV_LevelEntityMesh* const room = addBox(document.accessLevel(), "Room", {0, y, 0}, {4, y + 4, 4});
        join(room, addBox(document.accessLevel(), "Next", {4, y, 0}, {8, y + 4, 4}));
        return room;
    };
    KV_LevelEntityMesh *const below = addRoomAt(0), *const above = addRoomAt(4);
    auto* const thing = add<KV_LevelEntityWaypoint>(document.accessLevel(), "Thing", {1, 4, 1});
    // The rooms reach from 0 to 4 and from 4 to 8 in y, and the thing lies at 4, on the border of
    // both. Seen from 1 it belongs to the lower room, from 7 to the upper one.
    for (const auto& [eye, room] : {std::pair(1.0, below), {7.0, above}}) {
        document.accessCamera()->setPosition(3, eye, 3);
        EXPECT_EQ(findParentRoom(thing), room);
    }
}
