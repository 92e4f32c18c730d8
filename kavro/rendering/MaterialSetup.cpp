/*
 * Turns a surface's material into Direct3D fixed-function state and draws batches of triangles
 * with it. A kind is determined first, textures are laid in the order that kind's stages expect,
 * and beginMaterial applies the result; assignTextures and setTextureStages must therefore agree
 * on what lies at which stage. draw works at once, while drawLater collects batches by kind and
 * material until drawWaiting draws and empties the collection. m_appliedKind remembers the stage
 * setup between batches, and m_depthOffsetSet tells endMaterial whether a projection has to be put
 * back.
 */
#include "bedrock/Profile.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/OutputWindow.h"
#include "kavro/framework/SceneView.h"
#include "kavro/rendering/RenderingContext.h"
#include "outside/commonstore/Records.h"
#include "render/dxshim/Device.h"
#include "render/dxshim/Texture.h"
#include "render/dxshim/VBuffer.h"
#include "scenedoc/entities/LevelEntity.h"
#include "scenedoc/materials/Material.h"
#include "scenedoc/materials/RenderTexture.h"
#include "scenedoc/materials/Texture.h"

#include <algorithm>
#include <iterator>

// The order of the tests is a ranking: an exit stays an exit even on a trigger or without a
// material, and the material is read only after the third test. Detail and the reflecting kinds
// thus come with a material, which assignTextures relies on when it reads their textures without a
// test.
KV_SurfaceKind KV_RenderingContext::determineMaterialType(const KV_Material* material, bool exit,
                                                          bool trigger) {
    using enum KV_SurfaceKind;
    if (exit) return Exit;
    if (trigger) return Trigger;
    if (!material) return NoMaterial;
    KV_SurfaceKind kind = Plain;
    switch (material->getBlendType()) {
    case BLEND_NONE:
        break;
    case BLEND_ALPHA_TEST:
        kind = material->doesEdgeBlend() ? EdgeBlend : AlphaTest;
        break;
    case BLEND_ALPHA:
        kind = AlphaBlend;
        break;
    case BLEND_ADD:
        kind = Additive;
        break;
    case BLEND_DETAIL:
        kind = Detail;
        break;
    }
    if (!material->usesReflection()) return kind;
    const KV_Texture* const reflection = material->getReflectionTexture();
    // A null reflection texture counts as flat, and assignTextures then lays the checker in its
    // place. An edge-blended material with gloss and a cube map gives 9 + 2 + 3 + 6 = 20, the last
    // of the 21 kinds.
    return withReflection(kind, material->usesGloss(), reflection && reflection->isCube());
}

// What has no picture shows the checker. So does one that the device refuses, which must not end all drawing:
// one row names it.
KV_RenderTexture* KV_RenderingContext::usable(KV_RenderTexture* texture) {
    if (!texture || texture->isRefused()) return m_checker.get();
    try {
        // Fetched here so that a failure is caught in this try; applyMaterial fetches it again
        // without one.
        texture->getTexture();
        return texture;
    } catch (const R_Exception* error) {
        // Later calls now leave at the first test, so neither the attempt nor its message is
        // repeated.
        texture->setRefused();
        KV_OutputWindowController::instance().error(error->getErrorMessage());
        return m_checker.get();
    }
}

