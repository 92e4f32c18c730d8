/*
 * Checks that document preferences survive being saved and loaded, that records of versions 0 to 5
 * still load, and which lists of steps are accepted. Saving goes through a memory stream, and two
 * sets of preferences are compared by their saved bytes, with a few getters to confirm the
 * meaning. Older records are written by hand, field by field, because their layout depends on the
 * version.
 */
#include "scenedoc/document/DocumentPreferences.h"
#include "testkit/Streams.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

static std::string write(const KV_DocumentPreferences& preferences) {
    return testkit::written([&](R_MemoryFile& file) { preferences.saveDocumentPreferences(file); });
}

TEST(DocumentPreferences, KeepsEveryField) {
    KV_DocumentPreferences preferences;
    preferences.firstWord = 7;
    preferences.backplane = 500;
    preferences.frontplane = 0.5;
    preferences.fov = 60;
    preferences.exitAcceleration = false;
    preferences.renderingMode = RM_LIGHT_LAYER_ONLY;
    preferences.connectedRooms = 5;
    preferences.angleSnap = 45;
    preferences.defaultUVScale = 64;
    preferences.lightmapRes = 4;
    preferences.averageLightmapBorder = false;
    preferences.viewportSize = 128;
    preferences.globalLightmapRes = 50;
    preferences.defaultLightColor = 0x102030;
    preferences.defaultLightIntensity = 3;
    preferences.bncMaxEnergyPerShoot = 4;
    preferences.bncStopAtEnergy = 5;
    preferences.bncIgnorePortals = true;
    preferences.backgroundColor = {1, 2, 3, 4};
    preferences.setAngleSnapSteps("1;90");
    preferences.setGridScaleSteps("0.5;1");
    // The extra spaces must not produce empty parameters.
    preferences.setExportParamValues(" -l  -d ");
    EXPECT_THAT(preferences.getExportParams(), ElementsAre("-l", "-d"));

    const std::string record = write(preferences);
    testkit::Reading file(record);
    KV_DocumentPreferences copy;
    copy.loadDocumentPreferences(file);
    // Nothing may be left over: the loader has to consume exactly what was saved.
    EXPECT_EQ(file.getRemaining(), 0u);
    EXPECT_EQ(write(copy), record);
    EXPECT_EQ(copy.defaultLightColor, 0x102030u);
    EXPECT_EQ(copy.backgroundColor, G_Color(1, 2, 3, 4));
    EXPECT_THAT(copy.getAngleSnapSteps(), ElementsAre(1, 90));
    EXPECT_THAT(copy.getGridScaleSteps(), ElementsAre(0.5, 1));
    EXPECT_THAT(copy.getExportParams(), ElementsAre("-l", "-d"));
}

// Each version has what came with it, and in its place what later ones no longer have.
TEST(DocumentPreferences, ReadsOlderVersions) {
    for (unsigned version = 0; version < 6; ++version) {
        SCOPED_TRACE(version);
        R_MemoryFile file(1024);
        file.createChunk(0, version);
        file << 0u << 900.0 << 0.2 << 65.0 << false << 2 << 4u << 30.0;
        // The order of these writes is the file format. A field that a version lacks must be left
        // out entirely, or all that follow would be read from the wrong place.
        if (version >= 5) file << CString("1;30");
        file << true << CString("1;2;4");
        file << 32u << 3.0 << false;
        if (version <= 1) file << true;
        file << 512u;
        if (version <= 1) file << 1u << 2u << 3.0;
        file << 80.0 << R_ULong(0xFF00FF) << 1.0f << 2.0f << 3.0f;
        if (version >= 3) file << true;
        if (version >= 4) file << CString("-v");
        file.closeChunk();
        file.toRead();

        KV_DocumentPreferences preferences;
        // The record holds no background colour. This odd value shows that loading resets the
        // colour instead of leaving the old one.
        preferences.backgroundColor = {9, 9, 9, 9};
        preferences.loadDocumentPreferences(file);
        EXPECT_EQ(preferences.getRenderingMode(), RM_DIFFUSE_LIGHTMAP);
        EXPECT_THAT(preferences.getGridScaleSteps(), ElementsAre(1, 2, 4));
        EXPECT_EQ(preferences.getViewportSize(), 512u);
        EXPECT_EQ(preferences.getGlobalLightmapRes(), 80);
        EXPECT_EQ(preferences.getBNCStopAtEnergy(), 3);
        // Version 5 brings its own list, "1;30", with two steps; earlier ones get the eleven
        // default steps.
        EXPECT_EQ(preferences.getAngleSnapSteps().size(), version >= 5 ? 2u : 11u);
        EXPECT_EQ(preferences.getBNCIgnorePortals(), version >= 3);
        EXPECT_EQ(preferences.getExportParamsText(), version >= 4 ? "-v" : "");
        EXPECT_EQ(preferences.getBGColor(), G_Color());
    }
}

TEST(DocumentPreferences, ChecksStepsThatPeopleType) {
    for (const char* good : {"1", "0.25;0.5;1;2", "0.5;1.0"})
        EXPECT_TRUE(KV_DocumentPreferences::checkStepValues(good));
    // Refused are an empty list, falling or repeated steps, a comma, zero, a negative step, a
    // trailing separator and a space. "0.5;2" rises properly but, unlike the accepted lists, has
    // no 1.
    for (const char* bad : {"", "0.5;2", "1;0.5", "1;1", "1,5", "0;1", "1;", "-1;1", "1; 2"})
        EXPECT_FALSE(KV_DocumentPreferences::checkStepValues(bad)) << bad;
}
