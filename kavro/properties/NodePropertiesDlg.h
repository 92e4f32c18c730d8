#pragma once

#include "kavro/framework/Command.h"
#include "kavro/properties/PropertyViewer.h"
#include "scenedoc/document/Selection.h"
#include "scenedoc/entities/Reference.h"

#include <vector>

// The sheet of all selected entities at once, with the groups of rows that their kinds have. It goes on with
// those entities, whatever is selected later.
class KV_NodePropertiesDlg : public KV_Preferences {
public:
    bool createOptions(KV_PropertyViewer& viewer) override;
    bool applyOptions(KV_PropertyViewer& viewer) override;
    // When it opens next, it is for these and not for what is selected.
    void showOnly(std::vector<KV_LevelEntity*> entities) { m_only = std::move(entities); }

private:
    void addRows(MFC_PropertyCtrl& list) const;
    KV_Selection getShown() const; // those that still exist

    std::vector<KV_LevelEntity*> m_only;
    std::vector<KV_Reference<KV_LevelEntity>> m_entities;
};

// Opens it. With `ofPortal` it shows the portal of the exit under the mouse, else the selection or, without
// one, the entity under the mouse of the scene view.
class KV_ShowNodePropertiesCommand : public KV_Command {
public:
    explicit KV_ShowNodePropertiesCommand(bool ofPortal)
        : KV_Command("Show Node Properties"), m_ofPortal(ofPortal) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    KV_NodePropertiesDlg m_sheet;
    KV_PropertyViewer m_viewer;
    bool m_ofPortal;
};
