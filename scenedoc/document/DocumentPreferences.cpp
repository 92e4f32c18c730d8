/*
 * Fills, checks, loads and saves the settings of a level. Step lists arrive as text and are kept
 * both as that text and as numbers; the text is what goes into the file. Loading starts from the
 * defaults and then reads by the version of the record, so a setting that an old record lacks
 * keeps its default. Saving writes the newest layout in the order in which loading reads it, so
 * the two must change together.
 */
#include "scenedoc/document/DocumentPreferences.h"

#include "bedrock/MemoryFile.h"
#include "scenedoc/document/RecordVersion.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <iterator>

namespace {

// Indexed by the value of e_RenderingMode, so the order must follow the enum. Its length is also
// the upper bound for a mode read from a file.
const char* const renderingModes[] = {"Diffuse only", "Lightmap only", "Diffuse * Lightmap",
                                      "Light layer only"};

// What is no number counts as 0.
std::vector<double> parseSteps(const CString& text) {
    // atof stops at the next ";" by itself, and Find gives -1 after the last part, which ends the
    // loop once that part is stored. The result thus has at least one element: "1;" gives 1 and 0.
    std::vector<double> steps;
    for (int start = 0, end = 0; end >= 0; start = end + 1) {
        steps.push_back(std::atof(text.GetString() + start));
        end = text.Find(';', start);
    }
    return steps;
}

void setSteps(const CString& text, CString& storedText, std::vector<double>& storedSteps) {
    std::vector<double> steps = parseSteps(text);
    // Written as a negation so that a NaN is dropped too. The text is still stored whole: "0;5"
    // keeps both parts as text but yields the single step 5.
    std::erase_if(steps, [](double step) { return !(step > 0); });
    if (steps.empty()) return;
    storedText = text;
    storedSteps = std::move(steps);
}

} // namespace

void KV_DocumentPreferences::setDefaultValues() {
    firstWord = 0;
    backplane = 1000.0;
    frontplane = 0.1;
    fov = 70.0;
    exitAcceleration = true;
    renderingMode = RM_DIFFUSE_ONLY;
    connectedRooms = 3;
    angleSnap = 15.0;
    defaultUVScale = 128;
    lightmapRes = 2.0;
    averageLightmapBorder = true;
    viewportSize = 256;
    globalLightmapRes = 100.0;
    defaultLightColor = 0xFFFFFF;
    defaultLightIntensity = 100.0f;
    bncMaxEnergyPerShoot = 20.0f;
    bncStopAtEnergy = 2.0f;
    bncIgnorePortals = false;
    backgroundColor = G_Color();
    setAngleSnapSteps("0.5;1;1.25;2;2.5;5;10;11.25;15;22.5;45");
    setGridScaleSteps(
        "0.00390625;0.0078125;0.015625;0.03125;0.0625;0.125;0.25;0.5;1.0;2.0;4.0;8.0;16.0;32.0;64.0;"
        "128.0;256.0;512.0");
    setExportParamValues("");
}

// Leaves the name untouched when the mode is out of range.
bool KV_DocumentPreferences::getRenderingModeString(int mode, CString& name) {
    if (mode < 0 || mode >= std::ssize(renderingModes)) return false;
    name = renderingModes[mode];
    return true;
}

void KV_DocumentPreferences::setAngleSnapSteps(const CString& steps) {
    setSteps(steps, m_angleSnapStepsText, m_angleSnapSteps);
}

void KV_DocumentPreferences::setGridScaleSteps(const CString& steps) {
    setSteps(steps, m_gridScaleStepsText, m_gridScaleSteps);
}

void KV_DocumentPreferences::setExportParamValues(const CString& text) {
    m_exportParamsText = text;
    m_exportParams.clear();
    int position = 0;
    // Tokenize skips runs of separators and makes the position negative when no token is left, so
    // the test must come before the push.
    for (CString parameter = text.Tokenize(" \t", position); position >= 0;
         parameter = text.Tokenize(" \t", position))
        m_exportParams.push_back(parameter);
}

bool KV_DocumentPreferences::checkStepValues(const CString& text) {
    // Only digits, points and semicolons get through; signs, exponents and blanks fail here.
    if (text.SpanIncluding("0123456789.;") != text) return false;
    const std::vector<double> steps = parseSteps(text);
    // less_equal makes is_sorted refuse equal neighbours, so a first step above 0 puts the others
    // above 0 as well. "0.5;1;2" passes, "0.5;1;1" does not, and neither does "1;2;", whose last
    // part counts as 0.
    return steps.front() > 0 && std::is_sorted(steps.begin(), steps.end(), std::less_equal()) &&
           std::count(steps.begin(), steps.end(), 1.0) > 0;
}

void KV_DocumentPreferences::loadDocumentPreferences(R_MemoryFile& file) {
    setDefaultValues();
    R_MemoryFile::Chunk data = KV_takeRecord(file, KAVRO_DOC_PREFERENCES_VERSION);
    const unsigned version = data.getVersion();

    CString text;
    bool unusedFlag;
    int mode;
    data >> firstWord >> backplane >> frontplane >> fov >> exitAcceleration >> mode >> connectedRooms >>
        angleSnap;
    // Read as an int and checked before the cast, because the mode later serves as an index.
    renderingMode = mode >= 0 && mode < std::ssize(renderingModes) ? e_RenderingMode(mode) : RM_DIFFUSE_ONLY;
    if (version >= 5) {
        data >> text;
        setAngleSnapSteps(text);
    }
    // Read only to move past it, or the fields behind it would shift. A version 5 record holds
    // both the angle steps and this flag, version 6 only the steps.
    if (version <= 5) data >> unusedFlag;
    data >> text;
    setGridScaleSteps(text);
    data >> defaultUVScale >> lightmapRes >> averageLightmapBorder;
    if (version <= 1) data >> unusedFlag;
    data >> viewportSize;
    if (version <= 1) {
        unsigned unusedNumbers[2];
        double unusedFactor;
        data >> unusedNumbers[0] >> unusedNumbers[1] >> unusedFactor;
    }
    R_ULong lightColor;
    data >> globalLightmapRes >> lightColor >> defaultLightIntensity >> bncMaxEnergyPerShoot >>
        bncStopAtEnergy;
    defaultLightColor = lightColor;
    if (version >= 3) data >> bncIgnorePortals;
    if (version >= 4) {
        data >> text;
        setExportParamValues(text);
    }
    if (version >= 6)
        data >> backgroundColor.r >> backgroundColor.g >> backgroundColor.b >> backgroundColor.a;
}

void KV_DocumentPreferences::saveDocumentPreferences(R_MemoryFile& file) const {
    file.createChunk(0, KAVRO_DOC_PREFERENCES_VERSION);
    file << firstWord << backplane << frontplane << fov << exitAcceleration << static_cast<int>(renderingMode)
         << connectedRooms << angleSnap << m_angleSnapStepsText << m_gridScaleStepsText;
    file << defaultUVScale << lightmapRes << averageLightmapBorder << viewportSize << globalLightmapRes;
    file << R_ULong(defaultLightColor) << defaultLightIntensity << bncMaxEnergyPerShoot << bncStopAtEnergy
         << bncIgnorePortals << m_exportParamsText;
    file << backgroundColor.r << backgroundColor.g << backgroundColor.b << backgroundColor.a;
    file.closeChunk();
}
