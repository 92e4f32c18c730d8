/*
 * Turns level meshes into dynamic ones, triggers or static ones, and can put them back.
 * KV_canConvert decides which meshes qualify; KV_convertMeshes relies on that answer and does not
 * ask again. It first stores each mesh in a ConversionUndo, then removes the messages that name
 * meshes about to become static, and only then changes the meshes one by one. Materials replaced
 * on the way are recorded in a second undo record, which reaches the stack only if it holds
 * something.
 */
#include "kavro/commands/entities/Conversion.h"

#include "kavro/edits/AnimationUndo.h"
#include "kavro/edits/ApplyTextureUndo.h"
#include "kavro/edits/MaterialController.h"
#include "kavro/edits/PropertyUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/fsmeditor/FSMReferences.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"

namespace {

// Meshes as they were before their conversion.
class ConversionUndo : public KV_UndoOperation {
public:
    // Has to run before the mesh is touched, because everything is copied from its present state.
    // The state machine is copied into machines only if there is one; for the others hadMachine
    // stays false, and undo deletes what the conversion created.
    void add(KV_LevelEntity* entity) {
        const auto* const trigger = triggerOf(entity);
        m_meshes.push_back({KV_SavedAnimation(entity), meshOf(entity).isDynamic(), entity->hasFSM(),
                            trigger ? std::make_unique<KV_TriggerProperties>(*trigger) : nullptr,
                            entity->getGeneralProperties(), meshOf(entity).getMeshProperties()});
        if (entity->hasFSM()) machines.saveCopy(entity->getFSM());
    }

    // The meshes come first: restore() deletes machines that did not exist before, and then
    // machines.restore() brings back the contents of those that were saved. The record ends itself
    // afterwards, so it serves for one undo.
    void undo() override {
        for (Mesh& mesh : m_meshes) restore(mesh);
        machines.restore();
        destroy();
    }

    KV_FSMEditUndo machines; // also those that name the meshes

private:
    // What one mesh needs to go back. The trigger properties are a copy of its own, null when the
    // mesh was no trigger.
    struct Mesh {
        KV_SavedAnimation animation;
        bool wasDynamic, hadMachine;
        std::unique_ptr<KV_TriggerProperties> trigger;
        KV_GeneralEntityProperties generalProperties;
        KV_MeshProperties meshProperties;
    };

    static KV_MeshInterface& meshOf(KV_LevelEntity* entity) {
        return dynamic_cast<KV_MeshInterface&>(*entity);
    }
    static const KV_TriggerProperties* triggerOf(const KV_LevelEntity* entity) {
        const auto* const mesh = dynamic_cast<const KV_LevelEntityMesh*>(entity);
        return mesh ? mesh->m_pTriggerProperties.get() : nullptr;
    }

    // Sets the kind before the animation that belongs to it. The trigger properties are moved out
    // of the record, and moving a null pointer makes a new trigger an ordinary mesh again.
    static void restore(Mesh& saved) {
        KV_LevelEntity* const entity = saved.animation.getEntity();
        meshOf(entity).setDynamic(saved.wasDynamic);
        saved.animation.restore();
        if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity))
            mesh->m_pTriggerProperties = std::move(saved.trigger);
        if (!saved.hadMachine) entity->deleteFSM();
        KV_setProperties(*entity, saved.generalProperties);
        KV_setProperties(*entity, saved.meshProperties);
        entity->invalidateObject(true);
    }

    std::vector<Mesh> m_meshes;
};

// Nobody sees a trigger in the game.
void setDefaultMaterial(KV_LevelEntityMesh& mesh, KV_ApplyTextureUndo& undo, bool bareOnly) {
    // With bareOnly, polygons that have a material keep it. Without a default material nothing
    // changes and nothing is recorded.
    KV_Material* const material = MFC_KavroDoc::getActive()->getMaterialController()->getDefaultMaterial();
    if (!material) return;
    int index = 0;
    for (KV_Polygon& polygon : mesh.m_polygons) {
        if (!bareOnly || !polygon.getMaterial()) {
            // The record is made while the polygon still has its old material.
            undo.recordPolygon(&mesh, index, material);
            polygon.setMaterial(material);
        }
        // Counts skipped polygons too, since the index names the place in m_polygons: if only the
        // third one is bare, 2 is recorded.
        ++index;
    }
}

