/*
 * Holds the callbacks of the program that runs the export, for the whole process, and passes them
 * finished lines of text or asks them whether to stop.
 */
#include "zoneforge/export/Verbose.h"

#include "zoneforge/export/Zoneforge.h"

#include <cstdarg>
#include <cstdio>

namespace zoneforge {

static VerboseCallback verboseCallback;
static AINetAbortCallback abortCallback;

void setVerboseCallback(VerboseCallback callback) { verboseCallback = callback; }
void setAINetAbortCallback(AINetAbortCallback callback) { abortCallback = callback; }

void printVerbose(const char* format, ...) {
    if (!verboseCallback) return;
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    // Cuts a longer line instead of overrunning the buffer, and still ends it with a zero.
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    verboseCallback(text);
}

bool canAbortAINet() { return abortCallback; }
bool isAINetAborted() { return abortCallback && abortCallback(); }

} // namespace zoneforge
