/*
 * Links one object per level below itself and keeps at most one of them visible. executeAlways
 * passes through calculateLOD, which measures the distance to the scene's camera and sets the
 * VISIBLE flags anew. removeLODObject only asks the object to leave; the level itself is emptied
 * in objectRemoved.
 */
#include "outside/enginecore/scene/LODObject.h"

#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"

void P_LODObject::setLODObject(int level, P_BaseObject* object, float range) {
    removeLODObject(level);
    object->addTo(this);
    object->setFlag(VISIBLE, level == m_used);
    m_levels[level] = {object, range};
}

void P_LODObject::removeLODObject(int level) {
    if (m_levels[level].object) m_levels[level].object->remove();
}

void P_LODObject::objectRemoved(P_BaseObject* object) {
    for (int i = 0; i < getLevelCount(); ++i) {
        if (m_levels[i].object != object) continue;
        m_levels[i] = {};
        object->setFlag(VISIBLE, true);
        if (m_used == i) m_used = -1;
    }
}

int P_LODObject::calculateLOD() {
    P_Scene* const scene = getScene();
    if (!scene || !scene->getCamera()) return m_used;
    const P_BaseObject* const measured = m_findMeasured ? m_findMeasured() : nullptr;
    const float distance =
        ((measured ? measured : this)->getPosition() - scene->getCamera()->getPosition()).length();
    m_used = -1;
    for (int i = 0; i < getLevelCount(); ++i) {
        P_BaseObject* const object = m_levels[i].object;
        if (!object) continue;
        // The first range that holds the distance wins, its border included: with ranges 10 and
        // 50, a distance of 10 takes level 0, 30 takes level 1, and 60 leaves -1 with every object
        // hidden.
        if (m_used < 0 && distance <= m_levels[i].range) m_used = i;
        object->setFlag(VISIBLE, m_used == i);
    }
    return m_used;
}

bool P_LODObject::executeAlways() {
    calculateLOD();
    return true;
}
