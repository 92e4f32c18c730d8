#pragma once

#include "platform/windows/Dialog.h"
#include "platform/windows/tests/Gui.h"

#include <QDialog>
#include <QTimer>
#include <functional>

namespace gui {

// Does what the user does in the next modal dialog, which must be gone afterwards. Call it right before what
// opens the dialog.
inline void whenModal(std::function<void(QWidget& dialog)> act) {
    QTimer::singleShot(0, qApp, [act = std::move(act)] {
        QWidget* const dialog = QApplication::activeModalWidget();
        if (!dialog || !dialog->isVisible()) {
            whenModal(act);
            return;
        }
        settle(); // it becomes the active window
        act(*dialog);
        if (QApplication::activeModalWidget() != dialog) return;
        ADD_FAILURE() << "The dialog is still there.";
        static_cast<QDialog*>(dialog)->done(-1);
    });
}

inline int run(CDialog& dialog, std::function<void()> act) {
    whenModal([act = std::move(act)](QWidget&) { act(); });
    return dialog.DoModal();
}

inline void press(CWnd& parent, int id) {
    CWnd* const button = parent.GetDlgItem(id);
    ASSERT_NE(button, nullptr) << id;
    CRect place;
    button->GetClientRect(place);
    click(*button, {8, place.Height() / 2});
}

// Writes over what a field holds.
inline void enter(CWnd& parent, int id, const char* text) {
    CWnd* const field = parent.GetDlgItem(id);
    ASSERT_NE(field, nullptr) << id;
    field->SetFocus();
    key(*field, Qt::Key_A, Qt::ControlModifier);
    type(*field, text);
}

} // namespace gui
