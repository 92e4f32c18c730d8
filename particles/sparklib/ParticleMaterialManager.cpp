/*
 * Turns the pictures that particle sets carry into material entries that sets can share. While a
 * set is read, its Requests look up or decode each picture and note the place that wants an entry.
 * Afterwards combine fills all places, from the group of an earlier set if that has every entry,
 * or else from a new group with new textures. Groups hold their entries weakly, so an entry goes
 * with the last particle definition that uses it, while pictures stay until forgetUnusedPictures.
 */
#include "particles/sparklib/ParticleMaterialManager.h"

#include "bedrock/MemoryFile.h"
#include "outside/enginecore/materials/MaterialHelpers.h"
#include "particles/sparklib/SetPicture.h"

#include <algorithm>
#include <set>
#include <string_view>

bool PS_ParticleMaterialManager::sm_saveCombinedImages = false;
std::string PS_ParticleMaterialManager::sm_savePath;

// Weak, so that the manager goes when the last holder of what get returned lets go of it.
static std::weak_ptr<PS_ParticleMaterialManager> current;

std::shared_ptr<PS_ParticleMaterialManager> PS_ParticleMaterialManager::get() {
    std::shared_ptr<PS_ParticleMaterialManager> manager = current.lock();
    if (!manager) current = manager = std::make_shared<PS_ParticleMaterialManager>();
    return manager;
}

void PS_ParticleMaterialManager::flushMaterialLoadCache() {
    // Only the images go. The map elements stay, as entries refer to them and find compares
    // pictures by address.
    if (const auto manager = current.lock())
        for (auto& [key, picture] : manager->m_pictures) picture.image.reset();
}

void PS_ParticleMaterialManager::forgetUnusedPictures() {
    const auto manager = current.lock();
    if (!manager) return;
    std::set<const PS_Picture*> used;
    for (const Group& group : manager->m_groups)
        for (const auto& [name, place] : group)
            if (const auto entry = place.lock()) used.insert({entry->color, entry->alpha});
    // Requests that are not combined yet belong to no group, so their pictures would count as
    // unused: call this only between loads. A null alpha among the used ones matches no element.
    std::erase_if(manager->m_pictures, [&](const auto& picture) { return !used.contains(&picture.second); });
}

// One that the device cannot draw stays without layers; the log tells of it.
static void take(P_Material& target, P_Material* made) {
    if (made) target = *made;
    P_MaterialHelpers::freeMaterial(made);
}

PS_ParticleMaterialManager::PS_ParticleMaterialManager() {
    constexpr auto Filter = P_Material::FILTER_BILINEAR_MIPMAPPED;
    // The blend mode's number is the index, so it must stay within the array.
    const auto at = [this](PS_BlendMode mode) -> P_Material& { return m_templates[int(mode)]; };
    take(at(PS_BlendMode::Alpha),
         P_MaterialHelpers::makeParticleTextureTransparent(Filter, true, false, true));
    take(at(PS_BlendMode::AlphaTest),
         P_MaterialHelpers::makeParticleTextureTransparent(Filter, true, true, true));
    take(at(PS_BlendMode::Additive), P_MaterialHelpers::makeParticleAdditiveTexture(Filter));
    for (const PS_BlendMode mode : {PS_BlendMode::Alpha, PS_BlendMode::AlphaTest, PS_BlendMode::Additive})
        at(mode).disableLighting();

    P_Material& multiplicative = at(PS_BlendMode::Multiplicative);
    multiplicative.init(1, 1);
    multiplicative.addTextureLayer(0, 0, P_Material::BLENDING_MULTIPLY, P_Material::FILTER_DEFAULT,
                                   P_Material::ADDRESS_WRAP);
    multiplicative.complete();

    for (P_Material& material : m_templates) {
        material.setDepthBufferMode(P_Material::DEPTH_TEST); // particles do not hide each other
        material.setDetailOffset(0.001f);
    }
}

// The pictures of a set while it is read

