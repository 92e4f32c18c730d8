/*
 * Carries out draws and clears in OpenGL by first bringing its state in line with the Direct3D
 * state. A draw passes through prepare, which applies target, output, program, samplers and
 * vertices in that order, and then checks its ranges before OpenGL sees them. Two filters save
 * calls: change flags and versions in the state skip whole steps, and the renderer's record of
 * what it last sent skips single settings. That record holds only as long as other code leaves the
 * same OpenGL state alone or puts it back. Programs and samplers are made on first use and kept
 * for later draws.
 */
#include "platform/direct3d/Renderer.h"

#include "platform/direct3d/Failure.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <bit>

namespace direct3d {

namespace {

GLenum comparison(DWORD function) {
    constexpr GLenum functions[] = {GL_NEVER,   GL_LESS,     GL_EQUAL,  GL_LEQUAL,
                                    GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
    // The functions count from 1, so D3DCMP_LESS, 2, takes the second entry. Values out of range
    // go to the nearest end: 0 becomes GL_NEVER.
    return functions[std::clamp(function, 1u, 8u) - 1];
}

GLenum blendFactor(DWORD factor) {
    switch (factor) {
    case D3DBLEND_ZERO:
        return GL_ZERO;
    case D3DBLEND_SRCCOLOR:
        return GL_SRC_COLOR;
    case D3DBLEND_INVSRCCOLOR:
        return GL_ONE_MINUS_SRC_COLOR;
    case D3DBLEND_SRCALPHA:
    // The two BOTH factors set source and target at once; this gives the source's part, and
    // applyOutput replaces the target's.
    case D3DBLEND_BOTHSRCALPHA:
        return GL_SRC_ALPHA;
    case D3DBLEND_INVSRCALPHA:
    case D3DBLEND_BOTHINVSRCALPHA:
        return GL_ONE_MINUS_SRC_ALPHA;
    case D3DBLEND_DESTALPHA:
        return GL_DST_ALPHA;
    case D3DBLEND_INVDESTALPHA:
        return GL_ONE_MINUS_DST_ALPHA;
    case D3DBLEND_DESTCOLOR:
        return GL_DST_COLOR;
    case D3DBLEND_INVDESTCOLOR:
        return GL_ONE_MINUS_DST_COLOR;
    case D3DBLEND_SRCALPHASAT:
        return GL_SRC_ALPHA_SATURATE;
    default:
        return GL_ONE;
    }
}

GLint addressMode(DWORD mode) {
    switch (mode) {
    case D3DTADDRESS_MIRROR:
        return GL_MIRRORED_REPEAT;
    case D3DTADDRESS_CLAMP:
        return GL_CLAMP_TO_EDGE;
    case D3DTADDRESS_BORDER:
        return GL_CLAMP_TO_BORDER;
    default:
        return GL_REPEAT;
    }
}

GLenum primitive(D3DPRIMITIVETYPE type) {
    constexpr GLenum types[] = {GL_POINTS,    GL_LINES,          GL_LINE_STRIP,
                                GL_TRIANGLES, GL_TRIANGLE_STRIP, GL_TRIANGLE_FAN};
    // The types count from 1 to 6, so D3DPT_TRIANGLELIST, 4, takes the entry at 3. The type has to
    // be one of these six.
    return types[type - 1];
}

// What a vertex is taken to hold when its declaration lacks an element.
std::array<float, 4> absentElement(const ShaderCode::Input& input) {
    if (input.usage == D3DDECLUSAGE_COLOR && input.index == 0) return {1, 1, 1, 1};
    return {0, 0, 0, 1};
}

} // namespace

// Needs a current OpenGL context. Framebuffer and vertex array are bound here once, and the other
// methods work on whatever is bound, so code that binds others has to restore these.
Renderer::Renderer() {
    m_settings.fill(~std::uint64_t(0)); // nothing is known yet
    glGenFramebuffers(1, &m_framebuffer);
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, m_framebuffer);
    glGenVertexArrays(1, &m_vertexArray);
    glBindVertexArray(m_vertexArray);
    glFrontFace(GL_CCW); // clockwise for the viewer: rows run down
}

// Needs the context still to be current. The blending buffer may never have been made; OpenGL
// ignores the name 0.
Renderer::~Renderer() {
    for (const auto& [key, sampler] : m_samplers) glDeleteSamplers(1, &sampler);
    glDeleteBuffers(1, &m_blendingBuffer);
    glDeleteVertexArrays(1, &m_vertexArray);
    glDeleteFramebuffers(1, &m_framebuffer);
}

// Runs the call only when the value differs from the last one for this setting. The value must
// therefore cover everything that the call sends: a part left out could change without reaching
// OpenGL.
template <class Call> void Renderer::set(Setting setting, std::uint64_t value, Call&& call) {
    if (m_settings[setting] == value) return;
    m_settings[setting] = value;
    ++counters.states;
    call();
}

static void enable(GLenum capability, bool isOn) { isOn ? glEnable(capability) : glDisable(capability); }

HRESULT Renderer::applyTarget(State& state) {
    if (!state.target) return refuse("there is no render target");
    const IDirect3DSurface9& target = *state.target;
    // 0 stands for no depth buffer, and the attachment below is then removed by giving it texture
    // 0.
    const unsigned depth = state.depth ? state.depth->storage().number() : 0;
    if (m_target != target.storage().number() || m_targetFace != target.face() ||
        m_targetLevel != target.level()) {
        glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, GL_COLOR_ATTACHMENT0,
                               target.storage().faceTarget(target.face()), target.storage().texture(),
                               static_cast<GLint>(target.level()));
        m_target = target.storage().number();
        m_targetFace = target.face();
        m_targetLevel = target.level();
        ++counters.states;
    }
    if (m_depth != depth) {
        glFramebufferTexture2D(GL_DRAW_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_TEXTURE_2D,
                               state.depth ? state.depth->storage().texture() : 0, 0);
        m_depth = depth;
        ++counters.states;
    }
    // On failure targetChanged stays set, so the next draw or clear comes back here. The
    // attachments are already recorded by then, and only this check is repeated.
    if (GLenum status = glCheckFramebufferStatus(GL_DRAW_FRAMEBUFFER); status != GL_FRAMEBUFFER_COMPLETE) {
        return fail(D3DERR_DRIVERINTERNALERROR, "OpenGL cannot draw into this render target");
    }
    state.targetChanged = false;
    return D3D_OK;
}

