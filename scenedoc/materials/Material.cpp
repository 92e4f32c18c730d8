/*
 * Keeps the textures of a material with the settings for laying them on, and reads, writes,
 * compares and copies them. Texture slots are filled through changeTexture, which counts
 * references and takes a texture out of its list when the last one goes. The thumbnail and the
 * icon are built when first asked for and thrown away when the frames, the visible frame or the
 * mark change. Loading first collects texture names, then takeTextures turns them into references,
 * so that a refused record leaves the textures alone.
 */
#include "scenedoc/materials/Material.h"

#include "bedrock/MemoryFile.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/Text.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/materials/IconImage.h"
#include "scenedoc/materials/MaterialsCategory.h"
#include "scenedoc/materials/TextureList.h"

#include <algorithm>
#include <iterator>

namespace {

// Two empty slots are equal, and so are separate texture objects with equal contents.
bool compareTextures(const KV_Texture* a, const KV_Texture* b) { return a == b || (a && b && *a == *b); }

CString nameOf(const KV_Texture* texture) { return texture ? texture->name() : CString(); }

void drawMark(G_Image& picture, const std::shared_ptr<const G_Image>& mark) {
    if (mark) drawOver(picture, createIconImage(*mark, picture.getWidth(), picture.getHeight()));
}

} // namespace

const std::shared_ptr<KV_Material*>& KV_Material::getPlace() {
    // Holders share this cell rather than the material itself; the destructor puts null in it,
    // which tells them that the material is gone.
    if (!m_place) m_place = std::make_shared<KV_Material*>(this);
    return m_place;
}

KV_Material::~KV_Material() {
    if (m_place) *m_place = nullptr;
    for (KV_Texture*& texture : m_diffuseTextures) changeTexture(texture, nullptr);
    for (KV_Texture** slot : {&m_pLightTexture, &m_pDetailTexture, &m_pReflectionTexture, &m_pGlossTexture})
        changeTexture(*slot, nullptr);
}

CString& KV_Material::editName() {
    // The parent is told while the old name still stands, because the caller writes the new one
    // through the returned reference afterwards.
    if (m_pParent) m_pParent->m_names.rename(this);
    return m_name;
}

void KV_Material::getTiles(double& u, double& v, bool diffuse) const {
    const double* tiles = diffuse ? m_diffuseTiles : m_lightTiles;
    u = tiles[0];
    v = tiles[1];
}

void KV_Material::setTiles(double u, double v, bool diffuse) {
    double* tiles = diffuse ? m_diffuseTiles : m_lightTiles;
    tiles[0] = u;
    tiles[1] = v;
}

bool KV_Material::fit(M_PlanarSpace3d& space, int layer) const {
    const auto [u, v] = layer == 0 ? m_diffuseTiles : m_lightTiles;
    // Written as a negation so that a tiling that is not a number is refused too. The space is
    // then left untouched.
    if (!(u > 0 && v > 0)) return false;
    space.setULength(u);
    space.setVLength(v);
    return true;
}

void KV_Material::resetScalings() {
    if (const KV_Texture* texture = getTexture())
        texture->getDefaultScale(m_diffuseTiles[0], m_diffuseTiles[1], m_defaultScale);
    if (m_pLightTexture) m_pLightTexture->getDefaultScale(m_lightTiles[0], m_lightTiles[1], m_defaultScale);
}

void KV_Material::setVisibleFrame(int frame) {
    m_visibleFrame = frame;
    createThumbnail();
}

void KV_Material::setLocated(bool located) {
    m_bLocated = located;
    createThumbnail();
}

// Textures

void KV_Material::changeTexture(KV_Texture*& slot, KV_Texture* texture) {
    // The new reference comes before the old one is dropped. Otherwise setting the same texture
    // again could bring its count to zero and remove it from the list while the slot still points
    // to it.
    if (texture) texture->addMaterialRef();
    KV_Texture* old = std::exchange(slot, texture);
    if (!old) return;
    old->removeMaterialRef();
    if (!old->isReferenced() && old->getParent()) old->getParent()->remove(old);
}

KV_Texture* KV_Material::getTexture() const {
    // A negative frame becomes a huge number here, so the one comparison below covers both ends.
    const auto frame = static_cast<std::size_t>(m_visibleFrame);
    return frame < m_diffuseTextures.size() ? m_diffuseTextures[frame] : nullptr;
}

KV_RenderTexture* KV_Material::getRenderTexture() const {
    const KV_Texture* texture = getTexture();
    return texture ? texture->getRenderTexture() : nullptr;
}

