#pragma once

#include "platform/services/MessageBox.h"

#include <deque>
#include <initializer_list>
#include <string>
#include <vector>

namespace testkit {

// Answers message boxes, in order, for as long as it lives; then the default answer. Keeps what the user
// would have seen.
class Messages {
public:
    explicit Messages(std::initializer_list<platform::Answer> answers = {}) : m_answers(answers) {
        m_outer = platform::setMessageBoxHook([this](const platform::Message& message) {
            texts.push_back(message.text);
            last = message;
            if (m_answers.empty()) return message.defaultAnswer;
            const platform::Answer answer = m_answers.front();
            m_answers.pop_front();
            return answer;
        });
    }
    ~Messages() { platform::setMessageBoxHook(m_outer); }
    Messages(const Messages&) = delete;
    Messages& operator=(const Messages&) = delete;

    std::vector<std::string> texts;
    platform::Message last;

private:
    std::deque<platform::Answer> m_answers;
    platform::MessageBoxHook m_outer;
};

} // namespace testkit
