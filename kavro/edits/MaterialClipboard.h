#pragma once

#include <vector>

class G_Image;
class KV_Material;
class KV_MaterialsCategory;

// Puts materials on the clipboard, with the pictures that they use. Of a single one other programs get its
// picture. False when they cannot be put there.
bool writeMaterialsToClipboard(const std::vector<KV_Material*>& materials);

// Adds them to a category, under names that are free there. False when there is nothing that can be read.
bool readMaterialsFromClipboard(KV_MaterialsCategory& category, std::vector<KV_Material*>& added);

// Adds a picture for other programs to what is on the clipboard, which is emptied first if asked.
void putImageOnClipboard(const G_Image& image, bool empty);
