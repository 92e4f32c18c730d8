/*
 * Prepares the device for the vertices of one primitive, before its material passes are drawn.
 * setupPipeline() serves vertices that the device transforms: clipping comes first, then either a
 * vertex shader with its constants or the fixed sequence of projection, skinning, lights and fog.
 * setupScreenVertices() serves those that are already on the screen and switches all of this off.
 * Both return false when the device refuses the vertex format or shader, and nothing is drawn
 * then. The lights enabled here stay on through all passes until restorePipeline() puts them out.
 */
#include "drivers/dx8drv/Conversion.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/DDVertexBuffer.h"
#include "drivers/dx8drv/OutputPrimitive.h"
#include "drivers/dx8drv/Shader.h"
#include "drivers/dx8drv/VirtualObject.h"
#include "drivers/dx8drv/VolumeConstants.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/VirtualLight.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <algorithm>

// A little nearer for materials that lie on another surface.
static M_Matrix4 getProjection(const P_Camera& camera, const P_Material& material) {
    M_Matrix4 projection = camera.getProjectionMatrix();
    // This term is divided by the distance later on, so the shift shrinks with it: 0.01 brings a
    // point at distance 10 nearer by 0.001 in the depth buffer.
    projection[3].z -= material.getDetailOffset();
    return projection;
}

// A plane is four factors: a point lies on it when its coordinates, each times its factor, come to 0. With a
// vertex shader the device asks for those of the points that the shader puts out.
static M_Vector4 toClipSpace(const M_Vector4& plane, const P_Camera& camera, const M_Matrix4& projection) {
    // First the plane is brought into the camera's space, where `left` is its fourth factor, then
    // the projection is undone. This takes a projection that only scales x and y, and puts the
    // distance into w. Example: the plane at distance 5 has the factors 0, 0, 1, -5. With
    // projection[2].z = 1 and projection[3].z = -1 they become 0, 0, 5, -4. A point at distance 5
    // comes out with z = 4 and w = 5, and 5 * 4 - 4 * 5 is 0.
    const M_Vector3 normal(plane.x, plane.y, plane.z);
    const M_Matrix4x3& toWorld = camera.getObjectToWorldMatrix();
    const float left = toWorld.translation.dot(normal) + plane.w;
    const float depth = left / projection[3].z;
    return {toWorld.rotation[0].dot(normal) / projection[0].x,
            toWorld.rotation[1].dot(normal) / projection[1].y, depth,
            toWorld.rotation[2].dot(normal) - depth * projection[2].z};
}

static P_D3DVertexShader* findVertexShader(const P_Material& material) {
    // Must decide as P_D3DProcessing::choose() does, which plans for the fixed pipeline under a
    // shadow material.
    return P_Material::getShadowMaterial() ? nullptr
                                           : dynamic_cast<P_D3DVertexShader*>(material.getVertexShader());
}

bool P_D3DOutputPrimitive::setupPipeline() {
    P_VirtualObject& object = *getPrimitiveInstance()->getObject();
    const P_Material& material = *getPrimitiveInstance()->getMaterial();
    const P_Camera& camera = *object.getScene()->getCamera();
    P_D3DVertexShader* const shader = findVertexShader(material);

    // The state takes the bits of a float; 1 leaves the triangles undivided.
    m_driver.setRenderState(D3DRS_PATCHSEGMENTS,
                            P_toBits(usesD3DTesselation() ? material.getTesselation() : 1));
    // Must agree with the handle that setupVertexShader() picks, which is made for one kind of
    // processing only.
    m_driver.setRenderState(D3DRS_SOFTWAREVERTEXPROCESSING, usesD3DSoftwareProcessing());
    setupClipping(object, shader);
    // The shader does the work of all that follows, so no transform, light or fog mode is set for
    // it.
    if (shader) return setupVertexShader(object, *shader);

    if (!m_driver.setVertexShader(getAnyVertices().getFVF())) return false;
    m_driver.setTransform(D3DTS_PROJECTION, P_toD3DMatrix(getProjection(camera, material)));
    setupSkinning(object);
    setupLighting(object, static_cast<P_D3DVirtualObject&>(*object.getDeviceDependent()));
    setupFog(object);
    return true;
}

