#pragma once

#include "kavro/framework/Command.h"
#include "outside/mathgfx/Image.h"
#include "platform/windows/Rect.h"
#include "scenedoc/materials/LightmapPool.h"

#include <cstddef>
#include <optional>

// The lightmap under the mouse, as it is shown, for a paint program.
class KV_CopyLightmapCommand : public KV_Command {
public:
    KV_CopyLightmapCommand() : KV_Command("", "Copy the lightmap under the mouse") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// The picture becomes the lightmap under the mouse. Its colours are shown as they are.
class KV_PasteLightmapCommand : public KV_Command {
public:
    KV_PasteLightmapCommand() : KV_Command("Paste", "Replace the lightmap by the copied picture") {}
    bool canExecute() override;
    const char* getRefusal() const override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    DWORD m_asked = 0; // which content of the clipboard was looked at, since that takes long
    CSize m_size;      // of its picture
};

// The picture of a block of the format CF_DIB. Only one whose sides are powers of two, as paint programs know
// them from textures, or that is as large as a lightmap of the level.
std::optional<G_Image> readLightmapPicture(const void* data, std::size_t size,
                                           const KV_LightmapPool& lightmaps);
