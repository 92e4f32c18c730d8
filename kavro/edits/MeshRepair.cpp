#include "kavro/edits/MeshRepair.h"

#include "bedrock/System.h"
#include "kavro/edits/EntityUndo.h"
#include "kavro/edits/MeshChangeUndo.h"
#include "kavro/edits/RelationUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "platform/windows/DataExchange.h"
#include "platform/windows/Sound.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

void playRefuseSound() { MessageBeep(); }

bool MFC_ToleranceValidator::validate(const std::string& text, std::string& error) {
    const double value = typedNumber(text.c_str());
    // The first test also turns NaN away, since it compares false with everything; the second
    // stops infinity.
    if (value > 0 && std::isfinite(value)) return true;
    error = "Tolerance cannot be <= 0!";
    return false;
}

bool askWeldTolerance(float& tolerance) {
    // Lives as long as the program, so the dialog opens with the value accepted last, at first
    // 0.00050. Cancelling changes neither it nor the caller's tolerance.
    static float last = 0.0005f;
    MFC_ToleranceValidator validator;
    MFC_TextInputDlg dialog("Weld vertices", "Enter weld tolerance",
                            R_STR("%0.5f", static_cast<double>(last)), &validator);
    if (dialog.DoModal() != IDOK) return false;
    tolerance = last = static_cast<float>(typedNumber(dialog.getText()));
    return true;
}

void fixMeshGeometry(KV_LevelEntityMesh* mesh, float tolerance) {
    // The record copies the mesh as it is made, so it has to come before the first change.
    KV_MeshChangeUndo* const undo = createMeshChangeUndo(mesh);
    CString report;
    // Runs before the welding, so that the vertices added here can be welded too. Triangles are
    // made last, from the final corners.
    mesh->createVerticesInTJunctions(tolerance);
    mesh->temporaryCreateWeldGroupsAndWeldVertices(tolerance, tolerance, report);
    mesh->triangulizeAll(false);
    mesh->invalidateObject(true);
    if (!report.IsEmpty()) KV_OutputWindowController::instance().print(report);
    MFC_KavroDoc::getActive()->getUndoStack()->push(undo);
}

void addMeasuredLight(KV_LevelEntityMesh& mesh, const KV_LevelEntityMesh& former) {
    const KV_VolumeLighting *const own = mesh.getVolumeLighting(), *const measured =
                                                                       former.getVolumeLighting();
    if (!measured) return;
    // Starts from a copy of the mesh's own grids and adds those of the former mesh whose box is
    // not there yet. If the mesh has a box from 0 to 10 and the former one has 0 to 10 and 20 to
    // 30, only the second is added.
    auto all = std::make_unique<KV_VolumeLighting>(own ? *own : KV_VolumeLighting());
    for (const KV_VolumeLighting::Grid& grid : measured->getGrids())
        if (std::ranges::none_of(all->getGrids(), [&](const KV_VolumeLighting::Grid& known) {
                return known.min == grid.min && known.max == grid.max; // rooms that were one before
            }))
            all->addGrid(grid.min, grid.max, grid.count[0], grid.count[1], grid.count[2], grid.cells);
    mesh.replaceVolumeLighting(std::move(all));
}

void reattachSeparatedChildren(KV_VirtualNodeParentChildRelationUndo* undo,
                               const std::vector<KV_SeparatedPart>& parts, KV_LevelEntityMesh* old) {
    std::unordered_map<const KV_Polygon*, KV_Polygon*> copies;
    for (const KV_SeparatedPart& part : parts) {
        // Relies on the part's mesh holding its polygons in the order of part.polygons, and no
        // fewer of them: the third original is paired with the third copy.
        auto copy = part.mesh->m_polygons.begin();
        for (const KV_Polygon* polygon : part.polygons) copies[polygon] = &*copy++;
    }
    // A copy of the list, because giving a child to another mesh below changes the children of the
    // old one.
    const std::vector<KV_LevelEntity*> children(old->getChildren().begin(), old->getChildren().end());
    for (KV_LevelEntity* child : children) {
        auto* const portal = dynamic_cast<KV_LevelEntityPortal*>(child);
        auto* const light = dynamic_cast<KV_LevelEntityRadiosityLight*>(child);
        KV_Polygon* const polygon = portal  ? portal->getPortalPolygon()
                                    : light ? light->getRadiosityPolygon()
                                            : nullptr;
        const auto copy = copies.find(polygon);
        if (!polygon || copy == copies.end()) continue;
        // Parent and polygon are recorded before the child is moved and pointed to the copy, as
        // undo needs the former ones.
        undo->addRelation(child, old, polygon, nullptr);
        undo->addPolygon(static_cast<KV_VirtualNode*>(child), polygon);
        copy->second->getParent()->add(child, true);
        if (portal) portal->setPortalPolygon(copy->second);
        if (light) light->setRadiosityPolygon(copy->second);
    }
}

KV_DeleteEntitySelectionUndo* removeSeparatedMesh(KV_LevelEntityMesh* old,
                                                  const std::vector<KV_SeparatedPart>& parts) {
    // Needs at least one part. The comparison is strict, so the first of equals wins: radii 4, 9,
    // 9 give the second part.
    KV_LevelEntityMesh* larger = parts.front().mesh;
    for (const KV_SeparatedPart& part : parts) {
        addMeasuredLight(*part.mesh, *old);
        if (part.mesh->getBoundingRadius() > larger->getBoundingRadius()) larger = part.mesh;
    }
    // Read before the removal, since the record needs to know where the old mesh hung.
    KV_LevelEntity* const parent = old->getParent();
    parent->remove(old);
    KV_DeleteEntitySelectionUndo* const undo = createDeleteEntitySelectionUndo();
    // Messages that named the old mesh get a new target: the part that has the exit in question,
    // or else the largest part.
    undo->addReplaced(old, parent, [&](const E_FSM::Message& message) {
        for (const KV_SeparatedPart& part : parts)
            for (const KV_Polygon* exit : part.mesh->getExitList())
                if (message.refersTo(E_FSM::Item::Exit, old, exit->getExitName())) return part.mesh;
        return larger;
    });
    return undo;
}
