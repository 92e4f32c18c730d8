#pragma once

#include "bedrock/Memory.h"

#include <cstdint>
#include <utility>
#include <vector>

class KV_Command;

// One change that can be taken back. Records are made before anything changes and filled while it does.
class KV_UndoOperation {
public:
    explicit KV_UndoOperation(KV_Command* command = nullptr) : command(command) {}
    KV_UndoOperation(const KV_UndoOperation&) = delete;
    KV_UndoOperation& operator=(const KV_UndoOperation&) = delete;
    virtual ~KV_UndoOperation() = default;

    virtual void undo() = 0; // takes the change back, then destroys the record
    virtual void destroy() { R_delete(this); }

    KV_Command* command; // names the step in the menu; may be null
    bool isWork = true;  // false for what only selects, shows or plays something: it takes no place from work
    // Tells it from all others, whatever is made in its place once it is gone.
    const std::uint64_t number = ++s_made;

private:
    static inline std::uint64_t s_made = 0;
};

// Stands behind the operations that are undone with it.
class KV_UndoMacro : public KV_UndoOperation {
public:
    KV_UndoMacro() { isWork = false; } // unless something in it is
    void undo() override;

    int count = 0; // operations, where an inner macro counts as one
};

// The steps of one document that can be undone, oldest first.
class KV_UndoStack {
public:
    KV_UndoStack() = default;
    KV_UndoStack(const KV_UndoStack&) = delete;
    KV_UndoStack& operator=(const KV_UndoStack&) = delete;
    ~KV_UndoStack();

    void push(KV_UndoOperation* operation); // takes it over; null is ignored
    void pushSelectionUndo();

    KV_UndoOperation*
    popLast(bool keepStepCount = false); // the newest operation is the caller's; null when empty
    bool isEmpty() const { return m_operations.empty(); }
    KV_UndoOperation* getLast() const { return isEmpty() ? nullptr : m_operations.back(); }
    // Another one than before when something has changed the document in the meantime; 0 when empty.
    std::uint64_t getLastNumber() const { return isEmpty() ? 0 : getLast()->number; }
    KV_UndoOperation* getLastOperation() const;  // that is no macro
    bool isChanged() const { return m_changed; } // by a push, not an undo
    int getStepCount() const { return m_steps; }
    int getMacroDepth() const { return static_cast<int>(m_openMacros.size()); }

    void clear(); // destroys all without undoing, and drops open macros

private:
    friend class KV_UndoScope;
    static constexpr int WorkLimit = 10, Limit = 100; // steps of work, and all

    void beginMacro();
    // These are ignored when none is open: the history may have been cleared meanwhile.
    void endMacro(KV_Command* label);
    void cancelMacro(); // undoes what the innermost one holds, and leaves no step
    void trim();

    std::vector<KV_UndoOperation*> m_operations;
    std::vector<KV_UndoMacro*> m_openMacros;
    int m_steps = 0;
    bool m_changed = false;
};

// For the length of a scope one step: what is pushed meanwhile is undone together.
class KV_UndoScope {
public:
    KV_UndoScope(KV_UndoStack* stack, KV_Command* label) : m_stack(stack), m_label(label) {
        m_stack->beginMacro();
    }
    ~KV_UndoScope() {
        if (m_stack) m_stack->endMacro(m_label);
    }
    KV_UndoScope(const KV_UndoScope&) = delete;
    KV_UndoScope& operator=(const KV_UndoScope&) = delete;

    // Takes back what has been pushed, when the change has failed. That leaves no step.
    void cancel() { std::exchange(m_stack, nullptr)->cancelMacro(); }

private:
    KV_UndoStack* m_stack;
    KV_Command* m_label;
};
