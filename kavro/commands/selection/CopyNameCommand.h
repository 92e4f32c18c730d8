#pragma once

#include "kavro/framework/Command.h"

// Of the entity under the mouse, or of the portal there.
class KV_CopyEntityNameCommand : public KV_Command {
public:
    explicit KV_CopyEntityNameCommand(bool portal)
        : KV_Command("", "Copy the full name to the clipboard"), m_portal(portal) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    const KV_LevelEntity* findEntity() const;
    bool m_portal;
};
