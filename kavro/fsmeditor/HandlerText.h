#pragma once

#include "platform/mfc/String.h"
#include "platform/windows/Types.h"
#include "scenedoc/fsm/FSM.h"

#include <vector>

// How a handler stands in the message editor: a headline for each of its lists, and the messages below. What
// stands where follows from the order of the headlines, since a state may have any name.
class KV_HandlerText {
public:
    struct Section {
        CString headline;
        COLORREF color;
        enum List { None /* the title */, Before, OnState, After } list;
        E_FSM::Name state; // the key of OnState
    };

    KV_HandlerText() = default;
    KV_HandlerText(const E_FSM& fsm, const E_FSM::Name& handler);

    const std::vector<Section>& getSections() const { return m_sections; }
    bool isHeadline(const CString& line) const;
    CString write(const E_FSM::MessageHandler& handler) const; // lines end in "\r\n"
    // The lines of each section but the blank ones. False when a headline is missing.
    bool read(const CString& text, std::vector<std::vector<CString>>& lines) const;

    // Null when the handler has no such list.
    static const E_FSM::Messages* findList(const E_FSM::MessageHandler& handler, const Section& section);
    static void setList(E_FSM::MessageHandler& handler, const Section& section, E_FSM::Messages messages);

private:
    std::vector<Section> m_sections;
};
