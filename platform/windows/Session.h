#pragma once

#include "platform/windows/Types.h"

#include <functional>
#include <memory>

class CWnd;
class QApplication;
class QWidget;

// What windows need around them: Qt's application object, "C" numbers, message boxes that show.
// CWinApp::start has one; a test program makes its own.
class WindowSession {
public:
    WindowSession(int& argc, char** argv);
    // Destroys what windows there are, then runs what was left with atSessionEnd, the last first.
    ~WindowSession();
    WindowSession(const WindowSession&) = delete;
    WindowSession& operator=(const WindowSession&) = delete;

private:
    std::unique_ptr<QApplication> m_application;
};

// Over which window one of Qt's own dialogs opens: the given one, the one in front, the sheet that is about
// to be there after another dialog, or the main window. One that has just closed would take the dialog along
// when it goes.
QWidget* ownerOfDialog(const CWnd* parent = nullptr);

// For objects that outlive the session but hold pictures, pointers or fonts of Qt, which must not.
void atSessionEnd(std::function<void()> function);

// Tells the user, through the application if there is one, about the error that is being handled.
void reportCurrentError(const MSG& message);

// Runs what Qt calls of ours: no error gets out.
template <class Function> void guarded(Function&& function, const MSG& message = {}) {
    try {
        function();
    } catch (...) {
        reportCurrentError(message);
    }
}
