/*
 * Tests undo and redo of whole effects. The history starts from one state, and each checkpoint
 * compares the effect with the last one known and tells whether it kept a new step. Undo and redo
 * then write a kept state back into the effect.
 */
#include "particles/sparkedit/model/History.h"

#include "particles/sparkedit/model/tests/Effects.h"

#include <gtest/gtest.h>

namespace {

struct Edited : testing::Test {
    Edited() { history.start(effect); }
    bool edit(int maximumParticles) {
        effect.runtime.maximumParticles = maximumParticles;
        return history.checkpoint(effect);
    }

    PSE_Configuration effect;
    PSE_History history;
};

TEST_F(Edited, KeepsThe16LastEdits) {
    // One edit more than is kept, so the starting state drops out, and 1001 is the oldest that 16
    // undos can reach. The remaining four calls do nothing.
    for (int i = 1; i <= 17; ++i) EXPECT_TRUE(edit(1000 + i));
    EXPECT_EQ(history.getUndoCount(), 16u);
    for (int i = 0; i < 20; ++i) history.undo(effect);
    EXPECT_EQ(effect.runtime.maximumParticles, 1001u);
    EXPECT_EQ(history.getRedoCount(), 16u);
}

TEST_F(Edited, ReturnsToTheSameBytes) {
    std::vector<Bytes> states = {PSE_store(effect)};
    for (unsigned seed = 0; seed < 10; ++seed) {
        fillAtRandom(effect, seed);
        history.checkpoint(effect);
        states.push_back(PSE_store(effect));
        // What the preview shows stays, so all states have it.
        if (seed == 0) history.start(effect), states = {states.back()};
    }
    // The newest state is the present one, so the first undo has to yield the one before it.
    for (std::size_t i = states.size() - 1; i-- > 0;) {
        history.undo(effect);
        EXPECT_EQ(PSE_store(effect), states[i]);
    }
    for (std::size_t i = 1; i < states.size(); ++i) {
        history.redo(effect);
        EXPECT_EQ(PSE_store(effect), states[i]);
    }
    EXPECT_EQ(history.getRedoCount(), 0u);
}

TEST_F(Edited, ForgetsWhatWasUndoneOnlyWhenSomethingChanges) {
    edit(5);
    history.undo(effect);
    EXPECT_FALSE(history.checkpoint(effect)); // as when a preview starts
    EXPECT_EQ(history.getRedoCount(), 1u);
    EXPECT_TRUE(edit(6));
    EXPECT_EQ(history.getRedoCount(), 0u);
    EXPECT_EQ(history.getUndoCount(), 1u);
}

TEST_F(Edited, LeavesThePreviewsModelsAlone) {
    edit(5);
    effect.preview.sceneScript = "hall.qm";
    effect.preview.objectBlock = "torch";
    // A change to these two alone is no edit, and the undo below must not take them back.
    EXPECT_FALSE(history.checkpoint(effect));
    history.undo(effect);
    EXPECT_EQ(effect.runtime.maximumParticles, 100u);
    EXPECT_EQ(effect.preview.sceneScript, "hall.qm");
    EXPECT_EQ(effect.preview.objectBlock, "torch");
}

} // namespace
