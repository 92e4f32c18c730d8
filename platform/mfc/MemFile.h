#pragma once

#include "platform/mfc/File.h"

#include <vector>

// A file in memory, for reading and writing alike. It grows by doubling, whatever it starts with.
class CMemFile : public CFile {
    DECLARE_DYNAMIC(CMemFile)

    explicit CMemFile(unsigned growBytes = 1024) { m_data.reserve(growBytes); }
    CMemFile(const void* data, unsigned size); // holds a copy

    unsigned Read(void* data, unsigned count) override;
    void Write(const void* data, unsigned count) override;

    const unsigned char* GetBuffer() const {
        return m_data.data();
    } // GetLength() bytes, until the next Write

private:
    std::vector<unsigned char> m_data;
};
