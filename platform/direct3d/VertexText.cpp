/*
 * Writes the GLSL text of the vertex stage for a program key. Given a translated shader,
 * vertexText wraps it in declarations, registers and the passage to OpenGL's clip space; without
 * one it composes the fixed steps of transforming, blending, lighting, fog and texture
 * coordinates. Both ways share one block of uniforms, the outputs named texcoord and a number, and
 * the clip distances. The helpers return pieces that use names such as seen, place or colour0, so
 * vertexText must have declared these before it appends them. The fixed inputs come from
 * fixedInputs, whose order settles the attribute locations.
 */
#include "platform/direct3d/Declaration.h"
#include "platform/direct3d/ProgramKey.h"
#include "platform/direct3d/States.h"

namespace direct3d {

namespace {

// Has to open the text, because GLSL allows nothing but comments and blanks before #version. In
// std140 a mat4 takes 64 bytes, so the 256 matrices fill 16384 bytes, the least that OpenGL
// promises for a uniform block.
constexpr std::string_view declarations = R"(#version 330 core
invariant gl_Position; // passes with different programs meet at the same depth
uniform mat4 toClip;
uniform mat4 worldMatrix;
uniform mat4 toView;
uniform mat3 normalToView;
layout(std140) uniform Blending { mat4 blending[256]; };
uniform vec4 screen;
uniform vec2 pixelOffset;
uniform mat4 textureMatrix[8];
uniform vec4 clipPlane[6];
uniform int lightCount;
uniform vec4 lightPosition[8];
uniform vec4 lightDiffuse[8];
uniform vec4 lightAmbient[8];
uniform vec4 lightSpecular[8];
uniform vec4 lightAttenuation[8];
uniform vec4 lightDirection[8];
uniform vec2 lightCone[8];
uniform vec4 ambient;
uniform vec4 materialDiffuse;
uniform vec4 materialAmbient;
uniform vec4 materialSpecular;
uniform vec4 materialEmissive;
uniform float power;
uniform vec4 fogRange;
out vec4 diffuse;
out vec4 specular;
out float fog;
)";

// A directional light has no place: its position is a direction with a w of 0.
constexpr std::string_view lighting = R"(
void light(vec3 eye, vec3 normal, vec3 viewer, out vec3 ambientSum, out vec3 diffuseSum, out vec3 specularSum) {
    ambientSum = ambient.rgb;
    diffuseSum = vec3(0.0);
    specularSum = vec3(0.0);
    for (int i = 0; i < lightCount; ++i) {
        vec3 toLight = lightPosition[i].xyz - eye * lightPosition[i].w;
        float distance = max(length(toLight), 1e-20);
        toLight /= distance;
        vec4 fall = lightAttenuation[i];
        float strength = 1.0;
        if (lightPosition[i].w != 0.0) {
            strength = distance > fall.w ? 0.0 : 1.0 / max(fall.x + distance * (fall.y + distance * fall.z), 1e-20);
        }
        vec2 cone = lightCone[i];
        if (cone.x > -1.5) {
            float inside = dot(-toLight, lightDirection[i].xyz);
            if (inside <= cone.y) strength = 0.0;
            else if (inside < cone.x) strength *= pow((inside - cone.y) / (cone.x - cone.y), lightDirection[i].w);
        }
        ambientSum += lightAmbient[i].rgb * strength;
        float facing = dot(normal, toLight);
        if (facing > 0.0) {
            diffuseSum += lightDiffuse[i].rgb * (facing * strength);
            float shine = dot(normal, normalize(toLight + viewer));
            if (shine > 0.0) specularSum += lightSpecular[i].rgb * (pow(shine, power) * strength);
        }
    }
}
)";

// After the define, the shader's code can write c for the constants, so no later text may use c
// for anything else. In lit, the test comes before pow because GLSL leaves a negative base
// undefined. For 10, logarithm gives 3, then 10 / 8 = 1.25, then about 3.32.
constexpr std::string_view shaderFunctions = R"(
#define c vertexConstant
vec4 lit(vec4 source) {
    float shine = source.x > 0.0 && source.y > 0.0 ? pow(source.y, clamp(source.w, -127.9961, 127.9961)) : 0.0;
    return vec4(1.0, max(source.x, 0.0), shine, 1.0);
}
vec4 logarithm(float value) {
    float whole = floor(log2(abs(value)));
    return vec4(whole, abs(value) / exp2(whole), log2(abs(value)), 1.0);
}
)";

// One bit a set: 5 declares texcoord0 and texcoord2.
std::string coordinateOutputs(BYTE sets) {
    std::string text;
    for (int set = 0; set < 8; ++set) {
        if (sets >> set & 1) text += "out vec4 texcoord" + std::to_string(set) + ";\n";
    }
    return text;
}

