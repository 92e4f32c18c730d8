/*
 * Hands a message to the installed hook, or prints it when there is none, and returns the answer.
 * One mutex guards the hook that all threads share.
 */
#include "platform/services/MessageBox.h"

#include "platform/services/Text.h"

#include <cstdio>
#include <mutex>

namespace platform {

namespace {

struct Hook {
    std::mutex access;
    MessageBoxHook ask;
};
Hook& hook() {
    static Hook& hook = *new Hook; // the last objects of a program may still have something to say
    return hook;
}

const char* nameOf(Answer answer) {
    switch (answer) {
    case Answer::Ok:
        return "OK";
    case Answer::Cancel:
        return "Cancel";
    case Answer::Yes:
        return "Yes";
    case Answer::No:
        return "No";
    case Answer::Retry:
        return "Retry";
    case Answer::Abort:
        return "Abort";
    case Answer::Ignore:
        return "Ignore";
    }
    return "";
}

} // namespace

Answer messageBox(const Message& message) {
    MessageBoxHook ask;
    {
        // Only the copying is locked. The hook runs afterwards, so it may call messageBox or
        // setMessageBoxHook itself without a deadlock, but a hook just replaced can still be
        // running.
        std::lock_guard lock(hook().access);
        ask = hook().ask;
    }
    return ask ? ask(message) : printMessage(message);
}

Answer printMessage(const Message& message) {
    std::string text = message.title.empty() ? message.text : message.title + ": " + message.text;
    // Shows which answer was taken: "Save: Overwrite? [No]".
    if (message.buttons != Buttons::Ok) text += std::string(" [") + nameOf(message.defaultAnswer) + "]";
    std::fprintf(stderr, "%s\n", readable(text).c_str());
    return message.defaultAnswer;
}

MessageBoxHook setMessageBoxHook(MessageBoxHook ask) {
    std::lock_guard lock(hook().access);
    std::swap(ask, hook().ask);
    return ask;
}

} // namespace platform
