#pragma once

#include "gi/stream/BinStream.h"
#include "platform/services/Files.h"

#include <cstdio>
#include <memory>

namespace GI {

class InFileBinStream final : public BinStream {
public:
    explicit InFileBinStream(std::string_view fileName, bool throwOnFailure = false);

    // For another file after close(); a failure while one is open.
    void open(std::string_view fileName);
    void close();

    std::uint64_t size() override { return m_state == State::Good ? m_size : 0; }
    std::uint64_t tell() override { return m_offset - m_readable; }
    void setPosition(std::uint64_t position) override;

private:
    std::size_t transferIn(char* to, std::size_t count) override;

    struct Close {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };
    std::unique_ptr<std::FILE, Close> m_file;
    std::unique_ptr<char[]> m_buffer;
    std::uint64_t m_size = 0;
    std::uint64_t m_offset = 0; // behind the bytes at hand
};

class OutFileBinStream final : public BinStream {
public:
    enum class Mode {
        Replace, // the new file takes the name when it is closed complete; until then the old one stays
        Update,  // writes into the file that is there
    };

    explicit OutFileBinStream(std::string_view fileName, Mode mode = Mode::Replace,
                              bool throwOnFailure = false);
    // Closes the file, but keeps the old one when an exception is on its way: the new one is not complete.
    ~OutFileBinStream() override;

    // True when every byte was written. Throws nothing.
    bool close();

    std::uint64_t size() override;
    std::uint64_t tell() override { return m_offset + pending(); }
    void setPosition(std::uint64_t position) override;

private:
    std::size_t transferOut(const char* from, std::size_t count) override;
    void flush() override;
    std::size_t pending() const { return std::size_t(m_to - m_buffer.get()); }
    bool writePending();
    bool writeBytes(const char* from, std::size_t count);
    bool seekFile(std::uint64_t position);

    platform::ReplacingFile m_new;
    std::FILE* m_existing = nullptr; // in update mode
    std::unique_ptr<char[]> m_buffer;
    std::uint64_t m_size = 0;
    std::uint64_t m_offset = 0; // of the buffer
    int m_exceptions;           // on their way when the stream was made
};

} // namespace GI
