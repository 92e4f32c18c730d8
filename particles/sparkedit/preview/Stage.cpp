/*
 * Builds a small tree of scene objects, places it from the preview settings and moves it frame by
 * frame. reset() has to come before advance(), which goes on from the velocity and the camera's
 * start that reset() stores. advance() moves the object first, so that follow() aims at its new
 * place, and then shifts the surroundings by the way the camera has gone.
 */
#include "particles/sparkedit/preview/Stage.h"

#include "particles/sparkedit/model/Configuration.h"

#include <algorithm>
#include <numbers>

PSE_Stage::PSE_Stage() {
    surroundings.addTo(&scene);
    object.addTo(&scene);
    system.addTo(&object);
    camera.setName("Camera");
    camera.addTo(&scene);
}

static M_Matrix3 turn(const M_Vector3& degrees) {
    M_Matrix3 rotation;
    for (int axis = 0; axis < 3; ++axis) {
        M_Vector3 around;
        around[axis] = 1;
        rotation *= M_Matrix3().makeRotation(around, degrees[axis] * std::numbers::pi_v<float> / 180);
    }
    return rotation;
}

void PSE_Stage::reset(const PSE_PreviewSettings& settings) {
    surroundings.setPosition({});
    object.setPosition(settings.objectOffset);
    system.setObjectMatrix({turn(settings.systemRotation), settings.systemOffset});
    m_velocity = settings.velocity;

    // Both planes may be set to the same distance, which is no range.
    camera.setRange(settings.frontPlane, std::max(settings.backPlane, settings.frontPlane * 1.001f));
    m_cameraStart = settings.cameraTarget - M_Vector3(0, 0, settings.cameraDistance);
    camera.setObjectMatrix({{}, m_cameraStart});
}

void PSE_Stage::advance(const PSE_PreviewSettings& settings, float seconds) {
    M_Vector3 velocity = m_velocity;
    if (settings.gravityAffectsSystem) m_velocity.y -= settings.gravity * seconds;
    // The mean of the old and new velocity is exact under constant gravity: from rest, with
    // gravity 10 for 1 second, the mean is -5 and the object falls 5.
    velocity = (velocity + m_velocity) * 0.5f;
    object.setPosition(object.getPosition() + velocity * seconds);

    if (!settings.cameraFollows) return;
    follow(settings.cameraDistance);
    // So a long flight does not leave the scene behind.
    if (!settings.sceneLocked) surroundings.setPosition(camera.getPosition() - m_cameraStart);
}

// Is drawn along behind the object, and looks at it.
void PSE_Stage::follow(float distance) {
    const M_Vector3 target = object.getPosition(), way = target - camera.getPosition();
    const float length = way.length();
    // Put this way round, the test also stops a NaN, besides a camera exactly at the object, which
    // has no direction to look in.
    if (!(length > 0)) return;
    M_Matrix4x3 place = camera.getObjectMatrix();
    place.rotation[2] = way / length;
    const M_Vector3 right = M_Vector3(0, 1, 0) ^ place.rotation[2];
    if (right.length() > 0.001f) place.rotation[0] = M_Vector3(right).normalize(); // else it looks up or down
    place.rotation[1] = place.rotation[2] ^ place.rotation[0];
    // The camera is pulled but not pushed: when it is nearer than the distance, it turns and stays
    // where it is.
    if (length > distance) place.translation = target - place.rotation[2] * distance;
    camera.setObjectMatrix(place);
}