// Stages the kind does not use stay null, and applyMaterial unbinds them.
void KV_RenderingContext::assignTextures(KV_RenderTexture* (&textures)[KV_MaterialState::Stages],
                                         KV_SurfaceKind kind, const KV_Material* material,
                                         KV_RenderTexture* lightmap) {
    for (KV_RenderTexture*& texture : textures) texture = nullptr;
    const auto picture = [&](const KV_Texture* source) {
        return usable(source ? source->getRenderTexture() : nullptr);
    };
    const MFC_KavroDoc* const document = m_view->getKavroDoc();
    const e_RenderingMode mode = document->getPreferences()->getRenderingMode();
    // In lightmap-only mode grey replaces the picture: 2 * 0.5 * light is the light itself.
    KV_RenderTexture* const diffuse = mode == RM_LIGHTMAP_ONLY
                                          ? m_opaqueGrey.get()
                                          : usable(material ? material->getRenderTexture() : nullptr);
    // A missing lightmap becomes the same grey, which applyMaterial later recognises by its
    // address.
    KV_RenderTexture* const light = lightmap ? lightmap : m_opaqueGrey.get();
    switch (kind) {
    case KV_SurfaceKind::Unset:
        return;
    case KV_SurfaceKind::Exit:
        textures[0] = m_exit.get();
        return;
    case KV_SurfaceKind::Trigger:
        textures[0] = m_tinted.get();
        return;
    case KV_SurfaceKind::Additive:
    case KV_SurfaceKind::NoMaterial:
        textures[0] = diffuse;
        return;
    case KV_SurfaceKind::Detail:
        textures[0] = diffuse;
        textures[1] = picture(material->getDetailTexture());
        textures[2] = light;
        return;
    case KV_SurfaceKind::Plain:
    case KV_SurfaceKind::AlphaTest:
    case KV_SurfaceKind::AlphaBlend:
    case KV_SurfaceKind::EdgeBlend:
        textures[0] = diffuse;
        textures[1] = light;
        return;
    case KV_SurfaceKind::Reflecting:
        break;
    }
    // Only Reflecting itself has a label above; its variants, 10 to 20, match none and arrive here
    // too. With gloss the reflection goes first, because the gloss must weaken it before light and
    // picture are multiplied in.
    if (hasGloss(kind)) {
        textures[0] = picture(material->getReflectionTexture());
        textures[1] = picture(material->getGlossTexture());
        textures[2] = light;
        textures[3] = diffuse;
    } else {
        textures[0] = diffuse;
        textures[1] = light;
        textures[2] = picture(material->getReflectionTexture());
    }
}

namespace {

struct StageState {
    int stage;
    D3DTEXTURESTAGESTATETYPE type;
    DWORD value;
};

class Stages {
public:
    explicit Stages(D::Device& device) : m_device(device) {}

    void set(int stage, std::initializer_list<std::pair<D3DTEXTURESTAGESTATETYPE, DWORD>> states) const {
        for (const auto& [type, value] : states) m_device.setTextureStageState(stage, type, value);
    }
    // Starts the chain: colour and alpha are the texture's own, and nothing from an earlier stage
    // enters.
    void select(int stage) const {
        set(stage, {{D3DTSS_COLOROP, D3DTOP_SELECTARG1},
                    {D3DTSS_COLORARG1, D3DTA_TEXTURE},
                    {D3DTSS_ALPHAOP, D3DTOP_SELECTARG1},
                    {D3DTSS_ALPHAARG1, D3DTA_TEXTURE}});
    }
    // Doubling makes 0.5 neutral, so light can brighten as well as darken: a picture of 0.6 gives
    // 0.9 under light of 0.75 and 0.3 under 0.25. Alpha passes through from the stage before, so
    // the first picture's alpha still reaches the alpha test and the blending.
    void modulate(int stage) const {
        set(stage, {{D3DTSS_COLOROP, D3DTOP_MODULATE2X},
                    {D3DTSS_COLORARG1, D3DTA_TEXTURE},
                    {D3DTSS_COLORARG2, D3DTA_CURRENT},
                    {D3DTSS_ALPHAOP, D3DTOP_SELECTARG1},
                    {D3DTSS_ALPHAARG1, D3DTA_CURRENT},
                    {D3DTSS_ALPHAARG2, D3DTA_CURRENT}});
    }
    // The transform is switched off and wrapping on again because a reflecting kind may have left
    // a matrix and clamped edges on this stage.
    void uv(int stage, DWORD set_) const {
        set(stage, {{D3DTSS_TEXCOORDINDEX, set_}, {D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_DISABLE}});
        address(stage, D3DTADDRESS_WRAP);
    }
    void address(int stage, DWORD mode) const {
        m_device.setSamplerState(stage, D3DSAMP_ADDRESSU, mode);
        m_device.setSamplerState(stage, D3DSAMP_ADDRESSV, mode);
    }
    // Direct3D ends the chain at the first stage whose colour operation is disabled, so later ones
    // may keep old settings.
    void endAt(int stage) const {
        set(stage, {{D3DTSS_COLOROP, D3DTOP_DISABLE}, {D3DTSS_ALPHAOP, D3DTOP_DISABLE}});
    }

private:
    D::Device& m_device;
};

} // namespace

