#include "zoneforge/export/LevelFile.h"

#include "bedrock/File.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "zoneforge/export/Zoneforge.h"

namespace zoneforge {

void prepareLevel(KV_Document& document) {
    document.accessLevel()->visitTree([](KV_LevelEntity* entity) {
        if (auto* const mesh = dynamic_cast<KV_LevelEntityMesh*>(entity))
            for (KV_Polygon& polygon : mesh->m_polygons) polygon.calculateUVCoordinates();
        const auto* const mesh = dynamic_cast<const KV_MeshInterface*>(entity);
        auto* const animated = dynamic_cast<KV_AnimationInterface*>(entity);
        if (mesh && mesh->isDynamic() && animated && animated->accessAnimations())
            animated->accessAnimations()->updateKeyframes();
    });
}

static CString& databasePathOf() {
    static CString path;
    return path;
}

std::vector<std::string> getLevelParameters(const KV_Document& document) {
    std::vector<std::string> parameters;
    for (const CString& parameter : document.getPreferences()->getExportParams())
        if (parameter.CompareNoCase("-p") != 0 && parameter.CompareNoCase("-c") != 0)
            parameters.emplace_back(parameter);
    return parameters;
}

bool exportLevelFile(const std::string& databasePath, const std::string& levelPath, int argumentCount,
                     const char* const* arguments) {
    // Opening the database makes names count from the program's folder again.
    const std::string folder = R_File::getCurrentDirectory();
    R_String database;
    R_File::relativeToAbsolutePath(database, databasePath.c_str());
    databasePathOf() = database.c_str();
    KV_Scenedoc::instance()->setSharedDBPathCallback(databasePathOf);
    const struct Opening {
        KV_SharedDB* const database = KV_SharedDB::createInstance(); // or the user has been told
        ~Opening() { KV_SharedDB::deleteInstance(); }
    } opening;
    if (!opening.database) return false;
    R_File::changeDirectory(folder.c_str());

    KV_Document document;
    R_MemoryFile file(levelPath.c_str(), R_MemoryFile::FileMethod);
    document.load(file);
    prepareLevel(document);
    std::vector<const char*> all(arguments, arguments + argumentCount);
    const std::vector<std::string> own = getLevelParameters(document);
    for (const std::string& parameter : own) all.push_back(parameter.c_str());
    exportLevel(&document, int(all.size()), all.data(), levelPath.c_str());
    return wasLevelWritten();
}

} // namespace zoneforge
