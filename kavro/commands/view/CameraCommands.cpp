/*
 * Changes the camera of the active document: its speed, a reset, and a jump to the first selected
 * entity. The execute methods use the document without a test, so canExecute has to be true before
 * them. Speed change and reset then pass the resulting speed to the main frame, if there is one.
 * The jump takes a box from findExtent or else the entity's own position and radius, backs the
 * camera off by that size, and restarts the room display from the room that holds the entity.
 */
#include "kavro/commands/view/CameraCommands.h"

#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/rendering/RenderingContext.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/MeshInterface.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>

KV_AlterCameraSpeedCommand::KV_AlterCameraSpeedCommand(bool increase)
    : KV_Command(increase ? "Increase Camera Speed" : "Decrease Camera Speed",
                 increase ? "Let the camera fly faster" : "Let the camera fly slower"),
      m_increase(increase) {}

bool KV_AlterCameraSpeedCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_AlterCameraSpeedCommand::execute(KV_CommandParams*) {
    KV_Camera& camera = *MFC_KavroDoc::getActive()->accessCamera();
    if (m_increase)
        camera.increaseSpeed();
    else
        camera.decreaseSpeed();
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->showCameraSpeed(camera.getSpeed());
    return KV_DONE;
}

bool KV_ResetCameraCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_ResetCameraCommand::execute(KV_CommandParams*) {
    KV_Camera& camera = *MFC_KavroDoc::getActive()->accessCamera();
    camera.reset();
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance()) frame->showCameraSpeed(camera.getSpeed());
    return KV_DONE;
}

bool KV_GotoNodeCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->accessSelection()->getCount() > 0;
}

// The box around what a prefab holds, or the faces that an entity stands for: their own size says nothing.
// Nor does the pivot of a mesh, which may lie anywhere.
static bool findExtent(const KV_LevelEntity* entity, M_Vector3d& min, M_Vector3d& max) {
    // The cleared box has to come out with min above max, as the return value depends on it: a box
    // that nothing was added to counts as no extent.
    KV_LevelEntity::clearBoundingBox(min, max);
    const auto addFace = [&](const KV_Polygon* face) {
        if (!face) return;
        for (const KV_Edge& edge : face->m_edges)
            KV_LevelEntity::checkBoundingBox(edge.getWorld(0), min, max);
    };
    if (const auto* const portal = dynamic_cast<const KV_LevelEntityPortal*>(entity))
        addFace(portal->getPortalPolygon());
    if (const auto* const light = dynamic_cast<const KV_LevelEntityRadiosityLight*>(entity))
        addFace(light->getRadiosityPolygon());
    if (const auto* const group = dynamic_cast<const KV_LevelEntityPolygonGroup*>(entity))
        for (const KV_Polygon* face : group->getSet()) addFace(face);
    // From here on entity may mean the prefab's content. Where that is null, the box stays cleared
    // and the caller falls back on the prefab's own position and radius.
    const auto* const prefab = dynamic_cast<const KV_LevelEntityPrefab*>(entity);
    if (prefab) entity = prefab->getPrefabContent();
    if (entity && (prefab || entity->getEntityId() == KV_TYPE_VOL_LIGHTING_BOX ||
                   dynamic_cast<const KV_MeshInterface*>(entity))) {
        min = entity->getBBoxMin();
        max = entity->getBBoxMax();
    }
    return min.x <= max.x;
}

KV_CommandResult KV_GotoNodeCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const KV_LevelEntity* const entity = document->accessSelection()->getEntities().front();
    M_Vector3d middle = entity->getWorldPosition(), min, max;
    double radius = entity->getBoundingRadius();
    if (findExtent(entity, min, max)) {
        middle = (min + max) / 2;
        radius = (max - min).length() / 2;
    }
    KV_Camera& camera = *document->accessCamera();
    const double slope = std::tan(camera.getFOV() / 2);
    camera.setPosition(middle);
    camera.setAngles(0, 0, 0);
    // Not so far that its distance hides it.
    const double reach = MFC_KavroApp::accessPreferences().getDistanceHidingOffset() / camera.getSpeed();
    // With a 90 degree field of view the slope is 1, so a radius of 2 asks for 8 back; a reach of
    // 5 would cut that to 5. A slope of 0 would divide by zero, so the camera then stays in the
    // middle. Position and angles are set before this, since the step starts from them.
    camera.moveLocal(0, 0, slope == 0 ? 0 : -std::min(radius * 4 / slope, reach));
    // From outside, the display filter would go on showing the rooms around the last one.
    KV_LevelEntity* const room = KV_HierarchyUtils::getRoomContaining(entity);
    if (room && document->getRenderingContext())
        document->getRenderingContext()->accessRooms().startFrom(room);
    return KV_DONE;
}
