#pragma once

#include "platform/mfc/String.h"

// Asks for a script to read. The dialog begins where it ended the last time, which is kept under `setting`.
bool PSE_askForScript(const char* setting, const char* filter, const char* ending, CString& file);
