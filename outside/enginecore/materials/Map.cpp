/*
 * Turns pictures into textures and takes them in and out of the running driver. A new picture
 * passes through setImage, which drops the old one and its device part first; validate then loads
 * it, or only marks it while there is no screen. That mark is what restoreDeviceParts goes by when
 * it walks all maps for a new screen. An initialized driver is needed even to set a picture,
 * because it is asked about cube maps.
 */
#include "outside/enginecore/materials/Map.h"

#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "outside/enginecore/driver/Device.h"
#include "outside/enginecore/driver/Driver.h"
#include "outside/enginecore/geometry/OutputPrimitive.h"
#include "platform/services/DiskPath.h"

P_Map::ScalingCallback P_Map::m_scalingCallback = nullptr;

P_Map::P_Map(const char* imageFile, const char* alphaFile) : m_name(imageFile) {
    const G_Image image(imageFile);
    if (alphaFile && *alphaFile) {
        const G_Image alpha(alphaFile);
        construct(&image, &alpha);
    } else {
        construct(&image, nullptr);
    }
}

P_Map::~P_Map() { freeDevicePart(); }

// An alpha of another size is stretched over the image.
static void setAlpha(G_Image& image, const G_Image& alpha) {
    // The copy must no longer be in DDS format, or this call would not end.
    if (alpha.isDdsFormat()) return setAlpha(image, G_Image(alpha, true));
    // An empty picture has no pixel to stretch, so the image keeps the alpha that it had.
    if (!alpha.getWidth() || !alpha.getHeight()) return;
    for (int y = 0; y < image.getHeight(); ++y) {
        // Row 3 of 4 takes row 3 * 2 / 4 = 1 of an alpha with 2 rows. Rounding down keeps the
        // result below the alpha's height, and the wide product cannot overflow.
        const int alphaY = int((long long)y * alpha.getHeight() / image.getHeight());
        for (int x = 0; x < image.getWidth(); ++x) {
            const int alphaX = int((long long)x * alpha.getWidth() / image.getWidth());
            const G_Color& brightness = alpha.getPixel(alphaX, alphaY);
            image.getPixel(x, y).a = std::uint8_t((brightness.r + brightness.g + brightness.b) / 3);
        }
    }
    image.setAlpha(true);
}

void P_Map::construct(const G_Image* image, const G_Image* alpha) {
    if (!image) return destruct();
    G_Image copy(*image, alpha != nullptr);
    if (alpha) setAlpha(copy, *alpha);
    setImage(std::move(copy));
}

void P_Map::construct(G_Image::Format format, R_MemoryFile& file, int size) {
    // Checked before the buffer is made, so that a damaged size cannot ask for a huge one.
    if (size < 0 || unsigned(size) > file.getRemaining()) file.throwDataError();
    G_Image::Buffer bytes(size);
    file.read(bytes.data(), size);
    // The bytes are already consumed here. If they hold no valid image, the file stands behind
    // them and the map keeps its earlier picture.
    setImage(G_Image(format, bytes.data(), size));
}

void P_Map::setImage(G_Image image) {
    // The new picture is a separate copy by now, so it survives even if it was made from the one
    // dropped here.
    destruct();
    m_image = std::make_unique<G_Image>(std::move(image));
    m_width = m_image->getWidth();
    m_height = m_image->getHeight();
    m_alpha = m_image->hasAlpha();
    if (P_Driver::m_initializedDriver->DRV_isDDSTextureCubeMap(*m_image)) m_kind = CUBE;
}

void P_Map::destruct() {
    freeDevicePart();
    m_image.reset();
    m_width = m_height = 0;
    m_alpha = m_validated = m_compressed = false;
    // The other kinds are settings and outlast the picture.
    if (m_kind == CUBE) m_kind = ORDINARY;
}

void P_Map::setSize(int width, int height) {
    m_width = width;
    m_height = height;
}

void P_Map::validate() {
    // Stays false if loading throws, so that restoreDeviceParts passes the map over.
    m_validated = false;
    if (P_Driver::m_initializedDriver->hasMode()) load();
    m_validated = true;
}

void P_Map::load() {
    freeDevicePart();
    P_OutputPrimitive::forgetCurrentMaterial(); // which may have been drawn without this texture
    // A texture without a picture has nothing to load, while render targets go on with a null
    // image.
    if (!m_image && m_type == TYPE_TEXTURE) return;
    P_Driver& driver = *P_Driver::m_initializedDriver;
    m_driverMap = driver.DRV_createDriverMap();
    try {
        m_device.bytes = driver.DRV_allocateMap(*this, m_image.get());
    } catch (R_Exception*) {
        // The driver map exists already, so DRV_deallocateMap is also called for a map whose
        // allocation failed.
        freeDevicePart();
        throw;
    }
    if (m_compressed) convertToDDS();
}

unsigned P_Map::convertToDDS() {
    m_compressed = true; // with every driver that comes
    const unsigned bytes = m_driverMap ? P_Driver::m_initializedDriver->DRV_convertToDDS(*this) : 0;
    if (bytes) m_device.bytes = bytes;
    return bytes;
}

void P_Map::addToTextureMemory() {
    if (m_driverMap) P_Driver::m_initializedDriver->DRV_addToTextureMemory(*this);
}
void P_Map::removeFromTextureMemory() {
    if (m_driverMap) P_Driver::m_initializedDriver->DRV_removeFromTextureMemory(*this);
}

void P_Map::freeDevicePart() {
    // The driver is told while its part still exists. Without one nothing is asked of it, so
    // repeated calls do no harm.
    if (m_driverMap) P_Driver::m_initializedDriver->DRV_deallocateMap(*this);
    m_driverMap.reset();
    m_device = {};
}

void P_Map::freeDeviceParts() {
    for (P_Map* map = getFirst(); map; map = map->getNext()) map->freeDevicePart();
}

void P_Map::restoreDeviceParts() {
    for (P_Map* map = getFirst(); map; map = map->getNext()) {
        if (!map->m_validated) continue;
        try {
            map->load();
        } catch (R_Exception* error) {
            P_Device::verbose(R_STR("The texture \"%s\" cannot be shown: %s\n",
                                    platform::shownName(map->getName()).c_str(), error->getErrorMessage()));
        }
    }
}
