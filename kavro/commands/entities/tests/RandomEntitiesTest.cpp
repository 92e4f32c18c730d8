/*
 * Drives the editor with random steps and checks the level against snapshots of itself. The test
 * loop takes a snapshot, lets runAny do one step, and keeps the snapshot if the undo stack has a
 * new top; now and then it undoes several steps and compares the level with what was kept. Steps
 * that use a dialog arm their answers first and open it afterwards, since a modal dialog blocks.
 * The kept snapshots have to match the undo stack one for one, so they are dropped when the level
 * is opened anew.
 */
#include "kavro/commands/entities/AnimationDialog.h"
#include "kavro/commands/entities/GraphWindow.h"
#include "kavro/commands/entities/KeyframeDialog.h"
#include "kavro/commands/entities/tests/EntityEditor.h"
#include "kavro/edits/AnimationUndo.h"
#include "testkit/Random.h"

#include <optional>

namespace {

// Whatever designers do to kinds of meshes, keyframes and animations, also while one plays, undo brings back
// what was there.
class RandomEntitiesTest : public EntityEditorTest, protected testkit::Random {
protected:
    std::vector<KV_LevelEntityMesh*> meshes(bool dynamicOnly) {
        std::vector<KV_LevelEntityMesh*> found;
        document()->accessLevel()->visitTree([&](KV_LevelEntity* entity) {
            auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
            if (mesh && !mesh->isRoom() && (!dynamicOnly || mesh->isDynamic())) found.push_back(mesh);
        });
        return found;
    }

    // One of a few names, so that they are used again.
    std::string freshName(int listId) {
        // Draws again while a row already shows the name: with Name3 in the list, a draw of 3 is
        // thrown away.
        for (;;) {
            const std::string name = "Name" + std::to_string(upTo(9));
            bool taken = false;
            for (int row = 0; row < list(listId).GetItemCount(); ++row)
                taken = taken || std::string(list(listId).GetItemText(row, 0)) == name;
            if (!taken) return name;
        }
    }
    // The name is picked from the rows of this dialog, and its answer queued, before the press
    // that opens the nested one. With an empty list the button is pressed with no row selected.
    void press(int listId, int button, bool asksForName) {
        const int rows = list(listId).GetItemCount();
        if (rows) selectRow(listId, upTo(rows));
        if (asksForName) answer(freshName(listId));
        gui::press(dialog(), button);
    }

    // What the command does when the dialog has closed.
    template <class Dialog, class Undo> void edit(KV_LevelEntity* mesh, std::function<void()> act) {
        // Stays null unless the dialog sets it; only then is there a step to push.
        Undo* undo = nullptr;
        gui::whenModal([&](QWidget&) {
            // Acts at least once: a draw of 2 gives three acts, for i = 2, 1 and 0.
            for (int i = upTo(4); i >= 0; --i) act();
            gui::press(dialog(), IDOK);
        });
        // The two dialogs take different constructor arguments, so the branch that does not fit
        // has to be discarded at compile time.
        if constexpr (std::is_same_v<Dialog, MFC_KeyFrameDlg>)
            Dialog(mesh, false, undo).DoModal();
        else
            Dialog(mesh, undo).DoModal();
        if (undo) document()->getUndoStack()->push(undo);
    }
    void editKeyframes(KV_LevelEntity* mesh) {
        edit<MFC_KeyFrameDlg, KV_ChangeKeyframesUndo>(mesh, [this] {
            constexpr int buttons[] = {1090, 1091, 1092, 1094, 1095, 2037};
            const int button = anyOf(buttons);
            press(1093, button, button == 1090 || button == 1095);
        });
    }
    void editAnimations(KV_LevelEntity* mesh) {
        edit<MFC_AnimationDlg, KV_ChangeAnimationsUndo>(mesh, [this] {
            constexpr int buttons[] = {2002, 2003, 2004, 2008, 2010};
            // With no rows only 2002 is pressed; the other buttons join the draw once there is a
            // row to select.
            const int button = list(2009).GetItemCount() ? anyOf(buttons) : 2002;
            if (button == 2002 || button == 2003)
                whenNested([this] {
                    // By the time this runs, dialog() is the nested dialog, which holds these two
                    // combo boxes; list 2009 belongs to the outer one.
                    for (const int id : {2011, 2012})
                        choose(id, upTo(dynamic_cast<CComboBox&>(*dialog().GetDlgItem(id)).GetCount()));
                    gui::press(dialog(), IDOK);
                });
            // A draw of 4 gives 0.1 * 5, typed as 0.500000 because std::to_string writes six
            // decimals.
            if (button == 2004) answer(std::to_string(0.1 * (1 + upTo(9))));
            press(2009, button, button == 2010);
        });
    }
    void editCurve(KV_LevelEntityMesh* mesh, KV_MeshAnimation* animation) {
        KV_GraphEditView::open(mesh, animation, upTo(2));
        gui::settle();
        // Relies on the window just opened being the last child frame.
        auto& view = dynamic_cast<KV_GraphEditView&>(*frame().children().back()->GetActiveView());
        gui::doubleClick(view, {100 + upTo(200), 50 + upTo(100)});
        gui::release(view, {100, 100});
        // Left open about half the time, so that later steps also run beside a curve window. The
        // first child frame is made active either way.
        if (upTo(2)) view.GetParentFrame()->SendMessage(WM_CLOSE);
        frame().MDIActivate(frame().children().front());
    }
    void closeSheet() {
        gui::settle();
        // OK for two draws in three, otherwise Cancel. The test requires that no sheet is open
        // after a step.
        if (CWnd* const sheet = openSheet()) gui::press(*sheet, upTo(3) ? IDOK : IDCANCEL);
        gui::show(frame());
    }

