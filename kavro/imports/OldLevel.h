#pragma once

#include "platform/mfc/String.h"

class R_MemoryFile;

// Turns a level of the editor before this one (".lvl") into the form of today. Throws for a file that is
// damaged.
//
// How such a file describes meshes is not known any more, not even how long they are. So the new level ends
// at the first mesh; `firstMesh` tells its name, and is empty when the level is whole. Also left out are
// entities that have no like today, with all below them, and state machines that cannot be read.
void KV_convertOldLevel(const CString& path, R_MemoryFile& level, CString& firstMesh);
