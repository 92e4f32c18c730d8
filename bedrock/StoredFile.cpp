/*
 * Brings the content of a file or archive member into memory. load either reads it straight into
 * the caller's buffer or reads the stored block, unscrambles it if needed and unpacks it, and
 * throws when anything falls short. Copies of an R_DiskFile share one FILE, closed with the last
 * of them; reads name their own position, so the copies do not disturb each other.
 */
#include "bedrock/StoredFile.h"

#include "bedrock/File.h"
#include "bedrock/Lzss.h"
#include "platform/services/Files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <vector>

namespace {

std::shared_ptr<std::FILE> open(std::string_view name) {
    std::FILE* const file = platform::openFile(name, "rb");
    return file ? std::shared_ptr<std::FILE>(file, std::fclose) : nullptr;
}

} // namespace

R_DiskFile::R_DiskFile(std::string_view name) : m_name(name), m_file(open(name)) {
    struct stat status;
    if (m_file && ::fstat(::fileno(m_file.get()), &status) == 0)
        m_size = static_cast<std::uint64_t>(status.st_size);
}

std::size_t R_DiskFile::read(std::uint64_t position, void* buffer, std::size_t count) const {
    std::size_t done = 0;
    while (done < count) {
        const ssize_t got = ::pread(::fileno(m_file.get()), static_cast<char*>(buffer) + done, count - done,
                                    static_cast<off_t>(position + done));
        // A signal came before any byte was read, so the same piece is asked for again.
        if (got < 0 && errno == EINTR) continue;
        if (got <= 0) break;
        done += static_cast<std::size_t>(got);
    }
    return done;
}

bool R_DiskFile::bypassCache(bool bypass) {
    // O_DIRECT belongs to the open file, which all copies share, so a shared one is opened anew
    // first. /proc/self/fd leads to the same file even when its name now belongs to another.
    if (bypass && m_file.use_count() > 1) { // the others go on as they are
        auto own = open("/proc/self/fd/" + std::to_string(::fileno(m_file.get())));
        if (!own) return false;
        m_file = std::move(own);
    }
    const int file = ::fileno(m_file.get()), flags = ::fcntl(file, F_GETFL);
    return ::fcntl(file, F_SETFL, bypass ? flags | O_DIRECT : flags & ~O_DIRECT) == 0;
}

void R_StoredFile::load(std::span<std::uint8_t> content) const {
    if (method == zas::Stored) {
        if (disk.read(offset, content.data(), content.size()) != content.size())
            R_throw<R_FileException_UnableToReadData>(disk.name().c_str());
        return;
    }
    std::vector<std::uint8_t, R_Allocator<std::uint8_t>> block(storedSize);
    if (disk.read(offset, block.data(), block.size()) != block.size())
        R_throw<R_FileException_UnableToReadData>(disk.name().c_str());
    // Must come first: the check below takes the content's size from the unscrambled block.
    if (method == zas::CompressedAndScrambled) zas::unscramble(block, seed);
    if (lzss::blockSize(block) != size ||
        lzss::decode(std::span(block).subspan(sizeof(lzss::BlockHeader)), content) != content.size())
        R_throw<R_FileException_ArchiveCorrupted>(disk.name().c_str());
}
