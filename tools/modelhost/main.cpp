/*
 * Turns the command line into absolute paths, reads a scene and either opens the material editor
 * on it or builds it and hands it to the exporter. The material plug-in is loaded first, since its
 * classes make the materials that the builder needs; the export plug-in is loaded only after the
 * scene is complete. Errors are thrown as pointers and end in the one handler in main. The exit
 * code is 0 for success and for a call that asks for help, otherwise 1.
 */
#include "bedrock/File.h"
#include "bedrock/System.h"
#include "platform/services/Files.h"
#include "platform/services/Module.h"
#include "platform/services/Process.h"
#include "platform/services/Text.h"
#include "platform/windows/Session.h"
#include "tools/modelhost/CommandLine.h"
#include "tools/modelhost/LeftOut.h"
#include "tools/modelhost/MaterialEditor.h"
#include "tools/modelhost/SceneBuilder.h"

#include <cstdio>
#include <filesystem>
#include <memory>
#include <optional>

// Stands in for the modelling program: loads its two plug-ins and gives them a scene.

static max::ClassDesc& classOf(platform::Module& plugin, const std::string& name, int index) {
    const std::string file = platform::programFolder() + "/plugins/" + name + ".so";
    // A second call for the same module finds it loaded and only looks up another index, so that
    // material and texture come from one load.
    if (!plugin.isLoaded() && !plugin.load(file)) R_throw<GltfException>(file, platform::lastError());
    auto* const find = plugin.function<max::LibClassDescFunction>("LibClassDesc");
    max::ClassDesc* const found = find ? find(index) : nullptr;
    if (!found) R_throw<GltfException>(file, "this is not the plug-in that it should be");
    return *found;
}

static bool run(const CommandLine& line) {
    platform::Module materialPlugin, exportPlugin; // which outlive all that they made
    const GltfFile file(line.scene);
    max::Interface scene;
    scene.plugCfgDir = line.settings;
    SceneMaterials materials(file, classOf(materialPlugin, "qmmaterial", 0),
                             classOf(materialPlugin, "qmmaterial", 1));
    if (line.showsMaterials) {
        // Does not disturb the names on the command line, which main has made absolute.
        platform::changeFolder(platform::folderOf(line.scene)); // where its pictures are looked for
        // Leaving by OK or by Cancel is a success alike; only a dialog that could not be shown
        // gives -1.
        return MaterialEditor(materials).DoModal() != -1;
    }

    SceneBuilder builder(file, materials, scene, line.animation);
    materials.brightenPlainColors();
    materials.copyChosenPictures();
    // Comes before the list of what is left out, which speaks of the shown meshes alone.
    if (const std::string missing = showOnly(scene.root, line.only); !missing.empty())
        file.fail("there is no node \"" + missing + "\"");
    const std::string sceneName = platform::readable(line.scene); // whoever exports many asks which it was
    for (const std::string& kind : listLeftOut(file, builder.shownMeshes()))
        std::fprintf(stderr, "WARNING: Left out of %s: %s\n", sceneName.c_str(), kind.c_str());
    const std::string advice = builder.adviceOnFigure(); // with the names that -only knows
    builder.nameShownAlone();
    platform::createFolders(line.settings);
    const std::unique_ptr<max::SceneExport> exporter(
        static_cast<max::SceneExport*>(classOf(exportPlugin, "qmexport", 0).Create()));
    if (exporter->DoExport(line.model.c_str(), nullptr, &scene, line.isQuiet)) return true;
    std::fprintf(stderr, "%s%s was not exported.\n", platform::readable(advice).c_str(), sceneName.c_str());
    return false;
}

int main(int argc, char** argv) {
    R_File::setArchiveHandling(0);
    platform::changeFolder(R_File::getStartupDirectory()); // where the user stands
    Sys->ceaseVerbose(1);
    std::optional<CommandLine> line = parseCommandLine(argc, argv);
    if (!line) return platform::asksForHelp(argc, argv) ? 0 : 1;
    // Pictures are written by a library that has a current folder of its own.
    for (std::string* const name : {&line->scene, &line->model, &line->settings})
        if (!name->empty()) *name = std::filesystem::absolute(*name).lexically_normal();
    // The editor needs a session even when the line asks for quiet.
    std::optional<WindowSession> session;
    if (!line->isQuiet || line->showsMaterials) session.emplace(argc, argv);
    try {
        return run(*line) ? 0 : 1;
    } catch (const R_Exception* error) {
        std::fprintf(stderr, "%s\n", platform::readable(error->getErrorMessage()).c_str());
        return 1;
    }
}
