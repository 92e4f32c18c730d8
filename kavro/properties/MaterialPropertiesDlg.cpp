/*
 * Fills the sheet of materials from the selection and writes edited rows back to the materials.
 * createOptions builds the rows, adds the values of each material and gathers what enableRows
 * needs. applyOptions runs in stages: canApply checks names and loads textures, change is tried on
 * copies to see whether anything would differ, and then change runs on the real materials while
 * their old state goes to the undo record. The tables at the top drive filling, checking and
 * applying alike, and m_rows, set by createOptions, must be there before any other method runs.
 */
#include "kavro/properties/MaterialPropertiesDlg.h"

#include "bedrock/MemoryFile.h"
#include "kavro/edits/MaterialController.h"
#include "kavro/edits/MaterialStep.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/ViewEvents.h"
#include "kavro/properties/MaterialOptions.h"
#include "kavro/properties/MaterialPropertiesUndo.h"
#include "kavro/properties/MaterialTextures.h"
#include "platform/mfc/MessageBox.h"

#include <algorithm>

using namespace material_options;

namespace {

// Negative, so that they cannot meet a row id, which start at 400. fill finds no match for them
// and does nothing.
constexpr int Header = -1, Separator = -2;
// The order here is the order on the sheet. createOptions and change both walk this table, so a
// row that is not listed is neither shown, filled nor exchanged.
constexpr struct {
    const char* label;
    int id;
} rows[] = {{"Name", Name},
            {"Dualsided", DoubleSided},
            {"Adult Content", AdultContent},
            {"", Separator},
            {"Diffuse Texture", Header},
            {"    - Name", DiffuseName},
            {"    - Default Width", DiffuseWidth},
            {"    - Default Height", DiffuseHeight},
            {"    - UI Visible Frame", VisibleFrame},
            {"    - Framerate", Framerate},
            {"", RefreshDiffuse},
            {"    - Normal", Normal},
            {"    - Alpha Compare", AlphaCompare},
            {"         Edge Blend", EdgeBlend},
            {"         Reference Value", ReferenceValue},
            {"    - Alpha Blend", AlphaBlend},
            {"    - Additive", Additive},
            {"    - With Detail Texture", WithDetail},
            {"         Name", DetailName},
            {"         Default Scale", DetailScale},
            {"", RefreshDetail},
            {"", Separator},
            {"Reflection", Reflection},
            {"    - Name", ReflectionName},
            {"", RefreshReflection},
            {"    - Gloss", Gloss},
            {"         Name", GlossName},
            {"", RefreshGloss},
            {"", Separator},
            {"Light Layer Texture", Header},
            {"    - Name", LightName},
            {"    - Default width", LightWidth},
            {"    - Default height", LightHeight},
            {"", RefreshLight}};

// Each check row stands for one blend type: fill ticks the row that equals the material's type,
// and change does the reverse. chooseBlending lists the same ids itself, so a further blending has
// to be added there too.
constexpr struct {
    int id;
    DiffuseBlendType type;
} blendings[] = {{Normal, BLEND_NONE},
                 {AlphaCompare, BLEND_ALPHA_TEST},
                 {AlphaBlend, BLEND_ALPHA},
                 {Additive, BLEND_ADD},
                 {WithDetail, BLEND_DETAIL}};

constexpr struct {
    int id;
    KV_ViewEvent event;
} refreshButtons[] = {{RefreshDiffuse, KV_EVENT_REFRESH_DIFFUSE},
                      {RefreshLight, KV_EVENT_REFRESH_LIGHT},
                      {RefreshDetail, KV_EVENT_REFRESH_DETAIL},
                      {RefreshReflection, KV_EVENT_REFRESH_REFLECTION},
                      {RefreshGloss, KV_EVENT_REFRESH_GLOSS}};

// Beside the diffuse one. `use` is the row that switches the layer on, if there is one.
struct Layer {
    int use, file;
    const char* name;
    KV_Texture* (KV_Material::*get)() const;
    void (KV_Material::*set)(KV_Texture*);
};
// Pointers to members let fill, canApply and change treat these layers in one loop. canApply stops
// at the first layer that fails, so this is also the order in which errors are reported.
constexpr Layer layers[] = {
    {-1, LightName, "light", &KV_Material::getLightTexture, &KV_Material::setLightTexture},
    {WithDetail, DetailName, "detail", &KV_Material::getDetailTexture, &KV_Material::setDetailTexture},
    {Reflection, ReflectionName, "reflection", &KV_Material::getReflectionTexture,
     &KV_Material::setReflectionTexture},
    {Gloss, GlossName, "gloss", &KV_Material::getGlossTexture, &KV_Material::setGlossTexture}};

// No texture gives an empty name, which is also what an emptied row means in change.
CString nameOf(const KV_Texture* texture) { return texture ? texture->name() : CString(); }

// Frames a.dds and b.dds give "a.dds;b.dds". This is the form of the row's text, so change can
// compare the two directly.
CString framesOf(const KV_Material& material) {
    std::vector<CString> names;
    for (const KV_Texture* frame : material.getDiffuseTextures()) names.push_back(nameOf(frame));
    return KV_joinFileNames(names);
}

// Compares what save writes for each, byte by byte, so a property that is not saved makes no
// difference here. The sizes come first because std::equal takes the length from the first file
// alone and would read past the end of a shorter second one.
bool isSame(const KV_Material& a, const KV_Material& b) {
    R_MemoryFile files[2] = {R_MemoryFile(512u), R_MemoryFile(512u)};
    a.save(files[0]);
    b.save(files[1]);
    return files[0].getSize() == files[1].getSize() &&
           std::equal(files[0].getAddress(), files[0].getAddress() + files[0].getSize(),
                      files[1].getAddress());
}

} // namespace

