// How the rows of the sheet of materials depend on each other, and what they refuse.

#include "kavro/framework/KavroDoc.h"
#include "kavro/properties/MaterialOptions.h"
#include "kavro/properties/MaterialPropertiesDlg.h"
#include "kavro/properties/MaterialTextures.h"
#include "platform/mfc/MessageBox.h"
#include "scenedoc/materials/MaterialsCategory.h"

#include <algorithm>

using namespace material_options;

// False where materials differ, just as where the box is off for all of them.
bool KV_MaterialPropertiesDlg::isOn(int id) const {
    bool value = false;
    return m_rows->getCheckOption(id, value) && value;
}

// Not the opposite of isOn: where materials differ, both are false. So !isOff means "on for some
// at least", which is how enableRows uses it.
bool KV_MaterialPropertiesDlg::isOff(int id) const {
    bool value = true;
    return m_rows->getCheckOption(id, value) && !value;
}

// Where materials differ, some have one.
bool KV_MaterialPropertiesDlg::hasText(int id) const {
    CString text;
    return !m_rows->getTextOption(id, text) || !text.IsEmpty();
}

// Works out every dependency afresh from the current rows, so it can be called after any change
// and in any order. Callers must have updated the scales, m_frames and m_hasPlainDiffuse first.
void KV_MaterialPropertiesDlg::enableRows() {
    const auto enable = [this](std::initializer_list<int> ids, bool enabled) {
        for (int id : ids) m_rows->enableOption(id, enabled);
    };
    // Reflection and the three blendings named here shut each other out. With Additive on,
    // Reflection is disabled; with Reflection on, even for some materials only, mayReflect
    // disables Alpha Blend, Additive and With Detail.
    const bool takesReflection = isOff(AlphaBlend) && isOff(Additive) && isOff(WithDetail);
    const bool reflects = takesReflection && isOn(Reflection), mayReflect = !isOff(Reflection);
    const bool hasDetail = isOn(WithDetail) && !mayReflect;

    enable({DiffuseWidth, DiffuseHeight}, m_diffuseScale.all);
    // A single frame leaves nothing to choose or to animate.
    enable({VisibleFrame, Framerate}, m_frames > 1);
    enable({AlphaCompare}, !m_hasPlainDiffuse);
    enable({EdgeBlend, ReferenceValue}, isOn(AlphaCompare));
    enable({AlphaBlend}, !m_hasPlainDiffuse && !mayReflect);
    enable({Additive, WithDetail}, !mayReflect);
    enable({DetailName}, hasDetail);
    // A scale can be edited only if every material has one; otherwise some would get a scale for a
    // texture they lack.
    enable({DetailScale}, hasDetail && hasText(DetailName) && m_detailScale.all);
    enable({Reflection}, takesReflection);
    enable({ReflectionName}, reflects);
    // The rows open one after the other: Reflection, its name, Gloss, and then the name of the
    // gloss.
    enable({Gloss}, reflects && hasText(ReflectionName));
    enable({GlossName}, reflects && hasText(ReflectionName) && isOn(Gloss));
    enable({LightWidth, LightHeight}, m_lightScale.all);
}

// Writes all five rows, one true and four false, so exactly one is on afterwards, even where
// materials differed before.
void KV_MaterialPropertiesDlg::chooseBlending(int chosen) {
    for (int id : {Normal, AlphaCompare, AlphaBlend, Additive, WithDetail})
        m_rows->editOption(id, id == chosen);
    enableRows();
}

bool KV_MaterialPropertiesDlg::checkName() const {
    CString name;
    // No common name means that the materials keep their own, so there is nothing to check.
    if (!m_rows->getTextOption(Name, name)) return true;
    const std::set<KV_Material*> materials = livingMaterials();
    if (materials.empty()) return true;
    KV_Material* const holder = (*materials.begin())->getParent()->get(name);
    // A name held by a material of this sheet is fine, as change makes names unique. One held by
    // an outsider is refused. The category of the first living material is the one that is
    // searched.
    if (!name.IsEmpty() && (!holder || materials.count(holder))) return true;
    AfxMessageBox(name.IsEmpty() ? "Material name cannot be empty"
                                 : "Material name already exists in the category");
    return false;
}

bool KV_MaterialPropertiesDlg::checkFrame() const {
    int frame = 0;
    m_rows->getIntOption(VisibleFrame, frame);
    // Frames count from 0: with 4 frames, 3 passes, and 4 is refused with 3 as the maximum.
    if (frame < m_frames) return true;
    CString text;
    text.Format("UI Visible Frame: Maximum valid value is %d", m_frames - 1);
    AfxMessageBox(text);
    return false;
}

