/*
 * Reads a folder of text scripts into one typed container for each kind of record. construct()
 * notes the state of the folder, then sends each kind through read(), which finds the file, and
 * readScript(), which makes one record of each block. The string keys end in a table of their own.
 * Only when all of that has gone well does the object register itself as the shared instance, so
 * the pointer and the containers depend on that order. Two remembered listings serve later to tell
 * whether the folder has changed.
 */
#include "outside/commonstore/SharedDB.h"

#include "bedrock/File.h"
#include "bedrock/Script.h"
#include "platform/services/DiskPath.h"

#include <algorithm>
#include <climits>
#include <utility>

const X_SharedDB* X_SharedDB::m_pInstance = nullptr;

namespace {

// The records of a kind stand in a script of its name, each in a block of that name.
template <class Record> std::vector<Record> readScript(const std::string& fileName, const char* kind) {
    R_Script script(fileName.c_str());
    const R_Script::Blocks blocks[] = {{kind, 0, UINT_MAX}, {}};
    script.blockCheck(blocks, false);
    std::vector<Record> read;
    read.reserve(script.count());
    for (unsigned i = 0; i < script.count(); ++i) {
        // The record's constructor is handed the whole script, so the lock on block i has to be
        // made before it and last until it is done.
        const R_ScriptLock block(script, i);
        read.emplace_back(script);
    }
    return read;
}

template <class Record>
bool read(const std::string& directory, const char* kind, X_SharedDBContainer<Record>& records) {
    const std::string fileName = directory + "\\" + kind + ".txt";
    if (!R_File::exists(fileName.c_str())) return false;
    try {
        // Assigned only after the whole script was read, so a mistake in the last block leaves the
        // container as it was.
        records = X_SharedDBContainer<Record>(readScript<Record>(fileName, kind));
        return true;
    } catch (const R_Exception* error) {
        // Some mistakes are told with their block alone, and several scripts have blocks of the same name.
        const std::string reason = error->getErrorMessage();
        // A message that already names, say, Weapon.txt goes on unchanged. Any other is thrown
        // anew with the file's name in front.
        if (reason.find(std::string(kind) + ".txt") != std::string::npos) throw;
        R_throw<X_SharedDBException_Script>(platform::shownName(fileName).c_str(), reason.c_str());
    }
}

} // namespace

X_SharedDB::X_SharedDB(const std::string& directory, bool open) {
    R_String absolute; // the program may work in another folder later
    R_File::relativeToAbsolutePath(absolute, directory.c_str());
    m_directory = absolute;
    if (open) construct();
}

X_SharedDB::~X_SharedDB() {
    // If a later database has taken the place, its registration must survive the end of this one.
    if (m_pInstance == this) m_pInstance = nullptr;
}

std::vector<platform::FileInfo> X_SharedDB::listScripts() const {
    return platform::listFolder(m_directory + "\\*.txt");
}

// Compares entry by entry in the order of the lists. The time of writing reveals a file that was
// rewritten in the same length.
static bool differ(const std::vector<platform::FileInfo>& a, const std::vector<platform::FileInfo>& b) {
    return !std::ranges::equal(a, b, [](const platform::FileInfo& one, const platform::FileInfo& other) {
        return one.name == other.name && one.size == other.size && one.written == other.written;
    });
}

bool X_SharedDB::takeChange() {
    // The new listing replaces m_seen in the same step, so a second call finds no difference.
    // m_read stays, and isOutdated() goes on saying yes until construct() runs again.
    const std::vector<platform::FileInfo> former = std::exchange(m_seen, listScripts());
    return differ(former, m_seen);
}

bool X_SharedDB::isOutdated() const { return differ(m_read, listScripts()); }

void X_SharedDB::construct() {
    m_read = m_seen = listScripts(); // first: what changes while they are read counts as changed
    X_SharedDBContainer<X_SharedDBRecord> strings;
    // Each read() runs, in this order, even after one has found its file. One script in the folder
    // is enough to make it a database.
    const bool found[] = {
        read(m_directory, "SurfaceMaterial", m_surfaceMaterials),
        read(m_directory, "PhysicalMaterial", m_physicalMaterials),
        read(m_directory, "Skin", m_skins),
        read(m_directory, "Skeleton", m_skeletons),
        read(m_directory, "Ragdoll", m_ragdolls),
        read(m_directory, "Weapon", m_weapons),
        read(m_directory, "Projectile", m_projectiles),
        read(m_directory, "Particle", m_particles),
        read(m_directory, "Flare", m_flares),
        read(m_directory, "LevelItem", m_levelItems),
        read(m_directory, "StoryEvent", m_storyEvents),
        read(m_directory, "SoundCategory", m_soundCategories),
        read(m_directory, "SoundEnvironment", m_soundEnvironments),
        read(m_directory, "Music", m_music),
        read(m_directory, "MessageBatch", m_messageBatches),
        read(m_directory, "Level", m_levels),
        read(m_directory, "CameraPath", m_cameraPaths),
        read(m_directory, "GraphicNovelPage", m_graphicNovelPages),
        read(m_directory, "String", strings),
    };
    if (std::find(std::begin(found), std::end(found), true) == std::end(found))
        R_throw<X_SharedDBException_NotFound>(platform::shownName(m_directory).c_str());
    m_strings = X_SharedDBStringTable(std::move(strings));
    // A first construct() that throws never gets here. This matters when the constructor calls it:
    // no destructor would then run to clear the pointer.
    m_constructed = true;
    m_pInstance = this;
}
