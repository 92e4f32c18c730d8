#pragma once

#include "bedrock/String.h"
#include "platform/mfc/String.h"
#include "scenedoc/document/Selection.h"

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <vector>

class KV_Command;
class KV_LevelEntity;
class KV_Material;
class KV_Texture;
class KV_UndoOperation;
class R_MemoryFile;

// What is read of a stream of entities (EntityCopy.h), of a prefab file or of another level, section by
// section, into the open document. What has come in goes again unless it is committed at the end, so that a
// damaged stream leaves the level as it was. Stands inside a KV_LoadScope.
class KV_EntityTransfer {
public:
    KV_EntityTransfer() = default;
    KV_EntityTransfer(const KV_EntityTransfer&) = delete;
    KV_EntityTransfer& operator=(const KV_EntityTransfer&) = delete;
    ~KV_EntityTransfer();

    // As one step, named after the command; nothing when nothing came in.
    void commit(KV_Command* command);

    // For the readers below. A record is added before its change is made, and filled meanwhile.
    void addRecord(KV_UndoOperation* record) { m_records.push_back(record); }
    static R_StringI keyOf(const CString& category, const CString& material);
    std::map<R_StringI, KV_Material*> materials;      // that have other names here than where they come from
    std::map<std::uint32_t, std::uint32_t> lightmaps; // their numbers there and here
    std::set<const KV_Texture*> textures;             // new ones

private:
    std::vector<KV_UndoOperation*> m_records;
};

// The version, the textures and the materials, which are merged with the document's own: what is there
// already is used. With `reloadTextures` pictures come from their files, where these exist. False when a
// record is no material.
bool loadMaterialsFromMemoryFile(R_MemoryFile& file, KV_EntityTransfer& transfer, bool reloadTextures);
void loadLightmapsFromMemoryFile(R_MemoryFile& file, KV_EntityTransfer& transfer);

struct KV_InsertOptions {
    bool readCentre = false;          // the entities lie about a point that the stream names
    bool placeAtGridCursor = false;   // with that point where the mouse is
    KV_LevelEntity* parent = nullptr; // null: the level itself
};
// What has come in, with all below it; nothing when an entity cannot be made, and the user has been told why.
std::optional<KV_Selection> loadEntitiesFromMemoryFile(R_MemoryFile& file, KV_EntityTransfer& transfer,
                                                       const KV_InsertOptions& options);
void selectOnly(const KV_Selection& entities); // in the open document
