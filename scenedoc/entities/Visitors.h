/*
 * Brings an entity to the visitor code for its concrete kind without one base class that lists
 * every kind. A visitor inherits KV_AcyclicLevelVisitor and some KV_KindVisitor instances;
 * KV_accept looks for the instance that matches the static type of the entity and calls its visit.
 * Kinds that the visitor does not handle are passed over silently.
 */
#pragma once

// Reaching the concrete kind of an entity: a visitor derives from KV_AcyclicLevelVisitor and from the
// interfaces of the kinds that it cares about, and is handed to KV_LevelEntity::acceptACVisitor.
class KV_AcyclicLevelVisitor {
public:
    // The virtual function makes the class polymorphic, which the dynamic_cast in KV_accept
    // requires.
    virtual ~KV_AcyclicLevelVisitor() = default;
};

template <class Kind> class KV_KindVisitor {
public:
    virtual ~KV_KindVisitor() = default;
    virtual void visit(Kind& entity) = 0;
};

// What every kind's acceptACVisitor does.
template <class Kind> void KV_accept(KV_AcyclicLevelVisitor& visitor, Kind& entity) {
    // A cast across the visitor's bases: the two interfaces are unrelated, so the visitor must
    // inherit both publicly. A visitor for KV_LevelEntity alone gives null for a mesh passed as
    // KV_LevelEntityMesh, as each Kind has a separate interface.
    if (auto* wanted = dynamic_cast<KV_KindVisitor<Kind>*>(&visitor)) wanted->visit(entity);
}

// The aliases below need no complete types, so this header includes none of the entity headers.
class KV_LevelEntity;
class KV_KavroLevel;
class KV_LevelEntityAINode;
class KV_LevelEntityDynPointlight;
class KV_LevelEntityEnemy;
class KV_LevelEntityFSM;
class KV_LevelEntityFlare;
class KV_LevelEntityItem;
class KV_LevelEntityJumppoint;
class KV_LevelEntityMesh;
class KV_LevelEntityPlayer;
class KV_LevelEntityPolygonGroup;
class KV_LevelEntityPortal;
class KV_LevelEntityPrefab;
class KV_LevelEntityPrefabContent;
class KV_LevelEntityRadiosityLight;
class KV_LevelEntityTriMesh;
class KV_LevelEntityTrigger;
class KV_LevelEntityVolLightingBox;
class KV_LevelEntityWaypoint;

using KV_EntityACVisitor = KV_KindVisitor<KV_LevelEntity>;
using KV_LevelACVisitor = KV_KindVisitor<KV_KavroLevel>;
using KV_AINodeACVisitor = KV_KindVisitor<KV_LevelEntityAINode>;
using KV_DynPointlightACVisitor = KV_KindVisitor<KV_LevelEntityDynPointlight>;
using KV_EnemyACVisitor = KV_KindVisitor<KV_LevelEntityEnemy>;
using KV_FSMACVisitor = KV_KindVisitor<KV_LevelEntityFSM>;
using KV_FlareACVisitor = KV_KindVisitor<KV_LevelEntityFlare>;
using KV_ItemACVisitor = KV_KindVisitor<KV_LevelEntityItem>;
using KV_JumppointACVisitor = KV_KindVisitor<KV_LevelEntityJumppoint>;
using KV_MeshACVisitor = KV_KindVisitor<KV_LevelEntityMesh>;
using KV_PlayerACVisitor = KV_KindVisitor<KV_LevelEntityPlayer>;
using KV_PolygonGroupACVisitor = KV_KindVisitor<KV_LevelEntityPolygonGroup>;
using KV_PortalACVisitor = KV_KindVisitor<KV_LevelEntityPortal>;
using KV_PrefabACVisitor = KV_KindVisitor<KV_LevelEntityPrefab>;
using KV_PrefabContentACVisitor = KV_KindVisitor<KV_LevelEntityPrefabContent>;
using KV_RadiosityLightACVisitor = KV_KindVisitor<KV_LevelEntityRadiosityLight>;
using KV_TriMeshACVisitor = KV_KindVisitor<KV_LevelEntityTriMesh>;
using KV_TriggerACVisitor = KV_KindVisitor<KV_LevelEntityTrigger>;
using KV_VolLightingBoxACVisitor = KV_KindVisitor<KV_LevelEntityVolLightingBox>;
using KV_WaypointACVisitor = KV_KindVisitor<KV_LevelEntityWaypoint>;
