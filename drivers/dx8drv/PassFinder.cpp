/*
 * Lays out a material's layers as rendering passes by trial. The layers are first taken apart into
 * a list of steps; find() then walks it, and each step starts everything over, joins the open pass
 * or opens another. A changed pass is set on the device and must be accepted before it counts, and
 * combining works on a copy, so a refusal leaves the open pass as it was. Closed passes collect in
 * m_passes. While that is empty, the open pass is the first one, which several methods rely on to
 * tell the surface itself from what is blended onto it.
 */
#include "drivers/dx8drv/PassFinder.h"

#include "bedrock/System.h"
#include "drivers/dx8drv/Conversion.h"
#include "drivers/dx8drv/D3D.h"
#include "outside/enginecore/materials/Material.h"

using Stage = D3DPassInfo::Stage;

// Grey is neutral where a product is doubled: 2 * 0.5 = 1.
static constexpr unsigned GREY = 0x80808080, RESULT = 6; // the latter among a stage's states

// Compares by position in the enumeration, so a new mode has to be placed on the proper side of
// BLENDING_VERTEX_ALPHA.
static bool isAlpha(P_MaterialDefinitions::BLENDING_MODE blending) {
    return blending >= P_MaterialDefinitions::BLENDING_VERTEX_ALPHA;
}

// Bump maps at the bottom are not seen themselves, so m_lowest goes past them: with a bump map
// below a texture it becomes 1. It stops at the last layer, even if that is a bump map too.
P_D3DPassFinder::P_D3DPassFinder(P_D3D& driver, const P_MaterialInfo& info, const P_LayerArray& layers,
                                 const P_BumpKinds& bumps)
    : m_driver(driver), m_info(info), m_layers(layers), m_bumps(bumps),
      m_units(std::min(driver.getD3DCaps().simultaneousTextures, driver.getD3DCaps().textureBlendStages)) {
    while (m_lowest + 1 < layers.getLayerCount() && isBump(m_lowest)) ++m_lowest;
}

// --- layers

bool P_D3DPassFinder::isBump(int layer) const {
    // The texture test comes first, because the texture's number is the index into the kinds.
    return m_layers.isTexture(layer) && m_bumps[m_layers.getTexture(layer)] != P_Map::ORDINARY;
}

// A device that cannot do it shows the texture where it is. What is masked must go into the same pass as its
// mask.
bool P_D3DPassFinder::isMoved(int layer) const {
    if (!layer || !isBump(layer - 1) || isBump(layer)) return false;
    const P_DriverCaps& caps = m_driver.getD3DCaps();
    const bool isKnown = m_bumps[m_layers.getTexture(layer - 1)] == P_Map::LUMINANCE_BUMP
                             ? caps.opBumpEnvMapLuminance
                             : caps.opBumpEnvMap;
    // The bump map and its texture take two units, and a mask takes a third. On a device with two
    // units, a masked texture therefore stays unmoved, and countUnits() reckons one unit for it.
    return isKnown && m_units > (m_layers.isAssociative(layer) ? 2 : 1);
}

// Within a layer the texture comes before the light. The light bits of a bump map, or of a texture
// that waits for its mask, are carried on in the variable until a later layer puts them to use.
void P_D3DPassFinder::readSteps() {
    std::uint32_t light = 0; // that of a masked layer goes onto both
    for (int layer = 0; layer < m_layers.getLayerCount(); ++layer) {
        const std::uint32_t word = m_layers[layer];
        const bool masked =
            layer && m_layers.isAssociative(layer - 1) && m_layers.isTexture(layer - 1) && !isBump(layer - 1);
        light |= word & (std::uint32_t(DIFFUSE_MASK) | SPECULAR_MASK);
        if (isBump(layer)) {
            // A bump map on top has no later layer to take over its light, so it falls through and
            // gives it out itself.
            if (layer + 1 < m_layers.getLayerCount()) continue;
        } else if (m_layers.isTexture(layer)) {
            const bool alone = m_layers.isAssociative(layer) && layer + 1 < m_layers.getLayerCount();
            m_steps.push_back({TEXTURE, m_layers.getBlending(layer), layer, m_layers.isTextureDoubled(layer),
                               alone, masked});
            // The mask's step has to follow directly, since find() takes the pair as neighbours in
            // the list.
            if (alone) continue;
        } else if (!light) {
            // Neither a texture nor light, so the layer is there for the fog and yields no step.
            m_hasFogLayer = true;
        }
        readLight(std::exchange(light, 0), layer);
    }
}

