/*
 * Walks a model file chunk by chunk, turns the kinds it knows into records and passes them to the
 * registered callbacks. load() keeps the file in a cache shared by the static methods, so a second
 * pass over the same path only rewinds it. For each chunk hand() either reads the record, which
 * moves the file on, or reports false, and load() then skips the chunk. pushState() and popState()
 * save and restore the set of callbacks as a stack, while analyze() uses neither cache nor
 * callbacks.
 */
#include "models/qm2/Loader.h"

#include "bedrock/File.h"
#include "bedrock/System.h"
#include "models/records/ChunkId.h"

namespace QM2 {

QM_Loader::Callbacks QM_Loader::sm_callbacks;

namespace {

struct Cache {
    R_MemoryFile file{8192};
    R_StringI name; // in full, since folders may hold files of the same name; empty when there is no file
    Vector<QM_Loader::Callbacks> saved;
};

// Built at the first call, so it is ready even for code that runs before main.
Cache& cache() {
    static Cache cache;
    return cache;
}

// The type of the record picks the overload of the callback, which is how one light callback
// serves six kinds of chunk.
template <class Record, class Callback> void handTo(Callback* callback, R_MemoryFile& file) {
    Record record;
    file >> record;
    (*callback)(record);
}

// The largest records keep their memory from one to the next.
template <class Record, class Callback> void handReusedTo(Callback* callback, R_MemoryFile& file) {
    // There is one for each kind of record. Whatever reading does not overwrite carries over from
    // the record before, and a callback that keeps the address sees it change with the next chunk.
    static Record record;
    file >> record;
    (*callback)(record);
}

} // namespace

void QM_Loader::pushState() { cache().saved.push_back(sm_callbacks); }

void QM_Loader::popState() {
    // Without a matching pushState() the callbacks stay as they are.
    if (cache().saved.empty()) return;
    sm_callbacks = cache().saved.back();
    cache().saved.pop_back();
}

void QM_Loader::cacheFileForLoading(const R_String& fileName) {
    const R_StringI name = R_File::getFullPathName(fileName.c_str());
    freeCachedFile(); // nothing stays behind when there is no such file
    cache().file.construct(name.c_str(), R_MemoryFile::DefaultMethod);
    // Named only now: if construct() throws, the name stays empty and the next load() tries the
    // file again.
    cache().name = name;
}

void QM_Loader::freeCachedFile() {
    cache().name.clear();
    cache().file.destruct();
}

void QM_Loader::load(const R_String& fileName, bool freeAfterLoad) {
    R_MemoryFile& file = cache().file;
    if (cache().name != R_File::getFullPathName(fileName.c_str()))
        cacheFileForLoading(fileName);
    else
        file.seek(0, R_MemoryFile::SeekAbsolute);

    // Each turn must move the file past its chunk, or the same one would be peeked at for ever.
    for (R_MemoryFile::Chunk chunk = file.peekChunk(); chunk.isValid(); file.peekChunk(chunk))
        if (!hand(chunk.getID(), file)) file.skipChunk();
    if (file.getRemaining()) file.throwDataError(); // no model file, or only the start of one
    if (freeAfterLoad) freeCachedFile();
}

// False when the chunk was left where it is.
bool QM_Loader::hand(unsigned id, R_MemoryFile& file) {
    const Callbacks& to = sm_callbacks;
    switch (id) {
    case CameraId: {
        if (!to.camera) return false;
        CameraChunk camera;
        file >> camera;
        (*to.camera)(camera.node.transform, camera.nearClipping, camera.farClipping, camera.fieldOfView);
        return true;
    }
    case PointLightId:
        // The comma gives true once the record is read; without a callback nothing is read and
        // load() skips the chunk.
        return to.light && (handTo<PointLightChunk>(to.light, file), true);
    case DirectionalLightId:
        return to.light && (handTo<DirectionalLightChunk>(to.light, file), true);
    case SpotLightId:
        return to.light && (handTo<SpotLightChunk>(to.light, file), true);
    case PointLightAnimationId:
        return to.light && (handTo<PointLightAnimationChunk>(to.light, file), true);
    case DirectionalLightAnimationId:
        return to.light && (handTo<DirectionalLightAnimationChunk>(to.light, file), true);
    case SpotLightAnimationId:
        return to.light && (handTo<SpotLightAnimationChunk>(to.light, file), true);
    case HelperId:
        return to.helper && (handTo<HelperChunk>(to.helper, file), true);
    case EnvironmentId:
        return to.environment && (handTo<EnvironmentChunk>(to.environment, file), true);
    case MeshId:
        return to.mesh && (handReusedTo<MeshChunk>(to.mesh, file), true);
    case MaterialListId:
        return to.materialList && (handReusedTo<MaterialListChunk>(to.materialList, file), true);
    case KeyframeAnimationId:
        return to.keyframeAnimation &&
               (handReusedTo<KeyframeAnimationChunk>(to.keyframeAnimation, file), true);
    default:
        // Nodes and skins come here too. The answer is false even after the callback ran, so
        // load() skips the chunk from its start.
        if (to.unknownChunk) (*to.unknownChunk)(file);
        return false;
    }
}

static const char* kindOf(unsigned id) {
    switch (id) {
    case NodeId:
        return "Node\n";
    case CameraId:
        return "Camera\n";
    case PointLightId:
        return "Point light\n";
    case DirectionalLightId:
        return "Directional light\n";
    case SpotLightId:
        return "Spot light\n";
    case MeshId:
        return "Mesh\n";
    case MaterialListId:
        return "Material list\n";
    case KeyframeAnimationId:
        return "Keyframe animation\n";
    case SkinId:
        return "Skin\n";
    case EnvironmentId:
        return "Environment\n";
    case HelperId:
        return "Helper\n";
    case PointLightAnimationId:
        return "Point light animation\n";
    case DirectionalLightAnimationId:
        return "Directional light animation\n";
    case SpotLightAnimationId:
        return "Spot light animation\n";
    default:
        return "Unknown\n";
    }
}

void QM_Loader::analyze(const R_String& fileName) {
    R_MemoryFile file(fileName.c_str(), R_MemoryFile::DefaultMethod);
    for (R_MemoryFile::Chunk chunk = file.peekChunk(); chunk.isValid(); file.peekChunk(chunk)) {
        Sys->verbose("%s", kindOf(chunk.getID()));
        Sys->verbose(": size %i, version %i\n", int(chunk.getSize()), int(chunk.getVersion()));
        file.skipChunk();
    }
}

} // namespace QM2
