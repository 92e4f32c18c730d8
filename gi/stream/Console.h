#pragma once

namespace GI {

// Prints like printf and passes the text on at once; line ends stand in the format. False when it did not get
// out.
[[gnu::format(printf, 1, 2)]] bool consolePrintf(const char* format, ...);

} // namespace GI
