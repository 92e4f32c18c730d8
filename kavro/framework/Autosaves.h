#pragma once

#include "platform/mfc/String.h"

// Where the next autosave of a level goes that has this file name. Each name has ten places.
CString KV_placeForAutosave(const CString& name);

// The name that a level had when an autosave kept it; empty for a file that is none.
CString KV_nameBeforeAutosave(const CString& path);
