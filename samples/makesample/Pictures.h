#pragma once

#include <string>

// Paints the level's pictures into a folder, as TGA files of 64 by 64 pixels that tile.
void paintPictures(const std::string& folder);
