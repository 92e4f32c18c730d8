/*
 * Holds a document's textures in a list and finds them through an index of their names, and the
 * methods here change both together. Materials ask for a texture by name and get the one in the
 * list, one loaded from its file or a placeholder; the names of placeholders made this way collect
 * until one message tells of them. Reading a record appends its textures, decodes their pictures
 * on several threads and then reports from the calling thread. Saving leaves out textures whose
 * picture is missing.
 */
#include "scenedoc/materials/TextureList.h"

#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/document/Problems.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/materials/RenderTexture.h"

#include <algorithm>
#include <atomic>
#include <new>
#include <system_error>
#include <thread>
#include <utility>

namespace {

// On all cores: pictures do not depend on each other.
void decodeAll(const std::vector<KV_Texture*>& textures) {
    // Each thread takes the next index from this counter, so no two decode the same texture. With
    // three textures and two threads it ends at 5, because each thread also takes one index past
    // the end.
    std::atomic<std::size_t> next = 0;
    // Carries a failed allocation to the calling thread, which throws it again once the helpers
    // have ended.
    std::atomic<bool> isMemoryShort = false;
    const auto work = [&] {
        try {
            for (std::size_t i; (i = next++) < textures.size();) textures[i]->decode();
        } catch (const std::bad_alloc&) { // which must not leave a thread
            isMemoryShort = true;
        }
    };
    {
        // The end of this block joins the helpers. The counter, the flag and the lambda are
        // declared outside it because the helpers use them until then.
        std::vector<std::jthread> helpers;
        // The calling thread counts as one: eight cores and three textures start two helpers.
        // Where the number of cores is unknown it is 0, and no helper starts.
        const std::size_t count = std::min<std::size_t>(std::thread::hardware_concurrency(), textures.size());
        try {
            while (helpers.size() + 1 < count) helpers.emplace_back(work);
        } catch (const std::system_error&) { // there are no more; those that are there do it
        }
        work();
    }
    if (isMemoryShort) throw std::bad_alloc();
}

// One by one, since threads that fail at the same time share their errors' texts.
void reportPlaceholders(const std::vector<KV_Texture*>& textures) {
    std::vector<CString> lines;
    for (KV_Texture* texture : textures) {
        CString reason;
        // Decodes a second time just to get the text of the reason.
        if (texture->isPlaceholder() && !texture->decode(&reason))
            lines.push_back(platform::shownName(texture->name()) + ": " + reason.GetString());
    }
    KV_reportProblems(
        "These textures cannot be decoded. The level keeps their files and shows a placeholder.", lines);
}

const char* formatWord(G_Image::Format format) {
    switch (format) {
    case G_Image::TGA:
        return "TGA";
    case G_Image::BMP:
        return "BMP";
    case G_Image::SCX:
        return "SCX";
    case G_Image::PCX:
        return "PCX";
    case G_Image::JPEG:
        return "JPEG";
    case G_Image::DDS:
        return "DDS";
    case G_Image::NoSource:
        return "UNSUPPORTED";
    }
    return ">INVALID<"; // a file can hold any number
}

} // namespace

KV_Texture* KV_TextureList::get(const char* name) const { return m_names.find(name); }

KV_Texture* KV_TextureList::obtain(const char* name) {
    // The texture joins the list before its file is tried and stays when that fails, so the next
    // material with this name finds the placeholder and the name is noted once.
    if (KV_Texture* texture = get(name)) return texture;
    KV_Texture* texture = addNew();
    if (texture->load(name, true)) return texture;
    texture->setName(name);
    texture->takePlaceholder(true);
    m_missing.emplace_back(platform::shownName(name));
    return texture;
}

void KV_TextureList::reportMissing() {
    KV_reportProblems("These textures are not in the level, and no file of that name holds a picture. Their "
                      "materials keep the names and show a placeholder.",
                      std::exchange(m_missing, {}));
}

KV_Texture* KV_TextureList::addNew() {
    KV_Texture* texture = &m_textures.append(this);
    m_names.insert(texture);
    return texture;
}

bool KV_TextureList::add(const char* path, bool reload, CString* reason) {
    // A texture that is there is read again only on `reload` or when its picture is missing. It
    // stays in the list if that fails, while one added by this call is removed.
    if (KV_Texture* texture = get(path))
        return (!reload && !texture->m_picture.missing) || texture->load(path, false, reason);
    KV_Texture* texture = addNew();
    if (texture->load(path, false, reason)) return true;
    remove(texture);
    return false;
}

