/*
 * Gives polygons a light of their own or takes it away, as steps that can be undone. Both commands
 * get their polygons from getPolygons, which follows the current mode, and pass the lights found
 * on them to removeWithUndo; assigning then makes one new light for each polygon. The undo records
 * are pushed in the reverse of the order in which they have to be undone, inside a KV_UndoScope
 * that makes them one step. The execute methods use the active document and polygon unchecked and
 * rely on canExecute having been asked.
 */
#include "kavro/commands/lighting/LightSourceCommands.h"

#include "kavro/commands/lighting/SelectedMeshes.h"
#include "kavro/edits/EntityUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Polygon.h"

namespace {

using Lights = std::vector<KV_LevelEntityRadiosityLight*>;

bool isTextureMode() { return KV_ModeMgr::instance().isCurrentTextureMode(); }

bool isActiveEntityMesh(const MFC_KavroDoc& document) {
    const KV_LevelEntity* const entity = document.getActiveEntity();
    return entity && entity->getEntityId() == KV_TYPE_MESH;
}

// The one under the mouse, or all of the selected meshes. Exits emit no light of their own.
std::vector<KV_Polygon*> getPolygons(const MFC_KavroDoc& document, bool ofTriggers) {
    // The list has exactly one element here, and canExecute has made sure that it is not null.
    if (isTextureMode()) return {document.getActivePolygon()};
    std::vector<KV_Polygon*> polygons;
    for (KV_LevelEntityMesh* mesh : getSelectedMeshes(document, ofTriggers))
        for (KV_Polygon& polygon : mesh->m_polygons)
            if (!polygon.isExitPolygon()) polygons.push_back(&polygon);
    return polygons;
}

Lights lightsOf(const std::vector<KV_Polygon*>& polygons) {
    Lights lights;
    for (const KV_Polygon* polygon : polygons)
        if (KV_LevelEntityRadiosityLight* const light = polygon->getRadiosityLight()) lights.push_back(light);
    return lights;
}

// No message names a light, so none has to go with it.
void removeWithUndo(const Lights& lights, MFC_KavroDoc& document) {
    // Without lights no records are pushed.
    if (lights.empty()) return;
    // Undone after the lights are back in their meshes, by whose polygons they are found.
    auto* const polygons = R_new<KV_VirtualNodePolygonUndo>();
    document.getUndoStack()->push(polygons);
    // Has to come before the loop below, which parts the lights from their polygons.
    for (KV_LevelEntityRadiosityLight* light : lights) polygons->addNode(light);
    auto* const entities = R_new<KV_DeleteEntitySelectionUndo>(false);
    document.getUndoStack()->push(entities);
    for (KV_LevelEntityRadiosityLight* light : lights) {
        // Read while the light is still in the mesh, since the undo record needs to know where it
        // goes back to. The light is not deleted here.
        KV_LevelEntity* const mesh = light->getParent();
        light->setRadiosityPolygon(nullptr);
        document.accessSelection()->remove(light);
        mesh->remove(light);
        entities->addRelation(light, mesh);
    }
}

// What the level's preferences say, until somebody makes a light the default one.
KV_RLightProperties getNewLight(const KV_DocumentPreferences& preferences, bool useDefaults) {
    const KV_RLightProperties& chosen = KV_LevelEntityRadiosityLight::getDefaultRLightProperties();
    // A negative intensity means that no default has been chosen yet.
    if (useDefaults && chosen.intensity >= 0) return chosen;
    KV_RLightProperties light;
    const COLORREF colour = preferences.getDefaultLightColor();
    // COLORREF has red in its lowest byte: 0x000080FF gives red 255, green 128 and blue 0. The
    // fourth value, 255, is fixed.
    light.color = {GetRValue(colour), GetGValue(colour), GetBValue(colour), 255};
    light.intensity = preferences.getDefaultLightIntensity();
    return light;
}

// Makes one light per polygon, in the same order, all with the same properties. A light that a
// polygon already has must be removed first, as execute does.
Lights createWithUndo(const std::vector<KV_Polygon*>& polygons, bool useDefaults, MFC_KavroDoc& document) {
    KV_CreateEntityUndo* const created = createCreateEntityUndo();
    document.getUndoStack()->push(created);
    const KV_RLightProperties properties = getNewLight(*document.getPreferences(), useDefaults);
    Lights lights;
    for (KV_Polygon* polygon : polygons) {
        auto* const light =
            polygon->getParent()->addNew<KV_LevelEntityRadiosityLight>(KV_TYPE_RADIOSITY_LIGHT, "");
        created->addEntity(light);
        light->setRadiosityPolygon(polygon);
        light->setRLightProperties(properties);
        lights.push_back(light);
    }
    return lights;
}

} // namespace