// Diffuse goes before specular, because findObstacle() lets nothing follow specular in a pass. A
// word that multiplies diffuse and adds specular gives two steps, and one without light bits gives
// none.
void P_D3DPassFinder::readLight(std::uint32_t word, int layer) {
    switch (word & DIFFUSE_MASK) {
    case DIFFUSE_COPY:
        m_steps.push_back({DIFFUSE, BLENDING_OPAQUE, layer});
        break;
    case DIFFUSE_MULTIPLY:
        m_steps.push_back({DIFFUSE, BLENDING_MULTIPLY, layer, m_layers.isLightDoubled(layer)});
        break;
    case DIFFUSE_ADD:
        m_steps.push_back({DIFFUSE, BLENDING_ADD, layer});
        break;
    }
    switch (word & SPECULAR_MASK) {
    case SPECULAR_COPY:
        m_steps.push_back({SPECULAR, BLENDING_OPAQUE, layer});
        break;
    case SPECULAR_ADD:
        m_steps.push_back({SPECULAR, BLENDING_ADD, layer});
        break;
    }
}

// --- passes

std::vector<D3DPassInfo> P_D3DPassFinder::find() {
    readSteps();
    for (std::size_t i = 0; i < m_steps.size(); ++i) {
        const Step& step = m_steps[i];
        const int pass = int(m_passes.size());
        P_Device::materialVerbose(R_STR("trying to combine layer %d / %d into pass %d:", step.layer + 1,
                                        m_layers.getLayerCount(), pass));
        // A masked step is exempt, as it belongs to the texture before it and cannot replace that.
        if (i == 0 || (step.blending == BLENDING_OPAQUE && !step.masked))
            start(step);
        else if (step.alone && combineMasked(step, m_steps[i + 1]))
            ++i;
        else if (!combine(step))
            open(step);
    }
    // A material without textures or light still needs one pass, which shows the diffuse colour.
    if (m_steps.empty()) start({DIFFUSE, BLENDING_OPAQUE, 0});
    finishPass();
    if (m_hasFogLayer) addFog();
    return std::move(m_passes);
}

// What replaces everything below it makes that useless.
void P_D3DPassFinder::start(const Step& step) {
    // Earlier passes go first: add() sees from the empty list that it is building the surface
    // itself and must give it its alpha.
    m_passes.clear();
    m_pass = {};
    m_pass.alphaTest = true;
    const BLENDING_MODE blending =
        m_layers.getLayerCount() ? m_layers.getBlending(0) : BLENDING_MODE(BLENDING_OPAQUE);
    // setBlending() stands first because it also fills in the factors and the fog. A material with
    // both alphas is accepted even if the device cannot blend by alpha.
    const bool blends = setBlending(m_pass, blending) || blending == BLENDING_TEXTURE_AND_VERTEX_ALPHA;
    add(m_pass, step, true);
    requireValid(blends);
}

void P_D3DPassFinder::open(const Step& step) {
    // Has to come before the open pass is overwritten, and makes m_passes count it in the limit
    // below.
    finishPass();
    m_pass = {};
    m_kind = step.blending;
    // A mask cannot open a pass, so one that did not fit beside its texture ends in the exception
    // of requireValid().
    const bool blends =
        !step.masked && m_passes.size() < MAXIMUM_LAYERS && setBlending(m_pass, m_kind, step.doubled);

    // Light that is added to something translucent fades with it. That takes its alpha, and so its texture.
    bool first = true;
    const BLENDING_MODE whole = m_layers.getBlending(0);
    if (m_kind == BLENDING_ADD && isAlpha(whole)) {
        // The step's own needs are counted with its bump map and its mask. A masked, unmoved
        // texture takes 2, so with a plain lowest texture 3 units are needed for the fading.
        const int textures = step.source != TEXTURE ? 0 : countUnits(step.layer) + step.alone;
        const bool hasTexture = m_layers.isTexture(m_lowest) && whole != BLENDING_VERTEX_ALPHA;
        if (hasTexture && textures + countUnits(m_lowest) <= m_units) {
            // This stage yields black with the surface's alpha, and the step is then added to the
            // black; hence it is no longer the first.
            Stage alpha = makeTextureStage(m_lowest, D3DTOP_SELECTARG2);
            alpha.states[2].value = D3DTA_TFACTOR; // black
            setAlpha(alpha, m_lowest, whole);
            addTexture(m_pass, m_lowest, std::move(alpha));
            first = false;
        }
        // Vertex alpha alone is at hand without a texture. If the texture found no unit, the
        // factor stays as it is and the light is added without fading.
        if (!hasTexture || !first) m_pass.sourceBlend = m_driver.getD3DCaps().alphaFactors.source;
    }
    add(m_pass, step, first);
    m_fades = m_kind == BLENDING_MULTIPLY && isAlpha(whole);
    // If the device refuses the additional stages, the pass multiplies translucent places too, and
    // coversAll records that.
    if (m_fades && !isValid(fade(m_pass))) m_fades = false, m_pass.coversAll = true;
    requireValid(blends);
}

