/*
 * Keeps the display settings in the program's profile between runs. One list, forEach, pairs each
 * stored name with its member, and load and save walk it with read or write; the overloads for
 * text and numbers are picked by the member's type.
 */
#include "particles/sparkedit/DisplaySettings.h"

#include "platform/windows/App.h"

namespace Q7T {

// Every value with its name: `exchange` reads or writes it.
template <class Values, class Exchange> static void forEach(Values& values, Exchange exchange) {
    // The names are the keys in the profile: a changed one no longer finds what was stored. The
    // three object pointers are not listed, so load leaves them null.
    exchange("Driver name", values.driverName);
    exchange("CPU driver name", values.cpuDriverName);
    exchange("HW level name", values.hwLevelName);
    exchange("Screen width", values.screenWidth);
    exchange("Screen height", values.screenHeight);
    exchange("Screen depth", values.screenDepth);
    exchange("Screen buffering", values.screenBuffering);
}

static constexpr const char* section = "Settings";

static void read(CWinApp& app, const char* name, CString& text) {
    text = app.GetProfileString(section, name);
}
static void read(CWinApp& app, const char* name, int& number) {
    // The present value is the fallback, so after the reset in load a missing width becomes 640.
    number = app.GetProfileInt(section, name, number);
}
static void write(CWinApp& app, const char* name, const CString& text) {
    app.WriteProfileString(section, name, text);
}
static void write(CWinApp& app, const char* name, int number) { app.WriteProfileInt(section, name, number); }

void Settings::load(CWinApp& app) {
    *this = {};
    forEach(*this, [&](const char* name, auto& value) { read(app, name, value); });
}

void Settings::save(CWinApp& app) const {
    forEach(*this, [&](const char* name, const auto& value) { write(app, name, value); });
}

} // namespace Q7T
