/*
 * Turns an object's volume lighting, its strongest point light, its material and the camera's
 * place into one block of shader constants. Places and directions go through the object's
 * world-to-object matrix, so a shader can light untransformed vertices. The list of lights must
 * have been prepared and sorted before.
 */
#include "drivers/dx8drv/VolumeConstants.h"

#include "drivers/dx8drv/VirtualObject.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/PointLight.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <algorithm>

static M_Vector4 convert(const G_FColor& color) { return {color.r / 255, color.g / 255, color.b / 255, 1}; }

P_VolumeConstants P_makeVolumeConstants(const P_D3DVirtualObject& lights, const P_Material& material) {
    P_VirtualObject& object = *lights.getVirtualObject();
    const P_VolumeLighting& volume = object.getVolumeLighting();
    const M_Matrix4x3& toObject = object.getWorldToObjectMatrix();

    P_VolumeConstants constants;
    constants.ambient = convert(volume.ambient);
    for (int i = 0; i < 2; ++i) {
        // The stored direction is that in which the light travels, so it is negated to point
        // towards the light. Only the rotation part applies to a direction, and normalizing
        // removes any scale it brings.
        const M_Vector3 towards = -volume.lights[i].direction * toObject.rotation;
        constants.directions[i] = {M_Vector3(towards).normalizeSafe(), 0};
        constants.colors[i] = convert(volume.lights[i].color);
    }

    // Stands when no point light touches the object: black adds nothing, and an attenuation of 1
    // keeps the divisor from being zero.
    constants.pointColor = {0, 0, 0, 1};
    constants.pointAttenuation = {1, 0, 0, 0};
    // The list is sorted by weight, so the first entry with a point light is the strongest of that
    // kind, even when other lights come before it.
    const auto strongest = std::ranges::find_if(lights.getLights(), &P_D3DVirtualObject::Light::point);
    if (strongest != lights.getLights().end()) {
        const P_PointLight& point = *strongest->point;
        constants.pointPosition = {point.getPosition() * toObject, 1};
        constants.pointColor = convert(point.getColor());
        constants.pointAttenuation = {point.getAttenuation(), point.getFalloffRange()};
    }

    constants.diffuse = convert(material.getDiffuseColor());
    constants.specular = convert(material.getSpecularColor());
    // Replaces the 1 that convert has put there.
    constants.specular.w = material.getSpecularExponent();
    // The object must be in a scene that has a camera, as both pointers are followed unchecked.
    constants.eye = {object.getScene()->getCamera()->getPosition() * toObject, 1};
    return constants;
}
