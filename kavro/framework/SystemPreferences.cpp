#include "kavro/framework/SystemPreferences.h"

#include "kavro/framework/Resources.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "platform/windows/App.h"

#include <cstdlib>
#include <map>
#include <string>

namespace {

constexpr char section[] = "Local preferences";

// One list of the values for reading and writing. An empty text or -1 in the profile leaves the value as it
// is.
struct Reader {
    CWinApp* app;

    void operator()(const char* name, int& value) const { value = number(name, value); }
    void operator()(const char* name, bool& value) const { value = number(name, value) == 1; }
    void operator()(const char* name, double& value) const {
        const CString text = app->GetProfileString(section, name);
        if (!text.IsEmpty()) value = std::strtod(text, nullptr);
    }
    void operator()(const char* name, CString& value) const {
        const CString text = app->GetProfileString(section, name);
        if (!text.IsEmpty()) value = text;
    }
    void operator()(const char* name, KV_DirectoryPreference& value) const {
        (*this)(name, value.setting);
        value.current = value.setting;
    }
    void operator()(const char* name, G_Color& value) const {
        int parts[3];
        for (int i = 0; i < 3; ++i) {
            parts[i] = app->GetProfileInt(section, component(name, i), -1);
            if (parts[i] == -1) return;
        }
        value.r = static_cast<unsigned char>(parts[0]);
        value.g = static_cast<unsigned char>(parts[1]);
        value.b = static_cast<unsigned char>(parts[2]);
    }

    static CString component(const char* name, int i) {
        static constexpr const char* components[] = {"Red", "Green", "Blue"};
        return CString(name) + components[i];
    }
    int number(const char* name, int old) const {
        const int value = app->GetProfileInt(section, name, -1);
        return value == -1 ? old : value;
    }
};

// The values as this run has read or written them. Those that it has not changed itself are not written
// again: another editor may have changed them meanwhile.
std::map<std::string, std::string> known;

struct Writer {
    CWinApp* app;
    bool isStart = false; // the profile has just been read, and gets what it lacks

    void operator()(const char* name, int value) const { write(name, std::to_string(value)); }
    void operator()(const char* name, bool value) const { write(name, value ? "1" : "0"); }
    void operator()(const char* name, double value) const { write(name, std::to_string(value)); }
    void operator()(const char* name, const CString& value) const { write(name, std::string(value)); }
    void operator()(const char* name, const KV_DirectoryPreference& value) const {
        (*this)(name, value.setting);
    }
    void operator()(const char* name, const G_Color& value) const {
        const int parts[] = {value.r, value.g, value.b};
        for (int i = 0; i < 3; ++i) (*this)(Reader::component(name, i), parts[i]);
    }

    void write(const std::string& name, const std::string& text) const {
        std::string& last = known[name];
        if (isStart && !app->GetProfileString(section, name.c_str()).IsEmpty()) last = text;
        if (last != text && app->WriteProfileString(section, name.c_str(), text.c_str())) last = text;
    }
};

template <class Preferences, class Visitor> void visit(Preferences& p, const Visitor& value) {
    value("NeverBreakPortals", p.neverBreakPortals);
    value("AutoSaveInterval", p.autoSaveInterval);
    value("DistanceHidingOffset", p.distanceHidingOffset);
    value("EdgeThickness", p.edgeThickness);
    value("ExportDir", p.exportDir);
    value("IndicateOutsideLightmapTexels", p.indicateOutsideLightmapTexels);
    value("LevelDir", p.levelDir);
    value("SharedDBPath", p.sharedDBPath);
    value("SplitTolerance", p.splitTolerance);
    value("TextureDir", p.textureDir);
    value("TextureIncrement", p.textureIncrement);
    value("FontScale", p.fontScale);
    value("FlipMeshFaces", p.flipMeshFaces);
    value("GridMajorColor", p.gridMajorColor);
    value("GridMinorColor", p.gridMinorColor);
    value("PrefabDir", p.prefabDir);
    value("DumpStatistics", p.dumpStatistics);
    value("ImportDir", p.importDir);
    value("TriMeshDir", p.triMeshDir);
    value("DefaultSkin", p.defaultSkin);
    value("DefaultItem", p.defaultItem);
    value("DefaultFlare", p.defaultFlare);
    value("MinEdgeLength", p.minEdgeLength);
}

// An update may lie in another folder than the program did before, whose sample's database is gone.
bool isOfFormerProgram(CString database) {
    database.Replace('/', '\\');
    const CString beside = "\\bin\\samples\\shareddb";
    return database.Right(beside.GetLength()) == beside && !platform::fileInfo(database);
}

} // namespace

void KV_SystemPreferences::readProfile(CWinApp* app) {
    visit(*this, Reader{app});
    // For this run: the profile keeps the other one, which may lie on a share that is away for a while.
    if (isOfFormerProgram(sharedDBPath.setting)) sharedDBPath.set(KV_sampleDatabase());
    visit(*this, Writer{app, true});
}
void KV_SystemPreferences::writeProfile(CWinApp* app) const { visit(*this, Writer{app}); }

CString getDirectoryFromPath(const CString& path) { return platform::folderOf(path); }
