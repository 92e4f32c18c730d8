/*
 * Holds an image file's bytes next to what was learned from decoding them: size, thumbnail and
 * average colour. look works these out without touching the texture, and take then puts them in
 * place and renews the drawn side. Opening a file, decoding stored bytes, copying and falling back
 * to the placeholder all end in take. Records are read without decoding, so decode has to follow
 * loadRecord before size and thumbnail fit the new bytes.
 */
#include "scenedoc/materials/Texture.h"

#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "outside/mathgfx/ImageException.h"
#include "platform/mfc/MessageBox.h"
#include "platform/services/DiskPath.h"
#include "scenedoc/document/RecordVersion.h"
#include "scenedoc/materials/IconImage.h"
#include "scenedoc/materials/RenderTexture.h"
#include "scenedoc/materials/TextureList.h"

#include <algorithm>

namespace {

constexpr int ThumbnailSize = 64;

// The pixels that a thumbnail is made of. Of a DDS file a small level will do, and of a cube map the first
// face.
G_Image pixelsOf(const G_Image& image) {
    // Counts how often the shorter side can be halved and still fill the thumbnail. For 1024 by
    // 256 that is twice, as 256 becomes 128 and 64, while a third time would give 32. A shorter
    // side below 128 gives 0.
    int levels = 0;
    while (std::min(image.getWidth(), image.getHeight()) >> (levels + 1) >= ThumbnailSize) ++levels;
    const G_Image small = image.peelMipmapsFromDDS(levels);
    G_Image face(small.getWidth(), small.getHeight());
    face.copy(small, 0, 0);
    return face;
}

} // namespace

KV_Texture::KV_Texture(KV_TextureList* parent) : m_pParent(parent) {}
KV_Texture::~KV_Texture() = default;

// A chequered square that nobody takes for a wall.
const G_Image& KV_Texture::getPlaceholder() {
    static const G_Image image = createChequeredImage(64, G_Color(0, 0, 0), G_Color(255, 0, 255));
    return image;
}

CString& KV_Texture::editName() {
    // The parent's index is told before the caller writes the new name through the reference. A
    // reference kept for later would change the name behind the index's back.
    if (m_pParent) m_pParent->m_names.rename(this);
    return m_name;
}

bool KV_Texture::hasSource() const { return !m_source.empty() && m_sourceFormat != G_Image::NoSource; }

void KV_Texture::setSource(std::vector<std::uint8_t> source) {
    m_source = std::move(source);
    // The result may be ignored: if decoding fails, the bytes stay and the placeholder is shown.
    decode();
}

KV_Texture::Picture KV_Texture::look(const G_Image& image) {
    Picture picture;
    picture.width = image.getWidth();
    picture.height = image.getHeight();
    picture.cube = image.isDdsFormat() && image.getDdsHeader()->cube;
    picture.thumbnail =
        createIconImage(image.isDdsFormat() ? pixelsOf(image) : image, ThumbnailSize, ThumbnailSize);
    // Averaging the 4096 pixels of the thumbnail costs the same however large the picture is. The
    // 1.0f below keeps the division from being done in integers, which would give 0.
    constexpr int count = ThumbnailSize * ThumbnailSize;
    for (int i = 0; i < count; ++i) picture.average += picture.thumbnail.getPixels()[i];
    picture.average *= 1.0f / count;
    return picture;
}

void KV_Texture::take(Picture picture) {
    // The new picture is in place before the drawn side is renewed. Renewing drops the old device
    // texture and also a noted refusal, so the new picture gets its own try.
    m_picture = std::move(picture);
    // Whoever draws keeps a pointer to it, and hears of the new picture later.
    if (m_renderTexture)
        m_renderTexture->renew();
    else
        m_renderTexture = std::make_unique<KV_RenderTexture>(this);
}

bool KV_Texture::decode(CString* reason) {
    try {
        take(look(G_Image(m_sourceFormat, m_source.data(), getSourceSize())));
        return true;
    } catch (R_Exception* error) {
        if (reason) *reason = error->getErrorMessage();
    }
    // m_source and m_sourceFormat are left alone, so saving writes the original bytes, not the
    // placeholder.
    takePlaceholder(false);
    return false;
}

