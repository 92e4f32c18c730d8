/*
 * Checks and records the drawing state of a device, all of it in the one State of its Core.
 * Changes are noted at several grains: a Group for related values, programChanged for what alters
 * the program, one bit per sampler in samplersChanged, and outputChanged for the remaining render
 * states. Many setters return early if the value is already there, so repeating a setting marks
 * nothing. ValidateDevice only reads the state and compares the texture stages with the
 * capabilities.
 */
#include "platform/direct3d/Core.h"
#include "platform/direct3d/Device.h"
#include "platform/direct3d/Failure.h"

#include <algorithm>
#include <cstring>

// How a device draws. Setters keep the value and note what it changes; the renderer brings it to OpenGL.

using direct3d::fail;
using direct3d::Group;
using direct3d::Pointer;
using direct3d::refuse;
using direct3d::State;

HRESULT IDirect3DDevice9::SetRenderState(D3DRENDERSTATETYPE type, DWORD value) {
    State& state = m_core->state;
    if (type >= state.render.size()) return refuse("there is no render state " + std::to_string(type));
    if (state.render[type] == value) return D3D_OK;
    state.render[type] = value;
    // Plain values mark their Group, while states that select what the program does mark the
    // program. Moving D3DRS_FOGEND from 100 to 200 marks only Group::Fog, but switching
    // D3DRS_FOGENABLE sets programChanged.
    switch (type) {
    case D3DRS_FOGCOLOR:
    case D3DRS_FOGSTART:
    case D3DRS_FOGEND:
    case D3DRS_FOGDENSITY:
        state.change(Group::Fog);
        break;
    // Ambient light belongs with the material because the fixed pipeline multiplies it by the
    // material's ambient colour.
    case D3DRS_AMBIENT:
        state.change(Group::Material);
        break;
    case D3DRS_TEXTUREFACTOR:
        state.change(Group::Stages);
        break;
    case D3DRS_ALPHAREF:
        state.change(Group::AlphaReference);
        break;
    // The one state here that marks both: the planes' values and the program depend on which
    // planes are on.
    case D3DRS_CLIPPLANEENABLE:
        state.change(Group::ClipPlanes);
        state.programChanged = true;
        break;
    case D3DRS_ALPHATESTENABLE:
    case D3DRS_ALPHAFUNC:
    case D3DRS_FOGENABLE:
    case D3DRS_SPECULARENABLE:
    case D3DRS_FOGTABLEMODE:
    case D3DRS_RANGEFOGENABLE:
    case D3DRS_CLIPPING:
    case D3DRS_LIGHTING:
    case D3DRS_FOGVERTEXMODE:
    case D3DRS_COLORVERTEX:
    case D3DRS_LOCALVIEWER:
    case D3DRS_NORMALIZENORMALS:
    case D3DRS_DIFFUSEMATERIALSOURCE:
    case D3DRS_SPECULARMATERIALSOURCE:
    case D3DRS_AMBIENTMATERIALSOURCE:
    case D3DRS_EMISSIVEMATERIALSOURCE:
    case D3DRS_VERTEXBLEND:
    case D3DRS_INDEXEDVERTEXBLENDENABLE:
        state.programChanged = true;
        break;
    // Every state not named above ends here. One that comes to influence the program needs its own
    // case, or the old program stays in use.
    default:
        state.outputChanged = true;
        break;
    }
    return D3D_OK;
}

HRESULT IDirect3DDevice9::SetTextureStageState(DWORD stage, D3DTEXTURESTAGESTATETYPE type, DWORD value) {
    State& state = m_core->state;
    if (stage >= state.stages.size() || type >= state.stages[0].size()) {
        return refuse("there is no state " + std::to_string(type) + " of texture stage " +
                      std::to_string(stage));
    }
    if (state.stages[stage][type] == value) return D3D_OK;
    state.stages[stage][type] = value;
    // The bump matrix, its luminance scale and offset and the stage's constant are values; other
    // types, such as D3DTSS_COLOROP, select operations and so change the program. The range works
    // because the four matrix entries have consecutive numbers.
    const bool isNumber = (type >= D3DTSS_BUMPENVMAT00 && type <= D3DTSS_BUMPENVMAT11) ||
                          type == D3DTSS_BUMPENVLSCALE || type == D3DTSS_BUMPENVLOFFSET ||
                          type == D3DTSS_CONSTANT;
    if (isNumber)
        state.change(Group::Stages);
    else
        state.programChanged = true;
    return D3D_OK;
}

