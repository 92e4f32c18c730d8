/*
 * Loads a model script and makes the lights found in it. The loader reports lights and
 * surroundings through static callbacks, which are hooked up only while PSE_importModel runs.
 * LightCallback builds the lights as the records arrive, ties animations to them by name, and
 * afterwards moves those whose parent was not a known light to their meshes. The result owns model
 * and lights together, and the preview plays the lights later through animate.
 */
#include "particles/sparkedit/preview/ModelImport.h"

#include "bedrock/File.h"
#include "bedrock/Script.h"
#include "models/qm2/Loader.h"
#include "particles/sparkedit/dialogs/SelectString.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"

#include <algorithm>

// --------------------------------------------------------------------------------------------------- lights

template <class Light, class Animation, class Record>
Light& LightCallback::add(Lights<Light, Animation>& lights, const Record& record) {
    // Each light has its own allocation, so the plain pointers to it in the name map and in the
    // scene stay good while the vector grows.
    Light& light = *lights.emplace_back(std::make_unique<Light>(), nullptr).light;
    light.setName(record.node.name.c_str());
    light.setObjectMatrix(record.node.transform);
    light.setColor(record.color * record.multiplier);
    const QM2::NodeChunk& node = record.node;
    // Finds just the lights that came earlier. The new one is entered after the search, so it
    // cannot become its own parent.
    const auto parent = node.hasParent ? m_lightsByName.find(node.parentName) : m_lightsByName.end();
    const bool hangsOnLight = parent != m_lightsByName.end();
    light.addTo(hangsOnLight ? parent->second : &m_root);
    // The parent may be a mesh, which can be looked up only once the model is complete; until then
    // the light hangs on the root.
    if (node.hasParent && !hangsOnLight) m_lightsOfOthers.emplace_back(&light, node.parentName);
    // With two lights of one name the first keeps the entry, and later children hang on that one.
    m_lightsByName.try_emplace(node.name, &light);
    return light;
}

void LightCallback::operator()(const QM2::SpotLightChunk& record) {
    P_SpotLight& light = add(m_spotLights, record);
    light.setFalloffRange(record.attenuationEnd);
    light.setFalloffAngle(record.fallOffAngle);
    light.setHotspotAngle(record.hotSpotAngle);
}

void LightCallback::operator()(const QM2::DirectionalLightChunk& record) { add(m_directionalLights, record); }

void LightCallback::operator()(const QM2::PointLightChunk& record) {
    add(m_pointLights, record).setFalloffRange(record.attenuationEnd);
}

template <class Light, class Animation, class Record>
void LightCallback::attach(Lights<Light, Animation>& lights, const Record& record) {
    auto animation = std::make_unique<Animation>(record);
    // Searches lights of the same kind that are there already, and takes the first of that name.
    // An animation that finds none is dropped.
    const auto found = std::ranges::find_if(lights, [&](const auto& entry) {
        return animation->getAnimationTargetName() == entry.light->getName();
    });
    if (found != lights.end()) found->animation = std::move(animation);
}

void LightCallback::placeAtMeshes(const QM2::QM_ObjectAnimation& model) {
    // Puts the mesh's placing on top of the light's own: without rotation or scale, a light at (0,
    // 2, 0) whose mesh stands at (10, 0, 0) goes to (10, 2, 0). A name that fits no mesh leaves
    // the light where it is.
    for (const auto& [light, parent] : m_lightsOfOthers)
        if (const P_VirtualObject* const mesh = model.getMeshByNameCaseSensitive(parent))
            light->setObjectMatrix(light->getObjectMatrix() * mesh->getObjectToWorldMatrix());
}

// `seconds` is the time since the start, not a step: the preview passes the effect's age.
void LightCallback::animate(float seconds) {
    const auto play = [seconds](const auto& lights) {
        for (const auto& [light, animation] : lights)
            if (animation) animation->animate(light.get(), seconds);
    };
    play(m_pointLights);
    play(m_directionalLights);
    play(m_spotLights);
}

// --------------------------------------------------------------------------------------------------- import

namespace {

// What a model's lights would move by. In the preview they stand.
class ObjectKeyframeAnimationCallback : public QM2::QM_ObjectKeyframeAnimationCallback {
    void operator()(int, QM2::QM_KeyframeAnimation*) override {}
};

// The library calls these back for as long as this lives.
class Callbacks {
public:
    Callbacks(LightCallback& lights, EnvironmentCallback& environment) {
        QM2::QM_Loader::setLightCallback(&lights);
        QM2::QM_Loader::setEnvironmentCallback(&environment);
        QM2::QM_ObjectAnimation::setKeyframeAnimationCallback(&m_keyframes);
    }
    // Clears the hooks instead of restoring earlier ones, so two of these must not live at once.
    ~Callbacks() {
        QM2::QM_ObjectAnimation::setKeyframeAnimationCallback(nullptr);
        QM2::QM_Loader::setLightCallback(nullptr);
        QM2::QM_Loader::setEnvironmentCallback(nullptr);
    }
    Callbacks(const Callbacks&) = delete;
    Callbacks& operator=(const Callbacks&) = delete;

private:
    ObjectKeyframeAnimationCallback m_keyframes;
};

// The first one when the user does not choose.
CString chooseBlock(const R_Script& script) {
    // Cancelling the dialog gives the first block as well, and a script without blocks gives an
    // empty name.
    std::vector<CString> names;
    for (unsigned i = 0; i < script.count(); ++i) names.emplace_back(script.getBlockName(i));
    if (names.size() > 1) {
        CDlgSelectString dialog("Select QM Object Block", names);
        if (dialog.DoModal() == IDOK) return dialog.selected;
    }
    return names.empty() ? CString() : names.front();
}

} // namespace

std::unique_ptr<PSE_ImportedModel> PSE_importModel(CString& script, CString& block, P_ObjectContainer& root,
                                                   EnvironmentCallback& environment) {
    if (script.IsEmpty()) return nullptr;
    // Made complete before the directory changes below, as a relative name would then point
    // elsewhere.
    const R_String path = R_File::getFullPathName(script);
    if (!R_File::exists(path.c_str())) {
        CString text;
        text.Format("QM script doesn't exist:\n\"%s\"\nImport again.", platform::shownName(path).c_str());
        AfxMessageBox(text);
        // The caller sees from the emptied text that the names have changed.
        script.Empty();
        return nullptr;
    }
    R_String folder;
    R_File::getPath(path.c_str(), folder);
    const R_FileDirectoryChange filesAreNamedFromTheScript(folder);
    R_Script blocks(path.c_str());
    if (block.IsEmpty()) block = chooseBlock(blocks);

    auto imported = std::make_unique<PSE_ImportedModel>(root);
    // Declared after `imported`, so that when construct throws the hooks are gone before the
    // lights they point to.
    const Callbacks callbacks(imported->lights, environment);
    imported->model.construct(&blocks, block, nullptr, true);
    // Needs the meshes, so it follows construct. It comes before addTo, while their world matrices
    // do not yet contain the placing of `root`, which the lights get from hanging there.
    imported->lights.placeAtMeshes(imported->model);
    imported->model.addTo(&root);
    return imported;
}
