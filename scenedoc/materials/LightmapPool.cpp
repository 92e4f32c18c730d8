/*
 * Owns lightmaps by id together with the tone curve that goes with them. Lightmaps are made on
 * demand, counted by the surfaces that use them and destroyed when the count runs out, so a plain
 * pointer from the pool lasts only as long as its entry. A record holds the lightmaps first and
 * the curve after them, and loading replaces the lightmaps that were there.
 */
#include "scenedoc/materials/LightmapPool.h"

#include "bedrock/MemoryFile.h"
#include "platform/mfc/MessageBox.h"
#include "platform/mfc/String.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/materials/LightmapMapping.h"

#include <algorithm>

KV_LightmapPool& KV_LightmapPool::operator=(const KV_LightmapPool& other) {
    std::map<std::uint32_t, std::unique_ptr<KV_Lightmap>> copies;
    for (const auto& [id, lightmap] : other.m_lightmaps)
        copies[id] = std::make_unique<KV_Lightmap>(*lightmap);
    // The copies are complete before the swap, so a failure midway leaves this pool as it was, and
    // assigning a pool to itself works. The former lightmaps die on return, and pointers to them
    // with them.
    m_lightmaps.swap(copies);
    m_curve = other.m_curve;
    return *this;
}

KV_Lightmap* KV_LightmapPool::allocateNew(std::uint32_t id) {
    std::unique_ptr<KV_Lightmap>& lightmap = m_lightmaps[id];
    if (!lightmap) {
        lightmap = std::make_unique<KV_Lightmap>();
        lightmap->setID(id);
    }
    return lightmap.get();
}

std::uint32_t KV_LightmapPool::getNextFreeID() const {
    if (m_lightmaps.empty()) return 0;
    const std::uint32_t next = m_lightmaps.rbegin()->first + 1;
    // After 0xFFFFFFFE the next id would be the one that means none, and after 0xFFFFFFFF it wraps
    // to 0. Only then is the first gap searched: with 0, 1 and 3 at the start, the id 3 meets gap
    // 2, and 2 is returned.
    if (next < KV_LightmapMapping::NoLightmap && next != 0) return next;
    std::uint32_t gap = 0;
    for (const auto& [id, lightmap] : m_lightmaps)
        if (id != gap++) return gap - 1;
    return gap;
}

void KV_LightmapPool::setDirtyFlags() {
    for (const auto& [id, lightmap] : m_lightmaps) lightmap->setDirty();
}

KV_Lightmap* KV_LightmapPool::getLightmap(std::uint32_t id) {
    const auto found = m_lightmaps.find(id);
    return found == m_lightmaps.end() ? nullptr : found->second.get();
}

const KV_Lightmap* KV_LightmapPool::getLightmap(std::uint32_t id) const {
    const auto found = m_lightmaps.find(id);
    return found == m_lightmaps.end() ? nullptr : found->second.get();
}

void KV_LightmapPool::referenceLightmap(std::uint32_t id) {
    if (KV_Lightmap* lightmap = getLightmap(id)) lightmap->incrementRefCount();
}

void KV_LightmapPool::dereferenceLightmap(std::uint32_t id) {
    KV_Lightmap* lightmap = getLightmap(id);
    if (!lightmap) return;
    lightmap->decrementRefCount();
    // The count may also be below zero: a lightmap that nothing had referenced falls to -1 and
    // goes as well.
    if (lightmap->getRefCount() <= 0) deleteLightmap(id);
}

void KV_LightmapPool::load(R_MemoryFile& file) {
    m_lightmaps.clear();
    R_MemoryFile::Chunk chunk = file.peekChunk();
    if (!chunk.isValid()) return loadLightmaps(file); // older files, which have no curve either
    KV_noteVersion(chunk, KAVRO_LIGHTMAPPOOL_VERSION);
    // The chunk is read on its own, so the file stands behind the whole record however much of it
    // is used.
    file.skipChunk();
    loadLightmaps(chunk);
    m_curve.load(chunk);
}

void KV_LightmapPool::loadLightmaps(R_MemoryFile& file) {
    for (int count = file.readCount(); count > 0; --count) {
        R_ULong id;
        file >> id;
        if (id == KV_LightmapMapping::NoLightmap) file.throwDataError();
        // An id that comes twice is read into the same lightmap, so the pool can end up with fewer
        // than the count.
        allocateNew(id)->load(file);
    }
}

void KV_LightmapPool::save(R_MemoryFile& file) const {
    std::set<std::uint32_t> all;
    for (const auto& [id, lightmap] : m_lightmaps) all.insert(id);
    save(file, all);
}

void KV_LightmapPool::save(R_MemoryFile& file, const std::set<std::uint32_t>& ids) const {
    file.createChunk(0, KAVRO_LIGHTMAPPOOL_VERSION);
    // Loading reads exactly as many entries as this says, so ids that the pool does not hold must
    // not be counted.
    file.writeCount(
        std::ranges::count_if(ids, [this](std::uint32_t id) { return m_lightmaps.contains(id); }));
    for (const auto& [id, lightmap] : m_lightmaps) {
        if (!ids.contains(id)) continue;
        file << R_ULong(id);
        lightmap->save(file);
    }
    m_curve.save(file);
    file.closeChunk();
}

// Call this only after the surfaces have taken their references: a lightmap fresh from allocateNew
// has a count of zero and would be dropped.
void KV_LightmapPool::debugCheck() {
    CString unused;
    for (auto at = m_lightmaps.begin(); at != m_lightmaps.end();) {
        if (at->second->getRefCount() > 0) {
            ++at;
            continue;
        }
        unused.AppendFormat(unused.IsEmpty() ? "%d" : ", %d", static_cast<int>(at->first));
        at = m_lightmaps.erase(at);
    }
    if (!unused.IsEmpty())
        AfxMessageBox("REPORT THIS TO PROGRAMMERS: Lightmaps with zero refcount loaded: " + unused);
}
