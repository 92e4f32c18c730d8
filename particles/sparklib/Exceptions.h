/*
 * Words the errors for particle sets that cannot be loaded, each with the name of the file.
 */
#pragma once

#include "bedrock/Exception.h"
#include "particles/sparklib/SetFormat.h"
#include "platform/services/DiskPath.h"

/* The protected constructor leaves creation to derived classes, while a handler for this type
   catches them all. */
class PS_Exception : public R_Exception {
protected:
    PS_Exception() = default;
};

class PS_FileFormatException : public PS_Exception {
public:
    PS_FileFormatException(const PS_RecordType& record, const char* fileName) {
        setError("PS_ParticleSystem: Invalid File Structure in %s\nin %s", record.name,
                 platform::shownName(fileName).c_str());
    }
};

class PS_FileVersionException : public PS_Exception {
public:
    PS_FileVersionException(const PS_RecordType& record, int version, const char* fileName) {
        /* Both versions are shown in hexadecimal, padded to eight places, so version 16 appears as
           10. */
        setError("PS_ParticleSystem: Invalid File Version in %s\nCurrent: %8x  Expected: %8x\nin %s",
                 record.name, version, record.version, platform::shownName(fileName).c_str());
    }
};

class PS_NotExportedException : public PS_Exception {
public:
    explicit PS_NotExportedException(const char* fileName) {
        setError("PS_ParticleSystem: %s is an effect of the editor, which has to export it first",
                 platform::shownName(fileName).c_str());
    }
};
