#pragma once

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"

#include <cstdint>

// What a key does to one thing while it is held is one step to undo: ten would push out all that was there.
class KV_Series {
public:
    bool continues(const KV_UndoStack& undoStack, const void* thing) const {
        const MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
        return frame && frame->isKeyHeld() && undoStack.isChanged() && undoStack.getLastNumber() == m_step &&
               m_thing == thing;
    }
    void goOn(const KV_UndoStack& undoStack, const void* thing) { // after each change
        m_step = undoStack.getLastNumber();
        m_thing = thing;
    }

private:
    std::uint64_t m_step = 0;
    const void* m_thing = nullptr;
};

// Runs an edit that is no command: a click or a drag of a tool, or what a pane does by itself. However it
// ends, when it has left a step to undo the level counts as changed, and the panes hear of it. While a tool
// drags, they have nothing new to show.
template <class Function> void KV_runEdit(MFC_KavroDoc* document, bool tellsPanes, Function&& act) {
    const std::uint64_t newestStep = document->getUndoStack()->getLastNumber();
    const auto finish = [&] {
        if (document != MFC_KavroDoc::getActive()) return;
        const bool isChanged = document->getUndoStack()->getLastNumber() != newestStep;
        if (isChanged) document->markChanged();
        document->endStep(isChanged && tellsPanes);
    };
    try {
        act();
    } catch (...) {
        finish();
        throw;
    }
    finish();
}
