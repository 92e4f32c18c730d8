/*
 * Provides a level with one hall and the means to fill it with prefabs, whose files lie in a
 * folder made for the test. addPrefab() makes an empty instance, and addLamp() fills one with
 * entities that refer to each other, so that a test can see whether those ties survive. say() and
 * said() write and read the messages of an entity, while find() and files() show the level and the
 * folder as they are now.
 */
#pragma once

#include "bedrock/File.h"
#include "kavro/edits/PrefabUpdater.h"
#include "kavro/edits/tests/Level.h"
#include "kavro/fsmeditor/FSMMsgEditorController.h"
#include "platform/services/Files.h"
#include "scenedoc/entities/LevelEntityFSM.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityWaypoint.h"
#include "testkit/TemporaryFolder.h"

#include <filesystem>

// A level with prefabs, whose files lie in a folder of the test.
class PrefabTest : public LevelTest {
protected:
    PrefabTest() {
        enter(platform::programFolder());
        root = document.accessLevel();
        hall = addBox(root, "Hall", {0, 0, 0}, {20, 4, 20});
    }
    // Dropping the steps also deletes the copies of files they keep. That has to happen here,
    // while the folder, which is destroyed after this body, still exists.
    ~PrefabTest() override { document.getUndoStack()->clear(); }

    // The "messages.txt" there says what messages mean, once it is read anew.
    static void enter(const std::string& place) {
        R_File::setFileSystemRoot(place.c_str());
        R_File::setArchiveHandling(0);
    }

    // A lamp on a post, with a light, a group of polygons and a switch that turns the lamp on.
    KV_LevelEntityPrefab* addLamp(const char* name, const Vector& at) {
        // The material Brick must be in the category Stone before the first lamp is added, as the
        // post looks it up.
        KV_LevelEntityPrefab* const prefab = addPrefab(name, at, "Lamp.pre");
        KV_LevelEntity* const content = prefab->accessPrefabContent();
        auto* const post = addBox(content, "Post", at, at + Vector(1, 2, 1));
        post->m_polygons[0].setMaterial(document.accessMaterials()->find("Stone", "Brick"));
        add<KV_LevelEntityRadiosityLight>(post, "Glow")->setRadiosityPolygon(&post->m_polygons[1]);
        add<KV_LevelEntityPolygonGroup>(post, "Sides")->addPolygon(&post->m_polygons[2]);
        auto* const bulb = add<KV_LevelEntityFSM>(post, "Bulb", at + Vector(0, 2, 0));
        bulb->accessFSM()->addState("lit");
        // The path starts from the switch, so each lamp speaks to its own bulb. The bulb and its
        // state come first, for the message to find them.
        say(add<KV_LevelEntityFSM>(content, "Switch", at), "parent::Post::Bulb->FSM_Switch( lit );");
        return prefab;
    }
    // The file is only named, not written; that takes a save.
    KV_LevelEntityPrefab* addPrefab(const char* name, const Vector& at, const char* file) {
        auto* const prefab = add<KV_LevelEntityPrefab>(root, name, at);
        prefab->setPrefabType((folder / file).c_str());
        prefab->createPrefabContent();
        prefab->setEditable(false);
        return prefab;
    }
    static void say(KV_LevelEntity* from, const char* line) {
        E_FSM& fsm = *from->accessFSM();
        // The handler is the same one at each call, so messages line up in the order they were
        // said, the first at index 0.
        E_FSM::Messages& messages = fsm.createMessageHandler("T_Activate")->sendAfter;
        EXPECT_TRUE(KV_FSMMsgEditorController::instance().parseMessage(fsm, "T_Activate",
                                                                       messages.emplace_back(), line))
            << line;
    }
    static const E_FSM::Messages& said(const KV_LevelEntity* entity) {
        return entity->getFSM()->getMessageHandler("T_Activate")->sendAfter;
    }
    KV_LevelEntity* find(const char* path) {
        // Null if nothing has that path. A refresh replaces content, so what was found inside a
        // prefab before has to be looked up again.
        return const_cast<KV_LevelEntity*>(document.accessLevel()->mapNameToObject(path));
    }
    // Everything that lies beside the prefabs too.
    std::map<std::string, std::string> files() const {
        std::map<std::string, std::string> files;
        // Whole contents are kept by name, so comparing two results shows added, missing and
        // altered files alike.
        for (const auto& entry : std::filesystem::directory_iterator(folder.path()))
            files[entry.path().filename().string()] = testkit::readFile(entry.path());
        return files;
    }

    testkit::TemporaryFolder folder;
    KV_LevelEntity* root;
    KV_LevelEntityMesh* hall;
};
