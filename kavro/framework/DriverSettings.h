#pragma once

class CWinApp;

// The size in which a scene view opens.
struct KV_Q7_Driver_Settings {
    bool valid = true;
    int width = 640, height = 480;

    bool operator==(const KV_Q7_Driver_Settings&) const = default;

    void load(CWinApp* app);
    void save(CWinApp* app) const;
    void reset() { *this = {false, 0, 0}; }
    void resetWhenValid() {
        if (valid) reset();
    }
};
