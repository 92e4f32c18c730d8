/*
 * Writes the scene's colours, helpers, lights and cameras, each as one record appended to
 * `m_outputFile`, with the values they have at `m_startTime`. The methods for nodes first leave
 * out those that aren't exported, then let fillNodeRecord fill the part common to all nodes.
 * Lengths of cameras are multiplied by the export's scale here, while LightValues is given the
 * scale for those of lights.
 */
#include "maxplugins/qmexport/LightValues.h"
#include "maxplugins/qmexport/SceneExport.h"

using namespace max;

void QMSceneExport::convertEnvironment() {
    const auto color = [](const Point3& c) {
        // A channel of 0.5 gives 127.5 and is stored as 127.
        return G_Color(G_FColor(c.x * 255, c.y * 255, c.z * 255)); // cut to whole numbers
    };
    Interval valid = FOREVER;
    m_outputFile << QM2::EnvironmentChunk{color(m_ip->GetAmbient(m_startTime, valid)),
                                          color(m_ip->GetBackGround(m_startTime, valid))};
}

void QMSceneExport::convertHelper(const INode* node) {
    if (!isNodeExported(node)) return;
    QM2::HelperChunk helper;
    fillNodeRecord(helper.node, node);
    helper.text = classNameOf(evaluate(node));
    m_outputFile << helper;
}

void QMSceneExport::convertLight(const INode* node) {
    if (!isNodeExported(node)) return;
    const LightValues values(*node, m_startTime, m_options.m_fScale);
    // Serves all the light records: a branch for fields that a record lacks is dropped when
    // compiling, so a new kind of light needs only its case below.
    const auto write = [&](auto light) {
        fillNodeRecord(light.node, node);
        light.color = values.color;
        light.multiplier = values.brightness;
        if constexpr (requires { light.attenuationStart; }) {
            light.attenuationStart = values.attenuationStart;
            light.attenuationEnd = values.attenuationEnd;
        }
        if constexpr (requires { light.hotSpotAngle; }) {
            light.hotSpotAngle = values.hotSpotAngle;
            light.fallOffAngle = values.fallOffAngle;
        }
        m_outputFile << light;
    };
    // Target and free spots share a record. A type without a case writes nothing.
    switch (values.type) {
    case OMNI_LGT:
        return write(QM2::PointLightChunk());
    case TSPOT_LIGHT:
    case FSPOT_LIGHT:
        return write(QM2::SpotLightChunk());
    case DIR_LIGHT:
        return write(QM2::DirectionalLightChunk());
    }
}

// The node must hold a camera, since the cast doesn't check it. The near plane is compared after
// scaling: 0.05 at a scale of 0.01 is 0.0005 and is raised to 0.001, with a message that doesn't
// stop the export.
void QMSceneExport::exportCamera(const INode* node) {
    constexpr float MIN_FRONT_PLANE = 0.001f;
    if (!isNodeExported(node)) return;
    CameraState state;
    Interval valid = FOREVER;
    static_cast<CameraObject*>(evaluate(node))->EvalCameraState(m_startTime, valid, &state);

    QM2::CameraChunk camera;
    fillNodeRecord(camera.node, node);
    camera.fieldOfView = state.fov;
    camera.nearClipping = m_options.m_fScale * state.hither;
    camera.farClipping = m_options.m_fScale * state.yon;
    if (camera.nearClipping < MIN_FRONT_PLANE) {
        addMessage("INFO: Camera \"%s\" had front plane set to %.4f. It was changed to %.4f", node->GetName(),
                   double(camera.nearClipping), double(MIN_FRONT_PLANE));
        camera.nearClipping = MIN_FRONT_PLANE;
    }
    m_outputFile << camera;
}