// What shows through something translucent is not multiplied with it: neutral takes the place of the product
// there. That takes one texture more, which tells the alpha.
D3DPassInfo P_D3DPassFinder::fade(D3DPassInfo pass) const {
    // Works on a copy and puts its stages last. The open pass is kept without them, so that later
    // steps still come before the fading.
    if (!m_fades) return pass;
    const BLENDING_MODE whole = m_layers.getBlending(0);
    // The doubled product is neutral at grey, the simple one at white. A colour of 0.4 at an alpha
    // of 0.25 becomes 0.4 * 0.25 + 1 * 0.75 = 0.85 in the simple case.
    pass.textureFactor = pass.destinationBlend == D3DBLEND_SRCCOLOR ? GREY : 0xFFFFFFFF;
    if (whole != BLENDING_VERTEX_ALPHA) {
        Stage stage = makeTextureStage(m_lowest, D3DTOP_BLENDTEXTUREALPHA);
        stage.states[1].value = D3DTA_CURRENT;
        stage.states[2].value = D3DTA_TFACTOR;
        addTexture(pass, m_lowest, std::move(stage));
    }
    // With both alphas this follows the texture's stage, and the two blends in a row weigh the
    // colour by the product of the alphas.
    if (whole != BLENDING_TEXTURE_ALPHA)
        pass.stages.push_back(makeStage(D3DTOP_BLENDDIFFUSEALPHA, D3DTA_CURRENT, D3DTA_TFACTOR));
    return pass;
}

void P_D3DPassFinder::requireValid(bool blends) const {
    if (blends && isValid(m_pass)) return;
    P_Device::materialVerbose(" FATAL ERROR: failed to validate even one layer\n");
    R_throw<P_DriverException_Failed>("Failed to validate material");
}

bool P_D3DPassFinder::combine(const Step& step) {
    if (const char* const obstacle = findObstacle(step)) {
        P_Device::materialVerbose(obstacle);
        return false;
    }
    // Changes are made to a copy, so that after a refusal find() can close the open pass unharmed.
    D3DPassInfo pass = m_pass;
    add(pass, step, false);
    // A mask cannot go into another pass than what it masks.
    if (m_fades && step.masked && !isValid(fade(pass))) m_fades = false, pass.coversAll = true;
    // Tested with the fading stages, as the pass will be when it is closed, but stored without
    // them.
    if (!isValid(fade(pass))) {
        P_Device::materialVerbose(
            " layer combine failed\nnewPass: hardware didn't support needed operations\n");
        return false;
    }
    P_Device::materialVerbose(" layer combined to pass\n");
    m_pass = std::move(pass);
    return true;
}

// Factors of such a product may change places. It is also true of an empty list, which the caller
// has to rule out.
static bool isProductOfTextures(const std::vector<Stage>& stages) {
    return std::ranges::all_of(stages, [&stages](const Stage& stage) {
        const unsigned operation = stage.states[0].value;
        return stage.texture >= 0 &&
               (&stage == stages.data() ? operation == D3DTOP_SELECTARG1
                                        : operation == D3DTOP_MODULATE || operation == D3DTOP_MODULATE2X);
    });
}

