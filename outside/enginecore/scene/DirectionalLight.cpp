/*
 * Turns a light towards a direction and passes it to the driver or object method made for its
 * kind.
 */
#include "outside/enginecore/scene/DirectionalLight.h"

#include "outside/enginecore/driver/CPUDriver.h"
#include "outside/enginecore/scene/DeviceDependentVirtualObject.h"

#include <cmath>

void P_DirectionalLight::setDirection(const M_Vector3& direction) {
    const M_Vector3 z = M_Vector3(direction).normalizeSafe();
    if (z == M_Vector3::zero()) return;
    // Any axis will do that does not lie along the direction.
    const M_Vector3 up = std::abs(z.y) < 0.9f ? M_Vector3::unitY() : M_Vector3::unitZ();
    const M_Vector3 x = (up ^ z).normalize();
    // The direction becomes the third row, in the parent's space, whereas getDirection reads it in
    // the world's.
    accessObjectMatrix().rotation = {x, z ^ x, z};
}

void P_DirectionalLight::prepareScene(P_CPUDriver* driver, int slot) {
    driver->prepareSceneDirectionalLight(this, slot);
}
void P_DirectionalLight::prepareObject(P_DeviceDependentVirtualObject* object) {
    object->prepareDirectionalLight(this);
}
