#pragma once

// Icons, the buttons of the toolbar and the mouse pointers, drawn from shapes in Pictures.cpp, for the start
// of the program.
void KV_addPictures();