// The texture and its mask multiply what the pass has so far. They come before it if they can: a bright
// surface in bright light is white, and would only then be reflected upon.
bool P_D3DPassFinder::combineMasked(const Step& texture, const Step& mask) {
    // Further passes, and a texture that a bump map moves, are left to the ordinary way through
    // open().
    if (!m_passes.empty() || m_pass.specular || texture.blending != BLENDING_MULTIPLY ||
        isMoved(texture.layer))
        return false;
    const unsigned multiply = texture.doubled ? D3DTOP_MODULATE2X : D3DTOP_MODULATE;
    D3DPassInfo pass = m_pass;
    pass.textureFactor = GREY;
    Stage first = makeTextureStage(texture.layer, D3DTOP_SELECTARG1);
    if (!pass.stages.empty() && isProductOfTextures(pass.stages)) {
        // Reversing turns the first stage into the last, so it must now multiply instead of
        // select. From A, B come texture, mask, B, A, and the mask works on the bare texture.
        pass.stages[0].states[0].value = multiply;
        pass.stages.push_back(makeMaskStage(mask.layer, D3DTA_CURRENT));
        pass.stages.push_back(std::move(first));
        std::ranges::reverse(pass.stages);
    } else {
        if (!m_driver.getD3DCaps().temporaryRegister) return false;
        // Otherwise texture and mask are worked out in the temporary register, while the current
        // colour waits untouched for the product at the end.
        Stage second = makeMaskStage(mask.layer, D3DTA_TEMP);
        first.states[RESULT].value = second.states[RESULT].value = D3DTA_TEMP;
        pass.stages.push_back(std::move(first));
        pass.stages.push_back(std::move(second));
        pass.stages.push_back(makeStage(multiply, D3DTA_CURRENT, D3DTA_TEMP));
    }
    if (!isValid(pass)) return false;
    m_pass = std::move(pass);
    return true;
}

// Null means that the step is worth trying; whether the device can do it is found out by
// isValid().
const char* P_D3DPassFinder::findObstacle(const Step& step) const {
    if (m_pass.specular) return "newPass: specular is the last operation\n";
    if (step.alone) return "newPass: another layer was associative\n";
    // Bump maps have stages with textures of their own, so they are counted here as well.
    const auto textures =
        std::ranges::count_if(m_pass.stages, [](const Stage& stage) { return stage.texture >= 0; });
    if (step.source == TEXTURE && textures + countUnits(step.layer) > m_units)
        return "newPass: no more texture mapping units\n";
    // The mask works on the texture before it, so the pass's kind of blending does not matter.
    if (step.masked) return nullptr;
    if (step.blending == BLENDING_TEXTURE_AND_VERTEX_ALPHA) return "newPass: no operation with both alphas\n";
    // A further pass is blended with the screen once. Two factors can be multiplied beforehand,
    // since (s * a) * b = s * (a * b), but a sum and a product cannot be merged like that.
    if (!m_passes.empty() && (step.blending != m_kind || isAlpha(m_kind)))
        return "newPass: both layers must have add/mul blending mode or first layer must be opaque\n";
    return nullptr;
}

void P_D3DPassFinder::finishPass() {
    // The open pass is moved away, so it has to be filled anew before it is used again.
    m_passes.push_back(fade(std::move(m_pass)));
    m_fades = false;
}

// Fog on each pass of several is not quite the fog on their sum or product. So they leave it to a last pass.
void P_D3DPassFinder::addFog() {
    if (m_passes.size() == 1) {
        P_Device::materialVerbose("material can be rendered in 1 pass, fog kludge not needed\n");
        return;
    }
    P_Device::materialVerbose("newPass: layer is fog kludge layer\n");
    // The sum fades to black and the last pass adds the fog's share. With 0.75 of the surface
    // visible, a colour of 0.4 gives 0.3, plus 0.25 of the fog colour. Passes that multiply need
    // no fog, as what they multiply has faded already. The comparison relies on the order of the
    // enumeration.
    for (D3DPassInfo& pass : m_passes)
        pass.fog = pass.fog >= D3DPassInfo::WHITE_FOG ? D3DPassInfo::NO_FOG : D3DPassInfo::BLACK_FOG;
    D3DPassInfo fog;
    if (m_passes.size() == MAXIMUM_LAYERS || !setBlending(fog, BLENDING_ADD))
        R_throw<P_DriverException_Failed>("Failed to validate material");
    // Must follow setBlending(), which has chosen black fog for an adding pass.
    fog.fog = D3DPassInfo::MATERIAL_FOG;
    fog.stages.push_back(makeStage(D3DTOP_SELECTARG1, D3DTA_TFACTOR, D3DTA_CURRENT));
    m_passes.push_back(std::move(fog));
}

