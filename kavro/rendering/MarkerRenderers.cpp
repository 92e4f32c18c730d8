/*
 * Draws the markers of lights, triggers, portals and lighting boxes, and decides which are near
 * enough to be drawn. Each renderer casts its entity to the kind it stands for without a check, so
 * it must be made for an entity of that kind. Shapes come from the current rendering context,
 * which has to be set while they are drawn. The distance tests hand the base class a squared
 * reach, so that large markers can count from further away.
 */
#include "kavro/rendering/MarkerRenderers.h"

#include "kavro/framework/DisplayFilter.h"
#include "kavro/rendering/Primitives.h"
#include "kavro/rendering/RenderingContext.h"
#include "scenedoc/entities/LevelEntityDynPointlight.h"
#include "scenedoc/entities/LevelEntityPortal.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityRadiosityLight.h"
#include "scenedoc/entities/LevelEntityVolLightingBox.h"
#include "scenedoc/entities/UISphereEntity.h"
#include "scenedoc/geometry/Mesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Draws in one of the two passes only: a trigger when translucent is true, any other sphere when
// it is false.
void KV_SphereRenderer::draw(bool translucent) const {
    const auto* const marker = static_cast<const KV_UISphereEntity*>(m_entity);
    // One enters the sphere of a trigger: it must not hide what stands in it.
    if ((m_entity->getEntityId() == KV_TYPE_TRIGGER) != translucent) return;
    KV_RenderingContext::getCurrent()->getSphere()->draw(M_Vector3(marker->getWorldPosition()),
                                                         static_cast<float>(marker->getRadius()),
                                                         marker->getColor(), translucent);
}

double KV_SphereRenderer::getReach() const {
    return static_cast<const KV_UISphereEntity*>(m_entity)->getRadius();
}

bool KV_SphereRenderer::isWithinHidingDistance() const {
    const double radius = getReach();
    // The box around the sphere is what is tested against the view: radius 2 at x = 5 spans 3 to
    // 7.
    const M_Vector3d reach(radius, radius, radius), &at = m_entity->getWorldPosition();
    return KV_EntityRenderer::isWithinHidingDistance(radius * radius) && isInView(at - reach, at + reach);
}

// Divides whole numbers, so the rest is dropped: (255, 128, 7) by 8 gives (31, 16, 0).
static G_Color dimmed(const G_Color& colour, int divisor) {
    return {static_cast<std::uint8_t>(colour.r / divisor), static_cast<std::uint8_t>(colour.g / divisor),
            static_cast<std::uint8_t>(colour.b / divisor)};
}

void KV_DynPointLightRenderer::renderTranslucent() {
    if (!MFC_DisplayFilterDlg::instance().showDynLightsRadius()) return;
    const auto* const light = static_cast<const KV_LevelEntityDynPointlight*>(m_entity);
    KV_RenderingContext::getCurrent()->getSphere()->draw(
        M_Vector3(light->getWorldPosition()), light->getFalloff(), dimmed(light->getColor(), 8), true);
}

// Who stands in its light sees how far that goes, also with the lamp behind him.
double KV_DynPointLightRenderer::getReach() const {
    const double radius = KV_SphereRenderer::getReach();
    if (!MFC_DisplayFilterDlg::instance().showDynLightsRadius()) return radius;
    const auto* const light = static_cast<const KV_LevelEntityDynPointlight*>(m_entity);
    // The larger of marker and light counts, since either may be the one that reaches into the
    // view.
    return std::max<double>(radius, light->getFalloff());
}

// The fallback is passed by value and overwritten with the centre, so without a polygon it comes
// back unchanged.
static M_Vector3d middleOf(const KV_Polygon* polygon, M_Vector3d otherwise) {
    if (polygon) polygon->getCenter(otherwise);
    return otherwise;
}

// Large levels have thousands of these and of portals. Where each is, is asked of those alone that show.
bool KV_SpotLightRenderer::isWithinHidingDistance() const {
    // The filter is asked first, which spares the distance test when spotlights are hidden. The
    // reach is 0, so only the place itself counts.
    return MFC_DisplayFilterDlg::instance().getFilter().Spotlights &&
           KV_EntityRenderer::isWithinHidingDistance(0);
}