    void runAny() {
        KV_Selection& selection = *document()->accessSelection();
        std::vector<KV_LevelEntityMesh*> all = meshes(false), dynamic = meshes(true);
        // About one time in three the selection is left as it was. Otherwise one or two draws are
        // added, which may hit the same mesh twice.
        if (upTo(3) && !all.empty()) {
            selection.clear();
            for (int i = upTo(2); i >= 0; --i) selection.add(anyOf(all));
        }
        KV_LevelEntityMesh* const mesh = dynamic.empty() ? nullptr : anyOf(dynamic);
        std::vector<KV_MeshAnimation*> animations;
        if (mesh)
            for (const auto& [name, animation] : *mesh->getAnimations())
                animations.push_back(animation.get());
        // Draws 7 to 9 need a dynamic mesh, and 10 and 11 need one that has an animation. Where
        // that is lacking no branch runs, and the test then expects an unchanged level.
        const int choice = upTo(12);
        last = std::to_string(choice);
        if (choice < 2) {
            gui::key(view(), Qt::Key_D);
        } else if (choice == 2) {
            gui::key(view(), Qt::Key_D, Qt::ShiftModifier);
        } else if (choice == 3) {
            gui::key(view(), Qt::Key_D, Qt::ControlModifier);
            closeSheet();
        } else if (choice == 4) {
            modes().executeCommand("KV_GotoDefaultKeyframesCommand");
        } else if (choice == 5) {
            if (upTo(3) == 0) modes().executeCommand("KV_ToggleAnimateModeCommand");
            gui::key(view(), Qt::Key_PageUp);
        } else if (choice == 6) {
            modes().executeCommand("KV_DeleteCommand");
        } else if (choice < 9 && mesh) {
            editKeyframes(mesh);
        } else if (choice < 10 && mesh) {
            editAnimations(mesh);
        } else if (!animations.empty() && choice == 10) {
            editCurve(mesh, anyOf(animations));
        } else if (!animations.empty()) {
            KV_CommandParams params;
            params.parent = mesh;
            params.animation = anyOf(animations);
            modes().executeCommand("KV_PlayAnimationCommand", &params);
        }
    }

    // The latest choice as text, for the failure messages and for telling the moves of choice 5
    // apart.
    std::string last;
};

TEST_F(RandomEntitiesTest, UndoBringsEverythingBack) {
    const testkit::Messages yes; // where a question has a default
    // Before each step that can be undone; nothing while a mesh moves.
    std::vector<std::optional<LevelState>> states;
    // Runs parallel to states: the same index in both belongs to the same undo step, so they are
    // pushed, popped and cleared together.
    std::vector<std::string> names;
    const auto isPlaying = [] { return MFC_KavroApp::getInstance()->getPlayingEntity() != nullptr; };
    const int count = commands(150);
    for (int i = 0; i < count; ++i) {
        // With a count of 150 the level is opened anew at steps 0, 50 and 100.
        if (i % 50 == 0) {
            open(file);
            gui::key(view(), Qt::Key_F5);
            gui::move(view(), placeOf({0, 1, -0.5}));
            states.clear();
            names.clear();
        }
        const std::optional<LevelState> before = isPlaying() ? std::nullopt : std::optional(level());
        // Compared by address after the step: a different top means a new undo step, the same top
        // means none, or a move that joined the one before.
        const KV_UndoOperation* const newest = document()->getUndoStack()->getLast();
        runAny();
        ASSERT_EQ(document()->getUndoStack()->getMacroDepth(), 0);
        ASSERT_EQ(openSheet(), nullptr);
        if (document()->getUndoStack()->getLast() != newest) {
            states.push_back(before);
            names.push_back(last);
        } else if (before && !isPlaying() && last != "5") { // moves in a row are one step
            ASSERT_EQ(differences(level(), *before), "") << last << " left no step";
        }
        // Undoes after about one step in five, and then between one and ten steps, as far as the
        // stack reaches.
        if (upTo(5)) continue;
        for (int undos = upTo(10); undos >= 0 && !document()->getUndoStack()->isEmpty(); --undos) {
            undo();
            // A step begun while a mesh was playing has no snapshot; it is undone and popped, but
            // not compared.
            if (states.back()) {
                ASSERT_EQ(differences(level(), *states.back()), "")
                    << "command " << i << ", " << names.back();
            }
            states.pop_back();
            names.pop_back();
        }
    }
}

} // namespace
