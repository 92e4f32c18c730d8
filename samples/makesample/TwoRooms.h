#pragma once

class KV_Document;

// Builds the level in a new document: a hall and a store with a door between them, a trigger that moves the
// door, a guard on patrol and a first-aid kit. The pictures lie in "textures" below the current directory.
void buildTwoRooms(KV_Document& document);