// Returns false if the device lacks the blending. The fog is chosen so that a fully fogged pass
// leaves the screen alone: black adds nothing, and white, or grey when doubled, multiplies by one.
bool P_D3DPassFinder::setBlending(D3DPassInfo& pass, BLENDING_MODE blending, bool doubled) const {
    const P_DriverCaps& caps = m_driver.getD3DCaps();
    const auto set = [&pass](const P_DriverCaps::BlendFactors& factors, D3DPassInfo::Fog fog) {
        pass.blending = true;
        pass.sourceBlend = factors.source;
        pass.destinationBlend = factors.destination;
        pass.fog = fog;
    };
    pass.fog = D3DPassInfo::MATERIAL_FOG;
    switch (blending) {
    case BLENDING_OPAQUE:
        return true;
    case BLENDING_ADD:
        if (caps.additiveBlending)
            set(caps.additiveFactors, D3DPassInfo::BLACK_FOG);
        else
            P_Device::materialVerbose("newPass: no additive blending mode\n");
        return caps.additiveBlending;
    case BLENDING_MULTIPLY:
        if (caps.multiplicativeBlending)
            set(caps.multiplicativeFactors, doubled ? D3DPassInfo::GREY_FOG : D3DPassInfo::WHITE_FOG);
        else
            P_Device::materialVerbose("newPass: no multiplicative blending mode\n");
        if (doubled) pass.destinationBlend = D3DBLEND_SRCCOLOR; // the product, and once more
        return caps.multiplicativeBlending;
    default:
        if (caps.alphaBlending)
            set(caps.alphaFactors, D3DPassInfo::MATERIAL_FOG);
        else
            P_Device::materialVerbose("newPass: no alpha blending mode\n");
        return caps.alphaBlending;
    }
}

// --- stages

// The light is there from the start: in front of the first stage, the colour is the diffuse one.
void P_D3DPassFinder::add(D3DPassInfo& pass, const Step& step, bool first) const {
    // In the first pass the surface's own alpha is set, by the mode of the lowest layer.
    const bool whole = m_passes.empty();
    const unsigned multiply = step.doubled ? D3DTOP_MODULATE2X : D3DTOP_MODULATE;
    if (step.masked) {
        pass.textureFactor = GREY;
        addTexture(pass, step.layer, makeMaskStage(step.layer, D3DTA_CURRENT));
    } else if (step.source == TEXTURE) {
        unsigned operation = D3DTOP_SELECTARG1;
        if (!first) {
            operation = step.blending == BLENDING_MULTIPLY       ? multiply
                        : step.blending == BLENDING_ADD          ? D3DTOP_ADD
                        : step.blending == BLENDING_VERTEX_ALPHA ? D3DTOP_BLENDDIFFUSEALPHA
                                                                 : D3DTOP_BLENDTEXTUREALPHA;
        }
        Stage stage = makeTextureStage(step.layer, operation);
        if (first && (whole || isAlpha(m_kind)))
            setAlpha(stage, step.layer, whole ? m_layers.getBlending(0) : m_kind);
        addTexture(pass, step.layer, std::move(stage));
    } else if (step.source == SPECULAR) {
        // Without this stage the diffuse light would show, since it is the colour that a pass
        // begins with.
        if (first) pass.stages.push_back(makeStage(D3DTOP_SELECTARG1, D3DTA_TFACTOR, D3DTA_CURRENT));
        pass.specular = true;
    } else if (!first) {
        const bool multiplies = step.blending == BLENDING_MULTIPLY;
        // Light can then go into the first stage, which saves one. Doubling there is limited to a
        // single stage because results are cut off at 1: 2 * 0.8 * 0.9 would become 1, and a later
        // factor of 0.5 would give 0.5 instead of 0.72.
        const bool onlyProducts = std::ranges::all_of(pass.stages, [&](const Stage& stage) {
            return stage.states[0].value ==
                   (&stage == pass.stages.data() ? D3DTOP_SELECTARG1 : D3DTOP_MODULATE);
        });
        // No matter when, as long as nothing in between gets too bright.
        if (multiplies && onlyProducts && !pass.stages.empty() && (!step.doubled || pass.stages.size() == 1))
            pass.stages[0].states[0].value = multiply, pass.stages[0].states[2].value = D3DTA_DIFFUSE;
        else
            pass.stages.push_back(
                makeStage(multiplies ? multiply : D3DTOP_ADD, D3DTA_CURRENT, D3DTA_DIFFUSE));
    }
}