M_Vector3d KV_SpotLightRenderer::getMiddle() const {
    return middleOf(static_cast<const KV_LevelEntityRadiosityLight*>(m_entity)->getRadiosityPolygon(),
                    m_entity->getWorldPosition());
}

// The cone in which a surface sends out its light.
void KV_SpotLightRenderer::renderTranslucent() {
    const auto* const light = static_cast<const KV_LevelEntityRadiosityLight*>(m_entity);
    const KV_Polygon* const polygon = light->getRadiosityPolygon();
    // At 180 degrees the half angle is 90, where the tangent has no usable value and a cone would
    // be flat.
    if (!polygon || light->getFalloffAngle() >= 180) return;
    const M_Vector3d centre = getMiddle();
    constexpr double length = 2;
    // Dividing by 360 halves the angle and turns it into radians at once: 90 degrees give the
    // tangent of 45, which is 1, and a radius of 2.
    const double radius = length * std::tan(light->getFalloffAngle() * std::numbers::pi / 360);
    // The cone's tip points along its z axis; it stands in the surface and opens along the normal.
    const M_Vector3d normal = polygon->m_normal * polygon->getParent()->getWorldRotation();
    // The helper axis must not be nearly parallel to the normal, or the cross product is too short
    // to normalize. A normal of (0, 1, 0) therefore takes the x axis and gives (0, 0, -1).
    const M_Vector3d side =
        (std::abs(normal.y) < 0.9 ? normal ^ M_Vector3d(0, 1, 0) : normal ^ M_Vector3d(1, 0, 0)).normalize();
    M_Matrix4x3 placement;
    placement.rotation[0] = M_Vector3(side * radius);
    placement.rotation[1] = M_Vector3((normal ^ side) * radius);
    // The z axis points back to the surface from a place 2 in front of it. A tip at z = 1 thus
    // lands at centre + 2 - 2 along the normal, which is the centre itself.
    placement.rotation[2] = M_Vector3(normal * -length);
    placement.translation = M_Vector3(centre + normal * length);
    KV_RenderingContext::getCurrent()->getCone()->draw(placement, dimmed(light->getColor(), 6), true);
}

bool KV_PortalRenderer::isWithinHidingDistance() const {
    // A portal without a label is not shown at all, and the cheaper question is not put to the
    // base class then.
    return !KV_RenderingContext::getLabel(m_entity).empty() && KV_EntityRenderer::isWithinHidingDistance(0);
}

M_Vector3d KV_PortalRenderer::getMiddle() const {
    return middleOf(static_cast<const KV_LevelEntityPortal*>(m_entity)->getPortalPolygon(),
                    m_entity->getWorldPosition());
}

void KV_VolLightingBoxRenderer::renderTranslucent() {
    const auto* const box = static_cast<const KV_LevelEntityVolLightingBox*>(m_entity);
    M_Matrix4x3 placement(M_Matrix3(box->getWorldRotation()), M_Vector3(box->getWorldPosition()));
    // Each row is an axis of the box after its turn, so scaling the rows stretches the cube along
    // the box's own sides, not those of the world.
    for (int axis = 0; axis < 3; ++axis) placement.rotation[axis] *= static_cast<float>(box->getSize()[axis]);
    KV_RenderingContext::getCurrent()->getCube()->draw(placement, {110, 110, 75}, true);
}

bool KV_VolLightingBoxRenderer::isWithinHidingDistance() const {
    const auto& size = static_cast<const KV_LevelEntityVolLightingBox*>(m_entity)->getSize();
    // The largest side is enough as a reach: half the diagonal of a box is at most about 0.87 of
    // it. A size of 4, 2 and 6 passes on 36.
    const double largest = std::max({size[0], size[1], size[2]});
    return KV_EntityRenderer::isWithinHidingDistance(largest * largest);
}
