/*
 * Reads and writes the masks in array order, which therefore is their layout in the file.
 */
#include "scenedoc/document/SaveFeatures.h"

#include "bedrock/MemoryFile.h"

void KV_SaveFeatures::loadFeatures(R_MemoryFile& file) {
    for (unsigned& features : m_features) file >> features;
}

void KV_SaveFeatures::saveFeatures(R_MemoryFile& file) const {
    for (unsigned features : m_features) file << features;
}
