/*
 * Keeps a width and height in the profile; load takes 640 by 480 for missing values, raises small
 * ones to 160 by 120 and leaves valid untouched.
 */
#include "kavro/framework/DriverSettings.h"

#include "platform/windows/App.h"

#include <algorithm>

static constexpr char section[] = "EngineDisplay";

void KV_Q7_Driver_Settings::load(CWinApp* app) {
    width = std::max(app->GetProfileInt(section, "Screen width", 640), 160);
    height = std::max(app->GetProfileInt(section, "Screen height", 480), 120);
}

void KV_Q7_Driver_Settings::save(CWinApp* app) const {
    app->WriteProfileInt(section, "Screen width", width);
    app->WriteProfileInt(section, "Screen height", height);
}
