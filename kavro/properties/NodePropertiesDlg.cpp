/*
 * Builds one property sheet for a mixed set of level entities and carries the edited values back
 * to them. Each entity is reduced to a set of bits, the bits of all are united, and a fixed table
 * of rows is filtered by the result. The values are moved by a KV_NodePropertyACVisitor, which
 * visits the entities in Fill direction once the rows are there and in Apply direction when the
 * sheet is applied. The command at the end chooses between the portal, the selection and the
 * entity under the mouse, gives the viewer a new undo record and shows the sheet.
 */
#include "kavro/properties/NodePropertiesDlg.h"

#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/KavroView.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/properties/NodeOptions.h"
#include "kavro/properties/NodePropertyVisitor.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/fsm/FSMChangeManager.h"
#include "scenedoc/geometry/Polygon.h"

using namespace node_options;

namespace {

// What stands among the entities of the sheet, as far as rows depend on it.
enum Contents : unsigned {
    // One bit for each value, so that several entities can be united with | and a row can ask for
    // more than one kind.
    Enemy = 1 << 0,
    Item = 1 << 1,
    Pointlight = 1 << 2,
    TriggerEntity = 1 << 3,
    TriggerMesh = 1 << 4,
    PolygonGroup = 1 << 5,
    RadiosityLight = 1 << 6,
    Prefab = 1 << 7,
    Portal = 1 << 8,
    AINode = 1 << 9,
    Flare = 1 << 10,
    LightingBox = 1 << 11,
    Mesh = 1 << 12, // of triangles too
    TriMesh = 1 << 13,
    Dynamic = 1 << 14,
    BelowDynamic = 1 << 15,
    // Static and dynamic rooms alike. No row asks for this bit; complete() tests it to hold back
    // WithBoxHull and Critical.
    Room = 1 << 16,
    // These follow from the others.
    StaticRoom = 1 << 17,
    WithBoxHull = 1 << 18,
    Critical = 1 << 19,
    Always = 1 << 20
};

// Goes by the kind alone. What depends on the state of a mesh is added by the overload for
// entities.
unsigned contentsOf(KV_EntityTypeId kind) {
    switch (kind) {
    case KV_TYPE_MESH:
        return Mesh;
    case KV_TYPE_TRI_MESH:
        // Carries Mesh as well, so that a triangle mesh gets the groups of all meshes and its own
        // one.
        return Mesh | TriMesh;
    case KV_TYPE_ENEMY:
        return Enemy;
    case KV_TYPE_ITEM:
        return Item;
    case KV_TYPE_DYN_POINTLIGHT:
        return Pointlight;
    case KV_TYPE_TRIGGER:
        return TriggerEntity;
    case KV_TYPE_POLYGON_GROUP:
        return PolygonGroup;
    case KV_TYPE_RADIOSITY_LIGHT:
        return RadiosityLight;
    case KV_TYPE_PREFAB:
        return Prefab;
    case KV_TYPE_PORTAL:
        return Portal;
    case KV_TYPE_AI_NODE:
        return AINode;
    case KV_TYPE_FLARE:
        return Flare;
    case KV_TYPE_VOL_LIGHTING_BOX:
        return LightingBox;
    case KV_TYPE_LEVEL:
    case KV_TYPE_FSM:
    case KV_TYPE_WAYPOINT:
    case KV_TYPE_JUMPPOINT:
    case KV_TYPE_PREFAB_CONTENT:
    case KV_TYPE_PLAYER:
        break; // no rows of their own
    }
    return 0;
}

// Adds to the bits of the kind what the state of this one entity tells. A KV_TYPE_MESH that is a
// static room without a dynamic parent gives Mesh | Room | StaticRoom.
unsigned contentsOf(const KV_LevelEntity& entity) {
    unsigned contents = contentsOf(entity.getEntityId());
    if (const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(&entity)) {
        // A dynamic mesh is not asked for a dynamic parent, so one entity never sets both bits.
        // The union over a whole sheet may have both.
        if (mesh->isDynamic())
            contents |= Dynamic;
        else if (KV_HierarchyUtils::getFirstDynamicParentOrSelf(&entity))
            contents |= BelowDynamic;
    }
    if (const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(&entity)) {
        if (mesh->isTrigger()) contents |= TriggerMesh;
        if (mesh->isRoom()) contents |= mesh->isDynamic() ? Room : Room | StaticRoom;
    }
    return contents;
}

// Needs the finished union of all entities, because one of them can take a row away from the
// others. A plain static mesh alone ends with Mesh, Always, WithBoxHull and Critical; with a
// dynamic mesh beside it, Mesh | Dynamic gains nothing but Always.
unsigned complete(unsigned contents) {
    contents |= Always;
    if (contents & Mesh && !(contents & (Dynamic | BelowDynamic | Room))) contents |= WithBoxHull;
    const bool staticMesh = contents & Mesh && !(contents & (Dynamic | TriggerEntity | TriggerMesh | Room));
    // Triangle meshes are held back by Dynamic alone. With a static room beside one, the sheet
    // still gets Critical, but not WithBoxHull.
    const bool staticTriMesh = contents & TriMesh && !(contents & Dynamic);
    // An AI node or a prefab brings the row whatever else is on the sheet. The visitor then
    // decides for each entity whether it takes part.
    if (contents & (AINode | Prefab) || staticMesh || staticTriMesh) contents |= Critical;
    return contents;
}

// A group, or a row in it, and what it is there for.
struct Row {
    // The leading blanks are the indentation on the sheet.
    const char* label;
    // An id of node_options, by which the visitor finds the row again, or GroupHeader.
    int id;
    // Bits of Contents. One that the sheet has too is enough.
    unsigned shownFor;
};
// No id of a row may have this value, since addRows() tells headers from rows by it alone.
constexpr int GroupHeader = -1;
// The order here is the order on the sheet. Each line is tested by itself, so a header has to come
// up whenever one of its rows does, or the row would land in the group above. The animation group
// asks for triggers and enemies in both its lines for that reason.
constexpr Row rows[] = {
    {"General", GroupHeader, Always},
    {"   Name", Name, Always},
    {"   Hidden", Hidden, Always},
    {"   Exclude from Game", ExcludeFromGame, Always},
    {"   Exclude from Lighting", ExcludeFromLighting, Always},
    {"   Enable Export Regrouping", ExportRegrouping, Always},
    {"   Gameplay Critical", GameplayCritical, Critical},
    {"Enemy", GroupHeader, Enemy},
    {"   Group", Group, Enemy},
    {"", EditGroups, Enemy},
    {"   Skin", Skin, Enemy},
    {"Level Item", GroupHeader, Item},
    {"   Type", ItemType, Item},
    {"Dynamic Light", GroupHeader, Pointlight},
    {"   Intensity", LightIntensity, Pointlight},
    {"   Falloff", LightFalloff, Pointlight},
    {"   Color", LightColor, Pointlight},
    {"BNC", GroupHeader, Mesh},
    {"   Cast No Shadows", CastNoShadows, Mesh},
    {"   Ray Tracing", MeshRayTracing, Mesh},
    {"Physics", GroupHeader, Mesh},
    {"   Collisions", Collisions, Mesh},
    {"       Bullet Collisions", BulletCollisions, Mesh},
    {"       Character Collisions", CharacterCollisions, Mesh},
    {"       Block Explosions", BlockExplosions, Dynamic},
    {"       Generate Convex Hull", ConvexHull, Dynamic | BelowDynamic},
    {"       Elevator", Elevator, Dynamic},
    {"   Physical Material", PhysicalMaterial, Dynamic},
    {"           Generate Bounding Box Hull", BoxHull, WithBoxHull},
    {"Visuals", GroupHeader, Mesh},
    {"   Do Not Render", DoNotRender, Mesh},
    {"   Use Lightmaps", UseLightmaps, Dynamic},
    {"       Pointlights Affect", PointlightsAffect, Dynamic},
    {"   No Decals", NoDecals, Dynamic},
    {"FSM Update Logic", GroupHeader, Dynamic},
    {"   Continuous Update", ContinuousUpdate, Dynamic},
    {"Room", GroupHeader, StaticRoom},
    {"   Sound Environment", SoundEnvironment, StaticRoom},
    {"Mesh", GroupHeader, Mesh},
    {"   Type", MeshType, Mesh},
    {"Triangle Mesh", GroupHeader, TriMesh},
    {"   Source File", SourceFile, TriMesh},
    {"   Source Name", SourceName, TriMesh},
    {"Trigger", GroupHeader, TriggerEntity | TriggerMesh},
    {"   Radius", TriggerRadius, TriggerEntity},
    {"   Player", PlayerTrigger, TriggerEntity | TriggerMesh},
    {"   Use", UseTrigger, TriggerEntity | TriggerMesh},
    {"   Enemy", EnemyTrigger, TriggerEntity | TriggerMesh},
    {"   Bullet", BulletTrigger, TriggerEntity | TriggerMesh},
    {"   Look At", LookAtTrigger, TriggerEntity | TriggerMesh},
    {"   Visibility", VisibilityTrigger, TriggerEntity | TriggerMesh},
    {"Polygon Group", GroupHeader, PolygonGroup},
    {"   Number of Polygons", PolygonCount, PolygonGroup},
    {"   Smooth Lightmaps", SmoothLightmaps, PolygonGroup},
    {"   Freeze Lightmaps", FreezeLightmaps, PolygonGroup},
    {"   Smooth Geometry", SmoothGeometry, PolygonGroup},
    {"   Ray Tracing", GroupRayTracing, PolygonGroup},
    {"   Max Edge", MaxEdge, PolygonGroup},
    {"   Max Angle", MaxAngle, PolygonGroup},
    {"Radiosity Light", GroupHeader, RadiosityLight},
    {"   Color", RadiosityColor, RadiosityLight},
    {"   Intensity", RadiosityIntensity, RadiosityLight},
    {"   Hotspot angle", HotspotAngle, RadiosityLight},
    {"   Falloff angle", FalloffAngle, RadiosityLight},
    {"   Set default", SetDefault, RadiosityLight},
    {"Prefab", GroupHeader, Prefab},
    {"  Type", PrefabType, Prefab},
    {"  Radius", PrefabRadius, Prefab},
    {"Activator's Use Animation", GroupHeader, TriggerEntity | TriggerMesh | Enemy},
    {"", UseAnimation, TriggerEntity | TriggerMesh | Enemy},
    {"Portal", GroupHeader, Portal},
    {"   Ignore in BNC Lighting", IgnoreInBNC, Portal},
    {"   Always Closed", AlwaysClosed, Portal},
    {"Flare", GroupHeader, Flare},
    {"   Name", FlareName, Flare},
    {"Volume Lighting Box", GroupHeader, LightingBox},
    {"   Width", BoxWidth, LightingBox},
    {"   Height", BoxHeight, LightingBox},
    {"   Depth", BoxDepth, LightingBox},
    {"   Resolution", BoxResolution, LightingBox},
};

} // namespace

