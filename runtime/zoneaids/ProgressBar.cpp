/*
 * Keeps one loading screen at a time in the variables of the namespace below. init builds the
 * sprites and adds up the steps, advance turns the name of a step into a part of the total weight,
 * and updateProgressBar lays out the two images and then draws a frame or tells X_Verbose.
 * Settings and parameters are kept as pointers, so they must outlive the bar. setGlobalSettings
 * has to come before init, which reads them.
 */
#include "runtime/zoneaids/ProgressBar.h"

#include "bedrock/String.h"
#include "outside/enginecore/driver/Driver.h"
#include "runtime/zoneaids/PictureViewer.h"
#include "runtime/zoneaids/Verbose.h"

#include <algorithm>
#include <utility>

namespace {

struct BarSprite : X_AdvSprite {
    explicit BarSprite(const char* fileName)
        : X_AdvSprite(fileName, false, P_MaterialDefinitions::FILTER_BILINEAR,
                      P_MaterialDefinitions::ADDRESS_CLAMP, false) {}

    // Shows the part of the image from one place of the bar to another.
    void show(float from, float to, const X_ProgressBar::GlobalSettings& settings, const M_Vector2& barSize) {
        // Both places are parts of the bar, 0 to 1, and cut size, position and texture alike, so
        // the image is uncovered and not squeezed. With x 20, a width of 100 and a progress of
        // 0.625, the remaining image starts at 82.5 and is 37.5 wide.
        setSize((to - from) * barSize.x, barSize.y);
        setScreenPosition(settings.x + from * barSize.x, settings.y);
        setUV({from, 0}, {to, 1});
    }
};

struct Bar {
    Bar(const char* picture, const X_ProgressBar::GlobalSettings& settings)
        : viewer(picture, P_Map::USAGE_PICTURE), filled(settings.filledImage),
          remaining(settings.remainingImage),
          size(settings.width == -1 ? float(filled.getMapWidth()) : settings.width,
               settings.height == -1 ? float(filled.getMapHeight()) : settings.height) {
        filled.addTo(viewer.getScene());
        remaining.addTo(viewer.getScene());
    }

    // The order matters: size reads the width of filled, which must be constructed before it, and
    // the sprites are destroyed before the viewer that owns their scene.
    X_PictureViewer viewer;
    BarSprite filled, remaining;
    M_Vector2 size;
};

X_ProgressBar::GlobalSettings* settings = nullptr;
X_ProgressBar::Parameters* parameters = nullptr;
Bar* bar = nullptr; // which nothing deletes at the end of the program: the driver is gone by then
int stepCount = 0;
float totalWeight = 0, lastDrawn = 0;
bool progressPrinting = false;

// A caller's open scene is open afterwards, too.
void drawFrame() {
    P_Driver& driver = *P_Driver::m_initializedDriver;
    const bool wasInsideScene = driver.isInsideScene();
    if (!wasInsideScene) driver.beginScene();
    bar->viewer.getScene()->render(bar->viewer.getCamera());
    driver.endScene();
    driver.swapScreen();
    if (wasInsideScene) driver.beginScene();
}

} // namespace

void X_ProgressBar::setGlobalSettings(GlobalSettings* newSettings) { settings = newSettings; }
bool X_ProgressBar::isInitialized() { return bar && parameters; }
void X_ProgressBar::setProgressPrinting(bool printing) { progressPrinting = printing; }
bool X_ProgressBar::getProgressPrinting() { return progressPrinting; }
P_Scene* X_ProgressBar::getScene() { return bar ? bar->viewer.getScene() : nullptr; }
P_Camera* X_ProgressBar::getCamera() { return bar ? bar->viewer.getCamera() : nullptr; }

void X_ProgressBar::init(Parameters* newParameters, bool noRender) {
    if (bar) deinit();
    bar = R_new<Bar>(newParameters->picture, *settings);
    // Set after the Bar is made: when an image throws, both pointers are null and isInitialized is
    // false. changeParameters needs it, as it returns early on null.
    parameters = newParameters;
    changeParameters(newParameters);
    lastDrawn = 0;
    updateProgressBar(0, noRender);
}

void X_ProgressBar::deinit() {
    R_delete(std::exchange(bar, nullptr));
    parameters = nullptr;
    stepCount = 0;
    totalWeight = lastDrawn = 0;
    if (progressPrinting) X_Verbose::printProgress("%s", "");
    progressPrinting = false;
}

void X_ProgressBar::changeParameters(Parameters* newParameters) {
    if (!parameters) return;
    parameters = newParameters;
    // lastDrawn stays, so the new steps draw nothing until they pass what was shown before or
    // reach 1.
    totalWeight = 0;
    for (stepCount = 0; stepCount < Parameters::MAXIMUM_STEPS && parameters->steps[stepCount].name;
         ++stepCount)
        totalWeight += parameters->steps[stepCount].weight;
}

void X_ProgressBar::updateProgressBar(float progress, bool noRender) {
    if (!isInitialized()) return;
    progress = std::clamp(progress, 0.0f, 1.0f);
    bar->filled.show(0, progress, *settings, bar->size);
    bar->remaining.show(progress, 1, *settings, bar->size);
    if (noRender) return;
    if (progressPrinting && X_Verbose::getVerboseObject())
        X_Verbose::printProgress("%s", "");
    else
        drawFrame();
}

void X_ProgressBar::advance(const char* step, float fraction) {
    if (!isInitialized()) return;
    float done = 0;
    int i = 0;
    for (; i < stepCount && R_StringI(parameters->steps[i].name) != step; ++i)
        done += parameters->steps[i].weight;
    if (i == stepCount) return;
    // With weights 1 and 3, half of the second step gives (1 + 0.5 * 3) / 4 = 0.625. Weights that
    // are all 0 give NaN, which fails both comparisons below, so nothing is drawn.
    const float progress = (done + fraction * parameters->steps[i].weight) / totalWeight;
    // So short a way that nobody would see it is not worth a frame.
    if (!(progress >= 1 || progress > lastDrawn + 0.01f)) return;
    updateProgressBar(progress, false);
    lastDrawn = progress;
}

void X_ProgressBar::advance(const char* step, int index, int count) {
    advance(step, float(index + 1) / float(count));
}
