/*
 * Lays a polygon of one object into the plane of a polygon of another by turning and moving the
 * whole object. Entering the mode keeps the polygon picked at that moment as the source; the next
 * press of the left button takes the polygon picked then as the target, calls align if the two fit
 * together, and ends the mode. The object to move is the mesh of the source, or the closed prefab
 * around it.
 */
#include "kavro/geometrytools/AlignObjectsMode.h"

#include "kavro/edits/ObjectMoveUndo.h"
#include "kavro/edits/SelectionTransformer.h"
#include "kavro/framework/EditSettings.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/framework/OutputWindow.h"
#include "scenedoc/entities/HierarchyUtils.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>

static KV_Polygon* pickedPolygon() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document) return nullptr;
    return document->getActivePolygon() ? document->getActivePolygon()
                                        : document->getActiveSecondaryPolygon(); // in a prefab
}

// A mesh in a closed prefab takes that along.
static KV_LevelEntity* objectOf(KV_Polygon& polygon) {
    KV_LevelEntity* const mesh = polygon.accessParent();
    KV_LevelEntity* const prefab = KV_HierarchyUtils::getParentPrefab(mesh, false);
    return prefab ? prefab : mesh;
}

// Needs a picked polygon, which both callers test first.
static bool mayMovePickedObject() { return mayMoveWithAllBelow(objectOf(*pickedPolygon())); }

bool KV_AlignObjectsMode::canExecute() { return pickedPolygon() && mayMovePickedObject(); }

const char* KV_AlignObjectsMode::getRefusal() const {
    // With nothing picked the mode cannot run either, but then the text is empty.
    return pickedPolygon() && !mayMovePickedObject() ? whyRoomsStay : "";
}

KV_CommandResult KV_AlignObjectsMode::execute(KV_CommandParams* params) {
    enterOrLeaveOnEvent(params);
    return KV_DONE;
}

void KV_AlignObjectsMode::enter() {
    KV_SubMode::enter();
    m_source = pickedPolygon();
}

void KV_AlignObjectsMode::onMouseButton(UINT message, unsigned, int, int) {
    if (message != WM_LBUTTONDOWN) return;
    MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    // An undo may have taken the object away meanwhile.
    if (document && m_source && m_source->getParent()->isParent(document->accessLevel())) {
        const KV_Polygon* const target = pickedPolygon();
        KV_LevelEntity* const moved = objectOf(*m_source);
        // What would move along is no other object.
        if (!target || target->getParent() == m_source->getParent() || target->getParent()->isParent(moved)) {
            KV_OutputWindowController::instance().warning(
                "Align failed: select a polygon from another object to align");
        } else {
            align(moved, *m_source, *target);
        }
    }
    // Reached after a refusal and with a vanished source as well, so one press ends the mode in
    // any case.
    KV_ModeMgr::instance().exitSubMode();
}

void KV_AlignObjectsMode::align(KV_LevelEntity* moved, const KV_Polygon& source, const KV_Polygon& target) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    document.accessSelection()->clear();
    document.accessSelection()->add(moved);
    // The object is selected before this, and its state is saved and pushed before place changes
    // anything, so the record holds the old position.
    KV_ObjectMoveUndo* const undo = KV_ObjectMoveUndo::create(this);
    KV_SelectionTransformer::instance().prepare(undo->getSaved());
    KV_ObjectMoveUndo::push(undo);

    // Everything in the space in which the object stands, wherever it and its keyframes have turned to.
    const KV_LevelEntity& space = *moved->getParent();
    const auto normalOf = [&](const KV_Polygon& polygon) {
        return space.vectorWorldToObject(polygon.m_normal * polygon.getParent()->getWorldRotation())
            .normalizeSafe();
    };
    // A point takes the whole transform, while a normal above is only turned.
    const auto pointOf = [&](const KV_Polygon& polygon) {
        return space.worldToObject(polygon.getParent()->worldTransform(polygon.m_pointOnPlane));
    };
    const M_Vector3d from = normalOf(source), to = normalOf(target), axis = from ^ to;
    M_Matrix4x3d change;
    // Rounding can bring the dot product of two unit vectors slightly above 1, for which acos
    // gives no number; hence the clamp.
    if (axis.length() > 1e-6)
        change.rotation.makeRotation(M_Vector3d(axis).normalize(),
                                     static_cast<float>(std::acos(std::clamp(from.dot(to), -1.0, 1.0))));
    // The turn goes around the object's own position: a point p becomes p * R + pivot - pivot * R,
    // which leaves the pivot where it is.
    const M_Vector3d pivot = moved->getPosition(), normal = from * change.rotation;
    change.translation = pivot - pivot * change.rotation;
    // Shifts along the common normal only, so the object does not slide sideways. With the normal
    // (0, 0, 1), a source point at height 3 after the turn and a target at height 10, it moves up
    // by 7.
    change.translation += normal * normal.dot(pointOf(target) - pointOf(source) * change);
    KV_SavedTransform(moved).place(change, KV_EditSettings::instance().getAnimate());
}
