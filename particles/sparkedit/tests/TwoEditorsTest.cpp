/*
 * Checks that a particle and an emitter copied in one running editor can be pasted in another.
 * play() runs in both programs: give() copies from the sample, take() pastes into its own effect
 * and compares. They go in turns through gui::tell() and gui::hear(), so each side must send just
 * the words the other waits for, in the same order.
 */
#include "particles/sparkedit/tests/Editor.h"
#include "platform/windows/tests/TwoPrograms.h"
#include "testkit/Source.h"

#include <gmock/gmock.h>

namespace {

class Editor : public SparkEditTest {
public:
    static void play(bool isFirst) {
        // No test runner creates this Editor, so the suite has to be set up by hand.
        SetUpTestSuite();
        Editor editor;
        isFirst ? editor.give() : editor.take();
    }
    // The test base class demands a body; play() calls give() or take() directly instead.
    void TestBody() override {}

private:
    void give() {
        const gui::SecondProgram other;
        openSample("fire.pse");
        for (const bool emitter : {false, true}) {
            chooseKind(emitter);
            auto& list = dynamic_cast<CListCtrl&>(*mainPage().GetDlgItem(objectList));
            list.SetFocus();
            gui::key(list, Qt::Key_Home);
            ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Copy"}));
            gui::tell(emitter ? "emitter copied" : "particle copied");
            // The next copy would replace the clipboard, so it waits until this one is pasted.
            ASSERT_TRUE(gui::hear(emitter ? "emitter pasted" : "particle pasted"));
        }
    }

    void take() {
        // Loaded separately from the file, as a reference to compare the pasted objects with.
        PSE_Configuration fire;
        CFile file(testkit::source("samples/effects/fire.pse"), CFile::modeRead);
        CArchive archive(&file, CArchive::load);
        fire.load(archive, false, nullptr);

        ASSERT_TRUE(gui::hear("particle copied"));
        ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Paste"}));
        ASSERT_EQ(effect().particles.size(), 1u);
        EXPECT_EQ(effect().particles[0]->name, fire.particles[0]->name);
        EXPECT_EQ(effect().particles[0]->size.nodes.count(), fire.particles[0]->size.nodes.count());
        EXPECT_EQ(effect().particles[0]->bitmaps.containers, fire.particles[0]->bitmaps.containers);
        gui::tell("particle pasted");
        ASSERT_TRUE(gui::hear("emitter copied"));
        ASSERT_TRUE(gui::choose(frame(), {"&Edit", "&Paste"}));
        ASSERT_EQ(effect().emitters.size(), 1u);
        EXPECT_EQ(effect().emitters[0]->name, fire.emitters[0]->name);
        EXPECT_THAT(messages.texts, testing::IsEmpty());
        gui::tell("emitter pasted");
    }
};

TEST(TwoEditorsTest, WhatIsCopiedInOneIsPastedInTheOther) { gui::playTwoPrograms(Editor::play); }

} // namespace