// The table is walked once for the union, so a row appears once, however many entities ask for it.
// The entities have to be in m_entities before.
void KV_NodePropertiesDlg::addRows(MFC_PropertyCtrl& list) const {
    unsigned contents = 0;
    for (const KV_LevelEntity* entity : m_entities) contents |= contentsOf(*entity);
    contents = complete(contents);
    bool isFirst = true;
    for (const Row& row : rows) {
        if (!(row.shownFor & contents)) continue;
        if (row.id != GroupHeader) {
            list.addRow(row.label, row.id);
            continue;
        }
        // std::exchange() returns the old value: true for the first header, which gets no
        // separator above it, and false for those that follow.
        if (!std::exchange(isFirst, false)) list.addSeparator();
        list.addHeader(row.label);
    }
}

// Made anew from the references at each call, as entities may go while the sheet is open. The
// callers keep the result in a local declared before the visitor, so that it outlives it.
KV_Selection KV_NodePropertiesDlg::getShown() const {
    KV_Selection shown;
    for (KV_LevelEntity* entity : m_entities)
        if (entity) shown.add(entity);
    return shown;
}

bool KV_NodePropertiesDlg::createOptions(KV_PropertyViewer& viewer) {
    // Comes before the visitor is made, whose constructor reads the names for its choices from the
    // shared database.
    if (MFC_KavroApp* const app = MFC_KavroApp::getInstance()) app->updateSharedDatabase();
    const KV_EntityList& selected = MFC_KavroDoc::getActive()->accessSelection()->getEntities();
    // Takes the list and leaves m_only empty, so showOnly() holds for one opening. An empty list
    // means the selection.
    std::vector<KV_LevelEntity*> shown = std::exchange(m_only, {});
    if (shown.empty()) shown.assign(selected.begin(), selected.end());
    m_entities.clear();
    // What is left out here gets no rows and is not visited on apply either.
    for (KV_LevelEntity* entity : shown)
        if (!KV_HierarchyUtils::isNonEditablePrefabContent(entity)) m_entities.emplace_back(entity);
    addRows(viewer.accessList());

    // One visitor serves the whole sheet, because it counts and collects over all entities, such
    // as the radiosity lights.
    const KV_Selection all = getShown();
    KV_NodePropertyACVisitor visitor(viewer, KV_NodePropertyACVisitor::Fill, all);
    for (KV_LevelEntity* entity : m_entities) entity->acceptACVisitor(visitor);
    viewer.accessList().focusOption(Name);
    CString title;
    title.Format("Entity Properties - %d Objects", static_cast<int>(shown.size()));
    viewer.accessDialog().SetWindowText(title);
    readLayout("Node");
    return true;
}

