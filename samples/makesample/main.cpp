// Makes the sample level, "tworooms.lv2", with its pictures in a folder that holds the shared game database,
// and the same level ready to be lit, with its rooms selected, in "lighting":
//
//   makesample samples

#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "platform/services/Files.h"
#include "platform/services/Text.h"
#include "samples/levels/Levels.h"
#include "scenedoc/document/Document.h"
#include "scenedoc/document/SharedDB.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/geometry/Polygon.h"

#include <cstdio>
#include <string>

// As the editor saves a level that it has read and drawn, with sorted materials and textures that begin near
// 0: its first save changes nothing.
static void save(const KV_Document& document, const char* name) {
    R_MemoryFile made(1u << 16), file(1u << 16, name);
    document.save(made);
    made.toRead();
    KV_Document level;
    level.load(made);
    level.accessLevel()->visitTree([](KV_LevelEntity* entity) {
        if (auto* const mesh = dynamic_cast<KV_Mesh*>(entity))
            for (KV_Polygon& polygon : mesh->m_polygons) polygon.calculateUVCoordinates();
    });
    level.save(file);
    file.destruct();
}

int main(int argc, char** argv) {
    if (argc != 2 || *argv[1] == '-') { // --help is no folder
        std::fprintf(stderr, "Usage: makesample FOLDER\n");
        return 2;
    }
    Sys->ceaseVerbose(0); // no log among the samples
    try {
        // The level knows its pictures by their paths in this folder.
        platform::changeFolder(R_File::getStartupDirectory());
        R_File::setFileSystemRoot(argv[1]);
        KV_SharedDB::openInstance("shareddb");
        platform::createFolders(std::string(argv[1]) + "/lighting");
        KV_Document document;
        document.createKavroLevelEntities();
        document.setInfoDocumentCreatedWithBuild("makesample");
        buildTwoRooms(document);
        for (const KV_Texture& picture : document.accessTextures()->list())
            File->save(picture.name(), picture.getSource(), unsigned(picture.getSourceSize()));

        save(document, "tworooms.lv2");
        for (KV_LevelEntity* entity : document.accessLevel()->getTopLevelChildren())
            if (auto* const room = dynamic_cast<KV_LevelEntityMesh*>(entity))
                document.accessSelection()->add(room);
        save(document, "lighting/tworooms.lv2");
    } catch (R_Exception* error) {
        std::fprintf(stderr, "makesample: %s\n", platform::readable(error->getErrorMessage()).c_str());
        return 1;
    }
}