// Writes the first planes in order, so the ones in use must be packed from index 0. The place must
// be in the same space as the uniform planes: a position in the world for the fixed steps, the
// shader's own output position otherwise.
std::string clipDistances(int planes, const std::string& place) {
    std::string text;
    for (int plane = 0; plane < planes; ++plane) {
        const std::string index = std::to_string(plane);
        text += "    gl_ClipDistance[" + index + "] = dot(" + place + ", clipPlane[" + index + "]);\n";
    }
    return text;
}

// The order of the pieces matters, as GLSL wants a name declared before its use: inputs and
// constants first, then the functions, the registers, the shader's code and at last the outputs.
std::string shaderText(const ProgramKey& key, const ShaderCode& shader) {
    std::string text(declarations);
    text += coordinateOutputs(key.pixel.coordinates);
    // The inputs are named after their location, so v3 sits at location 3.
    for (const ShaderCode::Input& input : shader.inputs) {
        const std::string number = std::to_string(input.location);
        text += "layout(location = " + number + ") in vec4 v" + number + ";\n";
    }
    // GLSL has no arrays of length zero, so a shader without constants gets no declaration.
    if (shader.constants) text += "uniform vec4 vertexConstant[" + std::to_string(shader.constants) + "];\n";
    text += shaderFunctions;
    text += "void main() {\n";
    // GLSL leaves a variable undefined until it is written, so the registers get starting values.
    // A shader that sets no colour or fog thus yields white, no specular and a fog factor of 1.
    for (int i = 0; i < 12; ++i) text += "vec4 r" + std::to_string(i) + " = vec4(0.0);\n";
    for (int i = 0; i < 8; ++i) text += "vec4 ot" + std::to_string(i) + " = vec4(0.0, 0.0, 0.0, 1.0);\n";
    text += "ivec4 a0 = ivec4(0);\n"
            "vec4 opos = vec4(0.0, 0.0, 0.0, 1.0), ofog = vec4(1.0), od0 = vec4(1.0), od1 = vec4(0.0);\n";
    // Must come before the outputs are derived from the registers. With a w of 1, depth 0 becomes
    // -1 and depth 1 stays 1; the pixel offset is multiplied by w so that it survives the division
    // by w.
    text += shader.glsl;
    // The rows of the picture run down, its depths from 0 to 1, and pixels are centred on whole coordinates.
    text +=
        "gl_Position = vec4(opos.x + opos.w * pixelOffset.x, -opos.y + opos.w * pixelOffset.y, "
        "2.0 * opos.z - opos.w, opos.w);\n"
        "diffuse = clamp(od0, 0.0, 1.0);\nspecular = clamp(od1, 0.0, 1.0);\nfog = clamp(ofog.x, 0.0, 1.0);\n";
    // A set that the pixel stage does not take has no output declared, and assigning to it would
    // not compile.
    for (int set = 0; set < 8; ++set) {
        const std::string number = std::to_string(set);
        if (key.pixel.coordinates >> set & 1) text += "texcoord" + number + " = ot" + number + ";\n";
    }
    return text + clipDistances(key.vertex.clipPlanes, "opos") + "}\n";
}

// Must give the names that the rest of the fixed text uses. The default serves plain and
// transformed positions alike.
std::string inputName(const ShaderCode::Input& input) {
    const std::string index = std::to_string(input.index);
    switch (input.usage) {
    case D3DDECLUSAGE_BLENDWEIGHT:
        return "weights";
    case D3DDECLUSAGE_BLENDINDICES:
        return "indices";
    case D3DDECLUSAGE_NORMAL:
        return "normal";
    case D3DDECLUSAGE_COLOR:
        return "colour" + index;
    case D3DDECLUSAGE_TEXCOORD:
        return "set" + index;
    default:
        return "position";
    }
}

// Either colour may be chosen even if the vertex lacks it, since vertexText then declares a
// constant of that name.
std::string materialColour(BYTE source, const char* material) {
    return source == D3DMCS_COLOR1 ? "colour0" : source == D3DMCS_COLOR2 ? "colour1" : material;
}

