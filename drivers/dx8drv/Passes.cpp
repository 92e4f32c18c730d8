/*
 * Draws one output primitive once for each pass of its material. render() sets culling, vertex
 * set-up and pixel shader, then hands over to renderAll() or renderRanges(); both give
 * renderPasses() a function that draws, and applyMaterialPass() prepares the device before each
 * call of it. What was applied last is kept in m_currentMaterialInfo, m_currentPass,
 * m_currentMaterial and the static `current`, so that neighbours with the same material skip most
 * of the work. These four must change together with the device states they describe, or a later
 * primitive is drawn with states that are not its own.
 */
#include "drivers/dx8drv/BufferManager.h"
#include "drivers/dx8drv/Conversion.h"
#include "drivers/dx8drv/D3D.h"
#include "drivers/dx8drv/DDIndexBuffer.h"
#include "drivers/dx8drv/DDVertexBuffer.h"
#include "drivers/dx8drv/Map.h"
#include "drivers/dx8drv/MaterialInfo.h"
#include "drivers/dx8drv/OutputPrimitive.h"
#include "drivers/dx8drv/Shader.h"
#include "outside/enginecore/driver/Statistics.h"
#include "outside/enginecore/geometry/PrimitiveInstance.h"
#include "outside/enginecore/materials/Material.h"
#include "outside/enginecore/scene/BitmapInterface.h"
#include "outside/enginecore/scene/Camera.h"
#include "outside/enginecore/scene/Scene.h"
#include "outside/enginecore/scene/VirtualObject.h"

#include <algorithm>
#include <bit>
#include <utility>

// What else than the material decides how the device is told of it.
struct Circumstances {
    // applyMaterialColors() and applyPass() depend on these besides the material. Whatever else
    // they come to depend on belongs here too, or a change of it goes unnoticed while the material
    // stays the same.
    bool lighting = false, volumeLighting = false, fog = false, unlitColors = false, onScreen = false;
    bool operator==(const Circumstances&) const = default;
};
// Shared by all primitives, as the device is. The functions below read it instead of taking a
// parameter, so it has to be set before they are called.
static Circumstances current; // with the material that was applied last

// A camera that looks out of a mirror shows all faces the other way round, but for what it carries before it.
static bool isTurnedRound(P_VirtualObject& object) {
    // A matrix that mirrors has a negative determinant: a scale of (-1, 1, 1) gives -1, a plain
    // rotation gives 1.
    return object.getScene()->getCamera()->getObjectToWorldMatrix().rotation.determinant() < 0 &&
           !dynamic_cast<const P_BitmapInterface*>(&object);
}

// A null list means the whole primitive, an empty one nothing at all. Because empty lists end
// here, renderRanges() may ask for the first and the last element.
void P_D3DOutputPrimitive::render(const std::vector<unsigned>* triangles) {
    if (!m_driver.getDirect3DDevice() || !containsData() || (triangles && triangles->empty())) return;
    P_PrimitiveInstance& instance = *getPrimitiveInstance();
    P_Material& material = *instance.getMaterial();

    const bool turned = usesD3DPipeline() && isTurnedRound(*instance.getObject());
    // The culling mode is the index, so it must lie between 0 and 2. When turned, the last two
    // entries change places and the same faces stay visible.
    const DWORD culling[] = {D3DCULL_NONE, turned ? D3DCULL_CW : D3DCULL_CCW,
                             turned ? D3DCULL_CCW : D3DCULL_CW};
    m_driver.setRenderState(D3DRS_CULLMODE, culling[getCullingMode()]);
    // A failure may leave without restorePipeline(), since setupPipeline() gives up before it has
    // switched on a light.
    if (!(usesD3DPipeline() ? setupPipeline() : setupScreenVertices())) return;

    auto* const shader = P_Material::getShadowMaterial()
                             ? nullptr
                             : dynamic_cast<P_D3DPixelShader*>(material.getPixelShader());
    // Handle 0 takes away the pixel shader of the primitive before and leaves the texture stages
    // to do the work.
    m_driver.setPixelShader(shader ? shader->m_handle : 0);
    if (const int constants = shader ? instance.getPixelShaderConstantCount() : 0)
        m_driver.getDirect3DDevice()->SetPixelShaderConstant(0, instance.getPixelShaderConstants(),
                                                             DWORD(constants));
    if (triangles)
        renderRanges(material, *triangles);
    else
        renderAll(material);
    if (usesD3DPipeline()) restorePipeline();
}