void Renderer::applyViewport(const State& state) {
    // The four values share one number of 64 bits, 16 bits for each. A viewport of 640 by 480 at
    // the origin gives 640 << 16 | 480, which is 0x028001E0.
    const D3DVIEWPORT9& port = state.viewport;
    set(Viewport,
        std::uint64_t(port.X & 0xFFFF) << 48 | std::uint64_t(port.Y & 0xFFFF) << 32 |
            (port.Width & 0xFFFF) << 16 | (port.Height & 0xFFFF),
        [&] {
            // Y goes through as it is, because viewToClip already turns the picture over:
            // Direct3D's top row is OpenGL's first.
            glViewport(static_cast<GLint>(port.X), static_cast<GLint>(port.Y),
                       static_cast<GLsizei>(port.Width), static_cast<GLsizei>(port.Height));
        });
    set(DepthRange, std::uint64_t(std::bit_cast<DWORD>(port.MinZ)) << 32 | std::bit_cast<DWORD>(port.MaxZ),
        [&] { glDepthRange(port.MinZ, port.MaxZ); });
}

void Renderer::applyOutput(const State& state) {
    const auto& render = state.render;
    const bool blends = render[D3DRS_ALPHABLENDENABLE];
    set(Blending, blends, [&] { enable(GL_BLEND, blends); });
    // While blending is off the factors have no effect and are not sent; they follow once it is
    // switched on. Depth function and cull face are treated alike.
    if (blends) {
        const GLenum source = blendFactor(render[D3DRS_SRCBLEND]);
        GLenum target = blendFactor(render[D3DRS_DESTBLEND]);
        // These two override whatever D3DRS_DESTBLEND says, since in Direct3D they determine both
        // factors.
        if (render[D3DRS_SRCBLEND] == D3DBLEND_BOTHSRCALPHA) target = GL_ONE_MINUS_SRC_ALPHA;
        if (render[D3DRS_SRCBLEND] == D3DBLEND_BOTHINVSRCALPHA) target = GL_SRC_ALPHA;
        set(BlendFactors, std::uint64_t(source) << 32 | target, [&] { glBlendFunc(source, target); });
    }
    const bool testsDepth = render[D3DRS_ZENABLE];
    set(DepthTest, testsDepth, [&] { enable(GL_DEPTH_TEST, testsDepth); });
    // OpenGL writes no depth while the test is off, so the mask can wait as well.
    if (testsDepth) {
        const GLenum function = comparison(render[D3DRS_ZFUNC]);
        set(DepthFunction, function, [&] { glDepthFunc(function); });
        const bool writes = render[D3DRS_ZWRITEENABLE];
        set(DepthWrites, writes, [&] { glDepthMask(writes); });
    }
    const bool culls = render[D3DRS_CULLMODE] == D3DCULL_CW || render[D3DRS_CULLMODE] == D3DCULL_CCW;
    set(Culling, culls, [&] { enable(GL_CULL_FACE, culls); });
    if (culls) {
        // The constructor makes triangles that look clockwise to the viewer the front ones.
        // Culling D3DCULL_CW therefore drops the front faces, and D3DCULL_CCW the back ones.
        const GLenum face = render[D3DRS_CULLMODE] == D3DCULL_CW ? GL_FRONT : GL_BACK;
        set(CullFace, face, [&] { glCullFace(face); });
    }
    const DWORD fill = render[D3DRS_FILLMODE];
    set(FillMode, fill, [&] {
        glPolygonMode(GL_FRONT_AND_BACK, fill == D3DFILL_POINT       ? GL_POINT
                                         : fill == D3DFILL_WIREFRAME ? GL_LINE
                                                                     : GL_FILL);
    });
    const DWORD writes = render[D3DRS_COLORWRITEENABLE] & 0xF;
    set(ColourWrites, writes, [&] {
        glColorMask(writes & D3DCOLORWRITEENABLE_RED, (writes & D3DCOLORWRITEENABLE_GREEN) != 0,
                    (writes & D3DCOLORWRITEENABLE_BLUE) != 0, (writes & D3DCOLORWRITEENABLE_ALPHA) != 0);
    });
    const bool dithers = render[D3DRS_DITHERENABLE];
    set(Dithering, dithers, [&] { enable(GL_DITHER, dithers); });
    set(PointSize, render[D3DRS_POINTSIZE], [&] {
        // The render state holds the bits of a float. The raw bits serve for the comparison in
        // set, and renderFloat gives the number; sizes below 1 are raised to 1.
        const float size = std::max(1.0f, state.renderFloat(D3DRS_POINTSIZE));
        glPointSize(size);
        glLineWidth(size); // lines have no state of their own
    });
    set(ScissorTest, false, [] { glDisable(GL_SCISSOR_TEST); });
}

