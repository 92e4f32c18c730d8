#pragma once

#include "kavro/properties/OptionExchange.h"
#include "kavro/properties/PropertyViewer.h"
#include "scenedoc/materials/Material.h"

#include <climits>
#include <set>
#include <vector>

class KV_MaterialTextures;

// The sheet of all materials that were selected when it was opened. It goes on with these, whatever is
// selected later.
//
// MaterialRows.cpp says how its rows depend on each other and what they refuse.
class KV_MaterialPropertiesDlg : public KV_Preferences {
public:
    bool createOptions(KV_PropertyViewer& viewer) override;
    bool applyOptions(KV_PropertyViewer& viewer) override;

private:
    std::set<KV_Material*> livingMaterials() const;
    void fill(int id, KV_Material& material);
    static void exchange(KV_OptionExchange& rows, int id, KV_Material& material);

    // --- the rows
    void enableRows();
    bool isOn(int id) const;  // for all materials
    bool isOff(int id) const; // for all materials
    bool hasText(int id) const;
    void chooseBlending(int id);
    bool checkName() const;
    bool checkFrame() const;
    bool checkDiffuse();
    bool checkLayer(int id);
    void showScale(int widthId, int heightId, const KV_Texture& texture);

    // --- applying
    bool canApply(const std::set<KV_Material*>& materials, KV_MaterialTextures& textures) const;
    void change(KV_Material& material, const KV_MaterialTextures& textures) const;

    MFC_PropertyCtrl* m_rows = nullptr;
    std::vector<KV_Reference<KV_Material>> m_materials;
    // Whether all materials, and whether any of them, have a scale for the layer.
    struct Scales {
        bool all = true, any = false;
        void add(bool set) {
            all = all && set;
            any = any || set;
        }
        void give() { all = any = true; }
    } m_diffuseScale, m_lightScale, m_detailScale;
    bool m_hasPlainDiffuse = false; // a picture that is no DDS file, and has no transparent places
    int m_frames = INT_MAX;         // that all materials have
};
