/*
 * Holds the program's one frame rate, clamped so that GetTicksPerFrame neither divides by zero nor
 * returns 0.
 */
#include "platform/max/Time.h"

namespace max {

static int frameRate = 30;

int GetFrameRate() { return frameRate; }
void SetFrameRate(int rate) { frameRate = std::clamp(rate, 1, TIME_TICKSPERSEC); }
int GetTicksPerFrame() { return TIME_TICKSPERSEC / frameRate; }

} // namespace max