// Of the texture matrix, a set with two floats takes the third row as its translation.
std::string coordinatesText(const VertexKey::Coordinates& made, int stage) {
    std::string value;
    switch (made.source) {
    case VertexKey::cameraNormal:
        value = "vec4(seenNormal, 1.0)";
        break;
    case VertexKey::cameraPosition:
        value = "vec4(seen, 1.0)";
        break;
    case VertexKey::cameraReflection:
        value = "vec4(reflect(normalize(seen), seenNormal), 1.0)";
        break;
    default:
        // The 1 stands just behind the given floats: 0.5 and 0.25 become (0.5, 0.25, 1, 0), and a
        // single float takes the second row as its translation. Longer sets go in as fetched,
        // where OpenGL fills a missing fourth component with 1.
        value = "set" + std::to_string(made.source);
        if (made.transform && made.size == 1) value = "vec4(" + value + ".x, 1.0, 0.0, 0.0)";
        if (made.transform && made.size == 2) value = "vec4(" + value + ".xy, 1.0, 0.0)";
        break;
    }
    // The matrix belongs to the stage and not to the set, so two stages can move the same set
    // differently.
    if (made.transform) value = "textureMatrix[" + std::to_string(stage) + "] * " + value;
    return "    texcoord" + std::to_string(stage) + " = " + value + ";\n";
}

// Must name each user of seen and seenNormal: lighting, fog by depth and coordinates made by the
// camera. A new user that is missing here would give text that does not compile.
bool needsView(const VertexKey& key) {
    if (key.isLit || (key.fog && key.fog != VertexKey::fogFromVertex)) return true;
    for (const VertexKey::Coordinates& made : key.coordinates) {
        if (made.source >= VertexKey::cameraNormal) return true;
    }
    return false;
}

// The factor is 1 without fog and 0 in full fog; the caller clamps it. For the linear kind, with
// fogRange.y at 100 and fogRange.w at 0.02, a depth of 75 gives 0.5, and anything up to 50 is
// clear.
std::string fogText(const VertexKey& key) {
    const std::string depth = key.fogsByRange ? "length(seen)" : "seen.z";
    switch (key.fog) {
    case D3DFOG_NONE:
        return "1.0";
    case D3DFOG_EXP:
        return "exp(-" + depth + " * fogRange.z)";
    case D3DFOG_EXP2:
        return "exp(-" + depth + " * fogRange.z * " + depth + " * fogRange.z)";
    case D3DFOG_LINEAR:
        return "(fogRange.y - " + depth + ") * fogRange.w";
    default:
        return "colour1.a";
    }
}

} // namespace

// Locations count up without gaps in the order of the calls to add, so a change of order or
// condition moves the attributes behind it. Vertex data must be bound by this same list.
std::vector<ShaderCode::Input> fixedInputs(const ProgramKey& key) {
    const VertexKey& vertex = key.vertex;
    std::vector<ShaderCode::Input> inputs;
    auto add = [&](BYTE usage, int index = 0) {
        inputs.push_back({usage, static_cast<BYTE>(index), static_cast<BYTE>(inputs.size())});
    };
    add(vertex.isTransformed ? D3DDECLUSAGE_POSITIONT : D3DDECLUSAGE_POSITION);
    for (int i = 0; i < 2; ++i) {
        if (vertex.hasColours[i]) add(D3DDECLUSAGE_COLOR, i);
    }
    if (vertex.blendMatrices) add(D3DDECLUSAGE_BLENDWEIGHT);
    if (vertex.blendsByIndex) add(D3DDECLUSAGE_BLENDINDICES);
    if (vertex.hasNormal) add(D3DDECLUSAGE_NORMAL);
    // Collected as bits first, because stages may share a set: if stages 0 and 1 both read set 0,
    // it becomes one input. Sources from 8 on are computed and need none.
    BYTE sets = 0;
    for (int stage = 0; stage < 8; ++stage) {
        BYTE source = vertex.coordinates[stage].source;
        if (key.pixel.coordinates >> stage & 1 && source < 8) sets |= static_cast<BYTE>(1 << source);
    }
    for (int set = 0; set < 8; ++set) {
        if (sets >> set & 1) add(D3DDECLUSAGE_TEXCOORD, set);
    }
    return inputs;
}

