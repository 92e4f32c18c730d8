/*
 * Lets the user pick a type from a list and creates an entity of it at the grid point under the
 * mouse. The choice travels as text: choices() turns types into names, and execute() turns the
 * chosen name back into a type. Triangle meshes go to the import command with a file; the other
 * types are made by the factory, hung below a room, recorded for undo, selected and shown in the
 * property sheet.
 */
#include "kavro/commands/entities/CreateCommand.h"

#include "kavro/edits/EntityUndo.h"
#include "kavro/framework/CommandsMgr.h"
#include "kavro/framework/KavroApp.h"
#include "kavro/framework/KavroDoc.h"
#include "kavro/framework/TextDialogs.h"
#include "kavro/rendering/Grid.h"
#include "platform/windows/FileDialog.h"
#include "scenedoc/entities/EntityFactory.h"
#include "scenedoc/entities/EntityTypes.h"
#include "scenedoc/entities/KavroLevel.h"
#include "scenedoc/entities/LevelEntityPrefab.h"
#include "scenedoc/entities/LevelEntityTrigger.h"

// Listed in place of the factory's name for prefabs, so execute() has to compare with it before it
// asks the factory.
static constexpr char prefabChoice[] = "Prefab Parent";
static constexpr char importCommand[] = "KV_ImportTriMeshCommand";

// The order here is the order in the list. Enemies and items are offered only when the shared
// database loads, and triangle meshes only when the import command is registered.
static std::vector<CString> choices() {
    std::vector<int> types = {KV_TYPE_AI_NODE,        KV_TYPE_WAYPOINT, KV_TYPE_JUMPPOINT,
                              KV_TYPE_DYN_POINTLIGHT, KV_TYPE_TRIGGER,  KV_TYPE_FSM};
    MFC_KavroApp* const app = MFC_KavroApp::getInstance();
    if (app && app->loadSharedDatabase()) types.insert(types.end(), {KV_TYPE_ENEMY, KV_TYPE_ITEM});
    types.push_back(KV_TYPE_PREFAB);
    if (KV_CommandsMgr::instance().findIdByName(importCommand)) types.push_back(KV_TYPE_TRI_MESH);
    types.insert(types.end(), {KV_TYPE_FLARE, KV_TYPE_VOL_LIGHTING_BOX});

    std::vector<CString> names;
    for (const int type : types)
        names.push_back(type == KV_TYPE_PREFAB
                            ? prefabChoice
                            : KV_EntityFactory::instance()->getEntityTypeName(type).c_str());
    return names;
}

// Reached only through an entry that choices() adds when the import command exists, which is why
// the result of the lookup is used without a test.
static KV_CommandResult importTriangleMesh() {
    CFileDialog dialog(TRUE, nullptr, nullptr,
                       OFN_FILEMUSTEXIST | OFN_HIDEREADONLY | OFN_EXPLORER | OFN_ENABLESIZING,
                       "Ascii Scene (*.asi)|*.asi|All Files (*.*)|*.*||");
    KV_SystemPreferences& preferences = MFC_KavroApp::accessPreferences();
    dialog.m_ofn.lpstrInitialDir = preferences.getTriMeshDirectory();
    if (dialog.DoModal() != IDOK) return KV_NOT_EXECUTED;
    const std::vector<CString> files = {dialog.GetPathName()};
    // Remembered before the import runs, so the next dialog starts in this folder even if the
    // import fails.
    preferences.setTriMeshDirectory(getDirectoryFromPath(files.front()));
    KV_CommandParams params;
    // The parameters only point to the list, which lives until execute() has returned.
    params.files = &files;
    return KV_CommandsMgr::instance().findCommandByName(importCommand)->execute(&params);
}

KV_CreateNewEntityCommand::KV_CreateNewEntityCommand()
    : KV_Command("Create Entity", "Put a new entity where the mouse points on the grid") {
    m_viewer.setApplyDefaults(true);
}

bool KV_CreateNewEntityCommand::canExecute() { return MFC_KavroDoc::getActive() != nullptr; }

KV_CommandResult KV_CreateNewEntityCommand::execute(KV_CommandParams*) {
    // On its way to the dialog the mouse moves on.
    const M_Vector3d place = MFC_KavroDoc::getActive()->getGrid()->getCursorPoint();
    MFC_TextSelDlg dialog("New Entity", "Select entity type");
    dialog.setChoices(choices(), nullptr, false);
    if (dialog.DoModal() != IDOK) return KV_NOT_EXECUTED;
    const std::string choice(dialog.getSelection());
    const int type =
        choice == prefabChoice ? KV_TYPE_PREFAB : KV_EntityFactory::instance()->getEntityType(choice);
    return type == KV_TYPE_TRI_MESH ? importTriangleMesh() : create(type, place);
}

// Expects place in world coordinates. Both early returns come before the undo record is made, so
// they leave nothing to clean up.
KV_CommandResult KV_CreateNewEntityCommand::create(int type, M_Vector3d place) {
    if (!m_viewer.finish()) return KV_NOT_EXECUTED;
    MFC_KavroDoc& document = *MFC_KavroDoc::getActive();
    KV_LevelEntity* const entity = KV_EntityFactory::instance()->createEntity(type, document.getDocument());
    if (!entity) return KV_NOT_EXECUTED; // the user has been told
    KV_CreateEntityUndo* const undo = createCreateEntityUndo();
    undo->command = this;

    // It stands on the floor: bodies float above low steps, and would pass over one that is half below.
    if (const auto* const trigger = dynamic_cast<const KV_LevelEntityTrigger*>(entity))
        place.y += trigger->getRadius();
    // The position is set twice. findParentRoom gets nothing but the entity, so that has to stand
    // at its world position first; below the parent the same point is expressed in the parent's
    // coordinates. In an unrotated room at (10, 0, 0), the point (12, 0, 3) becomes (2, 0, 3).
    entity->setPosition(place);
    KV_LevelEntity* const parent = findParentRoom(entity);
    parent->add(entity, true);
    entity->setPosition(parent->worldToObject(place));
    // The content is made once the prefab hangs in the level at its final position.
    if (auto* const prefab = dynamic_cast<KV_LevelEntityPrefab*>(entity)) prefab->createPrefabContent();
    undo->addEntity(entity);
    document.getUndoStack()->push(undo);

    KV_Selection& selection = *document.accessSelection();
    // The new entity has to be the whole selection before the sheet opens, or the properties of
    // what was selected earlier would be open to change as well.
    selection.clear();
    selection.add(entity);
    m_viewer.setUndoRecord(R_new<KV_NodePropertiesUndo>(this));
    m_viewer.show(m_sheet, true);
    return KV_DOCUMENT_CHANGED;
}
