/*
 * Puts the chosen material on a polygon or on whole meshes, and in the other direction chooses the
 * material of the surface under the mouse. The two painting commands work out first whether there
 * is anything to do, so that no empty undo step is left. They record the polygons in the step
 * before they change them. Choosing a material touches just the material controller and needs no
 * step.
 */
#include "kavro/texturetools/PaintCommands.h"

#include "kavro/edits/ApplyTextureUndo.h"
#include "kavro/edits/MaterialController.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/texturetools/PickedPolygon.h"
#include "kavro/texturetools/PlanarMapping.h"
#include "kavro/texturetools/PolygonPositions.h"
#include "kavro/texturetools/TextureMapping.h"
#include "scenedoc/geometry/TMVertex.h"

// --- apply

bool KV_ApplyTextureCommand::canExecute() { return KV_getTexturedPolygon(); }

KV_CommandResult KV_ApplyTextureCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_Polygon& polygon = *KV_getTexturedPolygon();
    KV_Material* const material = document.getMaterialController()->getFirstSelectedMaterial();
    if (!material) return KV_NOT_EXECUTED;
    const int layer = polygon.getUVSpaceID();
    M_PlanarSpace3d space = KV_anchorTexture(polygon.getUVSpace(layer), KV_getPickedPoint(polygon));
    // Without m_fitToTiling fit() is not called, and the anchored mapping is not used at all.
    const bool rescale = m_fitToTiling && material->fit(space, layer);
    // The polygon has this material already and keeps its scale, so there is nothing to undo.
    if (polygon.getMaterial() == material && !rescale) return KV_NOT_EXECUTED;

    auto* const undo = R_new<KV_ApplyTextureUndo>(rescale);
    undo->command = this;
    document.getUndoStack()->push(undo);
    undo->recordPolygon(polygon.getParent(), KV_PolygonPositions().of(&polygon), material);
    polygon.setMaterial(material);
    if (rescale) polygon.editUVSpace(layer) = space;
    // The selected groups get the material under the same undo object, so one undo takes back the
    // whole action.
    if (KV_PlanarMappingMode* const planar = KV_PlanarMappingMode::getCurrent()) {
        planar->gatherPolygroups(&polygon);
        planar->applyMaterial(material, undo, rescale);
    }
    return KV_DOCUMENT_CHANGED;
}

// --- texturize

// Empty when something is selected that is no mesh.
static std::vector<KV_Mesh*> meshesToPaint() {
    std::vector<KV_Mesh*> meshes;
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return meshes;
    const auto add = [&](KV_LevelEntity* entity) {
        auto* const mesh = dynamic_cast<KV_Mesh*>(entity);
        if (mesh && !mesh->isTrigger()) meshes.push_back(mesh);
        // True for a trigger as well: it is left out but does not spoil the selection. A mesh and
        // a trigger give the one mesh; with an entity that is no mesh among them, the list is
        // empty.
        return mesh != nullptr;
    };
    if (!KV_ModeMgr::instance().isMainObjectMode())
        add(document->getActiveEntity());
    else
        for (KV_LevelEntity* entity : document->accessSelection()->getEntities())
            if (!add(entity)) return {};
    return meshes;
}

bool KV_TexturizeMeshCommand::canExecute() { return !meshesToPaint().empty(); }

KV_CommandResult KV_TexturizeMeshCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_Material* const material = document.getMaterialController()->getFirstSelectedMaterial();
    if (!material) return KV_NOT_EXECUTED;
    const std::vector<KV_Mesh*> meshes = meshesToPaint();
    auto* const undo = R_new<KV_ApplyTextureUndo>(m_defaultScale);
    undo->command = this;
    for (KV_Mesh* mesh : meshes) {
        // Counts exit polygons too although they are not recorded, because it is the place in
        // m_polygons.
        int position = 0;
        for (const KV_Polygon& polygon : mesh->m_polygons) {
            if (polygon.m_type != KV_Polygon::PT_EXIT) undo->recordPolygon(mesh, position, material);
            ++position;
        }
    }
    // Happens when the meshes have no polygons but exits. The step is not on the stack yet, so it
    // is destroyed here.
    if (undo->getCount() == 0) {
        undo->destroy();
        return KV_NOT_EXECUTED;
    }
    document.getUndoStack()->push(undo);
    // Starts after the polygons of all meshes were recorded with what they had before.
    for (KV_Mesh* mesh : meshes) mesh->texturize(material, m_defaultScale);
    return KV_DOCUMENT_CHANGED;
}

// --- choose

// In closed prefabs too: nothing changes there.
static KV_Material* pickedMaterial() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return nullptr;
    const KV_Polygon* const polygon =
        document->getActivePolygon() ? document->getActivePolygon() : document->getActiveSecondaryPolygon();
    // A polygon decides alone: if it has no texture the answer is null, and a triangle is not
    // looked at.
    if (polygon) return KV_isTextured(polygon) ? polygon->getMaterial() : nullptr;
    const KV_TMTriangle* const triangle = document->getActiveTriMeshTriangle();
    return triangle ? triangle->getMaterial() : nullptr;
}

bool KV_GetMaterialFromPolygonCommand::canExecute() { return pickedMaterial(); }

KV_CommandResult KV_GetMaterialFromPolygonCommand::execute(KV_CommandParams*) {
    KV_MaterialController& controller = *MFC_KavroDoc::getActive()->getMaterialController();
    KV_Material* const material = pickedMaterial();
    // The material's own category has to be the current one before the material is selected in it.
    if (controller.getCurrentCategory() != material->getParent())
        controller.setCurrentCategory(material->getParent());
    controller.clearSelectedMaterials();
    controller.selectMaterial(material);
    controller.refreshView();
    return KV_DONE;
}
