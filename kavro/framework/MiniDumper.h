#pragma once

#include "platform/mfc/String.h"

#include <optional>

// Writes down what a crashed program was doing, when the user wants it: registers, the calls of every thread,
// the loaded files and the end of the log. The program itself can do little any more, so it starts itself a
// second time, and that one reads its memory. main.cpp makes it possible:
//
//     if (const auto result = MiniDumper::helpCrashedProgram(argc, argv)) return *result;
//     MiniDumper dumper("Kavro");
//
// One for a program, from its start on.
class MiniDumper {
public:
    explicit MiniDumper(const char* appName); // null: "Application"

    // Nothing when the program was started for its own sake.
    static std::optional<int> helpCrashedProgram(int argc, char** argv);

    static CString getDumpPath(const char* appName); // where autosaves go too
};
