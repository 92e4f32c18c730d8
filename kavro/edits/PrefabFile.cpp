/*
 * Picks the names that begin with "pre_" from a state machine, and tests and writes the files that
 * hold a prefab's content. Writing first gathers the materials and lightmaps that the content
 * uses, because these go into the file ahead of the entities. The fields have no labels, so
 * KV_PrefabRefresh::read() must take them in the order in which they are written here.
 */
#include "kavro/edits/PrefabFile.h"

#include "bedrock/MemoryFile.h"
#include "kavro/edits/EntityCopy.h"
#include "kavro/framework/KavroDoc.h"
#include "platform/services/Files.h"
#include "scenedoc/document/PolygonValidator.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"

#include <algorithm>
#include <iterator>

// --- names

KV_PrefabNames::KV_PrefabNames(const E_FSM& fsm) {
    const auto take = [](E_FSM::Names& names, const E_FSM::Name& name) {
        if (name.starts_with("pre_")) names.insert(name);
    };
    for (const E_FSM::Name& name : fsm.getCustomStrings()) take(events, name);
    for (const E_FSM::Name& name : fsm.getStates()) take(states, name);
    for (const auto& [name, timer] : fsm.getTimers()) take(timers, name);
}

void KV_PrefabNames::load(R_MemoryFile& file) { file >> events >> states >> timers; }
void KV_PrefabNames::save(R_MemoryFile& file) const { file << events << states << timers; }

// What this has and the others lack: {pre_a, pre_b} without {pre_b} leaves {pre_a}. Events, states
// and timers are compared separately, so an event does not cancel a state of the same name.
KV_PrefabNames KV_PrefabNames::without(const KV_PrefabNames& others) const {
    KV_PrefabNames rest;
    const auto subtract = [](const E_FSM::Names& a, const E_FSM::Names& b, E_FSM::Names& out) {
        std::ranges::set_difference(a, b, std::inserter(out, out.end()));
    };
    subtract(events, others.events, rest.events);
    subtract(states, others.states, rest.states);
    subtract(timers, others.timers, rest.timers);
    return rest;
}

// --- files

bool KV_mayHoldPrefab(const char* path) {
    const std::optional<platform::FileInfo> info = platform::fileInfo(path);
    // An empty file counts like none, as there is nothing in it to lose.
    if (!info || info->size == 0) return true;
    try {
        R_MemoryFile file(path, R_MemoryFile::FileMethod);
        const R_MemoryFile::Chunk materials = file.takeChunk(), entities = file.takeChunk();
        // Just the outer frame is tested: two chunks of version 2 or later and nothing behind
        // them. What is inside is not read, so a prefab with damaged content still passes.
        return materials.getVersion() >= KV_PREFAB_MATERIALS_VERSION && entities.getVersion() >= 2 &&
               file.getRemaining() == 0;
    } catch (const R_Exception*) {
        return false;
    }
}

void KV_writePrefabFile(KV_LevelEntityPrefab& prefab, const char* path) {
    KV_Document& document = *MFC_KavroDoc::getActiveLevelDocument();
    KV_LevelEntity* const content = prefab.accessPrefabContent();
    KV_CopySets sets;
    if (content)
        content->visitTree([&](const KV_LevelEntity* entity) {
            collectEntityMaterials(entity, sets);
            collectEntityLightmapIDs(entity, sets);
        });
    // Exits and messages refer to what is written by its number in the whole level.
    KV_PolygonValidator::instance()->enumeratePolygons(&document, nullptr);
    document.accessLevel()->assignSavedIdentities();

    R_MemoryFile file(0x80000, path);
    file.createChunk(0, KV_PREFAB_MATERIALS_VERSION);
    document.saveDocumentVersion(file);
    saveTexturesToMemoryFile(file, document, sets);
    saveMaterialsToMemoryFile(file, document, sets);
    file.closeChunk();

    file.createChunk(0, KV_PREFAB_ENTITIES_VERSION);
    file << prefab.getName();
    saveLightmapsToMemoryFile(file, document, sets);
    // Without content a 0 takes the place of the children, so that the radius behind it is found
    // where the reader expects it.
    if (content)
        content->saveChildren(file);
    else
        file << 0u;
    file << prefab.getRadius();
    // This chunk comes last and may be absent; the reader peeks for it before it takes the names.
    if (prefab.hasFSM()) {
        file.createChunk(0, 1);
        KV_PrefabNames(*prefab.getFSM()).save(file);
        file.closeChunk();
    }
    file.closeChunk();
    file.waitForDisk();
    file.destruct();
}
