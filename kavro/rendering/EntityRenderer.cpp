/*
 * Chooses what each frame draws and makes the renderers that belong to the entities. isVisible
 * walks the tree from parent to child, enters the entities that pass its tests in the lists of the
 * current KV_RenderingContext and adds their labels. The renderer is queued there with its
 * distance from the camera. The factory below gives each kind of entity its renderer, and the
 * level's renderer is where the walk begins.
 */
#include "kavro/rendering/EntityRenderer.h"

#include "bedrock/Profile.h"
#include "kavro/framework/DisplayFilter.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/rendering/MarkerRenderers.h"
#include "kavro/rendering/MeshRenderer.h"
#include "kavro/rendering/RenderingContext.h"
#include "render/drawkit/Bound.h"
#include "render/drawkit/TextRenderer.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/entities/LevelEntityTriMesh.h"

#include <utility>

// The result tells whether there was a context, not whether this entity is drawn. The mark is read
// and reset before the entity's own visibility is asked, so it is used up even for an entity that
// is switched off.
bool KV_EntityRenderer::isVisible() {
    KV_RenderingContext* const context = KV_RenderingContext::getCurrent();
    if (!context) return false;
    // Marks last one frame.
    if (std::exchange(m_marked, true) && m_entity->isVisible()) {
        const R_Profile profile("isVisible");
        // A plain render takes meshes only and draws no labels.
        const bool isPlain = context->isPlainRender();
        if (isWithinHidingDistance() && !MFC_DisplayFilterDlg::instance().isFilteredOut(m_entity) &&
            (!isPlain || dynamic_cast<const KV_MeshInterface*>(m_entity))) {
            const M_Vector3d eye = m_entity->getDocument()->getKVCamera()->readPosition();
            context->addDrawn(m_entity);
            context->queueRenderer(this, static_cast<float>((getMiddle() - eye).length()));
            if (!isPlain) drawLabel();
        }
    }
    // Children are asked even when their parent was not queued, since they may be nearer or pass
    // the filter by themselves. A child in a hidden room is not asked, which leaves out everything
    // below it too.
    for (KV_LevelEntity* child : m_entity->getChildren())
        if (KV_EntityRendererInterface* const renderer = child->getRenderer())
            if (!context->accessRooms().isHidden(child)) renderer->isVisible();
    return true;
}

// The hiding distance, the distance in the queue and the place of the label all come from here, so
// an override changes the three together.
M_Vector3d KV_EntityRenderer::getMiddle() const { return m_entity->getWorldPosition(); }

bool KV_EntityRenderer::isWithinHidingDistance(double extra) const {
    const double reach = MFC_KavroApp::accessPreferences().getDistanceHidingOffset();
    const M_Vector3d way = getMiddle() - m_entity->getDocument()->getKVCamera()->readPosition();
    // Both sides are squares, which saves the root. With a reach of 10 and an `extra` of 44 the
    // limit is 144, so things up to 12 away pass.
    return way.dot(way) <= reach * reach + extra;
}

bool KV_EntityRenderer::isInView(const M_Vector3d& min, const M_Vector3d& max) const {
    const KV_RenderingContext* const context = KV_RenderingContext::getCurrent();
    // Without a view volume everything counts as in view. A context must be current, as it is used
    // without a check.
    return !context->getViewVolume() || R::BoundBox(M_Vector3(min), M_Vector3(max))
                                            .isInsideVolume(context->getViewVolume(), M_Matrix4x3());
}

bool KV_EntityRenderer::showsLightmaps() const {
    const e_RenderingMode mode = m_entity->getDocument()->getPreferences()->getRenderingMode();
    return mode == RM_LIGHTMAP_ONLY || mode == RM_DIFFUSE_LIGHTMAP;
}

void KV_EntityRenderer::drawLabel() const {
    R::TextRenderer* const text = R::TextRenderer::getInstance();
    const std::string label = KV_RenderingContext::getLabel(m_entity);
    // The text is centred on the same middle that the distance tests use.
    if (text && !label.empty()) text->drawText(M_Vector3(getMiddle()), label, R::TextRenderer::Center);
}

// --- the factory

KV_EntityRendererInterface* KV_RendererFactory::createVolLightingBoxRenderer(KV_LevelEntity* entity) {
    return R_new<KV_VolLightingBoxRenderer>(entity);
}
KV_EntityRendererInterface* KV_RendererFactory::createSpotLightRenderer(KV_LevelEntity* entity) {
    return R_new<KV_SpotLightRenderer>(entity);
}
KV_EntityRendererInterface* KV_RendererFactory::createTriMeshRenderer(KV_LevelEntity* entity) {
    // The cast is not checked: this must be called for triangle meshes only, as createMeshRenderer
    // must for a KV_Mesh.
    return R_new<KV_TriMeshRenderer>(static_cast<KV_LevelEntityTriMesh*>(entity));
}
KV_EntityRendererInterface* KV_RendererFactory::createPrefabContentRenderer(KV_LevelEntity* entity) {
    return R_new<KV_PrefabContentRenderer>(entity);
}
KV_EntityRendererInterface* KV_RendererFactory::createPortalRenderer(KV_LevelEntity* entity) {
    return R_new<KV_PortalRenderer>(entity);
}
KV_EntityRendererInterface* KV_RendererFactory::createSphereRenderer(KV_LevelEntity* entity) {
    return R_new<KV_SphereRenderer>(entity);
}
KV_EntityRendererInterface* KV_RendererFactory::createDynPointLightRenderer(KV_LevelEntity* entity) {
    return R_new<KV_DynPointLightRenderer>(entity);
}
KV_EntityRendererInterface* KV_RendererFactory::createMeshRenderer(KV_LevelEntity* entity) {
    return R_new<KV_MeshRenderer>(static_cast<KV_Mesh*>(entity));
}
KV_EntityRendererInterface* KV_RendererFactory::createLevelRenderer(KV_LevelEntity* entity) {
    return R_new<KV_LevelRenderer>(entity);
}
