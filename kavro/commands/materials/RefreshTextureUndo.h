#pragma once

#include "kavro/framework/UndoStack.h"
#include "outside/mathgfx/Image.h"

#include <cstdint>
#include <map>
#include <vector>

class KV_Texture;

// The image files of textures as they were before these were loaded anew, where these have changed since.
class KV_RefreshTextureUndo : public KV_UndoOperation {
public:
    static KV_RefreshTextureUndo* create() { return R_new<KV_RefreshTextureUndo>(); }
    ~KV_RefreshTextureUndo() override;

    // Loads it from its file, once for each record. False when that has been done before or fails, of which
    // the user is told.
    bool reload(KV_Texture* texture);
    bool keepsAnything() const;
    void undo() override;

private:
    struct Source {
        G_Image::Format format;
        std::vector<std::uint8_t> bytes;
    };
    std::map<KV_Texture*, Source> m_saved; // which the record keeps alive
};

// After textures have got other pictures: shows these wherever they are.
void KV_showNewTextures();
