/*
 * Keeps the one open game database and settles which spelling of a record name a level should use.
 * The constructor copies record names into sets, and the checks search those sets. A name that its
 * set lacks goes to the host's callback, if one is installed; the answer is kept per set and name,
 * and its uses are counted until takeRemaps() hands them over. The callback is static and outlasts
 * a change of database, while the answers go with their instance.
 */
#include "scenedoc/document/SharedDB.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Text.h"
#include "scenedoc/document/Scenedoc.h"

KV_SharedDB* KV_SharedDB::m_pSharedDatabase = nullptr;
KV_SharedDB::RemapNameCallback KV_SharedDB::m_remapName;

KV_SharedDB::KV_SharedDB(const std::string& directory, bool open) : X_SharedDB(directory, open) {
    fillItemNameSets();
}

KV_SharedDB* KV_SharedDB::createInstance() {
    const CString path = KV_Scenedoc::instance()->getSharedDBPath();
    try {
        return openInstance(path.GetString());
    } catch (R_Exception* error) {
        AfxMessageBox(R_STR("Unable to create shared database from location %s\n\nDetails:\n%s",
                            platform::shownName(path).c_str(), error->getErrorMessage()));
    } catch (const std::exception&) {
        AfxMessageBox(
            R_STR("Unable to create shared database from location %s", platform::shownName(path).c_str()));
    }
    return nullptr;
}

KV_SharedDB* KV_SharedDB::openInstance(const std::string& directory) {
    R_File::setArchiveHandling(0);
    // The constructor may throw, so the present instance is deleted only once the new one is
    // complete.
    auto* const opened = new KV_SharedDB(directory, true);
    deleteInstance();
    return m_pSharedDatabase = opened;
}

void KV_SharedDB::deleteInstance() {
    delete m_pSharedDatabase;
    m_pSharedDatabase = nullptr;
}

void KV_SharedDB::setRemapNameCallback(RemapNameCallback callback) { m_remapName = std::move(callback); }

void KV_SharedDB::fillItemNameSets() {
    const auto fill = [](Names& names, const auto* container) {
        for (const auto& record : *container) names.insert(record.getName().c_str());
    };
    fill(cameraPaths, getCameraPathContainer());
    fill(graphicNovelPages, getGraphicNovelPageContainer());
    fill(levels, getLevelContainer());
    fill(messageBatches, getMessageBatchContainer());
    fill(music, getMusicContainer());
    fill(particles, getParticleContainer());
    fill(projectiles, getProjectileContainer());
    fill(soundCategories, getSoundCategoryContainer());
    fill(weapons, getWeaponContainer());
    fill(skins, getSkinContainer());
    fill(soundEnvironments, getSoundEnvironmentContainer());
    fill(levelItems, getLevelItemContainer());
    fill(storyEvents, getStoryEventContainer());
    fill(flares, getFlareContainer());
    fill(physicalMaterials, getPhysicalMaterialContainer());

    // Only the first skeleton is read; without one both bone sets stay empty.
    if (const X_SharedDBSkeleton* skeleton = getSkeletonContainer()->get(0)) {
        for (int i = 0; i < skeleton->getOneHandedUpperBodyBoneCount(); ++i)
            upperBodyBones.insert(skeleton->getOneHandedUpperBodyBoneName(i).c_str());
        for (int i = 0; i < skeleton->getOneHandedLowerBodyBoneCount(); ++i)
            lowerBodyBones.insert(skeleton->getOneHandedLowerBodyBoneName(i).c_str());
    }

    for (const X_SharedDBSkin& skin : *getSkinContainer())
        for (const auto& [name, index] : skin.getAnimationContainer()->getReferenceMap()) {
            // The reference map is keyed by numbers into a name pool that all animation containers
            // share, so each must be turned into text before its prefix can be tested.
            const R_StringI text = X_SharedDBAnimationContainer::sm_ReferenceNamePool.getString(name);
            if (text.starts_with("use_")) useAnimations.insert(text);
        }
    // Added even when no skin has a use animation, so this name always passes the check.
    useAnimations.insert("Default");
}

std::string KV_SharedDB::getDefaultPhysicalMaterial() const {
    const X_SharedDBPhysicalMaterial* first = getPhysicalMaterialContainer()->get(0);
    return first ? first->getName() : std::string();
}

std::string KV_SharedDB::getCheckedSharedDBName(KV_EntityTypeId kind, const std::string& name) const {
    switch (kind) {
    case KV_TYPE_MESH:
    case KV_TYPE_TRI_MESH:
        return check(physicalMaterials, "physical material", name);
    case KV_TYPE_ITEM:
        return check(levelItems, "item", name);
    case KV_TYPE_ENEMY:
        return check(skins, "skin", name);
    case KV_TYPE_FLARE:
        return check(flares, "flare", name);
    case KV_TYPE_LEVEL:
    case KV_TYPE_PREFAB:
    case KV_TYPE_FSM:
    case KV_TYPE_TRIGGER:
    case KV_TYPE_WAYPOINT:
    case KV_TYPE_JUMPPOINT:
    case KV_TYPE_DYN_POINTLIGHT:
    case KV_TYPE_POLYGON_GROUP:
    case KV_TYPE_RADIOSITY_LIGHT:
    case KV_TYPE_PORTAL:
    case KV_TYPE_PREFAB_CONTENT:
    case KV_TYPE_PLAYER:
    case KV_TYPE_AI_NODE:
    case KV_TYPE_VOL_LIGHTING_BOX:
        break;
    }
    // Reached by the kinds that have no set of names to be checked against.
    return name;
}

std::string KV_SharedDB::getCheckedUseAnimName(const std::string& name) const {
    return check(useAnimations, "use animation", name);
}

// The kind ends up in a Remap as a bare pointer, so it has to be a string that outlives the map,
// such as the literals passed above.
std::string KV_SharedDB::check(const Names& names, const char* kind, const std::string& name) const {
    // Older levels may have the name in UTF-8, as the database has it.
    const auto found = names.find(platform::storedText(name).c_str());
    if (found != names.end()) return found->c_str();
    if (!m_remapName || name.empty()) return name;
    // A level may name a record a hundred times: the host is asked once.
    const std::pair key(&names, R_StringI(name.c_str()));
    // The set is part of the key because the same text may be unknown both as a skin and as an
    // item, and each needs its own answer.
    auto answer = m_remaps.find(key);
    if (answer == m_remaps.end()) {
        // Meanwhile the host may take what has been answered so far.
        const std::string chosen = m_remapName(kind, name, names);
        // An empty answer is stored as the name itself, so even a name that stays is not asked for
        // at each use.
        answer = m_remaps.emplace(key, Remap{kind, name, chosen.empty() ? name : chosen, 0}).first;
    }
    ++answer->second.count;
    return answer->second.to;
}

// Three uses of a replaced name give a count of 3 here; with two more uses the next call reports
// 2, and with none it leaves the name out. Answers that changed nothing are erased first.
std::vector<KV_SharedDB::Remap> KV_SharedDB::takeRemaps() {
    std::erase_if(m_remaps, [](const auto& entry) { return entry.second.to == entry.second.from; });
    std::vector<Remap> used;
    for (auto& [name, remap] : m_remaps)
        if (remap.count > 0) {
            used.push_back(remap);
            remap.count = 0;
        }
    return used;
}