HRESULT IDirect3DDevice9::SetSamplerState(DWORD sampler, D3DSAMPLERSTATETYPE type, DWORD value) {
    State& state = m_core->state;
    if (sampler >= state.samplers.size() || type >= state.samplers[0].size()) {
        return refuse("there is no state " + std::to_string(type) + " of sampler " + std::to_string(sampler));
    }
    if (state.samplers[sampler][type] == value) return D3D_OK;
    state.samplers[sampler][type] = value;
    // Sampler 3 sets bit 3, which is the value 8. The mask limits the number of samplers to the
    // bits of an unsigned int.
    state.samplersChanged |= 1u << sampler;
    return D3D_OK;
}

HRESULT IDirect3DDevice9::SetTexture(DWORD sampler, IDirect3DBaseTexture9* texture) {
    State& state = m_core->state;
    if (sampler >= state.textures.size()) return refuse("there is no sampler " + std::to_string(sampler));
    Pointer<IDirect3DBaseTexture9>& bound = state.textures[sampler];
    if (bound.get() == texture) return D3D_OK;
    // Null skips this test, since it only takes the bound texture away.
    if (texture && !m_core->owns(*texture->storage())) return refuse("the texture is that of another device");
    // The program depends on whether a texture is there and on its type, so swapping one
    // two-dimensional texture for another marks only the sampler. This must run before bound is
    // replaced, as it compares old and new.
    if (!bound || !texture || bound->GetType() != texture->GetType()) state.programChanged = true;
    bound = Pointer<IDirect3DBaseTexture9>(texture);
    state.samplersChanged |= 1u << sampler;
    return D3D_OK;
}

HRESULT IDirect3DDevice9::SetTransform(D3DTRANSFORMSTATETYPE type, const D3DMATRIX* matrix) {
    State& state = m_core->state;
    // Both differences are unsigned, so a type below the base wraps to a huge number and one
    // comparison tests both ends of the range. For D3DTS_VIEW, which is 2, less D3DTS_TEXTURE0,
    // which is 16, stage becomes 4294967282 and matches no stage.
    const DWORD stage = type - D3DTS_TEXTURE0, worldIndex = type - D3DTS_WORLD;
    D3DMATRIX* kept = type == D3DTS_VIEW                ? &state.view
                      : type == D3DTS_PROJECTION        ? &state.projection
                      : stage < State::stageCount       ? &state.textureMatrices[stage]
                      : worldIndex < State::matrixCount ? &state.world[worldIndex]
                                                        : nullptr;
    if (!kept || !matrix) return refuse("there is no transform " + std::to_string(type));
    // Compares bytes, not numbers: 0.0 and -0.0 count as different, which costs no more than a
    // needless mark.
    if (std::memcmp(kept, matrix, sizeof *matrix) == 0) return D3D_OK;
    *kept = *matrix;
    // Texture matrices are done here, as none of the marks below concerns them.
    if (stage < State::stageCount) {
        state.change(Group::TextureMatrices);
        return D3D_OK;
    }
    if (type == D3DTS_VIEW || type == D3DTS_PROJECTION) {
        state.change(Group::View);
        state.change(Group::Lights); // which are lit as the camera sees them
        // The |= keeps a mark that an earlier setter left. Without table fog a new projection does
        // not touch the program.
        state.programChanged |=
            type == D3DTS_PROJECTION && state.render[D3DRS_FOGTABLEMODE]; // by depth or distance
    } else {
        state.change(Group::Blending);
    }
    // Reached for view, projection and world matrices alike.
    state.change(Group::World);
    return D3D_OK;
}

HRESULT IDirect3DDevice9::SetMaterial(const D3DMATERIAL9* material) {
    if (!material) return refuse("SetMaterial without a material");
    m_core->state.material = *material;
    m_core->state.change(Group::Material);
    return D3D_OK;
}

HRESULT IDirect3DDevice9::SetLight(DWORD index, const D3DLIGHT9* light) {
    // The types have consecutive numbers from point through spot to directional, so two
    // comparisons cover all three.
    if (!light || light->Type < D3DLIGHT_POINT || light->Type > D3DLIGHT_DIRECTIONAL)
        return refuse("this is no light");
    // An index not used before gets its entry here, so indices may be sparse. Only the values are
    // replaced: a light that burns keeps burning with the new ones.
    m_core->state.lights[index].values = *light;
    m_core->state.change(Group::Lights);
    return D3D_OK;
}

