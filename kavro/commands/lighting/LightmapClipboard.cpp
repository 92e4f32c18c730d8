#include "kavro/commands/lighting/LightmapClipboard.h"

#include "kavro/edits/MaterialClipboard.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/MainFrame.h"
#include "platform/windows/Clipboard.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>

static KV_Lightmap* lightmapUnderMouse(const MFC_KavroDoc& document) {
    const KV_Polygon* const polygon = document.getActivePolygon();
    return polygon ? document.accessLightmaps()->getLightmap(polygon->m_lightmapMapping.getLightmapID())
                   : nullptr;
}

// --- copy

bool KV_CopyLightmapCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    return document && document->getActivePolygon();
}

KV_CommandResult KV_CopyLightmapCommand::execute(KV_CommandParams*) {
    const MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    if (const KV_Lightmap* const lightmap = lightmapUnderMouse(document)) {
        KV_LightmapCurve& curve = *document.accessLightmaps()->getLightmapCurve();
        curve.setScale(KV_LightmapCurve::getEqualization(document.getActivePolygon()));
        putImageOnClipboard(*lightmap->getImage(curve), true);
    }
    return KV_DONE;
}

// --- paste

std::optional<G_Image> readLightmapPicture(const void* data, std::size_t size) {
    BITMAPINFOHEADER header;
    if (size < sizeof header) return {};
    std::memcpy(&header, data, sizeof header);
    const std::int64_t width = header.biWidth, height = std::abs(std::int64_t(header.biHeight));
    const auto isSide = [](std::int64_t length) {
        return length >= 8 && std::has_single_bit(std::uint64_t(length));
    };
    if (header.biSize != sizeof header || header.biCompression ||
        (header.biBitCount != 24 && header.biBitCount != 32) || !isSide(width) || !isSide(height))
        return {};
    const std::int64_t pixelSize = header.biBitCount / 8, rowSize = width * pixelSize;
    if (height > std::int64_t(size - sizeof header) / rowSize) return {};

    G_Image image{int(width), int(height)};
    const auto* from = static_cast<const char*>(data) + sizeof header;
    for (int row = 0; row < int(height); ++row)
        for (int x = 0; x < int(width); ++x, from += pixelSize) {
            G_Color& pixel = image.getPixel(x, header.biHeight > 0 ? int(height) - row - 1 : row);
            pixel.a = 255;
            std::memcpy(&pixel, from, std::size_t(pixelSize));
        }
    return image;
}

static std::optional<G_Image> readClipboard() {
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    if (!frame || !frame->OpenClipboard()) return {};
    const struct Closer {
        ~Closer() { CloseClipboard(); }
    } closer;
    const platform::GlobalMemory memory = GetClipboardData(CF_DIB);
    if (!memory) return {};
    return readLightmapPicture(platform::lockGlobal(memory), platform::globalSize(memory));
}

static void redrawUsers(KV_LevelEntity& level, std::uint32_t lightmap) {
    level.visitTree([=](KV_LevelEntity* entity) {
        auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity);
        if (mesh && std::ranges::any_of(mesh->m_polygons, [=](const KV_Polygon& polygon) {
                return polygon.m_lightmapMapping.getLightmapID() == lightmap;
            }))
            mesh->m_bUVDirty = mesh->m_bLightingDirty = true; // which makes all of its polygons anew
    });
}

namespace {

class KV_PasteLightmapUndo : public KV_UndoOperation {
public:
    KV_PasteLightmapUndo(KV_Command* label, const KV_Lightmap& lightmap)
        : KV_UndoOperation(label), m_id(lightmap.getID()), m_image(lightmap),
          m_passThrough(lightmap.isPassThrough()) {}
    void undo() override {
        const MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
        if (KV_Lightmap* const lightmap = document.accessLightmaps()->getLightmap(m_id)) {
            lightmap->setValidLightmap(m_image);
            lightmap->setPassThrough(m_passThrough);
            lightmap->setDirty();
            redrawUsers(*document.accessLevel(), m_id);
        }
        destroy();
    }

private:
    std::uint32_t m_id;
    GI::ImageF m_image;
    bool m_passThrough;
};

} // namespace

bool KV_PasteLightmapCommand::canExecute() {
    const MFC_KavroDoc* const document = MFC_KavroDoc::getActive();
    if (!document || !lightmapUnderMouse(*document) || document->getActivePolygon()->isExitPolygon() ||
        !IsClipboardFormatAvailable(CF_DIB))
        return false;
    if (const DWORD content = GetClipboardSequenceNumber(); m_asked != content) {
        m_isUsable = readClipboard().has_value();
        m_asked = content;
    }
    return m_isUsable;
}

KV_CommandResult KV_PasteLightmapCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    const std::optional<G_Image> image = readClipboard();
    KV_Lightmap* const lightmap = lightmapUnderMouse(document);
    if (!image || !lightmap) return KV_NOT_EXECUTED;
    document.getUndoStack()->push(R_new<KV_PasteLightmapUndo>(this, *lightmap));
    lightmap->set8BitMap(*image);
    lightmap->setPassThrough(true);
    lightmap->setDirty();
    redrawUsers(*document.accessLevel(), lightmap->getID());
    return KV_DOCUMENT_CHANGED;
}
