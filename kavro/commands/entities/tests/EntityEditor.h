/*
 * Gives entity tests the registered editor tools and a set of hands for working dialogs while they
 * block. The dialog helpers act on whichever modal widget is on top at that moment, so the same
 * call can mean the outer dialog or one opened over it, depending on when it runs. What a nested
 * dialog is to receive is therefore queued before the press that opens it.
 */
#pragma once

#include "kavro/commands/entities/EntityTools.h"
#include "kavro/commands/selection/SelectionTools.h"
#include "kavro/commands/transform/TransformTools.h"
#include "kavro/commands/view/ViewTools.h"
#include "kavro/edits/tests/Level.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/properties/PropertySheets.h"
#include "platform/windows/ComboBox.h"
#include "platform/windows/ListCtrl.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/UISphereEntity.h"

#include <QApplication>

// Being inline, it is one variable for the whole program, so the tools are registered once however
// many test files include this header.
inline const bool g_contributed = [] {
    KV_Contributions& contributions = KV_Contributions::instance();
    KV_addEdits(contributions);
    KV_addPropertySheets(contributions);
    KV_addViewTools(contributions);
    KV_addSelectionTools(contributions);
    KV_addTransformTools(contributions);
    KV_addEntityTools(contributions);
    return true;
}();

// The sample level, whose door has the animations "open" and "close" between two keyframes.
class EntityEditorTest : public EditorTest {
protected:
    EntityEditorTest() { gui::key(view(), Qt::Key_F5); }

    // Null when the object found at the path is not an Entity.
    template <class Entity = KV_LevelEntity> static Entity* entity(const char* path) {
        return dynamic_cast<Entity*>(
            const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path)));
    }
    static void undo() { modes().executeCommand("KV_UndoCommand"); }
    static int steps() { return document()->getUndoStack()->getStepCount(); }
    static LevelState level() { return stateOf(*document()); }

    // --- hands in the dialog that is open
    static CWnd& dialog() { return *CWnd::fromWidget(QApplication::activeModalWidget()); }
    static CListCtrl& list(int id) { return dynamic_cast<CListCtrl&>(*dialog().GetDlgItem(id)); }
    static void selectRow(int listId, int row) {
        list(listId).SetItemState(row, LVIS_SELECTED, LVIS_SELECTED);
    }
    // Acts in the dialog that the next press opens over this one.
    static void whenNested(std::function<void()> act, QWidget* outer = QApplication::activeModalWidget()) {
        // The timer fires once the event loop turns, by when this call has returned; hence the
        // captures by value. It arms itself again for as long as outer is still on top.
        QTimer::singleShot(0, qApp, [=] {
            if (QApplication::activeModalWidget() == outer)
                whenNested(act, outer);
            else
                gui::whenModal([=](QWidget&) { act(); });
        });
    }
    static void answer(const std::string& text) {
        whenNested([=] {
            gui::enter(dialog(), 1001, text.c_str());
            gui::press(dialog(), IDOK);
        });
    }
    static void choose(int listId, int row) {
        dynamic_cast<CComboBox&>(*dialog().GetDlgItem(listId)).SetCurSel(row);
    }
};