// Every polygon takes the default material here, painted or not. The properties are copied,
// changed and set as a whole, so that the other mesh settings stay as they are.
void makeTrigger(KV_LevelEntityMesh& mesh, KV_ApplyTextureUndo& textures) {
    setDefaultMaterial(mesh, textures, false);
    mesh.m_pTriggerProperties = std::make_unique<KV_TriggerProperties>();
    mesh.createFSM();
    KV_MeshProperties properties = mesh.getMeshProperties();
    properties.castNoShadows = properties.collisions = true;
    KV_setProperties(mesh, properties);
}

// A trigger loses its properties and machine, and only its bare polygons get the default material.
// Anything else has to be a KV_MeshInterface, or the cast throws; its playback ends before the
// mesh gives up being dynamic.
void makeStatic(KV_LevelEntity& entity, KV_ApplyTextureUndo& textures) {
    auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(&entity);
    if (mesh && mesh->isTrigger()) {
        mesh->m_pTriggerProperties.reset();
        mesh->deleteFSM();
        setDefaultMaterial(*mesh, textures, true);
    } else {
        KV_stopPlayback(&entity);
        dynamic_cast<KV_MeshInterface&>(entity).makeStatic();
    }
}

} // namespace

// A null entity fails the first cast and gives false.
bool KV_canConvert(const KV_LevelEntity* entity, KV_MeshKind kind) {
    const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
    if (!mesh || KV_HierarchyUtils::getParentPrefab(entity, false)) return false;
    const auto* const editable = dynamic_cast<const KV_LevelEntityMesh*>(entity);
    if (editable && editable->isRoom()) return false;
    // Static means neither dynamic nor trigger, so the three kinds exclude each other.
    const bool isStatic = !mesh->isDynamic() && !(editable && editable->isTrigger());
    // Dynamic meshes and triggers can only become static: a trigger has isStatic false, so asking
    // for Dynamic gives false until it has been made static. A static mesh that is no
    // KV_LevelEntityMesh can become dynamic, but no trigger.
    return kind == KV_MeshKind::Static ? !isStatic : isStatic && (editable || kind == KV_MeshKind::Dynamic);
}

void KV_convertMeshes(const std::vector<KV_LevelEntity*>& meshes, KV_MeshKind kind, bool keepLightmaps) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    auto* const undo = R_new<ConversionUndo>();
    auto* const textures = R_new<KV_ApplyTextureUndo>(false);
    document.getUndoStack()->push(undo);
    // All meshes are saved before the first one changes, since the steps below also touch machines
    // of other entities.
    for (KV_LevelEntity* mesh : meshes) undo->add(mesh);
    if (kind == KV_MeshKind::Static) {
        // A set, because each message in the level is compared with all the converted meshes.
        const std::unordered_set<const KV_LevelEntity*> converted(meshes.begin(), meshes.end());
        KV_ReferringMessages messages(
            [&](const E_FSM::Message& message) { return refersToAny(message, converted); });
        messages.collectLevel(document.accessLevel());
        // The copies join those in the undo record before the messages are deleted; in the other
        // order undo would bring back machines without them.
        messages.saveFSMCopies(undo->machines);
        messages.deleteMessages();
    }
    for (KV_LevelEntity* mesh : meshes) {
        if (kind == KV_MeshKind::Static) {
            makeStatic(*mesh, *textures);
        } else if (kind == KV_MeshKind::Trigger) {
            makeTrigger(dynamic_cast<KV_LevelEntityMesh&>(*mesh), *textures);
        } else {
            dynamic_cast<KV_MeshInterface&>(*mesh).makeDynamic(keepLightmaps);
        }
        // Undo takes this back with the general properties saved in add().
        if (kind != KV_MeshKind::Static) mesh->accessGeneralProperties()->gameplayCritical = true;
        mesh->invalidateObject(true);
    }
    // The stack takes the record over; an empty one is destroyed here instead, so that it leaves
    // no trace in the step.
    if (textures->getCount())
        document.getUndoStack()->push(textures);
    else
        textures->destroy();
}
