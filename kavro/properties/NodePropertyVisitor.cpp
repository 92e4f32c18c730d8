/*
 * Moves the properties of each visited entity to the rows of the sheet and back. The same visit
 * methods serve both directions: on Fill, exchange() shows a value; on Apply, it takes an edited
 * one into a local copy, and change() compares that copy with the old state, keeps the old state
 * for undo and writes the new one. A visit deals with the general properties first and then with
 * those of the kind. Across visits the visitor gathers name faults, prefab radii and the number of
 * radiosity lights, so one visitor has to serve a whole sheet.
 */
#include "kavro/properties/NodePropertyVisitor.h"

#include "bedrock/System.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/ViewEvents.h"
#include "kavro/properties/NodeOptions.h"
#include "kavro/properties/PropertyViewer.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityAINode.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityFlare.h"
#include "scenedoc/entities/LevelEntityItem.h"
#include "scenedoc/entities/LevelEntityJumppoint.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "scenedoc/entities/NameValidator.h"

#include <limits>
#include <optional>

using namespace node_options;

namespace {

// What was given last, for the next new entity.
struct Defaults {
    // Each of these is empty until a sheet that uses defaults has been applied to a fitting
    // entity. They are shared by all visitors and last as long as the program runs.
    std::optional<KV_GeneralEntityProperties> general;
    std::optional<KV_DynPointlightProperties> pointlight;
    std::optional<KV_RLightProperties> radiosityLight;
    // Shared by enemies and triggers: what was applied to one is offered to the other.
    std::optional<R_StringI> useAnimation;
} defaults;

// Keeps zero out of the range of the radius rows. The suffix makes it the float nearest to
// 0.00001, so that a float at the lower end does not fall below the bound.
constexpr double smallestRadius = 0.00001f;

std::vector<CString> toChoices(const KV_SharedDB::Names& names) {
    std::vector<CString> choices;
    for (const R_StringI& name : names) choices.push_back(name.c_str());
    return choices;
}

// Decides for one entity what the Critical bit of the sheet decides for all together. With a
// prefab and a dynamic mesh on one sheet the row is there, but the dynamic mesh must not take its
// value.
bool canBeGameplayCritical(const KV_LevelEntity& entity) {
    if (const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(&entity)) {
        const auto* const polygons = dynamic_cast<const KV_LevelEntityMesh*>(&entity);
        // For a mesh that is no KV_LevelEntityMesh, polygons is null and being static is enough.
        return !mesh->isDynamic() && !(polygons && (polygons->isTrigger() || polygons->isRoom()));
    }
    return entity.getEntityId() == KV_TYPE_AI_NODE || entity.getEntityId() == KV_TYPE_PREFAB;
}

} // namespace

// The undo record is null if the viewer has none or one of another type. Changes are then made all
// the same, without being kept.
KV_NodePropertyACVisitor::KV_NodePropertyACVisitor(KV_PropertyViewer& viewer, Direction direction,
                                                   const KV_Selection& shown)
    : KV_OptionExchange(viewer.accessList(), direction), m_viewer(viewer), m_shown(shown),
      m_undo(dynamic_cast<KV_NodePropertiesUndo*>(viewer.getUndoRecord())) {
    const KV_SharedDB* const database = KV_SharedDB::instance();
    // The choices are needed for filling only. Without a database they stay empty.
    if (direction == Apply || !database) return;
    KV_LevelEntityEnemy::getSkinsArray(m_skins);
    KV_LevelEntityItem::getItemsArray(m_items);
    KV_LevelEntityFlare::getFlareArray(m_flares);
    m_useAnimations = toChoices(database->useAnimations);
    m_physicalMaterials = toChoices(database->physicalMaterials);
    m_soundEnvironments = toChoices(database->soundEnvironments);
}

// ------------------------------------------------------------------------------------------------------ rows

template <class String>
void KV_NodePropertyACVisitor::exchangeChoice(int id, String& value, const Choices& choices) {
    // Works on a CString copy and writes it back only after an edit, so an untouched row leaves
    // the value as it was.
    CString text = value.c_str();
    exchange(id, text, choices);
    if (isEdited(id)) value = text.GetString();
}

// For values that can be read but not changed here. Visits call it in both directions and leave it
// to isFilled() whether there is anything to show.
void KV_NodePropertyACVisitor::showText(int id, const char* text) {
    if (!isFilled(id)) return;
    m_list.addTextOption(id, text);
    disable({id});
}