// Returns false when an entity has refused its new name. That does not stop the loop: the other
// entities still take their values, and nothing is taken back here.
bool KV_NodePropertiesDlg::applyOptions(KV_PropertyViewer& viewer) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    // Climbs to the topmost parent and compares it with the level. An entity that no longer exists
    // arrives as null and is passed over.
    const auto isInLevel = [&](const KV_LevelEntity* entity) { // an undo step may keep it
        while (entity && entity->getParent()) entity = entity->getParent();
        return entity == document.accessLevel();
    };
    const KV_Selection all = getShown();
    KV_NodePropertyACVisitor visitor(viewer, KV_NodePropertyACVisitor::Apply, all);
    for (KV_LevelEntity* entity : m_entities)
        if (isInLevel(entity)) entity->acceptACVisitor(visitor);
    // Has to wait for the end of the loop, in which the edited radii are collected by prefab type.
    // It also reaches prefabs that are not on the sheet.
    if (visitor.isOk()) visitor.applyPrefabRadii(*document.accessLevel());

    // Done after a refused name as well, since other properties may have changed by then.
    KV_FSMChangeManager::instance()->updateMessages();
    if (!visitor.isOk()) AfxMessageBox(visitor.errorText().c_str());
    return visitor.isOk();
}

// --------------------------------------------------------------------------------------------------- command

