#pragma once

#include "outside/mathgfx/Color.h"
#include "outside/mathgfx/Image.h"
#include "outside/mathgfx/PlanarSpace3.h"
#include "platform/mfc/String.h"
#include "scenedoc/entities/Reference.h"

#include <memory>
#include <vector>

class KV_MaterialsCategory;
class KV_RenderTexture;
class KV_Texture;
class KV_TextureList;
class R_MemoryFile;
class X_SharedDBSurfaceMaterial;

enum DiffuseBlendType : int { BLEND_NONE, BLEND_ALPHA_TEST, BLEND_ALPHA, BLEND_ADD, BLEND_DETAIL };

// A surface: a row of diffuse pictures, the frames of an animated material, and up to four further layers. A
// texture whose last material lets it go leaves the document.
class KV_Material {
public:
    static constexpr int KAVRO_MATERIAL_VERSION = 5;

    KV_Material() = default;
    KV_Material(const KV_Material&) = delete;
    KV_Material& operator=(const KV_Material&) = delete;
    ~KV_Material();

    const CString& name() const { return m_name; }
    CString& editName(); // for a change at once
    KV_MaterialsCategory* getParent() const { return m_pParent; }
    void setParent(KV_MaterialsCategory* parent) { m_pParent = parent; }
    void setList(KV_TextureList* list) { m_pTextureList = list; }

    // How many surfaces are painted with it.
    int getUseCount() const { return m_useCount; }
    void addUse() { ++m_useCount; }
    void removeUse() { --m_useCount; }

    void getTiles(double& u, double& v, bool diffuse) const; // the light layer's when not diffuse
    void setTiles(double u, double v, bool diffuse);
    // Lays the texture of a layer out in its size. The sheet of materials allows a width or height of 0: that
    // says nothing, and the space stays as it is.
    bool fit(M_PlanarSpace3d& space, int layer) const;
    double getDetailScale() const { return m_detailScale; }
    void setDetailScale(double scale) { m_detailScale = scale; }
    void setDefaultScale(int scale) { m_defaultScale = scale; }
    void resetScalings();
    // Whether a scale has been chosen for the layer. Until then its next texture brings its default one.
    bool isDiffuseScaleSet() const { return m_bDiffuseScaleSet; }
    void markDiffuseScale(bool set) { m_bDiffuseScaleSet = set; }
    bool isLightScaleSet() const { return m_bLightScaleSet; }
    void markLightScale(bool set) { m_bLightScaleSet = set; }
    bool isDetailScaleSet() const { return m_bDetailScaleSet; }
    void markDetailScale(bool set) { m_bDetailScaleSet = set; }
    bool isDoubleSided() const { return m_bDoubleSided; }
    void setDoubleSided(bool doubleSided) { m_bDoubleSided = doubleSided; }
    bool doesEdgeBlend() const { return m_bEdgeBlend; }
    void setEdgeBlend(bool blend) { m_bEdgeBlend = blend; }
    bool isAdultContent() const { return m_bAdultContent; }
    void setAdultContent(bool adult) { m_bAdultContent = adult; }
    unsigned getAlphaTestValue() const { return m_alphaTestValue; }
    void setAlphaTestValue(unsigned value) { m_alphaTestValue = value; }
    DiffuseBlendType getBlendType() const { return m_blendType; }
    void setBlendType(DiffuseBlendType type) { m_blendType = type; }
    bool doesAlphaTest() const { return m_blendType == BLEND_ALPHA_TEST; }
    bool isAlpha() const { return m_blendType == BLEND_ALPHA_TEST || m_blendType == BLEND_ALPHA; }
    bool usesReflection() const { return m_bUsesReflection; }
    void setUsesReflection(bool uses) { m_bUsesReflection = uses; }
    bool usesGloss() const { return m_bUsesGloss; }
    void setUsesGloss(bool uses) { m_bUsesGloss = uses; }
    int getVisibleFrame() const { return m_visibleFrame; }
    void setVisibleFrame(int frame);
    int getFramerate() const { return m_framerate; }
    void setFramerate(int framerate) { m_framerate = framerate; }
    bool isLocated() const { return m_bLocated; }
    void setLocated(bool located); // marked by the editor's locate command

