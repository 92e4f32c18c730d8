#include "kavro/document/MovedFolders.h"

#include "scenedoc/materials/TextureList.h"

bool KV_MovedFolder::apply(CString& name) const {
    const int length = CString(from).GetLength();
    if (name.Left(length).CompareNoCase(from) != 0) return false;
    name = to + name.Mid(length);
    return true;
}

void KV_moveTextures(KV_TextureList& textures) {
    for (KV_Texture& texture : textures.list())
        if (CString name = texture.name(); KV_movedTextures.apply(name)) texture.setName(name);
}
