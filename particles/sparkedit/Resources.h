#pragma once

// Menus, keys, texts, icons and dialogs of the editor, for the start of the program.
void PSE_addResources();
void PSE_addPictures();
