#pragma once

#include "bedrock/String.h"
#include "kavro/framework/Command.h"

#include <functional>
#include <set>
#include <vector>

class KV_LevelEntityPrefab;

// Gives instances another file, which the user chooses.
class KV_PrefabTypeCommand : public KV_Command {
public:
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

protected:
    KV_PrefabTypeCommand(const char* name, const char* shortHelp, bool selectedOnly)
        : KV_Command(name, shortHelp), m_selectedOnly(selectedOnly) {}

private:
    bool m_selectedOnly; // else every instance of the selected ones' types
};

class KV_ChangePrefabCommand : public KV_PrefabTypeCommand {
public:
    KV_ChangePrefabCommand()
        : KV_PrefabTypeCommand("Change Prefabs", "Put another prefab in place of all of this kind", false) {}
};

class KV_ChangeThisPrefabCommand : public KV_PrefabTypeCommand {
public:
    KV_ChangeThisPrefabCommand()
        : KV_PrefabTypeCommand("Change Prefab", "Put another prefab in place of the selected ones", true) {}
};

// Reads instances again from their files.
class KV_RefreshPrefabCommand : public KV_Command {
public:
    enum Mode { All, SelectedTypes, Selected };

    explicit KV_RefreshPrefabCommand(int mode)
        : KV_Command(mode == All ? "Refresh All Prefabs" : "Refresh Prefabs",
                     "Read prefabs again from their files"),
          m_mode(mode) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    int m_mode;
};

// Turns the selected instances into ordinary entities, which stay where they are.
class KV_RemovePrefabsCommand : public KV_Command {
public:
    KV_RemovePrefabsCommand() : KV_Command("Remove Prefabs", "Turn prefabs into ordinary entities") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};

// Selects every instance of the type that lies under the mouse.
class KV_SelectPrefabsCommand : public KV_Command {
public:
    KV_SelectPrefabsCommand() : KV_Command("", "Select all prefabs of this kind") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;
};
