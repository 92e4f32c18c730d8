#pragma once

#include "platform/windows/Keyboard.h"
#include "platform/windows/Wnd.h"

#include <QAbstractNativeEventFilter>
#include <QDeadlineTimer>
#include <QObject>
#include <QPointer>
#include <QRect>
#include <unordered_map>
#include <unordered_set>

class QDropEvent;
class QKeyEvent;
class QMouseEvent;
class QWindow;

// Turns Qt's events into messages: one event filter for the whole application, which every event passes
// before its widget gets it.
//
// For what the user does, the handlers come first, and the widget gets the event when one of them, or nobody,
// asks for the default. What happens to the widget itself (size, focus, state) it hears first.
class WindowEvents : public QObject, public QAbstractNativeEventFilter {
public:
    static WindowEvents& instance();

    // Runs a window's handlers. With an event behind the message, DefWindowProc hands that to its receiver.
    LRESULT send(CWnd& window, const MSG& message, QObject* receiver = nullptr, QEvent* event = nullptr);
    // The default of the message in hand; false when there is no event behind it.
    bool deliverNatively(const CWnd& window, UINT message);
    const MSG* messageInHand() const { return m_inHand ? &m_inHand->message : nullptr; }
    bool isPainting() const; // any window, further out too

    // Deletes the widget of a destroyed window when no handler runs any more. It may be in the middle of an
    // event, even of one whose handler waits for a dialog, where deleteLater alone would not wait.
    void discard(QWidget* widget);
    void deleteDiscarded(); // at once, when the session ends

    // Which object answers for a widget. One that scrolls is there twice, with its viewport.
    std::unordered_map<const QObject*, CWnd*> byWidget;
    std::unordered_set<const void*> windows; // those that live

    HWND capture = nullptr;
    Keyboard keyboard;
    bool keyEditsText = false; // the key in hand, in the field that has the focus

    // For long work: takes the input that waits away from the windows and keeps what it was, the oldest
    // first, until the windows get theirs again.
    void takeInput();
    struct Taken {
        UINT message;
        int key = 0;                // that was pressed
        QPointer<QObject> window{}; // that was to be closed
    };
    std::vector<Taken> taken;
    // Not from a dialog or menu that stops the work, such as the box of an error in a thread.
    bool isTakingInput() const;

    QRect clip;     // where the pointer must stay, or empty
    QPoint pointer; // where it is, or where the program has just put it
    void keepInClip();

    void keysArrive(const QWindow* window);
    QPointer<QWidget> keysGoTo; // when a dialog has closed: the sheet that has opened it

    bool eventFilter(QObject* receiver, QEvent* event) override;
    bool nativeEventFilter(const QByteArray& kind, void* event, qintptr* result) override;

private:
    struct InHand {
        MSG message;
        QObject* receiver;
        QEvent* event;
        InHand* outer;
        bool reachedDefault = false;
    };

    void deliver(QObject* receiver, QEvent* event);
    bool isPropagated(const QObject* receiver, const QEvent* event) const;
    bool preTranslate(CWnd* window, MSG message) const;
    bool take(QObject* receiver, QEvent* event);

    bool mouse(QWidget* receiver, QMouseEvent* event);
    bool key(QWidget* receiver, QKeyEvent* event);
    bool drop(CWnd& window, QDropEvent* event);
    bool input(CWnd& window, QWidget* receiver, QEvent* event);
    void state(CWnd& window, const QWidget* receiver, QEvent* event);
    void applicationActivated(bool active);
    void deleteDiscardedLater();
    void dialogClosed(const QWidget& dialog);
    void forgetReleasedKeys(); // when a window gets the keys: releases on the way there are lost

    InHand* m_inHand = nullptr;
    bool m_reachedDefault = false; // by the message that was sent last
    HWND m_lastFocus = nullptr;
    QDeadlineTimer m_desktopChooses; // who gets the keys of a dialog; later the user does
    std::vector<QPointer<QWidget>> m_discarded;
    int m_inputTakenIn = -1; // how many event loops there were around the long work; none takes any

    // What a widget is getting right now, which comes past here once more.
    QPointer<QObject> m_nativeReceiver;
    QEvent* m_nativeEvent = nullptr;
};

// Something happened, after which the application has idle work again.
void requestIdle();
