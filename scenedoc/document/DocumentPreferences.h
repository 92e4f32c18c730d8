/*
 * Holds the editing, lightmap and light settings of one level as plain public fields, with getters
 * beside them. The lists are private, because each exists as text and as parsed values that only
 * the setters keep in step. The constructor fills in the defaults, so an object is usable before
 * anything is loaded.
 */
#pragma once

#include "outside/mathgfx/Color.h"
#include "platform/mfc/String.h"

#include <cstdint>
#include <vector>

class R_MemoryFile;

// These values are written to files as ints and index the table of names. Append new modes at the
// end and extend the table with them, or stored levels change their mode.
enum e_RenderingMode : int { RM_DIFFUSE_ONLY, RM_LIGHTMAP_ONLY, RM_DIFFUSE_LIGHTMAP, RM_LIGHT_LAYER_ONLY };

// The settings that travel with a level.
class KV_DocumentPreferences {
public:
    // Written with each saved record and compared on loading. Raise it when the layout changes,
    // and read the new field only from that version on.
    static constexpr int KAVRO_DOC_PREFERENCES_VERSION = 6;

    KV_DocumentPreferences() { setDefaultValues(); }
    void setDefaultValues();

    double getBackplane() const { return backplane; }
    double getFrontplane() const { return frontplane; }
    double getFOV() const { return fov; }
    void setFOV(double degrees) { fov = degrees; }
    bool isExitAcceleration() const { return exitAcceleration; }
    e_RenderingMode getRenderingMode() const { return renderingMode; }
    void setRenderingMode(e_RenderingMode mode) { renderingMode = mode; }
    // Returns false for a mode without a name, so a caller can count up from 0 until it fails to
    // list them all.
    static bool getRenderingModeString(int mode, CString& name);
    unsigned getConnectedRooms() const { return connectedRooms; }
    double getAngleSnap() const { return angleSnap; }
    void setAngleSnap(double snap) { angleSnap = snap; }
    // A reference to the member: the next successful setAngleSnapSteps or load replaces what it
    // shows.
    const std::vector<double>& getAngleSnapSteps() const { return m_angleSnapSteps; }
    const std::vector<double>& getGridScaleSteps() const { return m_gridScaleSteps; }
    unsigned getDefaultUVScale() const { return defaultUVScale; }
    double getLightMapRes() const { return lightmapRes; }
    bool isAverageLightmapBorder() const { return averageLightmapBorder; }
    unsigned getViewportSize() const { return viewportSize; }
    double getGlobalLightmapRes() const { return globalLightmapRes; }
    std::uint32_t getDefaultLightColor() const { return defaultLightColor; }
    float getDefaultLightIntensity() const { return defaultLightIntensity; }
    float getBNCMaxEnergyPerShoot() const { return bncMaxEnergyPerShoot; }
    float getBNCStopAtEnergy() const { return bncStopAtEnergy; }
    bool getBNCIgnorePortals() const { return bncIgnorePortals; }
    const std::vector<CString>& getExportParams() const { return m_exportParams; }
    const G_Color& getBGColor() const { return backgroundColor; }

    // The lists as people write them. What holds no step at all leaves the old steps.
    const CString& getAngleSnapStepsText() const { return m_angleSnapStepsText; }
    // Does not apply checkStepValues: order, duplicates and a missing 1 are accepted, and only
    // values not above 0 are left out of the numbers.
    void setAngleSnapSteps(const CString& steps);
    const CString& getGridScaleStepsText() const { return m_gridScaleStepsText; }
    void setGridScaleSteps(const CString& steps);
    const CString& getExportParamsText() const { return m_exportParamsText; }
    void setExportParamValues(const CString& text); // separated by blanks
    // Numbers above 0 separated by ";", rising, one of them exactly 1.
    static bool checkStepValues(const CString& steps);

    void loadDocumentPreferences(R_MemoryFile& file);
    void saveDocumentPreferences(R_MemoryFile& file) const;

    // Loaded and saved unchanged; nothing in this class acts on its value.
    unsigned firstWord;
    double backplane, frontplane, fov;
    bool exitAcceleration;
    e_RenderingMode renderingMode;
    unsigned connectedRooms;
    // Independent of the list of angle steps: neither setter adjusts the other, so the snap need
    // not be one of the steps.
    double angleSnap;
    unsigned defaultUVScale;
    double lightmapRes;
    bool averageLightmapBorder;
    unsigned viewportSize;
    double globalLightmapRes;
    // Converted to and from R_ULong at the file, whose type for it differs from this one.
    std::uint32_t defaultLightColor;
    float defaultLightIntensity, bncMaxEnergyPerShoot, bncStopAtEnergy;
    bool bncIgnorePortals;
    G_Color backgroundColor;

private:
    // These texts are what is saved. The vectors below are rebuilt from them on loading and never
    // written.
    CString m_angleSnapStepsText, m_gridScaleStepsText, m_exportParamsText;
    std::vector<double> m_angleSnapSteps, m_gridScaleSteps;
    std::vector<CString> m_exportParams;
};
