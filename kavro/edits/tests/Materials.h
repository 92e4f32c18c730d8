/*
 * Gives tests of materials a grip on the open level: pictures on disk, materials made of them, the
 * selection in the controller and the undo stack. MaterialHands keeps no document of its own but
 * asks for the active one at each call, so a level must be open before its static helpers are
 * used. Names and saved bytes come back as plain values, which a test can compare before and after
 * a command.
 */
#pragma once

#include "bedrock/MemoryFile.h"
#include "kavro/edits/Edits.h"
#include "kavro/edits/MaterialController.h"
#include "kavro/framework/CommandsMgr.h"
#include "kavro/framework/Contributions.h"
#include "kavro/framework/tests/Editor.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityMesh.h"
#include "scenedoc/materials/TextureList.h"

#include <gmock/gmock.h>

#include <fstream>
#include <string>
#include <vector>

// The comma operator runs KV_addEdits() while the program starts, before a test can call a
// command. Being inline, the variable is one for all files that include this, so the edits are
// added once.
inline const bool editsAdded = (KV_addEdits(KV_Contributions::instance()), true);

// Materials of the open level, and pictures to make them of.
class MaterialHands {
protected:
    // The path of a picture in one colour, as levels keep it.
    CString paint(const char* name, const G_Color& color, int size = 8) const {
        G_Image image(size, size);
        std::fill_n(image.getPixels(), size * size, color);
        const std::string path = pictures / name;
        image.save(path.c_str());
        return path.c_str();
    }
    // Without compression, which keeps it small enough to write by hand.
    CString paintDds(const char* name) const {
        std::uint32_t header[32] = {0x20534444, 124, 0x100F, 4, 4, 16};
        header[19] = 32;   // the size of the pixels' description
        header[20] = 0x41; // colours and alpha
        header[22] = 32;
        header[23] = 0xFF0000;
        header[24] = 0xFF00;
        header[25] = 0xFF;
        header[26] = 0xFF000000;
        header[27] = 0x1000;
        // 16 pixels of 4 bytes make the 64 written below. The masks above split each into FF, 80
        // and 40, and the last one takes the leading 80.
        const std::vector<std::uint32_t> pixels(16, 0x80FF8040);
        const std::string path = pictures / name;
        std::ofstream out(path, std::ios::binary);
        out.write(reinterpret_cast<const char*>(header), sizeof header);
        out.write(reinterpret_cast<const char*>(pixels.data()), 64);
        return path.c_str();
    }

    static MFC_KavroDoc* level() { return MFC_KavroDoc::getActive(); }
    static KV_MaterialController& controller() { return *level()->getMaterialController(); }
    static KV_MaterialWrapper& all() { return *level()->accessMaterials(); }
    static KV_TextureList& textures() { return *level()->accessTextures(); }
    static KV_UndoStack& undoStack() { return *level()->getUndoStack(); }
    static KV_Material* add(const char* category, const char* name, const CString& file = "") {
        KV_Material* const material = all().addCategory(category)->add(64, file);
        material->editName() = name;
        return material;
    }
    // The first material decides which category is current, so the list must not be empty.
    static void choose(std::initializer_list<KV_Material*> materials) {
        controller().setCurrentCategory((*materials.begin())->getParent());
        controller().clearSelectedMaterials();
        for (KV_Material* material : materials) controller().selectMaterial(material);
        controller().refreshView();
    }
    static std::vector<std::string> names(const char* category) {
        std::vector<std::string> result;
        for (const KV_Material* material : all().find(category)->accessList())
            result.emplace_back(material->name());
        return result;
    }
    static std::vector<std::string> chosen() {
        std::vector<std::string> result;
        for (KV_MatIterator at = controller().getSelectedMaterials(); !at.end(); ++at)
            result.emplace_back((*at)->name());
        return result;
    }
    static std::string materialBytes() {
        R_MemoryFile file(1u << 16);
        all().save(file);
        return {reinterpret_cast<const char*>(file.getAddress()), file.getSize()};
    }
    // Leaves nothing selected, so a test that needs the selection must look at it before this
    // call.
    static std::string levelBytes() {
        level()->accessSelection()->clear(); // which is stored as well
        R_MemoryFile file(1u << 16);
        level()->getDocument()->save(file);
        return {reinterpret_cast<const char*>(file.getAddress()), file.getSize()};
    }
    static bool run(const char* command) {
        return KV_ModeMgr::instance().executeCommand(command) != KV_NOT_EXECUTED;
    }
    static void undo() { KV_ModeMgr::instance().executeCommand("KV_UndoCommand"); }
    // Counts the polygons that are no exits, over the meshes in the order of the visit. With index
    // 1 the first leaves index at 0 and the second is found; after that index is below zero and
    // matches no more. There must be more such polygons than index, since the result is
    // dereferenced.
    static KV_Polygon& wall(int index = 0) { // of some room
        KV_Polygon* found = nullptr;
        level()->accessLevel()->visitTree([&](KV_LevelEntity* entity) {
            if (auto* const mesh = dynamic_cast<KV_Mesh*>(entity); mesh && !found)
                for (KV_Polygon& polygon : mesh->m_polygons)
                    if (!polygon.isExitPolygon() && index-- == 0) found = &polygon;
        });
        return *found;
    }

    testkit::TemporaryFolder pictures;
};

class MaterialsTest : public EditorTest, protected MaterialHands {
protected:
    void openEmptyLevel() {
        close();
        MFC_KavroApp::getInstance()->OnCmdMsg(ID_FILE_NEW, CN_COMMAND, nullptr, nullptr);
        gui::settle();
    }
};
