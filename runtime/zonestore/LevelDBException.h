/*
 * Errors about a level file whose version does not fit or that names something the shared database
 * lacks. Each builds its message in its constructor, and the common base lets a caller catch them
 * together, apart from other exceptions.
 */
#pragma once

#include "bedrock/Exception.h"

class X_LevelDBException : public R_Exception {
protected:
    X_LevelDBException() = default;
};

class X_LevelDBException_WrongVersion : public X_LevelDBException {
public:
    /* The found version comes first here but last in the message: (31, 32) reads "expected 32,
       found 31". */
    X_LevelDBException_WrongVersion(int found, int expected) {
        setError("X_LevelDB Wrong version, expected %d, found %d!", expected, found);
    }
};

class X_LevelDBException_InvalidCategory : public X_LevelDBException {
public:
    explicit X_LevelDBException_InvalidCategory(const char* category) {
        setError("X_LevelDBMaterialContainer: Material category '%s' not found in X_SharedDB!", category);
    }
};

class X_LevelDBException_InvalidCharacter : public X_LevelDBException {
public:
    explicit X_LevelDBException_InvalidCharacter(const char* skin) {
        setError("X_LevelDBCharacterContainer: Character skin '%s' not found in X_SharedDB!", skin);
    }
};

class X_LevelDBException_InvalidLevelItem : public X_LevelDBException {
public:
    explicit X_LevelDBException_InvalidLevelItem(const char* item) {
        setError("X_LevelDBLevelItemContainer: LevelItem '%s' not found in X_SharedDB!", item);
    }
};
