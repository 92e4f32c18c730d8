#pragma once

#include "bedrock/MemoryFile.h"
#include "platform/physics/System.h"

// Lets `platform/physics` write into a stream of ours, and read from it. Its bytes bear no tags.
class X_HavokBedrockStreamBuffer final : public hkStreamBuffer {
public:
    explicit X_HavokBedrockStreamBuffer(R_MemoryFile& file) : m_file(file) {}

    int write(const void* data, int size) override {
        m_file.write(data, size);
        return size;
    }
    int read(void* data, int size) override {
        m_file.read(data, size);
        return size;
    }

private:
    R_MemoryFile& m_file;
};