// Does nothing on Apply. It only switches off: another entity that could use the row does not
// switch it on again here.
void KV_NodePropertyACVisitor::disable(std::initializer_list<int> ids) {
    if (m_direction == Fill)
        for (const int id : ids) m_list.enableOption(id, false);
}

template <class Properties> void
KV_NodePropertyACVisitor::change(KV_LevelEntity& entity, const Properties& old, const Properties& changed) {
    // Equal values end here, so an entity that nobody changed leaves no entry in the undo record.
    if (changed == old) return;
    // Has to come before the write, because old may refer to what the entity itself holds.
    if (m_undo) m_undo->keep(entity, old);
    KV_setProperties(entity, changed);
}

bool KV_NodePropertyACVisitor::usesDefaults() const { return m_viewer.getApplyDefaults(); }

// --------------------------------------------------------------------------------------------------- general

void KV_NodePropertyACVisitor::change(KV_LevelEntity& entity, const KV_GeneralEntityProperties& changed) {
    // Adds the list of last hidden entities to the general form of change(). Only a step from
    // visible to hidden counts, and only with an undo record.
    const KV_GeneralEntityProperties old = entity.getGeneralProperties();
    if (KV_Document* const document = entity.getDocument();
        document && m_undo && old.visible && !changed.visible) {
        // What one sheet hides is shown again together.
        if (!m_undo->knowsAny<KV_GeneralEntityProperties>()) document->resetLastHidden();
        document->addToLastHidden(&entity);
    }
    change(entity, old, changed);
}

// False means that the name was refused, and exchangeGeneral() then leaves the other general
// properties of this entity alone. True also covers the cases with nothing to do.
bool KV_NodePropertyACVisitor::exchangeName(KV_LevelEntity& entity) {
    // A click on a room takes all that stands in it as well, but nobody wants to give them its name.
    if (KV_HierarchyUtils::getFirstSelectedParent(&entity, &m_shown)) return true;
    const CString old = entity.getName();
    if (m_direction == Fill) {
        m_list.addTextOption(Name, old);
        return true;
    }
    CString name;
    // A name that stays the same is not checked again, so an entity can keep one that the
    // validator would refuse now.
    if (!isEdited(Name) || !m_list.getTextOption(Name, name) || name == old) return true;
    KV_NameValidator& validator = *KV_NameValidator::instance();
    if (validator.isValidEntityName(name.GetString()) && entity.setName(name, false)) {
        // Kept only once setName() has accepted the new name, so a refused one leaves no entry for
        // undo.
        if (m_undo) m_undo->keep(entity, KV_EntityName{old});
        return true;
    }
    // For the search, line breaks are put around both texts so that only whole lines match. If
    // "ab" has been collected, a fault "b" is still added, but a second "ab" is not.
    const std::string fault =
        R_STR("Not a valid entity name! %s", validator.getLastNameFaultDescription().c_str());
    // Of many entities most have the same.
    if (('\n' + m_errors + '\n').find('\n' + fault + '\n') == std::string::npos)
        m_errors += m_errors.empty() ? fault : '\n' + fault;
    m_list.focusOption(Name);
    return false;
}

// On Fill, the defaults are written to the entity first and the rows are then read from it, so the
// sheet shows what the entity has. On Apply, the name comes first, because a refused one ends the
// work on the general properties.
void KV_NodePropertyACVisitor::exchangeGeneral(KV_LevelEntity& entity) {
    if (m_direction == Fill && usesDefaults() && defaults.general) {
        // A copy, since the critical flag may differ from the default: an entity that cannot be
        // critical keeps its own flag, AI nodes and prefabs get false, and static meshes take the
        // default.
        KV_GeneralEntityProperties properties = *defaults.general;
        // Where the sheet does not ask for it, the kind of entity decides.
        if (!canBeGameplayCritical(entity))
            properties.gameplayCritical = entity.getGeneralProperties().gameplayCritical;
        else if (entity.getEntityId() == KV_TYPE_AI_NODE || entity.getEntityId() == KV_TYPE_PREFAB)
            properties.gameplayCritical = false;
        entity.setGeneralProperties(properties);
    }
    if (!exchangeName(entity)) return;
    KV_GeneralEntityProperties properties = entity.getGeneralProperties();
    // The row asks for the opposite of what the entity stores, hence the turn before and after. A
    // visible entity shows an empty box; ticking it gives hidden = true and visible = false.
    bool hidden = !properties.visible;
    exchange(Hidden, hidden);
    properties.visible = !hidden;
    exchange(ExcludeFromGame, properties.excludedFromGame);
    exchange(ExcludeFromLighting, properties.excludedFromLighting);
    exchange(ExportRegrouping, properties.exportRegroupingEnabled);
    if (canBeGameplayCritical(entity)) exchange(GameplayCritical, properties.gameplayCritical);
    if (m_direction == Fill) return;
    change(entity, properties);
    // Remembered even if nothing changed, but not after a refused name, which has returned above.
    if (usesDefaults()) defaults.general = properties;
}

