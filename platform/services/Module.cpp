#include "platform/services/Module.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Failure.h"

#include <dlfcn.h>

#include <filesystem>
#include <utility>

namespace platform {

Module::Module(Module&& other) noexcept : m_handle(std::exchange(other.m_handle, nullptr)) {}

Module& Module::operator=(Module&& other) noexcept {
    std::swap(m_handle, other.m_handle);
    return *this;
}

bool Module::load(std::string_view name) {
    close();
    // A name without a folder would be searched for among the system's libraries.
    std::error_code ignored;
    const std::filesystem::path file = std::filesystem::absolute(diskPath(name), ignored);
    m_handle = ::dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    return m_handle || fail(::dlerror());
}

void Module::close() {
    if (m_handle) ::dlclose(std::exchange(m_handle, nullptr));
}

void* Module::find(const char* symbol) const { return m_handle ? ::dlsym(m_handle, symbol) : nullptr; }

} // namespace platform
