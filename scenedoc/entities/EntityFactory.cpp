/*
 * Makes entities by cloning a prototype for the type number, and translates between numbers and
 * names. A table lists the built-in kinds; the first request for a kind makes its prototype, which
 * is kept for later requests. A registered prototype is found before the table is asked, so it
 * decides what gets cloned, while names come from the table alone.
 */
#include "scenedoc/entities/EntityFactory.h"

#include "platform/mfc/MessageBox.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityAINode.h"
#include "scenedoc/entities/LevelEntityDynPointlight.h"
#include "scenedoc/entities/LevelEntityEnemy.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityFlare.h"
#include "scenedoc/entities/LevelEntityItem.h"
#include "scenedoc/entities/LevelEntityJumppoint.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPlayer.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"
#include "scenedoc/entities/LevelEntityTrigger.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"

namespace {

struct Kind {
    int typeId;
    const char* name; // "" for kinds that people never create
    std::unique_ptr<KV_LevelEntity> (*make)();
    const char* databaseMissing = nullptr; // for kinds that stand for a record of the shared game database
};

// Gives every class a plain function of the same type, so that the table can hold it. No entity is
// made until a row's function is called.
template <class Entity> std::unique_ptr<KV_LevelEntity> make() { return std::make_unique<Entity>(); }

const Kind kinds[] = {
    {KV_TYPE_MESH, "Mesh", make<KV_LevelEntityMesh>},
    {KV_TYPE_LEVEL, "", make<KV_KavroLevel>},
    {KV_TYPE_PREFAB, "Prefab", make<KV_LevelEntityPrefab>},
    {KV_TYPE_FSM, "FSM", make<KV_LevelEntityFSM>},
    {KV_TYPE_TRIGGER, "Trigger", make<KV_LevelEntityTrigger>},
    {KV_TYPE_WAYPOINT, "Waypoint", make<KV_LevelEntityWaypoint>},
    {KV_TYPE_JUMPPOINT, "Jumppoint", make<KV_LevelEntityJumppoint>},
    {KV_TYPE_ITEM, "Level_Item", make<KV_LevelEntityItem>,
     "Can't create level item, because shared database is not set!"},
    {KV_TYPE_ENEMY, "Enemy", make<KV_LevelEntityEnemy>,
     "Can't create enemy, because shared database is not set!"},
    {KV_TYPE_DYN_POINTLIGHT, "Dynamic_Pointlight", make<KV_LevelEntityDynPointlight>},
    {KV_TYPE_POLYGON_GROUP, "Polygroup", make<KV_LevelEntityPolygonGroup>},
    {KV_TYPE_RADIOSITY_LIGHT, "Radiosity_Light", make<KV_LevelEntityRadiosityLight>},
    {KV_TYPE_PORTAL, "Portal", make<KV_LevelEntityPortal>},
    {KV_TYPE_PREFAB_CONTENT, "", make<KV_LevelEntityPrefabContent>},
    {KV_TYPE_PLAYER, "", make<KV_LevelEntityPlayer>},
    {KV_TYPE_TRI_MESH, "Triangle_Mesh", make<KV_LevelEntityTriMesh>},
    {KV_TYPE_AI_NODE, "AIN", make<KV_LevelEntityAINode>},
    {KV_TYPE_FLARE, "Flare", make<KV_LevelEntityFlare>,
     "Can't create flare, because shared database is not set!"},
    {KV_TYPE_VOL_LIGHTING_BOX, "Volume_Lighting_Box", make<KV_LevelEntityVolLightingBox>},
};

// Null for a number without a row; callers have to check.
const Kind* findKind(int typeId) {
    for (const Kind& kind : kinds)
        if (kind.typeId == typeId) return &kind;
    return nullptr;
}

} // namespace

KV_EntityFactory* KV_EntityFactory::instance() {
    // Made at the first call and kept until the program ends, together with its prototypes.
    static KV_EntityFactory factory;
    return &factory;
}

KV_LevelEntity* KV_EntityFactory::createEntity(int typeId, KV_Document* document) {
    auto prototype = m_prototypes.find(typeId);
    // The database is checked only on the way to a first prototype. Once that exists, further
    // entities of the kind are made without asking again.
    if (prototype == m_prototypes.end()) {
        const Kind* kind = findKind(typeId);
        if (!kind) return nullptr;
        // Tries to open the database before giving up. A failure stores no prototype, so the next
        // request tries again.
        if (kind->databaseMissing && !KV_SharedDB::instance() && !KV_SharedDB::createInstance()) {
            AfxMessageBox(kind->databaseMissing);
            return nullptr;
        }
        prototype = m_prototypes.emplace(typeId, kind->make()).first;
    }
    KV_LevelEntity* entity = prototype->second->clone();
    // Set on the clone, because one prototype serves entities of different documents.
    entity->setDocument(document);
    return entity;
}

void KV_EntityFactory::registerEntity(int typeId, const KV_LevelEntity& prototype) {
    // Stores a clone, so the caller keeps its own object. A former prototype is deleted, and a
    // number that the table lacks works too.
    m_prototypes[typeId].reset(prototype.clone());
}

std::string KV_EntityFactory::getEntityTypeName(int typeId) const {
    const Kind* kind = findKind(typeId);
    // An empty name therefore means either an unknown number or a kind that people do not create.
    return kind ? kind->name : "";
}

int KV_EntityFactory::getEntityType(const std::string& name) const {
    for (const Kind& kind : kinds)
        if (!name.empty() && name == kind.name) return kind.typeId;
    return 0;
}