// These kinds have no properties of their own here. An AI node differs only by the critical flag
// among the general ones.
void KV_NodePropertyACVisitor::visit(KV_LevelEntityAINode& node) { exchangeGeneral(node); }
void KV_NodePropertyACVisitor::visit(KV_LevelEntityFSM& machine) { exchangeGeneral(machine); }
void KV_NodePropertyACVisitor::visit(KV_LevelEntityJumppoint& point) { exchangeGeneral(point); }
void KV_NodePropertyACVisitor::visit(KV_LevelEntityWaypoint& point) { exchangeGeneral(point); }

// ---------------------------------------------------------------------------------------------------- lights

void KV_NodePropertyACVisitor::visit(KV_LevelEntityDynPointlight& light) {
    exchangeGeneral(light);
    if (m_direction == Fill && usesDefaults() && defaults.pointlight)
        KV_setProperties(light, *defaults.pointlight);
    // Read after the defaults were written, so that the rows show them.
    KV_DynPointlightProperties properties = light.getDynLightProperties();
    exchange(LightIntensity, properties.intensity, 0, 2000);
    exchange(LightFalloff, properties.falloff, 0, 2000);
    // The row works with a G_Color, which is coarser than the color of the light. Taking it back
    // without an edit would round the color, and change() would see a difference that nobody made.
    G_Color color(properties.color);
    exchangeColor(LightColor, color);
    if (isEdited(LightColor)) properties.color = G_FColor(color.r, color.g, color.b); // else it stays finer
    if (m_direction == Fill) return;
    // The light has not been written to yet, so its own properties are still the old ones.
    change(light, light.getDynLightProperties(), properties);
    if (usesDefaults()) defaults.pointlight = properties;
}

void KV_NodePropertyACVisitor::visit(KV_LevelEntityRadiosityLight& light) {
    exchangeGeneral(light);
    if (m_direction == Fill && usesDefaults() && defaults.radiosityLight)
        KV_setProperties(light, *defaults.radiosityLight);
    KV_RLightProperties properties = light.getRLightProperties();
    exchangeColor(RadiosityColor, properties.color);
    exchange(RadiosityIntensity, properties.intensity, 0, 2000);
    exchange(HotspotAngle, properties.hotspotAngle, 0, 180);
    exchange(FalloffAngle, properties.falloffAngle, 0, 180);
    // Not a property of the light, so the box starts empty each time. Ticked on Apply, it makes
    // the values of this light the default ones.
    bool isDefault = false;
    exchange(SetDefault, isDefault);
    if (m_direction == Fill) {
        // Counts over the whole sheet: the first light leaves the row on, the second switches it
        // off, as only one light can give the default.
        if (++m_radiosityLights > 1) disable({SetDefault});
        return;
    }
    change(light, light.getRLightProperties(), properties);
    if (usesDefaults()) defaults.radiosityLight = properties;
    if (isDefault && !(properties == KV_LevelEntityRadiosityLight::getDefaultRLightProperties())) {
        // Has to come before the assignment, while the old default values are still there to be
        // kept.
        if (m_undo) m_undo->keepDefaultLight();
        KV_LevelEntityRadiosityLight::getDefaultRLightProperties() = properties;
    }
}

void KV_NodePropertyACVisitor::visit(KV_LevelEntityVolLightingBox& box) {
    exchangeGeneral(box);
    KV_VolLightingBoxProperties properties(box);
    exchange(BoxWidth, properties.width, 0, 1000);
    exchange(BoxHeight, properties.height, 0, 1000);
    exchange(BoxDepth, properties.depth, 0, 1000);
    // The sizes may go down to 0, but the resolution starts at 1 and is limited above only by int.
    exchange(BoxResolution, properties.resolution, 1, std::numeric_limits<int>::max());
    if (m_direction == Apply) change(box, KV_VolLightingBoxProperties(box), properties);
}

// ---------------------------------------------------------------------------------------------------- meshes

