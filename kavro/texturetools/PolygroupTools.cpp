/*
 * Makes or copies polygon groups and paints polygons into or out of a group with the mouse.
 * Creating walks the selection, hands the new groups to a record already on the undo stack and
 * then selects them instead. Painting begins in execute, which picks the direction and pushes a
 * record; mouse moves then shoot a ray at the group's mesh and toggle what it hits. The stroke
 * knows its record by number, and ends when that is no longer the last operation.
 */
#include "kavro/texturetools/PolygroupTools.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/panes/HierarchyView.h"
#include "kavro/rendering/Grid.h"
#include "platform/mfc/MessageBox.h"
#include "platform/windows/Keys.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"

#include <algorithm>
#include <limits>

// --- new groups

// Whether the click on a room, or on another mesh around it, has selected it, too.
static bool cameAlong(const KV_LevelEntity* entity) {
    const KV_LevelEntity* const parent = entity->getParent();
    return entity->getDocument()->getAutoSelectChildren() && parent->getEntityId() == KV_TYPE_MESH &&
           parent->selected();
}

// What hangs in a closed prefab is selected with it, but stays as it is.
static bool isSource(const KV_LevelEntity* entity, bool duplicate) {
    // New groups are made in meshes, copies from groups; being selected along with a parent mesh
    // rules out meshes but not groups.
    return entity->getEntityId() == (duplicate ? KV_TYPE_POLYGON_GROUP : KV_TYPE_MESH) &&
           !KV_HierarchyUtils::getParentPrefab(entity, false) && (duplicate || !cameAlong(entity));
}

bool KV_AddPolygroupCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // The same test as in execute, which relies on at least one source: it reads groups.front()
    // without asking.
    return document && std::ranges::any_of(document->accessSelection()->getEntities(),
                                           [&](const auto* entity) { return isSource(entity, m_duplicate); });
}

static KV_LevelEntity* addGroup(KV_Mesh& mesh) {
    auto* const group = static_cast<KV_LevelEntityPolygonGroup*>(
        KV_EntityFactory::instance()->createEntity(KV_TYPE_POLYGON_GROUP, mesh.getDocument()));
    CString question;
    question.Format("Insert all polygons of %s into group?", mesh.getName().GetString());
    // Asked before the group joins the mesh, so the mesh does not hold it yet while the box waits.
    const bool all = AfxMessageBox(question, MB_YESNO) == IDYES;
    mesh.add(group, true);
    if (all)
        for (KV_Polygon& polygon : mesh.m_polygons)
            if (!polygon.isExitPolygon()) group->addPolygon(&polygon);
    return group;
}

KV_CommandResult KV_AddPolygroupCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_Selection& selection = *document.accessSelection();
    KV_CreateEntityUndo* const undo = createCreateEntityUndo();
    {
        const KV_UndoScope step(document.getUndoStack(), this);
        document.getUndoStack()->pushSelectionUndo();
        document.getUndoStack()->push(undo);
    }
    // Collected first, because the loop still reads the selection that is replaced after it.
    std::vector<KV_LevelEntity*> groups;
    for (KV_LevelEntity* entity : selection.getEntities()) {
        if (!isSource(entity, m_duplicate)) continue;
        groups.push_back(m_duplicate
                             ? static_cast<KV_Mesh*>(entity->getParent())
                                   ->addNewPolygroup(static_cast<KV_LevelEntityPolygonGroup*>(entity), true)
                             : addGroup(static_cast<KV_Mesh&>(*entity)));
        undo->addEntity(groups.back());
    }
    selection.clear();
    for (KV_LevelEntity* group : groups) selection.add(group);
    document.notifyDocObservers(nullptr); // the tree has the new ones then
    if (MFC_HierarchyView* const view = MFC_HierarchyView::getInstance()) view->revealEntity(groups.front());
    return KV_DOCUMENT_CHANGED;
}

// --- painting

bool KV_ModifyPolygroupUndo::recordPolygon(const KV_Polygon* polygon) {
    return m_positions.insert(m_known.of(polygon)).second;
}

