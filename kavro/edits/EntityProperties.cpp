/*
 * Carries values between entities and the small property structs. The constructors read a struct
 * from an entity, and the overloads of KV_setProperties write one back, chosen by the type of the
 * struct. Except for the name, which suits every entity, they cast to the kind they need, and a
 * wrong kind throws std::bad_cast. None of them records an undo; that is up to the caller.
 */
#include "kavro/edits/EntityProperties.h"

#include "kavro/framework/KavroDoc.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "scenedoc/geometry/Mesh.h"

KV_EnemyProperties::KV_EnemyProperties(const KV_LevelEntityEnemy& enemy)
    : group(enemy.getGroup()), useAnimation(enemy.getCustomAnimationName()) {}

KV_PortalProperties::KV_PortalProperties(const KV_LevelEntityPortal& portal)
    : ignoredInBNC(portal.isIgnoredInBNC()), alwaysClosed(portal.isAlwaysClosed()) {}

KV_VolLightingBoxProperties::KV_VolLightingBoxProperties(const KV_LevelEntityVolLightingBox& box)
    : width(box.getSize().x), height(box.getSize().y), depth(box.getSize().z),
      resolution(box.getResolution()) {}

void KV_setProperties(KV_LevelEntity& entity, const KV_EntityName& name) { entity.setName(name.name, false); }

// Names that are not in the database stay as they are: the user has seen them.
void KV_setProperties(KV_LevelEntity& entity, const KV_SharedDBName& name) {
    dynamic_cast<KV_UISphereEntity&>(entity).setSharedDBName(name.name, false);
}

// The object is invalidated after the new values are in, so that what is rebuilt from it sees
// them.
void KV_setProperties(KV_LevelEntity& entity, const KV_DynPointlightProperties& properties) {
    dynamic_cast<KV_LevelEntityDynPointlight&>(entity).setDynLightProperties(properties);
    entity.invalidateObject(true);
}

void KV_setProperties(KV_LevelEntity& entity, const KV_EnemyProperties& properties) {
    auto& enemy = dynamic_cast<KV_LevelEntityEnemy&>(entity);
    enemy.setGroup(properties.group);
    enemy.setCustomAnimationName(properties.useAnimation);
}

void KV_setProperties(KV_LevelEntity& entity, const KV_PolygroupProperties& properties) {
    auto& group = dynamic_cast<KV_LevelEntityPolygonGroup&>(entity);
    // Read before the properties are replaced, as the old value is gone afterwards. The parent is
    // invalidated only when smoothing really changes: from true to true it is left alone.
    const bool wasSmooth = group.isSmooth();
    group.setPolygroupProperties(properties);
    if (wasSmooth != properties.smooth && group.getParent()) group.getParent()->invalidateObject(true);
}

void KV_setProperties(KV_LevelEntity& entity, const KV_PortalProperties& properties) {
    auto& portal = dynamic_cast<KV_LevelEntityPortal&>(entity);
    portal.setIgnoreInBNC(properties.ignoredInBNC);
    portal.setAlwaysClosed(properties.alwaysClosed);
}

void KV_setProperties(KV_LevelEntity& entity, const KV_PrefabProperties& properties) {
    dynamic_cast<KV_LevelEntityPrefab&>(entity).setRadius(properties.radius);
}

void KV_setProperties(KV_LevelEntity& entity, const KV_PrefabSource& source) {
    dynamic_cast<KV_LevelEntityPrefab&>(entity).setSource(source);
}

void KV_setProperties(KV_LevelEntity& entity, const KV_RLightProperties& properties) {
    dynamic_cast<KV_LevelEntityRadiosityLight&>(entity).setRLightProperties(properties);
    entity.invalidateObject(true);
}

// Triggers come in two forms, an entity of their own or a mesh with trigger properties. A mesh
// that is no trigger is left as it is and does not become one; its pointer is not touched.
void KV_setProperties(KV_LevelEntity& entity, const KV_TriggerProperties& properties) {
    if (auto* const trigger = dynamic_cast<KV_LevelEntityTrigger*>(&entity))
        trigger->setTriggerProperties(properties);
    else if (auto& mesh = dynamic_cast<KV_Mesh&>(entity); mesh.isTrigger())
        *mesh.m_pTriggerProperties = properties;
}

void KV_setProperties(KV_LevelEntity& entity, const KV_VolLightingBoxProperties& properties) {
    auto& box = dynamic_cast<KV_LevelEntityVolLightingBox&>(entity);
    // Width, height and depth are x, y and z, just as the constructor above reads them.
    box.setSize({properties.width, properties.height, properties.depth});
    box.setResolution(properties.resolution);
    box.invalidateObject(true);
}
