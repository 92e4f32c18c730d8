#pragma once

#include "kavro/framework/KavroDoc.h"

#include <cstdint>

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
