#pragma once

#include "kavro/framework/Command.h"

#include <string>

class MFC_KavroDoc;

// Sends the open level to a lighting server, which lights the selected rooms and leaves the lit level in its
// share.
class KV_RenderLightingCommand : public KV_Command {
public:
    enum Mode { Level, LevelToVolumeServer, Selection, SelectionToVolumeServer };

    explicit KV_RenderLightingCommand(Mode mode)
        : KV_Command("", "Send the level to a lighting server"), m_mode(mode) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    Mode m_mode;
};

// False when it was not sent; the user has been told why.
bool sendLevelToLightingServer(MFC_KavroDoc& document, const std::string& server, unsigned port,
                               bool allRooms);
