/*
 * Builds a material from a block of plain values and up to five maps, and answers the modelling
 * program's questions about its transparency, drawing needs and shaded colour. A map comes in
 * through SetSubTexmap, which hands it to SetReference by way of ReplaceReference and switches its
 * layer to match. Shading evaluates a layer's map only after isActive has agreed, since a layer
 * can be on without a map. Edits reach an open dialog through m_paramDlg and the material's
 * dependents through changed.
 */
#include "maxplugins/qmmaterial/Material.h"

#include "maxplugins/qmmaterial/MaterialDlg.h"
#include "maxplugins/qmmaterial/Resources.h"

#include <new>
#include <random>

using namespace max;

// Indexed by Layer, so the order must be that of the enum. Gloss is the layer whose flag has
// another name, m_maskOn.
bool QMMaterialValues::*const QMMaterial::layerFlags[] = {
    &QMMaterialValues::m_diffuseOn, &QMMaterialValues::m_opacityOn, &QMMaterialValues::m_reflectionOn,
    &QMMaterialValues::m_specularOn, &QMMaterialValues::m_maskOn};

// Materials that nobody has coloured yet can be told apart.
static Color newColor() {
    // One generator with its default seed serves every call, so the run of colours is the same
    // each time the program starts.
    static std::minstd_rand random;
    int h, s, v;
    HWBttoHSV(int(random() % 255), 200, 100, &h, &s, &v);
    return Color(HSVtoRGB(h, s, v));
}

QMMaterial::QMMaterial(BOOL loading) {
    // Set while loading too; the scene's light chunk then replaces it.
    m_diffuse = newColor();
    if (!loading) Reset();
}

QMMaterial::~QMMaterial() { DeleteAllRefs(); }

void QMMaterial::GetClassName(std::string& name) { name = GetString(MaterialClassString); }

void QMMaterial::Reset() { DeleteAllRefs(); }

// ---------------------------------------------------------------------------------------------------- layers

std::string QMMaterial::GetSubTexmapSlotName(int i) {
    static constexpr const char* names[] = {"Diffuse", "Opacity", "Reflection", "Specular", "Gloss"};
    return i >= 0 && i < LayerCount ? names[i] : "Unknown";
}

// A null target just empties the slot. The index is not checked here, so it must be a valid layer.
// Reflection takes the second coordinates in mode 2 and Gloss with mask channel 1; other maps that
// have a UVGen get the first.
void QMMaterial::SetReference(int i, RefTargetHandle target) {
    m_subMap[i] = static_cast<Texmap*>(target);
    UVGen* const place = target ? m_subMap[i]->GetTheUVGen() : nullptr;
    if (!place) return;
    const bool second = (i == Reflection && m_reflectionMode == 2) || (i == Gloss && m_maskChannel == 1);
    place->SetUVWSource(second ? UVWSRC_EXPLICIT2 : UVWSRC_EXPLICIT);
}

// The layer's switch follows the map: setting one turns it on, null turns it off. The page is
// reloaded after both are stored, so that it shows the new state.
void QMMaterial::SetSubTexmap(int i, Texmap* map) {
    ReplaceReference(i, map);
    this->*layerFlags[i] = map != nullptr;
    if (m_paramDlg) m_paramDlg->reloadLayers();
    changed();
}

RefResult QMMaterial::NotifyRefChanged(const Interval&, RefTargetHandle, PartID& part, RefMessage message) {
    constexpr RefMessage isUsed = 0x108;
    switch (message) {
    // REF_SUCCEED lets a change travel on to the dependents, while the queries below are answered
    // here and stopped.
    case REFMSG_CHANGE:
        if (m_paramDlg) m_paramDlg->invalidate();
        return REF_SUCCEED;
    case REFMSG_GET_PARAM_NAME:
        *reinterpret_cast<std::string*>(part) = "REFMSG_GET_PARAM_NAME";
        return REF_STOP;
    case REFMSG_GET_PARAM_DIM:
        return REF_STOP;
    case isUsed:
        *reinterpret_cast<int*>(part) = 1;
        return REF_STOP;
    }
    return REF_SUCCEED;
}