void KV_TextureList::add(const KV_Texture* source) {
    KV_Texture* texture = get(source->name());
    // A picture that is there wins over the source's; only a missing one is filled in.
    if (texture && !texture->m_picture.missing) return;
    if (!texture) {
        texture = addNew();
        texture->setName(source->name());
    }
    texture->copyPicture(*source);
}

void KV_TextureList::remove(KV_Texture* texture) {
    // The index lets go first, while the texture still exists.
    m_names.erase(texture);
    m_textures.remove(*texture);
}

void KV_TextureList::remove(const char* name) {
    if (KV_Texture* texture = get(name)) remove(texture);
}

void KV_TextureList::removeAll() {
    m_names.clear();
    m_textures.clear();
}

void KV_TextureList::setUniqueName(KV_Texture* texture) {
    const KV_Texture* holder = get(texture->name());
    if (!holder || holder == texture) return;
    // Every try starts from this copy, so prefixes do not pile up: with "wall" and "[1]wall"
    // taken, the name becomes "[2]wall" and not "[2][1]wall".
    const CString wanted = texture->name();
    CString name;
    for (int number = 1; name.IsEmpty() || get(name); ++number)
        name.Format("[%d]%s", number, wanted.GetString());
    texture->setName(name);
}

std::int64_t KV_TextureList::totalTexels() const {
    std::int64_t texels = 0;
    for (const KV_Texture& texture : m_textures)
        texels += std::int64_t(texture.getWidth()) * texture.getHeight();
    return texels;
}

void KV_TextureList::dump() const {
    Sys->verbose("KV_TextureList dump -- Total textures: %d\n", m_textures.count());
    int index = 0;
    for (const KV_Texture& texture : m_textures)
        Sys->verbose("Texture %d, refcount %d, format %s: name %s\n", index++, texture.getMaterialRefs(),
                     formatWord(texture.getSourceFormat()), platform::shownName(texture.name()).c_str());
}

void KV_TextureList::load(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_TEXTURELIST_VERSION);
    unsigned count;
    data >> count;
    // Reading goes into a list of its own, so an exception halfway leaves m_textures as it was.
    R_DLList<KV_Texture> read;
    while (count-- > 0) read.append(this).loadRecord(data);

    std::vector<KV_Texture*> loaded;
    for (KV_Texture& texture : read) {
        loaded.push_back(&texture);
        if (!texture.name().IsEmpty()) m_names.insert(&texture);
    }
    // Names are made up only after all stored names are in the index, so that NONAME00 cannot
    // collide with a later texture of the same record.
    for (KV_Texture* texture : loaded)
        if (texture->name().IsEmpty()) giveName(texture);
    m_textures.takeAll(read);
    decodeAll(loaded);
    // By now each of these textures has a name in the index, so `get` finds one, perhaps an older
    // texture with the same name.
    for (const KV_Texture* texture : loaded)
        if (KV_Texture* first = get(texture->name()); first->m_picture.missing) first->copyPicture(*texture);
    reportPlaceholders(loaded);
}

void KV_TextureList::giveName(KV_Texture* texture) {
    AfxMessageBox("Problems loading texture; trying to continue.\nTake this file to Brell.");
    CString name;
    for (int number = 0; name.IsEmpty() || get(name); ++number) name.Format("NONAME%02d", number);
    texture->setName(name);
    m_names.insert(texture);
}

void KV_TextureList::save(R_MemoryFile& file) const {
    std::vector<const KV_Texture*> textures;
    for (const KV_Texture& texture : m_textures) textures.push_back(&texture);
    save(file, textures);
}

void KV_TextureList::save(R_MemoryFile& file, const std::vector<const KV_Texture*>& textures) {
    file.createChunk(0, KAVRO_TEXTURELIST_VERSION);
    const auto isStored = [](const KV_Texture* texture) { return !texture->m_picture.missing; };
    // The count and the loop below must use the same test, since load reads exactly as many
    // records as the count says.
    file << static_cast<unsigned>(std::ranges::count_if(textures, isStored));
    for (const KV_Texture* texture : textures)
        if (isStored(texture)) texture->saveRecord(file);
    file.closeChunk();
}
