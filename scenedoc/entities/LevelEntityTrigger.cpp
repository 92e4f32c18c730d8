/*
 * Keeps a trigger's sphere and its properties in step and gives it a state machine with an
 * activation handler. The radius exists twice, in the sphere and in the properties, and passes
 * through setRadius or is copied back after loading so that both agree.
 */
#include "scenedoc/entities/LevelEntityTrigger.h"

#include "scenedoc/fsm/FSM.h"

// Takes the radius from a temporary because m_properties is not constructed until the base class
// is.
KV_LevelEntityTrigger::KV_LevelEntityTrigger()
    : KV_UISphereEntity(KV_TYPE_TRIGGER, KV_PICTURE_TRIGGER, KV_TriggerProperties().radius) {
    createFSM();
}

KV_LevelEntityTrigger::KV_LevelEntityTrigger(const KV_LevelEntityTrigger& other) : KV_UISphereEntity(other) {
    // The base copy comes from the other trigger while the properties here are fresh defaults, so
    // the sphere is set back to the default radius to match.
    setRadius(m_properties.radius);
    createFSM();
    createRenderer(&KV_EntityRendererFactory::createSphereRenderer);
}

KV_LevelEntity* KV_LevelEntityTrigger::clone() const { return R_new<KV_LevelEntityTrigger>(*this); }

void KV_LevelEntityTrigger::setTriggerProperties(const KV_TriggerProperties& properties) {
    m_properties = properties;
    setRadius(properties.radius);
}

void KV_LevelEntityTrigger::setRadius(double radius) {
    m_properties.radius = radius;
    KV_UISphereEntity::setRadius(radius);
}

void KV_LevelEntityTrigger::createFSM() {
    // Makes repeated calls harmless: the handler is added only together with a new state machine.
    if (hasFSM()) return;
    KV_UISphereEntity::createFSM();
    accessFSM()->createMessageHandler("T_Activate");
}

void KV_LevelEntityTrigger::saveEntitySpecificData(R_MemoryFile& file) const {
    KV_UISphereEntity::saveEntitySpecificData(file);
    m_properties.save(file);
}

void KV_LevelEntityTrigger::loadEntitySpecificData(R_MemoryFile& file) {
    KV_UISphereEntity::loadEntitySpecificData(file);
    m_properties.load(file);
    // The radius read by the sphere wins over whatever the properties' record left in this field.
    m_properties.radius = getRadius();
}