void KV_NodePropertyACVisitor::exchangeMesh(KV_LevelEntity& entity, KV_MeshInterface& mesh) {
    // Both parameters are the same object, once as an entity and once through the interface that
    // meshes share.
    exchangeGeneral(entity);
    // The functions below are called when a box changes, by which time the visitor that filled the
    // sheet may be gone. They capture the list for that reason and must not use members of the
    // visitor.
    MFC_PropertyCtrl& list = m_list; // which lives longer than its rows
    // A box whose state cannot be read counts as off.
    const auto isOn = [&list](int id) {
        bool on = false;
        return list.getCheckOption(id, on) && on;
    };
    // The box hull depends on two boxes and so stands outside the loop. If collisions are switched
    // on while character collisions are off, the five rows become enabled and the box hull row
    // does not.
    const auto followCollisions = [&list, isOn](int) {
        const bool collisions = isOn(Collisions);
        for (const int id : {BulletCollisions, CharacterCollisions, BlockExplosions, ConvexHull, Elevator})
            list.enableOption(id, collisions);
        list.enableOption(BoxHull, collisions && isOn(CharacterCollisions));
    };
    // Need not look at Collisions, because the character box is itself disabled while that one is
    // off.
    const auto followCharacters = [&list, isOn](int) {
        list.enableOption(BoxHull, isOn(CharacterCollisions));
    };
    const auto followLightmaps = [&list, isOn](int) {
        list.enableOption(PointlightsAffect, isOn(UseLightmaps));
    };

    KV_MeshProperties properties = mesh.getMeshProperties();
    exchange(CastNoShadows, properties.castNoShadows);
    exchange(MeshRayTracing, properties.rayTracing);
    exchange(Collisions, properties.collisions, followCollisions);
    exchange(BulletCollisions, properties.bulletCollisions);
    exchange(CharacterCollisions, properties.characterCollisions, followCharacters);
    exchange(DoNotRender, properties.doNotRender);
    exchange(UseLightmaps, properties.useLightmaps, followLightmaps);
    exchange(PointlightsAffect, properties.pointlightsAffect);
    exchange(NoDecals, properties.noDecals);
    exchange(ContinuousUpdate, properties.continuousUpdate);
    exchange(BlockExplosions, properties.blockExplosions);
    exchange(Elevator, properties.elevator);
    exchangeChoice(PhysicalMaterial, properties.physicalMaterial, m_physicalMaterials);
    // The hull is asked for with the entity, so the answer can depend on more than the stored
    // properties. It is stored only after an edit; otherwise an answer worked out for the sheet
    // would become a setting.
    bool hull = properties.getBoundingBoxHull(&entity);
    exchange(BoxHull, hull);
    if (isEdited(BoxHull)) properties.setBoundingBoxHull(hull);
    exchange(ConvexHull, properties.generateConvexHull);

    const auto* const polygons = dynamic_cast<const KV_LevelEntityMesh*>(&entity);
    const bool isRoom = polygons && polygons->isRoom(), isTrigger = polygons && polygons->isTrigger();
    if (isRoom) exchangeChoice(SoundEnvironment, properties.soundEnvironment, m_soundEnvironments);
    // What follows concerns only the look of the rows, so Apply ends here.
    if (m_direction == Apply) {
        change(entity, mesh.getMeshProperties(), properties);
        return;
    }
    // A mesh can be more than one of these, and the first match wins: a dynamic room is shown as
    // "Room".
    showText(MeshType, isTrigger ? "Trigger" : isRoom ? "Room" : mesh.isDynamic() ? "Dynamic" : "Static");
    if (isRoom) disable({Collisions, BulletCollisions, CharacterCollisions});
    if (isTrigger) disable({CastNoShadows, Collisions});
    // Sets the first state of the rows by the same dependencies that the functions above keep up
    // later, so both have to change together. With collisions on and character collisions off,
    // only the box hull row is disabled here.
    if (!properties.collisions)
        disable({BulletCollisions, CharacterCollisions, BlockExplosions, ConvexHull, Elevator});
    if (!properties.collisions || !properties.characterCollisions) disable({BoxHull});
    if (!properties.useLightmaps) disable({PointlightsAffect});
}

void KV_NodePropertyACVisitor::visit(KV_LevelEntityMesh& mesh) {
    exchangeMesh(mesh, mesh);
    // The trigger properties are reached through a pointer, which is followed only if the mesh is
    // a trigger.
    if (mesh.isTrigger()) exchangeTrigger(mesh, *mesh.m_pTriggerProperties);
}

