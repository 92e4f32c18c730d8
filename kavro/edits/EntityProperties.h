/*
 * Gives each group of settings a small struct that can be read, compared and set as one value.
 * KV_EntityPropertiesUndo, made for such a struct, serves as the undo operation, and the overloads
 * of KV_setProperties bring the values into an entity. Some of the structs are declared here,
 * while others come from the entities' own headers. A further group needs its struct and an
 * overload for it.
 */
#pragma once

#include "kavro/edits/PropertyUndo.h"
#include "outside/maths/Vector3.h"
#include "platform/mfc/String.h"
#include "scenedoc/entities/LevelEntityDynPointlight.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/TriggerProperties.h"

#include <string>

// Only references to these are used here, so their headers are needed just in the source file.
class KV_LevelEntityEnemy;
class KV_LevelEntityPortal;
class KV_LevelEntityVolLightingBox;

// What the property sheet changes of kinds that keep it in single members.
struct KV_EntityName {
    CString name;
    // Compares member by member, so a member added later takes part without further work.
    bool operator==(const KV_EntityName&) const = default;
};
struct KV_SharedDBName { // an enemy's skin, the type of an item, a flare
    std::string name;
    bool operator==(const KV_SharedDBName&) const = default;
};
struct KV_EnemyProperties {
    // Leaves both names empty; the other constructor takes them from an enemy. It is explicit, so
    // an enemy never turns into its properties unasked.
    KV_EnemyProperties() = default;
    explicit KV_EnemyProperties(const KV_LevelEntityEnemy& enemy);

    R_StringI group, useAnimation;
    bool operator==(const KV_EnemyProperties&) const = default;
};
struct KV_PortalProperties {
    KV_PortalProperties() = default;
    explicit KV_PortalProperties(const KV_LevelEntityPortal& portal);

    bool ignoredInBNC = false, alwaysClosed = false;
    bool operator==(const KV_PortalProperties&) const = default;
};
// Has no constructor of its own, so it can be filled with braces. The radius is apart from
// KV_PrefabSource, so setting one does not touch the other.
struct KV_PrefabProperties {
    double radius = 0;
    bool operator==(const KV_PrefabProperties&) const = default;
};
struct KV_VolLightingBoxProperties {
    KV_VolLightingBoxProperties() = default;
    explicit KV_VolLightingBoxProperties(const KV_LevelEntityVolLightingBox& box);

    // In the order of x, y and z of the box's size.
    double width = 0, height = 0, depth = 0;
    int resolution = 0;
    bool operator==(const KV_VolLightingBoxProperties&) const = default;
};

// The second argument alone picks the overload; the entity's kind is checked only when it runs.
void KV_setProperties(KV_LevelEntity& entity, const KV_EntityName& name);
void KV_setProperties(KV_LevelEntity& entity, const KV_SharedDBName& name);
void KV_setProperties(KV_LevelEntity& entity, const KV_DynPointlightProperties& properties);
void KV_setProperties(KV_LevelEntity& entity, const KV_EnemyProperties& properties);
void KV_setProperties(KV_LevelEntity& entity, const KV_PolygroupProperties& properties);
void KV_setProperties(KV_LevelEntity& entity, const KV_PortalProperties& properties);
void KV_setProperties(KV_LevelEntity& entity, const KV_PrefabProperties& properties);
void KV_setProperties(KV_LevelEntity& entity, const KV_PrefabSource& source);
void KV_setProperties(KV_LevelEntity& entity, const KV_RLightProperties& properties);
void KV_setProperties(KV_LevelEntity& entity, const KV_TriggerProperties& properties); // a mesh too
void KV_setProperties(KV_LevelEntity& entity, const KV_VolLightingBoxProperties& properties);

using KV_PrefabPropertiesUndo = KV_EntityPropertiesUndo<KV_PrefabProperties>;
using KV_PrefabSourceUndo = KV_EntityPropertiesUndo<KV_PrefabSource>;

// A name that was given in the tree. Messages and panes follow it back.
using KV_ChangeEntityNameUndo = KV_EntityPropertiesUndo<KV_EntityName>;