// --- one pass of the material

// Where the alpha test left a hole, further passes have nothing to change.
static bool hasHoles(const P_Material& material) {
    return material.getDepthBufferMode() == P_Material::DEPTH_TEST_AND_WRITE && material.isAlphaTestEnabled();
}

// Whether an unlit surface takes its colour or its alpha from the material. The device by itself shows those
// of the vertices, or white. Sprites and texts have a colour of their own, which lies in their vertices.
static bool hasUnlitColors(const P_Material& material, const P_VertexFormat& vertices, bool onScreen) {
    // A vertex shader puts out its own colours. Under a shadow material it is set aside, and the
    // question stands again.
    if (material.getVertexShader() && !P_Material::getShadowMaterial()) return false;
    const unsigned flags = material.getInfoBlock()->getFlags();
    const bool color =
        flags & P_MaterialInfo::USES_DIFFUSE && material.getDiffuseSource() == P_Material::SOURCE_MATERIAL;
    const bool alpha =
        flags & P_MaterialInfo::USES_ALPHA && material.getAlphaSource() == P_Material::SOURCE_MATERIAL;
    const G_FColor& own = material.getDiffuseColor();
    const bool isWhite = own.r == 255 && own.g == 255 && own.b == 255 && own.a == 255;
    // A white material needs no help where the vertices have no colours, as the device shows white
    // anyway; over coloured vertices it has to be enforced. A red one has to be enforced in both
    // cases.
    return (color || alpha) && (vertices.hasDiffuseAndAlpha() || !isWhite) && !onScreen;
}

// The surface shines by itself, in no other light.
void P_D3DOutputPrimitive::applyUnlitColors(const P_Material& material) {
    const bool color = material.getDiffuseSource() == P_Material::SOURCE_MATERIAL,
               alpha = material.getAlphaSource() == P_Material::SOURCE_MATERIAL;
    m_driver.setRenderState(D3DRS_COLORVERTEX, true);
    // Both come from the material, where they are left at zero, so the ambient light of the scene
    // adds nothing to the surface.
    m_driver.setRenderState(D3DRS_AMBIENTMATERIALSOURCE, D3DMCS_MATERIAL);
    m_driver.setRenderState(D3DRS_SPECULARMATERIALSOURCE, D3DMCS_MATERIAL);
    // With lighting on and no light enabled, the emissive colour is all that is seen, while the
    // alpha is that of the diffuse colour. So the two can have different sources: colour from the
    // material and alpha from the vertices gives D3DMCS_MATERIAL here and D3DMCS_COLOR1 in the
    // next line.
    m_driver.setRenderState(D3DRS_EMISSIVEMATERIALSOURCE, color ? D3DMCS_MATERIAL : D3DMCS_COLOR1);
    m_driver.setRenderState(D3DRS_DIFFUSEMATERIALSOURCE, alpha ? D3DMCS_MATERIAL : D3DMCS_COLOR1);
    const D3DCOLORVALUE own = P_toColorValue(material.getDiffuseColor());
    D3DMATERIAL8 colors{};
    colors.Emissive = color ? own : D3DCOLORVALUE{1, 1, 1, 1};
    colors.Diffuse.a = alpha ? own.a : 1;
    m_driver.getDirect3DDevice()->SetMaterial(&colors);
}

static D3DMATRIX getCameraRotation(P_VirtualObject& object) {
    // Without the translation: reflected directions are turned from the camera's space into the
    // world's, and a direction has no place.
    return P_D3D::convertMatrix({object.getScene()->getCamera()->getObjectToWorldMatrix().rotation, {}});
}

