/*
 * Builds an OpenGL program from the shader texts for a key and keeps its uniforms in step with the
 * Direct3D state. The constructor compiles, links and lists the active uniforms, each with a kind,
 * a group and a location. update then compares the version of each group with the one last sent,
 * and has send work out and upload those that differ. Uploads go to the program in use, so this
 * one has to be current whenever update runs. A program that failed to link has the name 0, no
 * uniforms, and the reason in m_error.
 */
#include "platform/direct3d/Program.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>

namespace direct3d {

namespace {

// The values are positions in names: the constructor stores the index of the entry it finds, and
// send switches on it. A new kind has to go into both lists at the same place, or all those after
// it are sent wrong values.
enum Kind {
    ToClip,
    WorldMatrix,
    ToView,
    NormalToView,
    Screen,
    PixelOffset,
    TextureMatrix,
    ClipPlane,
    LightCount,
    LightPosition,
    LightDiffuse,
    LightAmbient,
    LightSpecular,
    LightAttenuation,
    LightDirection,
    LightCone,
    Ambient,
    MaterialDiffuse,
    MaterialAmbient,
    MaterialSpecular,
    MaterialEmissive,
    Power,
    FogRange,
    FogColour,
    TextureFactor,
    StageConstant,
    BumpMatrix,
    BumpLuminance,
    AlphaReference,
    VertexConstant,
    PixelConstant,
};

// Ties a uniform's name in the shader text to the part of the state whose version tells when it
// must be sent again.
struct Entry {
    std::string_view name;
    Group group;
};

constexpr Entry names[] = {
    // in the order of Kind
    {"toClip", Group::World},
    {"worldMatrix", Group::World},
    {"toView", Group::World},
    {"normalToView", Group::World},
    {"screen", Group::View},
    {"pixelOffset", Group::View},
    {"textureMatrix", Group::TextureMatrices},
    {"clipPlane", Group::ClipPlanes},
    {"lightCount", Group::Lights},
    {"lightPosition", Group::Lights},
    {"lightDiffuse", Group::Lights},
    {"lightAmbient", Group::Lights},
    {"lightSpecular", Group::Lights},
    {"lightAttenuation", Group::Lights},
    {"lightDirection", Group::Lights},
    {"lightCone", Group::Lights},
    {"ambient", Group::Material},
    {"materialDiffuse", Group::Material},
    {"materialAmbient", Group::Material},
    {"materialSpecular", Group::Material},
    {"materialEmissive", Group::Material},
    {"power", Group::Material},
    {"fogRange", Group::Fog},
    {"fogColour", Group::Fog},
    {"textureFactor", Group::Stages},
    {"stageConstant", Group::Stages},
    {"bumpMatrix", Group::Stages},
    {"bumpLuminance", Group::Stages},
    {"alphaReference", Group::AlphaReference},
    {"vertexConstant", Group::VertexConstants},
    {"pixelConstant", Group::PixelConstants},
};

using Vector = std::array<float, 4>;

Vector toVector(const D3DCOLORVALUE& colour) { return {colour.r, colour.g, colour.b, colour.a}; }

// Multiplies a row vector by the matrix, as Direct3D does. With w = 1 a position is moved by the
// last row; with w = 0 a direction is just turned and scaled.
Vector transform(const D3DVECTOR& vector, float w, const D3DMATRIX& matrix) {
    Vector result;
    for (int i = 0; i < 4; ++i) {
        result[i] = vector.x * matrix.m[0][i] + vector.y * matrix.m[1][i] + vector.z * matrix.m[2][i] +
                    w * matrix.m[3][i];
    }
    return result;
}

// Measures and scales the first three components and leaves the fourth alone. A vector of length
// zero comes back unchanged instead of as NaN.
Vector normalised(Vector vector) {
    float length = std::sqrt(vector[0] * vector[0] + vector[1] * vector[1] + vector[2] * vector[2]);
    if (length > 0) {
        for (int i = 0; i < 3; ++i) vector[i] /= length;
    }
    return vector;
}

// Normals stay upright on stretched objects when they go through the transpose of the inverse.
std::array<float, 9> normalMatrix(const D3DMATRIX& matrix) {
    const auto& m = matrix.m;
    std::array<float, 9> result;
    for (int i = 0; i < 3; ++i) {
        // Taking the next two indices in a circle gives each cofactor its sign without a separate
        // factor of -1. Cofactors divided by the determinant are the transposed inverse: a stretch
        // of 2 along x gives 1, 2, 2 on the diagonal and a determinant of 2, so 0.5, 1, 1.
        int i1 = (i + 1) % 3, i2 = (i + 2) % 3;
        for (int j = 0; j < 3; ++j) {
            int j1 = (j + 1) % 3, j2 = (j + 2) % 3;
            result[3 * i + j] = m[i1][j1] * m[i2][j2] - m[i1][j2] * m[i2][j1];
        }
    }
    float determinant = m[0][0] * result[0] + m[0][1] * result[1] + m[0][2] * result[2];
    // A flattened object has no inverse. Its cofactors are then used undivided, which avoids
    // infinities.
    if (determinant != 0) {
        for (float& value : result) value /= determinant;
    }
    return result;
}

// The enabled lights, in the order of state.lights and cut off at lightCount. The number and all
// the arrays of lights come from this list, so an index means the same light in each of them. The
// pointers lead into the state and are not to be kept.
std::vector<const D3DLIGHT9*> activeLights(const State& state) {
    std::vector<const D3DLIGHT9*> lights;
    for (const auto& [index, light] : state.lights) {
        if (light.isEnabled && lights.size() < State::lightCount) lights.push_back(&light.values);
    }
    return lights;
}

// Fills one array with one property of all active lights, so it runs once for each light uniform.
void sendLights(int kind, int location, const State& state) {
    std::vector<Vector> values;
    std::vector<std::array<float, 2>> cones;
    for (const D3DLIGHT9* light : activeLights(state)) {
        const bool isDirectional = light->Type == D3DLIGHT_DIRECTIONAL, isSpot = light->Type == D3DLIGHT_SPOT;
        // Lights are sent in view space. Normalising after the transformation also removes any
        // scale in the view matrix.
        const Vector direction = normalised(transform(light->Direction, 0, state.view));
        switch (kind) {
        case LightPosition:
            // A directional light has no position, so the direction towards it is sent instead,
            // with 0 as the fourth component.
            values.push_back(isDirectional ? Vector{-direction[0], -direction[1], -direction[2], 0}
                                           : transform(light->Position, 1, state.view));
            break;
        case LightDiffuse:
            values.push_back(toVector(light->Diffuse));
            break;
        case LightAmbient:
            values.push_back(toVector(light->Ambient));
            break;
        case LightSpecular:
            values.push_back(toVector(light->Specular));
            break;
        case LightAttenuation:
            values.push_back({light->Attenuation0, light->Attenuation1, light->Attenuation2, light->Range});
            break;
        case LightDirection:
            // The falloff travels in the component that a direction leaves free.
            values.push_back({direction[0], direction[1], direction[2], light->Falloff});
            break;
        default: // -2 stands for no cone
            // Theta and Phi span the whole cone, so half of each is the angle from its axis: a
            // Theta of 60 degrees gives cos 30, about 0.87. No cosine is as low as -2, so that
            // value cannot be mistaken for a real cone.
            cones.push_back(isSpot ? std::array{std::cos(light->Theta / 2), std::cos(light->Phi / 2)}
                                   : std::array{-2.0f, -2.0f});
            break;
        }
    }
    // Without active lights both lists are empty and there is no first element to point to, so
    // nothing is sent.
    if (!values.empty()) glUniform4fv(location, static_cast<GLsizei>(values.size()), values[0].data());
    if (!cones.empty()) glUniform2fv(location, static_cast<GLsizei>(cones.size()), cones[0].data());
}

// Returns the shader even if it does not compile, and the caller deletes it in either case. The
// log is appended to error, so messages from both shaders can gather there.
GLuint compile(GLenum type, const std::string& text, std::string& error) {
    GLuint shader = glCreateShader(type);
    const char* source = text.c_str();
    glShaderSource(shader, 1, &source, nullptr);
    glCompileShader(shader);
    GLint isCompiled = 0;
    glGetShaderiv(shader, GL_COMPILE_STATUS, &isCompiled);
    if (!isCompiled) {
        // Filled with zeros, so the text ends properly even if the driver writes no log. Longer
        // logs are cut off.
        std::array<char, 4096> log{};
        glGetShaderInfoLog(shader, log.size(), nullptr, log.data());
        error += log.data();
    }
    return shader;
}

} // namespace

// A D3DCOLOR has alpha in the highest byte, but here it goes last: 0x80FF0000 becomes 1, 0, 0 and
// about 0.5.
std::array<float, 4> unpack(D3DCOLOR colour) {
    auto channel = [&](int shift) { return static_cast<float>(colour >> shift & 0xFF) / 255; };
    return {channel(16), channel(8), channel(0), channel(24)};
}

// For row vectors, so the product applies first and then second. Swapping the arguments gives a
// different transformation.
D3DMATRIX multiply(const D3DMATRIX& first, const D3DMATRIX& second) {
    D3DMATRIX result;
    for (int i = 0; i < 4; ++i) {
        for (int j = 0; j < 4; ++j) {
            result.m[i][j] = first.m[i][0] * second.m[0][j] + first.m[i][1] * second.m[1][j] +
                             first.m[i][2] * second.m[2][j] + first.m[i][3] * second.m[3][j];
        }
    }
    return result;
}

// Needs a current OpenGL context. Without a vertex shader the inputs follow from the key, and a
// program that links is left in use.
Program::Program(const ProgramKey& key, const ShaderCode* vertexShader, const ShaderCode* pixelShader)
    : m_inputs(vertexShader ? vertexShader->inputs : fixedInputs(key)),
      m_blends(key.vertex.blendMatrices > 0) {
    if (vertexShader) m_vertexDefinitions = vertexShader->definitions;
    if (pixelShader) {
        m_pixelDefinitions = pixelShader->definitions;
        m_clampsPixelConstants = pixelShader->major == 1;
    }
    // Both are compiled even if the first fails, and linking then fails too, so errors are dealt
    // with in one place below.
    GLuint vertex = compile(GL_VERTEX_SHADER, vertexText(key, vertexShader), m_error);
    GLuint pixel = compile(GL_FRAGMENT_SHADER, pixelText(key.pixel, pixelShader), m_error);
    m_name = glCreateProgram();
    glAttachShader(m_name, vertex);
    glAttachShader(m_name, pixel);
    glLinkProgram(m_name);
    // Attached shaders are only marked here; OpenGL frees them along with the program.
    glDeleteShader(vertex);
    glDeleteShader(pixel);
    GLint isLinked = 0;
    glGetProgramiv(m_name, GL_LINK_STATUS, &isLinked);
    if (!isLinked) {
        std::array<char, 4096> log{};
        glGetProgramInfoLog(m_name, log.size(), nullptr, log.data());
        // An error from compiling says more than the failed link that follows from it, so the
        // link's log is used only when there is none.
        if (m_error.empty()) m_error = log.data();
        if (m_error.empty()) m_error = "the program does not link";
        glDeleteProgram(m_name);
        m_name = 0;
        return;
    }
    // The sampler uniforms below are set in the program in use, so this has to come first.
    glUseProgram(m_name);
    // The block is missing from programs that do not use it, which is no error.
    if (GLuint block = glGetUniformBlockIndex(m_name, "Blending"); block != GL_INVALID_INDEX) {
        glUniformBlockBinding(m_name, block, 0);
    }
    GLint count = 0;
    glGetProgramiv(m_name, GL_ACTIVE_UNIFORMS, &count);
    for (GLint i = 0; i < count; ++i) {
        std::array<char, 64> text{};
        GLint size = 0;
        GLenum type = 0;
        glGetActiveUniform(m_name, static_cast<GLuint>(i), text.size(), nullptr, &size, &type, text.data());
        std::string_view name(text.data());
        // Arrays are reported as name[0], while names holds the bare name, so lightPosition[0] is
        // looked up as lightPosition.
        name = name.substr(0, name.find('['));
        GLint location = glGetUniformLocation(m_name, text.data());
        if (name.starts_with("sampler")) {
            // The number in the name is the texture unit: sampler3 reads from unit 3. It does not
            // change, so it is set once here and kept out of m_uniforms.
            glUniform1i(location, std::atoi(name.data() + 7));
            continue;
        }
        const Entry* found = std::find_if(std::begin(names), std::end(names),
                                          [&](const Entry& entry) { return entry.name == name; });
        if (location < 0 || found == std::end(names)) continue; // of a block
        // The distance from the start of names is the Kind. size is the number of array elements
        // in use, 1 for a single value.
        m_uniforms.push_back({static_cast<int>(found - names), found->group, location, size});
    }
}

// For a program that did not link the name is 0, which OpenGL ignores.
Program::~Program() { glDeleteProgram(m_name); }

// transforms itself is not compared. A change in it reaches the shader only with a new version of
// the group World, for the clip matrix, or View, for the pixel offset.
void Program::update(const State& state, const Transforms& transforms) {
    for (Uniform& uniform : m_uniforms) {
        if (uniform.seen == state.version(uniform.group)) continue;
        uniform.seen = state.version(uniform.group);
        send(uniform, state, transforms);
    }
}

void Program::send(const Uniform& uniform, const State& state, const Transforms& transforms) const {
    const int location = uniform.location;
    auto sendMatrix = [&](const D3DMATRIX& matrix) {
        // Sent without transposing: OpenGL takes the rows of Direct3D for columns, so matrix times
        // vector in the shader equals vector times matrix here.
        glUniformMatrix4fv(location, 1, GL_FALSE, matrix.m[0]);
    };
    auto sendVector = [&](const Vector& vector) { glUniform4fv(location, 1, vector.data()); };
    auto stageFloat = [&](DWORD stage, D3DTEXTURESTAGESTATETYPE type) {
        // Stage states are stored as DWORDs, and for these the bits are those of a float. A normal
        // conversion would turn them into a huge whole number.
        return std::bit_cast<float>(state.stages[stage][type]);
    };
    const D3DMATRIX& world = state.world[0];
    switch (uniform.kind) {
    case ToClip:
        // With blending, world is left out of this matrix and of the two view matrices below, so
        // they start from world space; otherwise they start from object space.
        return sendMatrix(m_blends ? transforms.viewToClip : multiply(world, transforms.viewToClip));
    case WorldMatrix:
        return sendMatrix(world);
    case ToView:
        return sendMatrix(m_blends ? state.view : multiply(world, state.view));
    case NormalToView: {
        const std::array<float, 9> matrix = normalMatrix(m_blends ? state.view : multiply(world, state.view));
        return glUniformMatrix3fv(location, 1, GL_FALSE, matrix.data());
    }
    case Screen: {
        const D3DVIEWPORT9& port = state.viewport;
        // A scale in the first two components and an offset in the last two, which take pixels to
        // the range from -1 to 1. For a viewport at X = 100 with a width of 200, pixel 100 gives
        // 0.01 * 100 - 2 = -1 and pixel 300 gives 1.
        const float x = 2.0f / static_cast<float>(port.Width), y = 2.0f / static_cast<float>(port.Height);
        return sendVector({x, y, -1 - x * static_cast<float>(port.X) + transforms.pixelOffset[0],
                           -1 - y * static_cast<float>(port.Y) + transforms.pixelOffset[1]});
    }
    case PixelOffset:
        return glUniform2fv(location, 1, transforms.pixelOffset);
    case TextureMatrix:
        return glUniformMatrix4fv(location, uniform.count, GL_FALSE, state.textureMatrices[0].m[0]);
    case ClipPlane: {
        std::vector<Vector> planes;
        for (DWORD i = 0; i < State::clipPlaneCount; ++i) {
            // Enabled planes are packed together: with bits 0 and 2 set, plane 2 goes to index 1.
            if (state.render[D3DRS_CLIPPLANEENABLE] >> i & 1) planes.push_back(state.clipPlanes[i]);
        }
        return glUniform4fv(location, std::min(uniform.count, static_cast<int>(planes.size())),
                            planes[0].data());
    }
    case LightCount:
        return glUniform1i(location, static_cast<GLint>(activeLights(state).size()));
    case LightPosition:
    case LightDiffuse:
    case LightAmbient:
    case LightSpecular:
    case LightAttenuation:
    case LightDirection:
    case LightCone:
        return sendLights(uniform.kind, location, state);
    case Ambient:
        return sendVector(unpack(state.render[D3DRS_AMBIENT]));
    case MaterialDiffuse:
        return sendVector(toVector(state.material.Diffuse));
    case MaterialAmbient:
        return sendVector(toVector(state.material.Ambient));
    case MaterialSpecular:
        return sendVector(toVector(state.material.Specular));
    case MaterialEmissive:
        return sendVector(toVector(state.material.Emissive));
    case Power:
        return glUniform1f(location, state.material.Power);
    case FogRange: {
        // The last component is the reciprocal of the range, 0.02 for fog from 10 to 60. If both
        // ends meet, a huge number stands in for the division by zero and makes the fog set in at
        // once.
        const float start = state.renderFloat(D3DRS_FOGSTART), end = state.renderFloat(D3DRS_FOGEND);
        return sendVector(
            {start, end, state.renderFloat(D3DRS_FOGDENSITY), end != start ? 1 / (end - start) : 1e20f});
    }
    case FogColour:
        return sendVector(unpack(state.render[D3DRS_FOGCOLOR]));
    case TextureFactor:
        return sendVector(unpack(state.render[D3DRS_TEXTUREFACTOR]));
    case StageConstant:
    case BumpMatrix: {
        // Values are worked out for all stages and keep their stage as index, but just as many are
        // sent as the program uses.
        std::array<Vector, State::stageCount> values;
        for (DWORD i = 0; i < State::stageCount; ++i) {
            values[i] = uniform.kind == StageConstant
                            ? unpack(state.stages[i][D3DTSS_CONSTANT])
                            : Vector{stageFloat(i, D3DTSS_BUMPENVMAT00), stageFloat(i, D3DTSS_BUMPENVMAT01),
                                     stageFloat(i, D3DTSS_BUMPENVMAT10), stageFloat(i, D3DTSS_BUMPENVMAT11)};
        }
        return glUniform4fv(location, uniform.count, values[0].data());
    }
    case BumpLuminance: {
        std::array<std::array<float, 2>, State::stageCount> values;
        for (DWORD i = 0; i < State::stageCount; ++i) {
            values[i] = {stageFloat(i, D3DTSS_BUMPENVLSCALE), stageFloat(i, D3DTSS_BUMPENVLOFFSET)};
        }
        return glUniform2fv(location, uniform.count, values[0].data());
    }
    case AlphaReference:
        // Sent as 0 to 255, not scaled to 1.
        return glUniform1f(location, static_cast<float>(state.render[D3DRS_ALPHAREF] & 0xFF));
    case VertexConstant:
        return sendConstants(uniform, state.vertexConstants, m_vertexDefinitions, false);
    case PixelConstant:
        return sendConstants(uniform, state.pixelConstants, m_pixelDefinitions, m_clampsPixelConstants);
    }
}

// Constants that a shader defines hide those that are set, and those of the first pixel shaders end at 1.
void Program::sendConstants(const Uniform& uniform, const std::vector<std::array<float, 4>>& values,
                            const std::vector<ShaderCode::Definition>& definitions, bool isClamped) const {
    // A copy, so the constants in the state survive when definitions replace some of them. values
    // must have at least uniform.count elements.
    std::vector<std::array<float, 4>> sent(values.begin(), values.begin() + uniform.count);
    for (const ShaderCode::Definition& definition : definitions) {
        // The program may use fewer constants than the shader defines; definitions beyond the
        // array it kept are skipped.
        if (definition.index < sent.size()) sent[definition.index] = definition.value;
    }
    // Comes after the definitions, so they are limited too: 2.5 becomes 1, whether it was set or
    // defined.
    for (auto& constant : sent) {
        for (float& value : constant) {
            if (isClamped) value = std::clamp(value, -1.0f, 1.0f);
        }
    }
    glUniform4fv(uniform.location, uniform.count, sent[0].data());
}

} // namespace direct3d
