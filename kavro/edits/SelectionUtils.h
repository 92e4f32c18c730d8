#pragma once

class KV_Command;
class KV_LevelEntity;
class KV_ParentChildRelationUndo;
class KV_Selection;

// Moves what is selected within the tree. What is not selected stays behind: a child of a selected entity
// goes up to the nearest ancestor that stays, but portals, lights and polygon groups never leave their mesh.
namespace KV_SelectionUtils {

// The selection with the contents of its prefabs, without which these are no prefabs.
KV_Selection withPrefabContents(const KV_Selection& selection);

// Takes children that are not selected out of selected entities. With `pullUp`, selected entities that had
// others between them and a selected one follow that one. Returns how to undo it, null when nothing moved.
KV_ParentChildRelationUndo* selectNonSelectedChildren(const KV_Selection* selection, bool pullUp);

// One step named after the command. False, and nothing has happened, when the parent cannot take them.
bool reparentSelectionWithUndo(KV_Selection* selection, KV_LevelEntity* parent, KV_Command* command);

} // namespace KV_SelectionUtils

// Whether the document's selection could move below an entity.
bool canParentSelection(KV_LevelEntity* entity);
