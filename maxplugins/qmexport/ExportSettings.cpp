/*
 * Stores the dialog's settings as a bare sequence of binary values and loads them back. Both
 * directions walk the same table of members for the first part and then go through the rest by
 * hand, so the order of the statements is the file format. The version number stands first;
 * reading uses it to leave out the entries that an older file lacks, and those members keep the
 * values they had.
 */
#include "maxplugins/qmexport/ExportSettings.h"

#include "bedrock/MemoryFile.h"

#include <algorithm>
#include <cmath>

// A new entry belongs at the end of write(), raises this number and gets a version test of its own
// at the end of read(). Anywhere else it would shift all that follows in files already stored.
static constexpr int currentVersion = 10;

// In the file's order.
static constexpr int ExportSettings::*const firstEntries[] = {
    &ExportSettings::geometry,
    &ExportSettings::animation,
    &ExportSettings::cameras,
    &ExportSettings::environment,
    &ExportSettings::helpers,
    &ExportSettings::lights,
    &ExportSettings::materials,
    &ExportSettings::dumpInfo,
    &ExportSettings::copyTextures,
    &ExportSettings::reserved,
    &ExportSettings::loop,
    &ExportSettings::loopInterpolation,
    &ExportSettings::removeFloatingVertices,
    &ExportSettings::removeHiddenObjects,
    &ExportSettings::rescale,
    &ExportSettings::sampleRate,
    &ExportSettings::storedFrameRate,
};

bool ExportSettings::write(const std::string& fileName) {
    R_MemoryFile file(8192);
    file << currentVersion;
    for (int ExportSettings::*const entry : firstEntries) file << this->*entry;
    file << rotationDelta << rescaleValue;

    // A path used before moves to the front instead of standing there twice: "a", "b" with "b"
    // chosen becomes "b", "a". read() relies on this and takes the first path as the current one.
    if (const auto same = std::ranges::find(texturePaths, texturePath); same != texturePaths.end())
        texturePaths.erase(same);
    texturePaths.insert(texturePaths.begin(), texturePath);
    file.writeCount(texturePaths.size());
    for (const CString& path : texturePaths) file << (path.IsEmpty() ? CString(".") : path);

    file << retainHierarchies << positionDelta << int(interpolation) << pivotAsMeshCenter << maintainScaling
         << saveReferencesOnce << decreaseEndFrame << useGlobalRange << skinning;
    return file.save(fileName.c_str());
}

// A number that no control could have given is left as it was.
static void readNumber(R_MemoryFile& file, float& number) {
    float value;
    // Read in any case, so that the next entry is taken from its right place even if this number
    // is dropped.
    file >> value;
    if (std::isfinite(value)) number = value;
}

bool ExportSettings::read(const std::string& fileName) try {
    R_MemoryFile file(fileName.c_str(), R_MemoryFile::MemoryMethod);
    int version;
    file >> version;
    // Refused before any member has changed.
    if (version > currentVersion) return false;
    for (int ExportSettings::*const entry : firstEntries) file >> this->*entry;
    reserved = 1;
    if (sampleRate < 0 || sampleRate > HighestSampleRate) sampleRate = 0;
    readNumber(file, rotationDelta);
    readNumber(file, rescaleValue);

    const unsigned count = file.readCount();
    for (unsigned i = 0; i < count; ++i) {
        CString path;
        file >> path;
        texturePaths.push_back(path);
        if (!i) texturePath = path;
    }

    // A file of version 4 is read up to the interpolation; everything from pivotAsMeshCenter on
    // stays as it is.
    if (version > 1) file >> retainHierarchies;
    if (version > 2) readNumber(file, positionDelta);
    if (version > 3) {
        int number;
        file >> number;
        interpolation = QM2::interpolationOf(number);
    }
    if (version > 4) file >> pivotAsMeshCenter;
    if (version > 5) file >> maintainScaling;
    if (version > 6) file >> saveReferencesOnce;
    if (version > 7) file >> decreaseEndFrame;
    if (version > 8) file >> useGlobalRange;
    if (version > 9) file >> skinning;
    return true;
} catch (const R_Exception*) {
    return false;
}
