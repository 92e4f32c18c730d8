// Makes the sample level, "tworooms.lv2", with its pictures in a folder that holds the shared game database:
//
//   makesample samples

#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "platform/services/Files.h"
#include "samples/levels/Levels.h"
#include "scenedoc/document/Document.h"

#include <cstdio>

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "Usage: makesample FOLDER\n");
        return 2;
    }
    Sys->ceaseVerbose(0); // no log among the samples
    try {
        // The level knows its pictures by their paths in this folder.
        platform::changeFolder(R_File::getStartupDirectory());
        R_File::setFileSystemRoot(argv[1]);
        useSharedDB("shareddb");
        KV_Document document;
        document.createKavroLevelEntities();
        document.setInfoDocumentCreatedWithBuild("makesample");
        buildTwoRooms(document);
        for (const KV_Texture& picture : document.accessTextures()->list())
            picture.getImage()->save(picture.name());

        R_MemoryFile file(1u << 16, "tworooms.lv2");
        document.save(file);
        file.destruct();
    } catch (R_Exception* error) {
        std::fprintf(stderr, "makesample: %s\n", error->getErrorMessage());
        return 1;
    }
}
