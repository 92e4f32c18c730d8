/*
 * Turns the message lists of one handler into the text that the editor shows, and splits such a
 * text into lines per list again. Both directions follow the same sequence of sections, fixed in
 * the constructor, so a text can only be read with the sections it was written with. Headlines
 * mark the borders and must be found unchanged and in order.
 */
#include "kavro/fsmeditor/HandlerText.h"

#include <algorithm>

// Wide enough for its colour to reach across the window.
static CString headlineOf(const CString& title) {
    // The title "Idle" makes "%%  Idle:", 9 characters, which get 191 blanks. From 100 characters
    // on nothing is added.
    constexpr int width = 200;
    const CString text = "%%  " + title + ":";
    return text.GetLength() < width / 2 ? text + CString(' ', width - text.GetLength()) : text;
}

// The states are taken from the machine once, here; when one is added, renamed or removed, a new
// object is needed. With two states there are five sections: title, before, the two states, after.
KV_HandlerText::KV_HandlerText(const E_FSM& fsm, const E_FSM::Name& handler) {
    constexpr COLORREF before = RGB(192, 224, 128), after = RGB(225, 192, 128), onState = RGB(255, 255, 160);
    m_sections.push_back(
        {headlineOf(CString("Upon Receiving: ") + handler.c_str()), RGB(192, 192, 192), Section::None, {}});
    // Animations have keyframes in place of states, and no lists before or after. Their keys are
    // used like state names in sendOnState.
    if (handler.starts_with("Animation(")) {
        for (const auto& [title, key] : {std::pair("Leaving 1st keyframe", "Leave1st"),
                                         {"Returning to 1st keyframe", "Enter1st"},
                                         {"Reaching 2nd keyframe", "Enter2nd"}})
            m_sections.push_back({headlineOf(title), onState, Section::OnState, key});
        return;
    }
    m_sections.push_back({headlineOf("Send Always Before"), before, Section::Before, {}});
    for (const E_FSM::Name& state : fsm.getStates())
        m_sections.push_back({headlineOf(state.c_str()), onState, Section::OnState, state});
    m_sections.push_back({headlineOf("Send Always After"), after, Section::After, {}});
}

// Compares the whole line, padding blanks included.
bool KV_HandlerText::isHeadline(const CString& line) const {
    return std::ranges::any_of(m_sections, [&](const Section& section) { return section.headline == line; });
}

CString KV_HandlerText::write(const E_FSM::MessageHandler& handler) const {
    CString text;
    for (const Section& section : m_sections) {
        text += section.headline + "\r\n";
        if (section.list == Section::None) continue;
        // A state without a list still gets its headline, so that messages can be typed below it
        // and read() finds the sections complete.
        if (const E_FSM::Messages* const messages = findList(handler, section))
            for (const E_FSM::Message& message : *messages) text += CString(message.m_text.c_str()) + "\r\n";
        text += "\r\n";
    }
    return text;
}

// Returns one list of lines per section, at the same index; the one for the title stays empty.
// Tokenize leaves out empty lines. False means that a headline is missing, altered or out of
// order, or that text stands above the first list.
bool KV_HandlerText::read(const CString& text, std::vector<std::vector<CString>>& lines) const {
    lines.clear();
    int position = 0;
    // The number of lists so far is also the index of the headline expected next. After the title
    // it is 1, so only "Send Always Before", or the first keyframe, can follow.
    for (CString line = text.Tokenize("\r\n", position); position >= 0;
         line = text.Tokenize("\r\n", position))
        if (lines.size() < m_sections.size() && line == m_sections[lines.size()].headline)
            lines.emplace_back();
        else if (lines.size() < 2) // nothing belongs to the title
            return false;
        else if (!CString(line).Trim().IsEmpty())
            lines.back().push_back(line);
    return lines.size() == m_sections.size();
}

// Null for the title and for a state that has no messages on record.
const E_FSM::Messages* KV_HandlerText::findList(const E_FSM::MessageHandler& handler,
                                                const Section& section) {
    if (section.list == Section::Before) return &handler.sendBefore;
    if (section.list == Section::After) return &handler.sendAfter;
    const auto found = handler.sendOnState.find(section.state);
    return section.list == Section::None || found == handler.sendOnState.end() ? nullptr : &found->second;
}

// An empty list is stored for a state only if it already has one, so reading an untouched text
// back adds no empty entries to the map. For the title nothing happens.
void KV_HandlerText::setList(E_FSM::MessageHandler& handler, const Section& section,
                             E_FSM::Messages messages) {
    if (section.list == Section::Before)
        handler.sendBefore = std::move(messages);
    else if (section.list == Section::After)
        handler.sendAfter = std::move(messages);
    else if (section.list == Section::OnState && (!messages.empty() || findList(handler, section)))
        handler.sendOnState[section.state] = std::move(messages);
}
