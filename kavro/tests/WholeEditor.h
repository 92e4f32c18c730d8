#pragma once

#include "kavro/AllFolders.h"
#include "kavro/framework/tests/Editor.h"

// Once for all tests here, before the editor starts, as in the program itself.
inline const bool allFoldersAreThere = (KV_addAllFolders(), true);