void KV_RenderingContext::applyMaterial(const KV_MaterialState& state) {
    D::Device& device = *D::Device::getInstance();
    // Twice a middle grey changes nothing: without a lightmap the other texture is enough.
    const bool isUnlit = state.kind >= KV_SurfaceKind::Plain && state.kind <= KV_SurfaceKind::EdgeBlend &&
                         state.textures[1] == m_opaqueGrey.get();
    // As NoMaterial such a surface needs one stage only. Alpha test and blending are still read
    // from the state itself, so an unlit AlphaTest surface keeps its holes.
    const KV_SurfaceKind kind = isUnlit ? KV_SurfaceKind::NoMaterial : state.kind;
    for (int stage = 0; stage < KV_MaterialState::Stages; ++stage)
        device.setTexture(stage, state.textures[stage] && !(isUnlit && stage == 1)
                                     ? state.textures[stage]->getTexture()
                                     : nullptr);
    device.setRenderState(D3DRS_CULLMODE, state.twoSided ? D3DCULL_NONE : D3DCULL_CCW);
    device.setRenderState(D3DRS_ZWRITEENABLE, state.zWrite);
    device.setRenderState(D3DRS_ALPHATESTENABLE, state.alphaTest);
    // The reference matters only while the test is on, and the blend factors below only while
    // blending is on; otherwise they keep their old values.
    if (state.alphaTest) device.setRenderState(D3DRS_ALPHAREF, static_cast<DWORD>(state.alphaRef));
    device.setRenderState(D3DRS_ALPHABLENDENABLE, state.blend != KV_MaterialState::Opaque);
    if (state.blend == KV_MaterialState::Additive) {
        device.setRenderState(D3DRS_SRCBLEND, D3DBLEND_ONE);
        device.setRenderState(D3DRS_DESTBLEND, D3DBLEND_ONE);
    } else if (state.blend == KV_MaterialState::Alpha) {
        // An alpha of 0.25 gives a quarter of the surface plus three quarters of what is already
        // there.
        device.setRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCALPHA);
        device.setRenderState(D3DRS_DESTBLEND, D3DBLEND_INVSRCALPHA);
    }
    // Stages are set up only when the kind changes. Code that alters stage states or turns the
    // camera must make m_appliedKind differ, or the old setup and reflection matrix stay in use. A
    // state of kind Unset does so, since the next real kind then differs.
    if (kind != m_appliedKind) setTextureStages(kind);
    m_appliedKind = kind;
}

