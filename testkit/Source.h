#pragma once

#include <string_view>

namespace testkit {

// Where a file or folder of the toolset's sources lies, such as "samples/shareddb". The text is kept.
const char* source(std::string_view path);

} // namespace testkit
