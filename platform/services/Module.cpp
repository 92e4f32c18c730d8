#include "platform/services/Module.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Failure.h"

#include <dlfcn.h>
#include <elf.h>
#include <link.h>

#include <climits>
#include <filesystem>
#include <fstream>
#include <utility>

namespace platform {

Module::Module(Module&& other) noexcept : m_handle(std::exchange(other.m_handle, nullptr)) {}

Module& Module::operator=(Module&& other) noexcept {
    std::swap(m_handle, other.m_handle);
    return *this;
}

// Whether all of a module is there. The system ends a program that loads one which was cut short, as a copy
// that failed leaves it.
static bool isCutShort(const std::filesystem::path& file) {
    Elf64_Ehdr header{};
    std::error_code error;
    const std::uint64_t size = std::filesystem::file_size(file, error);
    std::ifstream stream(file, std::ios::binary);
    // Of what has no header the loader knows better what is wrong.
    if (error || !stream.read(reinterpret_cast<char*>(&header), sizeof header)) return false;
    const std::uint64_t sections = std::uint64_t(header.e_shnum) * header.e_shentsize; // they come last
    return header.e_shoff > size || sections > size - header.e_shoff;
}

bool Module::load(std::string_view name) {
    close();
    // A name without a folder would be searched for among the system's libraries.
    std::error_code ignored;
    const std::filesystem::path file = std::filesystem::absolute(diskPath(name), ignored);
    if (isCutShort(file)) return fail("the file is damaged");
    m_handle = ::dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    return m_handle || fail(::dlerror());
}

void Module::close() {
    if (m_handle) ::dlclose(std::exchange(m_handle, nullptr));
}

void* Module::find(const char* symbol) const { return m_handle ? ::dlsym(m_handle, symbol) : nullptr; }

std::string libraryFolder() {
    static const char here = 0; // unlike a function, which may seem to lie in the program that calls it
    Dl_info information;
    void* library = nullptr;
    char folder[PATH_MAX] = "";
    if (::dladdr1(&here, &information, &library, RTLD_DL_LINKMAP)) ::dlinfo(library, RTLD_DI_ORIGIN, folder);
    std::error_code ignored;
    return std::filesystem::canonical(folder, ignored).string();
}

} // namespace platform
