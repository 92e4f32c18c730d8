/*
 * Holds a material's settings apart from its connections to the modelling program.
 * QMMaterialValues is plain data that can be copied whole, which Clone relies on, while QMMaterial
 * adds the maps and the overrides through which the program reads and changes them. One index, a
 * Layer, stands for the same slot as reference, sub-animatable and submap. The colour setters
 * announce themselves through changed; code that writes a value directly has to call it itself.
 */
#pragma once

#include "maxplugins/qmmaterial/ClassIds.h"
#include "platform/max/Material.h"

class QMMaterialDlg;

// What an artist sets in the engine's material. The exporter reads these directly.
struct QMMaterialValues {
    int m_diffuseBlend = 0; // 0 copy, 1 additive, 2 multiplicative
    // How the editor's pages were left.
    bool m_modelingRollupOpen = true, m_basicRollupOpen = true, m_texturesRollupOpen = true;
    // Written when the dialog closes and given back to the editor when the next one opens. Save
    // does not store it.
    int m_rollupScrollPos = 0;

    // For the modelling program's own pictures.
    bool m_unshaded = false, m_wireFrame = false, m_viewTransparency = false;
    float m_viewTransparencyValue = 1; // opacity, from 0 to 1

    bool m_twoSided = false, m_fogging = false;
    bool m_addDiffuseColor = false; // to the diffuse layer; only stored scenes set it
    bool m_vertexAlpha = false, m_invisibleGeometry = false;
    // An opacity from 0 to 1, used only while m_vertexAlpha is on. The page shows it as 0 to 100.
    float m_vertexAlphaValue = 1;
    // The power to which Shade raises the highlight, so larger values make it smaller and sharper.
    float m_specularExponent = 8;
    int m_diffuseLighting = 2;  // 0 none, 1 colour, 2 Gouraud
    int m_specularLighting = 0; // 0 none, 1 Gouraud
    // m_diffuse has no value here because the constructor picks one.
    max::Color m_ambient{1, 1, 1}, m_diffuse, m_specular{0.9f, 0.9f, 0.9f};

    // Which layers are in use.
    bool m_opacityOn = false, m_specularOn = false, m_reflectionOn = false, m_diffuseOn = false,
         m_maskOn = false;
    int m_reflectionMode = 0;         // 0 Phong, 1 environment, 2 the second texture coordinates
    int m_reflectionBlend = 0;        // as m_diffuseBlend
    float m_alphaReferenceFloat = 50; // only kept, for stored scenes
    // 0 is the first set, 1 the second; SetReference applies it to the Gloss map.
    int m_maskChannel = 0;            // which texture coordinates
    bool m_reflectionLit = false, m_alphaCompare = false, m_edgeBlend = false;
    int m_alphaReference = 240; // from 0 to 255
};

// The engine's material in the modelling program.
class QMMaterial : public max::Mtl, public QMMaterialValues {
public:
    // The numbers index m_subMap, layerFlags, the slot names and the page's map buttons, and are
    // bit positions in stored scenes. Reordering them would make old scenes switch on the wrong
    // layers.
    enum Layer { Diffuse, Opacity, Reflection, Specular, Gloss, LayerCount };

    // TRUE when a scene is about to fill the object, which then skips Reset.
    explicit QMMaterial(BOOL loading = FALSE);
    ~QMMaterial() override;

    void GetClassName(std::string& name) override;
    max::Class_ID ClassID() override { return QMMATERIAL_CLASS_ID; }

    int NumSubs() override { return LayerCount; }
    max::Animatable* SubAnim(int i) override { return GetSubTexmap(i); }
    std::string SubAnimName(int i) override { return GetSubTexmapSlotName(i); }
    // References are exactly the map slots, so whatever walks the references meets each map under
    // its layer's number.
    int NumRefs() override { return LayerCount; }
    max::RefTargetHandle GetReference(int i) override { return GetSubTexmap(i); }
    void SetReference(int i, max::RefTargetHandle target) override;
    max::RefResult NotifyRefChanged(const max::Interval& changed, max::RefTargetHandle target,
                                    max::PartID& part, max::RefMessage message) override;
    max::RefTargetHandle Clone(max::RemapDir& remap) override;
    max::IOResult Save(max::ISave* file) override;
    max::IOResult Load(max::ILoad* file) override;

    DWORD Requirements(int subMaterial) override;
    void Update(max::TimeValue t, max::Interval& valid) override;
    void Reset() override;
    max::Interval Validity(max::TimeValue t) override;
    max::ParamDlg* CreateParamDlg(HWND editor, max::IMtlParams* params) override;

    max::Color GetAmbient(int = 0, bool = false) override { return m_ambient; }
    max::Color GetDiffuse(int = 0, bool = false) override { return m_diffuse; }
    max::Color GetSpecular(int = 0, bool = false) override { return m_specular; }
    // The highlight is set by m_specularExponent alone, so the program's own shininess reads as 0
    // and SetShininess ignores its value.
    float GetShininess(int = 0, bool = false) override { return 0; }
    float GetShinStr(int = 0, bool = false) override { return 0; }
    float GetXParency(int = 0, bool = false) override;
    float GetSelfIllum(int = 0, bool = false) override { return m_unshaded ? 1 : 0; }
    // The time is ignored: a colour holds for the whole animation and has no keys.
    void SetAmbient(max::Color color, max::TimeValue) override { set(m_ambient, color); }
    void SetDiffuse(max::Color color, max::TimeValue) override { set(m_diffuse, color); }
    void SetSpecular(max::Color color, max::TimeValue) override { set(m_specular, color); }
    void SetShininess(float, max::TimeValue) override {}
    void Shade(max::ShadeContext& context) override;

    int NumSubTexmaps() override { return LayerCount; }
    // A bad index gives null rather than a read past the array; SubTexmapOn likewise answers
    // false.
    max::Texmap* GetSubTexmap(int i) override { return i >= 0 && i < LayerCount ? m_subMap[i] : nullptr; }
    void SetSubTexmap(int i, max::Texmap* map) override;
    bool SubTexmapOn(int i) override { return i >= 0 && i < LayerCount && this->*layerFlags[i]; }
    std::string GetSubTexmapSlotName(int i) override;

    // In use, and with a map.
    bool isActive(Layer layer) { return SubTexmapOn(layer) && m_subMap[layer]; }
    // FOREVER, because the values do not vary with time and a change therefore affects all of it.
    void changed() { NotifyDependents(max::FOREVER, 0, max::REFMSG_CHANGE); }

    // The open dialog, or null. Not owned: the dialog clears it when it is destroyed or moves to
    // another material.
    QMMaterialDlg* m_paramDlg = nullptr;

private:
    static bool QMMaterialValues::*const layerFlags[LayerCount];

    void set(max::Color& color, const max::Color& value) {
        color = value;
        changed();
    }
    // The version decides how many fields are read, so it must be known before this is called.
    max::IOResult loadLayers(max::ILoad& file, int version);

    // Written only by SetReference. Go through ReplaceReference to change a slot, so that the
    // program's record of references stays right.
    max::Texmap* m_subMap[LayerCount] = {};
};
