#pragma once

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "platform/services/DiskPath.h"
#include "testkit/Errors.h"
#include "testkit/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <string>

using testkit::errorOf;

// A test with a folder of its own as the root of the tree.
class TreeTest : public testing::Test {
protected:
    TreeTest() { File->setFileSystemRoot(folder.path().c_str()); }
    ~TreeTest() override {
        std::filesystem::remove_all(folder.path()); // so that no broken archive is read once more
        File->disablePriorityArchive();
        File->setSecondaryArchiveSearchPath("");
        File->setFileSystemRoot(programFolder.c_str());
    }

    static std::string load(const char* name, unsigned size = R_File::WholeFile) {
        const std::unique_ptr<char, void (*)(char*)> bytes(File->load(name, size), R_File::free);
        return {bytes.get(), size == R_File::WholeFile ? File->size(name) : size};
    }

    const std::filesystem::path programFolder = std::filesystem::current_path();
    const testkit::TemporaryFolder folder;
    const std::string root = platform::storedName(folder.path().native());
};
