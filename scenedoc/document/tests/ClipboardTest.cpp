// Parts of one level in another one, the way the editor copies, pastes and refreshes prefabs.

#include "scenedoc/document/LoadScope.h"
#include "scenedoc/document/PolygonValidator.h"
#include "scenedoc/document/tests/LevelFixture.h"
#include "scenedoc/entities/ExitDestinationPointerDeserializer.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/fsm/FSM.h"
#include "scenedoc/fsm/FSMChangeManager.h"
#include "scenedoc/geometry/Mesh.h"

#include <map>
#include <set>

using testing::IsEmpty;

namespace {

// Copies entities into bytes and pastes them into a document. Both directions keep one order:
// version, textures, materials by category, lightmaps, entities. What an entity needs thus
// precedes it, and the two maps lead from the copied names and numbers to what the document uses
// in their place.
struct Clipboard : LevelFixture {
    // Goes through the entity and everything below it. The polygons are passed by reference, so a
    // function may change them in place.
    template <class Function> static void visitPolygons(KV_LevelEntity* entity, Function&& function) {
        entity->visitTree([&](KV_LevelEntity* each) {
            if (auto* mesh = dynamic_cast<KV_Mesh*>(each))
                for (KV_Polygon& polygon : mesh->m_polygons) function(polygon);
        });
    }

    static std::string copy(KV_Document& document, const std::vector<KV_LevelEntity*>& entities) {
        std::map<KV_MaterialsCategory*, KV_MaterialList> materials;
        std::set<const KV_Texture*> textures;
        std::set<std::uint32_t> lightmaps;
        for (KV_LevelEntity* entity : entities)
            visitPolygons(entity, [&](const KV_Polygon& polygon) {
                // Taken before the material is looked at, so a polygon without a material still
                // brings its lightmap along.
                if (polygon.m_lightmapMapping.isLightmapValid())
                    lightmaps.insert(polygon.m_lightmapMapping.getLightmapID());
                KV_Material* material = polygon.getMaterial();
                if (!material) return;
                KV_MaterialList& list = materials[material->getParent()];
                // Many polygons share a material; it is written once, in the order of first use.
                if (std::ranges::count(list, material) == 0) list.push_back(material);
                textures.insert(material->getTexture());
            });

        R_MemoryFile file(8192u);
        document.saveDocumentVersion(file);
        KV_TextureList::save(file, {textures.begin(), textures.end()});
        file << static_cast<unsigned>(materials.size());
        for (const auto& [category, list] : materials) category->save(file, list);
        file << static_cast<int>(lightmaps.size());
        for (std::uint32_t id : lightmaps) {
            // The count, then number and lightmap in turn, is the form in which
            // KV_LightmapPool::load() reads them back in pasteLightmaps().
            file << R_ULong(id);
            document.accessLightmaps()->getLightmap(id)->save(file);
        }
        // This and the numbering below cover the whole document, not just the copied entities, and
        // come before any entity is written.
        KV_PolygonValidator::instance()->enumeratePolygons(&document, nullptr);
        document.accessLevel()->assignSavedIdentities();
        file << static_cast<unsigned>(entities.size());
        for (const KV_LevelEntity* entity : entities) entity->save(file);
        return testkit::bytesOf(file);
    }

    void paste(KV_Document& document, const std::string& bytes, KV_LevelEntity* parent,
               KV_LoadScope::Source source = KV_LoadScope::PartOfLevel) {
        // Lives until the paste ends, also when reading throws, so the state it sets up cannot
        // reach the next read.
        const KV_LoadScope scope(source);
        testkit::Reading file(bytes);
        document.loadDocumentVersion(file);
        pasteTextures(document, file);
        pasteMaterials(document, file);
        pasteLightmaps(document, file);
        pasteEntities(document, file, parent);
        // Bytes left over would mean that copy() and paste() disagree about the format.
        EXPECT_EQ(file.getRemaining(), 0u);
    }

    static void pasteTextures(KV_Document& document, R_MemoryFile& file) {
        KV_TextureList* textures = document.accessTextures();
        // Loading appends, so the textures from this index on are the new ones.
        int at = textures->list().count();
        textures->load(file);
        while (at < textures->list().count()) {
            KV_Texture* texture = &textures->list()[at];
            // Finding another texture under this name means the document had it already, and the
            // new one goes. The index then stays, because the next texture moves up: with 5 old
            // and 2 new ones, removing number 5 puts the last one in its place.
            if (textures->get(texture->name()) == texture)
                ++at;
            else
                textures->remove(texture);
        }
    }

