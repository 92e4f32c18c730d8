/*
 * Fixture for random tests in the whole editor, with a random selection and the number of the
 * newest undo step, by which a test can tell whether an action left a step.
 */
#pragma once

#include "kavro/tests/WholeEditor.h"
#include "scenedoc/entities/KavroLevel.h"
#include "testkit/Random.h"

#include <vector>

// Somebody who does anything, in any order, in the whole editor.
class RandomUserTest : public EditorTest, protected testkit::Random {
protected:
    // May pick the same entity twice. The level itself is taken out again at the end, so the
    // selection can end up empty.
    void selectSome() {
        std::vector<KV_LevelEntity*> all;
        document()->accessLevel()->visitTree([&](KV_LevelEntity* entity) { all.push_back(entity); });
        KV_Selection& selection = *document()->accessSelection();
        selection.clear();
        for (int i = upTo(3); i >= 0; --i) selection.add(anyOf(all));
        selection.remove(document()->accessLevel());
        selection.notifyOfChanges();
    }
    static std::uint64_t newestStep() { return document()->getUndoStack()->getLastNumber(); }
};
