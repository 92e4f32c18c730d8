/*
 * Copies materials through the clipboard as a count, the materials and then their textures. The
 * reader goes over the materials twice: it skips them to bring in the textures, then returns to
 * load them, so that each finds its textures in the document. A single material also leaves its
 * picture on the clipboard.
 */
#include "kavro/edits/MaterialClipboard.h"

#include "bedrock/MemoryFile.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "outside/mathgfx/Image.h"
#include "scenedoc/materials/MaterialsCategory.h"
#include "scenedoc/materials/TextureList.h"

#include <cstring>
#include <memory>
#include <optional>
#include <set>

// --- pictures

void putImageOnClipboard(const G_Image& image, bool empty) {
    // The rows below are copied as plain G_Color pixels, so a DDS picture is replaced by a
    // converted copy.
    if (image.isDdsFormat()) return putImageOnClipboard(G_Image(image, true), empty);
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    if (!frame || !frame->OpenClipboard()) return;
    // Without this, the picture joins what the clipboard holds already, such as the materials just
    // written.
    if (empty) EmptyClipboard();
    const auto width = static_cast<std::size_t>(image.getWidth()),
               height = static_cast<std::size_t>(image.getHeight());
    BITMAPINFOHEADER header{};
    header.biSize = sizeof header;
    header.biWidth = image.getWidth();
    header.biHeight = image.getHeight();
    header.biPlanes = 1;
    header.biBitCount = 32;
    constexpr std::size_t unusedEnd = 4; // which readers of old expect
    // Rows of 32-bit pixels need no padding, so a picture of 2 by 2 takes 40 + 16 + 4 = 60 bytes.
    if (const platform::GlobalMemory memory =
            platform::allocateGlobal(sizeof header + width * height * sizeof(G_Color) + unusedEnd)) {
        auto* to = static_cast<char*>(platform::lockGlobal(memory));
        std::memcpy(to, &header, sizeof header);
        to += sizeof header;
        // A DIB of positive height begins with its bottom row. For a height of 3, rows 2, 1 and 0
        // are copied in turn.
        for (std::size_t row = height; row-- > 0; to += width * sizeof(G_Color))
            std::memcpy(to, image.getPixels() + row * width, width * sizeof(G_Color));
        SetClipboardData(CF_DIB, memory);
    }
    CloseClipboard();
}

// ------------------------------------------------------------------------------------------------- materials

static std::vector<const KV_Texture*> texturesOf(const std::vector<KV_Material*>& materials) {
    // The list keeps the order in which textures are met, and the set sees to it that one shared
    // by two materials is written once.
    std::vector<const KV_Texture*> textures;
    std::set<const KV_Texture*> known;
    for (const KV_Material* material : materials)
        for (const KV_Texture* texture : material->getAllTextures())
            if (known.insert(texture).second) textures.push_back(texture);
    return textures;
}

bool writeMaterialsToClipboard(const std::vector<KV_Material*>& materials) {
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    if (materials.empty() || !frame) return false;
    const auto write = [&](R_MemoryFile& file) {
        file << static_cast<unsigned>(materials.size());
        for (const KV_Material* material : materials) material->save(file);
        // Behind the materials, where a reader that does not know of them never looks: the level that they go
        // to may have none of these, and their files may be gone.
        KV_TextureList::save(file, texturesOf(materials));
        return true;
    };
    if (!frame->writeToClipboard(frame->getMaterialClipboardFormat(), 0, write)) return false;
    // Several materials have no one picture that could stand for them.
    const KV_Texture* const texture = materials.size() == 1 ? materials.front()->getTexture() : nullptr;
    if (const std::unique_ptr<G_Image> image = texture ? texture->getImage() : nullptr)
        putImageOnClipboard(*image, false);
    return true;
}

// The ones that the document lacks. Those that no material takes go again in the end.
class CarriedTextures {
public:
    CarriedTextures(KV_TextureList& list, R_MemoryFile& file) : m_list(list) {
        KV_TextureList carried;
        carried.load(file);
        for (const KV_Texture& texture : carried.list()) {
            // Asked before the texture is added, since afterwards the name would be found in any
            // case.
            if (!list.get(texture.name())) m_added.push_back(texture.name());
            list.add(&texture);
        }
    }
    ~CarriedTextures() {
        for (const CString& name : m_added)
            if (KV_Texture* const texture = m_list.get(name); texture && !texture->isReferenced())
                m_list.remove(texture);
    }
    CarriedTextures(const CarriedTextures&) = delete;
    CarriedTextures& operator=(const CarriedTextures&) = delete;

private:
    KV_TextureList& m_list;
    // Names rather than pointers, because the carried list that the textures were read into ends
    // with the constructor.
    std::vector<CString> m_added;
};

bool readMaterialsFromClipboard(KV_MaterialsCategory& category, std::vector<KV_Material*>& added) {
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    unsigned value;
    bool sameProcess;
    const std::shared_ptr<R_MemoryFile> copied =
        frame ? frame->readFromClipboard(frame->getMaterialClipboardFormat(), value, sameProcess) : nullptr;
    if (!copied) return false;
    R_MemoryFile& file = *copied;
    KV_TextureList& textures = *MFC_KavroDoc::getActive()->accessTextures();
    constexpr unsigned smallestMaterial = 12; // the head of its chunk
    const unsigned count = file.readCount<unsigned>(smallestMaterial), first = file.getPosition();
    // Steps over the materials without loading them. If nothing remains behind them, the stream
    // carries no textures.
    for (unsigned i = 0; i < count; ++i) file.takeChunk();
    // Declared outside the loop so that it lives until the function returns. Its destructor then
    // checks for references after the materials have taken theirs.
    std::optional<CarriedTextures> carried;
    if (file.getRemaining() > 0) carried.emplace(textures, file);
    // Back to just behind the count, where the first material begins.
    file.seek(static_cast<int>(first), R_MemoryFile::SeekAbsolute);
    // A material that cannot be loaded is left out, and the others still come in.
    for (unsigned i = 0; i < count; ++i)
        if (KV_Material* const material = category.loadMaterial(file))
            added.push_back(category.setUniqueName(material, false));
    textures.reportMissing();
    return true;
}
