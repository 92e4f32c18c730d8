#pragma once

#include "bedrock/List.h"
#include "scenedoc/entities/NameIndex.h"
#include "scenedoc/materials/Texture.h"

#include <memory>
#include <vector>

// The textures of a document. Names are unique, ignoring letter case.
class KV_TextureList {
public:
    static constexpr int KAVRO_TEXTURELIST_VERSION = 1;

    KV_TextureList() = default;
    KV_TextureList(const KV_TextureList&) = delete;
    KV_TextureList& operator=(const KV_TextureList&) = delete;

    KV_Texture* get(const char* name) const;
    // For a material that names it: when the list lacks it, from its file, and where that cannot be opened a
    // placeholder, which files do not hold. Reading materials ends with reportMissing, which tells of these.
    KV_Texture* obtain(const char* name);
    void reportMissing();
    // Loads a file; true when the name is there already. Where it fails `reason` says why.
    bool add(const char* path, bool reload, CString* reason = nullptr);
    void add(const KV_Texture* source); // a copy, from another document or a prefab
    KV_Texture* addNew();
    void remove(KV_Texture* texture);
    void remove(const char* name);
    void removeAll();
    void setUniqueName(KV_Texture* texture);
    std::int64_t totalTexels() const;
    const R_DLList<KV_Texture>& list() const { return m_textures; }
    R_DLList<KV_Texture>& list() { return m_textures; } // to change textures; remove() takes them out
    void dump() const;

    // Two pictures of the editor, drawn over material pictures.
    const std::shared_ptr<const G_Image>& getCrossHairImage() const { return m_crossHairImage; }
    void setCrossHairImage(std::shared_ptr<const G_Image> image) { m_crossHairImage = std::move(image); }
    const std::shared_ptr<const G_Image>& getAnimationImage() const { return m_animationImage; }
    void setAnimationImage(std::shared_ptr<const G_Image> image) { m_animationImage = std::move(image); }

    // Appends; the caller sorts out names that are there twice. Missing ones of these names get their
    // picture.
    void load(R_MemoryFile& file);
    void save(R_MemoryFile& file) const;
    // A list of just these.
    static void save(R_MemoryFile& file, const std::vector<const KV_Texture*>& textures);

private:
    friend class KV_Texture; // tells of new names

    void giveName(KV_Texture* texture); // to one that was stored without

    R_DLList<KV_Texture> m_textures;
    KV_NameIndex<KV_Texture> m_names;
    std::vector<CString> m_missing; // of which nobody has been told yet
    std::shared_ptr<const G_Image> m_crossHairImage, m_animationImage;
};
