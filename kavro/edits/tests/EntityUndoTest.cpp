#include "kavro/edits/EntityUndo.h"

#include "kavro/edits/tests/Level.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"

using EntityUndoTest = LevelTest;

// As when a file holds a table and its legs.
TEST_F(EntityUndoTest, TakesBackWhatStandsBelowEachOther) {
    const LevelState before = level();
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
