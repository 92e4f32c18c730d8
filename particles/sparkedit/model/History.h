#pragma once

#include "platform/mfc/String.h"

#include <cstddef>
#include <deque>
#include <vector>

class PSE_Configuration;

// An effect as it was, in the bytes of its document.
using CEditorDocumentBackup = std::vector<unsigned char>;

// Undo and redo by whole documents: after each edit the effect is written into memory, and read back.
class PSE_History {
public:
    static constexpr std::size_t MaximumUndoCount = 16;

    // Forgets everything; the effect as it is now is where undo ends.
    void start(PSE_Configuration& effect);
    // After an edit. True when it changed something.
    bool checkpoint(PSE_Configuration& effect);

    // The scene and the object of the preview stay as they are.
    void undo(PSE_Configuration& effect) { move(effect, m_undo, m_redo); }
    void redo(PSE_Configuration& effect) { move(effect, m_redo, m_undo); }
    std::size_t getUndoCount() const { return m_undo.size(); }
    std::size_t getRedoCount() const { return m_redo.size(); }

private:
    struct Backup {
        CEditorDocumentBackup document;
        std::vector<unsigned> identities; // of its particles and emitters
    };
    using Backups = std::deque<Backup>; // the newest first
    static Backup storeEdits(PSE_Configuration& effect);
    void move(PSE_Configuration& effect, Backups& from, Backups& to);

    Backups m_undo, m_redo;
    Backup m_current;
};
