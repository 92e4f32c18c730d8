/*
 * Checks the tag before the version, whose range has a meaning for the expected type alone, and
 * leaves the file behind both.
 */
#include "particles/sparklib/RecordReading.h"

#include "particles/sparklib/Exceptions.h"

int PS_readRecordStart(R_MemoryFile& file, const PS_RecordType& type) {
    int tag, version;
    file >> tag >> version;
    if (tag != type.tag) R_throw<PS_FileFormatException>(type, file.getFilename());
    if (version < type.oldestVersion || version > type.version)
        R_throw<PS_FileVersionException>(type, version, file.getFilename());
    return version;
}