// Coordinate set 0 belongs to the picture, 1 to the lightmap and 2 to the detail, as
// KV_MeshRenderer writes them.
void KV_RenderingContext::setTextureStages(KV_SurfaceKind kind) {
    D::Device& device = *D::Device::getInstance();
    const Stages stages(device);
    const auto reflected = [&](int stage) {
        const bool cube = isCube(kind);
        // The device derives these coordinates from the vertex normals, so the buffer's own sets
        // are not read at this stage.
        stages.set(stage, {{D3DTSS_TEXCOORDINDEX,
                            cube ? D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR : D3DTSS_TCI_CAMERASPACENORMAL},
                           {D3DTSS_TEXTURETRANSFORMFLAGS, D3DTTFF_COUNT3}});
        stages.address(stage, D3DTADDRESS_CLAMP); // normals that stand upright hit the picture's edge
        M_Matrix4 matrix;
        if (cube) {
            // The vector comes in camera space while the cube map is fixed in the world, so the
            // camera's rotation turns it back. It is a direction, hence no translation.
            matrix = M_Matrix4(M_Matrix4x3(m_camera.getWorldRotation(), {}));
        } else {
            // Brings the normal's x and y from -1..1 to 0..1, with v flipped because it runs
            // downwards: x = 0, y = 0 hits the middle (0.5, 0.5), and y = 1 hits the top edge, v =
            // 0.
            matrix[0] = {0.5f, 0, 0, 0};
            matrix[1] = {0, -0.5f, 0, 0};
            matrix[2] = {0, 0, 0, 0};
            matrix[3] = {0.5f, 0.5f, 1, 1};
        }
        device.setTextureMatrix(stage, matrix);
    };

    switch (kind) {
    case KV_SurfaceKind::Unset:
        return;
    case KV_SurfaceKind::Plain:
    case KV_SurfaceKind::AlphaTest:
    case KV_SurfaceKind::AlphaBlend:
    case KV_SurfaceKind::EdgeBlend:
        stages.select(0), stages.uv(0, 0);
        stages.modulate(1), stages.uv(1, 1);
        stages.endAt(2);
        return;
    case KV_SurfaceKind::Detail:
        stages.select(0), stages.uv(0, 0);
        // The detail's own alpha says how far it covers the picture: 0.25 gives a quarter detail
        // and three quarters picture. Light is multiplied in afterwards and so falls on both.
        stages.set(1, {{D3DTSS_COLOROP, D3DTOP_BLENDTEXTUREALPHA},
                       {D3DTSS_COLORARG1, D3DTA_TEXTURE},
                       {D3DTSS_COLORARG2, D3DTA_CURRENT},
                       {D3DTSS_ALPHAOP, D3DTOP_SELECTARG1},
                       {D3DTSS_ALPHAARG1, D3DTA_CURRENT}});
        stages.uv(1, 2);
        stages.modulate(2), stages.uv(2, 1);
        stages.endAt(3);
        return;
    case KV_SurfaceKind::Additive:
    case KV_SurfaceKind::Exit:
    case KV_SurfaceKind::Trigger:
    case KV_SurfaceKind::NoMaterial:
        stages.select(0), stages.uv(0, 0);
        stages.endAt(1);
        return;
    case KV_SurfaceKind::Reflecting:
        break;
    }
    if (hasGloss(kind)) {
        stages.select(0), reflected(0);
        // About 0.5 in each channel, the neutral value for the doubling stages that follow.
        device.setRenderState(D3DRS_TEXTUREFACTOR, 0x80808080);
        // Argument 0 is the weight: full gloss keeps the reflection, none leaves the grey. A
        // reflection of 0.9 with gloss 0.25 gives 0.225 + 0.375 = 0.6; light of 0.5 keeps 0.6, and
        // a picture of 0.4 then makes it 0.48.
        stages.set(1, {{D3DTSS_COLOROP, D3DTOP_LERP},
                       {D3DTSS_COLORARG0, D3DTA_TEXTURE},
                       {D3DTSS_COLORARG1, D3DTA_CURRENT},
                       {D3DTSS_COLORARG2, D3DTA_TFACTOR},
                       {D3DTSS_ALPHAOP, D3DTOP_SELECTARG1},
                       {D3DTSS_ALPHAARG0, D3DTA_TEXTURE},
                       {D3DTSS_ALPHAARG1, D3DTA_CURRENT},
                       {D3DTSS_ALPHAARG2, D3DTA_TFACTOR}});
        stages.uv(1, 0);
        stages.set(2, {{D3DTSS_COLOROP, D3DTOP_MODULATE2X},
                       {D3DTSS_COLORARG1, D3DTA_TEXTURE},
                       {D3DTSS_COLORARG2, D3DTA_CURRENT},
                       {D3DTSS_ALPHAOP, D3DTOP_MODULATE2X},
                       {D3DTSS_ALPHAARG1, D3DTA_TEXTURE},
                       {D3DTSS_ALPHAARG2, D3DTA_CURRENT}});
        stages.uv(2, 1);
        // Alpha is taken afresh from the picture, as the alpha so far stems from reflection and
        // lightmap and would spoil the alpha test.
        stages.set(3, {{D3DTSS_COLOROP, D3DTOP_MODULATE2X},
                       {D3DTSS_COLORARG1, D3DTA_TEXTURE},
                       {D3DTSS_COLORARG2, D3DTA_CURRENT},
                       {D3DTSS_ALPHAOP, D3DTOP_SELECTARG1},
                       {D3DTSS_ALPHAARG1, D3DTA_TEXTURE}});
        stages.uv(3, 0);
        stages.endAt(4);
    } else {
        stages.select(0), stages.uv(0, 0);
        stages.modulate(1), stages.uv(1, 1);
        stages.modulate(2), reflected(2);
        stages.endAt(3);
    }
}

void KV_RenderingContext::setDepthOffset(float offset) {
    M_Matrix4 projection = m_camera.getProjectionMatrix();
    // Vectors are rows here, so this lowers z before the division by w and pulls the surface
    // towards the viewer, less so with distance. Starting from the camera's matrix each time keeps
    // offsets from adding up, and 0 restores it.
    projection[3].z -= offset;
    D::Device::getInstance()->setProjectionMatrix(projection);
}

