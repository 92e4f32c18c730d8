/*
 * Sets the shared state that reading depends on for one kind of source, and puts it back to that
 * of a whole level at the end, also when an exception ends the scope.
 */
#include "scenedoc/document/LoadScope.h"

#include "scenedoc/entities/ExitDestinationPointerDeserializer.h"
#include "scenedoc/fsm/FSMChangeManager.h"
#include "scenedoc/geometry/Polygon.h"

KV_LoadScope::KV_LoadScope(Source source) { set(source); }
// m_problems is destroyed after this body, so its message appears when the state is already reset.
KV_LoadScope::~KV_LoadScope() { set(Level); }

void KV_LoadScope::set(Source source) {
    KV_Polygon::s_bLightmapIDsAreValidAtLoadTime = source == Level;
    KV_Polygon::m_suiRunningDocIndex = 0; // the oldest polygons are numbered as they are read
    KV_ExitDestinationPointerDeserializer::instance()->reset();
    KV_FSMChangeManager::g_mapLevelEntityDeSerialisationMap.clear();
    KV_FSMChangeManager* const machines = KV_FSMChangeManager::instance();
    source == Prefab ? machines->startPrefabDeSerialisation() : machines->stopPrefabDeSerialisation();
}