// The dead, and those that only an undo step keeps, are none of the sheet's business.
std::set<KV_Material*> KV_MaterialPropertiesDlg::livingMaterials() const {
    // A set holds a material once but loses the order of m_materials, so applyOptions walks the
    // vector where order counts.
    std::set<KV_Material*> materials;
    for (KV_Material* material : m_materials)
        if (material && material->getParent()) materials.insert(material);
    return materials;
}

// --------------------------------------------------------------------------------------------------- filling

// Rows whose value depends on nothing else.
void KV_MaterialPropertiesDlg::exchange(KV_OptionExchange& list, int id, KV_Material& material) {
    // The setter runs for an edited row only, so materials that differ in a flag nobody touched
    // each keep their own.
    const auto flag = [&](bool value, void (KV_Material::*set)(bool)) {
        list.exchange(id, value);
        if (list.isEdited(id)) (material.*set)(value);
    };
    constexpr double largest = 1000;
    // Numbers start from the material's own value, pass through the list and are set again, so a
    // value that the list leaves alone goes back as it was.
    double size[2], scale = material.getDetailScale();
    unsigned reference = material.getAlphaTestValue();
    int framerate = material.getFramerate();
    const bool isDiffuse = id == DiffuseWidth || id == DiffuseHeight;
    switch (id) {
    case DoubleSided:
        return flag(material.isDoubleSided(), &KV_Material::setDoubleSided);
    case AdultContent:
        return flag(material.isAdultContent(), &KV_Material::setAdultContent);
    case EdgeBlend:
        return flag(material.doesEdgeBlend(), &KV_Material::setEdgeBlend);
    case Reflection:
        return flag(material.usesReflection(), &KV_Material::setUsesReflection);
    case Gloss:
        return flag(material.usesGloss(), &KV_Material::setUsesGloss);
    case ReferenceValue:
        list.exchange(id, reference, 1, 255);
        return material.setAlphaTestValue(reference);
    case Framerate:
        list.exchange(id, framerate, 1, 1000);
        return material.setFramerate(framerate);
    case DetailScale:
        list.exchange(id, scale, 0, largest);
        return material.setDetailScale(scale);
    case DiffuseWidth:
    case DiffuseHeight:
    case LightWidth:
    case LightHeight:
        // Width and height can only be set together, so both are read first. The comparison picks
        // the one to exchange: DiffuseHeight gives index 1, DiffuseWidth index 0, and the other
        // goes back unchanged.
        material.getTiles(size[0], size[1], isDiffuse);
        list.exchange(id, size[id == DiffuseHeight || id == LightHeight], 0, largest);
        return material.setTiles(size[0], size[1], isDiffuse);
    }
}