void KV_NodePropertyACVisitor::visit(KV_LevelEntityTriMesh& mesh) {
    exchangeMesh(mesh, mesh);
    showText(SourceFile, platform::shownName(mesh.getSourceFileName().c_str()).c_str());
    showText(SourceName, mesh.getSourceObjectName().c_str());
}

void KV_NodePropertyACVisitor::visit(KV_LevelEntityPolygonGroup& group) {
    exchangeGeneral(group);
    showText(PolygonCount, std::to_string(group.getSet().size()).c_str());
    KV_PolygroupProperties properties = group.getPolygroupProperties();
    // This flag is the one for lightmaps; geometry has smoothGeometry.
    exchange(SmoothLightmaps, properties.smooth);
    exchange(FreezeLightmaps, properties.freezeLightmaps);
    exchange(SmoothGeometry, properties.smoothGeometry);
    exchange(GroupRayTracing, properties.rayTracing);
    exchange(MaxEdge, properties.maxEdgeLength, 0, 10000);
    exchange(MaxAngle, properties.maxAngle, 0, 10000);
    if (m_direction == Apply) change(group, group.getPolygroupProperties(), properties);
}

void KV_NodePropertyACVisitor::visit(KV_LevelEntityPortal& portal) {
    exchangeGeneral(portal);
    KV_PortalProperties properties(portal);
    exchange(IgnoreInBNC, properties.ignoredInBNC);
    exchange(AlwaysClosed, properties.alwaysClosed);
    // A second snapshot of the portal serves as the old state, since the edits went into the first
    // one.
    if (m_direction == Apply) change(portal, KV_PortalProperties(portal), properties);
}

// --------------------------------------------------------------------------------------------------- prefabs

void KV_NodePropertyACVisitor::visit(KV_LevelEntityPrefab& prefab) {
    // Has to be a copy taken before exchangeGeneral() writes to the prefab. It shows below whether
    // the content must follow and whether the visibility has changed.
    const KV_GeneralEntityProperties before = prefab.getGeneralProperties();
    exchangeGeneral(prefab);
    showText(PrefabType, platform::shownName(prefab.getPrefabType().c_str()).c_str());
    KV_PrefabProperties properties{prefab.getRadius()};
    exchange(PrefabRadius, properties.radius, smallestRadius, 100);
    // The radius of a closed prefab can be seen but not edited.
    if (!prefab.isEditable()) disable({PrefabRadius});
    if (m_direction == Fill) return;

    change(prefab, KV_PrefabProperties{prefab.getRadius()}, properties);
    // An edited radius holds for the type and not just for this prefab. It is remembered here and
    // handed on by applyPrefabRadii().
    if (isEdited(PrefabRadius)) m_prefabRadii[prefab.getPrefabType()] = properties.radius;
    // The content is what the prefab is. A closed one is hidden and shown as a whole.
    const KV_GeneralEntityProperties& general = prefab.getGeneralProperties();
    KV_LevelEntity* const content = prefab.accessPrefabContent();
    if (!content || general == before) return;
    change(*content, general);
    // In an editable prefab the entities inside keep their own visibility. Changes other than
    // visibility go no deeper than the content entity.
    if (prefab.isEditable() || general.visible == before.visible) return;
    for (KV_PreIterator i = content->createIterator(); !i.end(); ++i) {
        // Only the visibility is replaced in each copy; the other general properties of the inner
        // entities stay. Going through change() makes each of them part of the undo record.
        KV_GeneralEntityProperties inside = (*i)->getGeneralProperties();
        inside.visible = general.visible;
        change(**i, inside);
    }
}

// To be called once, after all visits. If the radius of one type was set to 2, every prefab of
// that type in the level gets 2, on the sheet or not. For those that have it already, change()
// does nothing.
void KV_NodePropertyACVisitor::applyPrefabRadii(KV_KavroLevel& level) {
    if (m_prefabRadii.empty()) return;
    for (KV_PreIterator i = level.createIterator(); !i.end(); ++i) {
        auto* const prefab = dynamic_cast<KV_LevelEntityPrefab*>(*i);
        // An iterator, for which end() means both an entity that is no prefab and a type whose
        // radius was not edited.
        const auto radius = prefab ? m_prefabRadii.find(prefab->getPrefabType()) : m_prefabRadii.end();
        if (radius != m_prefabRadii.end())
            change(*prefab, KV_PrefabProperties{prefab->getRadius()}, KV_PrefabProperties{radius->second});
    }
}