// Keeps the alpha that it finds.
Stage P_D3DPassFinder::makeStage(unsigned colorOperation, unsigned first, unsigned second) const {
    // Other methods change these states by position: 0 to 2 are the colour operation and its
    // arguments, 3 to 5 the same for alpha, 6 the result. Keep the order, and append whatever is
    // added.
    Stage stage;
    stage.states = {{D3DTSS_COLOROP, colorOperation},  {D3DTSS_COLORARG1, first},
                    {D3DTSS_COLORARG2, second},        {D3DTSS_ALPHAOP, D3DTOP_SELECTARG2},
                    {D3DTSS_ALPHAARG1, D3DTA_TEXTURE}, {D3DTSS_ALPHAARG2, D3DTA_CURRENT},
                    {D3DTSS_RESULTARG, D3DTA_CURRENT}};
    return stage;
}

// The steepest slope moves the texture by a 32nd of its size: ripples are seen, and so is the texture.
// Whoever wants another matrix sets it with the material's switch object.
Stage P_D3DPassFinder::makeBumpStage(int layer) const {
    const bool luminance = m_bumps[m_layers.getTexture(layer)] == P_Map::LUMINANCE_BUMP;
    Stage stage = makeTextureStage(layer, luminance ? D3DTOP_BUMPENVMAPLUMINANCE : D3DTOP_BUMPENVMAP);
    // Stage states are whole numbers, so floating-point values are passed as their bits.
    const unsigned strength = P_toBits(1 / 32.f);
    for (const D3DPassInfo::StageState& state : {D3DPassInfo::StageState{D3DTSS_BUMPENVMAT00, strength},
                                                 {D3DTSS_BUMPENVMAT01, 0},
                                                 {D3DTSS_BUMPENVMAT10, 0},
                                                 {D3DTSS_BUMPENVMAT11, strength},
                                                 {D3DTSS_BUMPENVLSCALE, P_toBits(1)},
                                                 {D3DTSS_BUMPENVLOFFSET, 0}})
        stage.states.push_back(state);
    return stage;
}

void P_D3DPassFinder::addTexture(D3DPassInfo& pass, int layer, Stage stage) const {
    // The device moves the coordinates of the stage right after the bump map, so nothing may come
    // between the two.
    if (isMoved(layer)) pass.stages.push_back(makeBumpStage(layer - 1));
    pass.stages.push_back(std::move(stage));
}

// Where the mask is black, grey takes the place of what it covers, which changes nothing.
Stage P_D3DPassFinder::makeMaskStage(int layer, unsigned masked) const {
    // The mask weighs the two arguments: at 0.25, a colour of 0.8 becomes 0.25 * 0.8 + 0.75 * 0.5
    // = 0.575.
    Stage stage = makeTextureStage(layer, D3DTOP_LERP);
    stage.states[1].value = masked;
    stage.states[2].value = D3DTA_TFACTOR;
    stage.states.push_back({D3DTSS_COLORARG0, D3DTA_TEXTURE});
    return stage;
}

void P_D3DPassFinder::setAlpha(Stage& stage, int layer, BLENDING_MODE blending) const {
    const unsigned multiply = m_layers.isTextureDoubled(layer) ? D3DTOP_MODULATE2X : D3DTOP_MODULATE;
    stage.states[3].value = blending == BLENDING_VERTEX_ALPHA               ? D3DTOP_SELECTARG2
                            : blending == BLENDING_TEXTURE_AND_VERTEX_ALPHA ? multiply
                                                                            : D3DTOP_SELECTARG1;
    // The vertex alpha is named directly, because the stage need not stay the first:
    // combineMasked() may move it to the end.
    stage.states[5].value = D3DTA_DIFFUSE;
}

// The result shares a state with the number of the coordinate set, which takes the lower bits.
static unsigned chooseGenerator(P_MaterialDefinitions::TEXTURE_COORDINATE_SOURCE source) {
    switch (source) {
    case P_MaterialDefinitions::COORDINATES_NORMAL:
        return D3DTSS_TCI_CAMERASPACENORMAL;
    case P_MaterialDefinitions::COORDINATES_REFLECTION:
        return D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR;
    case P_MaterialDefinitions::COORDINATES_POSITION:
        return D3DTSS_TCI_CAMERASPACEPOSITION;
    default:
        return D3DTSS_TCI_PASSTHRU;
    }
}

