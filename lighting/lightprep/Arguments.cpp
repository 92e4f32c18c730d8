/*
 * Reads the command line of the converter, opens the shared database and then runs one of two
 * conversions: a level into a scene, or a lit scene back into a copy of its level. Parsing comes
 * first, since it sets the direction and the full file names that the run depends on. What can't
 * be done ends in a CV_InvalidArgumentsException, thrown through a single helper.
 */
#include "lighting/lightprep/Arguments.h"

#include "bedrock/File.h"
#include "bedrock/MemoryFile.h"
#include "bedrock/System.h"
#include "gi/stream/Console.h"
#include "gi/stream/FileBinStream.h"
#include "lighting/lightprep/Export.h"
#include "lighting/lightprep/Import.h"
#include "platform/services/DiskPath.h"
#include "platform/services/Files.h"
#include "scenedoc/document/Scenedoc.h"
#include "scenedoc/document/SharedDB.h"

#include <filesystem>

namespace {

constexpr const char* Usage = "Arguments: Convert shareddbpath /option infile outfile [sourceLVL]\n"
                              "  where option   /e   exports from Kavro to BNC\n"
                              "               /i   imports from BNC to Kavro\n"
                              "\t\t\t\t\t[sourceLVL] must be given!\n";

[[noreturn]] void refuse(const char* text) { R_throw<CV_InvalidArgumentsException>(text); }

// What the name ends with; one without an ending is of its own kind.
std::string kindOf(const std::filesystem::path& name) {
    // "a.lv2" gives ".lv2". Without an ending the whole name is returned, so two such files count
    // as the same kind just when their names are equal.
    return name.has_extension() ? name.extension() : name;
}

CString& getSharedDBPath() {
    // The callback hands out a reference, so the path has to outlive the call that sets it.
    static CString path;
    return path;
}

} // namespace

std::string CV_fullName(const std::string& name) {
    // "C:\a.lv2" has its colon at position 1 and stays as it is; "a.lv2" is put behind the startup
    // directory.
    const bool full = name.starts_with('/') || name.starts_with('\\') || name.find(':') == 1;
    return full ? name : R_File::getStartupDirectory() + ("\\" + name);
}

bool CV_openSharedDB(const std::string& path) {
    // Path and callback are in place before the instance is created, so that it can ask for them.
    getSharedDBPath() = path.c_str();
    KV_Scenedoc::instance()->setSharedDBPathCallback(getSharedDBPath);
    return KV_SharedDB::createInstance() != nullptr;
}

CV_Arguments::~CV_Arguments() { KV_SharedDB::deleteInstance(); }

void CV_Arguments::parseArguments(int argc, char** argv) {
    // The program's own name counts: an export has 5 entries, an import 6.
    if (argc != 5 && argc != 6) refuse(Usage);
    GI::consolePrintf("Loading X_SharedDB...");
    if (!CV_openSharedDB(CV_fullName(argv[1]))) refuse(R_STR("SharedDB path '%s' is invalid!", argv[1]));
    GI::consolePrintf("success.\n");

    m_import = platform::compareIgnoringCase(argv[2], "/i") == 0;
    if (m_import && argc != 6) refuse("Must have sourceLVL specified!");
    // An export with a sixth entry is refused like an unknown option.
    if (!m_import && (platform::compareIgnoringCase(argv[2], "/e") != 0 || argc != 5)) refuse(Usage);
    m_inputFile = CV_fullName(argv[3]);
    m_outputFile = CV_fullName(argv[4]);
    if (!R_File::exists(m_inputFile.c_str())) refuse(R_STR("Input file %s doesn't exist!\n", argv[3]));
    // Of "*.lv2" the shell makes several names, and the second is taken for the result.
    if (platform::compareIgnoringCase(kindOf(m_inputFile), kindOf(m_outputFile)) == 0 &&
        R_File::exists(m_outputFile.c_str()))
        refuse(R_STR(m_import ? "A level would replace the scene %s" : "A scene would replace the level %s",
                     platform::shownName(m_outputFile).c_str()));
    // An export has no use for a source level, and argv[5] holds no argument then.
    if (!m_import) return;
    m_sourceLevelFile = CV_fullName(argv[5]);
    if (!R_File::exists(m_sourceLevelFile.c_str()))
        refuse(R_STR("Source LVL file %s doesn't exist!\n", argv[5]));
}

void CV_Arguments::runExport() const {
    R_MemoryFile level(m_inputFile.c_str(), R_MemoryFile::FileMethod);
    GI::OutFileBinStream scene(m_outputFile);
    if (!CV_Export(level).exportScene(scene))
        refuse(R_STR("There is no room to light in '%s', or those selected are excluded from lighting.",
                     platform::shownName(m_inputFile).c_str()));
    // Buffered data may fail to reach the disk as late as here, so the result of closing decides
    // whether the scene is whole.
    if (!scene.close())
        refuse(R_STR("Couldn't write %s: %s", platform::shownName(m_outputFile).c_str(),
                     platform::lastError().c_str()));
}

void CV_Arguments::runImport() const {
    // The source level is just read; the lightmaps go into a file of their own.
    R_MemoryFile level(m_sourceLevelFile.c_str(), R_MemoryFile::FileMethod);
    GI::InFileBinStream scene(m_inputFile, true);
    R_MemoryFile result(0x40000, m_outputFile.c_str());
    CV_Import(scene, level).importLightmaps(result);
    result.waitForDisk();
    result.destruct(); // throws when not all of it could be written
}