void P_D3DOutputPrimitive::applyMaterialPass(P_Material& material, int pass) {
    P_MaterialInfo* const info = material.getInfoBlock();
    const auto& passes = static_cast<P_D3DMaterialInfo&>(info->getDeviceInfo());

    // Materials may share an info block, so its states need not be set again for the next of them
    // in the same pass. With two passes the sequence is 0, 1, 0, 1, and each one counts as
    // changed.
    const bool passChanged = info != m_currentMaterialInfo || pass != m_currentPass;
    const bool onScreen = dynamic_cast<const P_BitmapInterface*>(getPrimitiveInstance()->getObject());
    const bool unlitColors = usesD3DPipeline() && !usesD3DLighting() &&
                             hasUnlitColors(material, getAnyVertices().getFormat(), onScreen);
    if (unlitColors) {
        // setupLighting() has switched lighting off and left before it came to the first slots, so
        // lights of an earlier object may still burn there.
        m_driver.setRenderState(D3DRS_LIGHTING, true);
        for (DWORD i = 0; i < P_Scene::FIRST_LIGHT_SLOT; ++i) // the others are off between two objects
            m_driver.getDirect3DDevice()->LightEnable(i, false);
    }
    const Circumstances circumstances{usesD3DLighting(),
                                      getPrimitiveInstance()->getObject()->getVolumeLighting().enabled,
                                      P_Material::getRuntimeFogEnable(), unlitColors, onScreen};
    // The same material on an object with volume lighting and then on one without needs another
    // ambient colour, though nothing in the material has changed.
    const bool materialChanged =
        &material != m_currentMaterial || material.isChanged() || !(circumstances == current);
    if (passChanged) {
        m_currentMaterialInfo = info;
        passes.apply(pass);
        ++P_Statistics::m_materialChanges;
    }
    // After the comparison above, which needs the old value, and before the two functions below,
    // which read the new one.
    current = circumstances;
    // The colours are the same in all passes, so a new pass alone does not set them again.
    if (materialChanged) applyMaterialColors(material);
    if (passChanged || materialChanged) {
        ++P_Statistics::m_textureChanges;
        // Cleared in the first pass already. The later ones still reach applyPass(), because their
        // number differs from m_currentPass.
        material.setChanged(false);
        m_currentMaterial = &material;
        m_currentPass = pass;
        applyPass(material, pass);
    }
    const D3DPassInfo& passInfo = passes.getD3DPassInfo(pass);
    // Outside the condition above, as two instances with the same material and pass can still have
    // different matrices.
    for (std::size_t i = 0; usesD3DTexturePipeline() && i < passInfo.stages.size(); ++i) {
        const auto& [texture, set, states] = passInfo.stages[i];
        if (texture < 0 || set < 0) continue;
        const unsigned transform = D3DTS_TEXTURE0 + unsigned(i);
        // The matrices belong to the instance: others share its material.
        if (info->getCoordinateSet(set).transformation)
            m_driver.setTransform(transform,
                                  P_toD3DMatrix(getPrimitiveInstance()->getTextureMatrix(texture)));
        else if (info->getCoordinateSet(set).reflectsWorld())
            m_driver.setTransform(transform, getCameraRotation(*getPrimitiveInstance()->getObject()));
    }

    m_driver.applyD3DStateInfo();
    // Last of all, so that nothing set here overrides what the callback changes before the
    // drawing.
    if (P_MaterialSwitchObject* const before = material.getMaterialSwitchObjectBefore()) (*before)(&material);
}

