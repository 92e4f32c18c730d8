/*
 * Declares the sheet of editor settings and the command that keeps it together with the viewer
 * showing it.
 */
#pragma once

#include "kavro/framework/Command.h"
#include "kavro/properties/PropertyViewer.h"

struct KV_SystemPreferences;

// The settings of the editor itself, which one user has for all levels.
class KV_SystemPreferencesDlg : public KV_Preferences {
public:
    void setPreferences(KV_SystemPreferences* preferences) { m_preferences = preferences; }

    // So the viewer neither watches the document nor marks it as changed.
    bool belongsToDocument() const override { return false; }
    bool createOptions(KV_PropertyViewer& viewer) override;
    bool applyOptions(KV_PropertyViewer& viewer) override;

private:
    KV_SystemPreferences* m_preferences = nullptr;
};

class KV_SystemPreferencesCommand : public KV_Command {
public:
    KV_SystemPreferencesCommand() : KV_Command("Show System Preferences") {}
    bool canExecute() override { return true; }
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    // Declared before the viewer, which points at it while open, so it is destroyed after it.
    KV_SystemPreferencesDlg m_sheet;
    KV_PropertyViewer m_viewer;
};