bool P_D3DOutputPrimitive::setupScreenVertices() {
    // States outlast a primitive, so whatever the one before may have switched on is switched off
    // one by one.
    m_driver.setRenderState(D3DRS_CLIPPING, 0);
    m_driver.setRenderState(D3DRS_CLIPPLANEENABLE, 0);
    m_driver.setRenderState(D3DRS_VERTEXBLEND, D3DVBF_DISABLE);
    m_driver.setRenderState(D3DRS_INDEXEDVERTEXBLENDENABLE, 0);
    m_driver.setRenderState(D3DRS_LIGHTING, 0);
    m_driver.setRenderState(D3DRS_FOGVERTEXMODE, D3DFOG_NONE);
    return m_driver.setVertexShader(getAnyVertices().getFVF());
}

void P_D3DOutputPrimitive::setupClipping(P_VirtualObject& object, bool inClipSpace) {
    m_driver.setRenderState(D3DRS_CLIPPING, usesD3DClipping());
    const P_Camera& camera = *object.getScene()->getCamera();
    const unsigned cutting = usesD3DClipping() ? object.getClipMask() : 0;
    unsigned enabled = 0;
    DWORD index = 0;
    // Bit i of the mask stands for plane i of the camera. The planes before the first user plane
    // are left to D3DRS_CLIPPING.
    for (int i = P_Camera::FIRST_USER_PLANE; i < camera.getPlaneCount(); ++i) {
        if (!(cutting >> i & 1)) continue;
        const M_Vector3& normal = camera.getPlane(i).normal;
        // The device keeps points with a result of 0 or more, which is the side the normal points
        // away from. Origin (0, 0, 5) and normal (0, 0, 1) give 0, 0, -1, 5: z = 3 results in 2
        // and stays, z = 7 in -2 and is cut off.
        M_Vector4 plane(-normal, normal.dot(camera.getPlane(i).origin));
        if (inClipSpace)
            plane = toClipSpace(plane, camera, getProjection(camera, *getPrimitiveInstance()->getMaterial()));
        m_driver.getDirect3DDevice()->SetClipPlane(index, &plane.x);
        // Device planes are filled without gaps: if the first and the third user plane cut, they
        // become 0 and 1, and the mask is 3.
        enabled |= 1u << index++;
    }
    m_driver.setRenderState(D3DRS_CLIPPLANEENABLE, enabled);
}

void P_D3DOutputPrimitive::setupSkinning(P_VirtualObject& object) {
    const unsigned matrices = getD3DSkinningMatrices();
    m_driver.setRenderState(D3DRS_INDEXEDVERTEXBLENDENABLE, matrices != 0);
    // The device works out the last weight itself, so n matrices need n - 1 weights: 4 give 3. One
    // matrix would give 0, which means no blending at all, hence the value of its own.
    m_driver.setRenderState(D3DRS_VERTEXBLEND, matrices == 1 ? DWORD(D3DVBF_0WEIGHTS)
                                               : matrices    ? matrices - 1
                                                             : 0);
    const M_Matrix4x3& toWorld = object.getObjectToWorldMatrix();
    m_driver.setTransform(D3DTS_WORLD, P_D3D::convertMatrix(toWorld));
    if (!matrices) return;
    const std::vector<const M_Matrix4x3*>& bones = object.getBoneMatrices();
    // The bone acts first, then the object's place in the world. Index 0 is the same slot as
    // D3DTS_WORLD, so the first bone replaces the matrix set above.
    for (std::size_t i = 0; i < bones.size(); ++i)
        m_driver.setTransform(D3DTS_WORLDMATRIX(DWORD(i)), P_D3D::convertMatrix(*bones[i] * toWorld));
}

// --- light

int P_D3DOutputPrimitive::getEnabledLightCount(const P_D3DVirtualObject& lights, int reserved) const {
    int maximum = P_VirtualLight::getMaximumLightsPerObject();
    // A limit of 0 means that the device has none.
    if (const DWORD active = m_driver.getD3DCaps().d3d.MaxActiveLights)
        maximum = std::min(maximum, int(active));
    // With a maximum of 8, a device limit of 4 and 3 reserved, one light remains. More reserved
    // than allowed gives 0, not a negative count.
    return std::clamp(maximum - reserved, 0, int(lights.getLights().size()));
}