void KV_ModifyPolygroupUndo::undo() {
    KV_Mesh& mesh = dynamic_cast<KV_Mesh&>(*m_group->getParent());
    for (const int position : m_positions)
        if (m_restoreByAdding)
            m_group->addPolygon(&mesh.m_polygons[position]);
        else
            m_group->removePolygon(&mesh.m_polygons[position]);
    destroy();
}

KV_LevelEntityPolygonGroup* KV_ModifyPolygroupMode::selectedGroup() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    const KV_Polygon* const polygon = document ? document->getActivePolygon() : nullptr;
    if (!polygon || polygon->isExitPolygon() || document->accessSelection()->getCount() != 1) return nullptr;
    auto* const group =
        dynamic_cast<KV_LevelEntityPolygonGroup*>(document->accessSelection()->getEntities().front());
    // Positions in the undo record count in the group's mesh, so a polygon of another mesh has no
    // place there.
    return group && group->getParent() == polygon->getParent() ? group : nullptr;
}

KV_CommandResult KV_ModifyPolygroupMode::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_LevelEntityPolygonGroup* const group = selectedGroup();
    m_group = group;
    // The first polygon sets the direction of the whole stroke: if it is a member, m_adding is
    // false and later ones are taken out as well.
    m_adding = !group->isMember(document.getActivePolygon());
    auto* const undo = R_new<KV_ModifyPolygroupUndo>(this, group, !m_adding);
    m_step = undo->number;
    // Must be on the stack before toggle, which finds the record through getUndo.
    document.getUndoStack()->push(undo);
    toggle(document.getActivePolygon());
    KV_ModeMgr::instance().enterSubMode(this);
    return KV_DOCUMENT_CHANGED;
}

KV_ModifyPolygroupUndo* KV_ModifyPolygroupMode::getUndo() const {
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    KV_UndoOperation* const last = document ? document->getUndoStack()->getLastOperation() : nullptr;
    // Numbers are compared rather than a kept pointer, which could outlive the record; a match
    // also makes the cast right, as m_step comes from a KV_ModifyPolygroupUndo.
    return last && last->number == m_step ? static_cast<KV_ModifyPolygroupUndo*>(last) : nullptr;
}

// Each polygon once, however often the mouse comes back to it.
void KV_ModifyPolygroupMode::toggle(KV_Polygon* polygon) {
    // getUndo is not null here: execute has just pushed the record, and onMouseMove asks before it
    // comes to this.
    if (!getUndo()->recordPolygon(polygon)) return;
    auto& group = static_cast<KV_LevelEntityPolygonGroup&>(*m_group);
    if (m_adding)
        group.addPolygon(polygon);
    else
        group.removePolygon(polygon);
    MFC_KavroDoc::getActive()->markChanged();
}

void KV_ModifyPolygroupMode::onMouseMove(unsigned flags, int, int) {
    // Letting go of Shift or the button ends the stroke, as does an undo: without its record a
    // change could not be noted.
    if (!(flags & MK_SHIFT) || !(flags & MK_LBUTTON) || !getUndo())
        return KV_ModeMgr::instance().exitSubMode();
    const MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_Mesh& mesh = dynamic_cast<KV_Mesh&>(*m_group->getParent());
    const auto isHidden = [](const KV_Polygon* polygon, const KV_Material* material, bool dynamic) {
        return MFC_DisplayFilterDlg::instance().isPolygonFilteredOut(polygon, material, dynamic);
    };
    M_Vector3d hit;
    double distance = std::numeric_limits<double>::max();
    // Just the group's own mesh is tested, so another mesh in front does not stop the ray. The
    // distance starts at the largest double so that a hit at any range counts, and
    // m_pLastHitPolygon is read after a hit.
    if (mesh.intersectRay(hit, distance, document.getCamera()->readPosition(),
                          document.getGrid()->getMouseRay(),
                          !KV_EditSettings::instance().getSelectCulledPolygons(), false, isHidden) &&
        !mesh.m_pLastHitPolygon->isExitPolygon())
        toggle(mesh.m_pLastHitPolygon);
}

void KV_ModifyPolygroupMode::onMouseButton(UINT message, unsigned, int, int) {
    if (message == WM_LBUTTONDOWN || message == WM_LBUTTONUP) KV_ModeMgr::instance().exitSubMode();
}