void KV_Material::setDiffuseTextures(const std::vector<KV_Texture*>& textures) {
    std::vector<KV_Texture*> frames(textures.size());
    // The new frames take their references before the old ones give theirs up, so a texture in
    // both sets never runs out of them. After the swap, the local vector holds the old frames.
    for (std::size_t i = 0; i < frames.size(); ++i) changeTexture(frames[i], textures[i]);
    m_diffuseTextures.swap(frames);
    for (KV_Texture*& old : frames) changeTexture(old, nullptr);
    createThumbnail();
}

void KV_Material::setDiffuseTextures(const std::vector<CString>& files) {
    std::vector<KV_Texture*> textures;
    // Files that the list does not accept are skipped, and later frames move up.
    for (const CString& file : files)
        if (m_pTextureList->add(file, false)) textures.push_back(m_pTextureList->get(file));
    setDiffuseTextures(textures);
}

void KV_Material::addDiffuseTexture(KV_Texture* texture) {
    // The first empty frame is filled before one is appended: with A, empty, B the texture becomes
    // the second frame.
    auto frame = std::find(m_diffuseTextures.begin(), m_diffuseTextures.end(), nullptr);
    if (frame == m_diffuseTextures.end()) frame = m_diffuseTextures.insert(frame, nullptr);
    changeTexture(*frame, texture);
    // Only the first texture sets the tiling; later ones keep it, so that frames added to an
    // animation do not change the size.
    if (texture && !m_bDiffuseScaleSet) {
        texture->getDefaultScale(m_diffuseTiles[0], m_diffuseTiles[1], m_defaultScale);
        m_bDiffuseScaleSet = true;
    }
    createThumbnail();
}

std::vector<KV_Texture*> KV_Material::getAllTextures() const {
    std::vector<KV_Texture*> textures = m_diffuseTextures;
    textures.insert(textures.end(),
                    {m_pLightTexture, m_pDetailTexture, m_pReflectionTexture, m_pGlossTexture});
    // The caller gets plain pointers without references, and a texture used in two slots appears
    // twice.
    std::erase(textures, nullptr);
    return textures;
}

void KV_Material::setLightTexture(KV_Texture* texture) {
    changeTexture(m_pLightTexture, texture);
    // As with the diffuse tiling, the first light texture decides and later ones leave the tiling
    // alone.
    if (!texture || m_bLightScaleSet) return;
    texture->getDefaultScale(m_lightTiles[0], m_lightTiles[1], m_defaultScale);
    m_bLightScaleSet = true;
}

void KV_Material::setDetailTexture(KV_Texture* texture) {
    changeTexture(m_pDetailTexture, texture);
    if (!texture || m_bDetailScaleSet) return;
    m_detailScale = 1;
    m_bDetailScaleSet = true;
}

void KV_Material::setReflectionTexture(KV_Texture* texture) { changeTexture(m_pReflectionTexture, texture); }
void KV_Material::setGlossTexture(KV_Texture* texture) { changeTexture(m_pGlossTexture, texture); }

const X_SharedDBSurfaceMaterial* KV_Material::getX_SharedDBSurfaceMaterial() const {
    const KV_SharedDB* const database = KV_SharedDB::instance();
    if (!database || !m_pParent) return nullptr;
    // The lookup goes by the name of the parent, not by that of the material.
    const CString& name = m_pParent->name();
    const auto* const surfaces = database->getSurfaceMaterialContainer();
    if (const X_SharedDBSurfaceMaterial* const surface = surfaces->find(name)) return surface;
    return surfaces->find(platform::storedText(name.GetString()).c_str()); // older levels have it in UTF-8
}

// Pictures

void KV_Material::createThumbnail() {
    // Nothing is drawn here: both pictures are only dropped, and getThumbnail and getIcon build
    // them again when needed. Pointers that these returned before are dead from now on.
    m_thumbnail.reset();
    m_icon.reset();
}

const G_Image* KV_Material::getThumbnail() const {
    if (m_thumbnail) return m_thumbnail.get();
    // Two greys, on which transparent places show.
    m_thumbnail =
        std::make_unique<G_Image>(createChequeredImage(64, G_Color(96, 96, 96), G_Color(160, 160, 160)));
    const KV_Texture* texture = getTexture();
    // Without a texture, or with a thumbnail of another width, the bare chequers are the picture,
    // without any marks.
    if (!texture || texture->getThumbnail().getWidth() != 64) return m_thumbnail.get();
    if (isAlpha())
        drawOver(*m_thumbnail, texture->getThumbnail());
    else
        *m_thumbnail = texture->getThumbnail();
    if (m_pTextureList && m_diffuseTextures.size() > 1)
        drawMark(*m_thumbnail, m_pTextureList->getAnimationImage());
    if (m_pTextureList && m_bLocated) drawMark(*m_thumbnail, m_pTextureList->getCrossHairImage());
    return m_thumbnail.get();
}