void P_D3DOutputPrimitive::setupLighting(P_VirtualObject& object, P_D3DVirtualObject& lights) {
    m_driver.setRenderState(D3DRS_LIGHTING, usesD3DLighting());
    if (!usesD3DLighting()) return;
    IDirect3DDevice8& device = *m_driver.getDirect3DDevice();
    const P_VolumeLighting& volume = object.getVolumeLighting();
    m_driver.setRenderState(
        D3DRS_AMBIENT, P_toD3DColor(volume.enabled ? volume.ambient : object.getScene()->getAmbientColor()));
    // These slots are written for every lit object, on or off, so those of the object before need
    // no clearing up.
    for (DWORD i = 0; i < P_Scene::FIRST_LIGHT_SLOT; ++i) {
        if (volume.enabled) {
            D3DLIGHT8 light{};
            light.Type = D3DLIGHT_DIRECTIONAL;
            light.Diffuse = light.Specular = P_toColorValue(volume.lights[i].color);
            light.Direction = P_toD3DVector(volume.lights[i].direction);
            device.SetLight(i, &light);
        }
        device.LightEnable(i, volume.enabled);
    }
    const int count = getEnabledLightCount(lights, volume.enabled ? P_Scene::FIRST_LIGHT_SLOT : 0);
    // When there are too many, the first in the list win.
    for (int i = 0; i < count; ++i) device.LightEnable(DWORD(lights.getLights()[i].slot), true);
}

// The lights of one object are not those of the next.
void P_D3DOutputPrimitive::restorePipeline() {
    if (!usesD3DLighting()) return;
    const auto& lights =
        static_cast<P_D3DVirtualObject&>(*getPrimitiveInstance()->getObject()->getDeviceDependent());
    // Nothing reserved, so the count is at least as high as the one used for enabling, and no
    // light is missed. Putting out one that is already dark does no harm.
    const int count = getEnabledLightCount(lights, 0);
    for (int i = 0; i < count; ++i)
        m_driver.getDirect3DDevice()->LightEnable(DWORD(lights.getLights()[i].slot), false);
}

// --- fog

void P_D3DOutputPrimitive::setupFog(P_VirtualObject& object) {
    const P_Scene& scene = *object.getScene();
    const FOG_SOURCE source = getPrimitiveInstance()->getMaterial()->getFogSource();
    // Only the way fog is computed is chosen here. Whether it shows is decided for each pass in
    // applyPass().
    if (!usesD3DFogging()) {
        m_driver.setRenderState(D3DRS_FOGVERTEXMODE, D3DFOG_NONE);
    } else if (source == FOG_LINEAR) {
        m_driver.setRenderState(D3DRS_FOGVERTEXMODE, D3DFOG_LINEAR);
        m_driver.setRenderState(D3DRS_FOGSTART, P_toBits(scene.getFogStart()));
        m_driver.setRenderState(D3DRS_FOGEND, P_toBits(scene.getFogEnd()));
    } else {
        m_driver.setRenderState(D3DRS_FOGVERTEXMODE, source == FOG_EXP ? D3DFOG_EXP : D3DFOG_EXP2);
        m_driver.setRenderState(D3DRS_FOGDENSITY, P_toBits(scene.getFogDensity()));
    }
}

// --- shaders

bool P_D3DOutputPrimitive::setupVertexShader(P_VirtualObject& object, P_D3DVertexShader& shader) {
    P_PrimitiveInstance& instance = *getPrimitiveInstance();
    const P_Material& material = *instance.getMaterial();
    const P_Camera& camera = *object.getScene()->getCamera();
    IDirect3DDevice8& device = *m_driver.getDirect3DDevice();
    // The same projection as in setupClipping(), or the clip planes would not fit the points that
    // the shader puts out.
    const M_Matrix4 toScreen =
        M_Matrix4(object.getObjectToWorldMatrix() * camera.getViewMatrix()) * getProjection(camera, material);
    // A shader gets each coordinate as the product of the position and one register, so a register
    // has to hold a column.
    const M_Matrix4 columns = toScreen.transposed();
    // The first four registers belong to this matrix, whatever the instance had there. The count
    // is raised first, so that there is room for them and they are sent along.
    instance.setVertexShaderConstantCount(std::max(instance.getVertexShaderConstantCount(), 4));
    instance.setVertexShaderConstants(0, columns.rows, 4);
    device.SetVertexShaderConstant(0, instance.getVertexShaderConstants(),
                                   DWORD(instance.getVertexShaderConstantCount()));
    if (object.getVolumeLighting().enabled) { // over what the instance has there
        const P_VolumeConstants constants =
            P_makeVolumeConstants(static_cast<P_D3DVirtualObject&>(*object.getDeviceDependent()), material);
        // The device counts in registers of four floats, not in bytes.
        device.SetVertexShaderConstant(P_VolumeConstants::FIRST_REGISTER, &constants,
                                       sizeof constants / sizeof(M_Vector4));
    }

    const unsigned handle = usesD3DSoftwareProcessing() ? shader.m_softwareHandle : shader.m_hardwareHandle;
    return m_driver.setVertexShader(handle ? handle : getAnyVertices().getFVF());
}