// Called for every row of every material. Rows with a callback of their own come first, then the
// layers, blendings and buttons from their tables; each match returns. What is left goes to
// exchange, which ignores ids it doesn't know.
void KV_MaterialPropertiesDlg::fill(int id, KV_Material& material) {
    KV_FileChoice choice;
    choice.isFile = true;
    choice.filter = KV_pictureFilter;
    choice.defaultFolder = MFC_KavroApp::accessPreferences().getTextureDirectory();
    choice.multiple = id == DiffuseName;
    KV_OptionExchange list(*m_rows, KV_OptionExchange::Fill);
    switch (id) {
    case Name:
        return m_rows->addTextOption(id, material.name(), [this](int) { return checkName(); });
    case VisibleFrame:
        return m_rows->addIntOption(id, material.getVisibleFrame(), 0, 1000,
                                    [this](int) { return checkFrame(); });
    case Reflection:
    case Gloss: {
        const bool isUsed = id == Gloss ? material.usesGloss() : material.usesReflection();
        return m_rows->addCheckOption(id, isUsed, false, [this](int) { enableRows(); });
    }
    case DiffuseName:
        return m_rows->addFileOption(id, framesOf(material), choice, [this](int) { return checkDiffuse(); });
    }
    for (const Layer& layer : layers)
        if (id == layer.file)
            return m_rows->addFileOption(id, nameOf((material.*layer.get)()), choice,
                                         [this](int file) { return checkLayer(file); });
    for (const auto& [row, type] : blendings)
        if (id == row)
            return m_rows->addCheckOption(id, material.getBlendType() == type, true,
                                          [this](int chosen) { chooseBlending(chosen); });
    // The material being filled is already in m_materials, so the size is 1 during the first one
    // only. With three materials it goes 1, 2, 3, and each button is added once.
    for (const auto& [row, event] : refreshButtons)
        if (id == row && m_materials.size() == 1) return m_rows->addButtonOption(id, "Refresh", event);
    exchange(list, id, material);
}

bool KV_MaterialPropertiesDlg::createOptions(KV_PropertyViewer& viewer) {
    m_rows = &viewer.accessList();
    for (const auto& [label, id] : rows)
        if (id == Header)
            m_rows->addHeader(label);
        else if (id == Separator)
            m_rows->addSeparator();
        else
            m_rows->addRow(label, id);

    // The sheet is a member of its command and is used again at the next opening, so everything
    // gathered from the last selection has to go first.
    m_materials.clear();
    // Back to all = true and any = false, the neutral start for the "and" and "or" in Scales::add.
    // INT_MAX does the same for the minimum of the frames.
    m_diffuseScale = m_lightScale = m_detailScale = {};
    m_hasPlainDiffuse = false;
    m_frames = INT_MAX;
    KV_MaterialController& controller = *MFC_KavroDoc::getActive()->getMaterialController();
    for (KV_MatIterator at = controller.getSelectedMaterials(); !at.end(); ++at) {
        KV_Material& material = **at;
        // Has to come before fill, which looks at the size of this list.
        m_materials.emplace_back(&material);
        for (const auto& row : rows) fill(row.id, material); // in the order in which Tab goes through them
        m_diffuseScale.add(material.isDiffuseScaleSet());
        m_lightScale.add(material.isLightScaleSet());
        m_detailScale.add(material.isDetailScaleSet());
        const std::vector<KV_Texture*>& frames = material.getDiffuseTextures();
        // Materials with 4 and 2 frames leave 2, so the rows offer frames 0 and 1, which both
        // have.
        m_frames = std::min(m_frames, static_cast<int>(frames.size()));
        // The first frame speaks for the material. One without a diffuse texture has an empty
        // name, which is no DDS name, and so counts as plain.
        if (!KV_isDdsName(frames.empty() ? CString() : nameOf(frames.front()))) m_hasPlainDiffuse = true;
    }
    // Waits until the last material is in, since scales, frames and plain pictures are known for
    // the whole selection only now.
    enableRows();
    viewer.accessDialog().SetWindowText("Material properties");
    readLayout("Material");
    return true;
}

