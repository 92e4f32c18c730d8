#pragma once

namespace zoneforge {

// A line for whoever runs the export, of at most 1023 characters.
void printVerbose(const char* format, ...) __attribute__((format(printf, 1, 2)));
bool canAbortAINet();
bool isAINetAborted();

} // namespace zoneforge