unsigned Renderer::findSampler(const SamplerKey& key) {
    // Puts a 0 under a new key, which the last line replaces by the finished sampler. Units with
    // equal settings share one sampler, and samplers stay until the renderer goes.
    auto [found, isNew] = m_samplers.try_emplace(key, 0);
    if (!isNew) return found->second;
    GLuint sampler = 0;
    glGenSamplers(1, &sampler);
    // Hides Renderer::set in this method: it writes straight to the new sampler and records
    // nothing.
    auto set = [&](GLenum name, GLint value) { glSamplerParameteri(sampler, name, value); };
    set(GL_TEXTURE_WRAP_S, addressMode(key[D3DSAMP_ADDRESSU]));
    set(GL_TEXTURE_WRAP_T, addressMode(key[D3DSAMP_ADDRESSV]));
    set(GL_TEXTURE_WRAP_R, addressMode(key[D3DSAMP_ADDRESSW]));
    set(GL_TEXTURE_MAG_FILTER, key[D3DSAMP_MAGFILTER] >= D3DTEXF_LINEAR ? GL_LINEAR : GL_NEAREST);
    // Anisotropic filtering ranks above D3DTEXF_LINEAR and counts as smooth too. OpenGL has a
    // single minifying filter for what Direct3D splits into filters within a level and between
    // levels, hence the combinations below.
    const bool isSmooth = key[D3DSAMP_MINFILTER] >= D3DTEXF_LINEAR;
    switch (key[D3DSAMP_MIPFILTER]) {
    case D3DTEXF_NONE:
        set(GL_TEXTURE_MIN_FILTER, isSmooth ? GL_LINEAR : GL_NEAREST);
        break;
    case D3DTEXF_POINT:
        set(GL_TEXTURE_MIN_FILTER, isSmooth ? GL_LINEAR_MIPMAP_NEAREST : GL_NEAREST_MIPMAP_NEAREST);
        break;
    default:
        set(GL_TEXTURE_MIN_FILTER, isSmooth ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_LINEAR);
        break;
    }
    // The bias is stored as the bits of a float, the level below as a plain integer.
    // D3DSAMP_MAXMIPLEVEL names the largest level allowed, which is OpenGL's lowest: 2 keeps
    // levels 0 and 1 out of use.
    glSamplerParameterf(sampler, GL_TEXTURE_LOD_BIAS, std::bit_cast<float>(key[D3DSAMP_MIPMAPLODBIAS]));
    glSamplerParameterf(sampler, GL_TEXTURE_MIN_LOD, static_cast<float>(key[D3DSAMP_MAXMIPLEVEL]));
    const bool isAnisotropic =
        key[D3DSAMP_MINFILTER] == D3DTEXF_ANISOTROPIC || key[D3DSAMP_MAGFILTER] == D3DTEXF_ANISOTROPIC;
    // Without the extension the sampler keeps its linear filters. OpenGL rejects an anisotropy
    // below 1, hence the lower limit.
    if (isAnisotropic && epoxy_has_gl_extension("GL_EXT_texture_filter_anisotropic")) {
        glSamplerParameterf(sampler, GL_TEXTURE_MAX_ANISOTROPY_EXT,
                            static_cast<float>(std::max(1u, key[D3DSAMP_MAXANISOTROPY])));
    }
    glSamplerParameterfv(sampler, GL_TEXTURE_BORDER_COLOR, unpack(key[D3DSAMP_BORDERCOLOR]).data());
    return found->second = sampler;
}

