/*
 * Copies the lightmap of the polygon under the mouse to the clipboard and pastes a picture over
 * it. Picture checks the clipboard's block and reads it, and canBeLightmap decides which sizes are
 * accepted, both when the paste command is offered and when it runs. Pasting saves the old
 * lightmap in an undo record, replaces the pixels and marks the meshes that use it. A lightmap may
 * be shared by many polygons, so the marking goes through the whole level.
 */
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

// Null without a polygon under the mouse, and also when the pool has no lightmap for it, so
// callers have to check.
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
        // The image is calculated through the curve, so the scale for this polygon has to be set
        // first. The curve is the pool's own, not a copy.
        curve.setScale(KV_LightmapCurve::getEqualization(document.getActivePolygon()));
        putImageOnClipboard(*lightmap->getImage(curve), true);
    }
    return KV_DONE;
}

// --- paste

namespace {

// A picture as other programs leave it in the clipboard: a header, and rows that end at a multiple of four
// bytes.
struct Picture {
    // Leaves `size` empty on each early return, which canBeLightmap then refuses.
    Picture(const void* data, std::size_t length) {
        if (length < sizeof header) return;
        std::memcpy(&header, data, sizeof header);
        pixelSize = header.biBitCount / 8;
        // Rounds up to a multiple of four: 5 pixels of 3 bytes are 15 bytes and take 16, while 8
        // pixels take exactly 24.
        rowSize = (std::int64_t(header.biWidth) * pixelSize + 3) / 4 * 4;
        const std::int64_t height = std::abs(std::int64_t(header.biHeight));
        // The order matters: the pixel size and the width are checked before the division, as
        // either could make the row size 0. Dividing the available bytes also avoids a product
        // that could overflow.
        if (header.biSize != sizeof header || header.biCompression || (pixelSize != 3 && pixelSize != 4) ||
            header.biWidth <= 0 || height > std::int64_t(length - sizeof header) / rowSize)
            return;
        size = {header.biWidth, static_cast<LONG>(height)};
        // Points into the caller's block, so `read` works only while that is locked. `size` alone
        // may be kept longer.
        rows = static_cast<const char*>(data) + sizeof header;
    }
    G_Image read() const {
        G_Image image(int(size.cx), int(size.cy));
        for (int row = 0; row < int(size.cy); ++row) {
            const char* from = rows + row * rowSize;
            for (int x = 0; x < int(size.cx); ++x, from += pixelSize) {
                // A positive height means that the bottom row comes first: of 4 rows, row 0 goes
                // to y = 3. With a negative height row 0 stays at the top.
                G_Color& pixel = image.getPixel(x, header.biHeight > 0 ? int(size.cy) - row - 1 : row);
                // Set before the copy: three bytes leave it at 255, four bytes overwrite it with
                // the picture's own.
                pixel.a = 255;
                std::memcpy(&pixel, from, std::size_t(pixelSize));
            }
        }
        return image;
    }

    BITMAPINFOHEADER header{};
    std::int64_t pixelSize = 0, rowSize = 0;
    const char* rows = nullptr;
    CSize size; // empty when it cannot be read
};

bool canBeLightmap(const CSize& size, const KV_LightmapPool& lightmaps) {
    // A power of two has a single bit set, so 8, 16 and 64 pass while 24 does not. The comparison
    // with 8 comes first and keeps negative lengths from the cast.
    const auto isSide = [](LONG length) { return length >= 8 && std::has_single_bit(std::uint64_t(length)); };
    return (isSide(size.cx) && isSide(size.cy)) ||
           (size.cx > 0 && size.cy > 0 &&
            std::ranges::any_of(lightmaps.lightmaps(), [&](const auto& lightmap) {
                return size == CSize(lightmap.second->width(), lightmap.second->height());
            }));
}

} // namespace

std::optional<G_Image> readLightmapPicture(const void* data, std::size_t size,
                                           const KV_LightmapPool& lightmaps) {
    const Picture picture(data, size);
    // Has to precede the reading, as there are no rows to read from when the size is empty.
    if (!canBeLightmap(picture.size, lightmaps)) return {};
    return picture.read();
}

// Calls `read` with the block that the clipboard holds, if any.
template <class Read> static void readClipboard(const Read& read) {
    MFC_MainFrame* const frame = MFC_MainFrame::getInstance();
    if (!frame || !frame->OpenClipboard()) return;
    // Declared only after the clipboard was opened, so it is closed on every way out from here.
    // The memory belongs to the clipboard, and `read` must copy what it wants to keep.
    const struct Closer {
        ~Closer() { CloseClipboard(); }
    } closer;
    if (const platform::GlobalMemory memory = GetClipboardData(CF_DIB))
        read(platform::lockGlobal(memory), platform::globalSize(memory));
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

// Must be made before the lightmap changes, as it takes the old pixels from it. It keeps the ID
// instead of a pointer and looks the lightmap up again; if that no longer exists, undoing restores
// nothing.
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
        // Comes last, as the members are needed until here.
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
    // The clipboard's block is read only when its sequence number has changed, since this may be
    // asked often. The size is reset first, so that an unreadable picture does not pass with the
    // size of the previous one.
    if (const DWORD content = GetClipboardSequenceNumber(); m_asked != content) {
        m_size = {};
        readClipboard([&](const void* data, std::size_t size) { m_size = Picture(data, size).size; });
        m_asked = content;
    }
    // Not remembered along with the size, because the lightmaps in the pool can change while the
    // clipboard stays the same.
    return canBeLightmap(m_size, *document->getDocument()->accessLightmapPool());
}

const char* KV_PasteLightmapCommand::getRefusal() const {
    return IsClipboardFormatAvailable(CF_DIB)
               ? "A lit face takes a picture with sides of 8, 16, 32 and so on, or as large as a lightmap."
               : "Things are pasted in the object mode (F5).";
}

KV_CommandResult KV_PasteLightmapCommand::execute(KV_CommandParams*) {
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    std::optional<G_Image> image;
    // Read and checked again, as only the size was kept and the clipboard may hold something else
    // by now.
    readClipboard([&](const void* data, std::size_t size) {
        image = readLightmapPicture(data, size, *document.getDocument()->accessLightmapPool());
    });
    KV_Lightmap* const lightmap = lightmapUnderMouse(document);
    if (!image || !lightmap) return KV_NOT_EXECUTED;
    // Pushed once nothing can fail any more, and before the pixels are replaced.
    document.getUndoStack()->push(R_new<KV_PasteLightmapUndo>(this, *lightmap));
    lightmap->set8BitMap(*image);
    lightmap->setPassThrough(true);
    lightmap->setDirty();
    redrawUsers(*document.accessLevel(), lightmap->getID());
    return KV_DOCUMENT_CHANGED;
}
