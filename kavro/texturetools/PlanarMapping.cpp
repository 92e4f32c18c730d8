/*
 * Carries the mapping of one polygon, and on request a material, over to the polygons of the
 * selected groups. The gathering notes the reference polygon and the groups; the caller then
 * changes that polygon, and projectMapping reads the new mapping from it and lays it on the
 * members. With the mode off the list of groups is empty, so both later steps do nothing and
 * callers need not ask first.
 */
#include "kavro/texturetools/PlanarMapping.h"

#include "kavro/edits/ApplyTextureUndo.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "kavro/framework/ModeMgr.h"
#include "kavro/texturetools/TextureMapping.h"
#include "kavro/texturetools/UVChangeUndo.h"
#include "scenedoc/entities/LevelEntityPolygonGroup.h"

KV_PlanarMappingMode* KV_PlanarMappingMode::getCurrent() {
    return dynamic_cast<KV_PlanarMappingMode*>(KV_ModeMgr::instance().getMainMode());
}

void KV_PlanarMappingMode::setPlanarMapping(bool on) {
    // Text is pushed or popped when the state really changes, so a repeated call with the same
    // value leaves the status line balanced.
    if (MFC_MainFrame* const frame = MFC_MainFrame::getInstance(); frame && on != m_on) {
        if (on)
            frame->pushStatusText("Planar Map", true);
        else
            frame->popStatusText();
    }
    m_on = on;
}

void KV_PlanarMappingMode::gatherPolygroups(KV_Polygon* reference) {
    m_reference = reference;
    m_groups.clear();
    if (!m_on) return;
    for (KV_LevelEntity* entity : MFC_KavroDoc::getActive()->accessSelection()->getEntities())
        if (auto* const group = dynamic_cast<KV_LevelEntityPolygonGroup*>(entity)) m_groups.push_back(group);
}

void KV_PlanarMappingMode::projectMapping(KV_UVChangeUndo* undo) const {
    if (m_groups.empty()) return;
    // Taken in the world, since the groups may hang in different meshes.
    const M_PlanarSpace3d space = KV_getWorldMapping(*m_reference);
    for (const KV_LevelEntityPolygonGroup* group : m_groups)
        for (KV_Polygon* polygon : group->getSorted()) {
            if (undo) undo->recordPolygon(polygon);
            polygon->planarMap(space);
        }
}

void KV_PlanarMappingMode::applyMaterial(KV_Material* material, KV_ApplyTextureUndo* undo,
                                         bool rescale) const {
    KV_PolygonPositions positions;
    for (const KV_LevelEntityPolygonGroup* group : m_groups)
        for (KV_Polygon* polygon : group->getSorted()) {
            if (undo) undo->recordPolygon(polygon->getParent(), positions.of(polygon), material);
            polygon->setMaterial(material);
            const int layer = polygon->getUVSpaceID();
            if (rescale) material->fit(polygon->editUVSpace(layer), layer);
        }
}

void KV_setMapping(KV_Polygon& polygon, const M_PlanarSpace3d& space, KV_UVChangeUndo& undo) {
    // Recorded before the write below, so that the record meets the old mapping.
    undo.recordPolygon(&polygon);
    KV_PlanarMappingMode* const planar = KV_PlanarMappingMode::getCurrent();
    if (planar) planar->gatherPolygroups(&polygon);
    polygon.editUVSpace(polygon.getUVSpaceID()) = space;
    if (planar) planar->projectMapping(&undo);
}