// --- assign

bool KV_AssignDefaultLightCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return false;
    if (!isTextureMode()) return hasSelectedMeshes(*document);
    // The checks run from left to right, so the polygon is known to exist before it is asked about
    // its kind and its parent.
    const KV_Polygon* const polygon = document->getActivePolygon();
    return polygon && !polygon->isExitPolygon() && !polygon->getParent()->isTrigger() &&
           isActiveEntityMesh(*document);
}

KV_CommandResult KV_AssignDefaultLightCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const std::vector<KV_Polygon*> polygons = getPolygons(document, false);
    // Where all are exits there is none.
    if (polygons.empty() || !m_viewer.finish()) return KV_NOT_EXECUTED;

    Lights lights = lightsOf(polygons);
    // Only a single lit polygon in texture mode keeps its light, and only when the properties are
    // to be shown. In all other cases lights are replaced: ten polygons with three lights among
    // them lose three and get ten.
    const bool keepsLight = isTextureMode() && !m_useDefaults && !lights.empty();
    if (!keepsLight) {
        const KV_UndoScope step(document.getUndoStack(), this);
        // Pushed first and so undone last, when the entities that were selected exist again.
        document.getUndoStack()->pushSelectionUndo();
        removeWithUndo(lights, document);
        // Only a polygon in texture mode without `m_useDefaults` starts from the level's
        // preferences; otherwise the chosen default light is taken if there is one.
        lights = createWithUndo(polygons, m_useDefaults || !isTextureMode(), document);
    }

    // Selected before the properties are shown. Old lights have left the selection by now, or are
    // the ones added again.
    KV_Selection& selection = *document.accessSelection();
    selection.clear();
    for (KV_LevelEntityRadiosityLight* light : lights) selection.add(light);
    if (!m_useDefaults) showProperties(!keepsLight);
    return KV_DOCUMENT_CHANGED;
}

// `areNew` is false when the polygon has kept its light. Each showing gets an undo record of its
// own, apart from the step that made the lights.
void KV_AssignDefaultLightCommand::showProperties(bool areNew) {
    m_viewer.setApplyDefaults(areNew);
    m_viewer.setUndoRecord(R_new<KV_NodePropertiesUndo>(this));
    m_viewer.show(m_sheet, areNew);
}

// --- remove

bool KV_RemoveLightSourceCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return false;
    // Unlike assigning, removing takes triggers into account, here as well as in execute.
    if (!isTextureMode()) return hasSelectedMeshes(*document, true);
    const KV_Polygon* const polygon = document->getActivePolygon();
    return polygon && polygon->isLight() && isActiveEntityMesh(*document);
}

KV_CommandResult KV_RemoveLightSourceCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    // Asks only where many polygons may be affected; in texture mode the one under the mouse loses
    // its light without a question.
    if (!isTextureMode() && AfxMessageBox("Remove light source from the polygons, are you sure?",
                                          MB_YESNO | MB_ICONQUESTION) != IDYES)
        return KV_NOT_EXECUTED;
    // The undo scope is opened inside the condition, so polygons without lights leave no step on
    // the stack.
    if (const Lights lights = lightsOf(getPolygons(document, true)); !lights.empty()) {
        const KV_UndoScope step(document.getUndoStack(), this);
        document.getUndoStack()->pushSelectionUndo();
        removeWithUndo(lights, document);
    }
    return KV_DOCUMENT_CHANGED;
}
