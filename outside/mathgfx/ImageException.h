/*
 * Gives the image code one family of exceptions, so that a caller can catch G_ImageException* for
 * all of them or a derived type for a single cause. The public constructors turn their arguments
 * into the finished message at once through setError. File names pass through platform::shownName
 * before they are put into it.
 */
#pragma once

#include "bedrock/Exception.h"
#include "platform/services/DiskPath.h"

class G_ImageException : public R_Exception {
protected:
    G_ImageException() = default;
};

class G_ImageException_UnknownImageFormat : public G_ImageException {
public:
    explicit G_ImageException_UnknownImageFormat(const char* fileName) {
        setError("The format of the image \"%s\" is not known. TGA, BMP, PCX, JPEG and DDS are",
                 platform::shownName(fileName).c_str());
    }
};

class G_ImageException_IllegalSize : public G_ImageException {
public:
    G_ImageException_IllegalSize(long long width, long long height) {
        setError("An image cannot have %lld x %lld pixels", width, height);
    }
};

class G_ImageException_SaveFailed : public G_ImageException {
public:
    G_ImageException_SaveFailed(const char* fileName, const char* reason) {
        setError("The image \"%s\" was not saved: %s", platform::shownName(fileName).c_str(), reason);
    }
};

// The data is not what its format says, or of a kind that is not read.
class G_ImageLoaderException : public G_ImageException {
public:
    G_ImageLoaderException(const char* what, const char* reason) {
        setError("Unable to read %s: %s", platform::shownName(what).c_str(), reason);
    }

protected:
    // For derived classes that set a whole message of their own, without the "Unable to read"
    // wording.
    G_ImageLoaderException() = default;
};

class G_ImageLoaderException_DDSDecode : public G_ImageLoaderException {
public:
    // The reason goes in as an argument and not as the format, so a percent sign in it stays plain
    // text.
    explicit G_ImageLoaderException_DDSDecode(const char* reason) { setError("%s", reason); }
};
