/*
 * Drives the property sheet dialog the way a user would and reads back what it shows, as a base
 * for tests on the sample level. A test calls open() first: it selects the given entities and
 * shows the viewer, and the field helpers then work on that viewer's list. text(), type(), click()
 * and choose() all reach their control through field(), which scrolls the row into view before
 * looking it up. Pictures stands apart from this and counts the paint events of one window.
 */
#pragma once

#include "bedrock/MemoryFile.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/tests/Editor.h"
#include "kavro/properties/NodePropertiesDlg.h"
#include "kavro/properties/PropertySheets.h"
#include "scenedoc/entities/KavroLevel.h"

#include <gmock/gmock.h>

#include <QComboBox>
#include <string>
#include <vector>

// The comma expression turns a call into a value for a constant. As an inline variable it exists
// once in the program, so the sheets are added once even when several test sources include this
// header.
inline const bool sheetsAdded = (KV_addPropertySheets(KV_Contributions::instance()), true);

// Counts the pictures that a window shows.
class Pictures : public QObject {
public:
    explicit Pictures(const CWnd& window) : m_widget(window.clientWidget()) {
        // The filter sits on the application and so sees the events of other objects too;
        // eventFilter picks out those of m_widget.
        qApp->installEventFilter(this);
    }
    int shown = 0;

protected:
    // Returning false lets the event go on to its receiver, so counting does not change what is
    // painted.
    bool eventFilter(QObject* receiver, QEvent* event) override {
        shown += receiver == m_widget && event->type() == QEvent::Paint;
        return false;
    }

private:
    const QObject* m_widget;
};

// A property sheet beside the sample level, and hands for its fields.
class SheetTest : public EditorTest {
protected:
    // The body runs before the members are destroyed, so the viewer closes while `sheet` still
    // exists.
    ~SheetTest() override { viewer.close(); }

    static KV_LevelEntity* entity(const char* path) {
        return const_cast<KV_LevelEntity*>(document()->accessLevel()->mapNameToObject(path));
    }
    template <class Entity> static Entity* add(const char* name, KV_LevelEntity* parent = nullptr) {
        auto* const made = R_new<Entity>();
        made->setDocument(document()->getDocument());
        made->setName(name, true);
        (parent ? parent : document()->accessLevel())->add(made, false);
        return made;
    }
    static std::string levelBytes() {
        document()->accessSelection()->clear(); // which is stored as well
        R_MemoryFile file(1u << 16);
        document()->getDocument()->save(file);
        // Built from address and length, so zero bytes are kept, and the string is a copy that
        // outlives `file`.
        return {reinterpret_cast<const char*>(file.getAddress()), file.getSize()};
    }
    static KV_UndoStack& undoStack() { return *document()->getUndoStack(); }
    static void undo() { modes().executeCommand("KV_UndoCommand"); }

    void open(const std::vector<KV_LevelEntity*>& entities) {
        KV_Selection& selection = *document()->accessSelection();
        selection.clear();
        for (KV_LevelEntity* one : entities) selection.add(one);
        viewer.setUndoRecord(R_new<KV_NodePropertiesUndo>());
        viewer.show(sheet, false);
        gui::settle();
    }
    MFC_PropertyCtrl& list() { return viewer.accessList(); }
    CWnd* findField(int id) { // null when the row has none
        list().EnsureVisible(list().findRow(id));
        list().RedrawWindow();
        gui::settle();
        return list().GetDlgItem(id);
    }
    CWnd& field(int id) {
        CWnd* const found = findField(id);
        if (!found) throw std::runtime_error("no field " + std::to_string(id));
        return *found;
    }
    std::string text(int id) {
        CString shown;
        field(id).GetWindowText(shown);
        return shown.GetString();
    }
    void type(int id, const char* value) {
        CWnd& edit = field(id);
        edit.SetFocus();
        gui::key(edit, Qt::Key_A, Qt::ControlModifier);
        // Everything was selected above, so typing replaces the old text. An empty value would
        // press no key and leave that text in place, hence the Delete key.
        if (*value)
            gui::type(edit, value);
        else
            gui::key(edit, Qt::Key_Delete);
    }
    void click(int id) {
        CRect place;
        field(id).GetClientRect(place);
        gui::click(field(id), {8, place.Height() / 2});
    }
    void choose(int id, int index) {
        auto* const box = static_cast<QComboBox*>(field(id).widget());
        box->setCurrentIndex(index);
        // Qt emits activated only when a user picks an item, not for setCurrentIndex, so handlers
        // of that signal need it sent by hand.
        Q_EMIT box->activated(index);
    }
    std::vector<std::string> groups() {
        std::vector<std::string> names;
        // Group headings are the rows whose data is -1; the cast to int makes the comparison work
        // whatever the width of the stored value.
        for (int row = 0; row != list().GetItemCount(); ++row)
            if (static_cast<int>(list().GetItemData(row)) == -1)
                names.emplace_back(list().GetItemText(row, 0));
        return names;
    }
    std::string title() {
        CString shown;
        viewer.accessDialog().GetWindowText(shown);
        return shown.GetString();
    }

    KV_NodePropertiesDlg sheet;
    KV_PropertyViewer viewer;
};
