#pragma once

#include <cerrno>

// Inside this library: how its functions leave the reason of a failure for lastError().
namespace platform {

// Always false, so that a function can end with it.
bool fail(int error = errno);
bool fail(const char* reason);

} // namespace platform
