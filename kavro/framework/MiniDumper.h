#pragma once

#include "platform/mfc/String.h"

// Writes down what a crashed program was doing, when the user wants it: a helper process reads the program's
// memory, so that nothing depends on its state. One for a program, from its start on.
class MiniDumper {
public:
    explicit MiniDumper(const char* appName); // null: "Application"

    static CString getDumpPath();
};
