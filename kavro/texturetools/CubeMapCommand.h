#pragma once

#include "kavro/framework/Command.h"

// Draws what the selected entity sees all around it, for a picture that shiny surfaces reflect.
class KV_GenerateCubeMapCommand : public KV_Command {
public:
    KV_GenerateCubeMapCommand()
        : KV_Command("Generate Cube Map", "Draw what lies around the selected entity into six squares: made "
                                          "into a DDS cube map, materials reflect them") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
