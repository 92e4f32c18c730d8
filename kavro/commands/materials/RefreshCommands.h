#pragma once

#include "kavro/framework/Command.h"

// Loads the textures of the chosen materials, or of all, from their files again.
class KV_RefreshMaterialCommand : public KV_Command {
public:
    explicit KV_RefreshMaterialCommand(bool all)
        : KV_Command(all ? "Refresh All Materials" : "Refresh Material"), m_all(all) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    bool m_all;
};

// The same for one layer of the material whose sheet is open, from the button behind its name.
class KV_RefreshTextureCommand : public KV_Command {
public:
    explicit KV_RefreshTextureCommand(int layer);
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    int m_option; // the row with the texture's name
};
