#include "kavro/framework/UndoStack.h"

#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/SelectionUndo.h"

#include <algorithm>

KV_UndoStack::~KV_UndoStack() { clear(); }

void KV_UndoStack::push(KV_UndoOperation* operation) {
    if (!operation) return;
    m_operations.push_back(operation);
    m_changed = true;
    if (!m_openMacros.empty()) {
        ++m_openMacros.back()->count;
        m_openMacros.back()->isWork |= operation->isWork;
    } else {
        ++m_steps;
        trim();
    }
}

void KV_UndoStack::beginMacro() { m_openMacros.push_back(R_new<KV_UndoMacro>()); }

void KV_UndoStack::endMacro(KV_Command* label) {
    if (m_openMacros.empty()) return;
    KV_UndoMacro* const macro = m_openMacros.back();
    m_openMacros.pop_back();
    macro->command = label;
    push(macro);
}

void KV_UndoStack::cancelMacro() {
    if (m_openMacros.empty()) return;
    KV_UndoMacro* const macro = m_openMacros.back();
    m_openMacros.pop_back();
    // The macros around it have not counted what is taken out now.
    const std::vector<KV_UndoMacro*> around = std::exchange(m_openMacros, {});
    macro->undo();
    m_openMacros = around;
    // Nobody hears of a step that never was, but what had gone for a while is another object to those who
    // show it.
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) document->notifyDocObservers(nullptr);
}

void KV_UndoStack::pushSelectionUndo() { push(createSelectionUndo()); }

KV_UndoOperation* KV_UndoStack::popLast(bool keepStepCount) {
    m_changed = false;
    if (m_operations.empty()) return nullptr;
    KV_UndoOperation* const operation = m_operations.back();
    m_operations.pop_back();
    if (!m_openMacros.empty() && --m_openMacros.back()->count <= 0) {
        m_openMacros.back()->destroy();
        m_openMacros.pop_back();
    }
    if (m_openMacros.empty() && !keepStepCount && m_steps > 0) --m_steps;
    return operation;
}

KV_UndoOperation* KV_UndoStack::getLastOperation() const {
    const auto found =
        std::find_if(m_operations.rbegin(), m_operations.rend(),
                     [](KV_UndoOperation* operation) { return !dynamic_cast<KV_UndoMacro*>(operation); });
    return found == m_operations.rend() ? nullptr : *found;
}

// Operations are destroyed newest first, as they would be undone: a later one may refer to what an earlier
// one keeps.
void KV_UndoStack::clear() {
    for (std::vector<KV_UndoOperation*> operations = std::exchange(m_operations, {}); !operations.empty();
         operations.pop_back())
        operations.back()->destroy();
    for (KV_UndoMacro* macro : std::exchange(m_openMacros, {})) macro->destroy();
    m_steps = 0;
}

// The oldest steps go, each as a whole: an operation, or a macro with the operations before it.
void KV_UndoStack::trim() {
    if (m_steps <= WorkLimit) return;
    int steps = 0, work = 0, inside = 0;
    for (auto i = m_operations.rbegin(); i != m_operations.rend(); ++i) {
        if (inside > 0) {
            --inside;
        } else {
            work += (*i)->isWork;
            if (work > WorkLimit || steps == Limit) {
                std::for_each(i, m_operations.rend(),
                              [](KV_UndoOperation* operation) { operation->destroy(); });
                m_operations.erase(m_operations.begin(), i.base());
                m_steps = steps;
                return;
            }
            ++steps;
        }
        if (const auto* const macro = dynamic_cast<const KV_UndoMacro*>(*i)) inside += macro->count;
    }
}

void KV_UndoMacro::undo() {
    if (MFC_KavroDoc* const document = MFC_KavroDoc::getActive()) {
        const int operations = count;
        for (int i = 0; i < operations; ++i)
            if (KV_UndoOperation* const operation = document->getUndoStack()->popLast(true))
                operation->undo();
    }
    destroy();
}