void P_D3DOutputPrimitive::applyMaterialColors(P_Material& material) {
    // Before the early returns, because the alpha test works on unlit surfaces too.
    m_driver.setRenderState(D3DRS_ALPHAREF, material.getAlphaReference());
    if (current.unlitColors) return applyUnlitColors(material);
    if (!usesD3DLighting()) return;
    // Four sources of two bits each, from the lowest up: ambient, diffuse, specular, emissive.
    // Each has the values of D3DMCS. 0x44 takes diffuse and emissive from the first vertex colour
    // (1) and the other two from the material (0).
    const unsigned sources = unsigned(material.getLightingColorSource());
    // When all sources are the material this one state is enough, and the four others may keep old
    // values.
    m_driver.setRenderState(D3DRS_COLORVERTEX, sources != 0);
    if (sources) {
        m_driver.setRenderState(D3DRS_AMBIENTMATERIALSOURCE, sources & 3);
        m_driver.setRenderState(D3DRS_DIFFUSEMATERIALSOURCE, sources >> 2 & 3);
        m_driver.setRenderState(D3DRS_SPECULARMATERIALSOURCE, sources >> 4 & 3);
        m_driver.setRenderState(D3DRS_EMISSIVEMATERIALSOURCE, sources >> 6 & 3);
    }
    const D3DMATERIAL8 colors{
        P_toColorValue(material.getDiffuseColor()),
        // The light of a place falls on one colour from all sides. Beside a picture that is white.
        P_toColorValue(current.volumeLighting ? material.getDiffuseColor() : material.getAmbientColor()),
        P_toColorValue(material.getSpecularColor()), P_toColorValue(material.getEmissiveColor()),
        material.getSpecularExponent()};
    m_driver.getDirect3DDevice()->SetMaterial(&colors);
}

void P_D3DOutputPrimitive::applyPass(P_Material& material, int pass) {
    const P_D3DDriverCaps& caps = m_driver.getD3DCaps();
    // After the first pass the depth buffer holds this surface only where the alpha test let it
    // through. D3DCMP_EQUAL keeps further passes to just these pixels, which is why it is asked
    // for before the case of the screen.
    const DEPTH_BUFFER_MODE depth = material.getDepthBufferMode();
    // Nothing lies before the screen, but an earlier scene may have left what was on it in the depth buffer.
    const DWORD comparison = pass > 0 && hasHoles(material) ? D3DCMP_EQUAL
                             : current.onScreen             ? D3DCMP_ALWAYS
                             : caps.compareLessEqual        ? D3DCMP_LESSEQUAL
                                                            : D3DCMP_LESS;
    // Without a test the comparison must still be one that always passes: the device writes depth
    // only where it does.
    m_driver.setRenderState(D3DRS_ZFUNC, depth & DEPTH_TEST ? comparison : DWORD(D3DCMP_ALWAYS));
    // With test and write, the first pass has already stored the depth that later passes would
    // write again.
    m_driver.setRenderState(D3DRS_ZWRITEENABLE,
                            depth == DEPTH_WRITE || (depth == DEPTH_TEST_AND_WRITE && pass == 0));

    const auto& info = static_cast<P_D3DMaterialInfo&>(material.getInfoBlock()->getDeviceInfo());
    const D3DPassInfo& passInfo = info.getD3DPassInfo(pass);
    for (std::size_t i = 0; i < passInfo.stages.size(); ++i) {
        const int stage = int(i), texture = passInfo.stages[i].texture;
        P_Map* const map = texture < 0 ? nullptr : material.getTexture(texture);
        const auto* const own = map ? dynamic_cast<P_D3DMap*>(map->getDriverMap()) : nullptr;
        if (own) {
            // Counts how often the texture is put to use by a pass, not how many objects are drawn
            // with it: neighbours that change nothing do not come here.
            ++map->m_device.uses;
            // The state takes the bits of a float, so -0.5 is passed as 0xBF000000.
            if (caps.d3d.RasterCaps & D3DPRASTERCAPS_MIPMAPLODBIAS)
                m_driver.setTextureStageState(stage, D3DTSS_MIPMAPLODBIAS, P_toBits(map->getLODBias()));
        }
        // Null as well, or the texture of an earlier material would stay in the stage.
        m_driver.getDirect3DDevice()->SetTexture(DWORD(stage), own ? own->m_texture : nullptr);
    }

    m_driver.setRenderState(D3DRS_ALPHATESTENABLE, passInfo.alphaTest && material.isAlphaTestEnabled());
    const bool fog = passInfo.fog != D3DPassInfo::NO_FOG && material.getFogSource() != FOG_NONE &&
                     P_Material::getRuntimeFogEnable();
    m_driver.setRenderState(D3DRS_FOGENABLE, fog);
    if (!fog) return;
    // Black changes nothing in a pass that is added to the picture, white nothing in one that
    // multiplies it, and grey next to nothing where the product is doubled.
    m_driver.setRenderState(D3DRS_FOGCOLOR, passInfo.fog == D3DPassInfo::BLACK_FOG   ? 0
                                            : passInfo.fog == D3DPassInfo::WHITE_FOG ? 0xFFFFFFFF
                                            : passInfo.fog == D3DPassInfo::GREY_FOG
                                                ? 0xFF808080
                                                : P_toD3DColor(material.getFogColor()));
}