RefTargetHandle QMMaterial::Clone(RemapDir& remap) {
    auto* const copy = new QMMaterial(FALSE);
    copy->copyBase(*this);
    // The values first: a map's place on the surface follows from them.
    static_cast<QMMaterialValues&>(*copy) = *this;
    // SetSubTexmap would not do here, as it would turn on a layer that has a map but was switched
    // off.
    for (int i = 0; i < LayerCount; ++i) copy->ReplaceReference(i, remap.CloneRef(m_subMap[i]));
    BaseClone(this, copy, remap);
    return copy;
}

// -------------------------------------------------------------------------------------------------- its look

float QMMaterial::GetXParency(int, bool) {
    // The first case that applies wins. The stored values are opacities, so a view value of 0.25
    // gives a transparency of 0.75.
    if (m_invisibleGeometry) return 1;
    if (m_viewTransparency) return 1 - m_viewTransparencyValue;
    return m_vertexAlpha ? 1 - m_vertexAlphaValue : 0;
}

DWORD QMMaterial::Requirements(int subMaterial) {
    DWORD result = MTLREQ_PHONG;
    if ((m_vertexAlpha && m_vertexAlphaValue != 1) || (m_viewTransparency && m_viewTransparencyValue != 1) ||
        m_opacityOn || m_invisibleGeometry)
        result |= MTLREQ_TRANSP;
    for (int i = 0; i < LayerCount; ++i)
        if (isActive(Layer(i))) result |= m_subMap[i]->Requirements(subMaterial);
    if (m_wireFrame) result |= MTLREQ_WIRE;
    if (m_twoSided) result |= MTLREQ_2SIDE;
    return result;
}

void QMMaterial::Update(TimeValue t, Interval& valid) {
    for (Texmap* const map : m_subMap)
        if (map) map->Update(t, valid);
}

Interval QMMaterial::Validity(TimeValue t) {
    Interval valid;
    Update(t, valid);
    return FOREVER;
}

void QMMaterial::Shade(ShadeContext& context) {
    if (context.mode == SCMODE_SHADOW) {
        context.out.Reset();
        return;
    }
    // In mode 1 the surface counts as fully lit, and the loop below adds nothing to its diffuse
    // light.
    Color diffuseLight = m_diffuseLighting == 1 ? Color(1, 1, 1) : Color(), specularLight;
    for (LightDesc* const light : context.lights) {
        Color color;
        Point3 direction;
        float cosine = 0, diffuseShare = 1;
        // The cosine only rules out lights behind the surface; the strength of the rest comes from
        // diffuseShare.
        if (!light->Illuminate(context, context.normal, color, direction, cosine, diffuseShare) ||
            cosine <= 0)
            continue;
        if (m_diffuseLighting != 1 && light->affectDiffuse) diffuseLight += color * diffuseShare;
        if (!m_specularLighting || !light->affectSpecular) continue;
        // The view vector points away from the eye, so subtracting it gives the direction midway
        // between light and eye. With exponent 8 a shine of 0.9 leaves about 0.43 of the light.
        const float shine = DotProd(context.normal, FNormalize(direction - context.view));
        if (shine > 0) specularLight += color * std::pow(shine, m_specularExponent);
    }

    Color surface = m_diffuse;
    if (context.doMaps && isActive(Diffuse)) {
        surface = m_subMap[Diffuse]->EvalColor(context);
        if (m_addDiffuseColor) surface += m_diffuse;
    }
    Color color = surface * diffuseLight + m_specular * specularLight + m_ambient * context.ambientLight;
    Color transparency;
    if (context.doMaps && isActive(Opacity)) {
        const Color map = m_subMap[Opacity]->EvalColor(context);
        // The mean of the three channels: a map colour of 0.6, 0.3, 0 gives opacity 0.3, so the
        // colour is scaled to 0.3 and the transparency becomes 0.7.
        const float opacity = (map.r + map.g + map.b) * 0.33333334f;
        color = color * opacity;
        transparency = Color(1, 1, 1) * (1 - opacity);
    }
    if (m_invisibleGeometry)
        transparency = {1, 1, 1};
    else if (m_vertexAlpha)
        transparency = transparency * (1 - m_vertexAlphaValue);
    context.out.Reset();
    context.out.c = color;
    context.out.t = transparency;
}

ParamDlg* QMMaterial::CreateParamDlg(HWND editor, IMtlParams* params) {
    // A failed allocation returns null and leaves m_paramDlg null. Otherwise the dialog's
    // destructor clears the pointer again.
    return m_paramDlg = new (std::nothrow) QMMaterialDlg(editor, params, this);
}
