#include "kavro/document/MovedFolders.h"

#include "platform/services/DiskPath.h"
#include "scenedoc/materials/TextureList.h"

bool KV_MovedFolder::apply(CString& name) const {
    // What was chosen in a dialog, and the path of every open level, names the folder behind the drive
    // letter.
    const CString onDisk = platform::storedName(platform::diskPath(from)).c_str();
    for (const CString& folder : {CString(from), onDisk}) {
        if (name.Left(folder.GetLength()).CompareNoCase(folder) != 0) continue;
        name = to + name.Mid(folder.GetLength());
        return true;
    }
    return false;
}

void KV_moveTextures(KV_TextureList& textures) {
    for (KV_Texture& texture : textures.list())
        if (CString name = texture.name(); KV_movedTextures.apply(name)) texture.setName(name);
}