void Renderer::applySamplers(State& state) {
    // Each round takes the lowest set bit and then clears it: 0b0110 gives unit 1 and leaves
    // 0b0100. The clearing also happens for a unit without a texture, so setting a texture there
    // later has to raise its bit again.
    for (; state.samplersChanged; state.samplersChanged &= state.samplersChanged - 1) {
        const auto unit = static_cast<DWORD>(std::countr_zero(state.samplersChanged));
        if (!state.textures[unit]) continue;
        const Storage& storage = *state.textures[unit]->storage();
        if (m_textures[unit] != storage.number()) {
            m_textures[unit] = storage.number();
            glActiveTexture(GL_TEXTURE0 + unit);
            glBindTexture(storage.textureTarget(), storage.texture());
            ++counters.textures;
        }
        const unsigned sampler = findSampler(state.samplers[unit]);
        if (m_boundSamplers[unit] != sampler) {
            m_boundSamplers[unit] = sampler;
            // Takes the bare number of the unit, unlike glActiveTexture, and does not depend on
            // the active one.
            glBindSampler(unit, sampler);
            ++counters.states;
        }
    }
}

HRESULT Renderer::applyProgram(State& state) {
    if (state.programChanged) {
        const ProgramKey key = programKey(state);
        // A program that failed to compile stays in the map with its error. Later draws with the
        // same key then fail at once instead of compiling again, and programChanged stays set.
        std::unique_ptr<Program>& program = m_programs[key];
        if (!program) {
            program =
                std::make_unique<Program>(key, state.vertexShader ? &state.vertexShader->code() : nullptr,
                                          state.pixelShader ? &state.pixelShader->code() : nullptr);
            ++counters.programs;
            m_program = nullptr; // compiling made another one current
        }
        if (!program->error().empty()) return fail(D3DERR_DRIVERINTERNALERROR, program->error());
        if (m_program != program.get()) {
            // The vertex attributes are laid out by the inputs of the program. Two programs with
            // equal inputs can share the layout; otherwise applyVertices, which runs later in
            // prepare, has to make it anew.
            if (!m_program || !std::ranges::equal(m_program->inputs(), program->inputs()))
                state.verticesChanged = true;
            m_program = program.get();
            glUseProgram(m_program->name());
            ++counters.states;
        }
        set(ClipPlanes, key.vertex.clipPlanes, [&] {
            for (GLenum i = 0; i < State::clipPlaneCount; ++i) {
                // The key holds a number of planes, not a mask: with 2, distances 0 and 1 are
                // switched on and the others off.
                enable(GL_CLIP_DISTANCE0 + i, i < key.vertex.clipPlanes);
            }
        });
        state.programChanged = false;
    }
    // The viewport's size enters the shift below, so a change of it has to raise the version of
    // this group, just as a new matrix does.
    if (m_viewVersion != state.version(Group::View)) {
        m_viewVersion = state.version(Group::View);
        // Direct3D centres pixels on whole coordinates, OpenGL between them. The shift stays a little short
        // of half a pixel, so that edges and texels that meet a pixel's centre belong to the right and lower
        // side of it.
        constexpr float half = 1 - 1 / 128.0f;
        float* offset = m_transforms.pixelOffset;
        // Clip space is 2 wide, so half a pixel is 1 / width. With 640 pixels the shift is
        // 0.9921875 / 640, about 0.00155.
        offset[0] = half / static_cast<float>(state.viewport.Width);
        offset[1] = half / static_cast<float>(state.viewport.Height);
        // Vectors are rows here. The second row turns y over, and the third and fourth make 2z - w
        // of z, which takes depths from 0 to 1 to OpenGL's -1 to 1. The shift stands in the row of
        // w, so that it is still the same for all points after the division.
        const D3DMATRIX toOpenGl{{{1, 0, 0, 0}, {0, -1, 0, 0}, {0, 0, 2, 0}, {offset[0], offset[1], -1, 1}}};
        m_transforms.viewToClip = multiply(multiply(state.view, state.projection), toOpenGl);
    }
    // The version is not recorded while blending is off, so matrices changed in the meantime are
    // sent once it is switched on.
    if (state.render[D3DRS_VERTEXBLEND] && m_blendingVersion != state.version(Group::Blending)) {
        m_blendingVersion = state.version(Group::Blending);
        if (!m_blendingBuffer) {
            glGenBuffers(1, &m_blendingBuffer);
            // The binding to point 0 outlasts the new storage that glBufferData gives the buffer,
            // so it is made only once.
            glBindBufferBase(GL_UNIFORM_BUFFER, 0, m_blendingBuffer);
        }
        glBindBuffer(GL_UNIFORM_BUFFER, m_blendingBuffer);
        // Replaces the storage as a whole, so that OpenGL need not wait for draws that still read
        // the old matrices.
        glBufferData(GL_UNIFORM_BUFFER, static_cast<GLsizeiptr>(state.world.size() * sizeof(D3DMATRIX)),
                     state.world.data(), GL_STREAM_DRAW);
    }
    // Sends uniforms to the program in use, so it has to follow glUseProgram. programChanged must
    // be set before the first draw, or there is no program yet.
    m_program->update(state, m_transforms);
    return D3D_OK;
}