std::string vertexText(const ProgramKey& key, const ShaderCode* shader) {
    if (shader) return shaderText(key, *shader);
    const VertexKey& vertex = key.vertex;
    std::string text(declarations);
    text += coordinateOutputs(key.pixel.coordinates);
    for (const ShaderCode::Input& input : fixedInputs(key)) {
        text +=
            "layout(location = " + std::to_string(input.location) + ") in vec4 " + inputName(input) + ";\n";
    }
    // Constants take the names of missing inputs, so the text below need not tell the cases apart.
    // The alpha of 1 in colour1 means no fog where fog comes from the vertex, and a zero normal
    // leaves just the ambient part of the lights.
    if (!vertex.hasColours[0]) text += "const vec4 colour0 = vec4(1.0);\n";
    if (!vertex.hasColours[1]) text += "const vec4 colour1 = vec4(0.0, 0.0, 0.0, 1.0);\n";
    if (!vertex.hasNormal) text += "const vec4 normal = vec4(0.0);\n";
    // In this function an attenuation of 1, 0 and 0.25 at distance 2 gives 1 / (1 + 2 * 0.5) =
    // 0.5. The cone holds cosines, so an x of -1.5 or less, which no cosine reaches, switches it
    // off.
    if (vertex.isLit) text += lighting;
    text += "void main() {\n";
    // position.w holds the reciprocal of w. A value of 0.25 gives a w of 4, by which the whole
    // position is multiplied: OpenGL's division restores the place on the screen, while textures
    // are still interpolated in perspective. No place is declared in this branch, so the key must
    // ask for neither lighting, depth fog, camera coordinates nor clip planes.
    if (vertex.isTransformed) {
        text +=
            "    float w = position.w != 0.0 ? 1.0 / position.w : 1.0;\n"
            "    gl_Position = vec4(position.xy * screen.xy + screen.zw, 2.0 * position.z - 1.0, 1.0) * w;\n";
    } else if (vertex.blendMatrices) {
        text += "    mat4 toWorld = mat4(0.0);\n    float left = 1.0;\n";
        // The last matrix gets what the weights leave over: three matrices with weights 0.5 and
        // 0.3 give the third 0.2, and a single one counts fully. Four is the limit, as a vec4 has
        // no further component.
        for (int i = 0; i < vertex.blendMatrices; ++i) {
            const std::string component = std::string(".") + "xyzw"[i];
            const std::string matrix = vertex.blendsByIndex ? "blending[int(indices" + component + ")]"
                                                            : "blending[" + std::to_string(i) + "]";
            if (i + 1 < vertex.blendMatrices) {
                text += "    toWorld += weights" + component + " * " + matrix + ";\n    left -= weights" +
                        component + ";\n";
            } else {
                text += "    toWorld += left * " + matrix + ";\n";
            }
        }
        // Here place is already in the world, while without blending it is the vertex as given.
        // The matrices toClip, toView and normalToView must therefore be set to start from the
        // world in one case and from the model in the other.
        text += "    vec4 place = toWorld * position;\n    gl_Position = toClip * place;\n";
    } else {
        text += "    vec4 place = position;\n    gl_Position = toClip * place;\n";
    }
    if (needsView(vertex)) {
        text += "    vec3 seen = (toView * place).xyz;\n    vec3 seenNormal = normalToView * " +
                std::string(vertex.blendMatrices ? "(mat3(toWorld) * normal.xyz)" : "normal.xyz") + ";\n";
        // The lower bound keeps a zero normal at zero instead of dividing by zero.
        if (vertex.normalizes) text += "    seenNormal /= max(length(seenNormal), 1e-20);\n";
    }
    if (vertex.isLit) {
        // The alpha of the lit colour comes from this source alone; lights do not change it.
        const std::string diffuse = materialColour(vertex.colourSources[0], "materialDiffuse");
        // Without a local viewer, one fixed direction towards the camera, down the z axis, serves
        // for all vertices, which spares a normalize.
        text += "    vec3 ambientSum, diffuseSum, specularSum;\n    light(seen, seenNormal, " +
                std::string(vertex.hasLocalViewer ? "-normalize(seen)" : "vec3(0.0, 0.0, -1.0)") +
                ", ambientSum, diffuseSum, specularSum);\n    diffuse = clamp(vec4(" +
                materialColour(vertex.colourSources[3], "materialEmissive") + ".rgb + " +
                materialColour(vertex.colourSources[1], "materialAmbient") + ".rgb * ambientSum + " +
                diffuse + ".rgb * diffuseSum, " + diffuse + ".a), 0.0, 1.0);\n    specular = " +
                (vertex.hasSpecular
                     ? "clamp(vec4(" + materialColour(vertex.colourSources[2], "materialSpecular") +
                           ".rgb * specularSum, 1.0), 0.0, 1.0)"
                     : "vec4(0.0)") +
                ";\n";
    } else {
        text += "    diffuse = colour0;\n    specular = colour1;\n";
    }
    text += "    fog = clamp(" + fogText(vertex) + ", 0.0, 1.0);\n";
    for (int stage = 0; stage < 8; ++stage) {
        if (key.pixel.coordinates >> stage & 1) text += coordinatesText(vertex.coordinates[stage], stage);
    }
    // The planes lie in the world, so an unblended place has to pass through worldMatrix first.
    return text + clipDistances(vertex.clipPlanes, vertex.blendMatrices ? "place" : "(worldMatrix * place)") +
           "}\n";
}

} // namespace direct3d