    void pasteMaterials(KV_Document& document, R_MemoryFile& file) {
        unsigned categories;
        for (file >> categories; categories > 0; --categories) {
            // Serves only to read the name and the number of materials that follow; the materials
            // go into the document's category.
            KV_MaterialsCategory properties;
            int count = properties.loadCategoryProperties(file);
            KV_MaterialsCategory* category = document.accessMaterials()->addCategory(properties.name());
            for (; count > 0; --count) {
                auto* material = new KV_Material;
                // Needed before loading, in which the material looks for its texture in this list.
                material->setList(document.accessTextures());
                ASSERT_TRUE(material->load(file));
                // Made before setUniqueName(), which may rename the material: the polygons still
                // know it by the name it was copied with.
                const CString key = category->name() + "|" + material->name();
                KV_Material* used = category->setUniqueName(material, true);
                // Another material coming back means the document's own one is used instead, and
                // nothing is added.
                if (used == material) category->add(material);
                m_materials[key.GetString()] = used;
            }
        }
        document.accessTextures()->reportMissing();
    }

    // The copied numbers may be taken in the document, so the lightmaps are first read into a pool
    // of their own. Each then gets a free number and a copy of its contents, as that pool ends
    // with this function.
    void pasteLightmaps(KV_Document& document, R_MemoryFile& file) {
        KV_LightmapPool pasted;
        pasted.load(file);
        KV_LightmapPool* pool = document.accessLightmapPool();
        for (const auto& [id, lightmap] : pasted.lightmaps()) {
            // Asked for anew in each turn, after the last lightmap was allocated, so that no
            // number is given out twice.
            m_lightmaps[id] = pool->getNextFreeID();
            pool->allocateNew(m_lightmaps[id])->copyFPMapFrom(*lightmap);
        }
    }

    void pasteEntities(KV_Document& document, R_MemoryFile& file, KV_LevelEntity* parent) {
        KV_Selection* selection = document.accessSelection();
        // The selection gathers exactly what is pasted, since the last steps below work on it.
        selection->clear();
        unsigned count;
        for (file >> count; count > 0; --count) {
            int typeId;
            file >> typeId;
            // Held here until a parent takes it, so it is freed when loading throws or the parent
            // refuses it.
            std::unique_ptr<KV_LevelEntity> read(
                KV_EntityFactory::instance()->createEntity(typeId, &document));
            read->load(file);
            // Asked only after loading, so the file already stands at the next entity when this
            // one is skipped.
            if (!parent->canAdd(read.get())) continue;
            KV_LevelEntity* entity = read.release();
            parent->add(entity, true);
            visitPolygons(entity, [&](KV_Polygon& polygon) {
                if (KV_Material* material = polygon.getMaterial())
                    polygon.setMaterial(
                        m_materials.at((material->getParent()->name() + "|" + material->name()).GetString()));
                KV_LightmapMapping& mapping = polygon.m_lightmapMapping;
                if (mapping.getLightmapID() == KV_LightmapMapping::NoLightmap) return;
                // Until here the polygon has the number from the copied level, which in this
                // document may belong to someone else's lightmap.
                mapping.setValidLightmapID(m_lightmaps.at(mapping.getLightmapID()));
                // The new user has to be counted, or the lightmap would not follow the life of its
                // polygons.
                document.accessLightmaps()->referenceLightmap(mapping.getLightmapID());
            });
            entity->visitTree([&](KV_LevelEntity* each) { selection->add(each); });
        }
        // Exits and messages are resolved once all entities are in place: an exit of the first
        // room may lead to the second, which was read later.
        KV_SelectionIterator pasted = selection->createIterator();
        KV_ExitDestinationPointerDeserializer::instance()->deserialize(
            &pasted, document.accessMaterials()->getDefaultMaterial());
        KV_FSMChangeManager::instance()->deserializeFSMs(selection, false);
    }

