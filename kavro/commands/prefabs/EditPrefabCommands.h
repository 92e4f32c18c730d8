#pragma once

#include "kavro/framework/Command.h"

// Opens an instance, whose content is then edited like anything else: as it is in its file, or with `master`
// false as it is here.
class KV_StartPrefabEditingCommand : public KV_Command {
public:
    explicit KV_StartPrefabEditingCommand(bool master)
        : KV_Command(master ? "Edit Master Prefab" : "Edit This Prefab",
                     master ? "Open the prefab as it is in its file" : "Open the prefab as it is here"),
          m_master(master) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    bool m_master;
};

// Writes an open instance to its file, closes it and brings all others up to date; or writes it to another
// file, which is then its own alone.
class KV_StopPrefabEditingCommand : public KV_Command {
public:
    explicit KV_StopPrefabEditingCommand(bool saveAs)
        : KV_Command("Close Prefab", saveAs ? "Write the prefab to another file"
                                            : "Write the prefab to its file and refresh all of its kind"),
          m_saveAs(saveAs) {}
    bool canExecute() override;
    const char* getRefusal() const override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    static bool askPrefabFileName(CString& path);
    bool m_saveAs;
};
