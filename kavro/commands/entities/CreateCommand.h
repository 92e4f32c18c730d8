#pragma once

#include "kavro/framework/Command.h"
#include "kavro/properties/NodePropertiesDlg.h"

// Asks for a kind of entity and puts a new one where the mouse points on the grid. Its properties open;
// Cancel there takes it back.
class KV_CreateNewEntityCommand : public KV_Command {
public:
    KV_CreateNewEntityCommand();
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    KV_CommandResult create(int type, M_Vector3d place);

    KV_NodePropertiesDlg m_sheet;
    KV_PropertyViewer m_viewer;
};
