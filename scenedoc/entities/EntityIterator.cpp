/*
 * Steps through a subtree in order, going down to first children and climbing back through the
 * parents.
 */
#include "scenedoc/entities/EntityIterator.h"

#include "scenedoc/entities/LevelEntity.h"

KV_PreIterator& KV_PreIterator::operator++() {
    if (end()) return *this;
    const KV_LevelEntity* entity = *m_at;
    if (!entity->getChildren().empty()) {
        m_list = &entity->getChildren();
        m_at = m_list->begin();
        return *this;
    }
    ++m_at;
    // Stops climbing at the starting list, so the walk never leaves the subtree.
    while (m_at == m_list->end() && m_list != m_children) { // a parent's last child: on behind the parent
        entity = entity->getParent();
        m_list = &entity->getParent()->getChildren();
        m_at = std::next(KV_EntityList::const_iterator(entity->m_inParent));
    }
    return *this;
}
