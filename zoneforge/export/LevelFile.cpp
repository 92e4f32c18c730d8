/*
 * Opens the shared database and a level file, brings the level up to date and exports it. The
 * database must be open before the document is loaded and stay open until the document is gone.
 * Failures up to the end of prepareLevel are logged here and thrown on; the export itself runs
 * outside that handler. Its outcome is asked of wasLevelWritten afterwards.
 */
#include "zoneforge/export/LevelFile.h"

#include "bedrock/File.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "zoneforge/export/ErrorReport.h"
#include "zoneforge/export/Options.h"
#include "zoneforge/export/Zoneforge.h"

namespace zoneforge {

void prepareLevel(KV_Document& document) {
    // Polygons tidy up the texture space that is shown, and the game shows the first one.
    KV_DocumentPreferences& preferences = *document.accessPreferences();
    const e_RenderingMode shown = preferences.getRenderingMode();
    preferences.setRenderingMode(RM_DIFFUSE_LIGHTMAP);
    document.accessLevel()->visitTree([](KV_LevelEntity* entity) {
        // Texture coordinates are renewed for the polygons of a KV_LevelEntityMesh, keyframes only
        // for dynamic meshes that have animations; one entity may get both.
        if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity))
            for (KV_Polygon& polygon : mesh->m_polygons) polygon.calculateUVCoordinates();
        const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
        auto* const animated = dynamic_cast<KV_AnimationInterface*>(entity);
        if (mesh && mesh->isDynamic() && animated && animated->accessAnimations())
            animated->accessAnimations()->updateKeyframes();
    });
    preferences.setRenderingMode(shown);
}

static CString& databasePathOf() {
    static CString path;
    return path;
}

std::vector<std::string> getLevelParameters(const KV_Document& document) {
    std::vector<std::string> parameters;
    // Leaves out -p and -c, which would narrow the export to a part of the level. Case is ignored,
    // so "-P" is dropped as well; the others keep their order.
    for (const CString& parameter : document.getPreferences()->getExportParams())
        if (parameter.CompareNoCase("-p") != 0 && parameter.CompareNoCase("-c") != 0)
            parameters.emplace_back(parameter);
    return parameters;
}

static void openDatabase(const std::string& path) {
    // Opening makes names count from the program's folder again, also when it fails.
    const R_FileDirectoryChange here(R_File::getCurrentDirectory());
    R_String database;
    R_File::relativeToAbsolutePath(database, path.c_str());
    // Stored before the callback is registered and the database opened, so that whoever asks for
    // the path gets the absolute one.
    databasePathOf() = database.c_str();
    KV_Scenedoc::instance()->setSharedDBPathCallback(databasePathOf);
    KV_SharedDB::openInstance(database.c_str());
}

bool exportLevelFile(const std::string& databasePath, const std::string& levelPath, int argumentCount,
                     const char* const* arguments) {
    // Declared before the document and therefore destroyed after it, so the database outlives the
    // level. It is closed when an exception leaves the function too.
    const struct Closing {
        ~Closing() { KV_SharedDB::deleteInstance(); }
    } closing;
    KV_Document document;
    try {
        openDatabase(databasePath);
        R_MemoryFile file(levelPath.c_str(), R_MemoryFile::FileMethod);
        document.load(file);
        prepareLevel(document);
    } catch (...) {
        // Only the caller's arguments are parsed, as the level may not have been loaded far enough
        // to give its own.
        reportFailure(parseArguments(argumentCount, arguments), levelPath, describeException());
        throw;
    }
    std::vector<const char*> all(arguments, arguments + argumentCount);
    const std::vector<std::string> own = getLevelParameters(document);
    // These pointers lead into the strings of "own", which must stay unchanged until exportLevel
    // returns. The caller's arguments come first, and parseArguments keeps the first path it
    // meets.
    for (const std::string& parameter : own) all.push_back(parameter.c_str());
    exportLevel(&document, int(all.size()), all.data(), levelPath.c_str());
    return wasLevelWritten();
}

} // namespace zoneforge
