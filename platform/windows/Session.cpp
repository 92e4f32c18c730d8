#include "platform/windows/Session.h"

#include "platform/mfc/MessageBox.h"
#include "platform/services/MessageBox.h"
#include "platform/windows/App.h"
#include "platform/windows/Convert.h"
#include "platform/windows/Keyboard.h"
#include "platform/windows/WindowEvents.h"

#include <QApplication>
#include <QMessageBox>
#include <QPointer>
#include <QSemaphore>
#include <QThread>
#include <QWindow>
#include <clocale>
#include <cstdlib>
#include <exception>
#include <memory>
#include <utility>
#include <vector>

QWidget* ownerOfDialog(const CWnd* parent) {
    const CWnd* const main = AfxGetMainWnd();
    for (QWidget* const window : {parent ? parent->widget() : nullptr, QApplication::activeWindow(),
                                  WindowEvents::instance().keysGoTo.data(), main ? main->widget() : nullptr})
        if (window && window->isVisible()) return window;
    return nullptr;
}

static platform::Answer showMessageBox(const platform::Message& message);

// Where there is nothing to choose. The main thread, which alone has windows, may be waiting for this one:
// then the box comes late, or not at all when the program ends.
static platform::Answer tellFromThread(const platform::Message& message) {
    struct Box {
        QSemaphore opened, closed;
    };
    const auto box = std::make_shared<Box>();
    const auto show = [box, message] {
        box->opened.release();
        showMessageBox(message);
        box->closed.release();
    };
    QMetaObject::invokeMethod(qApp, show, Qt::QueuedConnection);
    constexpr int Patience = 10'000; // milliseconds
    if (!box->opened.tryAcquire(1, Patience)) return platform::printMessage(message);
    box->closed.acquire();
    return message.defaultAnswer;
}

static platform::Answer showMessageBox(const platform::Message& message) {
    using namespace platform;
    if (QThread::currentThread() != qApp->thread()) {
        if (message.buttons == Buttons::Ok) return tellFromThread(message);
        Answer answer = message.defaultAnswer;
        QMetaObject::invokeMethod(
            qApp, [&] { answer = showMessageBox(message); }, Qt::BlockingQueuedConnection);
        return answer;
    }

    static constexpr std::pair<QMessageBox::StandardButton, Answer> meanings[] = {
        {QMessageBox::Ok, Answer::Ok},         {QMessageBox::Cancel, Answer::Cancel},
        {QMessageBox::Yes, Answer::Yes},       {QMessageBox::No, Answer::No},
        {QMessageBox::Retry, Answer::Retry},   {QMessageBox::Abort, Answer::Abort},
        {QMessageBox::Ignore, Answer::Ignore},
    };
    static constexpr QMessageBox::StandardButtons buttons[] = {
        QMessageBox::Ok,
        QMessageBox::Ok | QMessageBox::Cancel,
        QMessageBox::Yes | QMessageBox::No,
        QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel,
        QMessageBox::Retry | QMessageBox::Cancel,
        QMessageBox::Abort | QMessageBox::Retry | QMessageBox::Ignore,
    };
    static constexpr QMessageBox::Icon icons[] = {QMessageBox::NoIcon, QMessageBox::Information,
                                                  QMessageBox::Question, QMessageBox::Warning,
                                                  QMessageBox::Critical};

    // Its owner may go meanwhile, as at the end of the desktop's session, and takes it along.
    const QPointer<QMessageBox> box =
        new QMessageBox(icons[static_cast<int>(message.icon)],
                        message.title.empty() ? QApplication::applicationName() : toShown(message.title),
                        toShown(message.text), buttons[static_cast<int>(message.buttons)], ownerOfDialog());
    box->setTextFormat(Qt::PlainText);
    box->setTextInteractionFlags(Qt::TextSelectableByMouse); // for whoever reports it
    for (const auto& [button, answer] : meanings)
        if (answer == message.defaultAnswer) box->setDefaultButton(button);
    const int chosen = box->exec();
    delete box;
    for (const auto& [button, answer] : meanings)
        if (chosen == button) return answer;
    return message.defaultAnswer;
}

static platform::MessageBoxHook& outerMessageBoxHook() {
    static platform::MessageBoxHook hook;
    return hook;
}

static std::vector<std::function<void()>>& lastThings() {
    static std::vector<std::function<void()>> functions;
    return functions;
}

void atSessionEnd(std::function<void()> function) { lastThings().push_back(std::move(function)); }

// On X, also where it runs beside Wayland: there a program may place its panes and move the pointer. What the
// user has chosen stays, and programs that are started from here choose for themselves.
static std::unique_ptr<QApplication> makeApplication(int& argc, char** argv) {
    constexpr const char* choice = "QT_QPA_PLATFORM";
    const bool isOurs = std::getenv("DISPLAY") && !std::getenv(choice);
    if (isOurs) ::setenv(choice, "xcb;wayland", 0);
    auto application = std::make_unique<QApplication>(argc, argv);
    if (isOurs) ::unsetenv(choice);
    return application;
}

WindowSession::WindowSession(int& argc, char** argv) {
    // Menus are filled in when they open, which a desktop that shows them elsewhere does not wait for.
    QApplication::setAttribute(Qt::AA_DontUseNativeMenuBar);
    // Some desktops have file dialogs that ask only about files whose ending was typed before they replace
    // one.
    QApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
    m_application = makeApplication(argc, argv);
    reportHeldKeysAsHeld();
    std::setlocale(LC_NUMERIC, "C"); // Qt has set the user's
    QApplication::setQuitOnLastWindowClosed(false);
    m_application->installEventFilter(&WindowEvents::instance());
    m_application->installNativeEventFilter(&WindowEvents::instance());
    QObject::connect(m_application.get(), &QGuiApplication::focusWindowChanged, &WindowEvents::instance(),
                     &WindowEvents::keysArrive);
    outerMessageBoxHook() = platform::setMessageBoxHook(showMessageBox);
}

WindowSession::~WindowSession() {
    const auto& windows = WindowEvents::instance().windows;
    while (!windows.empty()) {
        CWnd* window = static_cast<CWnd*>(const_cast<void*>(*windows.begin()));
        while (CWnd* parent = window->GetParent()) window = parent;
        const HWND handle = window;
        guarded([&] { window->DestroyWindow(); });
        if (IsWindow(handle)) window->CWnd::DestroyWindow(); // what the class adds to it has failed
    }
    WindowEvents::instance().deleteDiscarded();
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    while (!lastThings().empty()) {
        const std::function<void()> function = std::move(lastThings().back());
        lastThings().pop_back();
        guarded(function);
    }
    platform::setMessageBoxHook(std::exchange(outerMessageBoxHook(), {}));
    m_application->removeEventFilter(&WindowEvents::instance());
}

void reportCurrentError(const MSG& message) {
    try {
        try {
            throw;
        } catch (CException* error) {
            if (CWinApp* app = AfxGetApp()) {
                app->ProcessWndProcException(error, &message);
            } else {
                error->ReportError();
                error->Delete();
            }
        } catch (const std::exception& error) {
            AfxMessageBox(error.what(), MB_ICONERROR);
        }
    } catch (...) { // of a kind that says nothing, or thrown by the handler of the first
        AfxMessageBox("An unknown error has occurred.", MB_ICONERROR);
    }
}
