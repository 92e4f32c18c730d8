#pragma once

class P_Camera;
class P_Scene;

// The screen behind which a level loads: a picture, and on it a bar of two images, the one of what is done
// and the one of what is still to come. Loading advances it by the names of its steps, each as long as its
// weight.
namespace X_ProgressBar {

// Both structures stay the caller's, who keeps them while the bar is shown.
struct GlobalSettings {
    float x, y;          // of the bar's left end
    float width, height; // -1 takes that of the filled image
    const char* filledImage;
    const char* remainingImage;
};

struct Parameters {
    static constexpr int MAXIMUM_STEPS = 64;

    struct Step {
        const char* name;
        float weight;
    };

    const char* picture;
    Step steps[MAXIMUM_STEPS + 1]; // up to the first without a name
};

void setGlobalSettings(GlobalSettings* settings); // before init

// Shows the bar, in place of one that is shown. Throws what goes wrong with the images.
void init(Parameters* parameters, bool noRender);
void deinit();
bool isInitialized();
void changeParameters(Parameters* parameters); // other steps; what is drawn stays

void updateProgressBar(float progress, bool noRender); // 0 to 1
// How much of a step is done. Letter case does not matter; a name that is no step changes nothing.
void advance(const char* step, float fraction);
void advance(const char* step, int index, int count); // the part with this index is done

// Progress goes to the receiver of X_Verbose, if there is one, in place of the screen. Ends with the bar.
void setProgressPrinting(bool printing);
bool getProgressPrinting();

// Null while there is no bar.
P_Scene* getScene();
P_Camera* getCamera();

} // namespace X_ProgressBar