// -------------------------------------------------------------------------------------------------- applying

// Everything is checked, and loaded, before anything changes.
bool KV_MaterialPropertiesDlg::canApply(const std::set<KV_Material*>& materials,
                                        KV_MaterialTextures& textures) const {
    // The name was checked when it was entered, but the category may have changed since.
    if (m_rows->isEdited(Name) && !checkName()) return false;
    // A texture that is in the list already is taken as it is. Otherwise load reads it, and shows
    // the message itself if that fails.
    const auto isThere = [&](const CString& file, const char* layer) {
        return textures.get(file) || textures.load(file, layer);
    };
    CString text;
    for (const Layer& layer : layers) {
        // Edited also means that the row gives one text for all materials; without one, the
        // textures they already have are looked at below.
        const bool isEdited = m_rows->isEdited(layer.file) && m_rows->getTextOption(layer.file, text);
        if (isEdited && !text.IsEmpty() && !isThere(text, layer.name)) return false;
        // A layer that is switched off may lack a file. Gloss lies on top of reflection, so it
        // needs one only while both are on.
        if (!isOn(layer.use) || (layer.use == Gloss && !isOn(Reflection))) continue;
        const auto lacksIt = [&](const KV_Material* material) { return !(material->*layer.get)(); };
        // An edited row answers for all materials by its text. Otherwise each material must have a
        // texture of its own: if reflection is on for two and one has none, the sheet is refused.
        if (isEdited ? !text.IsEmpty() : std::ranges::none_of(materials, lacksIt)) continue;
        text.Format("Error setting %s texture file, file name is empty", layer.name);
        AfxMessageBox(text);
        return false;
    }
    // No edit, or no common text, leaves the frames alone. all_of stops at the first file that
    // fails, so there is one message and not one for each frame.
    return !m_rows->isEdited(DiffuseName) || !m_rows->getTextOption(DiffuseName, text) ||
           std::ranges::all_of(KV_splitFileNames(text),
                               [&](const CString& file) { return isThere(file, "diffuse"); });
}

// Writes the edited rows into one material, be it a trial copy or the real one. canApply must have
// succeeded with the same textures, because files are merely looked up here and no longer loaded.
void KV_MaterialPropertiesDlg::change(KV_Material& material, const KV_MaterialTextures& textures) const {
    // For layers that are new to it; files do not hold it.
    material.setDefaultScale(
        static_cast<int>(MFC_KavroDoc::getActive()->getPreferences()->getDefaultUVScale()));
    CString text;
    if (m_rows->isEdited(Name) && m_rows->getTextOption(Name, text) && text != material.name()) {
        material.editName() = text;
        // A material outside any category has no neighbours to clash with and keeps the text as it
        // was entered.
        if (material.getParent())
            material.getParent()->setUniqueName(&material, false); // several cannot share one
    }
    // chooseBlending edits all these rows at once, so being edited is not enough: the type comes
    // from the row that is on.
    for (const auto& [id, type] : blendings)
        if (m_rows->isEdited(id) && isOn(id)) material.setBlendType(type);

    if (m_rows->isEdited(DiffuseName) && m_rows->getTextOption(DiffuseName, text) &&
        text != framesOf(material)) {
        std::vector<KV_Texture*> frames;
        for (const CString& file : KV_splitFileNames(text)) frames.push_back(textures.get(file));
        // A first picture brings its default scale. Once the mark is set, later pictures leave the
        // scale alone, so one chosen by hand survives a change of texture.
        if (!material.isDiffuseScaleSet()) {
            double width = 1, height = 1;
            frames.front()->getDefaultScale(width, height,
                                            MFC_KavroDoc::getActive()->getPreferences()->getDefaultUVScale());
            material.setTiles(width, height, true);
            material.markDiffuseScale(true);
        }
        material.setDiffuseTextures(frames);
        // Follows the blendings above on purpose: a first frame that is no DDS file overrules an
        // alpha blending picked in the same go.
        if (material.isAlpha() && !KV_isDdsName(frames.front()->name())) material.setBlendType(BLEND_NONE);
        // With visible frame 5 and a new list of 3 frames, the index would point past the end, so
        // it starts again at 0.
        if (material.getVisibleFrame() >= static_cast<int>(frames.size())) material.setVisibleFrame(0);
    }
    for (const Layer& layer : layers) {
        // An edited row that is empty goes on and takes the texture away; one without a common
        // text leaves each material its own.
        if (!m_rows->isEdited(layer.file) || !m_rows->getTextOption(layer.file, text)) continue;
        (material.*layer.set)(text.IsEmpty() ? nullptr : textures.get(text));
        // Without the mark, checkLayer offers a default scale again for the next texture.
        // Reflection and gloss have no scale to forget.
        if (text.IsEmpty() && layer.file == LightName) material.markLightScale(false);
        if (text.IsEmpty() && layer.file == DetailName) material.markDetailScale(false);
    }
    int frame;
    // The count is this material's own, as others may have more frames. With no diffuse texture
    // the limit is 1, so frame 0 still passes.
    if (m_rows->isEdited(VisibleFrame) && m_rows->getIntOption(VisibleFrame, frame) &&
        frame < std::max(static_cast<int>(material.getDiffuseTextures().size()), 1))
        material.setVisibleFrame(frame);
    // Comes after the textures, so getTiles returns the default scale that may just have been set,
    // and sizes from the rows go on top of it.
    KV_OptionExchange list(*m_rows, KV_OptionExchange::Apply);
    for (const auto& row : rows) exchange(list, row.id, material);
    material.createThumbnail();
}