const G_Image* KV_Material::getIcon() const {
    // Made from the thumbnail, so it carries the same marks; that is why the two are dropped
    // together.
    if (!m_icon) m_icon = std::make_unique<G_Image>(createIconImage(*getThumbnail(), 32, 32));
    return m_icon.get();
}

const G_FColor& KV_Material::getAverageValue() const {
    // Static, because a reference to it is returned.
    static const G_FColor black;
    const KV_Texture* texture = getTexture();
    return texture ? texture->getAverageColor() : black;
}

// Comparison and copying

void KV_Material::copyProperties(const KV_Material* source) {
    editName() = source->m_name;
    // This drops the pictures before the blend type and the visible frame are copied further down.
    // That is enough as long as nothing asks for a picture in between.
    setDiffuseTextures(source->m_diffuseTextures);
    changeTexture(m_pLightTexture, source->m_pLightTexture);
    changeTexture(m_pDetailTexture, source->m_pDetailTexture);
    changeTexture(m_pReflectionTexture, source->m_pReflectionTexture);
    changeTexture(m_pGlossTexture, source->m_pGlossTexture);
    std::copy_n(source->m_diffuseTiles, 2, m_diffuseTiles);
    std::copy_n(source->m_lightTiles, 2, m_lightTiles);
    m_detailScale = source->m_detailScale;
    m_bDiffuseScaleSet = source->m_bDiffuseScaleSet;
    m_bLightScaleSet = source->m_bLightScaleSet;
    m_bDetailScaleSet = source->m_bDetailScaleSet;
    m_bUsesReflection = source->m_bUsesReflection;
    m_bUsesGloss = source->m_bUsesGloss;
    m_bDoubleSided = source->m_bDoubleSided;
    m_bEdgeBlend = source->m_bEdgeBlend;
    m_bAdultContent = source->m_bAdultContent;
    m_alphaTestValue = source->m_alphaTestValue;
    m_blendType = source->m_blendType;
    m_visibleFrame = source->m_visibleFrame;
    m_framerate = source->m_framerate;
    m_defaultScale = source->m_defaultScale;
}

// Tilings and scales may differ: they only say how the material is laid on next.
bool KV_Material::operator==(const KV_Material& other) const {
    // Names are compared without regard to case. Detail, reflection and gloss textures count only
    // where the blend type or the flag puts them to use, so a leftover texture in an unused slot
    // makes no difference.
    return m_name.CompareNoCase(other.m_name) == 0 && m_bDoubleSided == other.m_bDoubleSided &&
           m_bAdultContent == other.m_bAdultContent && m_blendType == other.m_blendType &&
           m_alphaTestValue == other.m_alphaTestValue && m_bEdgeBlend == other.m_bEdgeBlend &&
           m_bUsesReflection == other.m_bUsesReflection && m_bUsesGloss == other.m_bUsesGloss &&
           m_visibleFrame == other.m_visibleFrame && m_framerate == other.m_framerate &&
           std::ranges::equal(m_diffuseTextures, other.m_diffuseTextures, compareTextures) &&
           compareTextures(m_pLightTexture, other.m_pLightTexture) &&
           (m_blendType != BLEND_DETAIL || compareTextures(m_pDetailTexture, other.m_pDetailTexture)) &&
           (!m_bUsesReflection || compareTextures(m_pReflectionTexture, other.m_pReflectionTexture)) &&
           (!m_bUsesGloss || compareTextures(m_pGlossTexture, other.m_pGlossTexture));
}

// The record