    KV_Texture* getTexture() const; // the visible frame, or null
    KV_RenderTexture* getRenderTexture() const;
    const std::vector<KV_Texture*>& getDiffuseTextures() const { return m_diffuseTextures; }
    void setDiffuseTextures(const std::vector<KV_Texture*>& textures);
    void setDiffuseTextures(const std::vector<CString>& files); // loads the ones that the list lacks
    void addDiffuseTexture(KV_Texture* texture);                // into the first empty frame, or a new one
    KV_Texture* getLightTexture() const { return m_pLightTexture; }
    KV_Texture* getDetailTexture() const { return m_pDetailTexture; }
    KV_Texture* getReflectionTexture() const { return m_pReflectionTexture; }
    KV_Texture* getGlossTexture() const { return m_pGlossTexture; }
    std::vector<KV_Texture*> getAllTextures() const; // those that it has, the frames first
    void setLightTexture(KV_Texture* texture);
    void setDetailTexture(KV_Texture* texture);
    void setReflectionTexture(KV_Texture* texture);
    void setGlossTexture(KV_Texture* texture);
    bool hasLightLayer() const { return m_pLightTexture != nullptr; }
    bool hasDetailTexture() const { return m_pDetailTexture != nullptr; }
    bool hasReflectionTexture() const { return m_pReflectionTexture != nullptr; }
    bool hasGlossTexture() const { return m_pGlossTexture != nullptr; }

    const X_SharedDBSurfaceMaterial* getX_SharedDBSurfaceMaterial() const; // named like the category

    // Replaces the texture of one of the material's slots, or of an undo record that keeps it alive. The old
    // one leaves the document when no material uses it any more.
    static void changeTexture(KV_Texture*& slot, KV_Texture* texture);

    // Pictures of 64 and 32 pixels for the material pane; the editor makes its image lists from them.
    void createThumbnail(); // anew on the next use
    const G_Image* getThumbnail() const;
    const G_Image* getIcon() const;
    const G_FColor& getAverageValue() const; // of the visible frame
    int getImgIndex() const { return -1; }   // the lists go by row, not by material

    void copyProperties(const KV_Material* source); // its name too
    bool operator==(const KV_Material& other) const;

    bool load(R_MemoryFile& file); // false when the record is no material
    void save(R_MemoryFile& file) const;

private:
    friend KV_Reference<KV_Material>;

    const std::shared_ptr<KV_Material*>& getPlace();
    struct TextureNames {
        std::vector<CString> frames;
        CString light, detail, reflection, gloss;
    };
    bool takeTextures(const TextureNames& names);

    std::shared_ptr<KV_Material*> m_place; // for whoever refers to it
    int m_useCount = 0;
    double m_diffuseTiles[2] = {1, 1}, m_lightTiles[2] = {1, 1}, m_detailScale = 1;
    bool m_bDiffuseScaleSet = false, m_bLightScaleSet = false, m_bDetailScaleSet = false;
    CString m_name;
    std::vector<KV_Texture*> m_diffuseTextures;
    KV_Texture* m_pLightTexture = nullptr;
    KV_Texture* m_pDetailTexture = nullptr;
    KV_Texture* m_pReflectionTexture = nullptr;
    KV_Texture* m_pGlossTexture = nullptr;
    bool m_bUsesReflection = false, m_bUsesGloss = false;
    KV_TextureList* m_pTextureList = nullptr;
    KV_MaterialsCategory* m_pParent = nullptr;
    bool m_bDoubleSided = false, m_bEdgeBlend = false, m_bAdultContent = false, m_bLocated = false;
    unsigned m_alphaTestValue = 240;
    DiffuseBlendType m_blendType = BLEND_NONE;
    int m_visibleFrame = 0, m_framerate = 1, m_defaultScale = 0;
    mutable std::unique_ptr<G_Image> m_thumbnail, m_icon;
};
