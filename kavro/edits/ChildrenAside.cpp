/*
 * Moves unselected children out of the way for the lifetime of an object and puts them back in its
 * destructor, with the hierarchy listener switched off during both moves.
 */
#include "kavro/edits/ChildrenAside.h"

#include "kavro/edits/RelationUndo.h"
#include "kavro/edits/SelectionUtils.h"
#include "scenedoc/document/Scenedoc.h"

namespace {

class Unheard {
public:
    Unheard() { KV_Scenedoc::setHierarchyManagerInterface(nullptr); }
    ~Unheard() { KV_Scenedoc::setHierarchyManagerInterface(m_listener); }
    Unheard(const Unheard&) = delete;
    Unheard& operator=(const Unheard&) = delete;

private:
    // Initialised before the constructor's body runs, so the listener is kept before it is
    // replaced by null.
    KV_HierarchyManagerInterface* const m_listener = KV_Scenedoc::getHierarchyManagerInterface();
};

} // namespace

KV_ChildrenAside::KV_ChildrenAside(const KV_Selection& selection, bool pullUp) {
    const Unheard unheard;
    m_moved = KV_SelectionUtils::selectNonSelectedChildren(&selection, pullUp);
}

KV_ChildrenAside::~KV_ChildrenAside() {
    if (!m_moved) return;
    const Unheard unheard;
    m_moved->restore();
    m_moved->destroy();
}
