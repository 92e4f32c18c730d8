/*
 * Reduces the current Direct3D state to the key that decides a program's text, so that states
 * needing the same text give equal keys. A key starts at its defaults and the readers fill in what
 * matters to the text; a setting without effect has to stay out, or the same program is compiled
 * twice. The order counts: the shaders and the kind of vertices come first, then the stages or the
 * pixel shader name the coordinate sets, and coordinates, lighting and fog build on those.
 */
#include "platform/direct3d/ProgramKey.h"

#include "platform/direct3d/State.h"
#include "platform/direct3d/Storage.h"

#include <algorithm>

namespace direct3d {

const D3DVERTEXELEMENT9* findElement(const State& state, BYTE usage, BYTE index) {
    if (!state.declaration) return nullptr;
    for (const D3DVERTEXELEMENT9& element : state.declaration->elements()) {
        if (element.Usage == usage && element.UsageIndex == index) return &element;
    }
    return nullptr;
}

namespace {

// Arguments that an operation ignores must not make another program.
std::array<BYTE, 3> arguments(DWORD operation, DWORD a0, DWORD a1, DWORD a2) {
    // A cleared argument is 0, which is D3DTA_DIFFUSE, so samplesTexture does not take it for a
    // texture. D3DTOP_SELECTARG1, for one, gives {0, a1, 0}.
    if (operation == D3DTOP_DISABLE) return {};
    const bool usesThree = operation == D3DTOP_MULTIPLYADD || operation == D3DTOP_LERP;
    return {static_cast<BYTE>(usesThree ? a0 : 0), static_cast<BYTE>(operation == D3DTOP_SELECTARG2 ? 0 : a1),
            static_cast<BYTE>(operation == D3DTOP_SELECTARG1 ? 0 : a2)};
}

bool isBump(DWORD operation) {
    return operation == D3DTOP_BUMPENVMAP || operation == D3DTOP_BUMPENVMAPLUMINANCE;
}

bool samplesTexture(const PixelKey::Stage& stage) {
    auto names = [](const std::array<BYTE, 3>& arguments) {
        for (BYTE argument : arguments) {
            if ((argument & D3DTA_SELECTMASK) == D3DTA_TEXTURE) return true;
        }
        return false;
    };
    auto blends = [](BYTE operation) {
        return operation == D3DTOP_BLENDTEXTUREALPHA || operation == D3DTOP_BLENDTEXTUREALPHAPM;
    };
    // Blending by the texture's alpha and bump mapping read the texture even when no argument
    // names it.
    return names(stage.colourArguments) || names(stage.alphaArguments) || blends(stage.colourOperation) ||
           blends(stage.alphaOperation) || isBump(stage.colourOperation);
}

BYTE samplerKind(const State& state, DWORD unit) {
    if (!state.textures[unit]) return PixelKey::Unbound;
    return state.textures[unit]->storage()->description().isCube ? PixelKey::Cube : PixelKey::Flat;
}

void readStages(const State& state, PixelKey& key) {
    for (DWORD i = 0; i < State::stageCount; ++i) {
        const auto& values = state.stages[i];
        const DWORD operation = values[D3DTSS_COLOROP];
        // A stage without the texture that it starts from ends the stages, as disabling it does.
        const bool lacksTexture = !state.textures[i] && operation != D3DTOP_SELECTARG2 &&
                                  (values[D3DTSS_COLORARG1] & D3DTA_SELECTMASK) == D3DTA_TEXTURE;
        // D3DTOP_DISABLE is 1, so an operation of 0 ends the stages too. What follows keeps a
        // colour operation of 0, whatever the state holds for later stages.
        if (operation <= D3DTOP_DISABLE || lacksTexture) break;
        PixelKey::Stage& stage = key.stages[i];
        stage.colourOperation = static_cast<BYTE>(operation);
        stage.colourArguments = arguments(operation, values[D3DTSS_COLORARG0], values[D3DTSS_COLORARG1],
                                          values[D3DTSS_COLORARG2]);
        stage.alphaOperation = static_cast<BYTE>(values[D3DTSS_ALPHAOP]);
        stage.alphaArguments = arguments(values[D3DTSS_ALPHAOP], values[D3DTSS_ALPHAARG0],
                                         values[D3DTSS_ALPHAARG1], values[D3DTSS_ALPHAARG2]);
        stage.toTemporary = values[D3DTSS_RESULTARG] == D3DTA_TEMP;
        // A texture that only another argument names can be missing here; its sampler then stays
        // Unbound and asks for no coordinates. With a texture, stage 2 sets bit 2 of the mask,
        // which is 4.
        if (samplesTexture(stage) && state.textures[i]) {
            key.samplers[i] = samplerKind(state, i);
            key.coordinates |= static_cast<BYTE>(1 << i);
        }
    }
}

void readCoordinates(const State& state, ProgramKey& key, bool dividesInPixelShader) {
    for (DWORD i = 0; i < State::stageCount; ++i) {
        if (!(key.pixel.coordinates >> i & 1)) continue;
        VertexKey::Coordinates& made = key.vertex.coordinates[i];
        const DWORD index = state.stages[i][D3DTSS_TEXCOORDINDEX],
                    flags = state.stages[i][D3DTSS_TEXTURETRANSFORMFLAGS];
        // The upper half of the index names a generator: 0x20000 gives 2, and so the source 8 + 2
        // - 1 = 9, the position. Transformed vertices have no camera space and use their own sets.
        const DWORD generator = key.vertex.isTransformed ? 0 : index >> 16;
        BYTE size = 3;
        if (generator) {
            made.source = static_cast<BYTE>(VertexKey::cameraNormal + std::min(generator, 3u) - 1);
        } else {
            made.source = static_cast<BYTE>(index & 7);
            const D3DVERTEXELEMENT9* element = findElement(state, D3DDECLUSAGE_TEXCOORD, made.source);
            // D3DDECLTYPE_FLOAT1 to D3DDECLTYPE_FLOAT4 are 0 to 3, hence the added one. A missing
            // set or another type counts as two floats.
            size = element && element->Type <= D3DDECLTYPE_FLOAT4 ? static_cast<BYTE>(element->Type + 1) : 2;
        }
        const DWORD count = flags & 7;
        // The size is noted only along with a matrix, so that without one vertices with sets of
        // different sizes share a program.
        if (count && !key.vertex.isTransformed && !key.vertex.shader) {
            made.transform = static_cast<BYTE>(count);
            made.size = size;
        }
        // A vertex shader makes its coordinates itself, but the division below still applies to
        // them.
        if (key.vertex.shader) made = {};
        // The last coordinate is the divisor. A count of 3 with D3DTTFF_PROJECTED turns Flat, 1,
        // into 1 | 4 = 5. Without a count the size of the set decides: four floats give 1 | 8 = 9.
        if (flags & D3DTTFF_PROJECTED && dividesInPixelShader && key.pixel.samplers[i] == PixelKey::Flat) {
            const DWORD last = count ? count : size;
            if (last >= 3)
                key.pixel.samplers[i] |= last == 3 ? PixelKey::DividedByThird : PixelKey::DividedByFourth;
        }
    }
}

void readLighting(const State& state, VertexKey& key) {
    if (!state.render[D3DRS_LIGHTING]) return;
    key.isLit = true;
    key.hasSpecular = state.render[D3DRS_SPECULARENABLE];
    key.hasLocalViewer = key.hasSpecular && state.render[D3DRS_LOCALVIEWER];
    if (!state.render[D3DRS_COLORVERTEX]) return;
    constexpr D3DRENDERSTATETYPE sources[] = {D3DRS_DIFFUSEMATERIALSOURCE, D3DRS_AMBIENTMATERIALSOURCE,
                                              D3DRS_SPECULARMATERIALSOURCE, D3DRS_EMISSIVEMATERIALSOURCE};
    for (int i = 0; i < 4; ++i) {
        const DWORD source = state.render[sources[i]];
        // D3DMCS_COLOR1 and D3DMCS_COLOR2 are 1 and 2, hence the index. A colour that the vertices
        // lack leaves the source at 0, the material.
        if ((source == D3DMCS_COLOR1 || source == D3DMCS_COLOR2) && key.hasColours[source - 1])
            key.colourSources[i] = static_cast<BYTE>(source);
    }
}

void readFog(const State& state, ProgramKey& key) {
    if (!state.render[D3DRS_FOGENABLE]) return;
    if (DWORD mode = state.render[D3DRS_FOGTABLEMODE] & 3) {
        const auto& m = state.projection.m;
        // Where the first three rows end in 0, w is the same for all positions and fog has to go
        // by z. The key thus depends on numbers of the projection: going from a perspective to a
        // parallel one can need another program.
        const bool isParallel = m[0][3] == 0 && m[1][3] == 0 && m[2][3] == 0;
        key.pixel.fog = static_cast<BYTE>(mode | (isParallel ? PixelKey::ByDepth : 0));
        return;
    }
    key.pixel.fog = PixelKey::VertexFog;
    if (key.vertex.shader) return;
    const DWORD mode = state.render[D3DRS_FOGVERTEXMODE] & 3;
    key.vertex.fog = mode && !key.vertex.isTransformed ? static_cast<BYTE>(mode) : VertexKey::fogFromVertex;
    key.vertex.fogsByRange = key.vertex.fog != VertexKey::fogFromVertex && state.render[D3DRS_RANGEFOGENABLE];
}

void readBlending(const State& state, VertexKey& key) {
    const DWORD mode = state.render[D3DRS_VERTEXBLEND];
    if (mode == D3DVBF_DISABLE) return;
    // The last weight is what the others leave of 1, so D3DVBF_2WEIGHTS blends 3 matrices. The
    // limit of 4 also holds for D3DVBF_TWEENING, which is 255.
    key.blendMatrices = static_cast<BYTE>(mode == D3DVBF_0WEIGHTS ? 1 : std::min(mode + 1, 4u));
    key.blendsByIndex = state.render[D3DRS_INDEXEDVERTEXBLENDENABLE];
}

} // namespace

ProgramKey programKey(const State& state) {
    ProgramKey key;
    if (state.vertexShader) key.vertex.shader = state.vertexShader->code().id;
    key.vertex.isTransformed = !key.vertex.shader && findElement(state, D3DDECLUSAGE_POSITIONT, 0);
    if (!key.vertex.shader) {
        key.vertex.hasColours = {findElement(state, D3DDECLUSAGE_COLOR, 0) != nullptr,
                                 findElement(state, D3DDECLUSAGE_COLOR, 1) != nullptr};
    }
    if (state.pixelShader) {
        const ShaderCode& code = state.pixelShader->code();
        key.pixel.shader = code.id;
        key.pixel.coordinates = static_cast<BYTE>(code.coordinates);
        for (DWORD unit = 0; unit < State::samplerCount; ++unit) {
            if (code.samplers >> unit & 1) key.pixel.samplers[unit] = samplerKind(state, unit);
        }
    } else {
        readStages(state, key.pixel);
        key.pixel.addsSpecular = state.render[D3DRS_SPECULARENABLE];
    }
    // Pixel shaders of version 1 still follow the projection flag of the stages; later ones divide
    // in their own code.
    readCoordinates(state, key, !state.pixelShader || state.pixelShader->code().major == 1);
    if (!key.vertex.shader && !key.vertex.isTransformed) {
        readLighting(state, key.vertex);
        readBlending(state, key.vertex);
        // Has to follow readCoordinates: a generated coordinate can call for the normal without
        // any lighting.
        const bool usesNormal =
            key.vertex.isLit || std::ranges::any_of(key.vertex.coordinates, [](const auto& made) {
                return made.source >= VertexKey::cameraNormal;
            });
        key.vertex.hasNormal = usesNormal && findElement(state, D3DDECLUSAGE_NORMAL, 0);
        key.vertex.normalizes = usesNormal && state.render[D3DRS_NORMALIZENORMALS];
    }
    readFog(state, key);
    if (!key.vertex.isTransformed && state.render[D3DRS_CLIPPING]) {
        for (DWORD i = 0; i < State::clipPlaneCount; ++i) {
            // Planes are counted, not named: the masks 0b101 and 0b011 both give 2 and share a
            // program.
            if (state.render[D3DRS_CLIPPLANEENABLE] >> i & 1) ++key.vertex.clipPlanes;
        }
    }
    const DWORD comparison = state.render[D3DRS_ALPHAFUNC];
    if (state.render[D3DRS_ALPHATESTENABLE] && comparison >= D3DCMP_NEVER && comparison < D3DCMP_ALWAYS) {
        key.pixel.alphaTest = static_cast<BYTE>(comparison);
    }
    return key;
}

} // namespace direct3d