const PS_Picture* PS_ParticleMaterialManager::getPicture(const std::string& name,
                                                         const std::vector<char>& bytes) {
    const std::size_t hash = std::hash<std::string_view>()({bytes.data(), bytes.size()});
    // A new key makes an element without an image, and a flushed one has none either, so both are
    // decoded below. After a flush the picture keeps its address, and older entries still match
    // it. The map does not move its elements, so the returned pointer stays good while others are
    // added.
    PS_Picture& picture = m_pictures[{name, bytes.size(), hash}];
    if (!picture.image)
        picture.image =
            std::make_unique<const G_Image>(PS_decodePicture(name, bytes.data(), unsigned(bytes.size())));
    picture.name = name;
    return &picture;
}

const PS_Picture* PS_ParticleMaterialManager::Requests::readPicture(R_MemoryFile& file) {
    std::string name;
    file >> name;
    const unsigned size = file.readCount();
    // A size of zero stands for the picture of that name that came earlier in the same set. If
    // none came, the file is in error.
    if (!size) {
        const auto found = m_carried.find(name);
        if (found == m_carried.end()) file.throwDataError();
        return found->second;
    }
    m_bytes.resize(size);
    file.read(m_bytes.data(), size);
    return m_carried[name] = m_manager.getPicture(name, m_bytes);
}

void PS_ParticleMaterialManager::Requests::read(R_MemoryFile& file, PS_BlendMode blendMode, Entry& place) {
    // The colour picture lies first in the file, and an alpha picture follows only for blend modes
    // that have one, so the reads must keep this order.
    const PS_Picture* const color = readPicture(file);
    m_requests.push_back(
        {&place, blendMode, color, PS_hasAlphaPictures(blendMode) ? readPicture(file) : nullptr});
}

// Entries

std::shared_ptr<PS_MaterialEntry> PS_ParticleMaterialManager::find(const Group& group,
                                                                   const Requests::Request& request) {
    for (auto [at, end] = group.equal_range(request.color->name); at != end; ++at) {
        std::shared_ptr<PS_MaterialEntry> entry = at->second.lock();
        if (entry && entry->blendMode == request.blendMode && entry->color == request.color &&
            entry->alpha == request.alpha)
            return entry;
    }
    return nullptr;
}

// Gives every request its entry, or none when one is missing.
bool PS_ParticleMaterialManager::share(const Group& group, const std::vector<Requests::Request>& requests) {
    // The entries are gathered first, and the places are written only once all were found. A
    // failed try thus leaves the places alone for the next group.
    Entries entries;
    for (const Requests::Request& request : requests) {
        entries.push_back(find(group, request));
        if (!entries.back()) return false;
    }
    for (std::size_t i = 0; i < requests.size(); ++i) *requests[i].place = std::move(entries[i]);
    return true;
}

void PS_ParticleMaterialManager::Requests::combine(const char* fileName) {
    std::vector<Group>& groups = m_manager.m_groups;
    // Expired entries go first, and with them the groups that nobody uses any more, so that the
    // list does not grow with each set that was ever loaded.
    std::erase_if(groups, [](Group& group) {
        std::erase_if(group, [](const auto& entry) { return entry.second.expired(); });
        return group.empty();
    });
    for (const Group& group : groups)
        if (share(group, m_requests)) return;

    Group group;
    Entries entries;
    for (const Request& request : m_requests) {
        // Equal requests get one entry: three frames with the same pictures and blend mode make
        // one entry and fill three places. The lookup works because the entries vector keeps the
        // new ones alive.
        if (find(group, request)) continue;
        entries.push_back(std::make_shared<PS_MaterialEntry>(
            PS_MaterialEntry{request.color, request.alpha, request.blendMode, nullptr, 0, 0, 0, 0}));
        group.emplace(request.color->name, entries.back());
    }
    m_manager.makeTextures(entries, fileName);
    // Now the places own the entries, and the group only watches them. If makeTextures throws, no
    // place was filled and no group was added.
    share(group, m_requests);
    groups.push_back(std::move(group));
}