Stage P_D3DPassFinder::makeTextureStage(int layer, unsigned colorOperation) const {
    Stage stage = makeStage(colorOperation, D3DTA_TEXTURE, D3DTA_CURRENT);
    stage.texture = m_layers.getTexture(layer);
    stage.coordinateSet = m_layers.getCoordinateSet(layer);

    const P_MaterialInfo::CoordinateSet& set = m_info.getCoordinateSet(stage.coordinateSet);
    // A projected texture is divided by the third coordinate that its matrix gives.
    const unsigned transform = set.projection                 ? D3DTTFF_COUNT3 | D3DTTFF_PROJECTED
                               : set.reflectsWorld()          ? D3DTTFF_COUNT3
                               : !set.transformation          ? D3DTTFF_DISABLE
                               : set.source >= COORDINATES_3D ? D3DTTFF_COUNT3
                                                              : D3DTTFF_COUNT2;
    const unsigned address = m_layers.isClamped(layer) ? D3DTADDRESS_CLAMP : D3DTADDRESS_WRAP;

    struct Filter {
        unsigned magnification, minification, mipmap;
    };
    static constexpr Filter filters[] = {{},
                                         {D3DTEXF_POINT, D3DTEXF_POINT, D3DTEXF_NONE},
                                         {D3DTEXF_POINT, D3DTEXF_POINT, D3DTEXF_POINT},
                                         {D3DTEXF_LINEAR, D3DTEXF_LINEAR, D3DTEXF_LINEAR},
                                         {D3DTEXF_LINEAR, D3DTEXF_LINEAR, D3DTEXF_NONE},
                                         {D3DTEXF_LINEAR, D3DTEXF_LINEAR, D3DTEXF_POINT},
                                         {D3DTEXF_LINEAR, D3DTEXF_LINEAR, D3DTEXF_LINEAR},
                                         {D3DTEXF_LINEAR, D3DTEXF_ANISOTROPIC, D3DTEXF_LINEAR}};
    unsigned filter = m_layers.getFilter(layer);
    // The layer's own choice comes first, then the general default. Trilinear steps in if neither
    // decides, or if the device lacks the anisotropic filter that either of them asked for.
    if (filter == FILTER_DEFAULT) filter = P_Material::getDefaultFilter();
    const bool anisotropic = m_driver.getD3DCaps().d3d.RasterCaps & D3DPRASTERCAPS_ANISOTROPY;
    if (filter == FILTER_DEFAULT || (filter == FILTER_ANISOTROPIC && !anisotropic)) filter = FILTER_TRILINEAR;
    // The rows follow the filter constants, which are multiples of FILTER_NONE, so dividing gives
    // the row.
    const auto& [magnification, minification, mipmap] = filters[filter / FILTER_NONE];

    for (const D3DPassInfo::StageState& state :
         {D3DPassInfo::StageState{D3DTSS_TEXCOORDINDEX,
                                  unsigned(stage.coordinateSet) | chooseGenerator(set.source)},
          {D3DTSS_TEXTURETRANSFORMFLAGS, transform},
          {D3DTSS_ADDRESSU, address},
          {D3DTSS_ADDRESSV, address},
          {D3DTSS_ADDRESSW, address},
          {D3DTSS_MAGFILTER, magnification},
          {D3DTSS_MINFILTER, minification},
          {D3DTSS_MIPFILTER, mipmap}})
        stage.states.push_back(state);
    return stage;
}

// --- what the device says

bool P_D3DPassFinder::isValid(const D3DPassInfo& pass) const {
    // Limits that can be read from the capabilities are checked first. What passes them is really
    // set on the device, whose state therefore changes with each such trial.
    const P_D3DDriverCaps& caps = m_driver.getD3DCaps();
    if (int(pass.stages.size()) > caps.textureBlendStages) return false;
    for (int i = 0; i < int(pass.stages.size()); ++i) {
        const Stage& stage = pass.stages[i];
        if (stage.texture >= 0 && i >= caps.simultaneousTextures) return false;
        // Positions 0 and 3 hold the colour and alpha operations. Operation n has bit n - 1:
        // D3DTOP_SELECTARG1 is 2 and has the value 2 in the mask.
        for (const int operation : {0, 3})
            if (!(caps.d3d.TextureOpCaps >> (stage.states[operation].value - 1) & 1)) return false;
    }
    P_D3DMaterialInfo::apply(m_driver, pass);
    unsigned passes = 1;
    // A device that would need several passes for this one is taken as refusing, since the
    // splitting is done here.
    return m_driver.validateDevice(passes) && passes == 1;
}