bool KV_MaterialPropertiesDlg::applyOptions(KV_PropertyViewer& viewer) {
    const std::set<KV_Material*> materials = livingMaterials();
    // With no material left, or no row edited, there is nothing to do, which counts as success.
    if (materials.empty() || !m_rows->isEdited()) return true;
    // Declared before the trials and so destroyed after them. Textures that only a trial held are
    // free by then, and the destructor takes them out of the list again.
    KV_MaterialTextures textures(*MFC_KavroDoc::getActive()->accessTextures());
    if (!canApply(materials, textures)) return false;
    // OK after "Apply" has nothing new, for which prefabs would be saved once more.
    std::vector<std::unique_ptr<KV_Material>> trials; // which hold on to the textures
    // Makes the change on a copy and compares. none_of stops at the first material that would
    // differ, so the rest get no trial.
    const auto changes = [&](const KV_Material* material) {
        KV_Material& trial = *trials.emplace_back(std::make_unique<KV_Material>());
        trial.copyProperties(material);
        change(trial, textures);
        return !isSame(*material, trial);
    };
    if (std::ranges::none_of(materials, changes)) return true;
    auto* undo = dynamic_cast<KV_MaterialPropertiesUndo*>(viewer.getUndoRecord());
    KV_MaterialStep step;
    // Nothing has been changed up to here, so a refusal leaves the materials as they were.
    if (!step.begin(materials, undo->command)) return false;

    // What these are before belongs to a step of its own.
    if (viewer.isRecordPushed() && step.changesPrefabs()) {
        // The next record starts empty with the same command. The pointer has to be fetched again,
        // or keep would go on writing to the old one.
        viewer.setUndoRecord(undo->createNext());
        undo = dynamic_cast<KV_MaterialPropertiesUndo*>(viewer.getUndoRecord());
    }
    KV_MaterialRedraw redraw;
    for (KV_Material* material : m_materials) { // in the order in which they get their names
        if (!materials.count(material)) continue;
        // The copy must be taken before change, as it serves the comparison, the redraw and the
        // undo record.
        auto before = std::make_unique<KV_Material>();
        before->copyProperties(material);
        change(*material, textures);
        // A material that comes out the same is left out of the record, so undo doesn't touch it.
        if (isSame(*before, *material)) continue;
        redraw.add(*before, *material);
        // After a second "Apply" on the same record, keep holds on to the first copy, so one undo
        // goes back to the state before both.
        undo->keep(material, std::move(before));
    }
    redraw.run();
    viewer.pushRecord();
    step.end();
    if (step.changesPrefabs()) MFC_KavroDoc::getActive()->accessSelection()->clear();
    return true;
}