HRESULT Renderer::applyVertices(State& state) {
    if (state.indicesChanged) {
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, state.indices ? state.indices->name() : 0);
        state.indicesChanged = false;
    }
    if (!state.verticesChanged) return D3D_OK;
    // Returns with verticesChanged still set, so a later draw asks again.
    if (!state.declaration || !state.vertices) return refuse("there are no vertices to draw");
    // glVertexAttribPointer takes up the buffer bound at the time of the call, so this has to come
    // before the loop.
    glBindBuffer(GL_ARRAY_BUFFER, state.vertices->name());
    UINT enabled = 0;
    m_vertexEnd = 0;
    for (const ShaderCode::Input& input : m_program->inputs()) {
        const D3DVERTEXELEMENT9* element = findElement(state, input.usage, input.index);
        if (!element) {
            // OpenGL uses this constant as long as the attribute's array is off, which the loop
            // over the changed bits sees to.
            glVertexAttrib4fv(input.location, absentElement(input).data());
            continue;
        }
        struct Layout {
            GLint size;
            GLenum type;
            bool isNormalised;
            UINT bytes;
        };
        constexpr Layout layouts[] = {
            // in the order of D3DDECLTYPE
            {1, GL_FLOAT, false, 4},
            {2, GL_FLOAT, false, 8},
            {3, GL_FLOAT, false, 12},
            {4, GL_FLOAT, false, 16},
            {GL_BGRA, GL_UNSIGNED_BYTE, true, 4},
            {4, GL_UNSIGNED_BYTE, false, 4},
            {2, GL_SHORT, false, 4},
            {4, GL_SHORT, false, 8},
        };
        // The table ends with D3DDECLTYPE_SHORT4, 7; a further type needs its own row. GL_BGRA as
        // a size puts the bytes of a D3DCOLOR, blue first in memory, into order. Integers that are
        // not normalised arrive as floats of the same value.
        const Layout& layout = layouts[element->Type];
        glVertexAttribPointer(
            input.location, layout.size, layout.type, layout.isNormalised,
            static_cast<GLsizei>(state.vertexStride),
            reinterpret_cast<const void*>(std::uintptr_t(state.vertexOffset) + element->Offset));
        enabled |= 1u << input.location;
        // The end of the furthest element read, which draw compares with the stride: three floats
        // at offset 12 reach to 24.
        m_vertexEnd = std::max(m_vertexEnd, element->Offset + layout.bytes);
    }
    // Only attributes that differ from last time are switched: 0b0111 after 0b0101 leaves 0b0010,
    // so location 1 alone is turned on.
    for (UINT changed = enabled ^ m_enabledAttributes; changed; changed &= changed - 1) {
        const auto location = static_cast<GLuint>(std::countr_zero(changed));
        enabled >> location & 1 ? glEnableVertexAttribArray(location) : glDisableVertexAttribArray(location);
    }
    m_enabledAttributes = enabled;
    state.verticesChanged = false;
    return D3D_OK;
}

