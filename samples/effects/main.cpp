// Makes the sample effects and their pictures in a folder that holds their container scripts:
//
//   makeeffects samples/effects

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "particles/sparkedit/model/Configuration.h"
#include "platform/mfc/Archive.h"
#include "platform/services/Files.h"
#include "samples/effects/Effects.h"
#include "samples/effects/Pictures.h"

#include <cstdio>

static void save(void (*make)(PSE_Configuration&), const char* name) {
    PSE_Configuration effect;
    make(effect);
    CFile file(name, CFile::modeCreate | CFile::modeWrite);
    CArchive archive(&file, CArchive::store);
    effect.store(archive);
    archive.Close();
    file.Close();
}

int main(int argc, char** argv) {
    if (argc != 2 || *argv[1] == '-') { // --help is no folder
        std::fprintf(stderr, "Usage: makeeffects FOLDER\n");
        return 2;
    }
    Sys->ceaseVerbose(0); // no log among the samples
    try {
        platform::changeFolder(R_File::getStartupDirectory());
        platform::createFolders(argv[1]);
        R_File::setFileSystemRoot(argv[1]); // which enters it
        for (int i = 0; i < FlameFrames; ++i) paintFlame(i).save(R_STR("flame%02d.tga", i));
        for (int i = 0; i < SmokePuffs; ++i) {
            paintSmoke(i).save(R_STR("smoke%d.tga", i));
            paintSmokeAlpha(i).save(R_STR("smoke%d_alpha.tga", i));
        }
        paintSpark().save("spark.tga");
        save(makeFire, "fire.pse");
        save(makeSmoke, "smoke.pse");
        save(makeSparks, "sparks.pse");
    } catch (CException* error) {
        error->ReportError(); // which prints it
        return 1;
    }
}
