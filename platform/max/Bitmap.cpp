/*
 * Loads pictures and frames of "*.ifl" sequences into 16-bit pixels, and lets callers read them
 * directly or averaged over an area. A BitmapInfo carries name and frame number; frames turns it
 * into a list of files, from which Bitmap::read decodes the one wanted. The manager's Load and
 * LoadInto and the picture's own GoTo all end in that read. The manager also asks the user for a
 * file and remembers its folder for the next time.
 */
#include "platform/max/Bitmap.h"

#include "platform/max/SceneStream.h"
#include "platform/mfc/MessageBox.h"
#include "platform/pictures/PictureFile.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/services/MessageBox.h"
#include "platform/windows/FileDialog.h"
#include "platform/windows/Wnd.h"

#include <algorithm>
#include <cmath>

namespace max {

static BitmapManager manager;
BitmapManager* const TheManager = &manager;

std::string SplitPathFile(std::string_view name) {
    // Without a separator find_last_of returns npos, and npos + 1 wraps to 0, so the whole name is
    // returned.
    return std::string(name.substr(name.find_last_of("/\\:") + 1));
}

std::string BitmapInfo::Filename() const { return SplitPathFile(m_name); }

// Load reads the fields in this same order, so both must change together. The current frame is not
// stored.
IOResult BitmapInfo::Save(ISave* file) const {
    file->WriteFileName(m_name);
    file->WriteString(m_device);
    file->Write(m_firstFrame);
    return file->Write(m_lastFrame);
}

IOResult BitmapInfo::Load(ILoad* file) {
    if (const IOResult result = file->ReadFileName(m_name); result != IO_OK) return result;
    if (const IOResult result = file->ReadString(m_device); result != IO_OK) return result;
    return readAll(*file, m_firstFrame, m_lastFrame);
}

static bool isSequence(std::string_view name) { return platform::matchesWildcard("*.ifl", name); }

// The frames of a sequence; of any other file, the file.
static std::vector<std::string> frames(const BitmapInfo& info) {
    const std::string name = info.Name();
    if (!isSequence(name)) return {name};
    // The folder keeps its final separator, so a line of the list can be appended directly.
    const std::string folder = name.substr(0, name.size() - info.Filename().size());
    std::vector<std::string> files;
    const std::string text = platform::fileContent(name).value_or("");
    for (std::size_t start = 0; start < text.size();) {
        // Each CR or LF ends a line, and empty lines are dropped. In "a\r\nb" the first end is 1;
        // the next start, 2, is the LF itself and adds nothing; then "b" runs to the end of the
        // text.
        const std::size_t end = std::min(text.find_first_of("\r\n", start), text.size());
        if (end > start) files.push_back(folder + text.substr(start, end - start));
        start = end + 1;
    }
    return files;
}

// ------------------------------------------------------------------------------------------------- a picture

BMMRES Bitmap::read(const BitmapInfo& info) {
    const std::vector<std::string> files = frames(info);
    // A negative frame becomes a huge unsigned number, so the one comparison below turns it away
    // too.
    const std::size_t frame = std::size_t(info.CurrentFrame());
    if (frame >= files.size() || !platform::fileInfo(files[frame])) return BMMRES_FILENOTFOUND;
    const std::string file = platform::fileContent(files[frame]).value_or("");
    std::string reason;
    const auto picture =
        pictures::read({reinterpret_cast<const std::uint8_t*>(file.data()), file.size()}, reason);
    if (!picture) return BMMRES_BADFILE;
    // Members change only from here on, after decoding has succeeded, so a failed read leaves the
    // former picture as it was.
    m_width = picture->width, m_height = picture->height;
    m_pixels.clear();
    // The factor 257 repeats the byte in both halves and keeps the full range: 0x80 becomes
    // 0x8080, and 0xFF becomes 0xFFFF.
    const auto wide = [](std::uint8_t channel) { return WORD(channel * 257); };
    for (const auto& [blue, green, red, alpha] : picture->pixels)
        m_pixels.push_back({wide(red), wide(green), wide(blue), wide(alpha)});
    // m_source keeps the sequence's name, which GoTo needs to find other frames; m_storage names
    // the file of this one.
    m_source = info;
    m_storage = info;
    m_storage.SetName(files[frame].c_str());
    return BMMRES_SUCCESS;
}

BMMRES Bitmap::GoTo(const BitmapInfo* info) {
    // Only the frame number is compared; the name in info is not used.
    if (info->CurrentFrame() == m_source.CurrentFrame()) return BMMRES_SUCCESS;
    BitmapInfo wanted = m_source;
    wanted.SetCurrentFrame(info->CurrentFrame());
    return read(wanted);
}

bool Bitmap::GetPixels(int x, int y, int count, BMM_Color_64* pixels) const {
    // Comparing count with m_width - x, not x + count with m_width, keeps a large count from
    // overflowing the sum.
    if (x < 0 || y < 0 || y >= m_height || count > m_width - x) return false;
    std::copy_n(&m_pixels[std::size_t(y) * std::size_t(m_width) + std::size_t(x)], count, pixels);
    return true;
}

// The mean of the pixels that the place covers; only the nearest one without a filter.
void Bitmap::GetFiltered(float u, float v, float du, float dv, BMM_Color_64* color) const {
    const auto range = [this](float centre, float width, int size) {
        // A width of 0 gives one pixel, and widths above 1 count as 1. With 5 pixels, centre 0.5
        // and width 0.5, the ends are int(0.25 * 4 + 0.5) = 1 and int(0.75 * 4 + 0.5) = 3, so
        // pixels 1 to 3 are averaged. What lies past an edge is held to the edge pixel.
        const float half = m_filter == BMM_FILTER_NONE ? 0 : std::min(std::abs(width), 1.0f) / 2;
        const auto pixel = [size](float place) {
            return int(std::clamp(place * float(size - 1) + 0.5f, 0.0f, float(size - 1)));
        };
        return std::pair(pixel(centre - half), pixel(centre + half));
    };
    const auto [left, right] = range(u, du, m_width);
    const auto [top, bottom] = range(v, dv, m_height);
    // The sums are 64 bits wide, as 16-bit channels overflow 32 bits after some 65,000 bright
    // pixels.
    std::uint64_t r = 0, g = 0, b = 0, a = 0;
    for (int y = top; y <= bottom; ++y)
        for (int x = left; x <= right; ++x) {
            const BMM_Color_64& pixel = m_pixels[std::size_t(y) * std::size_t(m_width) + std::size_t(x)];
            r += pixel.r, g += pixel.g, b += pixel.b, a += pixel.a;
        }
    const std::uint64_t count = std::uint64_t(right - left + 1) * std::uint64_t(bottom - top + 1);
    *color = {WORD(r / count), WORD(g / count), WORD(b / count), WORD(a / count)};
}

// ----------------------------------------------------------------------------------------------- the manager

BMMRES BitmapManager::GetImageInfo(BitmapInfo* info) {
    info->SetFirstFrame(0);
    info->SetLastFrame(0);
    if (!platform::fileInfo(info->Name())) return BMMRES_FILENOTFOUND;
    // An empty sequence still reports 0 as its last frame, not -1.
    info->SetLastFrame(std::max(int(frames(*info).size()) - 1, 0));
    return BMMRES_SUCCESS;
}

Bitmap* BitmapManager::Load(BitmapInfo* info, BMMRES* status) {
    auto bitmap = std::make_unique<Bitmap>();
    const BMMRES result = bitmap->read(*info);
    if (status) *status = result;
    if (result == BMMRES_SUCCESS) return bitmap.release();
    if (!m_isSilent)
        platform::messageBox({"The picture \"" + std::string(info->Name()) + "\" cannot be read.", {}});
    return nullptr;
}

BMMRES BitmapManager::LoadInto(BitmapInfo* info, Bitmap** bitmap, bool forceReload) {
    // With the same name only the frame may change, and the listener is not called. A successful
    // full read does call it.
    if (!forceReload && (*bitmap)->m_source.Name() == std::string_view(info->Name()))
        return (*bitmap)->GoTo(info);
    const BMMRES result = (*bitmap)->read(*info);
    if (result == BMMRES_SUCCESS && (*bitmap)->m_notify) (*bitmap)->m_notify->Changed(0);
    return result;
}

bool BitmapManager::SelectFileInput(BitmapInfo* info, HWND parent, const char* title) {
    CFileDialog dialog(TRUE, nullptr, info->Name(), OFN_HIDEREADONLY | OFN_FILEMUSTEXIST,
                       "Pictures|*.tga;*.bmp;*.jpg;*.jpeg;*.png;*.ifl|All Files (*.*)|*.*||",
                       CWnd::FromHandle(parent));
    dialog.m_ofn.lpstrTitle = title;
    dialog.m_ofn.lpstrInitialDir =
        m_lastFolder.empty() ? platform::storedName(platform::currentFolder()) : m_lastFolder;
    // On cancel, info and the remembered folder stay as they were.
    if (dialog.DoModal() != IDOK) return false;
    info->SetName(dialog.GetPathName());
    m_lastFolder = platform::folderOf(info->Name());
    info->SetCurrentFrame(0);
    // The new file may have another number of frames, so the range is set afresh.
    GetImageInfo(info);
    return true;
}

} // namespace max
