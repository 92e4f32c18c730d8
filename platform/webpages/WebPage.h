#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace platform {

// The HTML page that the text's own stylesheet makes of it, as `<?xml-stylesheet type="text/xsl" href="…"?>`
// names it in the folder. The text is in Windows-1252, whatever it says of itself; the page tells its
// encoding. Nothing when the text is no XML, or has no such stylesheet.
std::optional<std::string> makeWebPage(std::string_view xml, std::string_view folder);

} // namespace platform
