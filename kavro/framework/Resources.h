#pragma once

#include "platform/mfc/String.h"

// Menus, toolbars, texts, pointers and dialogs of the frame, for the start of the program.
void KV_addResources();

// The sample level and the game database that it was built with, beside the program; empty when they are not
// there.
CString KV_sampleLevel();
CString KV_sampleDatabase();