HRESULT IDirect3DDevice9::LightEnable(DWORD index, BOOL enable) {
    State& state = m_core->state;
    auto found = state.lights.find(index);
    // A light that was never set becomes a white directional one that shines along positive z. The
    // entry stays, even if the call was to switch the light off.
    if (found == state.lights.end()) {
        D3DLIGHT9 white{};
        white.Type = D3DLIGHT_DIRECTIONAL;
        white.Diffuse = {1, 1, 1, 0};
        white.Direction = {0, 0, 1};
        found = state.lights.emplace(index, State::Light{white}).first;
    }
    // The cast makes every nonzero BOOL equal to true. Without it an enable of 2 would differ from
    // a light that is already on.
    if (found->second.isEnabled == bool(enable)) return D3D_OK;
    const auto burning =
        std::ranges::count_if(state.lights, [](const auto& light) { return light.second.isEnabled; });
    // The count does not include this light, which is still off if it is to be enabled. With a
    // limit of 8, seven burning lights let one more in and eight do not. Switching off is never
    // refused here.
    if (enable && burning >= State::lightCount) return refuse("no more than 8 lights can burn at once");
    found->second.isEnabled = enable;
    state.change(Group::Lights);
    return D3D_OK;
}

HRESULT IDirect3DDevice9::SetClipPlane(DWORD index, const float* plane) {
    if (index >= State::clipPlaneCount || !plane)
        return refuse("there is no clip plane " + std::to_string(index));
    // Reads exactly four floats, the coefficients of the plane.
    std::copy_n(plane, 4, m_core->state.clipPlanes[index].begin());
    m_core->state.change(Group::ClipPlanes);
    return D3D_OK;
}

HRESULT IDirect3DDevice9::SetVertexShader(IDirect3DVertexShader9* shader) {
    State& state = m_core->state;
    if (state.vertexShader.get() == shader) return D3D_OK;
    state.vertexShader = Pointer<IDirect3DVertexShader9>(shader);
    state.programChanged = true;
    return D3D_OK;
}

HRESULT IDirect3DDevice9::SetPixelShader(IDirect3DPixelShader9* shader) {
    State& state = m_core->state;
    if (state.pixelShader.get() == shader) return D3D_OK;
    state.pixelShader = Pointer<IDirect3DPixelShader9>(shader);
    state.programChanged = true;
    return D3D_OK;
}

namespace {

HRESULT setConstants(std::vector<std::array<float, 4>>& constants, UINT first, const float* data,
                     UINT count) {
    // The sum is made in 64 bits because it could wrap in 32: first 4294967295 with count 2 would
    // give 1 and pass, but here gives 4294967297 and is refused.
    if (!data || std::uint64_t(first) + count > constants.size()) {
        return refuse("constants " + std::to_string(first) + " to " +
                      std::to_string(std::uint64_t(first) + count) + " of " +
                      std::to_string(constants.size()));
    }
    // Both first and count are in constants of four floats. With first 10 and count 3 the copy
    // starts at float 40 and takes 48 bytes.
    std::memcpy(&constants[0][0] + 4 * std::size_t(first), data, sizeof(constants[0]) * count);
    return D3D_OK;
}

} // namespace

HRESULT IDirect3DDevice9::SetVertexShaderConstantF(UINT first, const float* data, UINT count) {
    // The group is marked as a whole, whichever constants are set.
    m_core->state.change(Group::VertexConstants);
    return setConstants(m_core->state.vertexConstants, first, data, count);
}

HRESULT IDirect3DDevice9::SetPixelShaderConstantF(UINT first, const float* data, UINT count) {
    m_core->state.change(Group::PixelConstants);
    return setConstants(m_core->state.pixelConstants, first, data, count);
}

HRESULT IDirect3DDevice9::ValidateDevice(DWORD* passes) {
    D3DCAPS9 caps = direct3d::describeDevice(*m_core->context);
    for (const auto& stage : m_core->state.stages) {
        // The first stage whose colour operation is disabled ends the chain, so later stages are
        // not checked, whatever they hold.
        if (stage[D3DTSS_COLOROP] == D3DTOP_DISABLE) break;
        for (DWORD operation : {stage[D3DTSS_COLOROP], stage[D3DTSS_ALPHAOP]}) {
            // Operation n has bit n - 1 in the capabilities: D3DTOP_MODULATE is 4 and so looks at
            // bit 3. The range test comes first because a shift by more than 31 bits is undefined,
            // and 0 would wrap to such a shift.
            if (operation < 1 || operation > 32 || !(caps.TextureOpCaps >> (operation - 1) & 1)) {
                return fail(D3DERR_UNSUPPORTEDCOLOROPERATION,
                            "texture operation " + std::to_string(operation));
            }
        }
    }
    // The number of passes is optional; a null pointer still gets the verdict.
    if (passes) *passes = 1;
    return D3D_OK;
}