void KV_Texture::takePlaceholder(bool missing) {
    Picture picture = look(getPlaceholder());
    picture.placeholder = true;
    picture.missing = missing;
    take(std::move(picture));
}

void KV_Texture::copyPicture(const KV_Texture& source) {
    m_sourceFormat = source.m_sourceFormat;
    m_source = source.m_source;
    // The decoded facts are copied along with the bytes, placeholder marks included, so nothing is
    // decoded again. The name stays this texture's own.
    take(source.m_picture);
}

std::unique_ptr<G_Image> KV_Texture::getImage() const {
    // Bytes that could not be decoded still count as a source, so the placeholder mark is asked as
    // well; decoding them here would only fail again.
    if (m_picture.placeholder || !hasSource()) return std::make_unique<G_Image>(getPlaceholder());
    return std::make_unique<G_Image>(m_sourceFormat, m_source.data(), getSourceSize());
}

bool KV_Texture::load(const char* path, bool quiet, CString* reason) {
    try {
        const G_Image::Format format = G_Image::determineImageFormat(path);
        // Pipes and devices have no size: they are never opened, whatever a level names.
        std::vector<std::uint8_t> source(R_File::size(path));
        if (source.empty()) R_throw<R_FileException_UnableToReadData>(path);
        R_File::load(reinterpret_cast<char*>(source.data()), path, static_cast<unsigned>(source.size()));
        // Reading and decoding come before any change to the texture, which is how a failure
        // leaves it as it was. The bytes are moved into the member only after look has used them.
        take(look(G_Image(format, source.data(), static_cast<int>(source.size()))));
        m_sourceFormat = format;
        m_source = std::move(source);
        setName(path);
        return true;
    } catch (const R_Exception* error) {
        if (reason) *reason = error->getErrorMessage();
        // A message box appears only for an image whose format was recognised but whose content
        // failed. An unknown format or a file error is told through `reason` alone.
        const bool isDamaged = dynamic_cast<const G_ImageException*>(error) &&
                               !dynamic_cast<const G_ImageException_UnknownImageFormat*>(error);
        if (isDamaged && !quiet)
            AfxMessageBox(R_STR("%s\n%s", platform::shownName(path).c_str(), error->getErrorMessage()),
                          MB_OK | MB_ICONEXCLAMATION | MB_SYSTEMMODAL);
        return false;
    }
}

void KV_Texture::getDefaultScale(double& u, double& v, double scale) const {
    // A scale of 0 leaves u and v as the caller set them. Otherwise they become the size divided
    // by the scale: 512 by 256 at 128 gives 4 and 2.
    if (scale == 0) return;
    u = getWidth() / scale;
    v = getHeight() / scale;
}

bool KV_Texture::operator==(const KV_Texture& other) const {
    // The bytes are compared last, since that is the costly part and a different name or size
    // settles the matter earlier.
    return m_name == other.m_name && getWidth() == other.getWidth() && getHeight() == other.getHeight() &&
           m_sourceFormat == other.m_sourceFormat && m_source == other.m_source;
}

void KV_Texture::loadRecord(R_MemoryFile& file) {
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_TEXTURE_VERSION);
    unsigned format;
    int size;
    CString name;
    data >> format >> size >> name;
    // Checked before the buffer is resized, so a damaged size can neither be negative nor ask for
    // more memory than the record has bytes left.
    if (size < 0 || static_cast<unsigned>(size) > data.getRemaining()) data.throwDataError();
    m_source.resize(size);
    data.read(m_source.data(), size);
    m_sourceFormat = static_cast<G_Image::Format>(format);
    // Goes through editName, so the parent's index learns of the name from the record.
    setName(name);
}

void KV_Texture::saveRecord(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_TEXTURE_VERSION);
    // loadRecord reads the same order: format, size, name, then as many bytes as the size says.
    file << static_cast<unsigned>(m_sourceFormat) << getSourceSize() << m_name;
    file.write(m_source.data(), getSourceSize());
    file.closeChunk();
}