static KV_LevelEntity* portalUnderMouse(const MFC_KavroDoc& document) {
    const KV_Polygon* const polygon = document.getActivePolygon();
    return polygon && polygon->isExitPolygon() ? polygon->getLevelEntityPortal() : nullptr;
}

// Whoever works in the tree does not mean what the mouse was over last.
static KV_LevelEntity* entityUnderMouse(const MFC_KavroDoc& document) {
    const MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    // Only the hierarchy view rules the mouse out. Without a frame or a view the active entity
    // still counts.
    const KV_KavroView* const view = frame ? frame->getActiveView() : nullptr;
    return view && view->getViewKind() == KV_HIERARCHY_VIEW ? nullptr : document.getActiveEntity();
}

// execute() uses the active document without testing it, so it relies on this having returned
// true.
bool KV_ShowNodePropertiesCommand::canExecute() {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return false;
    if (m_ofPortal) return portalUnderMouse(*document) != nullptr;
    return document->accessSelection()->getCount() > 0 || entityUnderMouse(*document);
}

KV_CommandResult KV_ShowNodePropertiesCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_Selection& selection = *document.accessSelection();
    // True when the entity under the mouse stands in for an empty selection. It is then selected
    // for as long as the sheet is open. A portal is not temporary and stays selected.
    const bool isTemporary = !m_ofPortal && selection.getCount() == 0;
    KV_LevelEntity* const pointedAt = m_ofPortal    ? portalUnderMouse(document)
                                      : isTemporary ? entityUnderMouse(document)
                                                    : nullptr;
    // If the viewer cannot finish, the command ends before it has touched the selection or the
    // undo record.
    if (!m_viewer.finish()) return KV_NOT_EXECUTED;
    if (m_ofPortal) selection.clear();
    if (pointedAt) selection.add(pointedAt);
    // Set before the sheet is shown, because each visitor fetches the record from the viewer when
    // it is made.
    m_viewer.setUndoRecord(R_new<KV_NodePropertiesUndo>(this));
    m_viewer.setClearSelectionOnClose(isTemporary);
    m_viewer.show(m_sheet, false);
    return KV_DONE; // what is applied will change the level
}
