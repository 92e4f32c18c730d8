#pragma once

class KV_LevelEntity;
class KV_Selection;

// Selecting by hand. A closed prefab and its content are one thing, and children come along when the document
// says so.
void selectWithRules(KV_LevelEntity* entity, KV_Selection* selection);
void deselectWithRules(KV_LevelEntity* entity, KV_Selection* selection);
