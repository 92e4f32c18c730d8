/*
 * Words the errors that stop a level from loading, one type for each reason. All derive from
 * X_LevelException, so a caller can catch them together or tell them apart.
 */
#pragma once

#include "bedrock/Exception.h"
#include "platform/services/DiskPath.h"

class X_LevelException : public R_Exception {
protected:
    /* Protected, so that only a derived type with a message of its own can be made. */
    X_LevelException() = default;
};

class X_LevelException_InvalidFormat : public X_LevelException {
public:
    explicit X_LevelException_InvalidFormat(const char* fileName) {
        setError("X_Level: File '%s' is not a valid level file", platform::shownName(fileName).c_str());
    }
};

class X_LevelException_NoDatabase : public X_LevelException {
public:
    explicit X_LevelException_NoDatabase(const char* fileName) {
        setError(
            "X_Level: File '%s' needs the shared game database, for the physical materials of what moves. "
            "X_Level::construct was given none, or one without any",
            platform::shownName(fileName).c_str());
    }
};

class X_LevelException_TooOldFileVersion : public X_LevelException {
public:
    /* X_Level::Content::read throws this after the mark has matched: the file is a level, but its
       version lies below OldestVersion. */
    explicit X_LevelException_TooOldFileVersion(const char* fileName) {
        setError("X_Level: File format in '%s' is too old to be loaded into game",
                 platform::shownName(fileName).c_str());
    }
};

class X_LevelException_UnableToValidateMaterialTemplate : public X_LevelException {
public:
    explicit X_LevelException_UnableToValidateMaterialTemplate(const char* materialTemplate) {
        setError("X_Level: Unable to validate material template '%s'", materialTemplate);
    }
};