// Edits just the rows; the materials get the values when the sheet is applied.
void KV_MaterialPropertiesDlg::showScale(int widthId, int heightId, const KV_Texture& texture) {
    double width = 1, height = 1;
    texture.getDefaultScale(width, height, MFC_KavroDoc::getActive()->getPreferences()->getDefaultUVScale());
    m_rows->editOption(widthId, width);
    m_rows->editOption(heightId, height);
}

bool KV_MaterialPropertiesDlg::checkDiffuse() {
    CString text;
    m_rows->getTextOption(DiffuseName, text);
    std::vector<CString> files = KV_splitFileNames(text);
    // The order of the frames is that of the names as text, not that of choosing: "b2.dds;b10.dds"
    // becomes "b10.dds;b2.dds".
    std::ranges::sort(files, [](const CString& a, const CString& b) { return a.Compare(b) < 0; });
    if (files.empty()) {
        AfxMessageBox("Error setting diffuse texture file, file name is empty");
        return false;
    }
    // Loads for the check alone. On return, its destructor removes what it added and nobody refers
    // to, and canApply loads the files again.
    KV_MaterialTextures textures(*MFC_KavroDoc::getActive()->accessTextures());
    const KV_Texture* first = nullptr;
    for (const CString& file : files) {
        const KV_Texture* const texture = textures.load(file, "diffuse");
        if (!texture) return false;
        if (!first) first = texture;
        // Comparing each frame with the first is enough for all of them to match.
        if (texture == first || KV_haveSameFormat(*first, *texture)) continue;
        AfxMessageBox("Animated textures must be in same format");
        return false;
    }

    // A scale that some material already has is not replaced by the default. The test has to
    // precede give, which sets the flag.
    if (!m_diffuseScale.any) showScale(DiffuseWidth, DiffuseHeight, *first);
    m_diffuseScale.give();
    const std::set<KV_Material*> materials = livingMaterials();
    // A single material takes the name of its first file, unless the category already has one of
    // that name.
    if (materials.size() == 1 && !(*materials.begin())->getParent()->get(files.front()))
        m_rows->editOption(Name, files.front());
    // One file that is no DDS is enough to rule out alpha, so a mixed list falls back to Normal.
    m_hasPlainDiffuse = !std::ranges::all_of(files, KV_isDdsName);
    if (m_hasPlainDiffuse && (isOn(AlphaCompare) || isOn(AlphaBlend))) chooseBlending(Normal);
    m_frames = static_cast<int>(files.size());
    int frame = 0;
    // Materials that differ in their frame, or one past the new end, start at 0: frame 3 is too
    // much for 3 files.
    if (!m_rows->getIntOption(VisibleFrame, frame) || frame >= m_frames) m_rows->editOption(VisibleFrame, 0);
    // Puts the sorted list in the row, so that change sets the frames in this order.
    m_rows->editOption(DiffuseName, KV_joinFileNames(files));
    enableRows();
    return true;
}

// An empty name is accepted here and takes the layer away; canApply refuses it later if the layer
// is switched on.
bool KV_MaterialPropertiesDlg::checkLayer(int id) {
    CString file;
    m_rows->getTextOption(id, file);
    if (!file.IsEmpty()) {
        const char* const layer = id == LightName        ? "light"
                                  : id == DetailName     ? "detail"
                                  : id == ReflectionName ? "reflection"
                                                         : "gloss";
        KV_MaterialTextures textures(*MFC_KavroDoc::getActive()->accessTextures());
        const KV_Texture* const texture = textures.load(file, layer);
        if (!texture) return false;
        // Looks at the scales before they are replaced below, so a scale that any material has
        // stays in the rows.
        if (id == LightName && !m_lightScale.any) showScale(LightWidth, LightHeight, *texture);
        if (id == DetailName && !m_detailScale.any) m_rows->editOption(DetailScale, 1.0);
    } else if (id == LightName) {
        m_rows->editOption(LightWidth, 1.0);
        m_rows->editOption(LightHeight, 1.0);
    } else if (id == DetailName) {
        m_rows->editOption(DetailScale, 1.0);
    }
    // From now on all materials have the layer, or none has, so both flags get the same value.
    // enableRows needs them.
    if (id == LightName) m_lightScale = {!file.IsEmpty(), !file.IsEmpty()};
    if (id == DetailName) m_detailScale = {!file.IsEmpty(), !file.IsEmpty()};
    enableRows();
    return true;
}