// --- drawing

// As many lines or triangles as there are vertices for, or indices.
void P_D3DOutputPrimitive::draw(P_D3DDDVertexBuffer& vertices, P_D3DDDIndexBuffer* indices, unsigned corners,
                                unsigned first) {
    const bool lines = getKind() == LINES;
    // Corners that do not fill a primitive are dropped: 7 of them make 2 triangles.
    const unsigned count = corners / (lines ? 2 : 3);
    // This also catches an index buffer that was never borrowed. It arrives as null with no
    // corners, and would otherwise be taken for a mesh without indices.
    if (!count || !vertices.getUsedCount()) return;
    const D3DPRIMITIVETYPE type = lines ? D3DPT_LINELIST : D3DPT_TRIANGLELIST;
    IDirect3DDevice8& device = *m_driver.getDirect3DDevice();
    P_Statistics::m_polygonsRendered += count;
    device.SetStreamSource(0, vertices.getDirect3DBuffer(), vertices.getVertexSize());
    if (indices) {
        // `first` counts indices here and vertices in the other branch. Any vertex in use may be
        // referred to, hence the range from 0 to the used count.
        device.SetIndices(indices->getDirect3DBuffer(), 0);
        device.DrawIndexedPrimitive(type, 0, vertices.getUsedCount(), first, count);
    } else {
        device.DrawPrimitive(type, first, count);
    }
}

// Better a pane that keeps its own brightness than one that changes what lies behind.
static bool isLeftOut(const P_Material& material, int pass) {
    const auto& passes = static_cast<P_D3DMaterialInfo&>(material.getInfoBlock()->getDeviceInfo());
    // With holes the pass is drawn after all, since the depth comparison keeps it to the pixels of
    // the first pass.
    return passes.getD3DPassInfo(pass).coversAll && !hasHoles(material);
}

template <class DRAW> void P_D3DOutputPrimitive::renderPasses(P_Material& material, DRAW draw) {
    // Checked once here; applyMaterialPass(), applyPass() and isLeftOut() rely on it when they
    // cast without a check.
    auto* const passes = dynamic_cast<P_D3DMaterialInfo*>(&material.getInfoBlock()->getDeviceInfo());
    if (!passes) return; // a material that this driver does not know
    // Before the loop, which reads the pass count and the states as they are after this.
    passes->adaptTo(material);
    for (int pass = 0; pass < passes->getPassCount(); ++pass) {
        applyMaterialPass(material, pass);
        if (isLeftOut(material, pass)) continue;
        // Once for each pass drawn, even if the function draws from two buffers.
        ++P_Statistics::m_primitivesRendered;
        draw();
        // At once: until the next one is drawn, this material may be forgotten.
        if (P_MaterialSwitchObject* const after = material.getMaterialSwitchObjectAfter())
            (*after)(&material);
    }
}

void P_D3DOutputPrimitive::renderAll(P_Material& material) {
    renderPasses(material, [&] {
        if (m_vertices)
            draw(*m_vertices, m_indices, m_indices ? m_indices->getUsedCount() : m_vertices->getUsedCount());
        // In the same pass as the vertices above, so the states need not be set twice. Clipped
        // vertices lie in the order of their triangles and have no indices.
        if (m_clipperVertices) draw(*m_clipperVertices, nullptr, m_clipperVertices->getUsedCount());
    });
}

