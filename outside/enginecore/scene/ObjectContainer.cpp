/*
 * Empties a container from the front; each remove() must move m_firstObject on, or the loop would
 * not end.
 */
#include "outside/enginecore/scene/ObjectContainer.h"

#include "outside/enginecore/scene/BaseObject.h"

void P_ObjectContainer::removeAll() {
    while (m_firstObject) m_firstObject->remove();
}
