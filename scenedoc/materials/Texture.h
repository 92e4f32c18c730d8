#pragma once

#include "outside/mathgfx/Image.h"
#include "platform/mfc/String.h"

#include <cstdint>
#include <memory>
#include <vector>

class KV_RenderTexture;
class KV_TextureList;
class R_MemoryFile;

// A picture that materials use. It keeps the bytes of its image file as they came from disk, so that a level
// carries its pictures with it, and decodes them when asked. A picture that cannot be decoded keeps its bytes
// and shows a placeholder.
class KV_Texture {
public:
    static constexpr int KAVRO_TEXTURE_VERSION = 1;

    explicit KV_Texture(KV_TextureList* parent = nullptr);
    KV_Texture(const KV_Texture&) = delete;
    KV_Texture& operator=(const KV_Texture&) = delete;
    ~KV_Texture();

    // The path that it was loaded from. Materials know it by this.
    const CString& name() const { return m_name; }
    CString& editName(); // for a change at once
    void setName(const CString& name) { editName() = name; }
    int getWidth() const { return m_picture.width; }
    int getHeight() const { return m_picture.height; }
    bool isCube() const { return m_picture.cube; }
    bool isPlaceholder() const { return m_picture.placeholder; }
    static const G_Image& getPlaceholder();
    // 64 by 64 pixels; empty before there is a picture.
    const G_Image& getThumbnail() const { return m_picture.thumbnail; }
    const G_FColor& getAverageColor() const { return m_picture.average; }
    KV_TextureList* getParent() const { return m_pParent; }

    G_Image::Format getSourceFormat() const { return m_sourceFormat; }
    void setSourceFormat(G_Image::Format format) { m_sourceFormat = format; }
    const std::uint8_t* getSource() const { return m_source.empty() ? nullptr : m_source.data(); }
    int getSourceSize() const { return static_cast<int>(m_source.size()); }
    bool hasSource() const;
    void setSource(std::vector<std::uint8_t> source); // decodes it; the format is set before

    // False leaves the texture as it was, and `reason` says why. Of a picture that is damaged the user is
    // told, unless `quiet`.
    bool load(const char* path, bool quiet = false, CString* reason = nullptr);
    std::unique_ptr<G_Image> getImage() const; // decoded anew
    KV_RenderTexture* getRenderTexture() const { return m_renderTexture.get(); }
    void getDefaultScale(double& u, double& v, double scale) const;

    // For materials: a texture lives as long as one of them uses it.
    void addMaterialRef() { ++m_materialRefs; }
    void removeMaterialRef() { --m_materialRefs; }
    int getMaterialRefs() const { return m_materialRefs; }
    bool isReferenced() const { return m_materialRefs > 0; }

    bool operator==(const KV_Texture& other) const;

    void loadRecord(R_MemoryFile& file); // without decoding: the list does that for all on all cores
    void saveRecord(R_MemoryFile& file) const;
    bool decode(CString* reason = nullptr); // false: shows the placeholder

private:
    friend class KV_TextureList; // copies textures and makes missing ones

    // What is known of the decoded picture.
    struct Picture {
        int width = 0, height = 0;
        bool cube = false, placeholder = false;
        bool missing = false; // there is no file at all: a material names it, and that is all that is known
        G_Image thumbnail;
        G_FColor average;
    };
    static Picture look(const G_Image& image);
    void take(Picture picture);
    void takePlaceholder(bool missing);
    void copyPicture(const KV_Texture& source);

    CString m_name;
    std::unique_ptr<KV_RenderTexture> m_renderTexture;
    KV_TextureList* m_pParent;
    int m_materialRefs = 0;
    Picture m_picture;
    G_Image::Format m_sourceFormat = G_Image::NoSource;
    std::vector<std::uint8_t> m_source;
};
