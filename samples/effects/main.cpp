// Makes the pictures of the sample effects, which the container scripts beside them name:
//
//   makeeffects samples/effects

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "platform/services/Files.h"
#include "samples/effects/Pictures.h"

#include <cstdio>

int main(int argc, char** argv) {
    if (argc != 2) {
        std::fprintf(stderr, "Usage: makeeffects FOLDER\n");
        return 2;
    }
    Sys->ceaseVerbose(0); // no log among the samples
    try {
        platform::changeFolder(R_File::getStartupDirectory());
        platform::createFolders(argv[1]);
        R_File::setFileSystemRoot(argv[1]);
        for (int i = 0; i < FlameFrames; ++i) paintFlame(i).save(R_STR("flame%02d.tga", i));
        for (int i = 0; i < SmokePuffs; ++i) {
            paintSmoke(i).save(R_STR("smoke%d.tga", i));
            paintSmokeAlpha(i).save(R_STR("smoke%d_alpha.tga", i));
        }
        paintSpark().save("spark.tga");
    } catch (R_Exception* error) {
        std::fprintf(stderr, "makeeffects: %s\n", error->getErrorMessage());
        return 1;
    }
}