namespace {

// An index buffer of the driver's, for one draw.
class Borrowed {
public:
    Borrowed(P_D3D& driver, std::size_t count) : m_manager(driver.getIndexBufferManager()) {
        // Nothing is requested for a count of 0, and the other methods put up with the null
        // pointer that remains.
        if (!count) return;
        P_VertexFormat format;
        format.setHasTriangleIndices();
        format.setTrianglesDynamic();
        // Counts grow from frame to frame; rounded up, they need few buffers in the long run.
        m_buffer = m_manager.request(std::bit_ceil(unsigned(count)), format);
    }
    ~Borrowed() {
        // Goes back at the end of the caller's scope, when all passes have drawn from it.
        if (m_buffer) m_manager.recycle(m_buffer);
    }
    // A copy would give the same buffer back twice.
    Borrowed(const Borrowed&) = delete;
    Borrowed& operator=(const Borrowed&) = delete;

    bool isLocked() const { return m_buffer && m_buffer->getIndices(); }
    // Checks nothing: the caller asks isLocked() first, adds no more than it requested and passes
    // numbers that fit into 16 bits.
    void add(unsigned vertex) { m_buffer->getIndices()[m_count++] = std::uint16_t(vertex); }
    void lock() {
        if (m_buffer) m_buffer->lock();
    }
    void unlock() {
        if (m_buffer) m_buffer->unlock();
    }
    P_D3DDDIndexBuffer* get() const { return m_buffer; }
    // What was really added. It can be less than requested when triangles were skipped.
    unsigned getCount() const { return m_count; }

private:
    P_D3DIndexBufferManager& m_manager;
    P_D3DDDIndexBuffer* m_buffer = nullptr;
    unsigned m_count = 0;
};

} // namespace

// The numbers of triangles that lie in the clipper's vertices have their top bit set.
void P_D3DOutputPrimitive::renderRanges(P_Material& material, const std::vector<unsigned>& triangles) {
    constexpr unsigned CLIPPED = 0x80000000;
    const unsigned corners = getKind() == LINES ? 2 : 3;
    // Many stand alone, or follow each other as in the mesh: these are drawn from its own indices.
    const auto breaks =
        std::ranges::adjacent_find(triangles, [](unsigned a, unsigned b) { return b != a + 1; });
    // A run such as 5, 6, 7 needs no new indices: it is 9 corners from corner 15 on. In a run the
    // last number is the greatest, so checking that one shows that none is clipped.
    if (breaks == triangles.end() && triangles.back() < CLIPPED) {
        return renderPasses(material, [&] {
            if (m_vertices)
                draw(*m_vertices, m_indices, corners * unsigned(triangles.size()),
                     corners * triangles.front());
        });
    }

    std::size_t clipped = 0;
    for (const unsigned triangle : triangles) clipped += triangle >= CLIPPED;
    // Two buffers, because the indices refer to two different vertex buffers.
    Borrowed whole(m_driver, corners * (triangles.size() - clipped)), rest(m_driver, corners * clipped);
    whole.lock();
    rest.lock();

    const std::uint16_t* const source = m_indices ? m_indices->lockForReading() : nullptr;
    for (const unsigned triangle : triangles) {
        const bool isClipped = triangle >= CLIPPED;
        Borrowed& target = isClipped ? rest : whole;
        if (!target.isLocked()) continue;
        // The limit is 21845 for triangles: number 21844 ends with vertex 65534, the next would
        // need 65536. It holds only where the number itself becomes an index; otherwise it is a
        // mere position in the source, whose entries have 16 bits already.
        if ((isClipped || !source) && (triangle & ~CLIPPED) >= 0x10000 / corners)
            continue; // more than 16 bits
        for (unsigned corner = 0; corner < corners; ++corner) {
            const unsigned i = (triangle & ~CLIPPED) * corners + corner;
            // Without a source the corners lie in the vertex buffer one after another, so the
            // position is the index.
            target.add(!isClipped && source ? source[i] : i);
        }
    }
    // All three are unlocked before the first pass, as the device must not draw from a locked
    // buffer.
    if (source) m_indices->unlock();
    whole.unlock();
    rest.unlock();

    // Filled once and used by every pass.
    renderPasses(material, [&] {
        if (m_vertices) draw(*m_vertices, whole.get(), whole.getCount());
        if (m_clipperVertices) draw(*m_clipperVertices, rest.get(), rest.getCount());
    });
}