void KV_RenderingContext::beginMaterial(const KV_MaterialState& state, const KV_Material* material) {
    applyMaterial(state);
    float offset =
        state.kind == KV_SurfaceKind::Exit ? 0.0005f : 0; // it shows in front of the door that fills it
    if (const X_SharedDBSurfaceMaterial* const surface =
            material ? material->getX_SharedDBSurfaceMaterial() : nullptr) {
        // Must follow applyMaterial, which sets depth writing from the state and would switch it
        // on again.
        if (!surface->writesZBuffer()) D::Device::getInstance()->setRenderState(D3DRS_ZWRITEENABLE, FALSE);
        // A nonzero offset from the database replaces the one for exits; 2 gives 2 / 4000 =
        // 0.0005, the same amount.
        if (surface->getDetailOffset() != 0) offset = static_cast<float>(surface->getDetailOffset()) / 4000;
    }
    m_depthOffsetSet = offset != 0;
    if (m_depthOffsetSet) setDepthOffset(offset);
}

void KV_RenderingContext::endMaterial() {
    // The flag is cleared as it is read, so a further call, or one before any beginMaterial, does
    // nothing.
    if (std::exchange(m_depthOffsetSet, false)) setDepthOffset(0);
}

void KV_RenderingContext::drawTriangles(const Batch& batch) {
    const R_Profile profile("Mesh batch");
    D::Device& device = *D::Device::getInstance();
    device.setLocalToWorldMatrix(
        {M_Matrix3(batch.entity->getWorldRotation()), M_Vector3(batch.entity->getWorldPosition())});
    device.setVBuffer(batch.buffer);
    device.drawPrimitive(D3DPT_TRIANGLELIST, batch.firstVertex, batch.triangleCount);
}

// Exits, triggers and the like are for those who build the level.
static bool isSeenInGame(const KV_RenderingContext::Batch& batch) {
    // A surface without a database record counts as drawn.
    const X_SharedDBSurfaceMaterial* const surface =
        batch.material ? batch.material->getX_SharedDBSurfaceMaterial() : nullptr;
    return batch.state.kind != KV_SurfaceKind::Exit && batch.state.kind != KV_SurfaceKind::Trigger &&
           (!surface || surface->drawPolygons());
}

void KV_RenderingContext::draw(const Batch& batch) {
    if (m_plainRender && !isSeenInGame(batch)) return;
    beginMaterial(batch.state, batch.material);
    drawTriangles(batch);
    endMaterial();
}

// The state is copied, but entity, material and vertex buffer are only pointed to and must stay
// alive and unchanged until drawWaiting.
void KV_RenderingContext::drawLater(const Batch& batch) {
    if (m_plainRender && !isSeenInGame(batch)) return;
    // A new pair of kind and material gets the next number, a known one keeps its own: pairs A, B,
    // A go to places 0, 1, 0.
    const std::size_t place =
        m_waitingMaterials.try_emplace({batch.state.kind, batch.material}, m_waitingMaterials.size())
            .first->second;
    // Lists emptied by an earlier drawWaiting are used again, so one is added only when the places
    // run out.
    if (place == m_waiting.size()) m_waiting.emplace_back();
    m_waiting[place].push_back(batch);
}

void KV_RenderingContext::drawWaiting() {
    // Water leaves no depth, so whatever solid came after it would lie over it. As in the game the database
    // says what comes late.
    std::ranges::stable_sort(m_waiting, {}, [](const std::vector<Batch>& batches) {
        // Sorting moves the lists away from the places noted in m_waitingMaterials, so nothing may
        // be added until both are emptied below. Equal priorities keep the order of arrival.
        const KV_Material* const material = batches.empty() ? nullptr : batches.front().material;
        const X_SharedDBSurfaceMaterial* const surface =
            material ? material->getX_SharedDBSurfaceMaterial() : nullptr;
        return surface ? surface->getSortPriority() : 0;
    });
    for (std::vector<Batch>& batches : m_waiting) {
        const KV_MaterialState* applied = nullptr;
        for (const Batch& batch : batches) {
            if (!applied || *applied != batch.state) { // lightmaps differ
                // beginMaterial sets no offset when it needs none, so the previous one has to be
                // taken back first.
                endMaterial();
                beginMaterial(batch.state, batch.material);
                applied = &batch.state;
            }
            drawTriangles(batch);
        }
        endMaterial();
        batches.clear();
    }
    m_waitingMaterials.clear();
}
