#pragma once

#include "platform/mfc/String.h"

// A folder for what the program writes on its own account, made if it is missing: `name` beside the program,
// where its users look first, or below their own data when they may not write there. Empty when both fail.
CString KV_writableFolder(const char* name);
