/*
 * Puts a clipboard of numbered formats on top of Qt's. While it is open, SetClipboardData collects
 * into state.contents, which present() prefers to the desktop's data, so that a reader already
 * sees what was just set; CloseClipboard hands the collection to Qt. Texts and pictures are
 * converted to Qt's own kinds, while registered formats stay memory blocks under a MIME type made
 * from their name. Blocks given to readers are owned by state.lent until closing.
 */
#include "platform/windows/Clipboard.h"

#include "platform/windows/Convert.h"
#include "platform/windows/Wnd.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QImage>
#include <QMimeData>
#include <QUrl>
#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <vector>

namespace {

struct FreeGlobal {
    void operator()(platform::GlobalMemory memory) const { platform::freeGlobal(memory); }
};
using Memory = std::unique_ptr<std::remove_pointer_t<platform::GlobalMemory>, FreeGlobal>;

// Data in a program's own format stays in the memory in which it came, which can be hundreds of megabytes. It
// is copied only for other programs, when they ask.
class Contents : public QMimeData {
public:
    void keep(const QString& type, Memory memory) { m_own[type] = std::move(memory); }
    Memory share(const QString& type) const { // null without the format
        const auto found = m_own.find(type);
        if (found == m_own.end()) return {};
        const platform::GlobalMemory memory = found->second.get();
        return Memory(platform::wrapGlobal(platform::shareGlobal(memory), platform::globalSize(memory)));
    }

    // QMimeData::hasFormat goes by this list, so a format that is only in m_own has to be named
    // here to be found.
    QStringList formats() const override {
        QStringList all = QMimeData::formats();
        for (const auto& [type, memory] : m_own) all << type;
        return all;
    }

protected:
    // Qt comes here when the bytes are asked for. The QByteArray copies the whole block.
    QVariant retrieveData(const QString& type, QMetaType kind) const override {
        const auto found = m_own.find(type);
        if (found == m_own.end()) return QMimeData::retrieveData(type, kind);
        const platform::GlobalMemory memory = found->second.get();
        return QByteArray(static_cast<const char*>(platform::lockGlobal(memory)),
                          static_cast<qsizetype>(platform::globalSize(memory)));
    }

private:
    std::map<QString, Memory> m_own;
};

struct {
    HWND openFor = nullptr;
    std::unique_ptr<Contents>
        contents; // that the clipboard gets when it is closed; null when nothing was set
    std::vector<Memory> lent;
} state;

// A format is this number plus the place of its name in the list: the third name is 0xC002. Names
// are therefore only ever added at the end.
constexpr UINT firstRegistered = 0xC000;
std::vector<std::string>& registeredNames() {
    static std::vector<std::string> names;
    return names;
}

// What the desktop calls a registered format.
QString mimeType(UINT format) {
    const auto& names = registeredNames();
    // The empty type tells callers that no name has this number.
    if (format < firstRegistered || format - firstRegistered >= names.size()) return {};
    // The encoding keeps characters such as spaces and semicolons from breaking up the type: "My
    // Data" ends as format=My%20Data.
    return "application/x-zorvel;format=" + QUrl::toPercentEncoding(toQt(names[format - firstRegistered]));
}

const QMimeData* present() {
    return state.contents ? state.contents.get() : QGuiApplication::clipboard()->mimeData();
}

Memory shared(const QMimeData& data, const QString& type) { // null when another program has it
    const auto* const own = dynamic_cast<const Contents*>(&data);
    return own ? own->share(type) : Memory();
}

Memory copied(const void* bytes, std::size_t size) {
    Memory memory(platform::allocateGlobal(size));
    if (memory && size) std::memcpy(platform::lockGlobal(memory.get()), bytes, size);
    return memory;
}

// Null for a block that holds no picture of this kind.
QImage readPicture(platform::GlobalMemory memory) {
    BITMAPINFOHEADER header;
    const std::size_t size = platform::globalSize(memory);
    if (size < sizeof header) return {};
    std::memcpy(&header, platform::lockGlobal(memory), sizeof header);
    // Widened before abs, because the lowest LONG has no positive counterpart in 32 bits.
    const std::int64_t width = header.biWidth, height = std::abs(std::int64_t{header.biHeight});
    // Rows fill up to whole groups of four bytes: 3 pixels of 24 bits are 72 bits, and (72 + 31) /
    // 32 * 4 = 12 bytes, of which 9 are used.
    const std::int64_t rowSize = (width * header.biBitCount + 31) / 32 * 4;
    // The order matters: with the bit count and the width checked, rowSize is at least 4 when it
    // divides. Dividing the room that is there, instead of multiplying height by rowSize, cannot
    // overflow.
    if (header.biSize != sizeof header || header.biCompression ||
        (header.biBitCount != 24 && header.biBitCount != 32) || width <= 0 || height == 0 ||
        height > static_cast<std::int64_t>(size - sizeof header) / rowSize)
        return {};

    const auto* const pixels = static_cast<const uchar*>(platform::lockGlobal(memory)) + sizeof header;
    // Only a view of the block's bytes, without pixels of its own.
    const QImage rows(pixels, static_cast<int>(width), static_cast<int>(height), rowSize,
                      header.biBitCount == 24 ? QImage::Format_BGR888 : QImage::Format_ARGB32);
    // A positive height means that the bottom row comes first, where QImage wants the top one.
    const QImage picture = header.biHeight > 0 ? rows.mirrored() : rows.copy();
    // Many programs leave the fourth byte 0 and mean a picture that can be seen.
    if (header.biBitCount == 32) {
        // Rows of 32-bit pixels need no filling, so the picture can be searched as one run of
        // width * height values.
        const auto* const all = reinterpret_cast<const DWORD*>(picture.constBits());
        if (std::none_of(all, all + width * height, [](DWORD pixel) { return pixel >> 24; }))
            return picture.convertToFormat(QImage::Format_RGB32);
    }
    return picture;
}

Memory writePicture(const QImage& source) {
    // Mirrored so that the bottom row comes first, as the positive biHeight below says. A null
    // picture stays null through both steps, so one check after them is enough.
    const QImage picture = source.convertToFormat(QImage::Format_ARGB32).mirrored();
    if (picture.isNull()) return {};
    const auto size = static_cast<std::size_t>(picture.sizeInBytes());
    const BITMAPINFOHEADER header{.biSize = sizeof header,
                                  .biWidth = picture.width(),
                                  .biHeight = picture.height(),
                                  .biPlanes = 1,
                                  .biBitCount = 32,
                                  .biCompression = 0,
                                  .biSizeImage = static_cast<DWORD>(size),
                                  .biXPelsPerMeter = 0,
                                  .biYPelsPerMeter = 0,
                                  .biClrUsed = 0,
                                  .biClrImportant = 0};
    Memory memory(platform::allocateGlobal(sizeof header + size));
    if (!memory) return {};
    auto* const bytes = static_cast<char*>(platform::lockGlobal(memory.get()));
    std::memcpy(bytes, &header, sizeof header);
    std::memcpy(bytes + sizeof header, picture.constBits(), size);
    return memory;
}

} // namespace

