/*
 * Writes and reads the ".pse" record of an effect. The settings pass through exchange functions
 * that serve both directions, so the order of their arguments is the file format. Particles and
 * emitters come before the system, because emissions name them by place and loading looks them up
 * in lists already read. Loading fills a separate effect and hands it over at the end.
 */
#include "bedrock/File.h"
#include "particles/sparkedit/model/Configuration.h"
#include "particles/sparkedit/model/Records.h"

#include <unordered_map>

namespace {

// What stands before the objects, and after them.
template <class Effect, class Exchange> void exchangeStart(Effect& effect, Exchange exchange) {
    auto& runtime = effect.runtime;
    auto& preview = effect.preview;
    exchange(runtime.maximumParticles, runtime.visibilityLoss, runtime.visibilityLossStart,
             runtime.creationLoss, runtime.creationLossStart, runtime.space, runtime.whenFull,
             runtime.reserved, preview.gravity);
    exchange(preview.sceneScript, preview.objectScript, preview.sceneBlock, preview.objectBlock);
    exchange(preview.cameraFollows, preview.sceneLocked, preview.gravityAffectsSystem, preview.cameraDistance,
             preview.maximumFrameRate, preview.frontPlane, preview.backPlane, preview.timeScale);
    exchange(preview.objectOffset, preview.systemOffset, preview.systemRotation, preview.velocity,
             preview.cameraTarget);
    exchange(preview.reserved[0], preview.reserved[1]);
}

template <class Effect, class Exchange> void exchangeEnd(Effect& effect, Exchange exchange) {
    auto& runtime = effect.runtime;
    exchange(effect.preview.background);
    exchange(runtime.useKillBox, runtime.useKillRadius, runtime.killRadius, runtime.killBoxMinimum,
             runtime.killBoxMaximum);
    exchange(effect.preview.ambient);
}

void store(CArchive& archive, const PSE_NamedPart& part) {
    archive << PSE_NamedPartRecord << part.name << part.values[0] << part.values[1] << part.values[2];
}

void load(CArchive& archive, PSE_NamedPart& part) {
    PSE_readRecordStart(archive, PSE_NamedPartRecord);
    archive >> part.name >> part.values[0] >> part.values[1] >> part.values[2];
}

void countAllUses(PSE_Configuration& effect) {
    // Zeroed first, so that an object without emissions ends at 0 and repeated calls do not add
    // up.
    for (const auto& particle : effect.particles) particle->useCount = 0;
    for (const auto& emitter : effect.emitters) emitter->useCount = 0;
    for (const auto& emission : effect.system.emissions) {
        ++emission->particle->useCount;
        ++emission->emitter->useCount;
    }
}

// Emissions name an object by its list and its place there.
enum List { PARTICLES, EMITTERS };

template <class Object> void storeObjects(CArchive& archive,
                                          const std::vector<std::unique_ptr<Object>>& objects,
                                          std::unordered_map<const PSE_Base*, int>& places) {
    archive << int(objects.size());
    for (const auto& object : objects) {
        // The size before the insertion is the place: the first object gets 0, the next 1. This is
        // why each list needs a map of its own.
        places.emplace(object.get(), int(places.size()));
        object->store(archive);
    }
}

template <class Object> std::vector<std::unique_ptr<Object>> loadObjects(CArchive& archive) {
    std::vector<std::unique_ptr<Object>> objects;
    constexpr int smallestObject = 100;
    for (int count = PSE_readCount(archive, smallestObject); count > 0; --count)
        objects.emplace_back(std::make_unique<Object>())->load(archive);
    return objects;
}

template <class Object>
Object* loadReference(CArchive& archive, List expected, const std::vector<std::unique_ptr<Object>>& objects) {
    int list;
    unsigned place;
    archive >> list >> place;
    // With 3 objects the places 0 to 2 pass. A stored -1 turns into a huge unsigned number and is
    // refused, as is every place in an empty list. PSE_refuse must not return, or the next line
    // would reach outside the list.
    if (list != expected || place >= objects.size()) PSE_refuse(archive);
    return objects[place].get();
}

void loadSystem(CArchive& archive, PSE_Configuration& effect) {
    PSE_readRecordStart(archive, PSE_SystemRecord);
    effect.system.load(archive);
    constexpr int smallestEmission = 45;
    for (int count = PSE_readCount(archive, smallestEmission); count > 0; --count) {
        const int version = PSE_readRecordStart(archive, PSE_EmissionRecord);
        PSE_NamedPart part;
        load(archive, part);
        PSE_Particle* const particle = loadReference(archive, PARTICLES, effect.particles);
        PSE_ParticleEmitter* const emitter = loadReference(archive, EMITTERS, effect.emitters);
        // Version 1 stores no such number; its emissions count as enabled.
        int enabled = 1;
        if (version >= 2) archive >> enabled;
        PSE_Emission& emission = effect.addEmission(effect.system.emissions.size(), *particle, *emitter);
        emission.part = part;
        emission.enabled = enabled != 0;
    }
    load(archive, effect.system.group);
}

// While a document is written, what lies below its own folder is named from there: folders of pictures and
// the preview's models go with it to other places.
class FoldersFromDocument {
public:
    // For a document "C:\art\fire.pse" the folder is "C:\art\", 7 characters long. A picture
    // folder "C:\art\pictures" becomes "pictures", and "C:\art" itself becomes empty. Names
    // outside that folder stay whole.
    FoldersFromDocument(PSE_Configuration& effect, const CString& document) : m_effect(effect) {
        R_String folder; // with its separator; none for what is written into memory
        if (!document.IsEmpty()) R_File::getPath(document, folder);
        const int length = int(folder.size());
        for (const auto& particle : effect.particles) {
            CString& directory = particle->bitmapDirectory;
            // Kept for every particle, changed or not, so that the index in the destructor fits
            // both lists.
            m_directories.push_back(directory);
            if (length && !particle->containerBlock.IsEmpty() &&
                (directory + "\\").Left(length) == folder.c_str())
                directory = directory.GetLength() > length ? directory.Mid(length) : CString();
        }
        for (CString* const script : {&effect.preview.sceneScript, &effect.preview.objectScript})
            if (length && script->Left(length) == folder.c_str()) *script = script->Mid(length);
    }
    // Puts the full names back, also when writing throws. The list of particles must not change
    // while this object lives.
    ~FoldersFromDocument() {
        m_effect.preview = m_preview;
        for (std::size_t i = 0; i < m_directories.size(); ++i)
            m_effect.particles[i]->bitmapDirectory = m_directories[i];
    }
    FoldersFromDocument(const FoldersFromDocument&) = delete;
    FoldersFromDocument& operator=(const FoldersFromDocument&) = delete;

private:
    PSE_Configuration& m_effect;
    // Initialized before the constructor's body shortens the scripts, so it holds the full names.
    // It has to stay below m_effect, from which it is copied.
    const PSE_PreviewSettings m_preview = m_effect.preview;
    std::vector<CString> m_directories;
};

} // namespace

