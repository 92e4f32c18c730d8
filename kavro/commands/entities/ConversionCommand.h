#pragma once

#include "kavro/commands/entities/Conversion.h"
#include "kavro/framework/Command.h"
#include "kavro/properties/NodePropertiesDlg.h"

// Makes the selected meshes dynamic, triggers or static. The properties of new triggers open; Cancel there
// takes the conversion back.
class KV_MakeDynamicOrStaticCommand : public KV_Command {
public:
    explicit KV_MakeDynamicOrStaticCommand(int kind);
    bool canExecute() override;
    KV_CommandResult execute(KV_CommandParams* params) override;

private:
    KV_MeshKind m_kind;
    KV_NodePropertiesDlg m_sheet;
    KV_PropertyViewer m_viewer;
};