HRESULT Renderer::prepare(State& state) {
    if (state.targetChanged) {
        if (HRESULT result = applyTarget(state); FAILED(result)) return result;
    }
    if (state.outputChanged) {
        applyViewport(state);
        applyOutput(state);
        state.outputChanged = false;
    }
    // Has to come before applyVertices, which reads the inputs of the current program and may be
    // told here to lay them out again.
    if (HRESULT result = applyProgram(state); FAILED(result)) return result;
    if (state.samplersChanged) applySamplers(state);
    return applyVertices(state);
}

HRESULT Renderer::draw(State& state, const Draw& draw) {
    if (HRESULT result = prepare(state); FAILED(result)) return result;
    // Follows prepare, which has refused a draw without vertices by now.
    if (state.vertices->isLocked() || (draw.isIndexed && state.indices->isLocked())) {
        return refuse("a buffer is still locked");
    }
    // The offset is limited to the length, as the unsigned difference would otherwise wrap to a
    // huge number.
    const UINT length = state.vertices->length() - std::min(state.vertexOffset, state.vertices->length());
    const std::int64_t vertexCount =
        state.vertexStride && m_vertexEnd <= state.vertexStride ? length / state.vertexStride : 0;
    // The base vertex can be negative, hence the signed 64 bits.
    const std::int64_t first = draw.isIndexed ? std::int64_t(draw.baseVertex) + draw.minIndex : draw.first;
    // The count is one of vertices, or of indices in an indexed draw, where only the lowest vertex
    // named is tested. With 125 vertices, 6 from 120 on would reach 126 and are refused.
    if (first < 0 || first + (draw.isIndexed ? 1 : std::int64_t(draw.count)) > vertexCount) {
        return refuse("vertices from " + std::to_string(first) + " on lie outside the buffer, which holds " +
                      std::to_string(vertexCount));
    }
    if (!draw.isIndexed) {
        glDrawArrays(primitive(draw.type), static_cast<GLint>(draw.first), static_cast<GLsizei>(draw.count));
    } else {
        const bool isWide = state.indices->format() == D3DFMT_INDEX32;
        const std::uint64_t size = isWide ? 4 : 2;
        // Worked out in 64 bits so that the sum cannot wrap. Three 16-bit indices from 6 on need
        // (6 + 3) * 2 = 18 bytes.
        if ((std::uint64_t(draw.first) + draw.count) * size > state.indices->length()) {
            return refuse("indices " + std::to_string(draw.first) + " to " +
                          std::to_string(std::uint64_t(draw.first) + draw.count) +
                          " lie outside the index buffer");
        }
        // What the indices are said to reach is not passed on: OpenGL would trust it, and read elsewhere for
        // an index outside of it.
        glDrawElementsBaseVertex(primitive(draw.type), static_cast<GLsizei>(draw.count),
                                 isWide ? GL_UNSIGNED_INT : GL_UNSIGNED_SHORT,
                                 reinterpret_cast<const void*>(std::uintptr_t(draw.first * size)),
                                 draw.baseVertex);
    }
    ++counters.draws;
    return checkGl("drawing");
}

