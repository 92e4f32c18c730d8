#pragma once

#include <string>
#include <string_view>

namespace platform {

// Code that a program loads while it runs: a render driver, a plug-in. Its static objects are made while it
// loads and destroyed when it is closed; whatever it handed out must be gone by then.
class Module {
public:
    Module() = default;
    ~Module() { close(); }
    Module(Module&& other) noexcept;
    Module& operator=(Module&& other) noexcept;

    // False when the file is missing or needs something that is not there: lastError() tells what.
    bool load(std::string_view name);
    void close();
    bool isLoaded() const { return m_handle != nullptr; }

    // What the module exports under a name, or null.
    void* find(const char* symbol) const;
    template <class Function> Function* function(const char* symbol) const {
        return reinterpret_cast<Function*>(find(symbol));
    }

private:
    void* m_handle = nullptr;
};

// Where this library lies, and with it those that it was built and installed with: what they load need not
// lie beside the program. Symbolic links are resolved; empty text on failure.
std::string libraryFolder();

} // namespace platform
