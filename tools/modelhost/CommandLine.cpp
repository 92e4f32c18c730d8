/*
 * Turns the program's arguments into a CommandLine, or prints why it cannot and returns nothing.
 * One pass collects options and file names in any order. Only then is the number of files checked,
 * because it depends on whether -materials was among them. The model's ending is checked next, and
 * a default folder for the settings is filled in last.
 */
#include "tools/modelhost/CommandLine.h"

#include "platform/services/DiskPath.h"
#include "platform/services/Process.h"
#include "platform/services/Settings.h"
#include "platform/services/Text.h"

#include <cstdio>
#include <string_view>

static constexpr const char usage[] =
    "Exports a glTF scene as a model of the engine.\n"
    "\n"
    "    modelhost hero.glb hero.qm2      asks what to export, and how\n"
    "    modelhost hero.glb -materials    shows the scene's materials, to change them\n"
    "\n"
    "    -animation NAME   the clip to export, \"Animation 0\" and so on where they have no names;\n"
    "                      without it everything stands in the bind pose\n"
    "    -only NAME        hides all but this node and what hangs on it; may be given again\n"
    "    -settings FOLDER  where the settings of the dialogs are kept\n"
    "    -quiet            asks nothing and takes the settings of the last time, but all frames\n"
    "                      of the scene. QMExportAdditional.cfg in the folder of the settings can\n"
    "                      choose some, in its block [animation]: startFrame, endFrame and\n"
    "                      loopToFrame, only all three together\n"
    "\n"
    "An animated figure takes an export of its skin (-only BODY) and one of its bones (-only HIPS), both "
    "without an\n"
    "animation, and then one of the bones for each animation.\n";

// Terminals speak UTF-8, the scene's names do not.
static std::string nameFrom(std::string_view argument) {
    // Names of clips and nodes go through here, as they are compared with the scene's. Paths do
    // not, and keep their bytes. An argument that is not valid UTF-8 is taken as it stands.
    return platform::isUtf8(argument) ? platform::fromUtf8(argument) : std::string(argument);
}

std::optional<CommandLine> parseCommandLine(int count, const char* const* arguments) {
    // Help goes to the standard output, complaints to the error output. The caller gets nothing in
    // both cases.
    if (platform::asksForHelp(count, arguments)) {
        std::fputs(usage, stdout);
        return {};
    }
    CommandLine line;
    std::vector<std::string> files;
    for (int i = 1; i < count; ++i) {
        const std::string_view argument = arguments[i];
        // An empty value counts as none, so -animation "" ends in the complaint below. A value may
        // begin with a dash, though: -only -quiet hides all but a node called "-quiet".
        const bool hasValue = i + 1 < count && *arguments[i + 1];
        if (argument == "-quiet") {
            line.isQuiet = true;
        } else if (argument == "-materials") {
            line.showsMaterials = true;
        } else if (argument == "-animation" && hasValue) {
            line.animation = nameFrom(arguments[++i]);
        } else if (argument == "-only" && hasValue) {
            line.only.push_back(nameFrom(arguments[++i]));
        } else if (argument == "-settings" && hasValue) {
            line.settings = arguments[++i];
        } else if (!argument.starts_with('-')) {
            files.emplace_back(argument);
        } else {
            std::fprintf(stderr, "\"%s\" is no option, or lacks its value.\n\n%s", arguments[i], usage);
            return {};
        }
    }
    // The materials are shown for a scene alone, while an export needs the scene and the model. A
    // single name without -materials therefore prints the usage.
    if (files.size() != (line.showsMaterials ? 1 : 2)) {
        std::fputs(usage, stderr);
        return {};
    }
    line.scene = files[0];
    // The model stays empty when materials are shown.
    if (!line.showsMaterials) line.model = files[1];
    // Where a shell writes out "*.glb", the second name is another scene.
    if (!line.showsMaterials && !platform::matchesWildcard("*.qm2", line.model)) {
        std::fprintf(stderr, "A model's name ends in \".qm2\", which \"%s\" does not.\n", line.model.c_str());
        return {};
    }
    // Empty can only mean that -settings was not given, since an empty value is refused above. The
    // default is a folder beside the program's own settings file.
    if (line.settings.empty())
        line.settings = platform::Settings("modelhost").file().parent_path() / "modelhost";
    return line;
}
