/*
 * Counts records newer than their reader knows. The count is never reset, so compare it before and
 * after a read.
 */
#include "scenedoc/document/RecordVersion.h"

static int newerRecords = 0;

R_MemoryFile::Chunk KV_takeRecord(R_MemoryFile& file, int newest) {
    R_MemoryFile::Chunk record = file.takeChunk();
    KV_noteVersion(record, newest);
    return record;
}

void KV_noteVersion(const R_MemoryFile::Chunk& record, int newest) {
    if (record.isValid() && record.getVersion() > static_cast<unsigned>(newest)) ++newerRecords;
}

int KV_countNewerRecords() { return newerRecords; }
