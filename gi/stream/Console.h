#pragma once

namespace GI {

// Prints like printf and passes the text on at once; line ends stand in the format. What ends with "\r" is
// covered by the next text, so only terminals get it: a log would keep it all. False when it did not get out.
[[gnu::format(printf, 1, 2)]] bool consolePrintf(const char* format, ...);

} // namespace GI