bool KV_Material::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_MATERIAL_VERSION);
    const unsigned version = data.getVersion();

    // Records before version 5 have no frame count and hold exactly one diffuse name.
    unsigned frameCount = 1;
    TextureNames textures;
    data >> editName();
    if (version >= 5) data >> frameCount;
    while (frameCount-- > 0) data >> textures.frames.emplace_back();
    data >> textures.light >> textures.detail >> m_diffuseTiles[0] >> m_diffuseTiles[1] >> m_lightTiles[0] >>
        m_lightTiles[1];
    if (version >= 3) data >> m_detailScale;
    data >> m_bDoubleSided;
    int blendType = BLEND_NONE;
    bool old = false;
    // Before version 2 there were two flags in place of a blend type, one on each side of the
    // alpha test value and the adult flag. When both are set, the later one wins and the result is
    // BLEND_ADD.
    if (version < 2) data >> old;
    if (old) blendType = BLEND_ALPHA_TEST;
    data >> m_alphaTestValue >> m_bAdultContent;
    // Zero counts as not set and becomes 240.
    if (m_alphaTestValue == 0) m_alphaTestValue = 240;
    if (version < 2) {
        data >> old;
        if (old) blendType = BLEND_ADD;
    } else {
        data >> blendType >> m_bEdgeBlend;
    }
    if (version >= 4) data >> m_bUsesReflection >> m_bUsesGloss >> textures.reflection >> textures.gloss;
    if (version >= 5) data >> m_visibleFrame >> m_framerate;

    // The number is checked before the cast, so that one outside the enumeration ends as
    // BLEND_NONE.
    m_blendType =
        blendType >= BLEND_NONE && blendType <= BLEND_DETAIL ? DiffuseBlendType(blendType) : BLEND_NONE;
    // With three frames a stored 7 becomes 2; with no frames the result is 0.
    m_visibleFrame = std::clamp(m_visibleFrame, 0, std::max(static_cast<int>(textures.frames.size()) - 1, 0));
    // When this returns false, the name and the other settings have already been overwritten, so
    // the caller should not go on using the material as it was.
    return takeTextures(textures);
}

bool KV_Material::takeTextures(const TextureNames& names) {
    // Checked before any texture is obtained, so a refusal changes no slot. An empty light,
    // detail, reflection or gloss name is fine and means none.
    if (std::ranges::any_of(names.frames, &CString::IsEmpty)) {
        AfxMessageBox("Invalid material found, ignoring...", MB_OK | MB_ICONEXCLAMATION);
        return false;
    }
    const auto obtain = [this](const CString& name) {
        return name.IsEmpty() ? nullptr : m_pTextureList->obtain(name);
    };
    std::vector<KV_Texture*> frames;
    std::ranges::transform(names.frames, std::back_inserter(frames), obtain);

    // The scales that were read stand.
    m_bDiffuseScaleSet = true;
    // The flags must be set before the setters run, or these would put default scales over the
    // ones just read. Where the record names no texture the flag stays as it is, so a first
    // texture chosen later can still bring its own scale.
    m_bLightScaleSet |= !names.light.IsEmpty();
    m_bDetailScaleSet |= !names.detail.IsEmpty();
    setDiffuseTextures(frames);
    setLightTexture(obtain(names.light));
    setDetailTexture(obtain(names.detail));
    setReflectionTexture(obtain(names.reflection));
    setGlossTexture(obtain(names.gloss));
    return true;
}

void KV_Material::save(R_MemoryFile& file) const {
    // Empty frames are left out, since a record with one would be refused.
    std::vector<const KV_Texture*> frames;
    int visibleFrame = 0;
    for (int i = 0; i < static_cast<int>(m_diffuseTextures.size()); ++i) {
        // The index moves with the frames that are kept: with A, empty, B and frame 2 visible, A
        // and B are written and the index is 1. If the visible frame is itself empty, the next one
        // kept takes its place; when none follows, the index is one too high and load brings it
        // back to the last frame.
        if (i == m_visibleFrame) visibleFrame = static_cast<int>(frames.size());
        if (m_diffuseTextures[i]) frames.push_back(m_diffuseTextures[i]);
    }

    file.createChunk(0, KAVRO_MATERIAL_VERSION);
    file << m_name << static_cast<unsigned>(frames.size());
    for (const KV_Texture* frame : frames) file << frame->name();
    // The order and the types must match what load reads for the newest version; a change to
    // either needs a new version number and a branch there.
    file << nameOf(m_pLightTexture) << nameOf(m_pDetailTexture) << m_diffuseTiles[0] << m_diffuseTiles[1]
         << m_lightTiles[0] << m_lightTiles[1] << m_detailScale << m_bDoubleSided << m_alphaTestValue
         << m_bAdultContent << static_cast<int>(m_blendType) << m_bEdgeBlend << m_bUsesReflection
         << m_bUsesGloss << nameOf(m_pReflectionTexture) << nameOf(m_pGlossTexture) << visibleFrame
         << m_framerate;
    file.closeChunk();
}
