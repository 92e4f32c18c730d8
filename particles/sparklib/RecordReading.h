#pragma once

#include "particles/sparklib/SetFormat.h"

// Reads how a record begins and answers its version. Throws PS_FileFormatException when another one stands
// there, PS_FileVersionException when this version is not read.
int PS_readRecordStart(R_MemoryFile& file, const PS_RecordType& type);

// Choices and switches are stored as ints.
template <class T> void PS_readInt(R_MemoryFile& file, T& value) {
    int number;
    file >> number;
    value = T(number);
}
