/*
 * Holds the user's settings with their defaults, which stay in force where the profile has no
 * value. Folders come in pairs: the stored setting and the current folder that dialogs use. The
 * folder setters change only the current one, so browsing during a run does not alter what is
 * written to the profile.
 */
#pragma once

#include "outside/mathgfx/Color.h"
#include "platform/mfc/String.h"

class CWinApp;

// A folder that a dialog begins in: the one of the settings at first, then where the user last was.
struct KV_DirectoryPreference {
    // Only the first is written to the profile; reading copies it to the second.
    CString setting, current;

    void set(const char* folder) { setting = current = folder; }
    bool hasSetting() const { return !setting.IsEmpty(); }
    bool operator==(const KV_DirectoryPreference&) const = default;
};

// The editor's settings of one user. Kept in the profile's section "Local preferences".
struct KV_SystemPreferences {
    // A number, not a switch: mayBreakPortals is true for 0 alone.
    int neverBreakPortals = 1;
    int autoSaveInterval = 10; // minutes
    double distanceHidingOffset = 50;
    double edgeThickness = 0.0001;
    int indicateOutsideLightmapTexels = 1;
    double splitTolerance = 0.0001;
    double textureIncrement = 0.01;
    double fontScale = 1;
    // Each colour takes three profile entries, such as GridMajorColorRed with 96. If one of them
    // is missing on reading, the whole colour stays as it was.
    G_Color gridMajorColor{96, 160, 96}, gridMinorColor{64, 96, 64};
    // Read as true only when the profile holds 1; another number gives false.
    bool flipMeshFaces = false;
    bool dumpStatistics = true;
    double minEdgeLength = 0.01;
    KV_DirectoryPreference exportDir, levelDir, sharedDBPath, prefabDir, textureDir, importDir, triMeshDir;
    CString defaultSkin, defaultItem, defaultFlare;

    // Includes the current folders, so two sets can differ merely by where the user last was.
    bool operator==(const KV_SystemPreferences&) const = default;

    // Also writes to the profile the values that it lacks.
    void readProfile(CWinApp* app);
    void writeProfile(CWinApp* app) const;

    bool mayBreakPortals() const { return neverBreakPortals == 0; }
    int getAutoSaveInterval() const {
        // Limits the minutes to 0 through 60: -5 gives 0, 10 stays 10, and 90 gives 60.
        return autoSaveInterval < 1 ? 0 : autoSaveInterval > 60 ? 60 : autoSaveInterval;
    }
    double getDistanceHidingOffset() const { return distanceHidingOffset; }
    double getFontScale() const { return fontScale; }
    void setFontScale(double scale) { fontScale = scale; }
    const G_Color& getGridMajorColor() const { return gridMajorColor; }
    const G_Color& getGridMinorColor() const { return gridMinorColor; }
    bool getDumpStatistics() const { return dumpStatistics; }
    double getMinEdgeLength() const { return minEdgeLength; }

    const CString& getLevelDirectory() const { return levelDir.current; }
    void setLevelDirectory(const CString& folder) { levelDir.current = folder; }
    const CString& getExportDirectory() const { return exportDir.current; }
    void setExportDirectory(const CString& folder) { exportDir.current = folder; }
    // A change through this reference lasts for the run, as with setSharedDBPath; the stored
    // setting stays.
    CString& accessSharedDBPath() { return sharedDBPath.current; }
    const CString& getSharedDBPath() const { return sharedDBPath.current; }
    void setSharedDBPath(const CString& folder) { sharedDBPath.current = folder; }
    const CString& getPrefabDirectory() const { return prefabDir.current; }
    void setPrefabDirectory(const CString& folder) { prefabDir.current = folder; }
    const CString& getTextureDirectory() const { return textureDir.current; }
    void setTextureDirectory(const CString& folder) { textureDir.current = folder; }
    void setImportDirectory(const CString& folder) { importDir.current = folder; }
    const CString& getTriMeshDirectory() const { return triMeshDir.current; }
    void setTriMeshDirectory(const CString& folder) { triMeshDir.current = folder; }
    const CString& getDefaultSkin() const { return defaultSkin; }
    void setDefaultSkin(const CString& name) { defaultSkin = name; }
    const CString& getDefaultItem() const { return defaultItem; }
    void setDefaultItem(const CString& name) { defaultItem = name; }
    const CString& getDefaultFlare() const { return defaultFlare; }
    void setDefaultFlare(const CString& name) { defaultFlare = name; }
};

CString getDirectoryFromPath(const CString& path);