// ------------------------------------------------------------------------------- what the game database
// names

// The editor's own preferences remember these defaults from one run to the next.
void KV_NodePropertyACVisitor::exchangeSharedName(KV_UISphereEntity& entity, int id, const Choices& choices,
                                                  CString& defaultName) {
    // defaultName refers to the preference itself, which is read here and overwritten on Apply. An
    // empty one is passed over, so the entity keeps the name it has.
    if (m_direction == Fill && usesDefaults() && !defaultName.IsEmpty())
        entity.setSharedDBName(defaultName.GetString(), false);
    // The wrapper gives the name a type of its own, by which change() can compare, keep and set it
    // like other properties.
    KV_SharedDBName name{entity.getSharedDBName()};
    exchangeChoice(id, name.name, choices);
    if (m_direction == Fill) return;
    change(entity, KV_SharedDBName{entity.getSharedDBName()}, name);
    if (usesDefaults()) defaultName = name.name.c_str();
}

void KV_NodePropertyACVisitor::visit(KV_LevelEntityItem& item) {
    exchangeGeneral(item);
    exchangeSharedName(item, ItemType, m_items, MFC_KavroApp::accessPreferences().defaultItem);
}

void KV_NodePropertyACVisitor::visit(KV_LevelEntityFlare& flare) {
    exchangeGeneral(flare);
    exchangeSharedName(flare, FlareName, m_flares, MFC_KavroApp::accessPreferences().defaultFlare);
}

// The skin has its default in the preferences, while the animation has one that lasts only for
// this run. Both are written to the enemy before its properties are read.
void KV_NodePropertyACVisitor::visit(KV_LevelEntityEnemy& enemy) {
    exchangeGeneral(enemy);
    exchangeSharedName(enemy, Skin, m_skins, MFC_KavroApp::accessPreferences().defaultSkin);
    if (m_direction == Fill && usesDefaults() && defaults.useAnimation)
        enemy.setCustomAnimationName(*defaults.useAnimation);
    KV_EnemyProperties properties(enemy);
    // The groups belong to the document and not to the shared database, so they come from the
    // first enemy filled and not from the constructor. While the list is empty, the next enemy
    // asks again.
    if (m_direction == Fill && m_groups.empty())
        for (const auto& [group, members] : enemy.getDocument()->getAICharacterGroups())
            m_groups.push_back(group.c_str());
    exchangeChoice(Group, properties.group, m_groups);
    exchangeChoice(UseAnimation, properties.useAnimation, m_useAnimations);
    if (m_direction == Fill) {
        m_list.addButtonOption(EditGroups, "Edit Groups", KV_EVENT_EDIT_GROUPS);
        return;
    }
    change(enemy, KV_EnemyProperties(enemy), properties);
    if (usesDefaults()) defaults.useAnimation = properties.useAnimation;
}

// Takes the properties by value, because trigger entities and trigger meshes hold them in
// different places. The rows edit this copy, and KV_setProperties() finds the way back for either.
void KV_NodePropertyACVisitor::exchangeTrigger(KV_LevelEntity& entity, KV_TriggerProperties properties) {
    const KV_TriggerProperties old = properties;
    if (m_direction == Fill && usesDefaults() && defaults.useAnimation) {
        properties.useAnimation = *defaults.useAnimation;
        KV_setProperties(entity, properties);
    }
    // A trigger mesh comes here too, through its own visit, but the radius row is for trigger
    // entities only.
    if (entity.getEntityId() == KV_TYPE_TRIGGER)
        exchange(TriggerRadius, properties.radius, smallestRadius, 100);
    exchange(PlayerTrigger, properties.playerTrigger);
    exchange(UseTrigger, properties.useTrigger);
    exchange(EnemyTrigger, properties.enemyTrigger);
    exchange(BulletTrigger, properties.bulletTrigger);
    exchange(LookAtTrigger, properties.lookAtTrigger);
    exchange(VisibilityTrigger, properties.visibilityTrigger);
    exchangeChoice(UseAnimation, properties.useAnimation, m_useAnimations);
    if (m_direction == Fill) return;
    // old was copied before the rows took their edits, so it is what undo has to bring back.
    change(entity, old, properties);
    if (usesDefaults()) defaults.useAnimation = properties.useAnimation;
}

void KV_NodePropertyACVisitor::visit(KV_LevelEntityTrigger& trigger) {
    exchangeGeneral(trigger);
    exchangeTrigger(trigger, trigger.getTriggerProperties());
}