void PSE_Configuration::store(CArchive& archive) {
    // Must come first, because each object writes its useCount into its record.
    countAllUses(*this);
    // Has to live until the objects are written, since their records take the shortened folders.
    const FoldersFromDocument folders(*this, archive.GetFile()->GetFilePath());
    archive << PSE_ConfigurationRecord;
    exchangeStart(*this, PSE_storeInto(archive));
    std::unordered_map<const PSE_Base*, int> particlePlaces, emitterPlaces;
    storeObjects(archive, particles, particlePlaces);
    storeObjects(archive, emitters, emitterPlaces);

    archive << PSE_SystemRecord;
    system.store(archive);
    archive << int(system.emissions.size());
    for (const auto& emission : system.emissions) {
        archive << PSE_EmissionRecord;
        ::store(archive, emission->part);
        // at() throws when an emission points to an object that is in neither list, so no wrong
        // place gets into the file.
        archive << int(PARTICLES) << particlePlaces.at(emission->particle) << int(EMITTERS)
                << emitterPlaces.at(emission->emitter) << int(emission->enabled);
    }
    ::store(archive, system.group);
    exchangeEnd(*this, PSE_storeInto(archive));
}

void PSE_Configuration::load(CArchive& archive, bool importBitmaps, CString* bitmapErrors) {
    PSE_Configuration loaded;
    PSE_readRecordStart(archive, PSE_ConfigurationRecord);
    exchangeStart(loaded, PSE_loadFrom(archive));
    loaded.particles = loadObjects<PSE_Particle>(archive);
    loaded.emitters = loadObjects<PSE_ParticleEmitter>(archive);
    loadSystem(archive, loaded);
    exchangeEnd(loaded, PSE_loadFrom(archive));
    if (importBitmaps) {
        R_String folder;
        R_File::getPath(archive.GetFile()->GetFilePath(), folder);
        // Names that were shortened on saving count from the document's folder, so this has to
        // stand before the scripts are completed and the pictures imported.
        const R_FileDirectoryChange namesCountFromHere(folder);
        for (CString* const script : {&loaded.preview.sceneScript, &loaded.preview.objectScript})
            if (!script->IsEmpty()) *script = R_File::getFullPathName(*script);
        CString errors;
        for (const auto& particle : loaded.particles) particle->importBitmapsAgain(errors);
        if (!errors.IsEmpty()) errors = "Bitmap loading errors:\r\n" + errors;
        if (bitmapErrors) *bitmapErrors = errors;
    }

    // The counts in the file were skipped on reading, so they are made here from the emissions.
    countAllUses(loaded);
    runtime = loaded.runtime;
    preview = loaded.preview;
    // Named with its class, so no override in PSE_System runs; emissions and group are handed over
    // separately below. The curves are written in place, and windows that point to them stay
    // valid.
    system.PSE_Element::assign(loaded.system);
    system.emissions = std::move(loaded.system.emissions);
    system.group = loaded.system.group;
    // Moving the lists does not move the objects, so the pointers in the emissions still fit. The
    // previous particles and emitters are destroyed here, and pointers to them end with them.
    particles = std::move(loaded.particles);
    emitters = std::move(loaded.emitters);
}
