#pragma once

#include <cstdint>

namespace GI {

// Stands where an id or an index names nothing.
constexpr std::uint32_t NoID = 0xFFFFFFFF;

} // namespace GI