    // From "category|name" as copied to the material in use; the document's categories own the
    // materials.
    std::map<std::string, KV_Material*> m_materials;
    // From the copied lightmap number to the new one.
    std::map<std::uint32_t, std::uint32_t> m_lightmaps;
};

TEST_F(Clipboard, PastedRoomsStandOnTheirOwn) {
    const std::unique_ptr<KV_Document> document = read(sample());
    KV_KavroLevel* level = document->accessLevel();
    const int materials = document->accessMaterials()->find("Wood")->numMaterials();
    const int textures = document->getTextures()->list().count();
    const int lightmaps = document->accessLightmapPool()->getCount();
    const std::string rooms = copy(*document, {level->hasChildNamed("Hall"), level->hasChildNamed("Store")});
    paste(*document, rooms, level);
    // Materials and textures that the document has are shared, while lightmaps are always
    // duplicated, so only their number doubles.
    EXPECT_EQ(document->accessMaterials()->find("Wood")->numMaterials(), materials);
    EXPECT_EQ(document->getTextures()->list().count(), textures);
    EXPECT_EQ(document->accessLightmapPool()->getCount(), 2 * lightmaps);

    auto* hall = static_cast<KV_LevelEntityMesh*>(level->hasChildNamed("Hall01"));
    auto* store = static_cast<KV_LevelEntityMesh*>(level->hasChildNamed("Store01"));
    ASSERT_TRUE(hall && store);
    EXPECT_EQ(hall->findExit("Exit0")->getExitDestinationMesh(), store);
    const E_FSM* machine = hall->hasChildNamed("DoorTrigger")->getFSM();
    EXPECT_TRUE(machine->referencesTo(store->hasChildNamed("Door")));
    // The names inside the rooms are the same in both, so this tells a reference to the copy from
    // one to the original.
    EXPECT_FALSE(machine->referencesTo(level->hasChildNamed("Store")->hasChildNamed("Door")));

    // Nothing of the copy hangs on the originals.
    for (const char* name : {"Hall", "Store"}) {
        KV_LevelEntity* original = level->hasChildNamed(name);
        document->accessSelection()->clear();
        level->remove(original);
        R_delete(original);
    }
    // The originals took their lightmaps with them and the copies kept theirs, which brings the
    // count back to where it started.
    EXPECT_EQ(document->accessLightmapPool()->getCount(), lightmaps);
    const std::string saved = write(*document);
    EXPECT_EQ(write(*read(saved)), saved);
    EXPECT_THAT(messages, IsEmpty());
}

TEST_F(Clipboard, WhatAParentRefusesLeavesTheLevelAsItWas) {
    const std::unique_ptr<KV_Document> document = read(sample());
    KV_KavroLevel* level = document->accessLevel();
    KV_LevelEntity* hall = level->hasChildNamed("Hall");
    // The player refuses the room. The refused copy still has the lightmap numbers of the original
    // hall, and freeing it must not release the lightmaps that the hall uses.
    paste(*document, copy(*document, {hall}), document->accessPlayer());
    visitPolygons(hall, [&](const KV_Polygon& polygon) {
        const KV_LightmapMapping& mapping = polygon.m_lightmapMapping;
        EXPECT_EQ(document->getLightmaps()->getLightmap(mapping.getLightmapID()) != nullptr,
                  mapping.isLightmapValid());
    });
    EXPECT_TRUE(document->accessPlayer()->getChildren().empty());
}

// The next level opens lit, and its messages and exits find what they name.
TEST_F(Clipboard, AFailedPasteLeavesNothingToTheNextRead) {
    const std::unique_ptr<KV_Document> document = read(sample());
    KV_KavroLevel* level = document->accessLevel();
    const std::string saved = write(*document), hall = copy(*document, {level->hasChildNamed("Hall")});
    for (const auto source : {KV_LoadScope::PartOfLevel, KV_LoadScope::Prefab}) {
        // Cutting off the last 99 bytes makes the reading run out before the paste is complete.
        const auto pasteHalf = [&] { paste(*document, hall.substr(0, hall.size() - 99), level, source); };
        EXPECT_THROW(pasteHalf(), R_Exception*);
        EXPECT_FALSE(KV_FSMChangeManager::instance()->isDeSerialisingPrefab());
        // A fresh document is read, so what the broken paste left in the first one does not
        // matter; only state shared between documents could make the bytes differ.
        EXPECT_EQ(write(*read(sample())), saved);
    }
}

} // namespace
