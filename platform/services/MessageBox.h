#pragma once

#include <functional>
#include <string>
#include <string_view>

// How libraries tell and ask the user something, whatever program they run in.
namespace platform {

enum class Buttons { Ok, OkCancel, YesNo, YesNoCancel, RetryCancel, AbortRetryIgnore };
enum class Icon { None, Information, Question, Warning, Error };
enum class Answer { Ok, Cancel, Yes, No, Retry, Abort, Ignore };

struct Message {
    std::string text;
    std::string title;
    Buttons buttons = Buttons::Ok;
    Icon icon = Icon::None;
    Answer defaultAnswer = Answer::Ok; // taken where nobody can be asked; must be one of the buttons
};

using MessageBoxHook = std::function<Answer(const Message&)>;

// Without a hook as printMessage.
Answer messageBox(const Message& message);
// Where nobody can be asked: prints on the error output and takes the default answer.
Answer printMessage(const Message& message);

// Returns the hook that was set before. Window programs install one that shows a box, tests one that answers.
MessageBoxHook setMessageBoxHook(MessageBoxHook hook);

} // namespace platform