// Clears just the rectangles listed, so an empty list clears nothing and the whole target has to
// be given as a rectangle. OpenGL's viewport does not limit a clear; the caller has to cut the
// parts to it.
HRESULT Renderer::clear(State& state, const std::vector<D3DRECT>& parts, DWORD flags, D3DCOLOR colour,
                        float z, DWORD stencil) {
    if (state.targetChanged) {
        if (HRESULT result = applyTarget(state); FAILED(result)) return result;
    }
    // Masks and tests do not hold for a clear; the next draw sets its own again.
    state.outputChanged = true;
    GLbitfield buffers = 0;
    if (flags & D3DCLEAR_TARGET) {
        buffers |= GL_COLOR_BUFFER_BIT;
        set(ColourWrites, 0xF, [] { glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE); });
        const auto [red, green, blue, alpha] = unpack(colour);
        glClearColor(red, green, blue, alpha);
    }
    if (flags & D3DCLEAR_ZBUFFER) {
        buffers |= GL_DEPTH_BUFFER_BIT;
        set(DepthWrites, true, [] { glDepthMask(GL_TRUE); });
        glClearDepth(z);
    }
    if (flags & D3DCLEAR_STENCIL) {
        buffers |= GL_STENCIL_BUFFER_BIT;
        glClearStencil(static_cast<GLint>(stencil));
    }
    const auto& storage = state.target->storage();
    const auto width = static_cast<LONG>(storage.width(state.target->level()));
    const auto height = static_cast<LONG>(storage.height(state.target->level()));
    for (const D3DRECT& part : parts) {
        // A rectangle over the whole level needs no scissor. Another one leaves the test on, and
        // applyOutput turns it off before the next draw.
        const bool isWhole = part.x1 == 0 && part.y1 == 0 && part.x2 == width && part.y2 == height;
        set(ScissorTest, !isWhole, [&] { enable(GL_SCISSOR_TEST, !isWhole); });
        // The right and lower edges are exclusive: x from 10 to 30 gives a width of 20. Rows need
        // no turning, as the target holds the top row first.
        if (!isWhole) glScissor(part.x1, part.y1, part.x2 - part.x1, part.y2 - part.y1);
        glClear(buffers);
    }
    return checkGl("clearing");
}

} // namespace direct3d
