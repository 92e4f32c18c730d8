#pragma once

#include "kavro/fsmeditor/FSMEditUndo.h"
#include "kavro/fsmeditor/HandlerText.h"
#include "kavro/fsmeditor/MessageReader.h"

#include <memory>
#include <vector>

// A state machine while it is edited: a copy, and what happened meanwhile to names that the rest of the level
// knows. States, custom events and timers go by the kinds of KV_FSMEditUndo::SRename.
class KV_FSMEditSession {
public:
    using Name = E_FSM::Name;
    using Renames = std::vector<KV_FSMEditUndo::SRename>;

    KV_FSMEditSession(const E_FSM& fsm, KV_MessageReader& reader);

    E_FSM& accessFSM() { return *m_fsm; }
    KV_MessageReader& accessReader() { return m_reader; }
    std::unique_ptr<E_FSM> takeFSM() { return std::move(m_fsm); }
    // From the names before the session to those after it, each once; deleted ones have no new name.
    const Renames& getRenames() const { return m_renames; }

    // These refuse what the owner does not allow, and then change nothing.
    Name add(int kind);                      // its name, empty when refused
    bool remove(int kind, const Name& name); // asks when others refer to it
    bool rename(int kind, const Name& from, const Name& to);

    // The text of a handler becomes its messages, when all of it is right.
    bool storeText(const Name& handler, const KV_HandlerText& shown, const CString& text);

private:
    struct ItemKind;
    static const ItemKind& kindOf(int kind);

    bool mayUserAdd(int kind) const;
    bool isOfPrefab(const Name& name) const; // and the prefab is closed
    bool isReferredElsewhere(int kind, const Name& name) const;
    KV_FSMEditUndo::SRename* findRename(int kind, const Name& newName);

    std::unique_ptr<E_FSM> m_fsm;
    KV_MessageReader& m_reader;
    std::set<std::pair<int, Name>> m_added; // nobody else can know them yet
    Renames m_renames;
};
