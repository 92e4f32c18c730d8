#pragma once

#include "kavro/framework/Command.h"
#include "kavro/properties/MaterialPropertiesDlg.h"

// Opens the sheet of the materials that are selected in their pane, or of the one on the polygon under the
// mouse.
class KV_MaterialPropertiesCommand : public KV_Command {
public:
    explicit KV_MaterialPropertiesCommand(bool fromPolygon)
        : KV_Command("Material Properties", "Material Properties"), m_fromPolygon(fromPolygon) {}
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    KV_MaterialPropertiesDlg m_sheet;
    KV_PropertyViewer m_viewer;
    bool m_fromPolygon;
};
