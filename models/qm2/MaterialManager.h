#pragma once

#include "models/qm2/Material.h"

#include <map>
#include <memory>
#include <vector>

class P_VirtualObject;

namespace QM2 {

// The materials of one model. All animated textures that begin with the same file, in whatever material, form
// a set and are played together.
//
// Copies have materials of their own, over the same engine materials.
class QM_MaterialManager {
public:
    QM_MaterialManager() = default;
    QM_MaterialManager(const QM_MaterialManager& other);
    QM_MaterialManager& operator=(const QM_MaterialManager&) = delete;

    void addMaterial(const QMMaterialChunk& record) { add(QM_Material(record)); }
    // Copies of the other's materials whose names are new here.
    void addMissingMaterials(const QM_MaterialManager& other);
    int getMaterialCount() const { return int(m_materials.size()); }
    QM_Material* getMaterial(int index) const { return m_materials[index].get(); }
    QM_Material* findMaterial(const R_String& name) const; // null when there is none

    // Has the object's primitives show the materials of the same names here. Those without one stay as they
    // are.
    void remapMaterials(P_VirtualObject* object, const QM_MaterialManager* from) const;

    // --- texture animation sets, by the name of the first file
    int getTotalTextureAnimationSets() const { return int(m_sets.size()); }
    int getTextureAnimationIndex(const R_String& name) const; // -1 when there is none
    bool textureAnimationExists(const R_String& name) const { return getTextureAnimationIndex(name) >= 0; }
    bool isValidAnimationSet(int set) const { return set >= 0 && set < getTotalTextureAnimationSets(); }
    bool isValidAnimation(int set, int member) const { return find(set, member); }
    int getTotalTextureAnimations(int set) const {
        return isValidAnimationSet(set) ? int(m_sets[set].size()) : 0;
    }
    // 0 for what is not there.
    int getTextureAnimationFrames(int set, int member) const;
    float getTextureAnimationLength(int set, int member) const;
    float getTextureAnimationFPS(int set, int member) const;
    void setTextureAnimationFPS(int set, int member, float fps);
    // True when something was there to play.
    bool animateTexture(int set, float seconds);
    bool animateTextureFrame(int set, float frame);

    void addToTextureMemory() const;
    void removeFromTextureMemory() const;

private:
    void add(const QM_Material& material);

    struct Member {
        int material;
        QM_Material::TextureType type;
    };
    const Member* find(int set, int member) const;

    std::vector<std::unique_ptr<QM_Material>> m_materials;
    std::map<R_String, int> m_byName;
    std::vector<std::vector<Member>> m_sets;
    std::map<R_String, int> m_setsByName;
};

} // namespace QM2
