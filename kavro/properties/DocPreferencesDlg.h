/*
 * Keeps the sheet of document preferences and its viewer inside the command that shows them, so
 * both last as long as the command.
 */
#pragma once

#include "kavro/framework/Command.h"
#include "kavro/properties/PropertyViewer.h"

class KV_DocumentPreferences;

// The settings that travel with a level.
class KV_DocPreferencesDlg : public KV_Preferences {
public:
    // Stores the bare pointer without taking ownership, so the preferences must live for as long
    // as the sheet uses them.
    void setPreferences(KV_DocumentPreferences* preferences) { m_preferences = preferences; }

    bool createOptions(KV_PropertyViewer& viewer) override;
    bool applyOptions(KV_PropertyViewer& viewer) override;

private:
    KV_DocumentPreferences* m_preferences = nullptr; // of the document that the sheet closes with
};

class KV_DocPreferencesCommand : public KV_Command {
public:
    KV_DocPreferencesCommand() : KV_Command("Show Document Preferences", "Show Document Preferences") {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    KV_DocPreferencesDlg m_sheet;
    KV_PropertyViewer m_viewer;
};