UINT RegisterClipboardFormat(const char* name) {
    auto& names = registeredNames();
    const auto found = std::find(names.begin(), names.end(), name);
    // Taken before the name is added, which may move the list and make `found` invalid. For a new
    // name the distance to the end is the place it is about to get.
    const auto index = static_cast<UINT>(found - names.begin());
    if (found == names.end()) names.emplace_back(name);
    return firstRegistered + index;
}

BOOL IsClipboardFormatAvailable(UINT format) {
    const QMimeData* const data = present();
    if (!data) return FALSE;
    if (format == CF_TEXT) return data->hasText();
    if (format == CF_DIB) return data->hasImage();
    const QString type = mimeType(format);
    return !type.isEmpty() && data->hasFormat(type);
}

DWORD GetClipboardSequenceNumber() {
    static DWORD number = 1;
    // Connected once, by the first call; changes before that are not counted.
    [[maybe_unused]] static const QMetaObject::Connection counting =
        QObject::connect(QGuiApplication::clipboard(), &QClipboard::dataChanged, [] { ++number; });
    return number;
}

BOOL CWnd::OpenClipboard() {
    // A window that is gone without closing the clipboard does not block it for others, and the
    // window that has it open may open it again.
    if (!m_widget || (IsWindow(state.openFor) && state.openFor != this)) return FALSE;
    state.openFor = this;
    return TRUE;
}

BOOL EmptyClipboard() {
    if (!state.openFor) return FALSE;
    // Empty, but not null: with null, SetClipboardData would bring the old formats back.
    state.contents = std::make_unique<Contents>();
    return TRUE;
}

BOOL SetClipboardData(UINT format, platform::GlobalMemory memory) {
    // Owned from the start, so that the block is freed on each way out except the one where keep()
    // takes it.
    Memory owned(memory);
    if (!state.openFor || !memory) return FALSE;
    if (!state.contents) { // add to what is there
        auto all = std::make_unique<Contents>();
        if (const QMimeData* old = present()) {
            for (const QString& type : old->formats()) {
                // Blocks that were set by this program are shared; only data from elsewhere is
                // copied.
                if (Memory own = shared(*old, type))
                    all->keep(type, std::move(own));
                else
                    all->setData(type, old->data(type));
            }
            if (old->hasImage()) all->setImageData(old->imageData());
        }
        state.contents = std::move(all);
    }

    if (format == CF_TEXT) {
        const auto* const bytes = static_cast<const char*>(platform::lockGlobal(memory));
        // The search for the zero byte ends with the block, in case it has none.
        const std::string_view text(bytes, strnlen(bytes, platform::globalSize(memory)));
        state.contents->setText(toShown(text).replace("\r\n", "\n"));
    } else if (format == CF_DIB) {
        const QImage picture = readPicture(memory);
        if (picture.isNull()) return FALSE;
        state.contents->setImageData(picture);
    } else {
        const QString type = mimeType(format);
        if (type.isEmpty()) return FALSE;
        state.contents->keep(type, std::move(owned));
    }
    return TRUE;
}

platform::GlobalMemory GetClipboardData(UINT format) {
    // After this check present() is not null.
    if (!state.openFor || !IsClipboardFormatAvailable(format)) return nullptr;
    Memory memory;
    if (format == CF_TEXT) {
        // One more than the length, for the zero byte at the end.
        const CString text = fromQt(present()->text());
        memory = copied(text.GetString(), static_cast<std::size_t>(text.GetLength()) + 1);
    } else if (format == CF_DIB) {
        memory = writePicture(present()->imageData().value<QImage>());
    } else {
        const QString type = mimeType(format);
        memory = shared(*present(), type);
        if (!memory) {
            const QByteArray data = present()->data(type);
            memory = copied(data.constData(), static_cast<std::size_t>(data.size()));
        }
    }
    // A growing list moves the owners, not the blocks, so what was given out earlier stays valid.
    return state.lent.emplace_back(std::move(memory)).get();
}

BOOL CloseClipboard() {
    if (!state.openFor) return FALSE;
    // Qt takes the object over, and release() leaves null behind, so that the next opening starts
    // from the desktop's data. When nothing was set, the desktop's clipboard is left as it is.
    if (state.contents) QGuiApplication::clipboard()->setMimeData(state.contents.release());
    state.lent.clear();
    state.openFor = nullptr;
    return TRUE;
}
