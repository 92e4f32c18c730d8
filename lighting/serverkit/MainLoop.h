#pragma once

#include <functional>

namespace GI {

// Calls a server's pass over and over, until somebody presses a key in its terminal or the system asks it to
// end. The pass says whether it found work: then the next one follows at once, else after a short rest.
void runUntilStopped(const std::function<bool()>& pass);

// Whether the loop is to end, for a pass that waits for something.
bool isToStop();

} // namespace GI
