#pragma once

#include "kavro/framework/UndoStack.h"
#include "outside/mathgfx/Image.h"

#include <cstdint>
#include <map>
#include <vector>

class KV_Texture;

// The image files of textures as they were before these were loaded anew.
class KV_RefreshTextureUndo : public KV_UndoOperation {
public:
    static KV_RefreshTextureUndo* create() { return R_new<KV_RefreshTextureUndo>(); }
    ~KV_RefreshTextureUndo() override;

    // Whether the texture should be loaded now: not when that has been done, or has no file to come from, of
    // which the user is told.
    bool record(KV_Texture* texture);
    bool isEmpty() const { return m_saved.empty(); }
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
