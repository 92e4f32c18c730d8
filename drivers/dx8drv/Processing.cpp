/*
 * Decides for one output what the device has to do with its vertices, and whether it can do so in
 * hardware. choose() collects the features that material, object and clip mask ask for, and
 * compares each with the capabilities of the device. A single one that is lacking moves all vertex
 * processing into software.
 */
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/OutputPrimitive.h"
#include "drivers/dx8drv/Shader.h"
#include "drivers/dx8drv/VirtualObject.h"
#include "outside/enginecore/driver/DriverException.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <bit>

P_D3DProcessing P_D3DProcessing::choose(const P_D3DOutputPrimitive& output, P_VirtualObject& object,
                                        unsigned bones) {
    const P_D3DDriverCaps& caps = output.getDriver().getD3DCaps();
    const P_Material& material = *output.getPrimitiveInstance()->getMaterial();
    const P_MaterialInfo& info = *material.getInfoBlock();
    const auto canProcess = [&caps](DWORD capability) {
        return bool(caps.d3d.VertexProcessingCaps & capability);
    };

    P_D3DProcessing chosen;
    bool& software = chosen.software;
    // From here on it is only ever switched on, so the order of the checks does not matter.
    software = !caps.hardwareVertexProcessing;
    chosen.tesselation = material.getTesselation() > 1 && caps.d3d.DevCaps & D3DDEVCAPS_NPATCHES;

    if (!material.getVertexShader() || P_Material::getShadowMaterial()) {
        // The device would skin in its own software; where it need not process vertices so, we do it faster.
        if (!caps.hardwareVertexProcessing &&
            object.getBoneMatrices().size() <= std::size_t(caps.d3d.MaxVertexBlendMatrixIndex) + 1)
            chosen.skinningMatrices = bones;
        chosen.lighting = material.isLightingEnabled();
        if (chosen.lighting) {
            const auto& lights = static_cast<P_D3DVirtualObject&>(*object.getDeviceDependent());
            software |= (material.isSpecularEnabled() && !canProcess(D3DVTXPCAPS_LOCALVIEWER)) ||
                        (lights.hasDirectionalLight() && !canProcess(D3DVTXPCAPS_DIRECTIONALLIGHTS)) ||
                        (lights.hasPositionalLight() && !canProcess(D3DVTXPCAPS_POSITIONALLIGHTS)) ||
                        (material.getLightingColorSource() && !canProcess(D3DVTXPCAPS_MATERIALSOURCE7));
        }
        // Relies on the order of the constants: all from FOG_LINEAR on are computed at the
        // vertices. The texture coordinates below are compared in the same way.
        if (material.getFogSource() >= P_Material::FOG_LINEAR) {
            chosen.fogging = true;
            software |= !(caps.d3d.RasterCaps & D3DPRASTERCAPS_FOGVERTEX);
        }
        for (int set = 0; set < info.getTextureCoordinateCount(); ++set) {
            const P_MaterialInfo::CoordinateSet& coordinates = info.getCoordinateSet(set);
            const bool generated = coordinates.source >= P_Material::COORDINATES_NORMAL;
            chosen.texturePipeline |= generated || coordinates.transformation || coordinates.projection;
            software |= (generated && !canProcess(D3DVTXPCAPS_TEXGEN)) ||
                        (coordinates.projection && !caps.textureProjection);
        }
    } else {
        software |= caps.vertexShaderVersion < 0x100;
    }

    const unsigned mask = object.getClipMask();
    // Any bit turns clipping on, but only the user planes take up planes of the device.
    chosen.clipping = mask;
    const unsigned userPlanes = mask >> P_Camera::FIRST_USER_PLANE;
    // Counts the set bits, as setupClipping() fills the device planes without gaps: 1011 needs
    // three, not four.
    software |= unsigned(std::popcount(userPlanes)) > caps.d3d.MaxUserClipPlanes;

    // A pure device has no software processing to fall back on.
    if (caps.pureDevice && software)
        R_throw<P_DriverException_Failed>("PureDevice: not all required hardware features supported");
    return chosen;
}
