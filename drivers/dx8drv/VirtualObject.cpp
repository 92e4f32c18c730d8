/*
 * Gathers the lights that touch an object and ranks them by how bright they are at its position.
 * prepareProcess empties the list, hands the object to each colliding light and sorts what the
 * prepare methods for the kinds of light have appended. The list and the two flags therefore
 * describe the latest call of prepareProcess.
 */
#include "drivers/dx8drv/VirtualObject.h"

#include "outside/enginecore/driver/Statistics.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/DirectionalLight.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/SpotLight.h"
#include "outside/enginecore/scene/VirtualObject.h"
#include "outside/mathgfx/FastInverseSqrt.h"

#include <algorithm>
#include <cfloat>
#include <cmath>

// The length of the colour as a vector, got as squared / sqrt(squared). A full red of 255 gives
// about 1, full white about 1.73.
static float getBrightness(const P_VirtualLight& light) {
    const G_FColor& color = light.getColor();
    const float squared = color.r * color.r + color.g * color.g + color.b * color.b;
    return squared * M_fastInverseSqrt(squared) / 255;
}

void P_D3DVirtualObject::prepareProcess() {
    P_VirtualObject& object = *getVirtualObject();
    if (P_Scene* const scene = object.getScene(); scene && scene->getCamera())
        P_Statistics::m_clippedPlanesObject += scene->getCamera()->getPlaneCount();

    m_hasDirectionalLight = m_hasPositionalLight = false;
    m_lights.clear();
    for (P_VirtualLight* light = object.getFirstLightCollision(); light;
         light = object.getNextLightCollision())
        light->prepareObject(this);
    // They come in the order of their slots, which lights of equal weight keep.
    std::stable_sort(m_lights.begin(), m_lights.end(),
                     [](const Light& a, const Light& b) { return a.weight > b.weight; });
}

// Without a place there is no distance to weaken it, so its brightness alone is the weight.
void P_D3DVirtualObject::prepareDirectionalLight(P_DirectionalLight* light) {
    m_lights.push_back({getBrightness(*light), light->getSlot(), nullptr});
    m_hasDirectionalLight = true;
}

// Brightness divided by the attenuation polynomial at the object's distance. With attenuation (1,
// 0, 0.01) and a distance of 10 the divisor is 2, which halves the weight. FLT_MIN keeps a sum of
// zero from becoming a division by zero.
float P_D3DVirtualObject::getWeight(const P_PointLight& light) const {
    const float squared = (light.getPosition() - getVirtualObject()->getPosition()).lengthSquared();
    const M_Vector3 attenuation = light.getAttenuation();
    const float fall = attenuation.x + attenuation.y * std::sqrt(squared) + attenuation.z * squared;
    return getBrightness(light) / std::max(fall, FLT_MIN);
}

void P_D3DVirtualObject::preparePointLight(P_PointLight* light) {
    m_lights.push_back({getWeight(*light), light->getSlot(), light});
    m_hasPositionalLight = true;
}

// By how much of its cone reaches the object's place. One that shines past it comes last.
void P_D3DVirtualObject::prepareSpotLight(P_SpotLight* light) {
    const M_Vector3 towards = (getVirtualObject()->getPosition() - light->getPosition()).normalizeSafe();
    const float cosine = towards.dot(light->getDirection().normalizeSafe());
    // The angles span the whole cone, while the cosine is measured from its axis, hence the
    // halves.
    const float outer = std::cos(light->getFalloffAngle() / 2),
                inner = std::cos(light->getHotspotAngle() / 2);
    // Between the two cones the share grows linearly in the cosine: outer 0.5, inner 0.9 and
    // cosine 0.7 give 0.5. Equal angles never reach the division, as one of the first two cases
    // then holds.
    const float cone = cosine <= outer ? 0 : cosine > inner ? 1 : (cosine - outer) / (inner - outer);
    m_lights.push_back({getWeight(*light) * cone, light->getSlot(), nullptr});
    m_hasPositionalLight = true;
}
